#include "platform/threads.h"

#include "platform/settings.h"

#include <QThread>

#include <algorithm>
#include <atomic>
#include <exception>
#include <system_error>
#include <thread>
#include <vector>

void RunBands(int rows, int n, const std::function<void(int first, int last)>& work)
{
    n = std::clamp(n, 1, 16);
    const int height = rows / n;
    std::vector<std::exception_ptr> failures(n);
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
        std::vector<std::jthread> workers;
        workers.reserve(n);
        for (int i = 0; i < n - 1 && height > 0; ++i) {
            try {
                workers.emplace_back(band, i);
            } catch (const std::system_error&) {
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
