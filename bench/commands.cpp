// Everyday commands on a photo in its window.

#include "copy.h"
#include "window.h"

#include "model/adjustments.h"
#include "shell/commands.h"

#include <QClipboard>
#include <QMimeData>

using namespace kvimage;

static void Run(TWindow& window, const char* handler)
{
    (*FindCommand(handler))(window.main);
    // Handles the events that the command leaves behind as well, so repaints that are waiting
    // count towards its time.
    QCoreApplication::processEvents();
}

static void CopyAPhoto(benchmark::State& state)
{
    StartApplication();
    TWindow window(16);
    InCopies(state, 30, [&] { Run(window, "C3Click"); });
}
BENCHMARK(CopyAPhoto)->Iterations(5);

// Another program asks for a PNG file, often more than once.
static void PasteOutside(benchmark::State& state)
{
    StartApplication();
    TWindow window(16);
    InCopies(state, 400, [&] {
        Run(window, "C3Click");
        const QMimeData* const copied = QGuiApplication::clipboard()->mimeData();
        for (int request = 0; request < 2; ++request)
            if (copied->data("image/png").isEmpty())
                state.SkipWithError("nothing was copied");
    });
}
BENCHMARK(PasteOutside)->Iterations(3);

static void MergeAll(benchmark::State& state)
{
    StartApplication();
    TWindow window(16);
    while (window.img.LayerCount > 2)
        window.img.RemoveLayer(2);
    // Taken after the removals, which may move the layers. Layer 1 is then reset and turned into a
    // hue adjustment on top of layer 0, so there are two layers to merge.
    TqzLayer& top = window.img.Layers[1];
    top = {};
    top.nType = lkHSL;
    SetHueSet(top, {.Hue = 20, .Saturation = 10});
    InCopies(
        state, 100, [&] { Run(window, "N63Click"); }, [&] { window.document.UnDoHistory(); });
    // Without its layers back, a later round would have had less to merge, and the best time would
    // look too good.
    if (window.img.LayerCount != 2)
        state.SkipWithError("undo did not bring the layers back");
}
BENCHMARK(MergeAll)->Iterations(4);
