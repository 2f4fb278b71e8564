/*
 * Lays the frames of an animation out as a grid on one picture, cuts such a grid into frames
 * again, and reads cell size and delay from a file name.
 */
#include "animation/sheets.h"

#include "platform/canvas.h"
#include "platform/numbers.h"

#include <QRegularExpression>

#include <climits>

namespace kvatmake
{
TBitmap OutFramesBmp(const TAnimation& amn, int LCnt)
{
    // A larger one fits no BMP file that other programs read.
    if (3.0 * amn.AWidth * amn.AHeight * amn.FrameCnt() > INT_MAX)
        throw std::bad_alloc();
    TBitmap sheet = TBitmap::Raw(amn.AWidth * LCnt, amn.AHeight * (amn.FrameCnt() / LCnt));
    // With LCnt 4, frame 6 goes to column 2 of row 1, both counted from 0.
    for (int i = 0; i < amn.FrameCnt(); ++i)
        TCanvas(sheet).Draw(i % LCnt * amn.AWidth, i / LCnt * amn.AHeight, GetDHBitmap(amn, i));
    return sheet;
}

TAnimation AnimationOfSheet(const TShown& sheet, TSize cell, int delay)
{
    const auto [width, height] = SizeOf(sheet.Colors);
    cell = {Clamp(cell.width, 1, width), Clamp(cell.height, 1, height)};
    TAnimation amn{cell.width, cell.height};
    // What is left over at the right or bottom is skipped: a width of 100 gives three cells of 30.
    for (int y = 0; y + cell.height <= height; y += cell.height)
        for (int x = 0; x + cell.width <= width; x += cell.width)
            AddBehindSelected(amn, Cropped(sheet, {x, y, x + cell.width, y + cell.height}), delay);
    return amn;
}

static int LeadingNumber(const QString& text)
{
    // The pattern also matches no digits at all, and toInt then gives 0.
    static const QRegularExpression digits("^[0-9]*");
    return digits.match(text).captured().toInt();
}

TSheetInfo GetActImageInfo(const QString& filename)
{
    if (!filename.contains('_') || !filename.contains('x', Qt::CaseInsensitive))
        return {};
    // "cat_120x90_80.bmp" leaves "120x90_80" here and "90_80" in `rest`, which gives 120, 90 and
    // 80.
    QString text = filename.section('_', 1);
    text = text.left(text.lastIndexOf('.'));
    const QString rest = text.section('x', 1, -1, QString::SectionCaseInsensitiveSeps);
    return {LeadingNumber(text), LeadingNumber(rest),
            rest.contains('_') ? LeadingNumber(rest.section('_', 1)) : 200};
}
}
