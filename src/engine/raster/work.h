#pragma once

#include <functional>

// The thread count and the progress callbacks for a long routine.
struct TWork
{
    int Threads = 1; // 1 to 16; the bytes are the same for any number
    std::function<void(int max, int value)> OnShowProgressBox, OnProgress;
};

// Calls each(0) to each(count - 1) on the threads of `work`, and its OnProgress on this one.
void ForEachFrame(int count, const TWork& work, const std::function<void(int index)>& each);
