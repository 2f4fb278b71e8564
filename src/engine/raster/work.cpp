/*
 * Spreads numbered calls over threads and counts them as they finish.
 */
#include "raster/work.h"

#include "platform/threads.h"

#include <atomic>
#include <thread>

void ForEachFrame(int count, const TWork& work, const std::function<void(int index)>& each)
{
    const auto caller = std::this_thread::get_id();
    std::atomic<int> done = 0;
    RunStrips(count, 1, work.Threads, [&](int first, int last) {
        for (int i = first; i < last; ++i) {
            each(i);
            const int now = ++done;
            // Calls finished on other threads raise the count too, so the reported values can skip
            // numbers.
            if (work.OnProgress && std::this_thread::get_id() == caller)
                work.OnProgress(count, now);
        }
    });
}
