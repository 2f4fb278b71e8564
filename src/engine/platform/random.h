#pragma once

#include <cstdint>

// Returns a random number from 0 to n - 1, or 0 for n < 1. Call it on the main thread only.
int Random(int n);

// Begins a new sequence that depends on the clock.
void SeedRandom();
// Repeats a sequence, for tests and shipped content.
void SeedRandom(uint32_t seed);
