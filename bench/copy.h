#pragma once
// The unit of all figures: one copy is the time that one thread takes to copy the 24-bit pixels of a
// 6000 x 4000 layer into a buffer that is already in use.

#include <benchmark/benchmark.h>

#include <chrono>
#include <functional>

double CopySeconds();

// Runs the work and reports its mean time as "copies", next to the figure it must keep. `restore` is not
// timed.
inline void InCopies(
    benchmark::State& state, double limit, const std::function<void()>& work,
    const std::function<void()>& restore = [] {})
{
    double seconds = 0;
    for (auto _ : state) {
        const auto start = std::chrono::steady_clock::now();
        work();
        seconds += std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
        restore();
    }
    state.counters["copies"] = seconds / double(state.iterations()) / CopySeconds();
    state.counters["limit"] = limit;
}
