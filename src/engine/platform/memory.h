#pragma once
// The system grants more memory than it has, and ends the program that uses it. So we keep our own bounds.

#include <cstddef>
#include <new>

std::size_t MachineMemory(); // in bytes

// A new bitmap throws std::bad_alloc when all bitmaps together would take more bytes. Tests may lower this.
std::size_t& MostBitmapBytes();

// Throws std::bad_alloc when an operation that can only fail for lack of memory has failed.
inline void RequireMemory(bool done)
{
    if (!done)
        throw std::bad_alloc();
}
