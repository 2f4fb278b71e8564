#pragma once

#include <functional>

// The thread count and the progress callbacks for a long routine.
struct TWork
{
    int Threads = 1; // 1 to 16; the bytes are the same for any number
    std::function<void(int max, int value)> OnShowProgressBox, OnProgress;
};
