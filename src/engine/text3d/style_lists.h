#pragma once
// Line and fill styles in the order of the dialogs' lists. Texts and templates store their index.

#include "platform/canvas.h"

constexpr TPenStyle PenStyles[] = {psSolid, psDash, psDot, psDashDot, psDashDotDot, psInsideFrame};
constexpr TBrushStyle FillModes[] = {bsClear,     bsSolid,     bsHorizontal, bsVertical,
                                     bsBDiagonal, bsFDiagonal, bsCross,      bsDiagCross};

template <class T, std::size_t N> T ItemOr(const T (&items)[N], int id, T other)
{
    return id >= 0 && id < int(N) ? items[id] : other;
}

template <class T, std::size_t N> int IndexOr(const T (&items)[N], T value, int other)
{
    const auto found = std::find(items, items + N, value);
    return found == items + N ? other : int(found - items);
}
