/*
 * Prints a bitmap at a chosen scale, on paper or into a PDF file. PrintScaledBitmap converts the
 * size to printer pixels, PrintedPart renders just what falls on the page, and the painter draws
 * that once for each page needed. All of it goes through the one QPrinter that Printer keeps at a
 * fixed resolution.
 */
#include "filecmd/printing.h"

#include "platform/canvas.h"
#include "platform/numbers.h"
#include "raster/resample.h"

#include <QFile>
#include <QPainter>
#include <QPrinter>

namespace kvimage
{
QPrinter& Printer()
{
    // Never deleted: it must not outlive the application object in a destructor.
    static QPrinter& printer = *new QPrinter(QPrinter::HighResolution);
    if (printer.resolution() != PrinterDPI) // choosing a printer brings its own
        printer.setResolution(PrinterDPI);
    return printer;
}

TBitmap PrintedPart(const TBitmap& bmp, const TRect& place, TSize page, int Method)
{
    const TRect seen = Intersection(place, {0, 0, page.width, page.height});
    if (seen.Empty())
        return {};
    TBitmap part = TBitmap::Raw(seen.Width(), seen.Height());
    // The full target seen from the corner of the visible part: a place from -100 to 300 on a page
    // 200 wide gives a part of 200, with whole still from -100 to 300.
    const TRect whole = place.Moved(-seen.left, -seen.top);
    // A target one pixel wide or high is stretched plainly, whatever the method.
    if (Method == 0 || place.Width() == 1 || place.Height() == 1)
        StretchPlain(part, whole, bmp, bmp.Box());
    else if (Method == 1)
        StretchHalfTone(part, whole, bmp, bmp.Box());
    else if (Method == 2)
        ResamplePartBilinear24(part, whole, bmp);
    else
        ResamplePartBicubic24(part, whole, bmp);
    return part;
}

// Qt does not notice a full disk.
static bool IsWholePdf(const QString& path)
{
    // A complete PDF ends with this mark, so a file that was cut short lacks it in its last 16
    // bytes.
    QFile file(path);
    return file.open(QIODevice::ReadOnly) && file.size() > 16 && file.seek(file.size() - 16) && file.read(16).contains("%%EOF");
}

bool PrintScaledBitmap(const TBitmap& bmp, int XDest, int YDest, int Method, int Numerator, int Denominator)
{
    QPrinter& printer = Printer();
    const auto scaled = [&](int length) {
        // Numerator 0 stands for the printer's resolution, which makes Denominator the picture's:
        // 300 pixels at 150 come out two inches long. Denominator must not be 0.
        return HalfUp(double(length) * (Numerator == 0 ? PrinterDPI : Numerator) / Denominator);
    };
    const TRect place = TRect{0, 0, scaled(bmp.Width()), scaled(bmp.Height())}.Moved(XDest, YDest);
    const QSize page = printer.pageLayout().paintRectPixels(PrinterDPI).size();
    TBitmap part;
    // Rendered before the painter begins, so that a lack of memory starts no print job.
    try {
        part = PrintedPart(bmp, place, {page.width(), page.height()}, Method);
    } catch (const std::bad_alloc&) {
        return false;
    }
    QPainter painter;
    if (place.Empty() || !painter.begin(&printer))
        return false;
    painter.setRenderHint(QPainter::LosslessImageRendering, Method == 0); // keeps hard edges clean
    const QImage image = part.View(); // one image for all pages, so that a PDF file holds it once
    // Copies are drawn here as pages only when the printer cannot repeat them itself.
    const int pages = printer.supportsMultipleCopies() ? 1 : printer.copyCount();
    for (int i = 0; i < pages; ++i) {
        if (i > 0 && !printer.newPage()) {
            printer.abort();
            return false;
        }
        // What lay left of or above the page is already cut off, so a negative position becomes 0.
        painter.drawImage(std::max(0, XDest), std::max(0, YDest), image);
    }
    // The painter has to end first; until then the file is not finished and its end cannot be
    // checked.
    return painter.end() && printer.printerState() != QPrinter::Error && (printer.outputFileName().isEmpty() || IsWholePdf(printer.outputFileName()));
}
}
