#pragma once
// The system grants more memory than it has, and ends the program that uses it. So we keep our own bounds.

#include <cstddef>

std::size_t MachineMemory(); // in bytes

// A bitmap throws std::bad_alloc when all together would take more than this. Tests may lower it.
std::size_t& MostBitmapBytes();
