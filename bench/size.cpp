// Whole commands on one layer of 6000 x 4000, with their undo step. Each may take a second.

#include "window.h"

#include "ui/message.h"

#include <QLineEdit>
#include <benchmark/benchmark.h>

using namespace kvimage;

static void Command(benchmark::State& state, const char* item, const char* typed)
{
    StartApplication();
    TWindow window(12.5);
    // Always removes the first layer, so the one that was last remains.
    while (window.img.LayerCount > 1)
        window.img.RemoveLayer(0);
    // The layers were removed behind the window's back, so list and menus are refreshed before an
    // item is run.
    window.main.UpdateLayerList();
    window.main.UpdateMenus();
    DialogAnswer = [&](QDialog& dialog) {
        dialog.findChild<QLineEdit*>("Edit1")->setText(typed);
        dialog.accept();
        return dialog.result();
    };
    for (auto _ : state) {
        // Returns after the handler above has typed the value and accepted the dialog.
        window.main.RunItem(item);
        state.PauseTiming();
        // Undone outside the timing, so that every run starts at full size. Otherwise the second
        // run of HalveImage would turn a width of 3000 into 3000.
        window.document.UnDoHistory();
        state.ResumeTiming();
    }
    DialogAnswer = nullptr;
    state.counters["limit_ms"] = 1000;
}
BENCHMARK_CAPTURE(Command, HalveImage, "N429", "3000")->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(Command, HalveLayer, "N83", "3000")->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(Command, TurnImageBy30, "N25Click", "30")->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(Command, TurnLayerBy30, "N130Click", "30")->Unit(benchmark::kMillisecond)->UseRealTime();
