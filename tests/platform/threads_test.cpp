/*
 * Checks that work split over threads reaches each row exactly once, that exceptions get back to
 * the caller, and that the work is still done without memory. For the last point the global new
 * and delete are replaced for the whole program, and a flag makes new fail on one thread.
 */
#include "platform/threads.h"

#include <QScopedValueRollback>
#include <gtest/gtest.h>

// While it is set, this thread gets no memory.
static thread_local bool NoMemory = false;

void* operator new(std::size_t size, const std::nothrow_t&) noexcept
{
    return NoMemory ? nullptr : malloc(size);
}
void* operator new(std::size_t size)
{
    if (void* const block = operator new(size, std::nothrow))
        return block;
    throw std::bad_alloc();
}
// Blocks come from malloc, so each form of delete must use free.
void operator delete(void* block) noexcept
{
    free(block);
}
void operator delete(void* block, std::size_t) noexcept
{
    free(block);
}

TEST(Threads, CoverEveryRowOnceAndPassFailuresOn)
{
    for (const int rows : {0, 3, 10, 1000}) {
        std::vector<int> seen(rows);
        const auto count = [&](int first, int last) {
            // Needs no lock as long as no two bands share a row.
            for (int y = first; y < last; ++y)
                ++seen[y];
        };
        RunBands(rows, 8, count);
        EXPECT_EQ(std::count(seen.begin(), seen.end(), 1), rows);
        // Counts on top of the first run, hence 2.
        RunStrips(rows, 32, 8, count);
        EXPECT_EQ(std::count(seen.begin(), seen.end(), 2), rows);
    }
    EXPECT_THROW(RunBands(10, 4, [](int, int) { throw std::bad_alloc(); }), std::bad_alloc);
    EXPECT_THROW(RunStrips(10, 3, 4, [](int, int) { throw std::bad_alloc(); }), std::bad_alloc);
}

TEST(Threads, AreReplacedByTheCallerWhenMemoryIsLacking)
{
    int rows = 0;
    // Built beforehand, as making a std::function may itself need memory.
    const std::function<void(int, int)> count = [&](int first, int last) { rows += last - first; };
    {
        // The inner block gives memory back before the check below.
        const QScopedValueRollback none(NoMemory, true);
        RunBands(1000, 8, count);
    }
    EXPECT_EQ(rows, 1000);
}
