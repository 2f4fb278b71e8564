/*
 * Draws the planes of text, line and box layers from the settings stored in them, and adds such
 * layers to an image. The Create functions fill in a record and pass it to Append, which draws it
 * in the first unused slot and counts it only if that succeeds. ReDrawTextLayer and
 * ReDrawShapeLayer serve both new and existing layers. They leave the drawing to DrawText and
 * DrawGraphic, which know only settings, and Show then moves the finished planes into the layer.
 */
#include "text3d/text_layers.h"

#include "model/size.h"
#include "platform/numbers.h"
#include "text3d/arrange.h"
#include "text3d/shape.h"
#include "text3d/solid.h"

namespace
{
// Coordinates must stay below this, so that they can be converted to int and subtracted without
// overflow.
constexpr double LargestSide = 1 << 24;

void DrawLetters(TPaper& paper, const TArranged& text, TLook look)
{
    const bool pattern = look.fill != bsSolid;
    for (const TInk& ink : text.inks) {
        const TShapes shapes = Mapped(ink.shapes, paper.view);
        // A pattern is drawn in the letter's own colour; only `look`, a copy, changes.
        if (pattern)
            look.fillcolor = ink.color;
        if (look.Plain())
            paper.Fill(ink.color, shapes);
        else
            DrawShapes(paper, shapes, look, ink.color);
    }
}

// The room of the text is included even where no ink lies. The margin is the part of the edge
// outside the outlines, 2 for a centred edge of width 4.
QRectF ReachOf(const TArranged& text, double margin)
{
    QRectF reach = text.room;
    for (const TInk& ink : text.inks)
        reach |= BoundsOf(ink.shapes).adjusted(-margin, -margin, margin, margin);
    return reach;
}

// Where the planes of a text begin and end on its sheet.
QRect FrameOf(const QRectF& reach, bool free)
{
    // The comparison also fails for NaN, which therefore throws like a side that is too large.
    const auto fits = [](double side) { return std::abs(side) < LargestSide; };
    if (!fits(reach.left()) || !fits(reach.top()) || !fits(reach.right()) || !fits(reach.bottom()))
        throw std::bad_alloc();
    const QRect frame = reach.toAlignedRect();
    // Free letters count their places from the sheet's origin, so their frame starts there and
    // cuts off what lies left of it or above. A reach from 3.2 to 9.5 gives columns 0 to 9 when
    // free, else 3 to 9.
    const QPoint first = free ? QPoint() : frame.topLeft();
    return {first, QPoint(std::max(first.x(), frame.right()), std::max(first.y(), frame.bottom()))};
}

// The part of a text that a trimmed layer keeps.
TRect KeptOf(const TBitmap& alpha, bool free)
{
    const TRect shown = ShownBox(alpha), first{0, 0, 1, 1};
    // The first pixel keeps the origin of free letters in place, and gives a text that shows
    // nothing a size.
    return free || shown.Empty() ? United(shown, first) : shown;
}

// A line or a box from the first to the second point; the third one holds the size of the box's corners.
TDrawn DrawGraphic(const TqzGraphic& graphic, bool line)
{
    TLook look{graphic.nPenStyle, graphic.nPenWidth, graphic.nFillMode, graphic.nFillColor};
    if (line) { // it has no inside
        look.fill = bsClear;
        // An inside edge is clipped to its shape, and a line has no area that would let anything
        // through.
        look.pen = look.pen == psInsideFrame ? psSolid : look.pen;
    }
    // Shifted by half a pixel, level and upright edges of an odd width cover whole pixels.
    const double half = look.width % 2 == 1 && look.pen != psInsideFrame ? 0.5 : 0;
    const auto at = [&](int point, double shift) {
        return QPointF(graphic.pts[point].x + shift, graphic.pts[point].y + shift);
    };
    QPainterPath path;
    if (line) {
        path.moveTo(at(0, half));
        path.lineTo(at(1, half));
    } else {
        // The second corner shifts the other way. With a pen of 3 and corners at 3 and 12, the
        // edges run along 3.5 and 11.5 and cover 2 to 5 and 10 to 13. The third point holds whole
        // corner sizes, hence the halves for the radii.
        path.addRoundedRect({at(0, half), at(1, -half)}, graphic.pts[2].x / 2.0, graphic.pts[2].y / 2.0);
    }
    const QRect frame(0, 0, std::max(1, graphic.nWidth), std::max(1, graphic.nHeight));
    TPaper paper(frame, graphic.nAngle, FinestSmoothing);
    DrawShapes(paper, {paper.view.map(path)}, look, graphic.nColor);
    return paper;
}

// The planes are complete before this is called, so a drawing that throws leaves the layer's old
// ones untouched.
bool Show(TqzImageVcl& img, TqzLayer& layer, TDrawn drawn)
{
    layer.Data = std::move(drawn.colors);
    layer.mark8 = std::move(drawn.alpha);
    return img.CanDraw = true;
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
    layer = record;
    const int index = img.LayerCount;
    // The slot is not yet counted, which works because the redraw functions check the index
    // against MaxLayers and not LayerCount.
    if (!(IsShape(layer) ? ReDrawShapeLayer : ReDrawTextLayer)(img, index)) {
        layer = {};
        return false;
    }
    layer.nName = img.GetNextLayerNameEx(layer.nType);
    img.CurrID = img.LayerCount++;
    return true;
}

bool AppendShape(TqzImageVcl& img, uint8_t kind, TqzGraphic graphic, TPoint a, TPoint b)
{
    TqzLayer layer;
    layer.nType = kind;
    layer.lx = std::min(a.x, b.x);
    layer.ly = std::min(a.y, b.y);
    // A whole pen width on each side leaves room for the edge. From 10 to 19 with a pen of 3, the
    // size is 9 + 1 + 6 = 16 and the points lie at 3 and 12.
    const int margin = graphic.nPenWidth;
    graphic.nWidth = std::abs(a.x - b.x) + 1 + 2 * margin;
    graphic.nHeight = std::abs(a.y - b.y) + 1 + 2 * margin;
    graphic.pts[0] = {a.x - layer.lx + margin, a.y - layer.ly + margin};
    graphic.pts[1] = {b.x - layer.lx + margin, b.y - layer.ly + margin};
    layer.nGraphic = graphic;
    return Append(img, layer);
}
}

TDrawn DrawText(const TkvFont& font, const TqzGraphic& graphic)
{
    const TArranged text = Arranged(font, graphic);
    const TTextEdge edge = EdgeOf(font, graphic);
    const TLook look{edge.pen, edge.width, edge.fill, edge.fillcolor};
    const bool free = font.nStyle == tsFree; // its letters keep their places in the picture
    std::optional<TSolid> solid;
    if (font.nStyle == ts3D)
        solid.emplace(text, txt3DSetOf(graphic));
    // This may run twice, first upright to find what to keep and then turned; the arranged text
    // and the solid are shared by both runs.
    const auto drawn = [&](const QRect& frame, int degrees) -> TDrawn {
        TPaper paper(frame, degrees, font.nOptimize);
        if (edge.opaque) {
            QPainterPath ground;
            ground.addRect(frame);
            // The ground is turned with the text, so the corners that turning adds to the paper
            // stay transparent.
            paper.Fill(clWhite, {paper.view.map(ground)});
        }
        if (solid)
            solid->Draw(paper);
        else
            DrawLetters(paper, text, look);
        return paper;
    };

    const QRect frame = FrameOf(solid ? solid->Reach() : ReachOf(text, look.Reach()), free);
    const int degrees = LayerAngle(font) % 360;
    if (!TrimTextLayer)
        return drawn(frame, degrees);
    // The text is trimmed before it is turned, which gives it the size of its turned picture.
    const TDrawn upright = drawn(frame, 0);
    const TRect kept = KeptOf(upright.alpha, free);
    // Without a turn, cutting the finished planes saves a second drawing.
    if (degrees == 0)
        return {PartOf(upright.colors, kept, clWhite), PartOf(upright.alpha, kept, clBlack)};
    // `kept` counts from the corner of the upright planes, so the frame's corner is added to get
    // back to the sheet: -5 and 3 give -2.
    return drawn({frame.left() + kept.left, frame.top() + kept.top, kept.Width(), kept.Height()}, degrees);
}

bool IsText(const TqzLayer& layer, const TkvFont& font, const TqzGraphic& graphic)
{
    // Settings are compared byte by byte, so any stored difference counts, even one that does not
    // show.
    return layer.nType == lkText && std::memcmp(&layer.nFont, &font, sizeof font) == 0 &&
           std::memcmp(&layer.nGraphic, &graphic, sizeof graphic) == 0;
}

bool ReDrawTextLayer(TqzImageVcl& img, int index)
{
    if (index < 0 || index >= MaxLayers || img.Layers[index].nType != lkText)
        return false;
    TqzLayer& layer = img.Layers[index];
    return Attempt([&] { return Show(img, layer, DrawText(layer.nFont, layer.nGraphic)); });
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
    // Clamping comes before the narrowing to a byte: 0 becomes 1 and 300 becomes 255.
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
    graphic.pts[2] = {x3, y3};
    graphic.ptsCount = 3;
    // The corners are sorted so that the box has its top left first. A line passes its points as
    // they are, since sorting them could change its slant.
    return AppendShape(img, lkRoundRect, graphic, {std::min(x1, x2), std::min(y1, y2)},
                       {std::max(x1, x2), std::max(y1, y2)});
}
