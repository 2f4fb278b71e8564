#include "filecmd/printing.h"

#include "platform/canvas.h"
#include "platform/numbers.h"
#include "raster/resample.h"

#include <QFile>
#include <QPainter>
#include <QPrinter>

namespace kvimage
{
static QPrinter* current = nullptr; // the last one is never deleted: the application object goes first

QPrinter& Printer()
{
    if (!current) {
        current = new QPrinter(QPrinter::HighResolution);
        if (current->outputFormat() == QPrinter::PdfFormat) // a file has no edge that cannot be printed
            current->setPageMargins({});
    }
    if (current->resolution() != PrinterDPI) // choosing a printer brings its own
        current->setResolution(PrinterDPI);
    return *current;
}

// After a failed write a QPrinter writes nothing ever again.
static void RenewPrinter()
{
    const std::unique_ptr<QPrinter> old(std::exchange(current, nullptr));
    Printer().setPrinterName(old->printerName());
    Printer().setOutputFileName(old->outputFileName());
    Printer().setPageLayout(old->pageLayout());
}

TBitmap PrintedPart(const TBitmap& bmp, const TRect& place, TSize page, int Method)
{
    const TRect seen = Intersection(place, {0, 0, page.width, page.height});
    if (seen.Empty())
        return {};
    TBitmap part = TBitmap::Raw(seen.Width(), seen.Height());
    const TRect whole = place.Moved(-seen.left, -seen.top);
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
    QFile file(path);
    return file.open(QIODevice::ReadOnly) && file.size() > 16 && file.seek(file.size() - 16) &&
           file.read(16).contains("%%EOF");
}

static bool PrintPages(QPrinter& printer, const QImage& image, QPoint corner, bool lossless)
{
    QPainter painter;
    if (!painter.begin(&printer))
        return false;
    painter.setRenderHint(QPainter::LosslessImageRendering, lossless);
    const int pages = printer.supportsMultipleCopies() ? 1 : printer.copyCount();
    for (int i = 0; i < pages; ++i) {
        if (i > 0 && !printer.newPage()) {
            printer.abort();
            return false;
        }
        painter.drawImage(corner, image);
    }
    return painter.end() && printer.printerState() != QPrinter::Error &&
           (printer.outputFileName().isEmpty() || IsWholePdf(printer.outputFileName()));
}

bool PrintScaledBitmap(const TBitmap& bmp, int XDest, int YDest, int Method, int Numerator, int Denominator)
{
    const auto scaled = [&](int length) {
        return HalfUp(double(length) * (Numerator == 0 ? PrinterDPI : Numerator) / Denominator);
    };
    const TRect place = TRect{0, 0, scaled(bmp.Width()), scaled(bmp.Height())}.Moved(XDest, YDest);
    const QSize page = Printer().pageLayout().paintRectPixels(PrinterDPI).size();
    bool printed = false;
    try {
        const TBitmap part = PrintedPart(bmp, place, {page.width(), page.height()}, Method);
        const bool hardedges = Method == 0; // a JPEG inside the job would blur them
        printed = !place.Empty() &&
                  PrintPages(Printer(), part.View(), {std::max(0, XDest), std::max(0, YDest)}, hardedges);
    } catch (const std::bad_alloc&) {
        Printer().abort();
    }
    if (!printed)
        RenewPrinter();
    return printed;
}
}
