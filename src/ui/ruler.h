#pragma once

#include "platform/colors.h"

#include <QImage>
#include <QWidget>

enum TkvRulerStyle : uint8_t
{
    kvHorizontal,
    kvVertical
};

enum TkvUnit : uint8_t
{
    kvPixel,
    kvCM,
    kvPercent
};

// A scale along one edge of a picture, with a dotted line that follows the pointer.
class TkvRuler : public QWidget
{
    Q_OBJECT
public:
    explicit TkvRuler(QWidget* parent, TkvRulerStyle style = kvHorizontal);

    TkvRulerStyle Style;
    TkvUnit RulerUnit = kvPixel;
    TColor ForeColor = clBlack, BackColor = clWhite, PosColor = ColorOf(255, 0, 0);
    int PixelsPerInch;
    double Zoom = 1;

    // Draws the scale anew after a change of the values above.
    void RefDraw1();
    int Position() const { return position; }
    void SetPosition(int value);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    void DrawScale(const QRect& part);

    QImage scale; // a part of it: the ruler of an enlarged picture is longer than any bitmap
    QRect drawn;
    QSize whole; // that it was drawn for
    int position = 0;
};
