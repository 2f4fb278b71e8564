/*
 * Plain value types for whole-number pixel geometry, with the set operations on rectangles. Two
 * rectangles are equal when all four edges match, so different empty ones compare unequal.
 */
#pragma once

#include <algorithm>
#include <cstdint>

struct TPoint
{
    int32_t x = 0, y = 0;
    friend bool operator==(const TPoint&, const TPoint&) = default;
};

struct TSize
{
    int width = 0, height = 0;
    friend bool operator==(const TSize&, const TSize&) = default;
};

// Right and bottom are exclusive.
struct TRect
{
    int left = 0, top = 0, right = 0, bottom = 0;

    int Width() const { return right - left; }
    int Height() const { return bottom - top; }
    // True also when the edges have crossed, as they do when two separate rectangles are
    // intersected.
    bool Empty() const { return right <= left || bottom <= top; }
    bool Contains(int x, int y) const { return x >= left && x < right && y >= top && y < bottom; }
    TRect Moved(int dx, int dy) const { return {left + dx, top + dy, right + dx, bottom + dy}; }
    friend bool operator==(const TRect&, const TRect&) = default;
};

inline TRect Intersection(const TRect& a, const TRect& b)
{
    const TRect both{std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
                     std::min(a.bottom, b.bottom)};
    // Crossed edges become the default value: {0,0,2,2} and {5,5,8,8} would otherwise give
    // {5,5,2,2}, which is not equal to TRect{}.
    return both.Empty() ? TRect{} : both;
}

// The smallest rectangle that holds both; an empty one counts for nothing.
inline TRect United(const TRect& a, const TRect& b)
{
    // Without these two tests, the zeros of a default rectangle would stretch the result to the
    // origin.
    if (a.Empty())
        return b;
    if (b.Empty())
        return a;
    return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
            std::max(a.bottom, b.bottom)};
}
