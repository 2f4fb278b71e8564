/*
 * Sets up a shown main window with one white document of 200 by 100 pixels and sends mouse events
 * to its view. Tests give image coordinates; At adds the corner of the picture to them for Press,
 * Move and Release, which Drag joins.
 */
#pragma once
// A document window on a main window, driven with the mouse.

#include "docwindow/document_window.h"
#include "docwindow/guide_options.h"
#include "shell/main_window.h"
#include "ui/message.h"
#include "ui/picture_view.h"

#include <QTest>
#include <gmock/gmock.h>

class WindowTest : public testing::Test
{
protected:
    WindowTest()
    {
        main.resize(1200, 900);
        main.show();
        document = main.NewDocument();
        img = document->qzImg.get();
        img->CreatePicLayers(true, clWhite, 24, 200, 100);
        img->UpdateShowBmp();
        document->resize(500, 400);
        document->show();
        QCoreApplication::processEvents(); // lays out
        // The options are global, so they are set here and no test inherits those of the one
        // before.
        kvimage::GuideOptions() = {1, 0, 0, 0, 0, 8, 0, 0, 0, 0};
    }
    // The answers are global too and may refer to locals of a finished test.
    ~WindowTest() override
    {
        MessageAnswer = nullptr;
        DialogAnswer = nullptr;
    }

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
        // The modifier is sent with the release only.
        Press(from.x, from.y);
        Move(to.x, to.y);
        Release(to.x, to.y, shift);
    }

    kvimage::TForm1 main;
    kvimage::TForm2* document;
    TqzImageVcl* img;
};
