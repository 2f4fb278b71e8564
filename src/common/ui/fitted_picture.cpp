/*
 * Paints a reduced copy of the picture in the centre and then lets the subclass draw over it.
 * ToView and the painting share ShownSize, so marks placed through ToView meet the right pixels.
 */
#include "ui/fitted_picture.h"

#include "platform/canvas.h"
#include "platform/numbers.h"

#include <QPainter>

TFittedPicture::TFittedPicture(QWidget* parent, const TBitmap& picture) : QWidget(parent), Picture(picture)
{
    setMinimumSize(320, 240);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
}

QSize TFittedPicture::ShownSize() const
{
    // The 1.0 keeps small pictures from being enlarged. A picture of 1600 x 1200 in a widget of
    // 400 x 400 is divided by 4 and shown as 400 x 300.
    const double by = std::max({1.0, double(Picture.Width()) / width(), double(Picture.Height()) / height()});
    return QSize(Round(Picture.Width() / by), Round(Picture.Height() / by)).expandedTo({1, 1});
}

QPoint TFittedPicture::ToView(QPoint point) const
{
    const QSize shown = ShownSize(), space = size() - shown;
    // In that example the point (800, 600) lands on (200, 50 + 150).
    return {space.width() / 2 + Round(double(point.x()) * shown.width() / Picture.Width()),
            space.height() / 2 + Round(double(point.y()) * shown.height() / Picture.Height())};
}

void TFittedPicture::paintEvent(QPaintEvent*)
{
    // The copy is counted in device pixels and made again only when its size changes.
    if (const QSize wanted = ShownSize() * devicePixelRatio();
        wanted != QSize(zoombmp.Width(), zoombmp.Height())) {
        zoombmp = TBitmap::Raw(wanted.width(), wanted.height());
        StretchHalfTone(zoombmp, zoombmp.Box(), Picture, Picture.Box());
    }
    QPainter painter(this);
    painter.fillRect(rect(), palette().color(QPalette::Mid));
    painter.drawImage(QRect(ToView({}), ShownSize()), zoombmp.View());
    PaintOver(painter);
}
