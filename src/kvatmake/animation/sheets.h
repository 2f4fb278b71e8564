#pragma once
// A frame sheet is one picture with all frames in a grid of equal cells, row by row.

#include "animation/playing.h"

namespace kvatmake
{
// Puts LCnt frames into each row. The number of frames must be a multiple of it.
TBitmap OutFramesBmp(const TAnimation& amn, int LCnt);
// Makes a frame of each complete cell. A cell is at most as large as the sheet.
TAnimation AnimationOfSheet(const TShown& sheet, TSize cell, int delay);

// What a name such as "cat_120x90_80.bmp" tells; 0 for what it does not.
struct TSheetInfo
{
    int tmpw = 0, tmph = 0;
    int tmpspeed = 0; // milliseconds
};
TSheetInfo GetActImageInfo(const QString& filename);
}
