#pragma once

#include <functional>

// How many threads long work may use, 1 to 16: the user's setting, else the number of processors.
int MachineThreads();

// Splits the rows 0 .. rows - 1 into n (at most 16) equal bands, the remainder in the last one, runs
// work(first, last exclusive) on them side by side and returns when all are done. A band for which no thread
// can be started runs on the calling thread. An exception of a band is thrown again after all have ended.
void RunBands(int rows, int n, const std::function<void(int first, int last)>& work);

// The same for rows that take unequal time: each free thread takes the next strip of `height` rows.
void RunStrips(int rows, int height, int n, const std::function<void(int first, int last)>& work);

// Builds a second variant of a hot kernel for newer processors and chooses at run time. The bytes stay the
// same: only integers and uncontracted floating point are used.
#if defined(__x86_64__) && defined(__gnu_linux__) && !defined(__clang__) && !defined(__SANITIZE_ADDRESS__)
#define KV_FAST __attribute__((target_clones("default", "avx2", "arch=x86-64-v4")))
#else
#define KV_FAST
#endif
