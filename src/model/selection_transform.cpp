#include "model/document.h"

void TqzImageVcl::FindSelrgnMaxandMinPoint(TPoint& MaxV, TPoint& MinV) const
{
    const TBitmap& mask = SelRgn.nRgn;
    if (!SelRgn.nSeled)
        return;
    MaxV = {0, 0};
    MinV = {mask.Width(), mask.Height()};
    for (int y = 0; y < mask.Height(); ++y) {
        const uint8_t *row = mask.Row(y), *end = row + mask.Width();
        const auto selected = [](uint8_t value) { return value != 0; };
        const uint8_t* first = std::find_if(row, end, selected);
        if (first == end)
            continue;
        while (end[-1] == 0)
            --end;
        MinV = {std::min(MinV.x, int(first - row)), std::min(MinV.y, y)};
        MaxV = {std::max(MaxV.x, int(end - row) - 1), y};
    }
}
