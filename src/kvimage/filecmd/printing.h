#pragma once
// Printing. Places and sizes are printer pixels, counted from the corner of the printable area.

#include "platform/bitmap.h"

#include <QPageLayout>

class QPrinter;
class QPrinterInfo;

namespace kvimage
{
constexpr int PrinterDPI = 600; // the resolution for every printer

// The one printer. It starts as the user's default printer; what is chosen lasts for the run. A failed job
// replaces the object.
QPrinter& Printer();

struct TPrinterChoice
{
    QString Name; // empty for a PDF file
    QString File;
    QPageSize Paper;
    QPageLayout::Orientation Direction;
};
TPrinterChoice ChosenPrinter();
void UsePrinter(const TPrinterChoice& choice);
// The paper that a printer has by default; A4 for a file.
QPageSize OwnPaper(const QPrinterInfo& printer);

// The part of the sheet that the printer reaches, in printer pixels from the corner of the sheet.
QRect PrintableArea(QPageLayout sheet);

// Scales a 24-bit picture into `place` and returns the part that lies on a page of this size. Method: 0
// plain, 1 half-tone, 2 bilinear, any other bicubic.
TBitmap PrintedPart(const TBitmap& bmp, const TRect& place, TSize page, int Method);

// One job with the printer's number of copies, at the scale Numerator / Denominator. Numerator 0 stands for
// the printer's resolution. A job that fails is aborted.
bool PrintScaledBitmap(const TBitmap& bmp, int XDest, int YDest, int Method, int Numerator, int Denominator);
}
