// Strokes the edge of the selection with the options of the pencil or of the brush.

#include "commands/selection_commands.h"
#include "commands/selection_edge.h"
#include "docwindow/document_window.h"
#include "filecmd/add_layers.h"
#include "model/selection_outline.h"
#include "paint/brush_style.h"
#include "paint/marks.h"
#include "paint/painting.h"
#include "paint/stroke.h"
#include "raster/spline.h"
#include "shell/main_window.h"

#include <set>

namespace kvimage
{
namespace
{
using TPath = std::vector<TPoint>;

// `Sel` refers to the picture's own selection, while `Options` is a copy that the command may
// change without touching the tool.
struct TStroke
{
    const TSelRgn& Sel;
    TToolOptions Options;
    bool Brush = false, Closed = true;

    // Polygons and curves; these may be stroked open.
    bool HasNodes() const { return Sel.nType == skPolygon || Sel.nType == skCurve; }

    TPath Nodes() const
    {
        TPath nodes = Sel.nRgnPts;
        // An open stroke must not return to its start: A B C A becomes A B C. At least two points
        // stay, even if they are equal.
        while (!Closed && nodes.size() > 2 && nodes.back() == nodes.front())
            nodes.pop_back();
        return nodes;
    }

    // From the selection's pixels to those of the planes.
    TPath On(const TPaintPlanes& planes, TPath points) const
    {
        // The points count from the selection's origin, so Lx and Ly are added to get picture
        // coordinates before the planes convert them.
        for (TPoint& point : points)
            point = planes.FromPicture({point.x + Sel.Lx, point.y + Sel.Ly});
        return points;
    }
};

// ---- The pencil

TMark::TKind MarkKind(const TStroke& stroke)
{
    switch (stroke.Sel.nType) {
    case skRoundRect:
        return TMark::RoundRect;
    case skEllipse:
        return TMark::Ellipse;
    case skPolygon:
        // Only the polygon has a mark of its own for the open form. An open curve differs just in
        // its points, see DrawShape.
        return stroke.Closed ? TMark::Polygon : TMark::Polyline;
    case skCurve:
        return TMark::Curve;
    default:
        return TMark::Rectangle;
    }
}

void DrawShape(const TPaintPlanes& planes, const TStroke& stroke)
{
    TMark mark{MarkKind(stroke), stroke.On(planes, stroke.Nodes()), stroke.Sel.nX1, stroke.Sel.nY1};
    if (mark.Points.size() < 2)
        return;
    // Shapes without nodes are drawn from their first two points; further ones are dropped.
    if (!stroke.HasNodes())
        mark.Points.resize(2);
    // The kind is the same for open and closed curves, so the closed one is led back to its first
    // point here.
    if (mark.Kind == TMark::Curve && stroke.Closed)
        mark.Points.push_back(mark.Points.front());
    DrawMark(planes, mark, stroke.Options);
}

// A mask has no line to follow: it gets a ring, of which only the width is an option.
void DrawRing(TPaintPlanes planes, const TStroke& stroke)
{
    // `planes` is passed by value, so pointing it at this local ring does not reach the caller.
    // The loop writes through `Alpha`, which must not be null: GoesIntoMask refuses a pencil
    // stroke around a mask, so this runs on the layer's pixels only.
    const TSelRgn ring = EdgeRing(stroke.Sel, stroke.Options.LineWidth, planes.Threads);
    planes.Sel = &ring;
    EachPixel(planes, planes.Pixels.Box(), [&](int x, int y, int cover) {
        TPixel& pixel = planes.Pixels.Pixels(y)[x];
        uint8_t& alpha = planes.Alpha->Row(y)[x];
        // The colour is mixed before the alpha is raised, because the share depends on the alpha
        // that was there. The sum is limited, so 200 and 100 give 255.
        pixel = Mixed(pixel, PixelOf(stroke.Options.ForeColor), ShareOver(cover / 255.0, cover, alpha));
        alpha = Clamp255(alpha + cover);
    });
}

// ---- The brush

bool Jumps(TPoint a, TPoint b)
{
    // Neighbours may lie up to two pixels apart on each axis: (0,0) to (2,2) is no jump, (0,0) to
    // (3,0) is one.
    return std::abs(a.x - b.x) > 2 || std::abs(a.y - b.y) > 2;
}

// Cuts a chained outline at its jumps. The chain ends with the single points that it passed by; they are left
// out.
std::vector<TPath> Contours(const TPath& chain)
{
    // Only jumps among the last points can mean that the contours are over. With 100 points `last`
    // is 99, so the tail starts at index 63. The chain must not be empty, as its first point is
    // read at once.
    constexpr int Tail = 36;
    const int last = int(chain.size()) - 1;
    const auto jumps = [&](int i) { return Jumps(chain[i - 1], chain[i % chain.size()]); };
    // Looks past point i for five points in a row without a jump, the sign that a real contour
    // still follows.
    const auto runfollows = [&](int i) {
        for (int j = i + 1; j <= last - 3; ++j)
            if (!jumps(j) && !jumps(j + 1) && !jumps(j + 2) && !jumps(j + 3))
                return true;
        return false;
    };
    std::vector<TPath> contours{{chain[0]}};
    for (int i = 1; i <= last; ++i) {
        if (jumps(i)) {
            const bool intail = i >= last - Tail;
            // Nothing but single points is left, so the rest of the chain is dropped.
            if (intail && !runfollows(i))
                break;
            // A point with a jump on both sides is a single one, skipped although a contour comes
            // later. Before the tail it would become a contour of its own.
            if (intail && jumps(i + 1))
                continue;
            contours.emplace_back();
        }
        contours.back().push_back(chain[i]);
    }
    return contours;
}

// Keeps references to the planes and the options, so both must outlive it.
class TBrushStroke
{
public:
    TBrushStroke(const TPaintPlanes& planes, const TToolOptions& options)
        : planes(planes), options(options), stamper(BrushStamper(options)),
          spacing(stamper.Spacing(options.BrushSpacing))
    {
    }

    // Paints like a drag through the points. With `corners`, long horizontal and vertical steps end with a
    // stamp.
    void Follow(const TPath& way, bool corners)
    {
        TPath points{way.front()};
        for (std::size_t i = 1; i < way.size(); ++i) {
            // Each step starts from the last point placed, not from the previous point of the way,
            // so a distance too short for a stamp counts towards the next one.
            Dragged(points.back(), way[i], spacing, [&](TPoint at) { points.push_back(at); });
            const int across = std::abs(way[i].x - way[i - 1].x), down = std::abs(way[i].y - way[i - 1].y);
            // With a spacing of 5, a level step of 20 also gets its end point, which keeps the
            // corner filled; a step of 3 does not.
            if (corners && spacing.x != 0 && (across == 0 || down == 0) &&
                (across > spacing.x || down > spacing.y))
                points.push_back(way[i]);
        }
        // One stamper serves all contours of an outline, so it starts afresh for each path.
        stamper.Restart();
        stamper.Press = {way.front().x + planes.Place.x, way.front().y + planes.Place.y};
        Along(points, spacing, [this](TPoint at) { Stamp(at); });
    }

    // For points in no order: one stamp in each cell of a grid.
    void Scatter(const TPath& points)
    {
        // The cell size is a divisor and may not be zero, hence the substitute. With cells of 10,
        // x values 12 and 14 both round to cell 1; if y agrees too, only the first point is
        // stamped.
        const TPoint cell = spacing.x != 0 ? spacing : stamper.Spacing(100);
        std::set<std::pair<int, int>> stamped;
        for (const TPoint point : points)
            if (stamped.emplace(Round(double(point.x) / cell.x), Round(double(point.y) / cell.y)).second)
                Stamp(point);
    }

private:
    void Stamp(TPoint at)
    {
        stamper.DrawBmpToBmp(planes, at, options.BrushOpacity, uint8_t(options.BrushMode));
    }

    const TPaintPlanes& planes;
    const TToolOptions& options;
    TStamper stamper;
    // Initialised from `stamper`, so it must stay declared after it.
    const TPoint spacing;
};

void DrawWithBrush(const TPaintPlanes& planes, const TStroke& stroke)
{
    TBrushStroke brush(planes, stroke.Options);
    if (stroke.HasNodes()) {
        const bool curve = stroke.Sel.nType == skCurve;
        TPath way = stroke.On(planes, curve ? SplineToPoints(stroke.Nodes(), 50000) : stroke.Nodes());
        if (way.empty())
            return;
        // The start is added only if the way does not already end there.
        if (stroke.Closed && way.back() != way.front())
            way.push_back(way.front());
        brush.Follow(way, !curve);
    } else if (TPath outline = stroke.On(planes, TraceOutline(stroke.Sel.nRgn)); ChainOutline(outline)) {
        for (const TPath& contour : Contours(outline))
            brush.Follow(contour, true);
    } else {
        // The outline could not be chained into lines, so its points are stamped without following
        // them.
        brush.Scatter(outline);
    }
}

// ---- The command

// While the layer's mask is edited, these strokes go into it; the others change the pixels even then.
bool GoesIntoMask(const TStroke& stroke)
{
    // A pencil polygon goes into the mask only if it would be drawn smooth. Other pencil strokes
    // go there unless they are rectangles or masks, and the brush does so for any shape.
    if (stroke.Sel.nType == skPolygon && !stroke.Brush)
        return IsSmooth({MarkKind(stroke), {}}, stroke.Options, true);
    return stroke.Brush || (stroke.Sel.nType != skRect && stroke.Sel.nType != skMask);
}

// The stroke is not limited by the selection.
void DrawSelBY(TForm2& document, const TStroke& stroke, bool onmask)
{
    TqzImageVcl& img = *document.qzImg;
    TqzLayer& layer = img.CurrentLayer();
    // A layer mask has no alpha plane, so it is null there; the layer's pixels are painted
    // together with their alpha.
    const TPaintPlanes planes{onmask ? layer.Mark : layer.Data, onmask ? nullptr : &layer.mark8, nullptr,
                              LayerPlace(document), img.Threads()};
    try {
        if (stroke.Brush)
            DrawWithBrush(planes, stroke);
        else if (stroke.Sel.nType == skMask)
            DrawRing(planes, stroke);
        else
            DrawShape(planes, stroke);
    } catch (const TStyleError& error) {
        throw TCommandFailed{error.what()};
    }
}

// The tool to stroke with, and whether on a new layer.
class TForm69 : public TDialog
{
public:
    explicit TForm69(QWidget* parent) : TDialog(parent, "描绘选区边缘")
    {
        setObjectName("TForm69");
        QRadioButton* const Rb1 = Radio(this, "Rb1", "使用铅笔工具", true);
        Rb2 = Radio(this, "Rb2", "使用画笔工具");
        QLabel* const Label2 = Text(
            this, "Label2",
            "描边时会根据选择的相应工具的当前工具选项（在相应绘图工具的绘图工具选项栏中设置）进会绘制。");
        Label2->setWordWrap(true);
        Ck1 = Check(this, "Ck1", "在一个新的图层中描绘选区");
        QHBoxLayout* const tools = InRow({Text(this, "Label1", "描边工具:"), Rb1, Rb2});
        tools->addStretch();
        Body->addLayout(tools);
        Body->addWidget(Label2);
        Body->addWidget(Ck1);
    }

    QRadioButton* Rb2;
    QCheckBox* Ck1;
};

// Select > Stroke
void N142Click(TForm1& main)
{
    TForm2* const document = SelectedDocument(main);
    if (!document)
        return;
    TForm69 dialog(&main);
    if (ShowDialog(dialog) != QDialog::Accepted)
        return;
    const TqzImageVcl& img = *document->qzImg;
    TStroke stroke{img.SelRgn, main.ToolOptions(), dialog.Rb2->isChecked()};
    // Without a fill style only the line is drawn, whatever the tool is set to.
    stroke.Options.FillStyle = bsClear;
    const bool newlayer = dialog.Ck1->isChecked();
    const bool onmask = !newlayer && PaintsOnMask(*document) && GoesIntoMask(stroke);
    // Whether the current layer may be changed matters only if its pixels are the target, not for
    // a new layer or the mask.
    if (!newlayer && !onmask && !CanSetLayerEff(main, img.CurrID))
        return;
    if (stroke.HasNodes())
        stroke.Closed = Confirms(&main, "是否描绘封闭的图形？");
    // The history is recorded before anything is drawn. DrawSelBY looks up the current layer
    // itself, after AddAlphaLayer has run; if that fails, nothing is drawn.
    RunCommand(main, {}, [&](TForm2&) {
        if (onmask)
            RecordPainting(*document, "描边", {});
        else if (!newlayer)
            document->AddLayerChangeHistory("描边", img.CurrID, lpColors | lpAlpha);
        else if (!AddAlphaLayer(main))
            return false;
        DrawSelBY(*document, stroke, onmask);
        return true;
    });
}

const TCommands commands{{"N142Click", N142Click}};
}
}
