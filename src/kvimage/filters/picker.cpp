/*
 * Shows a picture in a scroll area and turns a mouse press into a pixel position. PickColor and
 * PickPoint each build the same dialog, set up its image widget, run it and read the answer once
 * it closes. For a colour the answer travels through OnPick, which puts the colour of the pixel
 * into a swatch; for a point it stays in Marker, which the press itself moves.
 */
#include "filters/picker.h"

#include "ui/color_swatch.h"
#include "ui/dialog.h"

#include <QMouseEvent>
#include <QPainter>
#include <QTimer>

namespace kvimage
{
// Painting and hit testing share this box, so the dot reacts where it is drawn. A centre at 10
// gives a box from 6 with a size of 8.
static QRect MarkerBox(TPoint centre)
{
    return {centre.x - 4, centre.y - 4, 8, 8};
}

TPickImage::TPickImage(QWidget* parent, const TBitmap& picture)
    : ScrollBox1(Named(new QScrollArea(parent), "ScrollBox1")), picture(picture)
{
    setObjectName("Image1");
    setFixedSize(picture.Width(), picture.Height());
    setCursor(Qt::CrossCursor);
    // The parent went to the scroll area alone; setWidget makes this widget its child, so the
    // scroll area owns it from here on.
    ScrollBox1->setWidget(this);
    ScrollBox1->setAlignment(Qt::AlignCenter);
    ScrollBox1->setFocusPolicy(Qt::NoFocus);
}

void TPickImage::paintEvent(QPaintEvent* event)
{
    QPainter painter(this);
    painter.drawImage(event->rect(), picture.View(), event->rect());
    if (Marker) {
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setBrush(Qt::yellow);
        painter.drawEllipse(MarkerBox(*Marker));
    }
}

void TPickImage::mousePressEvent(QMouseEvent* event)
{
    // A press on the dot keeps its centre: with the dot at (50, 50), a press at (53, 48) still
    // means (50, 50).
    const bool onmarker = Marker && MarkerBox(*Marker).contains(event->pos());
    const TPoint point = onmarker ? *Marker : TPoint{event->pos().x(), event->pos().y()};
    if (!picture.Box().Contains(point.x, point.y))
        return;
    // Marker is moved but not created here, so a caller that leaves it empty gets no dot.
    if (Marker)
        Marker = point;
    if (OnPick)
        OnPick(point);
    update();
}

namespace
{
// The picture above, the picked colour beside the buttons.
class TForm74 : public TDialog
{
public:
    TForm74(QWidget* parent, const QString& caption, const TBitmap& picture)
        : TDialog(parent, caption), Image1(new TPickImage(this, picture))
    {
        setObjectName("TForm74");
        Body->addWidget(Image1->ScrollBox1, 1);
        resize(680, 441);
    }
    using TDialog::Buttons;

    TPickImage* const Image1;
};
}

std::optional<TColor> PickColor(QWidget* parent, const TBitmap& picture, TColor color)
{
    TForm74 dialog(parent, "拾取图像中的颜色", picture);
    TPBColor* const PBColor1 = Named(new TPBColor(&dialog, color), "PBColor1");
    PBColor1->setFixedSize(68, 24);
    dialog.Buttons->insertLayout(0, InRow({Text(&dialog, "Label1", "当前颜色:"), PBColor1}));
    dialog.Image1->OnPick = [&](TPoint point) { PBColor1->SetSelColor(picture.Color(point.x, point.y)); };
    return ShowDialog(dialog) == QDialog::Accepted ? std::optional(PBColor1->SelColor()) : std::nullopt;
}

std::optional<TPoint> PickPoint(QWidget* parent, const QString& caption, const TBitmap& picture, TPoint point)
{
    TForm74 dialog(parent, caption, picture);
    QScrollArea* const box = dialog.Image1->ScrollBox1;
    dialog.Image1->Marker = point;
    // The delay of 0 puts this off until the event loop runs, when the scroll area has its final
    // size. Margins of half that size bring the point to the middle, as far as the scroll range
    // allows.
    QTimer::singleShot(0, box,
                       [=] { box->ensureVisible(point.x, point.y, box->width() / 2, box->height() / 2); });
    return ShowDialog(dialog) == QDialog::Accepted ? dialog.Image1->Marker : std::nullopt;
}
}
