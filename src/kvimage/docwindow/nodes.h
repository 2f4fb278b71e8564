#pragma once
// Outlines and curves that are edited point by point.

#include "platform/geometry.h"

#include <cstdlib>
#include <vector>

namespace kvimage
{
// Inserts a point before or behind the nearest node, depending on the side on which it lies. The last node
// never counts as the nearest. In a closed outline the last node leads to the first one.
inline void InsertNode(std::vector<TPoint>& nodes, TPoint point, bool closed)
{
    const auto distance = [=](TPoint node) {
        return std::abs(node.x - point.x) + std::abs(node.y - point.y);
    };
    const auto last = nodes.end() - 1;
    const auto near = std::ranges::min_element(nodes.begin(), last, {}, distance);
    const bool vertical = std::abs(near->y - point.y) >= std::abs(near->x - point.x);
    const auto way = [=](TPoint from, TPoint to) { return vertical ? to.y - from.y : to.x - from.x; };
    const bool wraps = closed && near == nodes.begin() && near != last;
    const int step = near == last ? 1 : wraps ? way(*last, *near) : way(*near, near[1]);
    const bool beyond = step > 0 ? way(*near, point) > 0 : way(*near, point) < 0;
    nodes.insert(!beyond ? near : wraps ? last : near + 1, point);
}
}
