/*
 * Tests the selection tools: how drags, clicks and keys become a mask in img->SelRgn, and how that
 * joins the selection already there. A test sets tool and options through the option bar, sends
 * pointer events and reads the mask back, often through Value and Row. Choosing a tool leaves the
 * selection alone, so a second shape can be joined to a first one.
 */
#include "shell/option_bar.h"
#include "support/window_test.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QLineEdit>

using testing::ElementsAre;

namespace
{
class SelectTools : public WindowTest
{
protected:
    // Picks the tool, then its mode button. The mode is the index into the tables, so their order
    // has to follow TSelMode; tools other than 2 and 7 use the box buttons.
    void Choose(int tool, kvimage::TSelMode mode = kvimage::smNew)
    {
        main.SetToolCode(tool);
        const char* const box[] = {"opnRb1", "opnRb2", "opnRb3", "opnRb16", "opnRb17"};
        const char* const round[] = {"opnRb4", "opnRb5", "opnRb6", "opnRB14", "opnRb15"};
        const char* const wand[] = {"opnRb7", "opnRb8", "opnRb9", "opnRb12", "opnRb13"};
        Check(tool == 2 ? round[mode] : tool == 7 ? wand[mode] : box[mode]);
    }
    void Check(const char* option, bool on = true)
    {
        main.OptionBar().Control<QAbstractButton>(option)->setChecked(on);
    }

    // How far a picture pixel is selected, 0 to 255. The mask has its own origin at Lx, Ly, and a
    // pixel outside it counts as 0, so the row is read only after the box check.
    int Value(int x, int y) const
    {
        const TSelRgn& sel = img->SelRgn;
        x -= sel.Lx;
        y -= sel.Ly;
        return sel.nSeled && sel.nRgn.Box().Contains(x, y) ? sel.nRgn.Row(y)[x] : 0;
    }
    // The selected pixels of a row, as "first-last".
    std::string Row(int y) const
    {
        std::string runs;
        for (int x = 0; x < img->PicWidth; ++x) {
            if (Value(x, y) < 128)
                continue;
            const int first = x;
            while (x + 1 < img->PicWidth && Value(x + 1, y) >= 128)
                ++x;
            runs += (runs.empty() ? "" : " ") + std::to_string(first) + "-" + std::to_string(x);
        }
        return runs;
    }
};
}

TEST_F(SelectTools, JoinTheNewShapeByModeAndKeys)
{
    using namespace kvimage;
    const Qt::KeyboardModifiers ctrl = Qt::ControlModifier, alt = Qt::AltModifier;
    // The old shape covers columns 30 to 70 and the new one 50 to 90: adding gives 30-90,
    // subtracting 30-49, intersecting 50-70, and smSubtractOld keeps the new without the old,
    // 71-90. Ctrl at the release makes tool 1 add even in smSubtract, while tools 2, 3 and 5 still
    // subtract.
    const struct
    {
        int tool;
        TSelMode mode;
        Qt::KeyboardModifiers atrelease;
        const char* row;
    } cases[] = {
        {1, smNew, {}, "50-90"},           {1, smAdd, {}, "30-90"},         {1, smSubtract, {}, "30-49"},
        {1, smIntersect, {}, "50-70"},     {1, smSubtractOld, {}, "71-90"}, {1, smNew, ctrl, "30-90"},
        {1, smSubtract, ctrl, "30-90"},    {2, smSubtract, ctrl, "30-49"},  {3, smSubtract, ctrl, "30-50"},
        {2, smIntersect, ctrl, "30-90"},   {5, smAdd, alt, "30-49"},        {5, smSubtract, ctrl, "30-49"},
        {5, smSubtractOld, ctrl, "30-89"},
    };
    for (const auto& c : cases) {
        Choose(1);
        Drag({30, 20}, {70, 80});
        ASSERT_EQ(Row(50), "30-70");
        Choose(c.tool, c.mode);
        Press(50, 20);
        // Tool 5 follows the pointer, so it needs the corners between; the release is the last
        // one. Its right edge at 90 is not selected itself, which is why the last case ends at 89.
        if (c.tool == 5) {
            Move(90, 20);
            Move(90, 80);
        }
        Release(c.tool == 5 ? 50 : 90, 80, c.atrelease);
        EXPECT_EQ(Row(50), c.row) << "tool " << c.tool << " mode " << c.mode << " keys " << c.atrelease;
    }
}

TEST_F(SelectTools, AddWithCtrlInsteadOfMovingTheLayer)
{
    using namespace kvimage;
    const Qt::KeyboardModifiers ctrl = Qt::ControlModifier;
    const auto drag = [&](Qt::KeyboardModifiers atpress) {
        Press(100, 30, atpress);
        Move(150, 30);
        Move(150, 70);
        Release(150, 70, ctrl);
    };
    for (const int tool : {1, 2, 3, 5, 28, 7, 30}) {
        Choose(1);
        Drag({30, 20}, {70, 80});
        main.SetToolCode(tool);
        const int steps = Steps();
        if (tool != 7 && tool != 30) { // a click of these draws
            // Ctrl is let go before the release, and a click without a distance must neither
            // change the selection nor add a step.
            Press(120, 50, ctrl);
            Release(120, 50);
            EXPECT_EQ(Row(50), "30-70") << tool;
            EXPECT_EQ(Steps(), steps) << tool;
        }
        drag(ctrl);
        EXPECT_EQ(Value(50, 50), 255) << tool;
        int added = 0;
        // Tool 30 takes the row of the press, so its new pixels are looked for at y = 30.
        for (int x = 100; x < 200; ++x)
            added += Value(x, tool == 30 ? 30 : 50) > 0;
        EXPECT_GT(added, 0) << tool;
        EXPECT_EQ(Steps(), steps + 1) << tool;
        EXPECT_EQ(main.ToolCode(), tool);
        EXPECT_EQ(img->Layers[0].lx, 0) << tool;
    }
    // The curve has another use for Ctrl, and without a selection there is nothing to add to.
    Choose(1);
    Drag({30, 20}, {70, 80});
    main.SetToolCode(tcCurveSelection);
    drag(ctrl);
    EXPECT_EQ(img->Layers[0].lx, 50);
    main.RunItem("N113");
    Choose(1);
    drag(ctrl);
    EXPECT_EQ(img->Layers[0].lx, 100);
}

TEST_F(SelectTools, ForgetASelectionThatWasRemoved)
{
    using namespace kvimage;
    for (const int tool : {1, 3, 5, 7}) {
        Choose(1);
        Drag({30, 20}, {70, 80});
        Drag({10, 10}, {10, 10}); // a click removes it
        EXPECT_FALSE(img->SelRgn.nSeled);
        Choose(tool, smAdd);
        img->Layers[0].Data.FillColor(clWhite);
        // An empty column parts the white area, so tool 7 pressed at 110 does not reach x = 50. A
        // value there could only come from the removed selection.
        for (int y = 0; y < 100; ++y)
            img->Layers[0].Data.Pixels(y)[100] = {};
        Press(110, 20);
        Move(150, 50);
        Release(110, 80);
        EXPECT_EQ(Value(50, 50), 0) << tool;
        EXPECT_TRUE(img->SelRgn.nSeled);
    }
}

TEST_F(SelectTools, ShapeTheBoxByKeysAndSizes)
{
    Choose(1);
    const auto corners = [&](TPoint from, TPoint to, Qt::KeyboardModifiers shift = {}) {
        Drag(from, to, shift);
        return img->SelRgn.nRgnPts;
    };
    // The outline runs one pixel outside the end pixels: 10 - 1 and 20 + 1. The points go
    // clockwise from the top left, so [2] below is the bottom right.
    EXPECT_THAT(corners({10, 10}, {20, 20}),
                ElementsAre(TPoint{9, 9}, TPoint{21, 9}, TPoint{21, 21}, TPoint{9, 21}));
    // Shift makes a square from the longer distance, 20 across, so the far corner is 30 and the
    // outline 31. Alt takes the press as the centre: 50 - 10 and 50 - 5, less one each.
    EXPECT_EQ(corners({10, 10}, {30, 2}, Qt::ShiftModifier)[2], (TPoint{31, 31}));
    EXPECT_EQ(corners({50, 50}, {60, 55}, Qt::AltModifier)[0], (TPoint{39, 44}));

    const auto size = [&](const char* width, const char* height, const char* unit = "") {
        main.OptionBar().Control<QLineEdit>("Edit3")->setText(width);
        main.OptionBar().Control<QLineEdit>("Edit4")->setText(height);
        if (*unit)
            main.OptionBar().Control<QComboBox>("OpnCcb1")->setCurrentText(unit);
    };
    Check("OpnRrb3");
    // A fixed size ignores where the drag ends: 64 columns from 10 end at 73, 32 rows at 41.
    size("64", "32");
    Drag({10, 10}, {11, 90});
    EXPECT_EQ(Row(41), "10-73");
    EXPECT_EQ(Row(42), "");
    size("10", "10", "毫米");
    Drag({10, 10}, {10, 10});
    EXPECT_EQ(Row(20), "10-47");
    size("", "10");
    Drag({10, 10}, {30, 20});
    EXPECT_EQ(Row(15), "10-30");

    Check("OpnRrB2");
    main.OptionBar().Control<QLineEdit>("Edit1")->setText("2");
    main.OptionBar().Control<QLineEdit>("Edit2")->setText("1");
    // At 2 to 1 a width of 40 gives a height of 20, though the pointer stays level.
    EXPECT_EQ(corners({10, 10}, {50, 10})[2], (TPoint{51, 31}));
}

TEST_F(SelectTools, DrawTheLassoBetweenTwoClicks)
{
    Choose(5);
    Check("OpnCk6", false);
    // With the option off the release leaves the outline open; the next press, not its release,
    // closes it.
    Drag({20, 20}, {60, 20});
    EXPECT_TRUE(document->Busy());
    Move(60, 60);
    Press(20, 60);
    EXPECT_FALSE(document->Busy());
    EXPECT_EQ(Row(40), "20-59");
    Release(20, 60);
    EXPECT_EQ(Row(40), "20-59");
}

TEST_F(SelectTools, CloseTheLassoExactlyWhereItBegan)
{
    Choose(5);
    Press(20, 20);
    for (const TPoint point : {TPoint{60, 20}, {60, 60}, {20, 60}, {20, 20}})
        Move(point.x, point.y);
    // Press and release share a point, yet the path between them makes an outline. The drag below
    // has no path and removes the selection instead.
    Release(20, 20);
    EXPECT_EQ(Row(40), "20-59");
    Drag({30, 30}, {30, 30});
    EXPECT_FALSE(img->SelRgn.nSeled);
}

TEST_F(SelectTools, ClosePolygonsOnTheFirstCornerOrByADoubleClick)
{
    Choose(6);
    const auto click = [&](int x, int y, Qt::KeyboardModifiers shift = {}) {
        Press(x, y, shift);
        Release(x, y, shift);
    };
    click(20, 20);
    click(100, 20);
    click(140, 30, Qt::ShiftModifier); // level: 140, 20
    click(140, 60);
    click(20, 60);
    click(1, 1);
    // Takes back the corner at (1, 1), so five remain, and the click on the first one closes the
    // outline without adding a sixth.
    document->FormKeyDown(Qt::Key_Delete, {});
    click(20, 20);
    EXPECT_FALSE(document->Busy());
    EXPECT_EQ(img->SelRgn.nRgnPts.size(), 5u);
    EXPECT_EQ(Row(40), "20-139");

    click(20, 20);
    click(60, 20);
    click(60, 60);
    QTest::mouseDClick(document->View().viewport(), Qt::LeftButton, {}, At(60, 60));
    EXPECT_FALSE(document->Busy());
    // The slanted side runs along x = y, so in row 40 pixel 40 is cut in half and falls short of
    // 128.
    EXPECT_EQ(Row(40), "41-59");

    // A new outline that is given up leaves the old selection.
    Move(61, 61);
    click(20, 20);
    click(90, 20);
    EXPECT_EQ(Row(40), "");
    // Two corners enclose nothing. The old selection, gone from view while the outline was open,
    // comes back.
    main.BeforeCommand();
    EXPECT_EQ(Row(40), "41-59");
}

TEST_F(SelectTools, SelectTheAreaOfOneColour)
{
    TqzLayer& layer = img->Layers[0];
    for (int y = 0; y < 100; ++y)
        for (int x = 0; x < 200; ++x)
            layer.Data.Pixels(y)[x] = PixelOf(x < 50 ? 0xff : x < 100 ? clWhite : 0xff);
    Choose(7);
    Check("opnCk12", false);
    Drag({60, 10}, {60, 10});
    EXPECT_EQ(Row(99), "50-99");
    Press(300, 10, Qt::ControlModifier); // beside the picture
    Release(300, 10);
    EXPECT_EQ(Row(99), "50-99");
    Press(300, 10);
    Release(300, 10);
    EXPECT_EQ(Row(99), "");

    // An adjustment layer has no colours.
    Drag({60, 10}, {60, 10});
    layer.nType = lkInvert;
    const int steps = Steps();
    ExpectMessage("当前图层是“调整图层”");
    Press(60, 10);
    Release(60, 10);
    EXPECT_EQ(Row(99), "50-99");
    EXPECT_EQ(Steps(), steps);
}

TEST_F(SelectTools, AddARowToWhatIsSelectedBesideTheLayer)
{
    Choose(1);
    Drag({10, 10}, {20, 20});
    img->AddLayerFromBitmap(TBitmap(40, 40));
    // Layer 1 now covers columns 100 to 139 and rows 40 to 79. Tool 30 selects the width of that
    // layer, not of the picture.
    img->MoveLayer(1, 100, 40, false);
    main.SetToolCode(30);
    Press(110, 50, Qt::ControlModifier);
    Release(110, 50);
    EXPECT_EQ(Row(15), "10-20");
    EXPECT_EQ(Row(50), "100-139");
}

// The pointer shows a plus sign only where Ctrl adds; elsewhere Ctrl moves the layer.
TEST_F(SelectTools, PointAtWhatCtrlDoes)
{
    using namespace kvimage;
    const auto pointer = [&](Qt::KeyboardModifiers shift) {
        QMouseEvent hover(QEvent::MouseMove, At(40, 40), At(40, 40), Qt::NoButton, Qt::NoButton, shift);
        QCoreApplication::sendEvent(document->View().viewport(), &hover);
        return document->View().viewport()->cursor();
    };
    for (const bool selected : {false, true}) {
        img->SelAll(0);
        // nSeled decides, not the mask, which SelAll has filled in both passes.
        img->SelRgn.nSeled = selected;
        for (const int tool : {1, 6, 7, 28, 29, 30}) {
            main.SetToolCode(tool);
            EXPECT_EQ(pointer(Qt::ControlModifier) != pointer({}), selected) << tool;
        }
    }
}

TEST_F(SelectTools, ABoxSelectsTheSameInEveryDirection)
{
    for (const int tool : {1, 2, 3}) {
        Choose(tool);
        const auto selected = [&](TPoint from, TPoint to) {
            Drag(from, to);
            // A deep copy, so that the next drag cannot change the image kept in forward.
            return img->SelRgn.nRgn.View().copy();
        };
        const QImage forward = selected({20, 20}, {30, 30});
        EXPECT_EQ(selected({30, 30}, {20, 20}), forward) << tool;
        EXPECT_EQ(selected({20, 30}, {30, 20}), forward) << tool;
    }
}
