// Drags in the real document window, on a screen of 1920 x 1080 and a picture of 6000 x 4000 with ten layers.

#include "docwindow/document_window.h"
#include "shell/main_window.h"
#include "shell/option_bar.h"
#include "ui/picture_view.h"

#include <benchmark/benchmark.h>

#include <QAbstractButton>
#include <QAction>
#include <QApplication>
#include <QMouseEvent>
#include <QTemporaryDir>

#include <cmath>

using namespace kvimage;

namespace
{
constexpr int Width = 6000, Height = 4000, Layers = 10, Moves = 120, LeastPerSecond = 30;

// Without a screen and without the user's settings.
void StartApplication()
{
    if (qApp)
        return;
    static const QTemporaryDir home;
    for (const char* name : {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_RUNTIME_DIR"})
        qputenv(name, home.path().toUtf8());
    qputenv("QT_QPA_PLATFORM", "offscreen");
    static int count = 1;
    static char name[] = "kvbench", *arguments[] = {name, nullptr};
    new QApplication(count, arguments);
}

class TWindow : public QObject
{
public:
    explicit TWindow(double percent) : document(*main.NewDocument()), img(*document.qzImg)
    {
        main.resize(1920, 1080);
        main.show();
        main.Item("N360")->setChecked(true);
        img.CreatePicLayers(true, clWhite, 24, Width, Height);
        TBitmap picture(Width, Height, 32);
        for (int y = 0; y < Height; ++y)
            for (int x = 0; x < Width; ++x)
                picture.Pixels32(y)[x] = {uint8_t(x), uint8_t(y), uint8_t(x ^ y), uint8_t(x / 32 + y / 64)};
        for (int i = 1; i < Layers; ++i)
            img.AddLayerFromBitmap(picture);
        img.CKLines = {{0, Height / 2}, {1, Width / 2}};
        document.RefCPUSIMD();
        document.showMaximized();
        document.RefreshAll();
        QCoreApplication::processEvents();
        document.ZoomTo(percent);
        document.View().Center(0.5, 0.5);
        Viewport().installEventFilter(this);
    }

    TForm1 main;
    TForm2& document;
    TqzImageVcl& img;
    int repaints = 0;

    QWidget& Viewport() const { return *document.View().viewport(); }
    QPoint Middle() const { return Viewport().rect().center(); }

    // Brings a pixel of the picture into sight; its place in the viewport.
    QPoint Show(int x, int y) const
    {
        document.View().Center(double(x) / Width, double(y) / Height);
        const TPoint corner = document.View().Corner();
        return {corner.x + img.GetZoomX(x), corner.y + img.GetZoomY(y)};
    }

    void Send(QEvent::Type type, const QPoint& at)
    {
        const Qt::MouseButton button = type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton;
        held = type == QEvent::MouseMove ? held : type == QEvent::MouseButtonPress;
        QMouseEvent event(type, at, Viewport().mapToGlobal(at), button, held ? Qt::LeftButton : Qt::NoButton,
                          {});
        QCoreApplication::sendEvent(&Viewport(), &event);
        QCoreApplication::processEvents();
    }

    // An ellipse over nearly all of the picture.
    void Select()
    {
        img.SelRgn.nType = skEllipse;
        img.SelRgn.nRgnPts = {{100, 100}, {Width - 100, Height - 100}};
        img.CreateRgnBmp(img.CurrID, 0, 0, 0, true);
        img.SelRgn.nSeled = true;
        document.SelectionChanged();
    }

private:
    bool eventFilter(QObject*, QEvent* event) override
    {
        repaints += event->type() == QEvent::Paint;
        return false;
    }

    bool held = false;
};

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

QPoint Layer(TWindow& window)
{
    window.main.SetToolCode(tcMove);
    return window.Middle();
}

QPoint Group(TWindow& window)
{
    for (int i = 1; i < Layers; ++i)
        window.img.Layers[i].nLayerGroup = 1;
    return Layer(window);
}

QPoint Selection(TWindow& window)
{
    window.Select();
    window.main.SetToolCode(tcMove);
    return window.Show(Width - 200, Height / 2);
}

QPoint LayerHandle(TWindow& window)
{
    window.main.RunItem("N273");
    return window.Show(Width, Height);
}

QPoint TurningHandle(TWindow& window)
{
    return LayerHandle(window) + QPoint(9, 9);
}

QPoint ShapeHandle(TWindow& window)
{
    window.Select();
    window.main.RunItem("N144Click");
    return window.Show(Width - 100, Height - 100);
}

QPoint ContentHandle(TWindow& window)
{
    window.Select();
    window.main.RunItem("N273");
    return window.Show(Width - 101, Height - 101);
}

// The pointer circles, 25 pixels at each move; every move must end in a repaint.
void Drag(benchmark::State& state, TStart start, double percent)
{
    StartApplication();
    TWindow window(percent);
    const QPoint press = start(window);
    window.Send(QEvent::MouseButtonPress, press);
    window.repaints = 0;
    int move = 0;
    for (auto _ : state) {
        constexpr double Radius = 200;
        const double angle = ++move * 25 / Radius;
        const QPointF way(std::cos(angle) - std::sin(angle) - 1, std::cos(angle) + std::sin(angle) - 1);
        window.Send(QEvent::MouseMove, press + (way * Radius / std::sqrt(2)).toPoint());
    }
    if (window.repaints < Moves)
        state.SkipWithError("the drag is not shown");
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
    {"Layer", Layer, {20, 100, 125, 400}},
    {"Group", Group, {20, 125}},
    {"Selection", Selection, {20, 100, 140}},
    {"LayerHandle", LayerHandle, {20, 400}},
    {"TurningHandle", TurningHandle, {20, 400}},
    {"ShapeHandle", ShapeHandle, {20, 140}},
    {"ContentHandle", ContentHandle, {20}},
};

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
