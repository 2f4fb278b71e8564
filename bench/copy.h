#pragma once
// The unit of all figures: one copy is the time that one thread takes to copy the 24-bit pixels of a
// 6000 x 4000 layer into a buffer that is already in use.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <functional>

double CopySeconds();

// Runs the work and reports its best time as "copies", next to the figure it must keep. `restore` is not
// timed.
inline void InCopies(
    benchmark::State& state, double limit, const std::function<void()>& work,
    const std::function<void()>& restore = [] {})
{
    double best = INFINITY;
    for (auto _ : state) {
        const auto start = std::chrono::steady_clock::now();
        work();
        const std::chrono::duration<double> taken = std::chrono::steady_clock::now() - start;
        best = std::min(best, taken.count());
        restore();
    }
    state.counters["copies"] = best / CopySeconds();
    state.counters["limit"] = limit;
}
