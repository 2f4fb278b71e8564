#pragma once
// A picture at full size in which the user clicks a pixel.

#include "platform/bitmap.h"

#include <QScrollArea>

#include <functional>
#include <optional>

namespace kvimage
{
// The dialog TForm74. Nothing when it is cancelled; OK without a click returns what was passed in.
std::optional<TColor> PickColor(QWidget* parent, const TBitmap& picture, TColor color);
std::optional<TPoint> PickPoint(QWidget* parent, const QString& caption, const TBitmap& picture,
                                TPoint point);

// `Image1` inside `ScrollBox1`. It shows a 24-bit bitmap that outlives it, as it is at each repaint.
class TPickImage : public QWidget
{
public:
    TPickImage(QWidget* parent, const TBitmap& picture);

    QScrollArea* const ScrollBox1; // add this to the layout
    std::optional<TPoint> Marker;  // a yellow dot, which follows the clicks
    std::function<void(TPoint point)> OnPick;

private:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;

    const TBitmap& picture;
};
}
