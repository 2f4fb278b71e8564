/*
 * Measures the copy that serves as the unit for other figures, and holds the program's entry
 * point. InCopies divides its best time by CopySeconds(), which measures at the first call and
 * returns the same value from then on. Benchmarks are registered before main starts, so main only
 * has to read the options and run them.
 */
#include "copy.h"

#include "platform/bitmap.h"
#include "ui/message.h"

#include <algorithm>
#include <cstring>
#include <vector>

double CopySeconds()
{
    static const double seconds = [] {
        const TBitmap source(6000, 4000);
        TBitmap target = source;
        std::vector<double> times;
        for (int i = 0; i < 15; ++i) {
            const auto start = std::chrono::steady_clock::now();
            std::memcpy(target.Row(0), source.Row(0), source.Stride() * source.Height());
            // Keeps the compiler from dropping a copy that nobody reads.
            benchmark::ClobberMemory();
            times.push_back(std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
        }
        // The median is the eighth of the 15 sorted times, so a few slow or fast runs do not
        // matter.
        std::sort(times.begin(), times.end());
        return times[times.size() / 2];
    }();
    return seconds;
}

static void Copy(benchmark::State& state)
{
    const TBitmap source(6000, 4000);
    TBitmap target = source;
    InCopies(state, 1, [&] { std::memcpy(target.Row(0), source.Row(0), source.Stride() * source.Height()); });
    state.counters["ms"] = CopySeconds() * 1000;
}
BENCHMARK(Copy)->Unit(benchmark::kMillisecond);

int main(int argc, char** argv)
{
    DialogAnswer = [](QDialog&) { return int(QDialog::Accepted); }; // nobody is there to close a help tip
    benchmark::Initialize(&argc, argv);
    if (benchmark::ReportUnrecognizedArguments(argc, argv))
        return 1;
    benchmark::RunSpecifiedBenchmarks();
}
