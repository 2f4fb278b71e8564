#pragma once
// Lets the compiler use the vector variants of these functions in plain loops over arrays.

#include <cmath>

#if defined(__x86_64__) && defined(__gnu_linux__) && !defined(__clang__)
extern "C" {
__attribute__((simd("notinbranch"))) double log(double) noexcept;
__attribute__((simd("notinbranch"))) double exp(double) noexcept;
__attribute__((simd("notinbranch"))) double atan2(double, double) noexcept;
}
#endif
