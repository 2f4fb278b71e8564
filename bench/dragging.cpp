// Drags in the real document window.

#include "window.h"

#include "platform/clock.h"
#include "raster/masks.h"
#include "shell/option_bar.h"
#include "ui/controls.h"

#include <benchmark/benchmark.h>

#include <QAbstractButton>

#include <cmath>

using namespace kvimage;

namespace
{
// One iteration is one move. At 30 repaints per second the 120 moves take 4 seconds.
constexpr int Moves = 120, LeastPerSecond = 30;

// Each prepares a drag and says where it begins.
using TStart = QPoint (*)(TWindow& window);

QPoint Hand(TWindow& window)
{
    window.document.FormKeyDown(Qt::Key_Space, {});
    return window.Middle();
}

// Adds to a selection, which stays in sight.
template <int code> QPoint Selecting(TWindow& window)
{
    window.Select();
    window.main.SetToolCode(code);
    window.main.OptionBar().Control<QAbstractButton>(code == 2 ? "opnRb5" : "opnRb2")->setChecked(true);
    return window.Middle() - QPoint(300, 200);
}

// With a tip of 100 pixels, a disc as the shape and a selection of 300 x 300.
template <int code> QPoint Retouching(TWindow& window)
{
    // Static, because the option bar keeps the path of the disc after this function has returned.
    static const QTemporaryDir folder;
    const QString disc = folder.filePath("disc.bmp");
    TBitmap picture(256, 256, 8);
    DrawEllipseMask8(picture);
    picture.View().save(disc);
    TOptionBar& options = window.main.OptionBar();
    options.Brush.File = options.ShapeFile = disc;
    options.Control<TSpinEdit>("opnEdit12")->SetValue(100);
    options.Control<TSpinEdit>("opnEdit13")->SetValue(100);
    window.img.SelRgn.nType = skEllipse;
    window.img.SelRgn.nRgnPts = {{2850, 1850}, {3150, 2150}};
    window.img.CreateRgnBmp(window.img.CurrID, 0, 0, 0, true);
    window.img.SelRgn.nSeled = true;
    // Told last, once type, points, mask and flag all describe the same selection.
    window.document.SelectionChanged();
    window.main.SetToolCode(code);
    return window.Middle() + QPoint(100, 100);
}

// Nine nodes to and fro across the view, with a pen of 100 pixels.
QPoint WideCurve(TWindow& window)
{
    window.main.SetToolCode(tcCurve);
    window.main.OptionBar().Control<TSpinEdit>("opnEdit4")->SetValue(100);
    // The nodes stand 100 pixels apart, from 400 left of the middle to 400 right of it, in turn
    // 300 above and 300 below, the first one above. The clock is put on by a second before each
    // click, so no two clicks come close together in time.
    for (int i = -4; i <= 4; ++i) {
        FixedTickCount = TickCount() + 1000;
        for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease})
            window.Send(type, window.Middle() + QPoint(100 * i, i % 2 ? 300 : -300));
    }
    // Parts the press that begins the drag from the click that set the last node.
    FixedTickCount = TickCount() + 1000;
    return window.Middle() + QPoint(450, 0);
}

QPoint Layer(TWindow& window)
{
    window.main.SetToolCode(tcMove);
    return window.Middle();
}

QPoint Group(TWindow& window)
{
    // The group takes in the layers from 1 on; layer 0 stays outside.
    for (int i = 1; i < TWindow::Layers; ++i)
        window.img.Layers[i].nLayerGroup = 1;
    return Layer(window);
}

QPoint Selection(TWindow& window)
{
    window.Select();
    window.main.SetToolCode(tcMove);
    return window.Show(TWindow::Width - 200, TWindow::Height / 2);
}

QPoint LayerHandle(TWindow& window)
{
    window.main.RunItem("N273");
    return window.Show(TWindow::Width, TWindow::Height);
}

QPoint TurningHandle(TWindow& window)
{
    // The same corner, but pressed 9 pixels further right and 9 further down, about 13 pixels away
    // from it.
    return LayerHandle(window) + QPoint(9, 9);
}

QPoint ShapeHandle(TWindow& window)
{
    window.Select();
    window.main.RunItem("N144Click");
    return window.Show(TWindow::Width - 100, TWindow::Height - 100);
}

QPoint ContentHandle(TWindow& window)
{
    window.Select();
    window.main.RunItem("N273");
    return window.Show(TWindow::Width - 101, TWindow::Height - 101);
}

// The pointer circles, 25 pixels at each move; every move must end in a repaint.
void Drag(benchmark::State& state, TStart start, double percent)
{
    StartApplication();
    TWindow window(percent);
    const QPoint press = start(window);
    window.Send(QEvent::MouseButtonPress, press);
    // Repaints from the preparation and the press do not count.
    window.repaints = 0;
    int move = 0;
    for (auto _ : state) {
        constexpr double Radius = 200;
        // An arc of 25 pixels on a radius of 200 is 0.125 radians, so a full circle takes about 50
        // moves and 120 moves make 2.4 circles. At angle 0 `way` is zero, so the circle starts at
        // the press; its centre lies 141 pixels to the left of that and 141 above. The first move
        // goes to (-19, 17) from the press, which is 25 pixels away.
        const double angle = ++move * 25 / Radius;
        const QPointF way(std::cos(angle) - std::sin(angle) - 1, std::cos(angle) + std::sin(angle) - 1);
        window.Send(QEvent::MouseMove, press + (way * Radius / std::sqrt(2)).toPoint());
    }
    // WideCurve sets the clock, and the benchmarks after it need the real one.
    FixedTickCount.reset();
    if (window.repaints < Moves)
        state.SkipWithError("the drag is not shown");
    // Moves divided by the elapsed time: 120 moves in 2 seconds give 60, to be held against the 30
    // of `least`.
    state.counters["repaints"] = benchmark::Counter(Moves, benchmark::Counter::kIsRate);
    state.counters["least"] = LeastPerSecond;
}

// At 20 % the whole picture is seen. From 125 % on little enough is seen for moved layers to be composed at
// each step.
const struct
{
    const char* name;
    TStart start;
    std::vector<int> percents;
} Drags[] = {
    {"View", Hand, {50, 100, 1600}},
    {"Rectangle", Selecting<1>, {20, 100}},
    {"RoundRect", Selecting<2>, {20}},
    {"Ellipse", Selecting<3>, {20}},
    {"Lasso", Selecting<5>, {20}},
    {"Polygon", Selecting<6>, {20}},
    {"Shape", Retouching<tcShapeSelection>, {20, 100}},
    {"Smart", Retouching<tcSmartSelection>, {20, 100}},
    {"Curve", Retouching<tcCurve>, {20, 100}},
    {"WideCurve", WideCurve, {20}},
    {"CurveSelection", Retouching<tcCurveSelection>, {20}},
    {"Clone", Retouching<tcClone>, {20, 100}},
    {"Lighten", Retouching<tcLighten>, {20, 100}},
    {"Shrink", Retouching<tcShrink>, {20, 100}},
    {"RedEye", Retouching<tcRedEye>, {20, 100}},
    {"Patch", Retouching<tcPatch>, {20, 100}},
    {"Layer", Layer, {20, 100, 125, 400}},
    {"Group", Group, {20, 125}},
    {"Selection", Selection, {20, 100, 140}},
    {"LayerHandle", LayerHandle, {20, 400}},
    {"TurningHandle", TurningHandle, {20, 400}},
    {"ShapeHandle", ShapeHandle, {20, 140}},
    {"ContentHandle", ContentHandle, {20}},
};

// The lambda runs before main, to give this constant its value, and after Drags has been filled,
// which stands above it. A row with two percentages becomes two benchmarks, such as
// DragRectangle/20% and DragRectangle/100%.
const bool registered = [] {
    for (const auto& [name, start, percents] : Drags)
        for (const int percent : percents)
            benchmark::RegisterBenchmark(qPrintable(QString("Drag%1/%2%").arg(name).arg(percent)), Drag,
                                         start, percent)
                ->Iterations(Moves)
                ->Unit(benchmark::kMillisecond)
                ->UseRealTime();
    return true;
}();
}
