#pragma once

#include "animation/animation.h"

#include <QScrollArea>

namespace kvatmake
{
class TForm1;

// The frames of the active animation side by side, each with its thumbnail, number and delay.
class TFrameStrip : public QScrollArea
{
public:
    explicit TFrameStrip(TForm1& main);

    void ReSetPbSize(); // also scrolls to a newly selected frame and its neighbours
    void Refdraw() { Pb->update(); }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    void PaintSlot(QPainter& painter, const TAnimation& amn, int id) const;

    TForm1& main;
    QWidget* const Pb;
    std::pair<const TAnimation*, int> selected{};
};

// The thumbnail of a frame: 64 x 64, with the canvas at its top left.
TBitmap UpdateZoomBmp(const TAnimation& amn, int id, TColor face);
}
