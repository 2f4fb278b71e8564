/*
 * Divides rows among short-lived threads and waits for them. RunStrips rests on RunBands: it
 * starts one band per worker, and the workers draw strip numbers from a shared atomic counter
 * until none is left.
 */
#include "platform/threads.h"

#include "platform/settings.h"

#include <QThread>

#include <algorithm>
#include <array>
#include <atomic>
#include <exception>
#include <thread>

void RunBands(int rows, int n, const std::function<void(int first, int last)>& work)
{
    constexpr int Most = 16;
    n = std::clamp(n, 1, Most);
    // 10 rows in 4 bands give 2, 2, 2 and 4. With fewer rows than bands the height is 0, and the
    // last band does everything on the calling thread.
    const int height = rows / n;
    std::array<std::exception_ptr, Most> failures;
    const auto band = [&](int i) {
        const int first = i * height, last = i == n - 1 ? rows : first + height;
        if (first >= last)
            return;
        try {
            work(first, last);
        } catch (...) {
            failures[i] = std::current_exception();
        }
    };
    {
        // The jthreads join at the end of this block, so the failures are read only after the
        // bands have ended.
        std::array<std::jthread, Most> workers;
        for (int i = 0; i < n - 1 && height > 0; ++i) {
            try {
                workers[i] = std::jthread(band, i);
            } catch (const std::exception&) { // no thread is left, or no memory for one
                band(i);
            }
        }
        band(n - 1);
    }
    for (const auto& failure : failures)
        if (failure)
            std::rethrow_exception(failure);
}

void RunStrips(int rows, int height, int n, const std::function<void(int first, int last)>& work)
{
    const int count = (rows + height - 1) / height;
    std::atomic<int> next = 0;
    n = std::clamp(count, 1, std::max(n, 1));
    RunBands(n, n, [&](int, int) {
        for (int strip; (strip = next++) < count;)
            work(strip * height, std::min(rows, (strip + 1) * height));
    });
}

int MachineThreads()
{
    if (Setting("Application", "UseThread", 1) != 1)
        return 1;
    return std::clamp(Setting("Application", "ThreadCount", QThread::idealThreadCount()), 1, 16);
}
