/*
 * Sets up an application without a screen and a main window with a test picture, for benchmarks
 * that go through the real interface. StartApplication must run before a TWindow is built. TWindow
 * then sends mouse events to the view and counts the paint events there, so that a caller can tell
 * whether its work reached the screen.
 */
#pragma once
// The real document window, on a screen of 1920 x 1080 and a picture of 6000 x 4000 with ten layers.

#include "docwindow/document_window.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "shell/main_window.h"
#include "ui/picture_view.h"

#include <QAction>
#include <QApplication>
#include <QMouseEvent>
#include <QTemporaryDir>

namespace kvimage
{
// Without a screen and without the user's settings.
inline void StartApplication()
{
    if (qApp)
        return;
    // Static, so the folder lasts until the process ends.
    static const QTemporaryDir home;
    for (const char* name : {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_RUNTIME_DIR"})
        qputenv(name, home.path().toUtf8());
    // Must be set before the application is constructed, which picks its platform then.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    // QApplication keeps references to these, so they have to live as long as it does.
    static int count = 1;
    static char name[] = "kvbench", *arguments[] = {name, nullptr};
    new QApplication(count, arguments);
    // A help tip would wait for its OK for ever.
    for (const QString& tip : TIni(ContentRootPath() + "Help.ini").Sections())
        IniWriteInt(tip, "已显示次数", 1, UserDataPath() + "Help.ini");
}

class TWindow : public QObject
{
public:
    static constexpr int Width = 6000, Height = 4000, Layers = 10;

    // Members are initialised in the order of their declaration: main, then document from it, then
    // img from that. They must not be reordered.
    explicit TWindow(double percent) : document(*main.NewDocument()), img(*document.qzImg)
    {
        main.resize(1920, 1080);
        main.show();
        main.Item("N360")->setChecked(true);
        img.CreatePicLayers(true, clWhite, 24, Width, Height);
        TBitmap picture(Width, Height, 32);
        for (int y = 0; y < Height; ++y)
            for (int x = 0; x < Width; ++x)
                picture.Pixels32(y)[x] = {uint8_t(x), uint8_t(y), uint8_t(x ^ y), uint8_t(x / 32 + y / 64)};
        // Nine layers on top of the first make ten.
        for (int i = 1; i < Layers; ++i)
            img.AddLayerFromBitmap(picture);
        img.CKLines = {{0, Height / 2}, {1, Width / 2}};
        document.RefCPUSIMD();
        document.showMaximized();
        document.RefreshAll();
        // Lets the window reach its final size before zoom and position are set.
        QCoreApplication::processEvents();
        document.ZoomTo(percent);
        document.View().Center(0.5, 0.5);
        // Installed last, so the paints of the set-up are not counted.
        Viewport().installEventFilter(this);
    }

    TForm1 main;
    TForm2& document;
    TqzImageVcl& img;
    int repaints = 0;

    QWidget& Viewport() const { return *document.View().viewport(); }
    QPoint Middle() const { return Viewport().rect().center(); }

    // Brings a pixel of the picture into sight; its place in the viewport.
    QPoint Show(int x, int y) const
    {
        // The view scrolls first, because the corner read next depends on it.
        document.View().Center(double(x) / Width, double(y) / Height);
        const TPoint corner = document.View().Corner();
        return {corner.x + img.GetZoomX(x), corner.y + img.GetZoomY(y)};
    }

    void Send(QEvent::Type type, const QPoint& at)
    {
        const Qt::MouseButton button = type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton;
        // A move keeps the state, a press sets it and a release clears it, so moves in between
        // report the left button as held.
        held = type == QEvent::MouseMove ? held : type == QEvent::MouseButtonPress;
        QMouseEvent event(type, at, Viewport().mapToGlobal(at), button, held ? Qt::LeftButton : Qt::NoButton,
                          {});
        QCoreApplication::sendEvent(&Viewport(), &event);
        // Runs pending repaints before returning, so a caller's timer includes them.
        QCoreApplication::processEvents();
    }

    // An ellipse over nearly all of the picture.
    void Select()
    {
        img.SelRgn.nType = skEllipse;
        img.SelRgn.nRgnPts = {{100, 100}, {Width - 100, Height - 100}};
        // Type and points must be set by now, since the mask is made from them.
        img.CreateRgnBmp(img.CurrID, 0, 0, 0, true);
        img.SelRgn.nSeled = true;
        document.SelectionChanged();
    }

private:
    bool eventFilter(QObject*, QEvent* event) override
    {
        repaints += event->type() == QEvent::Paint;
        // False lets the event go on to the viewport, which still has to paint.
        return false;
    }

    bool held = false;
};
}
