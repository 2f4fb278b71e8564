/*
 * Exercises a document window from outside: mouse, keys, wheel and drops go in, and the tests look
 * at the picture, the history, the scroll position and the palettes. A recording tool stands in
 * for the real ones where only the delivery of events matters; it writes into the shared list
 * `steps`, which the fixture empties before each test. Tests that need a real outline choose a
 * real tool and advance the fixed clock between clicks. Where a second document is opened,
 * `document` and `img` are pointed back to the first, so that the helpers act on a window that is
 * not active.
 */
#include "docwindow/measure.h"
#include "formats/layered_files.h"
#include "platform/clock.h"
#include "platform/settings.h"
#include "shell/navigator.h"
#include "shell/toolbox.h"
#include "support/window_test.h"

#include <QAction>
#include <QApplication>
#include <QLabel>
#include <QMenu>
#include <QMimeData>
#include <QTemporaryDir>

using namespace kvimage;
using testing::ElementsAre;

namespace
{
// The recorder answers to this code and the next one, so that a test can change tools and still
// record both.
constexpr int TestTool = 990;

// Kept outside the tool because the tool is made by a factory, and a test has no pointer to it.
std::vector<std::string> steps;

// Writes down what happens; with Shift it goes on after the release, as an open outline does.
class TRecorder : public TTool
{
public:
    void Press(TForm2&, const TToolEvent& event) override { Note("press", event, true); }
    // Moves without a stroke are left out, so hovering does not disturb the expected lists.
    void Move(TForm2&, const TToolEvent& event) override
    {
        if (busy)
            Note("move", event, true);
    }
    void Release(TForm2&, const TToolEvent& event) override
    {
        Note("release", event, event.Shift & Qt::ShiftModifier);
    }
    // Stays busy: taking back a point does not end an outline.
    void RemovePoint(TForm2&) override { steps.push_back("remove"); }
    void Finish(TForm2&) override
    {
        steps.push_back("finish");
        busy = false;
    }
    bool Busy() const override { return busy; }

private:
    // Notes the position as the tool receives it, after any snapping to guides, and sets whether
    // the stroke goes on.
    void Note(const char* step, const TToolEvent& event, bool then)
    {
        steps.push_back(std::string(step) + " " + std::to_string(event.X) + "," + std::to_string(event.Y));
        busy = then;
    }
    bool busy = false;
};

// Nothing refers to this object by name; constructing it is what makes the two codes known to the
// program.
const TToolRow recorder{{TestTool, TestTool + 1}, [] { return std::make_unique<TRecorder>(); }};

// The window with the recorder as its tool.
class DocumentWindow : public WindowTest
{
protected:
    DocumentWindow()
    {
        main.SetToolCode(TestTool);
        // The list outlives each test, so it is emptied once the tool is in place.
        steps.clear();
    }
    // The fixed clock is global too and would otherwise stand still for the tests that follow.
    ~DocumentWindow() override { FixedTickCount.reset(); }

    // Two clicks set two points, enough for a curve that becomes a step when it is ended. A single
    // point would just be dropped.
    void LeaveACurveOpen()
    {
        main.SetToolCode(tcCurve);
        for (const TPoint at : {TPoint{10, 10}, TPoint{90, 50}}) {
            FixedTickCount = FixedTickCount.value_or(0) + 1000; // no double click
            Drag(at, at);
        }
        ASSERT_TRUE(document->Busy());
    }
};
}

TEST_F(DocumentWindow, HandsAStrokeToTheToolThatBeganIt)
{
    Press(10, 20);
    // Positions outside the picture reach the tool unclamped while the stroke lasts.
    Move(-5, 30);
    Release(300, 40);
    EXPECT_THAT(steps, ElementsAre("press 10,20", "move -5,30", "release 300,40"));
    EXPECT_FALSE(document->Busy());

    // An open outline gets the keys and ends before another tool begins.
    steps.clear();
    Press(1, 1);
    Release(1, 1, Qt::ShiftModifier);
    document->FormKeyDown(Qt::Key_Delete, {});
    // V would choose the move tool, but an open outline swallows the letter.
    document->FormKeyDown(Qt::Key_V, {});
    EXPECT_EQ(main.ToolCode(), TestTool);
    // The outline has to be finished by the time the other tool gets its first press; otherwise it
    // would be lost or mixed with the new stroke.
    main.SetToolCode(TestTool + 1);
    Press(2, 2);
    EXPECT_THAT(steps, ElementsAre("press 1,1", "release 1,1", "remove", "finish", "press 2,2"));
}

TEST_F(DocumentWindow, ScrollsByHandAndAtTheEdges)
{
    TPictureView& view = document->View();
    document->ZoomTo(800);
    view.ScrollTo(0, 0);
    // Even at the scroll origin the picture begins 16 pixels inside the view.
    EXPECT_EQ(view.Corner(), (TPoint{16, 16}));
    // With Space held the drag moves the view by its own length against the pointer, 100 across
    // and 30 up, and the tool hears nothing of it.
    document->FormKeyDown(Qt::Key_Space, {});
    QTest::mousePress(view.viewport(), Qt::LeftButton, {}, {200, 200});
    QTest::mouseMove(view.viewport(), {100, 170});
    QTest::mouseRelease(view.viewport(), Qt::LeftButton, {}, {100, 170});
    document->FormKeyUp(Qt::Key_Space, {});
    EXPECT_EQ(view.Position(), (TPoint{100, 30}));
    EXPECT_THAT(steps, ElementsAre());

    const QPoint edge(view.viewport()->width() - 10, 5);
    QTest::mouseMove(view.viewport(), edge);
    EXPECT_EQ(view.Position(), (TPoint{100, 30})); // only a drag scrolls
    QTest::mousePress(view.viewport(), Qt::LeftButton, {}, {200, 200});
    QTest::mouseMove(view.viewport(), edge);
    // The nearer the edge, the larger the step: 10 pixels from the right edge scroll by 8, 5
    // pixels from the top by 13.
    EXPECT_EQ(view.Position(), (TPoint{108, 17}));
    QTest::mouseRelease(view.viewport(), Qt::LeftButton, {}, edge);
}

TEST_F(DocumentWindow, OffersWhatFitsInItsPopups)
{
    const auto offered = [&] {
        // The click returns with the menu still open, so it is read as the active popup and has to
        // be closed before the next click.
        QTest::mouseClick(document->View().viewport(), Qt::RightButton, {}, At(5, 5));
        auto* const menu = static_cast<QMenu*>(QApplication::activePopupWidget());
        QStringList texts;
        for (const QAction* item : menu->actions())
            if (item->isVisible() && item->isEnabled())
                texts.append(item->text());
        menu->close();
        return texts;
    };
    EXPECT_FALSE(offered().contains("取消选择"));
    EXPECT_FALSE(offered().contains("羽化选区..."));
    main.RunItem("A3Click");
    EXPECT_TRUE(offered().contains("羽化选区..."));
    main.SetToolCode(tcPolygonLasso);
    Drag({10, 10}, {50, 10});
    // While an outline is open, only finishing or continuing it is offered.
    EXPECT_EQ(offered(), (QStringList{"完成选区的绘制", "继续绘制"}));
}

TEST_F(DocumentWindow, KeepsItsOwnBackgroundAndDropsAnOutlineThatWasLeft)
{
    img->BackType = 1;
    // The colour belongs to the document that is active at this moment; the later call, made with
    // the other one in front, must not reach it.
    main.Tools().SetBackColor(0x0000FF);
    main.SetToolCode(tcPolygonLasso);
    Drag({10, 10}, {50, 10});
    TForm2* const other = main.NewDocument();
    other->qzImg->CreatePicLayers(true, clWhite, 24, 20, 10);
    other->show();
    main.Tools().SetBackColor(0x00FF00);
    // Painting the window in the background must not depend on it being the active one.
    document->View().viewport()->repaint();
    document->setFocus();
    ASSERT_EQ(main.ActiveDocument(), document);
    EXPECT_EQ(main.Tools().BackColor(), 0x0000FF);
    EXPECT_FALSE(document->Busy());
}

TEST_F(DocumentWindow, TakesDroppedFilesAsLayersOrAsDocuments)
{
    const QTemporaryDir folder;
    QString file = folder.filePath("a.png");
    ASSERT_TRUE(TBitmap(40, 20).View().save(file));
    // Open replaces both pointers, so they are kept and put back: the drops go to a window that is
    // not active.
    const auto target = std::pair(document, img);
    Open({10, 10}); // another one is active
    std::tie(document, img) = target;
    const auto drop = [&](int x, int y) {
        // Both events keep only a pointer to the data, so it has to live until the second has been
        // sent.
        QMimeData data;
        data.setUrls({QUrl::fromLocalFile(file)});
        QDragEnterEvent enter(At(x, y), Qt::CopyAction, &data, Qt::LeftButton, {});
        QDropEvent event(At(x, y), Qt::CopyAction, &data, Qt::LeftButton, {});
        QApplication::sendEvent(document->View().viewport(), &enter);
        QApplication::sendEvent(document->View().viewport(), &event);
    };
    drop(195, 50);
    ASSERT_EQ(img->LayerCount, 2);
    // Centred on the pointer the 40 x 20 picture would reach from 175 to 215; it is pushed back to
    // 160 so that it ends at the right border, 200.
    EXPECT_EQ((TPoint{img->Layers[1].lx, img->Layers[1].ly}), (TPoint{160, 40}));
    EXPECT_EQ(main.ToolCode(), tcMove);
    // Outside the picture, the same file opens as a document of its own.
    drop(-5, 50);
    EXPECT_EQ(main.Documents().size(), 3u);

    ASSERT_TRUE(ReplaceFile(file, "no picture"));
    ExpectMessage("打开文件 ");
    drop(195, 50);
    EXPECT_EQ(img->LayerCount, 2);

    // The layers of a document stay together, and one step takes all of them.
    const auto layered = std::make_unique<TqzImageVcl>();
    layered->CreatePicLayers(true, clWhite, 24, 40, 20);
    layered->AddLayerFromBitmap(TBitmap(10, 10));
    layered->MoveLayer(1, 5, 3, false);
    file = folder.filePath("a.kvl");
    ASSERT_TRUE(SaveTokvlFileWithZlib(*layered, file));
    // The first drop has left a step already, so the steps are counted from here.
    const int steps = Steps();
    // The current layer differs from the one the drop will choose, which lets the undo show that
    // it restores the choice.
    Choose(0);
    drop(195, 50);
    ASSERT_EQ(img->LayerCount, 4);
    EXPECT_EQ(img->Layers[3].lx - img->Layers[2].lx, 5);
    EXPECT_EQ(img->Layers[3].ly - img->Layers[2].ly, 3);
    EXPECT_EQ(Steps(), steps + 1);
    document->UnDoHistory();
    EXPECT_EQ(img->LayerCount, 2);
    EXPECT_EQ(img->CurrID, 0);
}

TEST_F(DocumentWindow, AnOpenCurveEndsOnItsOwnLayer)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath("a.png");
    ASSERT_TRUE(TBitmap(40, 20).View().save(file));
    LeaveACurveOpen();
    ASSERT_TRUE(main.AddFileLayer(file));
    EXPECT_FALSE(document->Busy());
    // One step for the curve and one for the new layer, in this order. Ended any later, the curve
    // would be painted on the layer that has just arrived.
    ASSERT_EQ(Steps(), 2);
    EXPECT_THAT(document->History().HistoryList[0].layers, ElementsAre(0));
}

TEST_F(DocumentWindow, AnOpenCurveIsSavedAndNotLostUnasked)
{
    const QTemporaryDir folder;
    document->SetFile(folder.filePath("a.kvl"));
    LeaveACurveOpen();
    EXPECT_EQ(main.SaveDocument(*document), TForm1::Written);
    // Saving paints the open curve first, so the file holds it and nothing unsaved remains.
    EXPECT_EQ(Steps(), 1);
    EXPECT_FALSE(document->docchanged);
    LeaveACurveOpen();
    ExpectMessage("是否保存对 ", QMessageBox::Cancel);
    EXPECT_FALSE(document->close());
    // The curve became a step before the question was asked, and it stays one although closing was
    // cancelled.
    EXPECT_EQ(Steps(), 2);
}

// What the file keeps must not be lost unasked, even when it is no step.
TEST_F(DocumentWindow, AskForEverythingThatTheFileKeeps)
{
    const std::function<void()> changes[] = {
        [&] { main.SetLayerVisible(0, false); },
        [&] { main.RunItem("N459"); }, // locks the layer
        [&] { main.RunItem("N414"); }, // hides the guides
        [&] { main.RunItem("N415"); }, // locks them
        [&] { main.RunItem("N412"); }, // clears them
        [&] { main.Tools().SetBackColor(0x123456); },
    };
    // The background must be in use and a guide must exist, or some of the changes would have no
    // effect. Clearing the guides therefore comes after hiding and locking them.
    img->BackType = 1;
    img->CKLines = {{1, 50}};
    for (const auto& change : changes) {
        document->docchanged = false;
        change();
        EXPECT_TRUE(document->docchanged) << &change - changes;
    }
    // A document still marked as changed would ask its question when the window closes.
    document->docchanged = false;
}

TEST_F(DocumentWindow, ABackgroundThatNobodySeesIsNoChange)
{
    img->BackType = 2;
    document->docchanged = false;
    // X swaps the two colours. The picture takes the new background, but its opaque layer hides
    // it.
    document->FormKeyDown(Qt::Key_X, {});
    EXPECT_EQ(img->backColor, clBlack);
    EXPECT_FALSE(document->docchanged);
    // One transparent pixel in the last corner is enough, so the test for holes has to cover the
    // whole picture.
    img->Layers[0].mark8.Row(99)[199] = 0;
    document->RefreshAll();
    document->FormKeyDown(Qt::Key_X, {});
    EXPECT_TRUE(document->docchanged);
    document->docchanged = false;
}

// It is the colour in which a GIF file saves the holes.
TEST_F(DocumentWindow, ATransparentPictureKeepsItsColour)
{
    img->BackType = 0;
    img->backColor = 0x123456;
    document->FormKeyDown(Qt::Key_D, {});
    document->FormKeyDown(Qt::Key_X, {});
    EXPECT_EQ(main.Tools().BackColor(), clBlack);
    // The click on the colour field asks for a colour; cancelling that must not pass black on to
    // the picture either.
    DialogAnswer = [](QDialog&) { return int(QDialog::Rejected); };
    QTest::mouseClick(main.Tools().findChild<QWidget*>("BkCor"), Qt::LeftButton, {}, {25, 25});
    EXPECT_EQ(img->backColor, 0x123456);
}

TEST_F(DocumentWindow, PicksColoursOnlyOnThePicture)
{
    img->Layers[0].Data.FillColor(0x123456);
    document->RefreshAll();
    document->ZoomTo(200);
    main.SetToolCode(tcPicker);
    // At 200 percent -1 is half a pixel outside. A division that drops the fraction would make it
    // column 0, so the border has to be tested on the unscaled position.
    Drag({-1, 10}, {-1, 10});
    EXPECT_EQ(main.Tools().ForeColor(), clBlack);
    // 399 is the last screen column of the 200 pixels and still counts as inside.
    Drag({399, 10}, {399, 10});
    EXPECT_EQ(main.Tools().ForeColor(), 0x123456);
}

TEST_F(DocumentWindow, ChoosesToolsByLettersAndRemembersTheirGroups)
{
    const auto after = [&](int key, Qt::KeyboardModifiers shift = {}) {
        document->FormKeyDown(key, shift);
        return main.ToolCode();
    };
    EXPECT_EQ(after(Qt::Key_G), 17);
    // Shift with the letter steps through the tools of its group and, after the last, begins again
    // at the first.
    for (const int code : {22, 23, 24, 27, 17, 22})
        EXPECT_EQ(after(Qt::Key_G, Qt::ShiftModifier), code);
    EXPECT_EQ(after(Qt::Key_V), 4);
    // With Ctrl the letter is a shortcut and chooses no tool.
    EXPECT_EQ(after(Qt::Key_Z, Qt::ControlModifier), 4);
    main.SetToolCode(3);
    EXPECT_EQ(after(Qt::Key_B), 21);
    // M returns to 3, the tool last used in its group, although B has chosen another one in
    // between.
    EXPECT_EQ(after(Qt::Key_M), 3);
}

TEST_F(DocumentWindow, BorrowsTheMoveToolWhileCtrlIsHeld)
{
    // The own tool comes back only if Ctrl is still down when the button is released; otherwise
    // the move tool stays. That case comes last because it leaves 4 behind for any further press.
    for (const auto& [atrelease, code] : {std::pair{Qt::ControlModifier, TestTool}, {Qt::NoModifier, 4}}) {
        Press(10, 10, Qt::ControlModifier);
        EXPECT_EQ(document->ToolCode(), 4);
        Release(10, 10, atrelease);
        EXPECT_EQ(document->ToolCode(), code);
    }
    EXPECT_THAT(steps, ElementsAre());
}

TEST_F(DocumentWindow, PicksUpAGuideInsteadOfStartingTheTool)
{
    img->CKLines = {{1, 50}, {0, 60}};
    img->LockCKLines = false;
    // Two pixels beside the guide are near enough to take hold of it, and the tool gets no event.
    Press(52, 10);
    Move(90, 10);
    Release(90, 10);
    EXPECT_EQ(img->CKLines[0], (TGuide{1, 90}));
    EXPECT_THAT(steps, ElementsAre());

    // A locked one stays, and positions snap to it.
    img->LockCKLines = true;
    // The guide is at 90 by now, and the press 5 pixels away reaches the tool as 90.
    Press(95, 10);
    Release(95, 10);
    EXPECT_THAT(steps, ElementsAre("press 90,10", "release 90,10"));
}

TEST_F(DocumentWindow, TakesOneGuideOutOfARuler)
{
    main.Item("N360")->setChecked(true);
    document->FormShow();
    auto* const ruler = document->findChild<QWidget*>("kvRuler1");
    QTest::mousePress(ruler, Qt::LeftButton, {}, {10, 3});
    // Still over the ruler, where no guide is made yet.
    QTest::mouseMove(ruler, {10, 20});
    EXPECT_THAT(img->CKLines, ElementsAre());
    // The ruler keeps the mouse during the drag, so the positions over the picture are given in
    // its coordinates, with row 0 of the picture at `top`.
    const int top = ruler->mapFromGlobal(document->View().viewport()->mapToGlobal(At(0, 0))).y();
    // The second move has to shift the guide of the first and not add another.
    for (const int y : {30, 40})
        QTest::mouseMove(ruler, {10, top + y});
    QTest::mouseRelease(ruler, Qt::LeftButton, {}, {10, top + 40});
    EXPECT_THAT(img->CKLines, ElementsAre(TGuide{0, 40}));
    EXPECT_THAT(steps, ElementsAre());
}

TEST_F(DocumentWindow, SnapsByScreenPixelsAndAsTheKeysSay)
{
    img->CKLines = {{1, 50}};
    img->ZoomValue = 2;
    const auto pointer = [&](int x, int y, Qt::KeyboardModifiers shift = {}) {
        document->ApplyCKLine(x, y, shift);
        return TPoint{x, y};
    };
    // Positions here are in screen pixels, so at zoom 2 the guide at 50 lies at 100. A distance of
    // 8 snaps and one of 10 does not, whatever the zoom.
    EXPECT_EQ(pointer(92, 5), (TPoint{100, 5}));
    EXPECT_EQ(pointer(90, 5), (TPoint{90, 5}));

    GuideOptions().AlignDoc = 1;
    EXPECT_EQ(pointer(3, 195), (TPoint{3, 195}));
    // The pointer snaps to the picture's edges only with Ctrl. At the bottom it meets the last
    // row: 99 * 2 = 198.
    EXPECT_EQ(pointer(3, 195, Qt::ControlModifier), (TPoint{0, 198}));

    img->ZoomValue = 1;
    img->Layers[0].Data = TBitmap(40, 20);
    const auto layer = [&](int x, int y, Qt::KeyboardModifiers shift = {}) {
        document->ApplyCKLineLayer(x, y, shift);
        return TPoint{x, y};
    };
    // For a layer Ctrl works the other way round and switches the snapping off. The right edge
    // goes from 195 to 200, the top from -6 to 0.
    EXPECT_EQ(layer(155, -6), (TPoint{160, 0}));
    EXPECT_EQ(layer(155, -6, Qt::ControlModifier), (TPoint{155, -6}));
    EXPECT_EQ(layer(12, 40), (TPoint{10, 40})); // the right edge meets the guide
    img->CKLines = {{1, 10}};
    // The guide at 10 and the edge at 0 are both 5 away, and the guide wins.
    EXPECT_EQ(layer(5, 40), (TPoint{10, 40})); // a guide goes before the edge of the picture

    main.SetToolCode(33);
    EXPECT_EQ(pointer(49, 5), (TPoint{49, 5}));
}

TEST_F(DocumentWindow, SnapsToCentresAndLayers)
{
    // Layer 1 ends up at (20, 10) and layer 2, the current one, at (0, 0), both 40 x 24.
    for (const TPoint place : {TPoint{20, 10}, {0, 0}}) {
        img->AddLayerFromBitmap(TBitmap(40, 24));
        img->MoveLayer(img->CurrID, place.x, place.y, false);
    }
    img->AddLayerFromBitmap(TBitmap(40, 24));
    img->MoveLayer(img->CurrID, 100, 60, false);
    // An adjustment layer has no outline of its own that others could align with.
    img->Layers[3].nType = lkInvert;
    img->CurrID = 2;
    img->Layers[0].nShow = false;
    img->SelRgn = {};
    img->SelRgn.nRgn = TBitmap(20, 20, 8);
    img->SelRgn.nSeled = true;
    const struct
    {
        int TGuideOptions::*option;
        bool center;
        // The functions change the position they are given, so each case works on a copy in
        // `place`.
        void (TForm2::*snap)(int&, int&, Qt::KeyboardModifiers);
        TPoint given, snapped;
    } cases[] = {
        {&TGuideOptions::AlignDoc, true, &TForm2::ApplyCKLineLayer, {83, 36}, {80, 38}},
        {&TGuideOptions::AlignDoc, false, &TForm2::ApplyCKLineLayer, {83, 36}, {83, 36}},
        {&TGuideOptions::AlignDoc, false, &TForm2::ApplyCKLineSel, {175, 3}, {180, 0}},
        {&TGuideOptions::AlignLayer, false, &TForm2::ApplyCKLineLayer, {64, -12}, {60, -14}},
        {&TGuideOptions::AlignLayer, false, &TForm2::ApplyCKLineLayer, {157, 74}, {157, 74}}, // a hidden one
        {&TGuideOptions::AlignLayer, false, &TForm2::ApplyCKLineLayer, {97, 58}, {97, 58}},   // an adjustment
        {&TGuideOptions::AlignLayer, true, &TForm2::ApplyCKLineLayer, {22, 70}, {19, 70}},
        {&TGuideOptions::AlignLayer, false, &TForm2::ApplyCKLineSel, {43, 70}, {40, 70}}, // the current one
    };
    for (const auto& c : cases) {
        // Switching both off first leaves just the option of the case to cause a snap.
        GuideOptions().AlignDoc = GuideOptions().AlignLayer = 0;
        GuideOptions().*c.option = 1;
        GuideOptions().AlignCenter = c.center;
        TPoint place = c.given;
        std::invoke(c.snap, document, place.x, place.y, Qt::NoModifier);
        EXPECT_EQ(place, c.snapped) << c.given.x << ", " << c.given.y;
    }
}

TEST_F(DocumentWindow, KeepsTheMiddleOfTheViewAtAnotherZoom)
{
    TPictureView& view = document->View();
    document->ZoomTo(1600);
    view.Center(0.6, 0.4);
    document->ZoomTo(800);
    // The middle was set at 0.6 and 0.4 of the picture, which is pixel (120, 40) at either zoom.
    const TPoint middle = view.ViewPoint(view.viewport()->rect().center());
    EXPECT_NEAR(img->GetRealX(middle.x), 120, 1);
    EXPECT_NEAR(img->GetRealY(middle.y), 40, 1);
}

TEST_F(DocumentWindow, ZoomsAroundThePointerAndScrollsWithoutAKey)
{
    bool tilt = false;
    // `angle` counts in eighths of a degree, 120 to a notch; `pixels` is what a touchpad reports
    // in addition.
    const auto wheel = [&](int angle, QPoint at, bool key, QPoint pixels = {}) {
        QWheelEvent event(at, document->View().viewport()->mapToGlobal(at), pixels,
                          tilt ? QPoint(angle, 0) : QPoint(0, angle), {},
                          key ? Qt::ControlModifier : Qt::NoModifier, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(document->View().viewport(), &event);
    };
    for (int i = 0; i < 8; ++i) // a touchpad
        wheel(15, At(10, 10), true, {0, 3});
    // Eight turns of 15 add up to one notch and so to a single zoom step; treated singly they
    // would give eight. With Ctrl the pixel distance does not count.
    EXPECT_DOUBLE_EQ(img->ZoomValue, 1.05);
    const auto under = std::pair(document, img);
    Open({10, 10});
    const TqzImageVcl& active = *img;
    std::tie(document, img) = under;
    // Over a window in the background the wheel zooms neither document.
    wheel(120, At(10, 10), true);
    EXPECT_EQ(active.ZoomValue, 1);
    EXPECT_DOUBLE_EQ(img->ZoomValue, 1.05);
    document->setFocus();
    img->ZoomValue = 16;
    // The zoom was written directly, so the scroll range has to be worked out again before
    // scrolling.
    document->FormResize();
    document->View().ScrollTo(0, 3);
    wheel(120, {10, 10}, false);
    // One notch scrolls by 5, but only 3 are left above, so it stops at 0.
    EXPECT_EQ(document->View().Position(), (TPoint{0, 0}));
    wheel(-120, {10, 10}, false);
    EXPECT_EQ(document->View().Position(), (TPoint{0, 5}));
    wheel(-30, {10, 10}, false, {-4, -7});
    // A pixel distance takes the place of the angle and is followed exactly: 5 + 7 = 12.
    EXPECT_EQ(document->View().Position(), (TPoint{4, 12}));
    tilt = true;
    for (const bool key : {false, true})
        wheel(-120, {10, 10}, key);
    // A tilted wheel scrolls sideways, from 4 to 14 over the two turns, and does not zoom even
    // with Ctrl.
    EXPECT_EQ(document->View().Position(), (TPoint{14, 12}));
    EXPECT_EQ(img->ZoomValue, 16);
    tilt = false;

    document->View().ScrollTo(1000, 500);
    const QPoint pointer(200, 150);
    const TPoint before = document->View().ViewPoint(pointer);
    // The pointer's place as a fraction of the picture's width, which does not depend on the zoom
    // and must therefore survive it.
    const double fx = before.x / (200 * 16.0);
    wheel(-120, pointer, true);
    EXPECT_NEAR(document->View().ViewPoint(pointer).x / (200 * img->ZoomValue), fx, 0.001);
}

TEST_F(DocumentWindow, ZoomToolFillsTheWindowWithTheFrame)
{
    main.SetToolCode(33);
    Press(20, 20);
    Release(20, 20);
    // A click without a frame enlarges by the square root of 2.
    EXPECT_NEAR(img->ZoomValue, 1.41421356, 1e-6);
    document->ZoomTo(100);
    // Taken before the zoom, because scroll bars that appear afterwards would change it.
    const QSize client = document->View().viewport()->size();
    Press(20, 20);
    Release(120, 40);
    // The frame is 100 wide and 20 high, so the width reaches the window's edges first and
    // decides.
    EXPECT_NEAR(img->ZoomValue, client.width() / 100.0, 1e-6);
}

TEST_F(DocumentWindow, ClosesOnlyWhenNoWorkIsLost)
{
    const QPointer<TForm2> window = document;
    document->docchanged = true;
    MessageAnswer = [](const QString& text) {
        EXPECT_TRUE(text.startsWith("是否保存对 "));
        return int(QMessageBox::Cancel);
    };
    EXPECT_FALSE(document->close());
    // Yes, but nothing is saved.
    MessageAnswer = [](const QString&) { return int(QMessageBox::Yes); };
    // The document has no file yet, so saving asks for a name, and cancelling that must keep the
    // window too.
    DialogAnswer = [](QDialog&) { return int(QDialog::Rejected); };
    EXPECT_FALSE(document->close());
    // Yes, but the file cannot be written.
    document->SetFile("/nowhere/a.kvl");
    ExpectMessage("是否保存对 ", QMessageBox::Yes);
    ExpectMessage("保存图像失败！");
    EXPECT_FALSE(document->close());
    // A cancelled question for one document keeps them all.
    TForm2* const other = main.NewDocument();
    other->show();
    other->docchanged = true;
    int questions = 0;
    MessageAnswer = [&](const QString&) {
        // No for the first document must not close it or drop its changes before the last question
        // is answered.
        return int(++questions == 1 ? QMessageBox::No : QMessageBox::Cancel);
    };
    EXPECT_FALSE(main.close());
    EXPECT_EQ(questions, 2);
    EXPECT_TRUE(document->isVisible() && document->docchanged && other->isVisible());
    MessageAnswer = [](const QString&) { return int(QMessageBox::No); };
    EXPECT_TRUE(document->close());
    // No event loop runs here, so the deferred deletion of the closed window has to be carried out
    // by hand.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_TRUE(window.isNull());
}

TEST(Measure, NamesSizeLengthAngleAndEnds)
{
    // At 96 dots per inch 96 pixels are 2.54 cm. Lengths are rounded to two places without
    // trailing zeros: 106 pixels give 2.8.
    EXPECT_EQ(MeasureText({10, 10}, {106, 10}, 96),
              "宽:96px(2.54cm) 高:0px(0cm) 长:96px(2.54cm) 角度:0°  |  X1:10px(0.26cm)  Y1:10px(0.26cm)  |  "
              "X2:106px(2.8cm)  Y2:10px(0.26cm)  ");
    // 30 to the left and 40 up make a length of 50. Angles count upwards although y grows
    // downwards, hence 126.9 and not -126.9.
    EXPECT_TRUE(MeasureText({50, 60}, {20, 20}, 100).contains("长:50px(1.27cm) 角度:126.9°"));
    const struct
    {
        TPoint to;
        double angle;
    } cases[] = {
        {{0, -9}, 90}, {{0, 9}, -90}, {{-9, 0}, 180}, {{-9, -9}, 135}, {{-9, 9}, -135}, {{9, 9}, -45},
    };
    for (const auto& c : cases)
        EXPECT_NEAR(LineAngle({}, c.to), c.angle, 0.011) << c.to.x << ", " << c.to.y;
    // (40, 10) is nearest to the horizontal. (30, 25) is nearest to the diagonal, where the
    // shorter side counts for both.
    EXPECT_EQ(Straightened({}, {40, 10}), (TPoint{40, 0}));
    EXPECT_EQ(Straightened({}, {30, 25}), (TPoint{25, 25}));
}

TEST_F(DocumentWindow, UndoAndRedoFollowTheirMenuItems)
{
    QAction *const undo = main.Item("U1"), *const redo = main.Item("R1");
    const auto enabled = [&] {
        main.UpdateMenus();
        return std::pair(undo->isEnabled(), redo->isEnabled());
    };
    EXPECT_EQ(enabled(), std::pair(false, false));
    // Called before the change, to keep the old pixels of the given rectangle; UpdateLayerChange
    // follows the painting. The checks read (9, 9), the last pixel inside it.
    document->AddLayerChangeHistory("画笔", 0, lpColors | lpAlpha | lpMask, QRect(0, 0, 10, 10));
    // Reads the flag and clears it in one go, so that the next check sees only what happens after
    // it.
    EXPECT_TRUE(std::exchange(document->docchanged, false));
    img->Layers[0].Data.FillColor(ColorOf(255, 0, 0));
    document->UpdateLayerChange(0);
    EXPECT_EQ(enabled(), std::pair(true, false));
    main.RunItem("U1");
    EXPECT_TRUE(std::exchange(document->docchanged, false));
    EXPECT_EQ(img->ShowBmp.Color(9, 9), clWhite);
    EXPECT_EQ(enabled(), std::pair(false, true));
    main.RunItem("R1");
    EXPECT_TRUE(document->docchanged);
    EXPECT_EQ(img->ShowBmp.Color(9, 9), ColorOf(255, 0, 0));

    // The view and the palettes follow a document of another size, at the zoom that the user has chosen.
    main.SetImgZoom(2);
    document->AddFileChangeHistory("图像大小");
    img->PicWidth = 30;
    document->docchanged = false;
    main.RunItem("U1");
    // The width of 200 is back and is shown at the chosen zoom: 200 * 2 = 400.
    EXPECT_EQ(img->View.width, 400);
    EXPECT_EQ(img->ShowBmp.Color(9, 9), ColorOf(255, 0, 0));

    // Files keep the selection too.
    document->docchanged = false;
    document->AddSelRgnChangeHistory("选择");
    EXPECT_TRUE(std::exchange(document->docchanged, false));
}

// An open outline is taken back alone. One that becomes a step goes with it, and so does a drag.
TEST_F(DocumentWindow, UndoDropsAnOpenOutlineBeforeAnyStep)
{
    SetSetting("Application", "MaxHistoryCount", 2);
    // The setting outlives the test, so the guard puts it back even when an ASSERT leaves early.
    const auto reset = qScopeGuard([] { SetSetting("Application", "MaxHistoryCount", 20); });
    const TBitmap white = img->Layers[0].Data;
    for (int step = 0; step < 2; ++step) // as many as there can be
        document->AddLayerChangeHistory("填充", 0, lpColors);
    img->Layers[0].Data.FillColor(clBlack);
    const TBitmap filled = img->Layers[0].Data;
    for (const int tool : {tcPolygonLasso, tcSmartSelection, tcPolygon, tcCurveSelection, tcCurve}) {
        FixedTickCount = FixedTickCount.value_or(0) + 1000; // no double click
        main.SetToolCode(tool);
        // One click begins a curve, but with a single point there is nothing to paint, so it is
        // dropped like the others.
        Drag({10, 10}, tool == tcCurve ? TPoint{10, 10} : TPoint{50, 10});
        ASSERT_TRUE(document->Busy()) << tool;
        main.RunItem("U1");
        EXPECT_FALSE(document->Busy()) << tool;
        EXPECT_EQ(Steps(), 2) << tool;
        EXPECT_EQ(img->Layers[0].Data.View(), filled.View()) << tool;
    }
    LeaveACurveOpen();
    main.RunItem("U1");
    // The finished curve pushed the oldest of the two steps out of the full history and was then
    // undone itself, which leaves one.
    EXPECT_EQ(Steps(), 1);
    EXPECT_EQ(img->Layers[0].Data.View(), filled.View());

    main.SetToolCode(tcMove);
    Press(10, 10);
    Move(30, 10);
    ASSERT_EQ(img->Layers[0].lx, 20);
    // Undo in the middle of a drag takes back the drag alone; the release that follows must not
    // move the layer again.
    main.RunItem("U1");
    EXPECT_EQ(img->Layers[0].lx, 0);
    EXPECT_EQ(Steps(), 1);
    Release(30, 10);
    main.RunItem("U1");
    // The step that is left still holds the white layer from before the filling.
    EXPECT_EQ(img->Layers[0].Data.View(), white.View());

    // It can be taken back even as the first thing that was done.
    main.SetToolCode(tcPolygonLasso);
    Drag({10, 10}, {50, 10});
    main.UpdateMenus();
    EXPECT_TRUE(main.Item("U1")->isEnabled());
}

TEST_F(DocumentWindow, UndoBringsBackWhatThePalettesShow)
{
    img->BackType = 1;
    main.Tools().SetBackColor(0x0000FF);
    img->SelAll(0);
    // The selection was made directly in img, so cropping becomes available only with this update.
    main.UpdateMenus();
    main.RunItem("P7"); // crops
    ASSERT_EQ(Steps(), 1);
    // This and the two items below record no step. Undoing the crop restores the document as it
    // was before, so the colour field and the ticks have to follow it.
    main.Tools().SetBackColor(0x00FF00);
    main.RunItem("N414");
    main.RunItem("N415");
    main.RunItem("U1");
    EXPECT_EQ(main.Tools().BackColor(), 0x0000FF);
    EXPECT_EQ(main.Item("N414")->isChecked(), img->HideCKLines);
    EXPECT_EQ(main.Item("N415")->isChecked(), img->LockCKLines);
    EXPECT_FALSE(img->HideCKLines);
}

TEST_F(DocumentWindow, ThePointerShowsThePictureThatItIsOver)
{
    img->Layers[0].Data.FillColor(ColorOf(1, 2, 3));
    document->RefreshAll();
    const auto inactive = std::pair(document, img);
    Open({10, 10});
    std::tie(document, img) = inactive;
    // Column 150 exists only in the inactive picture, since the active one is 10 wide; the three
    // colour values differ, so 3 can only be blue.
    Move(150, 50);
    EXPECT_EQ(main.Navigator().findChild<QLabel*>("Label6")->text(), "蓝色值: 3");
}

TEST_F(DocumentWindow, ASelectionLimitsTheZoom)
{
    img->SelAll(0);
    // From 49 on the whole part becomes 48 and the fraction stays: 60.5 gives 48.5. The value 1e38
    // fits no integer, so it must be limited without being converted to one first.
    for (auto [zoom, limit] : {std::pair(48.9, 48.9), {49.0, 48.0}, {60.5, 48.5}, {1e38, 48.0}}) {
        main.GetMaxZoomV(zoom);
        EXPECT_EQ(zoom, limit);
    }
}
