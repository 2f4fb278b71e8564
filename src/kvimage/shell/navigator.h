#pragma once

#include "platform/colors.h"
#include "shell/palette.h"

#include <QImage>

class QLabel;
class QLineEdit;
class QTabWidget;
class TPBColor;
class TSpinEdit;

namespace kvimage
{
class TForm1;

// The picture of the document with a frame around what its window shows.
class TThumbnail : public QWidget
{
    Q_OBJECT
public:
    using QWidget::QWidget;

    void SetPicture(const QImage& image);
    QSize PictureSize() const { return picture.size(); }
    void SetFrame(const QRect& part); // in the picture
    QRect Frame() const { return frame; }

signals:
    void Moved(int dx, int dy); // the user moves the frame by this distance
    void Resized();             // the picture no longer has the right size

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void resizeEvent(QResizeEvent*) override { emit Resized(); }

private:
    QPoint Corner() const { return {(width() - picture.width()) / 2, (height() - picture.height()) / 2}; }
    void MoveTo(const QPoint& pointer);

    QImage picture;
    QRect frame;
};

// The navigator: thumbnail and zoom, the colour under the pointer, the position of the layer.
class TOpn : public TPaletteWindow
{
    Q_OBJECT
public:
    explicit TOpn(TForm1& main);

    enum TPage
    {
        Thumbnail,
        Pointer,
        Layer
    };
    void ShowPage(TPage page);

    TThumbnail* Image1;
    void SetZoom(double percent); // zooms the document
    void WriteZoom(double zoom);  // only shows the zoom
    void WritePointer(int x, int y, int dpi, TColor color);
    void WriteLayerPosition(int x, int y);
    void EnableControls(bool on);

signals:
    void PageChanged(int page);

private:
    QWidget* MakeThumbnail();
    QWidget* MakePointer();
    QWidget* MakeLayer();
    void ZoomTyped();
    void Zoom(bool in);

    TForm1& main;
    QTabWidget* pages;
    QLineEdit* Edit1;
    bool writing = false;         // the program fills the controls
    QPointF spot;                 // in the middle of the view before the zoom was typed
    std::pair<int, QPointF> left; // the document, and what was there after it
    TPBColor* PBColor1;
    QLabel *Label2, *Label3, *Label4, *Label5, *Label6, *Label7;
    TSpinEdit *SpinEdit1, *SpinEdit2;
};

double ZoomedIn(double percent);
double ZoomedOut(double percent);
}
