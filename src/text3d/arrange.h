#pragma once
// The eight ways to arrange the letters of a text layer.

#include "model/document.h"
#include "text3d/letters.h"
#include "text3d/paper.h"

#include <QTransform>

enum TTextStyle : int16_t
{
    tsLines,
    tsTurnedLine,
    tsTurnedLetters,
    tsCircle,
    tsWrapAround,
    tsFree,
    tsColumns,
    ts3D
};

// All letters of one colour.
struct TInk
{
    TColor color = clBlack;
    TShapes shapes{1}; // first all underlines and strike-outs as one, then each letter
};

struct TArranged
{
    std::vector<TInk> inks;
    QRectF room; // of all letters, blanks and the space above and below them included

    void Put(const TLetter& letter, const QTransform& place);
    void PutBars(const TLetter& letter, QTransform place, double length);
};

TArranged Arranged(const TqzLayer& layer);
