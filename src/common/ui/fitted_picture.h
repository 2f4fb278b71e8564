#pragma once

#include "platform/bitmap.h"

#include <QWidget>

// A picture in the middle of the widget, reduced when it does not fit. A subclass draws its marks over it.
class TFittedPicture : public QWidget
{
public:
    // The picture must outlive the widget.
    TFittedPicture(QWidget* parent, const TBitmap& picture);

protected:
    virtual void PaintOver(QPainter& painter) = 0;

    QSize ShownSize() const;
    double Scale() const { return double(ShownSize().width()) / Picture.Width(); }
    QPoint ToView(QPoint point) const; // from pixels of the picture

    const TBitmap& Picture;

private:
    void paintEvent(QPaintEvent* event) override;

    TBitmap zoombmp;
};
