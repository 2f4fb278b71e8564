#pragma once
// The colours of the colour table before the user has chosen any.

#include "platform/colors.h"

#include <array>

constexpr int ChartColumns = 16, ChartRows = 5;

// Entry 0 is the colour chosen last. The last entry is not shown, but belongs to the file of these colours.
using TCustomColors = std::array<TColor, ChartColumns * ChartRows + 1>;

inline TCustomColors ChartColors()
{
    // 0xRRGGBB, as a user writes them.
    constexpr int chart[ChartRows][ChartColumns] = {
        {0xFF0000, 0xFFFF00, 0x00FF00, 0x00FFFF, 0x0000FF, 0xFF00FF, 0xFFFFFF, 0xE6E6E6, 0xDADADA, 0xCDCDCD,
         0xC0C0C0, 0xB4B4B4, 0xA8A8A8, 0x9A9A9A, 0x8D8D8D, 0x818181},
        {0xEE1D24, 0xFFF100, 0x00A650, 0x00AEEF, 0x2F3192, 0xED008C, 0x747474, 0x666666, 0x595959, 0x4B4B4B,
         0x3E3E3E, 0x303030, 0x212121, 0x131313, 0x0A0A0A, 0x000000},
        {0xF7977A, 0xFBAD82, 0xFDC68C, 0xFFF799, 0xC6DF9C, 0xA4D49D, 0x81CA9D, 0x7BCDC9, 0x6CCFF7, 0x7CA6D8,
         0x8293CA, 0x8881BE, 0xA286BD, 0xBC8CBF, 0xF49BC1, 0xF5999D},
        {0xEE1D24, 0xF16522, 0xF7941D, 0xFFF100, 0x8FC63D, 0x37B44A, 0x00A650, 0x00A99E, 0x00AEEF, 0x0072BC,
         0x0054A5, 0x2F3192, 0x652C91, 0x91278F, 0xED008C, 0xEE105A},
        {0x790000, 0x7B3000, 0x7C4900, 0x827A00, 0x3E6617, 0x045F20, 0x005824, 0x005951, 0x005B7E, 0x003562,
         0x002056, 0x0C004B, 0x31004A, 0x4B0048, 0x7A0045, 0x7A0026},
    };
    TCustomColors colors{};
    for (int i = 0; i < ChartColumns * ChartRows; i++) {
        const int rgb = chart[i / ChartColumns][i % ChartColumns];
        colors[i] = ColorOf(rgb >> 16, rgb >> 8 & 255, rgb & 255);
    }
    return colors;
}
