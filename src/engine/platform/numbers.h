#pragma once
// All rounding of the system. NaN, infinities and values out of range give 0.

#include <bit>
#include <cmath>
#include <concepts>
#include <cstdint>

constexpr bool FitsInt(double value)
{
    return value > -2147483649.0 && value < 2147483648.0;
}

// Toward zero.
constexpr int Trunc(double value)
{
    return FitsInt(value) ? static_cast<int>(value) : 0;
}

// To the nearest integer, halves to even.
inline int Round(double value)
{
    const long long whole = std::llrint(value);
    return whole == static_cast<int>(whole) ? static_cast<int>(whole) : 0;
}

// The same for long double: converted to double first, 30 / 100 * 95 would become exactly 28.5. This is a
// template, so that integers still call the function above.
template <std::same_as<long double> T> int Round(T value)
{
    const long long whole = std::llrint(value);
    return whole == static_cast<int>(whole) ? static_cast<int>(whole) : 0;
}

// A fast Round for values known to fit an int. Adding a large constant leaves the result in the low bits.
constexpr int RoundInRange(double value)
{
    return static_cast<int>(std::bit_cast<int64_t>(value + 0x1.8p52));
}

constexpr int HalfUp(double value)
{
    return Trunc(value + 0.5);
}

constexpr int Clamp(int value, int low, int high)
{
    return value < low ? low : value > high ? high : value;
}

constexpr uint8_t Clamp255(int value)
{
    return static_cast<uint8_t>(Clamp(value, 0, 255));
}
