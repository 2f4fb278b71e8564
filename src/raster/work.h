#pragma once

#include <functional>

// What a long routine may use and whom it tells how far it is.
struct TWork
{
    int Threads = 1; // 1 to 16; the bytes are the same for any number
    std::function<void(int max, int value)> OnShowProgressBox, OnProgress;
};
