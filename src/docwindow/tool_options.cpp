/*
 * Translates between list indices and the pen and fill enums through fixed tables. The position in
 * a table is the index, so reordering entries changes what an existing index selects. Unknown
 * input gives a fallback: GetPenStyle(2) is psDot, GetPenStyle(9) is psSolid.
 */
#include "docwindow/tool_options.h"

#include <algorithm>
#include <iterator>

namespace kvimage
{
constexpr TPenStyle PenStyles[] = {psSolid, psDash, psDot, psDashDot, psDashDotDot, psInsideFrame};
constexpr TPenMode PenModes[] = {pmCopy,        pmNotCopy,  pmXor,  pmNot,     pmMerge,      pmMergePenNot,
                                 pmMergeNotPen, pmNotMerge, pmMask, pmNotMask, pmMaskPenNot, pmMaskNotPen};
constexpr TBrushStyle FillModes[] = {bsClear,     bsSolid,     bsHorizontal, bsVertical,
                                     bsBDiagonal, bsFDiagonal, bsCross,      bsDiagCross};

template <class T, std::size_t N> static T ItemOr(const T (&items)[N], int id, T other)
{
    return id >= 0 && id < int(N) ? items[id] : other;
}

template <class T, std::size_t N> static int IndexOr(const T (&items)[N], T value, int other)
{
    const auto found = std::find(items, items + N, value);
    return found == items + N ? other : int(found - items);
}

TPenStyle GetPenStyle(int id)
{
    return ItemOr(PenStyles, id, psSolid);
}
int GetPenStyleID(TPenStyle nStyle)
{
    return IndexOr(PenStyles, nStyle, 0);
}
TPenMode GetPenMode(int id)
{
    return ItemOr(PenModes, id, pmCopy);
}
TBrushStyle GetFillMode(int id)
{
    return ItemOr(FillModes, id, bsClear);
}
int GetFillModeID(TBrushStyle nStyle)
{
    // The fallbacks differ by direction: an unknown style gives index 1, bsSolid, while an unknown
    // index gives bsClear.
    return IndexOr(FillModes, nStyle, 1);
}
}
