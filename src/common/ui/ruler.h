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

// A scale along one edge of a picture, with a dotted line that follows the pointer. Places along it are in
// device pixels.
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

    // Moves and sizes it so that the scale begins at `start` in the parent.
    void Place(int start, int length);
    // Draws the scale anew after a change of the values above.
    void RefDraw1();
    int Position() const { return position; }
    void SetPosition(int value);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    void DrawScale(const QRect& part);
    QSize ScaleSize() const;
    QPoint ScaleOrigin() const; // in the widget, whose own corner can lie a pixel or two before it

    QImage scale; // only the part `drawn`: the scale of an enlarged picture can be longer than any bitmap
    QRect drawn;
    QSize whole; // size of the whole scale when that part was drawn
    int position = 0;
    int start = 0, length = 0; // as placed; without a length the scale fills the widget
};
