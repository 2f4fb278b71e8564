// The Select menu: grow, shrink, feather, round, turn and scale the selection.

#include "commands/selection_edge.h"

#include "commands/selection_commands.h"
#include "docwindow/document_window.h"
#include "model/channels.h"
#include "model/selection.h"
#include "platform/canvas.h"
#include "platform/numbers.h"
#include "platform/texts.h"
#include "raster/blur.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "shell/option_bar.h"
#include "ui/spin_button.h"

#include <QAbstractButton>
#include <QFormLayout>

namespace kvimage
{
// Blurs only the selected part with a margin, unless that is nearly the whole mask.
static void Blur(TBitmap& mask, double radius, double margin, int threads)
{
    constexpr int Near = 50;
    const TRect selected = SelectedBox(mask);
    // The margin gives the blur room to spread. Radius 4 with margin 2.25 makes it 10 pixels, so a
    // selection from 100 to 199 is blurred from 90 to 209, cut off at the borders of the mask.
    const double wide = radius * margin + 1;
    const TRect box{std::max(Round(selected.left - wide), 0), std::max(Round(selected.top - wide), 0),
                    std::min(Round(selected.right - 1 + wide), mask.Width() - 1) + 1,
                    std::min(Round(selected.bottom - 1 + wide), mask.Height() - 1) + 1};
    if (selected.Empty())
        return;
    if (box.left < Near && box.top < Near && box.right - 1 > mask.Width() - Near &&
        box.bottom - 1 > mask.Height() - Near) {
        GaussBlur8Wide(mask, radius, threads);
        return;
    }
    // The part is blurred by itself and drawn back at its own place, so pixels outside the box
    // keep their values.
    TkvBitmapEx part = PartOfMask(mask, box);
    GaussBlur8Wide(part, radius, threads);
    TCanvas(mask).Draw(box.left, box.top, part);
}

// Makes a soft edge steep again, about the middle value.
struct TRamp
{
    int low, middle, high;

    uint8_t operator()(int value) const
    {
        if (value <= low)
            return 0;
        if (value >= high)
            return 255;
        // The returns above leave only values between low and high, so neither divisor is zero.
        // With the levels 20, 25 and 30, a value of 22 gives 127.5 * 2 / 5 = 51 and 28 gives 255 -
        // 127.5 * (1 - 3 / 5) = 204. Without the cast to double the second quotient would be cut
        // to 0.
        return uint8_t(value <= middle ? Round(127.5 * (value - low) / (middle - low))
                                       : Round(255 - 127.5 * (1 - double(value - middle) / (high - middle))));
    }
};

static void Steepen(TBitmap& mask, const TChannelMap& map)
{
    for (int y = 0; y < mask.Height(); ++y)
        for (uint8_t& value : std::span(mask.Row(y), mask.Width()))
            value = map[value];
}

// Changes the selection as a mask, which covers the whole picture first, as the edge may spread over it.
static bool ReshapeMask(TqzImageVcl& img, const std::function<void(TBitmap& mask)>& change)
{
    // The change works on `made`, which Replace puts in place last, so if it throws, the old
    // selection has not been replaced. Without a selection the result is false.
    return img.SelRgn.nSeled && Attempt([&] {
               const TRect old = MaskFrame(img.SelRgn), canvas = CanvasFrame(img);
               // A mask smaller than the canvas both ways gets the canvas as its frame, any other
               // a frame around both. On a canvas of 800 x 600, a mask of 900 x 200 at (-50, 100)
               // gets 900 x 600 at (-50, 0).
               const TRect frame = old.Width() < canvas.Width() && old.Height() < canvas.Height()
                                       ? canvas
                                       : United(old, canvas);
               TSelRgn made = ShapeOf(img.SelRgn);
               made.nType = skMask;
               made.Lx = frame.left;
               made.Ly = frame.top;
               made.nRgn = MaskIn(img.SelRgn, frame);
               change(made.nRgn);
               Replace(img.SelRgn, std::move(made));
               return true;
           });
}

// Moves an edge that was blurred with the radius outward or inward.
static TRamp EdgeRamp(int amount, double radius, bool outward)
{
    // The new edge falls where the blurred slope passes the middle level. Amount 20 with radius 10
    // gives the levels 20, 23, 26 outward, far out on the slope, and the mirrored 229, 232, 235
    // inward.
    const int width = radius <= 2 ? 10 : 6, low = outward ? amount : 255 - amount - width;
    return {low, low + width / 2, low + width};
}

// What the blur makes of the inside of a selection: a little less than 255.
static int BlurredWhite(double radius)
{
    TBitmap white(9, 9, 8);
    GaussBlur8Wide(white, radius);
    return white.Row(4)[4];
}

// Blurs the edge, then steepens it at a low level to grow or at a high one to shrink. GrowMask
// calls it with amounts from 1 to 20.
static void GrowOnce(TBitmap& mask, int amount, bool grow, int threads)
{
    const double radius = amount < 2 ? 0.6 : amount / 2.0;
    TChannelMap ramp = Tabulated(EdgeRamp(amount, radius, grow));
    // The blurred inside must still count as fully selected. For amount 1 the levels are 244, 249,
    // 254, so a blurred 253 would end as about 230 instead of 255.
    if (!grow)
        std::fill(ramp.begin() + BlurredWhite(radius), ramp.end(), 255);
    // Only growing needs the old mask. For shrinking it stays empty, with a height of 0, so the
    // loop below does not run.
    const TBitmap old = grow ? mask : TBitmap();
    Blur(mask, radius, 2.25, threads);
    Steepen(mask, ramp);
    // The blur wipes out small parts: bring back what was fully selected.
    for (int y = 0; y < old.Height(); ++y)
        std::transform(old.Row(y), old.Row(y) + old.Width(), mask.Row(y), mask.Row(y),
                       [](uint8_t before, uint8_t now) { return before == 255 ? before : now; });
}

bool GrowMask(TqzImageVcl& img, int amount)
{
    // The ramp's level rises with the amount; beyond one pass it would move the edge back again.
    constexpr int Pass = 20, Most = 500;
    return ReshapeMask(img, [&](TBitmap& mask) {
        // An amount of 50 runs as passes of 20, 20 and 10, each on the result of the one before.
        // Amount 0 runs none, yet the selection still becomes a mask.
        for (int rest = std::min(std::abs(amount), Most); rest > 0; rest -= Pass)
            GrowOnce(mask, std::min(rest, Pass), amount > 0, img.Threads());
    });
}

bool FeatherMask(TqzImageVcl& img, double radius)
{
    return ReshapeMask(img, [&](TBitmap& mask) {
        Blur(mask, radius, 2.5, img.Threads());
        // The blur makes 253 of a flat 255, which would leave traces of what is deleted.
        for (int y = 0; y < mask.Height(); ++y)
            std::replace_if(
                mask.Row(y), mask.Row(y) + mask.Width(), [](int value) { return value >= 253; }, 255);
    });
}

bool RoundMask(TqzImageVcl& img, int size)
{
    const int radius = Clamp(Trunc(size / 5.0 + 0.5), 1, 200);
    // Radius 4 gives a width of 16 and the levels 114, 122 and 130. A straight edge is near 128
    // after the blur and hardly moves, while an outer corner has fallen well below that and is cut
    // away.
    const int width = radius <= 3 ? 30 : radius <= 6 ? 16 : radius <= 8 ? 12 : radius <= 18 ? 8 : 6;
    const int high = radius / 2 + 128;
    return ReshapeMask(img, [&](TBitmap& mask) {
        Blur(mask, radius, 2.25, img.Threads());
        Steepen(mask, Tabulated(TRamp{high - width, high - width / 2, high}));
    });
}

// The ring between the mask moved outward and moved inward.
static void BlurredRing(TBitmap& mask, int width, int threads)
{
    const double radius = std::max(width / 4.0, 0.6);
    const int half = Trunc(width / 2.0 + 0.5);
    // Width 8 gives radius 2, outer levels 4, 9, 14 and inner levels 241, 246, 251. A blurred 128
    // at the edge becomes 255 - 0 = 255. Deep inside both tables give 255 and far outside both
    // give 0, so the difference is 0.
    const TChannelMap inner = Tabulated(EdgeRamp(half, radius, false)),
                      outer = Tabulated(EdgeRamp(half, radius, true));
    TBitmap blurred = mask;
    GaussBlur8Wide(blurred, radius, threads);
    for (int y = 0; y < mask.Height(); ++y)
        std::transform(mask.Row(y), mask.Row(y) + mask.Width(), blurred.Row(y), mask.Row(y),
                       [&](uint8_t sharp, uint8_t value) {
                           // A line one pixel wide takes the sharp mask as its outer side, so it
                           // lies just inside the edge.
                           const int ring = std::abs((width == 1 ? sharp : outer[value]) - inner[value]);
                           // Thin lines can leave a faint rest inside: where the blur makes 253 of
                           // 255, the inner ramp for width 1 or 2 gives about 230, so the ring is
                           // about 25 there. Taking off 26 clears it.
                           return uint8_t(radius < 1 && ring < 64 ? std::max(ring - 26, 0) : ring);
                       });
}

// The pixels beside the edge get 0, all others 255.
static TBitmap BesideEdge(const TBitmap& mask)
{
    const auto selected = [&](int x, int y) { return mask.Row(y)[x] >= 128; };
    TBitmap beside = EmptyMask(mask.Box());
    beside.Fill(255);
    // Each pixel is compared with its left and upper neighbour, and both sides of a difference get
    // 0. Row 0 and column 0 have no such pair; the margin that EdgeRing adds keeps the edge away
    // from them.
    for (int y = 1; y < mask.Height(); ++y)
        for (int x = 1; x < mask.Width(); ++x) {
            if (selected(x, y) != selected(x - 1, y))
                beside.Row(y)[x] = beside.Row(y)[x - 1] = 0;
            if (selected(x, y) != selected(x, y - 1))
                beside.Row(y)[x] = beside.Row(y - 1)[x] = 0;
        }
    return beside;
}

// Selects what lies within half the width of the edge, by exact distances: first along the columns, then
// along the rows.
static void WideRing(TBitmap& mask, int width, int threads)
{
    const int reach = width / 2 + 1;
    TBitmap away = BesideEdge(mask);
    // Hands the distances of one row on to the next, plus one, unless the pixel there already has
    // a smaller one. The sum is an int, so 255 + 1 does not wrap to 0.
    const auto step = [&](int from, int to) {
        std::transform(away.Row(from), away.Row(from) + away.Width(), away.Row(to), away.Row(to),
                       [](uint8_t near, uint8_t own) { return uint8_t(std::min<int>(near + 1, own)); });
    };
    // Down first, then up: the first pass finds the nearest edge above each pixel, the second also
    // the one below. Each step builds on the row just done, so the order of the rows counts.
    for (int y = 1; y < away.Height(); ++y)
        step(y - 1, y);
    for (int y = away.Height() - 1; y > 0; --y)
        step(y, y - 1);
    RunBands(mask.Height(), threads, [&](int first, int last) {
        // The extra cells at both ends hold the largest square, so x + dx + reach stays inside,
        // and what lies beyond the mask counts as far from the edge.
        std::vector<uint16_t> squares(mask.Width() + 2 * reach, uint16_t(reach * reach)), least;
        for (int y = first; y < last; ++y) {
            std::transform(away.Row(y), away.Row(y) + mask.Width(), squares.begin() + reach,
                           [=](int distance) { return uint16_t(std::pow(std::min(distance, reach), 2)); });
            least.assign(mask.Width(), uint16_t(reach * reach));
            // The column distance and dx are the sides of a right triangle: 3 and 4 give 9 + 16 =
            // 25, a distance of 5. The smallest sum belongs to the nearest edge pixel.
            for (int dx = -reach; dx <= reach; ++dx)
                for (int x = 0; x < mask.Width(); ++x)
                    least[x] = std::min<uint16_t>(least[x], squares[x + dx + reach] + dx * dx);
            // At width 31 a distance of 14 gives 255, 15 gives about 128 and 16 gives 0, so the
            // ring fades out within a pixel or so.
            std::transform(least.begin(), least.end(), mask.Row(y), [=](int square) {
                return Clamp255(Round(255 * (width / 2.0 - std::sqrt(square))));
            });
        }
    });
}

TSelRgn EdgeRing(const TSelRgn& sel, int width, int threads)
{
    constexpr int Blurred = 20; // the widest line for which the ramps suit the blur
    const int margin = width + 2;
    const TRect box = SelectedBox(sel.nRgn).Moved(sel.Lx, sel.Ly);
    TSelRgn ring;
    ring.Lx = box.left - margin;
    ring.Ly = box.top - margin;
    ring.nRgn = MaskIn(sel, {ring.Lx, ring.Ly, box.right + margin, box.bottom + margin});
    (width <= Blurred ? BlurredRing : WideRing)(ring.nRgn, width, threads);
    // Only the place and the mask are filled in; the other fields keep the defaults of TSelRgn.
    return ring;
}

static QWidget* Row(std::initializer_list<QWidget*> controls)
{
    auto* row = new QWidget;
    auto* layout = new QHBoxLayout(row);
    layout->setContentsMargins({});
    for (QWidget* control : controls)
        layout->addWidget(control);
    layout->addStretch();
    return row;
}

TForm46::TForm46(QWidget* parent, bool grow) : TDialog(parent, grow ? "扩展选区" : "收缩选区")
{
    SpinEdit1 = Spin(this, "SpinEdit1", 0, 0, 1);
    Body->addWidget(
        Row({Text(this, "Label1", grow ? "扩展量:" : "收缩量:"), SpinEdit1, Text(this, "Label2", "像素")}));
}

TForm55::TForm55(QWidget* parent) : TDialog(parent, "羽化选区")
{
    Edit1 = NumberEdit(this, "Edit1", "5");
    Edit1->setFixedWidth(60);
    QWidget* const field = Row({Edit1, SpinButton(this, "SpinButton1", [this](int way) { Step(way); })});
    field->layout()->setSpacing(0);
    Body->addWidget(
        Row({Text(this, "Label1", "羽化半径:"), field, Text(this, "Label2", "像素(半径范围:0.6-200)")}));
    Edit1->setFocus();
    // Ending the input shows the radius that will be used: 500 turns into 200, and text that is no
    // number counts as 0 and turns into 0.6.
    connect(Edit1, &QLineEdit::editingFinished, this, [this] { Edit1->setText(NumberText(Radius(), 3)); });
}

double TForm55::Radius() const
{
    return std::clamp(Edit1->text().toDouble(), 0.6, 200.0);
}

void TForm55::Step(int way)
{
    const std::optional<double> value = NumberIn(Edit1);
    // Goes up from at most 199 and down from at least 1, so 199.5 does not go up. A step of one
    // down from 1 shows 0, which Radius still reads as 0.6.
    if (value && (way > 0 ? *value <= 199 : *value >= 1))
        Edit1->setText(NumberText(*value + way, 3));
}

TForm65::TForm65(QWidget* parent, bool mask, TSize size) : TDialog(parent, "设置选区圆角")
{
    SpinEdit1 = Spin(this, "SpinEdit1", 0, 0, size.width);
    SpinEdit2 = Spin(this, "SpinEdit2", 0, 0, size.height);
    auto* form = new QFormLayout;
    form->addRow(Text(this, "Label1", "圆角宽度:"), SpinEdit1);
    form->addRow(Text(this, "Label2", "圆角高度:"), SpinEdit2);
    // RoundMask takes a single size, so a mask gets no height. SpinEdit2 is still made, as Size
    // reads both.
    form->setRowVisible(1, !mask);
    Body->addLayout(form);
}

TForm34::TForm34(QWidget* parent) : TDialog(parent, "旋转选区")
{
    TB = (new TRows(this, Body))->Slider("Label1", "旋转角度:", "TB", "SpinEdit1", {-360, 360});
    auto* hint = Text(this, "Label6",
                      "提示: 对选区的旋转操作只会改变选区的角度而不会改变选中的图像数据，如果您要旋转选"
                      "中的图像数据，请将选中的图像复制并粘贴为新的图层后再对图层进行旋转。");
    hint->setWordWrap(true);
    Body->addWidget(hint);
}

TForm115::TForm115(QWidget* parent) : TDialog(parent, "放大或缩小选区")
{
    Edit1 = Named(new TDigitEdit("100", this), "Edit1");
    Body->addWidget(Row({Text(this, "Label1", "缩放比例:"), Edit1, Text(this, "Label2", "%")}));
}

// True for rectangles, rounded rectangles and ellipses. They stay shapes; any other selection becomes a mask.
static bool IsShape(const TSelRgn& sel)
{
    // Counts on the order of the enum: the kinds before skPolygon are shapes. A polygon is one
    // only as an upright rectangle.
    return sel.nType < skPolygon || IsRectangle(sel);
}

static TSelRgn* Selection(TForm1& main)
{
    TForm2* const document = SelectedDocument(main);
    return document ? &document->qzImg->SelRgn : nullptr;
}

static void Reshape(TForm1& main, const QString& step, const QString& status,
                    const std::function<bool(TqzImageVcl&)>& change)
{
    ChangeSelection(main, step, change, {.Status = status});
}

// Contracts a shape. Nothing is left of a rectangle whose sides would pass each other.
static bool Shrink(TqzImageVcl& img, int amount)
{
    const TRect box = BoxAround(img.SelRgn.nRgnPts);
    // A shorter side of 21 allows an amount of 9, as 20 > 18, but not 10, as 20 > 20 is false. The
    // 64 bits keep twice a huge amount from overflowing.
    if (!IsRectangle(img.SelRgn) || std::min(box.Width(), box.Height()) - 1 > 2 * int64_t(amount))
        return img.ShouSuoSelRgn(amount);
    Replace(img.SelRgn, EmptySelection(img, img.CurrID));
    return true;
}

// Select > Expand, Contract
static void GrowOrShrink(TForm1& main, bool grow)
{
    const TSelRgn* const sel = Selection(main);
    if (!sel)
        return;
    TForm46 dialog(&main, grow);
    if (ShowDialog(dialog) != QDialog::Accepted || dialog.Amount() <= 0)
        return;
    const int amount = dialog.Amount();
    // Shapes go through the image's own methods, a mask through the blur, where the sign of the
    // amount gives the direction.
    if (IsShape(*sel))
        Reshape(main, grow ? "扩展选区" : "收缩选区", "正在调整选区...",
                [=](TqzImageVcl& img) { return grow ? img.KuozhanSelrgn(amount) : Shrink(img, amount); });
    else
        Reshape(main, "羽化", "正在调整选区...",
                [=](TqzImageVcl& img) { return GrowMask(img, grow ? amount : -amount); });
}

// Select > Feather
static void N263Click(TForm1& main)
{
    if (!Selection(main))
        return;
    TForm55 dialog(&main);
    if (ShowDialog(dialog) == QDialog::Accepted)
        Reshape(main, "羽化", "正在羽化选区...",
                [&](TqzImageVcl& img) { return FeatherMask(img, dialog.Radius()); });
}

// Puts a rounded rectangle in place of a rectangle or an ellipse.
static bool RoundShape(TqzImageVcl& img, TSize size, bool smooth)
{
    TSelRgn shape = ShapeOn(img, img.CurrID);
    MakeRoundRect(shape, size);
    Replace(img.SelRgn, MakeSelection(img, img.CurrID, std::move(shape), 0, 0, 0, smooth));
    return true;
}

// Select > Round corners
static void N301Click(TForm1& main)
{
    const TSelRgn* const sel = Selection(main);
    if (!sel)
        return;
    const bool mask = !IsShape(*sel);
    TSize size{sel->nX1, sel->nY1};
    // An ellipse proposes its own width and height as the corner size: points (10, 10) and (110,
    // 60) give 100 x 50.
    if (sel->nType == skEllipse)
        size = {std::abs(sel->nRgnPts[1].x - sel->nRgnPts[0].x),
                std::abs(sel->nRgnPts[1].y - sel->nRgnPts[0].y)};
    TForm65 dialog(&main, mask, mask ? TSize{} : size);
    if (ShowDialog(dialog) != QDialog::Accepted)
        return;
    size = dialog.Size();
    if (!mask) {
        const bool smooth = main.OptionBar().Options(tcRoundRectSelection).SelSmooth;
        Reshape(main, "设置选区圆角", "正在设置选区圆角...",
                [=](TqzImageVcl& img) { return RoundShape(img, size, smooth); });
    } else if (size.width > 0) {
        Reshape(main, "调整选区", "正在设置选区圆角...",
                [=](TqzImageVcl& img) { return RoundMask(img, size.width); });
    }
}

// Select > Rotate selection
static void N200Click(TForm1& main)
{
    if (!Selection(main))
        return;
    TForm34 dialog(&main);
    if (ShowDialog(dialog) == QDialog::Accepted && dialog.Angle() != 0)
        Reshape(main, "旋转选区", "正在处理图像...",
                [&](TqzImageVcl& img) { return img.RevolveSelrgn(dialog.Angle()); });
}

// Select > Scale selection
static void N469Click(TForm1& main)
{
    if (!Selection(main))
        return;
    TForm115 dialog(&main);
    if (ShowDialog(dialog) != QDialog::Accepted)
        return;
    bool number = false;
    const double percent = dialog.Percent().toDouble(&number);
    // 100 would change nothing, so it ends here without a step in the history, as do 0 and text
    // that is no number. 150 becomes the factor 1.5.
    if (number && percent > 0 && percent != 100)
        Reshape(main, "缩放选区", "正在处理图像...",
                [=](TqzImageVcl& img) { return img.ZoomSelRgn(float(percent / 100)); });
}

static const TCommands commands{{"N233Click", [](TForm1& main) { GrowOrShrink(main, true); }},
                                {"N234Click", [](TForm1& main) { GrowOrShrink(main, false); }},
                                {"N263Click", N263Click},
                                {"N301Click", N301Click},
                                {"N200Click", N200Click},
                                {"N469Click", N469Click}};
}
