// Copying a photo, and pasting it into another program, which asks for a PNG file.

#include "copy.h"
#include "window.h"

#include "shell/commands.h"

#include <QClipboard>
#include <QMimeData>

using namespace kvimage;

static void CopyAPhoto(benchmark::State& state)
{
    StartApplication();
    TWindow window(16);
    InCopies(state, 30, [&] { (*FindCommand("C3Click"))(window.main); });
}
BENCHMARK(CopyAPhoto)->Iterations(5);

static void PasteOutside(benchmark::State& state)
{
    StartApplication();
    TWindow window(16);
    InCopies(state, 400, [&] {
        (*FindCommand("C3Click"))(window.main);
        const QMimeData* const copied = QGuiApplication::clipboard()->mimeData();
        if (copied->data("image/png").isEmpty())
            state.SkipWithError("nothing was copied");
        copied->data("image/png"); // programs ask more than once
    });
}
BENCHMARK(PasteOutside)->Iterations(3);
