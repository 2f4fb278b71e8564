/*
 * Times the start of the editor as a separate process, with a temporary folder for its settings
 * and data.
 */
#include "link/link.h"
#include "platform/files.h"

#include <QCoreApplication>
#include <QProcess>
#include <QTemporaryDir>

#include <benchmark/benchmark.h>

namespace
{
// From the call until the editor answers, which it does when its window stands.
void Start(benchmark::State& state)
{
    // QCoreApplication keeps a reference to argc, so it is declared first and outlives it.
    int argc = 0;
    std::optional<QCoreApplication> application;
    if (!QCoreApplication::instance())
        application.emplace(argc, nullptr);
    const QTemporaryDir home;
    for (auto _ : state) {
        QProcess editor;
        editor.start("env", {"QT_QPA_PLATFORM=offscreen", "XDG_CONFIG_HOME=" + home.path(),
                             "XDG_DATA_HOME=" + home.path(), ProgramPath() + "kvimage"});
        editor.waitForStarted();
        // env replaces itself with the program, so the process id is the editor's. Each failed
        // attempt waits up to 2 ms, which also notices an editor that has ended.
        while (!WriteMailbox({{}, {}, {}, editor.processId()}, {}))
            if (editor.waitForFinished(2))
                return state.SkipWithError("the editor has ended");
        editor.kill();
        editor.waitForFinished();
    }
    state.counters["limit_ms"] = 600;
}
BENCHMARK(Start)->Unit(benchmark::kMillisecond)->UseRealTime();
}
