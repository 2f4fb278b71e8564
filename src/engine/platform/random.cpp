/*
 * Draws numbers from one Mersenne Twister that all calls share, seeded by the random device until
 * SeedRandom restarts it.
 */
#include "platform/random.h"

#include "platform/clock.h"

#include <chrono>
#include <random>

static std::mt19937& Generator()
{
    static std::mt19937 generator{std::random_device{}()};
    return generator;
}

int Random(int n)
{
    // Scales 32 random bits down to the range: for n = 6 a draw of 2^31 gives 3.
    return n < 1 ? 0 : static_cast<int>(uint64_t(Generator()()) * uint64_t(n) >> 32);
}

void SeedRandom(uint32_t seed)
{
    Generator().seed(seed);
}

void SeedRandom()
{
    SeedRandom(
        uint32_t(FixedTickCount.value_or(std::chrono::steady_clock::now().time_since_epoch().count())));
}
