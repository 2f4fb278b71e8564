#pragma once

#include "model/document.h"

#include <QAbstractScrollArea>

#include <functional>

class QPainter;

// Shows a document at its zoom. It scrolls a viewport, so no widget grows with the zoom, and keeps the bitmap
// of the visible part in TqzImageVcl::View; scrolling paints only what it uncovers. The picture is centred,
// or scrolls with a margin around it. View coordinates, positions in the viewport and scroll positions are in
// device pixels: at 100 % one pixel of the picture is one of the screen.
class TPictureView : public QAbstractScrollArea
{
    Q_OBJECT
public:
    static constexpr int Margin = 16; // in the widget's units

    explicit TPictureView(QWidget* parent = nullptr);

    void SetImage(TqzImageVcl* img); // not owned; null shows nothing
    void Layout();                   // after a change of the zoom or of the picture's size
    void Refresh();                  // after a change of the composite, of any size
    void Refresh(const TRect& part); // the same for a part of the view, in view coordinates
    void Update();                   // repaints the bitmap and OnPaint, without the composite

    double Scale() const { return devicePixelRatioF(); }
    int Scaled(int length) const { return qRound(length * Scale()); } // from the widget's units
    QSize ClientSize() const { return viewport()->size() * Scale(); }
    QPoint PixelAt(const QPointF& position) const; // of a mouse event in the viewport

    TPoint Corner() const; // where the viewport has the picture's pixel (0, 0)
    TPoint ViewPoint(const QPoint& viewport) const
    {
        return {viewport.x() - Corner().x, viewport.y() - Corner().y};
    }
    QPoint Middle() const { return QRect({}, ClientSize()).center(); }
    QPointF SpotAt(const QPoint& viewport) const; // as fractions of the picture's size

    TPoint Position() const; // of the scroll bars
    void ScrollTo(int x, int y);
    TSize Range() const; // the picture with its margins, at least the viewport
    // Brings a point of the picture, as fractions of its size, to the middle.
    void Center(double fx, double fy);

    std::function<void()> OnDraw;           // draws on the bitmap after the composite
    std::function<void(QPainter&)> OnPaint; // paints over the picture, in view coordinates
signals:
    void Moved(); // the picture has another place in the viewport

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void scrollContentsBy(int dx, int dy) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    TqzImageVcl* img = nullptr;
    double zoom = 0;    // at which the bitmap was drawn
    double scale = 1;   // of the screen at the last layout
    TSize size;         // of the whole view at that zoom
    bool waits = false; // ScrollTo has yet to set the second scroll bar
    QPoint way;         // scrolled, but not yet shown

    TRect Visible() const;
    void SetRanges();
    void Follow();
    void Draw(const TRect& part);
};
