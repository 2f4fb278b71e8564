/*
 * Shows a zoomed picture through a bitmap that covers just the visible part. View.origin says
 * where this bitmap lies in the zoomed picture; Visible gives the part wanted now. Layout handles
 * new images, zooms and viewport sizes, scrollContentsBy handles scrolling, and both have Follow
 * bring the bitmap to the visible part before the screen is updated. paintEvent then copies it and
 * fills the surroundings. OnDraw runs after the bitmap has changed, OnPaint on top of the painted
 * picture.
 */
#include "ui/picture_view.h"

#include "platform/numbers.h"

#include <QKeyEvent>
#include <QPaintEvent>
#include <QPainter>
#include <QScopedValueRollback>
#include <QScrollBar>

#include <cstring>

static TRect BoxOf(const TView& view)
{
    return view.bitmap.Box().Moved(view.origin.x, view.origin.y);
}

static QRect Rect(const TRect& box)
{
    return {box.left, box.top, box.Width(), box.Height()};
}

TPictureView::TPictureView(QWidget* parent) : QAbstractScrollArea(parent)
{
    setFrameShape(QFrame::NoFrame);
    horizontalScrollBar()->setSingleStep(20);
    verticalScrollBar()->setSingleStep(20);
    viewport()->setMouseTracking(true);
    viewport()->setAttribute(Qt::WA_OpaquePaintEvent);
}

void TPictureView::SetImage(TqzImageVcl* image)
{
    img = image;
    // A zoom of 0 differs from any real one, so Layout drops the old bitmap.
    zoom = 0;
    Layout();
}

TSize TPictureView::Range() const
{
    const QSize client = viewport()->size();
    if (!img)
        return {client.width(), client.height()};
    return {std::max(img->View.width + 2 * Margin, client.width()),
            std::max(img->View.height + 2 * Margin, client.height())};
}

TPoint TPictureView::Position() const
{
    return {horizontalScrollBar()->value(), verticalScrollBar()->value()};
}

void TPictureView::ScrollTo(int x, int y)
{
    {
        // With waits set, the two bars only add their steps to way; the call below then draws and
        // scrolls once for both directions.
        const QScopedValueRollback both(waits, true);
        horizontalScrollBar()->setValue(x);
        verticalScrollBar()->setValue(y);
    }
    scrollContentsBy(0, 0);
}

void TPictureView::Center(double fx, double fy)
{
    ScrollTo(Round(Range().width * fx) - viewport()->width() / 2,
             Round(Range().height * fy) - viewport()->height() / 2);
}

static int Corner(int client, int picture, int position)
{
    // Spare room is split evenly: with a margin of 10, a picture of 100 in a client of 500 starts
    // at 380 / 2 + 10 = 200. A larger picture starts at the margin less the scroll position.
    return std::max(0, client - 2 * TPictureView::Margin - picture) / 2 + TPictureView::Margin - position;
}

TPoint TPictureView::Corner() const
{
    if (!img)
        return {};
    return {::Corner(viewport()->width(), img->View.width, horizontalScrollBar()->value()),
            ::Corner(viewport()->height(), img->View.height, verticalScrollBar()->value())};
}

TRect TPictureView::Visible() const
{
    const TPoint corner = Corner();
    return Intersection({0, 0, img->View.width, img->View.height},
                        TRect{0, 0, viewport()->width(), viewport()->height()}.Moved(-corner.x, -corner.y));
}

void TPictureView::SetRanges()
{
    const QSize client = viewport()->size(), most = maximumViewportSize();
    const int width = img->View.width + 2 * Margin, height = img->View.height + 2 * Margin;
    // Otherwise each bar could take the room whose lack makes the other one necessary, and both
    // would stay.
    const bool fits = width <= most.width() && height <= most.height(); // once both bars are gone
    horizontalScrollBar()->setPageStep(client.width());
    verticalScrollBar()->setPageStep(client.height());
    horizontalScrollBar()->setRange(0, fits ? 0 : std::max(0, width - client.width()));
    verticalScrollBar()->setRange(0, fits ? 0 : std::max(0, height - client.height()));
}

void TPictureView::Layout()
{
    if (img) {
        img->RefZoom();
        const TSize now{img->View.width, img->View.height};
        if (zoom != img->ZoomValue || size != now)
            img->View.bitmap = {};
        zoom = img->ZoomValue;
        size = now;
        SetRanges();
        Follow();
    }
    viewport()->update();
    emit Moved();
}

void TPictureView::Draw(const TRect& part)
{
    img->View.clip = part;
    img->RefDraw();
    // Later drawing is limited to the bitmap again, not to this part.
    img->View.clip = BoxOf(img->View);
}

// The bitmap takes the part that the viewport shows now and keeps what it had of it.
void TPictureView::Follow()
{
    TView& view = img->View;
    const TRect now = Visible(), before = BoxOf(view), kept = Intersection(now, before);
    if (now == before)
        return;
    const TBitmap old = std::move(view.bitmap);
    view.bitmap = img->CanDraw ? TBitmap::Raw(now.Width(), now.Height()) : TBitmap(now.Width(), now.Height());
    view.origin = {now.left, now.top};
    for (int y = kept.top; y < kept.bottom; ++y)
        std::memcpy(view.bitmap.Pixels(y - now.top) + kept.left - now.left,
                    old.Pixels(y - before.top) + kept.left - before.left, kept.Width() * sizeof(TPixel));
    if (kept.Empty()) {
        Draw(now);
    } else {
        // The rest around the kept part, in four strips that do not overlap. Away from the
        // picture's edges, scrolling right by 30 leaves only the last one non-empty, 30 wide.
        Draw({now.left, now.top, now.right, kept.top});
        Draw({now.left, kept.bottom, now.right, now.bottom});
        Draw({now.left, kept.top, kept.left, kept.bottom});
        Draw({kept.right, kept.top, now.right, kept.bottom});
    }
    if (OnDraw)
        OnDraw();
}

void TPictureView::Refresh()
{
    zoom = 0;
    Layout();
}

void TPictureView::Refresh(const TRect& part)
{
    if (!img)
        return;
    // The part is in coordinates of the zoomed picture. What lies outside the bitmap needs
    // nothing, since Follow draws it when it comes into view.
    Draw(Intersection(part, BoxOf(img->View)));
    if (OnDraw)
        OnDraw();
    viewport()->update();
}

void TPictureView::Update()
{
    viewport()->update();
}

void TPictureView::paintEvent(QPaintEvent* event)
{
    QPainter painter(viewport());
    if (!img) {
        painter.fillRect(event->rect(), palette().mid());
        return;
    }
    const TView& view = img->View;
    const TPoint corner = Corner();
    const QRect shown = Rect(BoxOf(view).Moved(corner.x, corner.y));
    const QImage image = view.bitmap.View();
    for (const QRect& part : event->region() & shown)
        painter.drawImage(part, image, part.translated(-shown.topLeft()));
    // Qt clears nothing behind an opaque viewport, so the surroundings have to be filled here.
    for (const QRect& part : event->region() - shown)
        painter.fillRect(part, palette().mid());
    if (OnPaint) {
        painter.translate(corner.x, corner.y);
        OnPaint(painter);
    }
}

void TPictureView::resizeEvent(QResizeEvent*)
{
    Layout();
}

void TPictureView::scrollContentsBy(int dx, int dy)
{
    way += QPoint(dx, dy);
    if (!img || waits || way.isNull())
        return;
    // The bitmap comes first: scroll() shifts the pixels on screen, and the strip it uncovers is
    // repainted from the bitmap.
    Follow();
    viewport()->scroll(way.x(), way.y());
    way = {};
    emit Moved();
}

// Keys belong to the window.
void TPictureView::keyPressEvent(QKeyEvent* event)
{
    event->ignore();
}
