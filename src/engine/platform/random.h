#pragma once

#include <cstdint>

// The program's one generator, for the main thread: 0 .. n - 1; 0 for n < 1.
int Random(int n);

// Begins a new sequence, by the clock.
void SeedRandom();
// Repeats a sequence, for tests and shipped content.
void SeedRandom(uint32_t seed);
