#pragma once
// The fixture of all editor tests: the main window with a white document, which the mouse can drive. For
// message boxes and dialogs see answers.h.

#include "docwindow/document_window.h"
#include "docwindow/guide_options.h"
#include "docwindow/history.h"
#include "shell/layers_palette.h"
#include "shell/main_window.h"
#include "support/answers.h"
#include "ui/picture_view.h"

#include <QTest>
#include <gmock/gmock.h>

class WindowTest : public testing::Test
{
protected:
    // A canvas without a width opens no document.
    explicit WindowTest(TSize canvas = {200, 100})
    {
        main.resize(1200, 900);
        main.show();
        if (canvas.width > 0)
            Open(canvas);
        kvimage::GuideOptions() = {1, 0, 0, 0, 0, 8, 0, 0, 0, 0};
    }
    ~WindowTest() override
    {
        EXPECT_FALSE(QGuiApplication::overrideCursor()) << "The busy cursor has stayed";
    }

    // Another white document; `document` and `img` point to it.
    void Open(TSize canvas)
    {
        document = main.NewDocument();
        img = document->qzImg.get();
        img->CreatePicLayers(true, clWhite, 24, canvas.width, canvas.height);
        img->UpdateShowBmp();
        document->resize(500, 400);
        document->show();
        QCoreApplication::processEvents(); // lays out
    }
    // Makes the layer the current one, as a click in the palette does.
    void Choose(int layer)
    {
        img->CurrID = layer;
        main.LayersPalette().SelectLayer(layer);
        main.UpdateMenus();
    }
    // How many steps can be undone.
    int Steps() const { return document->History().HistoryCurID + 1; }

    // The mouse, in view coordinates.
    QPoint At(int x, int y) const
    {
        const TPoint corner = document->View().Corner();
        return {corner.x + x, corner.y + y};
    }
    void Press(int x, int y, Qt::KeyboardModifiers shift = {}) const
    {
        QTest::mousePress(document->View().viewport(), Qt::LeftButton, shift, At(x, y));
    }
    void Move(int x, int y) const { QTest::mouseMove(document->View().viewport(), At(x, y)); }
    void Release(int x, int y, Qt::KeyboardModifiers shift = {}) const
    {
        QTest::mouseRelease(document->View().viewport(), Qt::LeftButton, shift, At(x, y));
    }
    void Drag(TPoint from, TPoint to, Qt::KeyboardModifiers shift = {}) const
    {
        Press(from.x, from.y);
        Move(to.x, to.y);
        Release(to.x, to.y, shift);
    }

    kvimage::TForm1 main;
    kvimage::TForm2* document = nullptr;
    TqzImageVcl* img = nullptr;
};
