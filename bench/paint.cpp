#include "copy.h"

#include "docwindow/document_window.h"
#include "docwindow/history.h"
#include "paint/brush_list.h"
#include "paint/fill.h"
#include "paint/gradients.h"
#include "paint/marks.h"
#include "shell/main_window.h"
#include "ui/picture_view.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QMouseEvent>
#include <QTemporaryDir>

using namespace kvimage;

namespace
{
struct TLayer
{
    TBitmap colors{6000, 4000}, alpha{6000, 4000, 8};
    TPaintPlanes Planes() { return {colors, &alpha, nullptr, {}, 8}; }
};

// The editor with a document of 6000 x 4000 and the soft brush of 200 pixels. The state's arguments are the
// number of layers and the zoom in per cent.
class TPainter
{
public:
    explicit TPainter(const benchmark::State& state)
    {
        main.resize(1920, 1080);
        main.show();
        document = main.NewDocument();
        TqzImageVcl& img = *document->qzImg;
        img.CreatePicLayers(true, clWhite, 24, 6000, 4000);
        for (; img.LayerCount < state.range(0); ++img.LayerCount) {
            img.Layers[img.LayerCount] = img.Layers[0];
            img.Layers[img.LayerCount].Transparency = 0.5;
        }
        img.CurrID = img.LayerCount - 1;
        img.UpdateShowBmp();
        document->showMaximized();
        document->RefCPUSIMD();
        main.UpdateLayerList();
        document->ZoomTo(double(state.range(1)));
        main.SetToolCode(21);
        auto& brushes = *main.findChild<TBrushList*>();
        brushes.Choose(brushes.row(brushes.findItems("柔边200像素", Qt::MatchExactly).at(0)));
        QCoreApplication::processEvents();
    }

    // From corner to corner of what the window shows.
    static constexpr int Moves = 60;
    QPoint Place(int move) const
    {
        const TView& view = document->qzImg->View;
        const TPoint corner = document->View().Corner();
        const QPoint margin(30, 30), way = QPoint(view.bitmap.Width(), view.bitmap.Height()) - 2 * margin;
        return QPoint(corner.x + view.origin.x, corner.y + view.origin.y) + margin + way * move / Moves;
    }

    // The seconds until the window has painted what the event did.
    double Send(QEvent::Type type, int move) const
    {
        QWidget* const viewport = document->View().viewport();
        QMouseEvent event(type, Place(move), viewport->mapToGlobal(Place(move)),
                          type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton,
                          type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton, {});
        QElapsedTimer timer;
        timer.start();
        QCoreApplication::sendEvent(viewport, &event);
        QCoreApplication::processEvents();
        return double(timer.nsecsElapsed()) / 1e9;
    }

    bool HasPainted() const { return document->History().CanUnDo(); }

private:
    TForm1 main;
    TForm2* document;
};

// Windows without a screen, and settings that are not the user's.
void StartApplication()
{
    static const QTemporaryDir home;
    if (QCoreApplication::instance())
        return;
    for (const char* name : {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_RUNTIME_DIR"})
        qputenv(name, home.path().toUtf8());
    qputenv("QT_QPA_PLATFORM", "offscreen");
    static int argc = 1;
    static char name[] = "kvbench", *argv[] = {name, nullptr};
    new QApplication(argc, argv);
}

// The figures are milliseconds: the slowest move of a stroke and its release, as the mean of all strokes.
void BrushStroke(benchmark::State& state)
{
    StartApplication();
    const TPainter painter(state);
    double moves = 0, releases = 0;
    for (auto _ : state) {
        painter.Send(QEvent::MouseButtonPress, 0);
        double slowest = 0;
        for (int move = 1; move <= TPainter::Moves; ++move)
            slowest = std::max(slowest, painter.Send(QEvent::MouseMove, move));
        moves += slowest;
        releases += painter.Send(QEvent::MouseButtonRelease, TPainter::Moves);
    }
    if (!painter.HasPainted())
        state.SkipWithError("the brush did not paint");
    state.counters["move"] = {moves * 1000, benchmark::Counter::kAvgIterations};
    state.counters["move limit"] = 16;
    state.counters["release"] = {releases * 1000, benchmark::Counter::kAvgIterations};
    state.counters["release limit"] = 300;
}
BENCHMARK(BrushStroke)
    ->ArgNames({"layers", "zoom"})
    ->ArgsProduct({{1, 10}, {20, 100}})
    ->Iterations(5)
    ->Unit(benchmark::kMillisecond);

void WholeFill(benchmark::State& state)
{
    TLayer layer;
    TToolOptions options;
    InCopies(state, 20, [&] { Fill(layer.Planes(), {10, 10}, options); });
}
BENCHMARK(WholeFill)->Unit(benchmark::kMillisecond);

void WholeGradient(benchmark::State& state)
{
    TLayer layer;
    TToolOptions options;
    options.ToolCode = gtAcross;
    InCopies(state, 10, [&] { DrawBoxGradient(layer.Planes(), {0, 0}, {6000, 4000}, options); });
}
BENCHMARK(WholeGradient)->Unit(benchmark::kMillisecond);

void LargeEllipse(benchmark::State& state)
{
    TLayer layer;
    TToolOptions options;
    options.LineWidth = 20;
    InCopies(state, 30, [&] {
        DrawMark(layer.Planes(), {TMark::Ellipse, {{10, 10}, {5990, 3990}}}, options);
    });
}
BENCHMARK(LargeEllipse)->Unit(benchmark::kMillisecond);
}
