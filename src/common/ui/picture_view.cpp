/*
 * Shows a scrolled picture from a bitmap that holds just its visible part. Layout takes over the
 * zoom and size and sets the scroll ranges, then Follow moves the bitmap to the visible part and
 * draws what is new. Scrolling goes to Follow directly. Painting only copies the bitmap and fills
 * the ground around it, so a change of the picture must go through Refresh or Layout first.
 */
#include "ui/picture_view.h"

#include "platform/numbers.h"
#include "ui/device_pixels.h"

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

TPictureView::TPictureView(QWidget* parent) : QAbstractScrollArea(parent)
{
    setFrameShape(QFrame::NoFrame);
    viewport()->setMouseTracking(true);
    // Qt then leaves the background alone, so paintEvent has to cover the whole region.
    viewport()->setAttribute(Qt::WA_OpaquePaintEvent);
}

void TPictureView::SetImage(TqzImageVcl* image)
{
    img = image;
    // No real zoom equals 0, so Layout drops the bitmap even if the new picture has the same zoom
    // and size.
    zoom = 0;
    Layout();
}

TSize TPictureView::Range() const
{
    const QSize client = ClientSize();
    if (!img)
        return {client.width(), client.height()};
    return {std::max(img->View.width + 2 * Scaled(Margin), client.width()),
            std::max(img->View.height + 2 * Scaled(Margin), client.height())};
}

TPoint TPictureView::Position() const
{
    return {horizontalScrollBar()->value(), verticalScrollBar()->value()};
}

void TPictureView::ScrollTo(int x, int y)
{
    {
        // Holds back scrollContentsBy until both bars are set, while the distances add up in way.
        // The call below then shows a diagonal jump in one step, without drawing the place
        // between.
        const QScopedValueRollback both(waits, true);
        horizontalScrollBar()->setValue(x);
        verticalScrollBar()->setValue(y);
    }
    scrollContentsBy(0, 0);
}

void TPictureView::Center(double fx, double fy)
{
    ScrollTo(Round(Range().width * fx) - ClientSize().width() / 2,
             Round(Range().height * fy) - ClientSize().height() / 2);
}

QPoint TPictureView::PixelAt(const QPointF& position) const
{
    return DevicePixelAt(*viewport(), position);
}

TPoint TPictureView::Corner() const
{
    if (!img)
        return {};
    // With a margin of 16, a picture of 400 in a viewport of 800 starts at (800 - 32 - 400) / 2 +
    // 16 = 200. One of 1000 starts at 16 less the scroll position.
    const auto corner = [margin = Scaled(Margin)](int client, int picture, int position) {
        return std::max(0, client - 2 * margin - picture) / 2 + margin - position;
    };
    return {corner(ClientSize().width(), img->View.width, Position().x),
            corner(ClientSize().height(), img->View.height, Position().y)};
}

// Needs an image. Beside the picture the fractions fall below 0 or reach 1 and more.
QPointF TPictureView::SpotAt(const QPoint& viewport) const
{
    const TPoint point = ViewPoint(viewport);
    return {double(point.x) / img->View.width, double(point.y) / img->View.height};
}

TRect TPictureView::Visible() const
{
    const TPoint corner = Corner();
    return Intersection({0, 0, img->View.width, img->View.height},
                        TRect{0, 0, ClientSize().width(), ClientSize().height()}.Moved(-corner.x, -corner.y));
}

void TPictureView::SetRanges()
{
    // Measured without scroll bars, because each bar takes room and could make the other seem
    // needed. A width of 790 fits into 800, though not into the 785 left beside a bar.
    const QSize client = ClientSize(), most = maximumViewportSize() * Scale();
    const int width = img->View.width + 2 * Scaled(Margin), height = img->View.height + 2 * Scaled(Margin);
    const bool fits = width <= most.width() && height <= most.height(); // when no scroll bar takes room
    horizontalScrollBar()->setSingleStep(Scaled(20));
    verticalScrollBar()->setSingleStep(Scaled(20));
    horizontalScrollBar()->setPageStep(client.width());
    verticalScrollBar()->setPageStep(client.height());
    horizontalScrollBar()->setRange(0, fits ? 0 : std::max(0, width - client.width()));
    verticalScrollBar()->setRange(0, fits ? 0 : std::max(0, height - client.height()));
}

void TPictureView::Layout()
{
    scale = Scale();
    if (img) {
        img->RefZoom();
        const TSize now{img->View.width, img->View.height};
        // Without a bitmap Follow finds nothing to keep and draws the whole visible part.
        if (zoom != img->ZoomValue || size != now)
            img->View.bitmap = {};
        zoom = img->ZoomValue;
        size = now;
        // New ranges may clamp the scroll position, from which Follow works out the visible part.
        SetRanges();
        Follow();
    }
    viewport()->update();
    emit Moved();
}

void TPictureView::Draw(const TRect& part)
{
    // Limits the drawing to the part; afterwards the clip is the whole bitmap again.
    img->View.clip = part;
    img->RefDraw();
    img->View.clip = BoxOf(img->View);
}

// Moves the bitmap to the part that the viewport shows now, and draws only what the bitmap did not hold yet.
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
        // Four strips around the kept part, none overlapping: above and below at full width, left
        // and right at its height. When a view 100 high scrolls from 0 to 30, rows 30 to 100 are
        // kept and only the strip from 100 to 130 has an area.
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
    // The bitmap holds no more than the visible part, so the rest of the change is drawn when it
    // scrolls in.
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
    // Queued, since a layout replaces the bitmap and may move the scroll bars, which must not
    // happen during painting.
    if (scale != Scale()) // the window has come to another screen
        QMetaObject::invokeMethod(this, &TPictureView::Layout, Qt::QueuedConnection);
    QPainter painter(viewport());
    if (!img) {
        painter.fillRect(event->rect(), palette().mid());
        return;
    }
    const TView& view = img->View;
    const TPoint corner = Corner();
    const QRect shown = QtRect(BoxOf(view).Moved(corner.x, corner.y));
    const QImage image = view.bitmap.View();
    UseDevicePixels(painter, *viewport());
    QRegion region;
    for (const QRect& part : event->region())
        region += DeviceRect(*viewport(), part);
    // Source and target have the same size, so nothing is scaled. With the bitmap shown at (200,
    // 100), a part at (210, 120) comes from its pixel (10, 20).
    for (const QRect& part : region& shown)
        painter.drawImage(part, image, part.translated(-shown.topLeft()));
    for (const QRect& part : region - shown)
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
    // Summed before the return, so that ScrollTo loses neither direction.
    way += QPoint(dx, dy);
    if (!img || waits || way.isNull())
        return;
    Follow();
    // QWidget::scroll moves by whole widget units, while way is in device pixels. At a scale of
    // 1.5, 10 of these would be 6.67 units, so the viewport is repainted instead.
    if (Scale() == 1)
        viewport()->scroll(way.x(), way.y());
    else
        viewport()->update();
    way = {};
    emit Moved();
}

// Leaves all keys to the window.
void TPictureView::keyPressEvent(QKeyEvent* event)
{
    event->ignore();
}
