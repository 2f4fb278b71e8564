/*
 * Finds the two corners, both inclusive, of the box around all mask values above 0. Without a
 * selection the arguments stay as they were.
 */
#include "model/document.h"

void TqzImageVcl::FindSelrgnMaxandMinPoint(TPoint& MaxV, TPoint& MinV) const
{
    if (!SelRgn.nSeled)
        return;
    const TBitmap& mask = SelRgn.nRgn;
    MaxV = {0, 0};
    MinV = {mask.Width(), mask.Height()};
    for (int y = 0; y < mask.Height(); ++y) {
        const uint8_t* const row = mask.Row(y);
        const uint8_t* const end = row + mask.Width();
        const auto selected = [](uint8_t value) { return value != 0; };
        const uint8_t* const first = std::find_if(row, end, selected);
        if (first == end)
            continue;
        // Going backwards, base() lies one past the pixel found, hence the 1 taken off below.
        const auto last = std::find_if(std::reverse_iterator(end), std::reverse_iterator(first), selected);
        MinV = {std::min(MinV.x, int(first - row)), std::min(MinV.y, y)};
        MaxV = {std::max(MaxV.x, int(last.base() - row) - 1), y};
    }
}
