/*
 * Runs the painting tools in a document window and checks pixels, history and composite after
 * whole mouse gestures. The fixture sets two distinct colours and a layer that is opaque on the
 * left and partly clear on the right, so changes to alpha can be seen. Tests choose a tool, press,
 * move and release, and then compare fingerprints of the colours, alpha and mask, often undoing to
 * return to the start. The target depends on what the mask thumbnail shows: after UseMask strokes
 * go to the mask, otherwise to the layer.
 */
#include "docwindow/history.h"
#include "docwindow/tool_codes.h"
#include "layerstyle/layer_style.h"
#include "model/blend.h"
#include "model/places.h"
#include "model/selection.h"
#include "paint/brush_list.h"
#include "shell/commands.h"
#include "shell/mask_thumbnail.h"
#include "shell/option_bar.h"
#include "shell/toolbox.h"
#include "support/golden.h"
#include "support/test_data.h"
#include "support/window_test.h"
#include "ui/controls.h"

using namespace kvimage;

namespace
{
class PaintTools : public WindowTest
{
protected:
    // Painting opaque pixels on opaque ground leaves alpha as it was. The right half at 120 is
    // there so that strokes crossing x = 100 change it.
    PaintTools()
    {
        main.Tools().SetForeColor(0x2040C0);
        main.Tools().SetBackColor(0x80FF10);
        TqzLayer& layer = img->Layers[0];
        for (int y = 0; y < 100; ++y)
            for (int x = 0; x < 200; ++x)
                layer.mark8.Row(y)[x] = x < 100 ? 255 : 120;
        img->UpdateShowBmp();
    }

    // Giving the layer a mask is not enough; showing it in the thumbnail is what directs painting
    // to it.
    void UseMask()
    {
        TqzLayer& layer = img->Layers[0];
        layer.Mark = TkvBitmapEx(200, 100);
        layer.UseMark = true;
        main.MaskThumbnail().ShowFor(document);
    }
    // The mask is left as created, which counts as fully selected.
    void Select(TRect box)
    {
        TSelRgn& sel = img->SelRgn;
        sel.nType = skMask;
        sel.nRgn = TkvBitmapEx(box.Width(), box.Height(), 8);
        sel.nSeled = true;
        sel.Lx = box.left;
        sel.Ly = box.top;
    }
    // Ordered colours, alpha, mask, as the tests index them.
    std::vector<QString> Planes() const
    {
        const TqzLayer& layer = img->Layers[0];
        return {Fingerprint(layer.Data), Fingerprint(layer.mark8), Fingerprint(layer.Mark)};
    }
};
}

// Each tool makes the same drag on layer and mask, with and without a selection. It must touch the
// right planes, leave one step with the right name, and survive undo and redo exactly.
TEST_F(PaintTools, ChangeTheirTargetInOneStepThatUndoTakesBack)
{
    const struct
    {
        int tool;
        const char *onlayer, *onmask;
        bool selection = true; // weights it
    } tools[] = {
        {21, "画笔", "画笔"},
        {15, "橡皮", "橡皮"},
        {8, "铅笔", "铅笔", false},
        {9, "直线", "直线", false},
        {10, "椭圆", "椭圆", false},
        {12, "矩形", "矩形", false},
        {11, "圆角矩形", "圆角矩形", false},
        {40, "箭头", "直线", false},
        {62, "直线", "直线", false},
        {16, "填充", "填充"},
        {17, "渐变", "渐变"},
        {22, "渐变", "渐变"},
        {23, "渐变", "渐变"},
        {24, "渐变", "渐变"},
        {27, "渐变", "渐变"},
    };
    const TRect box{60, 10, 140, 70};
    for (const bool mask : {false, true}) {
        if (mask)
            UseMask();
        for (const bool selection : {false, true}) {
            if (selection)
                Select(box);
            for (const auto& tool : tools) {
                SCOPED_TRACE(testing::Message()
                             << tool.tool << (mask ? " mask" : "") << (selection ? " selection" : ""));
                const std::vector<QString> before = Planes();
                // A copy of the layer from before the stroke, needed to compare single pixels;
                // fingerprints cannot tell where a change lies.
                const TqzLayer old = img->Layers[0];
                const int steps = Steps();
                main.SetToolCode(tool.tool);
                Press(30, 20);
                Move(80, 40);
                Move(150, 75);
                // Filling is complete at the press, while the other tools stay busy until the
                // release.
                EXPECT_EQ(document->Busy(), tool.tool != 16);
                Release(150, 75);
                EXPECT_FALSE(document->Busy());
                ASSERT_EQ(Steps(), steps + 1);
                // Erasing a mask within a selection is recorded under the brush's name.
                const bool brushname = tool.tool == 15 && mask && selection;
                EXPECT_EQ(document->History().HistoryList.back().name, QString(brushname ? "画笔"
                                                                               : mask    ? tool.onmask
                                                                                         : tool.onlayer));
                const std::vector<QString> after = Planes();
                EXPECT_EQ(after[2] != before[2], mask);
                EXPECT_EQ(after[1] != before[1], !mask);
                // The eraser takes alpha from a layer and leaves its colours alone.
                EXPECT_EQ(after[0] != before[0], !mask && tool.tool != 15);
                const TBitmap& now = mask ? img->Layers[0].Mark : img->Layers[0].Data;
                const TBitmap& was = mask ? old.Mark : old.Data;
                int outside = 0;
                for (int y = 0; y < 100; ++y)
                    for (int x = 0; x < 200; ++x)
                        outside += !box.Contains(x, y) && now.Pixel(x, y) != was.Pixel(x, y);
                // Tools that the selection weights must not change a pixel outside the box; the
                // shape tools are exempt.
                EXPECT_TRUE(outside == 0 || !selection || !tool.selection);
                document->UnDoHistory();
                EXPECT_EQ(Planes(), before);
                document->ReDoHistory();
                EXPECT_EQ(Planes(), after);
                // Takes the redone stroke back, so the next tool starts from the same pixels.
                document->UnDoHistory();
            }
        }
        img->SelRgn.nSeled = false;
    }
}

// A press and release at one spot must still mark the pixel, and a move event without distance in
// between must not add a second step or lose the dot.
TEST_F(PaintTools, DrawADotByAClickOfThePencil)
{
    for (const bool mask : {false, true}) {
        if (mask)
            UseMask();
        main.SetToolCode(tcPencil);
        for (const bool trembles : {false, true}) {
            Press(30, 20);
            if (trembles)
                Move(30, 20);
            Release(30, 20);
            EXPECT_NE((mask ? img->Layers[0].Mark : img->Layers[0].Data).Color(30, 20), clWhite) << mask;
            EXPECT_EQ(Steps(), 1);
            document->UnDoHistory();
        }
    }
}

TEST_F(PaintTools, PaintStraightFromTheLastPressWithShift)
{
    // The start of a line drawn with Shift is the place of the last press, whichever tool made it:
    // here (20, 50), not the release at (22, 52).
    main.SetToolCode(18); // of any tool
    Drag({20, 50}, {22, 52});
    // Set again after the other tool's drag, so the expected paint does not depend on what that
    // tool did.
    main.Tools().SetForeColor(0x2040C0);
    main.SetToolCode(21);
    const int steps = Steps();
    Press(80, 50, Qt::ShiftModifier);
    // The line is complete at the press, and the release must not add another step.
    EXPECT_EQ(Steps(), steps + 1);
    Release(80, 50, Qt::ShiftModifier);
    EXPECT_EQ(Steps(), steps + 1);
    const TPixel paint = PixelOf(0x2040C0);
    for (const int x : {20, 50, 79})
        EXPECT_EQ(img->Layers[0].Data.Pixel(x, 50), paint) << x;
    EXPECT_NE(img->Layers[0].Data.Pixel(90, 50), paint);
}

// Whatever the last brush did.
TEST_F(PaintTools, EraseAMaskInPlainBlackAlongThePointer)
{
    UseMask();
    main.Tools().SetForeColor(clWhite);
    auto* const brushes = main.findChild<TBrushList*>();
    brushes->TakeCategory("图案");
    brushes->Choose(brushes->row(brushes->findItems("落叶", Qt::MatchExactly).value(0)));
    main.SetToolCode(tcBrush);
    Drag({20, 20}, {60, 20});
    // The brush stroke matters for the state it leaves behind, not for its pixels.
    document->UnDoHistory();
    brushes->TakeCategory("没有"); // a plain dot
    main.SetToolCode(tcEraser);
    Drag({20, 50}, {60, 50});
    const TBitmap& mask = img->Layers[0].Mark;
    for (int x = 0; x < 200; ++x)
        for (int y = 0; y < 100; ++y) {
            const bool erased = y == 50 && x >= 20 && x <= 60;
            // Exactly one row, ends included, may be dark; below 64 leaves room for a tip that is
            // not fully black.
            EXPECT_TRUE(erased ? mask.Pixel(x, y).g < 64 : mask.Color(x, y) == clWhite) << x << ',' << y;
        }
}

// The shadow follows the visible shape, so a stroke on the mask must update it, and undoing the
// stroke must restore it.
TEST_F(PaintTools, MoveTheShadowOfALayerWithItsMask)
{
    UseMask();
    TqzLayer& layer = img->Layers[0];
    ASSERT_TRUE(SetLayerProjection1(*img, 0, 0, 80, 3, 3, 0, 4, clBlack, {}));
    const auto shadow = [&] { return Fingerprint(layer.nProjectionBmp); };
    const QString whole = shadow();
    main.Tools().SetForeColor(clBlack);
    for (const int tool : {tcPencil, tcBrush}) {
        main.SetToolCode(tool);
        Drag({20, 50}, {60, 50});
        const QString painted = shadow();
        EXPECT_NE(painted, whole);
        // Works the shadow out anew; an equal result shows that the stroke had already brought it
        // up to date.
        RefLayerStyle(*img, 0);
        EXPECT_EQ(shadow(), painted);
        document->UnDoHistory();
        EXPECT_EQ(shadow(), whole);
    }
    ExpectMessage("处理图像失败！");
    // Returning false makes the command fail after it has changed mask and shadow. The failure
    // must roll both back, for which the history entry is added before the fill.
    RunCommand(main, {}, [&](TForm2&) {
        document->AddLayerMaskChangeHistory("", 0);
        layer.Mark.Fill(0);
        RefLayerStyle(*img, 0);
        return false;
    });
    EXPECT_EQ(shadow(), whole);
}

// Bounds the size of the history file, in bytes at 4 per pixel. The stroke of 20 pixels must stay
// within 40 by 16, or 2560 bytes, against 80000 for the whole layer.
TEST_F(PaintTools, KeepOnlyTheRectangleOfAStroke)
{
    main.SetToolCode(21);
    Drag({40, 50}, {60, 50});
    const qint64 size = QFileInfo(document->History().HistoryList.back().file.Path()).size();
    EXPECT_GE(size, 28 * 8 * 4);
    EXPECT_LE(size, 40 * 16 * 4);

    // Of a long slanting one not even that.
    img->CreatePicLayers(true, clWhite, 24, 1000, 1000);
    const auto before = Planes();
    // The click is undone but still serves as the start of the long line.
    Press(5, 5);
    Release(5, 5);
    document->UnDoHistory();
    Press(990, 990, Qt::ShiftModifier);
    Release(990, 990);
    EXPECT_NE(Planes(), before);
    // Less than one byte per pixel, so even the rectangle around the slanting stroke, nearly the
    // whole layer at 4 bytes each, is not stored in full.
    EXPECT_LT(QFileInfo(document->History().HistoryList.back().file.Path()).size(), 1000 * 1000);
    document->UnDoHistory();
    EXPECT_EQ(Planes(), before);

    Drag({-60, 50}, {-40, 50}); // misses the layer
    document->UnDoHistory();
    // A stroke beside the layer still makes a step of its own. Otherwise the undo would have taken
    // back the first stroke and left 0.
    EXPECT_EQ(Steps(), 1);
}

TEST_F(PaintTools, WorkUnderThePointerOnAMovedLayer)
{
    TqzLayer& layer = img->Layers[0];
    layer.lx = 30;
    layer.ly = 10;
    main.OptionBar().Control<TSpinEdit>("OpnEdit9")->SetValue(50);
    main.SetToolCode(tcEraser);
    Press(60, 50);
    Release(60, 50);
    // The layer lies at (30, 10), so the click at (60, 50) hits its pixel (30, 40). Half opacity
    // takes 255 to 128.
    EXPECT_NEAR(layer.mark8.Row(40)[30], 128, 1);
    main.SetToolCode(tcBrush);
    Press(60, 70);
    Release(60, 70);
    EXPECT_NE(layer.Data.Color(30, 60), clWhite);
}

// The grey column runs the full height, so the fill cannot go round it. It differs from white by
// 40, within the tolerance of 60, and so must be crossed.
TEST_F(PaintTools, FillAcrossWhatTheTypedToleranceCovers)
{
    TBitmap& colors = img->Layers[0].Data;
    for (int y = 0; y < 100; ++y)
        colors.Pixels(y)[50] = {215, 215, 215};
    main.OptionBar().Control<TSpinEdit>("opnEdit16")->SetValue(60);
    main.SetToolCode(tcFill);
    Press(10, 70);
    Release(10, 70);
    EXPECT_EQ(colors.Color(90, 20), 0x2040C0);
}

// The sanitizer notices numbers that do not fit.
TEST_F(PaintTools, LeaveALayerThatLiesFarAway)
{
    const auto before = Planes();
    for (const int place : {-MaxPlace, MaxPlace}) {
        img->Layers[0].lx = img->Layers[0].ly = place;
        for (const int tool : {8, 9, 10, 12, 13, 15, 17, 21, 62}) {
            main.SetToolCode(tool);
            Drag({20, 50}, {60, 70});
            EXPECT_EQ(Planes(), before) << tool;
        }
    }
}

// Also where a part of the picture would round or scatter in its own way.
TEST_F(PaintTools, LeaveTheCompositeAsAWholeRefreshMakesIt)
{
    img->Layers[0].Transparency = 0.3;
    img->Layers[0].lx = -20;
    img->Layers[0].ly = 15;
    main.SetToolCode(21);
    for (const uint8_t mode : {bmNormal, bmDissolve}) {
        img->Layers[0].Data.FillColor(clBlack);
        img->Layers[0].AC = mode;
        document->RefreshAll();
        Drag({50, 5}, {120, 60}); // begins beside the layer
        // Taken before the full refresh, which would hide any difference.
        const QString shown = Fingerprint(img->ShowBmp);
        img->UpdateShowBmp();
        EXPECT_EQ(shown, Fingerprint(img->ShowBmp)) << int(mode);
    }
}

// Changing the tool in the middle of a drag abandons it: the rest of the gesture must not finish
// the old stroke or begin one with the new tool.
TEST_F(PaintTools, ChangeNothingAtAReleaseAfterAnotherToolWasChosen)
{
    const auto before = Planes();
    const QString shown = Fingerprint(img->ShowBmp);
    for (const int tool : {8, 10, 13, 15, 17, 21, 27, 62}) {
        main.SetToolCode(tool);
        Press(20, 20);
        Move(60, 40);
        // The replacement has to be a different tool, hence the exception for 21.
        main.SetToolCode(tool == 21 ? 15 : 21);
        Move(70, 50);
        Release(70, 50);
        EXPECT_EQ(Steps(), 0) << tool;
        EXPECT_EQ(Planes(), before) << tool;
        EXPECT_EQ(Fingerprint(img->ShowBmp), shown) << tool;
    }
}

// With Shift a line snaps to one of three directions and a box becomes a square whose side is the
// horizontal distance.
TEST_F(PaintTools, HoldShapesToLinesAndSquaresWithShift)
{
    const struct
    {
        int tool;
        TPoint to;
        TRect painted;
    } cases[] = {
        {9, {90, 30}, {50, 20, 90, 21}}, // 14 degrees: level
        {9, {85, 40}, {50, 20, 70, 40}}, // 30: slanting
        {9, {80, 50}, {50, 20, 51, 50}}, // 45: upright
        {12, {80, 5}, {50, 20, 80, 50}}, // to the right is down
        {17, {35, 60}, {35, 5, 50, 20}}, // to the left is up
    };
    main.OptionBar().Control<QCheckBox>("opnCK9")->setChecked(false);
    for (const auto& c : cases) {
        // On a fully clear layer the painted alpha alone gives the bounding box.
        img->Layers[0].mark8.Fill(0);
        main.SetToolCode(c.tool);
        Drag({50, 20}, c.to, Qt::ShiftModifier);
        EXPECT_EQ(SelectedBox(img->Layers[0].mark8), c.painted) << &c - cases;
    }
}

// The first drag sets two corners and each further drag one more. The hundredth closes the polygon
// without a double click, and not before.
TEST_F(PaintTools, CompleteAPolygonOnAMaskAtItsHundredthCorner)
{
    UseMask();
    const auto before = Planes();
    main.SetToolCode(13);
    Drag({5, 50}, {10, 10});
    for (int corner = 3; corner <= 100; ++corner) {
        ASSERT_EQ(Steps(), 0) << corner;
        // The corners alternate between y = 10 and y = 80, so the polygon encloses some area.
        Drag({10 + corner, 10}, {10 + corner, 10 + corner % 2 * 70});
    }
    EXPECT_EQ(Steps(), 1);
    EXPECT_NE(Planes()[2], before[2]);
    document->UnDoHistory();
    EXPECT_EQ(Planes(), before);
}

// Choosing another tool discards the open polygon, so the brush dot is the sole step and the
// polygon's edge at (40, 20) stays unpainted. A double click, by contrast, completes it.
TEST_F(PaintTools, DropAnOpenPolygonWhenAnotherToolBegins)
{
    main.SetToolCode(13);
    Drag({20, 20}, {60, 20});
    Press(60, 60);
    Release(60, 60);
    EXPECT_TRUE(document->Busy());
    main.SetToolCode(21);
    Move(90, 90);
    Press(90, 90);
    Release(90, 90);
    EXPECT_EQ(Steps(), 1);
    EXPECT_EQ(document->History().HistoryList[0].name, "画笔");
    EXPECT_EQ(img->Layers[0].Data.Pixel(40, 20), TPixel({255, 255, 255}));

    main.SetToolCode(13);
    Drag({20, 20}, {60, 20});
    Press(60, 60);
    Release(60, 60);
    QTest::mouseDClick(document->View().viewport(), Qt::LeftButton, {}, At(60, 60));
    EXPECT_FALSE(document->Busy());
    EXPECT_EQ(Steps(), 2);
    EXPECT_NE(img->Layers[0].Data.Pixel(40, 20), TPixel({255, 255, 255}));
}

TEST_F(PaintTools, StayIdleWithoutAReadableTip)
{
    QString shown;
    // Records the message and answers it at once, so the test does not wait on a dialog.
    MessageAnswer = [&](const QString& text) {
        shown = text;
        return 0;
    };
    main.SetToolCode(21);
    // One file does not exist and the other exists but holds no brush; neither may start a stroke.
    for (const QString& file : {QString("/nowhere.pen"), TestData("select.tsv")}) {
        main.OptionBar().Brush.File = file;
        Press(50, 50);
        EXPECT_FALSE(document->Busy());
        Release(60, 60);
    }
    EXPECT_FALSE(shown.isEmpty());
    EXPECT_EQ(Steps(), 0);
}

// It has no pixels to paint on.
TEST_F(PaintTools, PaintOnlyTheMaskOfAnAdjustmentLayer)
{
    main.RunItem("N482");
    for (const int tool : {8, 9, 10, 11, 12, 13, 15, 16, 17, 21, 22, 23, 24, 27, 40, 62}) {
        main.SetToolCode(tool);
        ExpectMessage("调整图层");
        Drag({2, 2}, {6, 6});
        // The one step comes from adding the layer; a refused drag adds none.
        EXPECT_EQ(Steps(), 1) << tool;
    }
    // Once the layer's mask is the target, the last tool of the loop may draw and adds its step.
    img->SetMarkBmp(1, TBitmap(2, 2));
    main.MaskThumbnail().ShowFor(document);
    Drag({2, 2}, {6, 6});
    EXPECT_EQ(Steps(), 2);
}
