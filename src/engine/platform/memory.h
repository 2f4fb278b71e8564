#pragma once
// The system grants more memory than it has, and ends the program that uses it. So we keep our own bounds.

#include <cstddef>
#include <new>

std::size_t MachineMemory(); // in bytes

// A bitmap throws std::bad_alloc when all together would take more than this. Tests may lower it.
std::size_t& MostBitmapBytes();

// For an operation that can only fail for lack of memory.
inline void RequireMemory(bool done)
{
    if (!done)
        throw std::bad_alloc();
}
