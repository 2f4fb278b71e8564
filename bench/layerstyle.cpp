/*
 * Measures what layer styles cost, first by rebuilding three of them directly, then by dragging
 * the size slider in the style dialog. Both work on a white layer whose alpha is a disc. The
 * dialog benchmark runs its timing loop inside DialogAnswer, because only there is the dialog
 * open.
 */
#include "copy.h"
#include "window.h"

#include "layerstyle/layer_style.h"
#include "styledialog/style_dialog.h"
#include "ui/message.h"

#include <QDialog>
#include <QElapsedTimer>
#include <QSlider>

using namespace kvimage;

// A disc on a layer of 2000 x 2000 pixels, whose copy takes a sixth of the copy that is the unit here.
static std::unique_ptr<TqzImageVcl> Disc()
{
    auto img = std::make_unique<TqzImageVcl>();
    img->CreatePicLayers(true, clWhite, 24, 2000, 2000);
    img->CanUseThread = true;
    img->ThreadCount = 8;
    TBitmap& alpha = img->Layers[0].mark8;
    for (int y = 0; y < 2000; ++y)
        for (int x = 0; x < 2000; ++x)
            alpha.Row(y)[x] = (x - 1000) * (x - 1000) + (y - 1000) * (y - 1000) < 900 * 900 ? 255 : 0;
    return img;
}

static void StylesOf20Rebuilt(benchmark::State& state)
{
    const auto img = Disc();
    SetLayerProjection1(*img, 0, 0, 75, 5, 5, 0, 20, clBlack, {});
    SetLayerOutLight(*img, 0, 0, 75, 0, 20, clWhite, {});
    SetLayerDrawFrame(*img, 0, 0, 100, 0, 20, clBlack, {});
    // A sixth of 50 copies, since 2000 x 2000 is a sixth of 6000 x 4000.
    InCopies(state, 50.0 / 6, [&] {
        RefLayerProjection(*img, 0);
        RefLayerOutLight(*img, 0);
        RefLayerDrawFrame(*img, 0);
    });
}
BENCHMARK(StylesOf20Rebuilt)->Unit(benchmark::kMillisecond);

// A drag of the size in the real dialog: twenty values arrive between two repaints, and cost as much as one.
static void StyleSizeDragged(benchmark::State& state, TStylePage page, int size)
{
    StartApplication();
    TWindow window(30);
    window.img.CreatePicLayers(true, clWhite, 24, 2000, 2000);
    window.img.Layers[0].mark8 = Disc()->Layers[0].mark8;
    // The layers were replaced after the window had been built, so the list has to be brought up
    // to date.
    window.main.UpdateLayerList();
    window.document.ZoomTo(40);
    DialogAnswer = [&](QDialog& dialog) {
        dialog.show();
        auto* const track =
            dialog.findChild<QWidget*>(QString("Page%1").arg(page + 1))->findChild<QSlider*>("Size");
        const auto drag = [&](int first, int last) {
            const int before = window.repaints;
            QElapsedTimer time;
            time.start();
            for (int value = first; value <= last; ++value)
                track->setValue(value);
            for (int pass = 0; pass < 3; ++pass) // the preview, then the repaint
                QCoreApplication::processEvents();
            // Without a repaint the time would cover only the slider, so the run is reported as an
            // error.
            if (window.repaints == before)
                state.SkipWithError("the view was not repainted");
            return double(time.nsecsElapsed());
        };
        double one = 0, twenty = 0;
        for (auto _ : state) {
            // The two drags end on different values, so the slider moves each time. For size 20
            // the first sets 19 and the second runs from 1 to 20; setting an unchanged value would
            // emit no signal.
            one += drag(size - 1, size - 1);
            twenty += drag(size - 19, size);
        }
        // Both sums are in nanoseconds. The first counter is the mean time of twenty values in
        // copies; in the ratio below it the number of iterations cancels out.
        state.counters["copies"] = twenty / 1e9 / double(state.iterations()) / CopySeconds();
        state.counters["builds"] = twenty / one;
        state.counters["most"] = 2;
        return int(QDialog::Rejected);
    };
    EditLayerStyle(window.main, page);
    // The handler refers to locals of this function, so it must not outlive it.
    DialogAnswer = nullptr;
}
BENCHMARK_CAPTURE(StyleSizeDragged, shadow_20, spShadow, 20)->Iterations(8)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(StyleSizeDragged, shadow_200, spShadow, 200)->Iterations(8)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(StyleSizeDragged, stroke_200, spStroke, 200)->Iterations(8)->Unit(benchmark::kMillisecond);
