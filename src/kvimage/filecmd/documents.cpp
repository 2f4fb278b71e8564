/*
 * Creates document windows around pictures from bitmaps, designs and capture handles, and checks
 * that there is memory to work on them. MakeDocument is the common path: it creates the window,
 * lets the caller fill it, and shows and sizes it only after success. It clears the changed mark
 * at the end, so callers whose picture is in no file set the mark again afterwards. The memory
 * check estimates from pixel counts, before a file is decoded.
 */
#include "filecmd/documents.h"

#include "codecs/pictures.h"
#include "docwindow/document_window.h"
#include "platform/bitmap_handle.h"
#include "platform/memory.h"
#include "platform/numbers.h"
#include "shell/main_window.h"
#include "ui/dispatch.h"
#include "ui/message.h"
#include "ui/picture_view.h"

#include <QFileInfo>
#include <QGuiApplication>
#include <QMdiArea>
#include <QScreen>
#include <QScrollBar>

namespace kvimage
{
constexpr QSize Smallest{160, 0}; // shows a part of the caption

// Makes the window as large as the picture with its margins and rulers, as far as there is room.
static void FitToPicture(TForm2& document)
{
    if (document.isMaximized() || document.isMinimized())
        return;
    const TqzImageVcl& img = *document.qzImg;
    const QSize room = document.mdiArea()->viewport()->size();
    // What the window needs around the view: caption, borders and whatever else lies outside the
    // viewport when no scroll bar shows.
    const QSize frame = document.size() - document.View().maximumViewportSize();
    const auto side = [&view = document.View()](int pixels) {
        // Turns picture pixels into window units and rounds up, so that no pixel is cut off. With
        // a scale of 1.5 and a scaled margin of 30, 300 pixels need (300 + 60) / 1.5 = 240.
        return int(std::ceil((pixels + 2 * view.Scaled(TPictureView::Margin)) / view.Scale()));
    };
    const QSize picture{side(img.PicWidth), side(img.PicHeight)};
    QSize wanted = picture + frame;
    if (wanted.height() > room.height()) // a scroll bar appears beside the picture
        wanted.rwidth() += document.View().verticalScrollBar()->sizeHint().width();
    else if (wanted.width() > room.width())
        wanted.rheight() += document.View().horizontalScrollBar()->sizeHint().height();
    // The room is applied last and so wins over the smallest width when the area is narrower than
    // that.
    document.resize(wanted.expandedTo(Smallest).boundedTo(room));
    // Moves the window back inside: 600 wide at x = 500 in a room of 1000 goes to 400. The outer
    // max keeps the upper left corner visible.
    document.move(std::max(0, std::min(document.x(), room.width() - document.width())),
                  std::max(0, std::min(document.y(), room.height() - document.height())));
}

TForm2* MakeDocument(TForm1& main, const std::function<bool(TForm2&)>& fill)
{
    TForm2* const document = main.NewDocument();
    document->RefCPUSIMD(); // threads for the work ahead
    bool filled = false;
    try {
        filled = fill(*document);
    } catch (const std::exception& error) {
        // Running out of memory ends here too, as std::bad_alloc is a std::exception; the window
        // is then deleted without having been shown.
        qWarning("%s", error.what());
    }
    if (!filled) {
        delete document;
        return nullptr;
    }
    document->docchanged = false;
    document->show();
    FitToPicture(*document);
    document->FormResize();
    return document;
}

bool MakeDesign(TForm1& main, const std::function<bool(TqzImageVcl&)>& fill)
{
    const TWorking working(main, "正在创建图像...");
    TForm2* const document = MakeDocument(main, [&](TForm2& made) {
        made.SetUnnamed(UnnamedCaption(made));
        return fill(*made.qzImg);
    });
    if (!document)
        return false;
    document->docchanged = true;
    const TPictureView& view = document->View();
    const int margins = 2 * view.Scaled(TPictureView::Margin) + 2;
    // The room in picture pixels, less both margins and 2 pixels to spare.
    const QSizeF room = view.maximumViewportSize() * view.Scale() - QSize(margins, margins);
    const double zoom =
        std::min(room.width() / document->qzImg->PicWidth, room.height() / document->qzImg->PicHeight);
    // ZoomTo takes per cent. Room for 800 x 600 and a design of 1600 x 900 give min(0.5, 0.67),
    // thus 50. Rounding down keeps the whole design in view, and 1 is the least.
    if (zoom < 0.99)
        document->ZoomTo(std::max(1.0, std::floor(100 * zoom)));
    return true;
}

QString UnnamedCaption(const TForm2& document)
{
    return QString("未命名 %1").arg(document.DocID);
}

bool qzLoadBitmap(TForm1& main, const TBitmap& bmp)
{
    TForm2* const document = MakeDocument(main, [&](TForm2& made) {
        made.SetUnnamed(UnnamedCaption(made));
        return made.qzImg->AssignBitmap(bmp);
    });
    if (document)
        document->docchanged = true;
    else
        ShowError(&main, "载入图像失败！");
    return document;
}

bool CaptureBitmapProc(int64_t handle)
{
    const TBitmap* const picture = BitmapOfHandle(handle);
    return picture && (picture->Empty() || qzLoadBitmap(MainWindow(), *picture));
}

// 0 when the file is too short for the size that it claims: its reader tells that it is damaged.
static double BytesToWorkOn(const QString& path)
{
    constexpr double BestPacking = 8 * 1032; // pixels a byte
    const QSize size = SizeOfPicture(path);
    // A file of 1000 bytes can hold 8,256,000 pixels at most, so a claim of 5000 x 5000 counts as
    // damaged. Doubles keep the product from overflowing an int.
    const bool damaged = double(size.width()) * size.height() > BestPacking * double(QFileInfo(path).size());
    return damaged ? 0 : BytesToWorkOn(size.width(), size.height());
}

void RequireRoomToWork(const TForm1& main, const QString& added)
{
    const double taken = added.isEmpty() ? 0 : BytesToWorkOn(added);
    // The added file competes for the largest picture as well. If it needs 80 MB and the largest
    // open one 160 MB, 240 MB must be free; if nothing is open, 160 MB.
    double most = taken;
    for (const TForm2* document : main.Documents())
        most = std::max(most, BytesToWorkOn(document->qzImg->PicWidth, document->qzImg->PicHeight));
    RequireFree(taken + most);
}

int ScreenDpi()
{
    return Round(QGuiApplication::primaryScreen()->logicalDotsPerInch());
}
}
