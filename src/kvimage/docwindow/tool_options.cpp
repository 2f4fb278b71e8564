/*
 * Converts between item numbers of the option bar and pen or brush values by position in a list,
 * with a fallback for what the list lacks.
 */
#include "docwindow/tool_options.h"

#include "text3d/style_lists.h"

namespace kvimage
{
// The position is the item number: 2 gives pmXor.
constexpr TPenMode PenModes[] = {pmCopy,        pmNotCopy,  pmXor,  pmNot,     pmMerge,      pmMergePenNot,
                                 pmMergeNotPen, pmNotMerge, pmMask, pmNotMask, pmMaskPenNot, pmMaskNotPen};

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
    return IndexOr(FillModes, nStyle, 1);
}
}
