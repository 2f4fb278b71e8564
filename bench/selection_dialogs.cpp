// Commands through their dialogs, with the composite and the marching ants.

#include "copy.h"
#include "window.h"

#include "commands/selection_edge.h"
#include "shell/commands.h"

using namespace kvimage;

// Measures `work` in the open dialog of a command, then cancels it.
static void InDialog(benchmark::State& state, const char* handler, double limit,
                     const std::function<void(QDialog&)>& work)
{
    // The application must exist before the window, as widgets cannot be created without it.
    StartApplication();
    TWindow window(25);
    // Reads the first argument, so each benchmark that comes through here must be registered with
    // an Arg.
    if (state.range(0))
        window.Select();
    // The old handler comes back when the function is left. That matters because the new one
    // refers to its locals.
    const QScopedValueRollback<decltype(DialogAnswer)> answer(DialogAnswer, [&](QDialog& dialog) {
        // Done once untimed, so the loop does not measure the first preview in a fresh dialog.
        work(dialog);
        InCopies(state, limit, [&] { work(dialog); });
        return int(QDialog::Rejected);
    });
    (*FindCommand(handler))(window.main);
}

static void CustomFilterPreview(benchmark::State& state)
{
    InDialog(state, "N218Click", 60,
             [](QDialog& dialog) { dialog.findChild<QPushButton*>("BitBtn3")->click(); });
}
BENCHMARK(CustomFilterPreview)->Arg(0)->Unit(benchmark::kMillisecond)->UseRealTime();

// With a selection the result is added to it. The limit is one second.
static void FindColorPreview(benchmark::State& state, const char* handler, const char* field, bool graded)
{
    int value = 40;
    // The limit is in copies: if one copy took 0.01 s, a second would be 100 of them.
    InDialog(state, handler, 1 / CopySeconds(), [&](QDialog& dialog) {
        dialog.findChild<QCheckBox*>("Ck1")->setChecked(graded);
        dialog.findChild<QRadioButton*>("Rb2")->setChecked(state.range(0));
        // The value alternates between 41 and 40, so every run changes the field. From the second
        // run on the two buttons already have their state and emit nothing.
        dialog.findChild<TSpinEdit*>(field)->SetValue(value ^= 1);
    });
}
BENCHMARK_CAPTURE(FindColorPreview, Rgb, "F2Click", "SpinEdit1", false)
    ->Arg(1)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
BENCHMARK_CAPTURE(FindColorPreview, Graded, "F2Click", "SpinEdit1", true)
    ->Arg(1)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
BENCHMARK_CAPTURE(FindColorPreview, Hue, "H2Click", "SpinEdit4", false)
    ->Arg(1)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

static void FeatherBy20(benchmark::State& state)
{
    StartApplication();
    TWindow window(25);
    window.Select();
    // The mask is not restored, so each run feathers the result of the last. The notification to
    // the window belongs to the measured time.
    InCopies(state, 1 / CopySeconds(), [&] {
        FeatherMask(window.img, 20);
        window.document.SelectionChanged();
    });
}
BENCHMARK(FeatherBy20)->Unit(benchmark::kMillisecond)->UseRealTime();
