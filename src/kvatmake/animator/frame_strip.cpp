/*
 * Draws the frames of the active animation as a row of slots and lets mouse and keys select one.
 * The slots are not widgets: the scroll area catches the paint and press events of its one inner
 * widget, and works out the frames from the x position. ReSetPbSize must follow a change in the
 * number of frames, because the width of that widget depends on it. Thumbnails come from the
 * pixmap cache of Qt and are made when missing.
 */
#include "animator/frame_strip.h"

#include "animator/commands.h"
#include "platform/canvas.h"
#include "platform/numbers.h"
#include "ui/color_swatch.h"
#include "ui/controls.h"

#include <QCoreApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QPixmapCache>
#include <QScrollBar>

namespace kvatmake
{
// A slot is the thumbnail with a border of 1 and a margin of 5 on both sides: 64 + 2 + 10 = 76.
constexpr int Slot = 76, Thumbnail = 64, StripHeight = 97;

TBitmap UpdateZoomBmp(const TAnimation& amn, int id, TColor face)
{
    const TAmnrcd& frame = amn.Frames[id];
    // The longer side of the canvas becomes 64. On a 640 x 320 canvas s is 10, so a 100 x 50 frame
    // at 200, 40 is drawn 10 x 5 at 20, 4. A canvas smaller than 64 is enlarged in the same way.
    const double s = std::max(amn.AWidth, amn.AHeight) / double(Thumbnail);
    const TRect box{0, 0, Round(frame.nBmp->Width() / s), Round(frame.nBmp->Height() / s)};
    TBitmap thumbnail(Thumbnail, Thumbnail);
    thumbnail.FillColor(face);
    StretchPlain(thumbnail, box.Moved(RoundPlace(frame.nLeft / s), RoundPlace(frame.nTop / s)), *frame.nBmp,
                 frame.nBmp->Box());
    return thumbnail;
}

// Drawn again only when the picture, its place or the canvas has changed.
static QPixmap ThumbnailOf(const TAnimation& amn, int id, TColor face)
{
    const TAmnrcd& frame = amn.Frames[id];
    // The longer side is enough to describe the canvas, as the scale depends on nothing else.
    const QString key = QString("frame %1 %2 %3 %4")
                            .arg(frame.nBmp.Serial())
                            .arg(frame.nLeft)
                            .arg(frame.nTop)
                            .arg(std::max(amn.AWidth, amn.AHeight));
    QPixmap thumbnail;
    // The cache may drop entries at any time, so a miss is normal and the thumbnail is made again.
    if (!QPixmapCache::find(key, &thumbnail)) {
        thumbnail = QPixmap::fromImage(UpdateZoomBmp(amn, id, face).View());
        QPixmapCache::insert(key, thumbnail);
    }
    return thumbnail;
}

TFrameStrip::TFrameStrip(TForm1& main) : QScrollArea(&main), main(main), Pb(Named(new QWidget, "Pb"))
{
    setFrameShape(NoFrame);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    setMinimumSize(Slot, 120);
    setFocusPolicy(Qt::ClickFocus); // a click first ends the typing of a delay
    // The scroll area now owns the widget and filters its events.
    setWidget(Pb);
    horizontalScrollBar()->setSingleStep(Slot);
}

void TFrameStrip::ReSetPbSize()
{
    const TAnimation* const amn = main.ActiveDocument() ? &main.ActiveDocument()->Amn : nullptr;
    Pb->resize(amn ? Slot * amn->FrameCnt() + 6 : 10, StripHeight);
    // The address of the animation and the selection together tell whether something else was
    // selected. If not, the strip stays where the user has scrolled it. The stored address is just
    // compared, never followed.
    const std::pair now(amn, amn ? amn->Selid : 0);
    // The margin of one and a half slots shows the neighbours too: for index 3 the centre is 266,
    // and 114 to each side gives 152 to 380, exactly slots 2 to 4.
    if (std::exchange(selected, now) != now)
        ensureVisible(Slot * now.second + Slot / 2, 0, Slot * 3 / 2, 0);
}

void TFrameStrip::keyPressEvent(QKeyEvent* event)
{
    TForm2* const document = main.ActiveDocument();
    if (!document)
        return event->ignore();
    const int id = document->Amn.Selid, last = document->Amn.FrameCnt() - 1;
    switch (event->key()) {
    case Qt::Key_Left:
        // At either end the selection stays on the frame it has.
        return document->Select(std::max(id - 1, 0));
    case Qt::Key_Right:
        return document->Select(std::min(id + 1, last));
    case Qt::Key_Home:
        return document->Select(0);
    case Qt::Key_End:
        return document->Select(last);
    default:
        QScrollArea::keyPressEvent(event);
    }
}

// The strip scrolls only sideways, so the ordinary wheel does that too.
void TFrameStrip::wheelEvent(QWheelEvent* event)
{
    QCoreApplication::sendEvent(horizontalScrollBar(), event);
    // Accepted, so that no parent scrolls as well.
    event->accept();
}

// One colour for the top and the left edge, another for the bottom and the right.
static void DrawEdges(QPainter& painter, const QRect& box, const QColor& upper, const QColor& lower)
{
    painter.setPen(upper);
    // The two lines share the corners at the bottom left and top right; the second line drawn wins
    // there.
    painter.drawPolyline(QPolygon({box.bottomLeft(), box.topLeft(), box.topRight()}));
    painter.setPen(lower);
    painter.drawPolyline(QPolygon({box.bottomLeft(), box.bottomRight(), box.topRight()}));
}

void TFrameStrip::PaintSlot(QPainter& painter, const TAnimation& amn, int id) const
{
    const QColor face = palette().color(QPalette::Window), shadow = palette().color(QPalette::Dark);
    const bool chosen = id == amn.Selid;
    const int x = Slot * id;
    // The fill is 12 pixels wider than the slot. The next slot is painted later and covers them;
    // behind the last one they fill the 6 pixels that ReSetPbSize adds.
    painter.fillRect(x, 0, Slot + 12, StripHeight, chosen ? palette().color(QPalette::Highlight) : face);
    DrawEdges(painter, {x + 5, 5, Thumbnail + 2, Thumbnail + 2}, shadow, Qt::white);
    painter.drawPixmap(x + 6, 6, ThumbnailOf(amn, id, ColorOf(face)));

    QFont small = font();
    small.setPixelSize(11);
    painter.setFont(small);
    const QString number = QString::number(id + 1);
    // The number lies over the corner of the thumbnail, so it must be drawn after it. Its box
    // grows with the number of digits.
    const QRect box(x + 5, 5, painter.fontMetrics().horizontalAdvance(number) + 6, 14);
    painter.fillRect(box, face);
    DrawEdges(painter, box, Qt::white, shadow);
    painter.setPen(palette().color(QPalette::WindowText));
    painter.drawText(box, Qt::AlignCenter, number);

    painter.setFont(font());
    painter.setPen(palette().color(chosen ? QPalette::HighlightedText : QPalette::WindowText));
    painter.drawText(QRect(x, 76, Slot, StripHeight - 76), Qt::AlignHCenter,
                     DelayText(amn.Frames[id].nStop) + " 秒");
}

// The scroll area filters the events of its widget.
bool TFrameStrip::eventFilter(QObject* watched, QEvent* event)
{
    const bool paint = event->type() == QEvent::Paint, press = event->type() == QEvent::MouseButtonPress;
    // Without a document, and for all other events, the scroll area does its usual work, which it
    // needs to follow the size of the widget.
    TForm2* const document = watched == Pb && (paint || press) ? main.ActiveDocument() : nullptr;
    if (!document)
        return QScrollArea::eventFilter(watched, event);
    // The clamp covers the extra pixels at the end: with three frames the widget is 234 wide, and
    // x = 230 gives 3, which becomes 2.
    const auto slot = [&](int x) { return Clamp(x / Slot, 0, document->Amn.FrameCnt() - 1); };
    if (press) {
        document->Select(slot(static_cast<QMouseEvent*>(event)->pos().x()));
        return true;
    }
    const QRect clip = static_cast<QPaintEvent*>(event)->rect();
    QPainter painter(Pb);
    // Slots outside the area to repaint are skipped. The order must be ascending, because each
    // slot paints over the start of the next.
    for (int id = slot(clip.left()); id <= slot(clip.right()); ++id)
        PaintSlot(painter, document->Amn, id);
    return true;
}
}
