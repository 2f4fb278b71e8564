#pragma once
// The time by which tools tell quick clicks from slow ones.

#include <chrono>
#include <cstdint>
#include <optional>

// Tests set this to choose the time.
inline std::optional<int64_t> FixedTickCount;

// Milliseconds since some moment in the past.
inline int64_t TickCount()
{
    using namespace std::chrono;
    return FixedTickCount.value_or(
        duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
}
