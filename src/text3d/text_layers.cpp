/*
 * Draws text, line and box layers into their colour and alpha planes and adds new ones to an
 * image. The Create functions fill in a record, Append stores it in the next slot and calls the
 * same redraw function that serves existing layers, and the layer counts only if that succeeds.
 * DrawText arranges the letters, draws them flat or as a solid, trims the picture and draws it
 * again if it is turned. The last four functions keep free letters and 3D settings inside fields
 * of the record, so each reader must match its writer.
 */
#include "text3d/text_layers.h"

#include "platform/numbers.h"
#include "text3d/arrange.h"
#include "text3d/shape.h"
#include "text3d/solid.h"

namespace
{
// LookOf takes the edge of a text from nGraphic only when ptsCount has this value.
constexpr int EdgeMark = 888;
// Keeps coordinates well inside the range of int before they are rounded.
constexpr double LargestSide = 1 << 24;

TLook LookOf(const TqzLayer& layer)
{
    const TkvFont& font = layer.nFont;
    const TqzGraphic& graphic = layer.nGraphic;
    TLook look;
    if (font.nUseRTF) {
        // The places in the dialog's lists.
        constexpr TPenStyle pens[] = {psSolid, psDash, psDot, psDashDot, psDashDotDot, psInsideFrame};
        constexpr TBrushStyle fills[] = {bsClear,     bsSolid,     bsHorizontal, bsVertical,
                                         bsBDiagonal, bsFDiagonal, bsCross,      bsDiagCross};
        // An index outside the list takes the nearest entry.
        look.pen = pens[Clamp(font.FrameStyle, 0, std::size(pens) - 1)];
        look.fill = fills[Clamp(font.FillMode, 0, std::size(fills) - 1)];
        look.width = Clamp(font.FrameWidth, 0, 255);
    } else if (graphic.ptsCount == EdgeMark) {
        look = {graphic.nPenStyle, graphic.nPenWidth, graphic.nFillMode, graphic.nFillColor};
    }
    return look;
}

// The look is a copy, because a pattern takes the colour of each ink in turn.
void DrawLetters(TPaper& paper, const TArranged& text, TLook look, const QTransform& view)
{
    const bool pattern = look.fill != bsSolid;
    for (const TInk& ink : text.inks) {
        const TShapes shapes = Mapped(ink.shapes, view);
        if (pattern)
            look.fillcolor = ink.color;
        if (look.Plain())
            paper.Fill(ink.color, shapes);
        else
            DrawShapes(paper, shapes, look, ink.color);
    }
}

// What a text takes on its sheet, in whole pixels.
QRect FrameOf(const QRectF& reach)
{
    // The comparison also fails for infinite values and NaN, which therefore throw as well.
    const auto fits = [](double side) { return std::abs(side) < LargestSide; };
    if (!fits(reach.left()) || !fits(reach.top()) || !fits(reach.right()) || !fits(reach.bottom()) ||
        reach.width() * reach.height() > LargestArea)
        throw std::bad_alloc();
    // The added pixel keeps the frame from being empty when the text takes no room.
    return reach.toAlignedRect() | QRect(reach.topLeft().toPoint(), QSize(1, 1));
}

// Outlines can stick out of the room, and an edge reaches further by the margin, so both are
// joined.
QRectF ReachOf(const TArranged& text, double margin)
{
    QRectF reach = text.room;
    for (const TInk& ink : text.inks)
        reach |= BoundsOf(ink.shapes).adjusted(-margin, -margin, margin, margin);
    return reach;
}

// Cuts both planes to the same box. The part is filled completely before it replaces the plane it
// is copied from.
void Keep(TPaper& paper, const TRect& box)
{
    const auto cut = [&](TBitmap& plane) {
        TBitmap part = TBitmap::Raw(box.Width(), box.Height(), plane.Bits());
        TCanvas(part).Draw(-box.left, -box.top, plane);
        plane = std::move(part);
    };
    cut(paper.colors);
    cut(paper.alpha);
}

TPaper DrawText(const TqzLayer& layer)
{
    const TkvFont& font = layer.nFont;
    const TArranged text = Arranged(layer);
    const TLook look = LookOf(layer);
    std::optional<TSolid> solid;
    if (font.nStyle == ts3D)
        solid.emplace(text, txt3DSetOf(layer.nGraphic));

    QRect frame = FrameOf(solid ? solid->Reach() : ReachOf(text, look.Reach()));
    const bool free = font.nStyle == tsFree; // its letters keep their places in the picture
    // The frame starts at 0, 0 so that places in the picture stay valid: letters from 10 to 49
    // give a width of 50, as right() is the last pixel inside.
    if (free)
        frame = QRect(0, 0, std::max(1, frame.right() + 1), std::max(1, frame.bottom() + 1));
    // The frame is captured by reference, so a second call paints the white ground in its trimmed
    // size.
    const auto draw = [&](int width, int height, const QTransform& view) {
        TPaper paper(width, height, font.nOptimize);
        if (!font.nUseRTF && layer.nGraphic.ptsCount == EdgeMark && layer.nGraphic.nWidth == 1) {
            QPainterPath ground;
            ground.addRect(frame);
            paper.Fill(clWhite, {view.map(ground)});
        }
        if (solid)
            solid->Draw(paper, view);
        else
            DrawLetters(paper, text, look, view);
        return paper;
    };

    // Drawn upright first, because the trimming is measured on the upright picture.
    TPaper paper = DrawTurned(frame, 0, draw);
    if (TrimTextLayer) {
        TRect shown = ShownBox(paper.alpha);
        if (shown.Empty())
            shown = {0, 0, 1, 1};
        // Only the right and bottom are trimmed here; cutting the left or top would shift the
        // letters' places.
        if (free)
            shown.left = shown.top = 0;
        Keep(paper, shown);
        // Must follow the trimming, since a turned picture is sized by this frame and turned about
        // its centre.
        frame = QRect(frame.left() + shown.left, frame.top() + shown.top, shown.Width(), shown.Height());
    }
    const bool rich =
        font.nUseRTF && (font.nStyle == tsLines || font.nStyle == tsTurnedLine || font.nStyle == tsColumns);
    // Which field holds the angle depends on the style. Each part is reduced before the sum, so it
    // cannot overflow; 300 + 100 is later taken as 40.
    int degrees = (rich ? font.RCValue : font.UnderLineWidth) % 360;
    if (font.nStyle == tsTurnedLine && !rich)
        degrees += font.RCValue % 360;
    // A turned text is drawn anew from its outlines instead of turning pixels; the first paper
    // then served only to find the frame.
    return degrees % 360 == 0 ? std::move(paper) : DrawTurned(frame, degrees, draw);
}

// Exchanges the planes of a layer for new ones.
bool Show(TqzImageVcl& img, TqzLayer& layer, TPaper paper)
{
    layer.Data = std::move(paper.colors);
    layer.mark8 = std::move(paper.alpha);
    // An assignment on purpose: it sets the flag and returns true.
    return img.CanDraw = true;
}

// A line or a box from the first to the second point; the third one holds the size of the box's corners.
TPaper DrawGraphic(const TqzGraphic& graphic, bool line)
{
    const auto at = [&](int point, double shift) {
        return QPointF(graphic.pts[point].x + shift, graphic.pts[point].y + shift);
    };
    QPainterPath path;
    if (line) {
        path.moveTo(at(0, 0.5));
        path.lineTo(at(1, 0.5));
    } else {
        // The shifts put the edge on pixel centres and leave the second point outside: points 2
        // and 10 give 2.5 and 9.5, which are pixels 2 to 9. Corner sizes are full widths, so 10 x
        // 6 means radii of 5 and 3.
        path.addRoundedRect({at(0, 0.5), at(1, -0.5)}, graphic.pts[2].x / 2.0, graphic.pts[2].y / 2.0);
    }
    const TLook look{graphic.nPenStyle, graphic.nPenWidth, line ? bsClear : graphic.nFillMode,
                     graphic.nFillColor};
    const QRectF frame(0, 0, std::max(1, graphic.nWidth), std::max(1, graphic.nHeight));
    return DrawTurned(frame, graphic.nAngle, [&](int width, int height, const QTransform& view) {
        TPaper paper(width, height, 3);
        DrawShapes(paper, {view.map(path)}, look, graphic.nColor);
        return paper;
    });
}

bool IsShape(const TqzLayer& layer)
{
    return layer.nType == lkLine || layer.nType == lkRoundRect;
}

// Puts a layer on top of the stack when it can be drawn.
bool Append(TqzImageVcl& img, const TqzLayer& record)
{
    if (img.LayerCount >= MaxLayers)
        return false;
    TqzLayer& layer = img.Layers[img.LayerCount];
    // The record must be in its slot first, as the redraw functions work on img.Layers. The slot
    // lies above the counted layers and is emptied again on failure.
    layer = record;
    const int index = img.LayerCount;
    if (!(IsShape(layer) ? ReDrawShapeLayer : ReDrawTextLayer)(img, index)) {
        layer = {};
        return false;
    }
    layer.nName = img.GetNextLayerNameEx(layer.nType);
    // The new layer becomes the current one: CurrID takes the count before it grows.
    img.CurrID = img.LayerCount++;
    return true;
}

bool AppendShape(TqzImageVcl& img, uint8_t kind, TqzGraphic graphic, TPoint a, TPoint b)
{
    TqzLayer layer;
    layer.nType = kind;
    layer.lx = std::min(a.x, b.x);
    layer.ly = std::min(a.y, b.y);
    // A full pen width on every side leaves room for the edge. Points 10 and 14 with a pen of 3
    // give a size of 5 + 6 = 11 and local points 3 and 7.
    const int margin = graphic.nPenWidth;
    graphic.nWidth = std::abs(a.x - b.x) + 1 + 2 * margin;
    graphic.nHeight = std::abs(a.y - b.y) + 1 + 2 * margin;
    graphic.pts[0] = {a.x - layer.lx + margin, a.y - layer.ly + margin};
    graphic.pts[1] = {b.x - layer.lx + margin, b.y - layer.ly + margin};
    layer.nGraphic = graphic;
    return Append(img, layer);
}
}

bool ReDrawTextLayer(TqzImageVcl& img, int index)
{
    // Checked against MaxLayers and not LayerCount, since Append draws a layer before it is
    // counted.
    if (index < 0 || index >= MaxLayers || img.Layers[index].nType != lkText)
        return false;
    // The picture is finished before Show begins, so if drawing throws, the layer still has its
    // former planes.
    return Attempt([&] { return Show(img, img.Layers[index], DrawText(img.Layers[index])); });
}

bool ReDrawShapeLayer(TqzImageVcl& img, int index)
{
    if (index < 0 || index >= MaxLayers || !IsShape(img.Layers[index]))
        return false;
    TqzLayer& layer = img.Layers[index];
    return Attempt([&] { return Show(img, layer, DrawGraphic(layer.nGraphic, layer.nType == lkLine)); });
}

bool CreateTextLayer(TqzImageVcl& img, int x, int y, const TkvFont& txtFont)
{
    TqzLayer layer;
    layer.nType = lkText;
    layer.lx = x;
    layer.ly = y;
    layer.nFont = txtFont;
    return Append(img, layer);
}

bool CreateLineLayer(TqzImageVcl& img, int x1, int y1, int x2, int y2, TColor Cor, int PenW, TPenStyle nTy)
{
    TqzGraphic graphic{};
    graphic.nColor = Cor;
    // Limited before the cast, which would turn 300 into 44.
    graphic.nPenWidth = uint8_t(Clamp(PenW, 1, 255));
    graphic.nPenStyle = nTy;
    graphic.ptsCount = 2;
    return AppendShape(img, lkLine, graphic, {x1, y1}, {x2, y2});
}

bool CreateRoundRectLayer(TqzImageVcl& img, int x1, int y1, int x2, int y2, int x3, int y3, int PenW,
                          TColor Cor, TColor FillCor, TPenStyle nPenTy, TBrushStyle nFillMd)
{
    TqzGraphic graphic{};
    graphic.nFillMode = nFillMd;
    graphic.nFillColor = FillCor;
    graphic.nColor = Cor;
    graphic.nPenWidth = uint8_t(Clamp(PenW, 1, 255));
    graphic.nPenStyle = nPenTy;
    // AppendShape sets points 0 and 1 and leaves this one alone.
    graphic.pts[2] = {x3, y3};
    graphic.ptsCount = 3;
    // The corners are sorted because DrawGraphic moves the first point inwards by adding and the
    // second by subtracting. A line keeps its direction instead.
    return AppendShape(img, lkRoundRect, graphic, {std::min(x1, x2), std::min(y1, y2)},
                       {std::max(x1, x2), std::max(y1, y2)});
}

// A letter takes 12 units of nText: x, y and angle, each as four bytes, the highest first, one
// byte per unit. Letter 2 starts at FreeLettersAt + 24. The number must be one whose units lie
// within nText.
TFreeLetter FreeLetter(const TkvFont& font, int number)
{
    const auto value = [&](int place) {
        uint32_t result = 0;
        for (int i = 0; i < 4; ++i)
            result = result << 8 | (font.nText[FreeLettersAt + 12 * number + 4 * place + i] & 255);
        return int32_t(result);
    };
    return {{value(0), value(1)}, value(2)};
}

void SetFreeLetter(TkvFont& font, int number, const TFreeLetter& letter)
{
    char16_t* unit = font.nText + FreeLettersAt + 12 * number;
    // The same order as in FreeLetter. An x of 300 is stored as 0, 0, 1, 44; negative values go
    // through uint32_t and come back unchanged.
    for (const int32_t value : {letter.place.x, letter.place.y, letter.angle})
        for (int shift = 24; shift >= 0; shift -= 8)
            *unit++ = uint32_t(value) >> shift & 255;
}

// Reads points 1 to 3 as Settxt3DSet stores them; point 0 is not used. Any value but 0 turns a
// switch on.
Ttxt3DSet txt3DSetOf(const TqzGraphic& graphic)
{
    const TPoint* const pts = graphic.pts;
    return {pts[1].x, pts[1].y, pts[2].x, pts[2].y, pts[3].x != 0, pts[3].y != 0};
}

void Settxt3DSet(TqzGraphic& graphic, const Ttxt3DSet& set)
{
    graphic.pts[1] = {set.ZV, set.Rx};
    graphic.pts[2] = {set.Ry, set.Rz};
    graphic.pts[3] = {set.UseTex, set.UseLight};
}
