#pragma once
// The system grants more memory than it has, and ends the program that uses it. So we keep our own bounds.

#include <cstddef>
#include <cstdint>
#include <new>

std::size_t MachineMemory(); // in bytes

// A new bitmap throws std::bad_alloc when all bitmaps together would take more bytes. Tests may lower this.
std::size_t& MostBitmapBytes();

// The bytes that this program can still get: what other programs leave of the machine's memory, and what the
// limits of its control groups leave.
std::size_t SystemFreeMemory();
// What the checks below ask. Tests may replace it.
inline std::size_t (*FreeMemory)() = SystemFreeMemory;

// Throws std::bad_alloc when the program cannot get as many bytes. Takes none. Call it before large memory is
// taken in other ways than by bitmaps, or will be needed soon.
void RequireFree(double bytes);

// The memory of bitmaps. Fresh pages cost more than most work on them, so large blocks are kept for the next
// bitmap. `size` becomes that of the block, which may be larger. Throws std::bad_alloc beyond the bounds.
uint8_t* TakeBlock(std::size_t& size);
void GiveBlock(uint8_t* block, std::size_t size);

// Throws std::bad_alloc when an operation that can only fail for lack of memory has failed.
inline void RequireMemory(bool done)
{
    if (!done)
        throw std::bad_alloc();
}
