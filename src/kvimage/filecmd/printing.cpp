#include "filecmd/printing.h"

#include "platform/canvas.h"
#include "platform/numbers.h"
#include "raster/resample.h"

#include <QFile>
#include <QPainter>
#include <QPrinter>
#include <QPrinterInfo>

#include <cups/cups.h>

namespace kvimage
{
static QPrinter* current = nullptr; // the last one is never deleted: the application object goes first

QPrinter& Printer()
{
    if (!current) {
        current = new QPrinter(QPrinter::HighResolution);
        current->setPageSize(OwnPaper(QPrinterInfo(*current)));
    }
    if (current->resolution() != PrinterDPI) // choosing a printer sets the printer's own resolution
        current->setResolution(PrinterDPI);
    return *current;
}

TPrinterChoice ChosenPrinter()
{
    const QPageLayout sheet = Printer().pageLayout();
    return {Printer().printerName(), Printer().outputFileName(), sheet.pageSize(), sheet.orientation()};
}

void UsePrinter(const TPrinterChoice& choice)
{
    Printer().setOutputFileName(choice.File); // with a file name the job goes into that file
    Printer().setPrinterName(choice.Name);
    Printer().setPageSize(choice.Paper);
    Printer().setPageOrientation(choice.Direction);
}

QPageSize OwnPaper(const QPrinterInfo& printer)
{
    const QPageSize own = printer.defaultPageSize();
    return own.isValid() ? own : QPageSize(QPageSize::A4);
}

QRect PrintableArea(QPageLayout sheet)
{
    sheet.setUnits(QPageLayout::Point);
    const auto pixels = [](double points) { return Round(points * PrinterDPI / 72); };
    const QMarginsF upright = sheet.minimumMargins();
    const int left = pixels(upright.left()), top = pixels(upright.top()), right = pixels(upright.right()),
              bottom = pixels(upright.bottom());
    // The top of a landscape page comes to lie at the left edge of the sheet.
    return sheet.fullRectPixels(PrinterDPI)
        .marginsRemoved(sheet.orientation() == QPageLayout::Landscape ? QMargins(bottom, left, top, right)
                                                                      : QMargins(left, top, right, bottom));
}

// Replaces the printer object: after a failed write a QPrinter never writes again.
static void RenewPrinter()
{
    const TPrinterChoice choice = ChosenPrinter();
    delete std::exchange(current, nullptr);
    UsePrinter(choice);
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

// Looks for the end mark, since Qt does not notice a full disk.
static bool IsWholePdf(const QString& path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) && file.size() > 16 && file.seek(file.size() - 16) &&
           file.read(16).contains("%%EOF");
}

// `corner` is counted from the corner of the sheet.
static bool PrintPages(QPrinter& printer, const QImage& image, QPoint corner, bool lossless)
{
    printer.setFullPage(true);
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
    if (!painter.end() || printer.printerState() == QPrinter::Error)
        return false;
    // Qt does not look at the answer of the print server either.
    return printer.outputFormat() == QPrinter::PdfFormat ? IsWholePdf(printer.outputFileName())
                                                         : cupsLastError() <= IPP_STATUS_OK_EVENTS_COMPLETE;
}

bool PrintScaledBitmap(const TBitmap& bmp, int XDest, int YDest, int Method, int Numerator, int Denominator)
{
    const auto scaled = [&](int length) {
        return HalfUp(double(length) * (Numerator == 0 ? PrinterDPI : Numerator) / Denominator);
    };
    const TRect place = TRect{0, 0, scaled(bmp.Width()), scaled(bmp.Height())}.Moved(XDest, YDest);
    const QRect page = PrintableArea(Printer().pageLayout());
    bool printed = false;
    try {
        const TBitmap part = PrintedPart(bmp, place, {page.width(), page.height()}, Method);
        const bool hardedges = Method == 0; // a JPEG inside the job would blur them
        const QPoint corner(std::max(0, XDest), std::max(0, YDest));
        printed = !place.Empty() && PrintPages(Printer(), part.View(), page.topLeft() + corner, hardedges);
    } catch (const std::bad_alloc&) {
        Printer().abort();
    }
    if (!printed)
        RenewPrinter();
    return printed;
}
}
