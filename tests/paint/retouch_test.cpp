/*
 * Drives the retouching and selection tools through a document window with simulated mouse and key
 * input, then reads back the layer's planes, the selection and the history. The fixture shifts the
 * first layer from the origin, so a mix-up of picture and layer coordinates shows up as a wrong
 * pixel. It also holds the tick count still and lets clicks advance it, which decides whether two
 * clicks count as quick. Tests prepare pixels, selection and options directly, choose the tool and
 * then press or drag; loops undo each result so that the next pass starts from the same state.
 */
#include "codecs/rex.h"
#include "model/selection.h"
#include "platform/clock.h"
#include "raster/blur.h"
#include "raster/masks.h"
#include "shell/mask_thumbnail.h"
#include "shell/option_bar.h"
#include "shell/toolbox.h"
#include "support/golden.h"
#include "support/window_test.h"
#include "ui/controls.h"

#include <QLineEdit>
#include <QTemporaryDir>

#include <cmath>

using namespace kvimage;

namespace
{
// The layer lies at (10, 5).
class Retouch : public WindowTest
{
protected:
    // The tick count needs a value before Click can add to it. The composite is rebuilt because
    // the layer is moved by plain assignment.
    Retouch()
    {
        FixedTickCount = 1000;
        Layer().lx = 10;
        Layer().ly = 5;
        img->UpdateShowBmp();
    }
    // The tick count outlives this object, so it is released for whichever test runs next.
    ~Retouch() override { FixedTickCount.reset(); }

    TqzLayer& Layer() const { return img->Layers[0]; }
    // Takes picture coordinates: (100, 50) reads pixel (90, 45) of the layer.
    TColor Color(int x, int y) const { return Layer().Data.Color(x - 10, y - 5); }
    // Cuts a mask of one pixel out of the selection. The result is the strength from 0 to 255, and
    // 0 beside the selection.
    int Selected(int x, int y) const { return MaskIn(img->SelRgn, {x, y, x + 1, y + 1}).Row(0)[0]; }
    void Cover(TColor color)
    {
        Layer().Data.FillColor(color);
        // The pixels were written directly, so the composite is stale until this call.
        img->UpdateShowBmp();
    }
    // Sets a selection of one even strength in picture coordinates. It bypasses the history, so
    // Steps() counts what the tools did and not this setup.
    void Select(TRect box, uint8_t value)
    {
        TSelRgn& sel = img->SelRgn;
        sel.nType = skMask;
        sel.nRgn = EmptyMask(box);
        sel.nRgn.Fill(value);
        sel.nSeled = true;
        sel.Lx = box.left;
        sel.Ly = box.top;
    }
    // The clock moves before the press. The default gap of 500 keeps successive clicks from being
    // taken as a quick pair; tests of quick clicks pass a smaller one.
    void Click(int x, int y, Qt::KeyboardModifiers shift = {}, int after = 500) const
    {
        *FixedTickCount += after;
        Press(x, y, shift);
        Release(x, y, shift);
    }
    // The file name is fixed, so a second call in the same test replaces the earlier picture.
    QString Saved(const TBitmap& picture) const
    {
        const QString path = folder.filePath("picture.bmp");
        EXPECT_TRUE(picture.View().save(path));
        return path;
    }
    // A new bitmap is white, which as a tip means full coverage, so stamps have hard edges and the
    // expected values stay exact.
    void UseSquareTip()
    {
        main.OptionBar().Brush.File = Saved(TBitmap(10, 10));
        main.OptionBar().Control<TSpinEdit>("opnEdit12")->SetValue(10);
        main.OptionBar().Control<TSpinEdit>("opnEdit13")->SetValue(10);
    }
    // The order is colours, alpha, mask; tests pick planes out by these indices.
    std::vector<QString> Planes() const
    {
        return {Fingerprint(Layer().Data), Fingerprint(Layer().mark8), Fingerprint(Layer().Mark)};
    }

    QTemporaryDir folder;
};
}

// Runs each tool with the mask closed and then open, and compares the three planes before and
// after the drag. Patch and red eye have no mask flag: with the mask open they must still change
// the layer.
TEST_F(Retouch, EachToolChangesItsPlanesInOneStep)
{
    const struct
    {
        int tool;
        bool alpha, mask;
    } tools[] = {{tcClone, true, true},  {tcLighten, false, true}, {tcDarken, false, true},
                 {tcShrink, true, true}, {tcExpand, true, true},   {tcRedEye, false, false},
                 {tcPatch, true, false}};
    UseSquareTip();
    // Neighbouring pixels must differ in colour and alpha, or copying and warping would leave the
    // fingerprints as they were.
    for (int y = 0; y < 100; ++y)
        for (int x = 0; x < 200; ++x) {
            Layer().Data.Pixels(y)[x] = {uint8_t(x), uint8_t(y), uint8_t(x * y)};
            Layer().mark8.Row(y)[x] = uint8_t(x * 7 + y);
        }
    for (const bool open : {false, true}) {
        if (open) {
            // The mask gets the uneven picture too, for the same reason as the layer.
            Layer().Mark = Layer().Data;
            Layer().UseMark = true;
            main.MaskThumbnail().ShowFor(document);
        }
        img->UpdateShowBmp();
        for (const auto& tool : tools) {
            SCOPED_TRACE(testing::Message() << tool.tool << " " << open);
            Select({30, 20, 50, 40}, 255);
            // Patch works on a selection; the others run with it switched off so that it does not
            // limit them.
            img->SelRgn.nSeled = tool.tool == tcPatch;
            main.SetToolCode(tool.tool);
            const auto before = Planes();
            Drag({60, 40}, {150, 70});
            const bool onmask = open && tool.mask;
            EXPECT_EQ(Steps(), 1);
            EXPECT_EQ(Planes()[0] != before[0], !onmask);
            EXPECT_EQ(Planes()[1] != before[1], !onmask && tool.alpha);
            EXPECT_EQ(Planes()[2] != before[2], onmask);
            // A stroke refreshes the composite as it goes. Building it anew must give the same
            // picture, or the stroke left a stale part behind.
            const QString shown = Fingerprint(img->ShowBmp);
            img->UpdateShowBmp();
            EXPECT_EQ(Fingerprint(img->ShowBmp), shown);
            // Also brings the step count back to 0, on which the check for one step in the next
            // pass depends.
            document->UnDoHistory();
            EXPECT_EQ(Planes(), before);
        }
    }
}

// A stroke copies from the source point itself at its beginning, not at a distance kept from the
// stroke before.
TEST_F(Retouch, EveryCloneStrokeBeginsAtTheSource)
{
    UseSquareTip();
    // Pixel (20, 20) of the layer is (30, 25) in the picture, where the source is set below.
    Layer().Data.Pixels(20)[20] = PixelOf(0x123456);
    main.SetToolCode(tcClone);
    Click(100, 50);
    Click(30, 25, Qt::AltModifier);
    Click(150, 50, Qt::ShiftModifier); // from the click before the source was set
    Click(60, 80);
    // The line drawn with Shift begins at (100, 50), so the marked source pixel lands there and
    // not at (150, 50).
    EXPECT_EQ(Color(100, 50), 0x123456u);
    EXPECT_EQ(Color(60, 80), 0x123456u);
    EXPECT_EQ(Steps(), 3);
}

// Overlapping stamps of one stroke must not add up. Lightening takes 100 to 120 however many
// stamps cross the pixel.
TEST_F(Retouch, LightSaturatesWithinAStrokeAndHeedsTheSelection)
{
    UseSquareTip();
    Cover(0x646464);
    main.SetToolCode(tcLighten);
    Drag({40, 40}, {90, 40});
    EXPECT_EQ(Color(60, 40), 0x787878u);
    Select({50, 60, 70, 80}, 128);
    main.SetToolCode(tcDarken);
    Drag({40, 70}, {90, 70});
    // A strength of 128 halves the step of 20, so 100 becomes 90. The right edge of the box is
    // exclusive, hence (70, 70) keeps its 100.
    EXPECT_EQ(Color(60, 70), 0x5A5A5Au);
    EXPECT_EQ(Color(70, 70), 0x646464u);
}

// Builds the expected mask in one piece and compares it with the tool's result on a tall ellipse,
// pixel by pixel.
TEST_F(Retouch, RedEyeInStripsEqualsOneWholeMask)
{
    Layer().Data = TkvBitmapEx(200, 300);
    Layer().mark8 = TkvBitmapEx(200, 300, 8);
    Cover(ColorOf(253, 0, 0));
    main.SetToolCode(tcRedEye);
    Drag({40, 30}, {80, 180});
    // The mask is drawn at four times the size. The drag covers 40 by 150 pixels, and a margin of
    // 15 on each side makes 70 by 180, beginning at (25, 15).
    TBitmap mask(4 * 70, 4 * 180, 8);
    TCanvas canvas(mask);
    canvas.Brush.Color = clBlack;
    canvas.Ellipse({60, 60, 220, 660});
    BoxReduce8x4(mask);
    GaussBlur8Wide(mask, 3);
    // The ellipse is black in the mask, so red sinks to the mask's value and, where the mask is
    // lighter than 253, stays 253.
    for (int y = 0; y < 180; ++y)
        for (int x = 0; x < 70; ++x)
            ASSERT_EQ(RedOf(Color(25 + x, 15 + y)), std::min<int>(253, mask.Row(y)[x])) << x << " " << y;
}

// How far red drops depends on how strongly it exceeds the other channels. At 220 it falls all the
// way to 90, the mean of 100 and 80; at 200 it goes halfway, to 145; the two skin tones stay.
TEST_F(Retouch, RedEyeSparesTheSkin)
{
    main.SetToolCode(tcRedEye);
    for (const auto& [color, red] : {std::pair(ColorOf(230, 170, 150), 230),
                                     {ColorOf(180, 100, 90), 180},
                                     {ColorOf(200, 100, 80), 145},
                                     {ColorOf(220, 100, 80), 90}}) {
        Cover(color);
        Drag({40, 20}, {120, 80});
        EXPECT_EQ(RedOf(Color(80, 50)), red);
    }
}

TEST_F(Retouch, WhiteBalanceShiftsTheClickedColourToItsGrey)
{
    Cover(ColorOf(200, 180, 160));
    main.SetToolCode(tcWhiteBalance);
    // The layer ends at x = 210, so this click misses it and must not leave a step.
    Click(230, 50);
    EXPECT_EQ(Steps(), 0);
    Click(50, 50);
    // The click was elsewhere, so this shows that the whole layer shifts. 180 is the mean of 200,
    // 180 and 160.
    EXPECT_EQ(Color(150, 90), ColorOf(180, 180, 180));
}

// The selected area takes the pixels found where the drag ends, mixed in by the strength of the
// selection.
TEST_F(Retouch, PatchBlendsThroughTheSelectionAndNeedsOne)
{
    Cover(0xC8C8C8);
    Layer().Data.Pixels(25)[30] = {10, 10, 10};
    main.SetToolCode(tcPatch);
    ExpectMessage(
        "请首先使用任意一种选取工具选中要修补的区域，再使用该修补工具点击并拖动鼠标对选中的区域进行修补。"
        "\n\n提示：很多情况下，对选区进行适当羽化后再修补会起到更好的效果。");
    Click(40, 30);
    Select({30, 20, 50, 40}, 128);
    Drag({40, 30}, {120, 60});
    // The dark pixel of 10 meets 200 at strength 128: 10 + 190 * 128 / 255 gives 105, which is
    // 0x69.
    EXPECT_EQ(Color(40, 30), 0x696969u);
}

// The right half of the layer is clear, on hidden white.
TEST_F(Retouch, CopiesOntoAClearGroundKeepTheirColour)
{
    for (int y = 0; y < 100; ++y)
        for (int x = 0; x < 200; ++x)
            Layer().mark8.Row(y)[x] = x < 90 ? 255 : 0;
    TCanvas canvas(Layer().Data);
    canvas.Brush.Color = 0x2040C0;
    canvas.FillRect({0, 0, 90, 100});
    img->UpdateShowBmp();
    UseSquareTip();
    main.OptionBar().Control<TSpinEdit>("OpnEdit9")->SetValue(40);
    main.SetToolCode(tcClone);
    Click(40, 40, Qt::AltModifier);
    Click(140, 40);
    EXPECT_EQ(Color(140, 40), 0x2040C0u);
    // The opacity of 40 percent goes into alpha alone: 255 * 0.4 = 102, while the colour arrives
    // undiluted.
    EXPECT_EQ(Layer().mark8.Row(35)[130], 102);

    Select({150, 60, 170, 80}, 51);
    main.SetToolCode(tcPatch);
    Drag({160, 70}, {40, 70});
    EXPECT_EQ(Color(160, 70), 0x2040C0u);
    // An opaque source through a selection of 51 leaves alpha 51 on clear ground.
    EXPECT_EQ(Layer().mark8.Row(65)[150], 51);
    Select({30, 60, 50, 80}, 128); // clear pixels thin the paint but bring no colour
    Drag({40, 70}, {130, 20});
    EXPECT_EQ(Color(40, 70), 0x2040C0u);
    // The source is clear here, so alpha drops by the strength of the selection, 255 - 128 = 127,
    // and the hidden white stays out.
    EXPECT_EQ(Layer().mark8.Row(65)[30], 127);
}

// Dragging leftwards flips the shape, and the row tool with Alt then takes a line out of the
// result.
TEST_F(Retouch, AShapeMirrorsWithTheDragAndARowIsTakenFromIt)
{
    main.SetToolCode(tcShapeSelection);
    main.OptionBar().ShapeFile = folder.filePath("none.bmp");
    ExpectMessage("形状的图像无法读取。");
    Click(20, 20);
    TBitmap corner(20, 20);
    corner.FillColor(clBlack);
    // White counts as selected and black as not, so the shape is just its top left quarter.
    TCanvas(corner).FillRect({0, 0, 10, 10});
    main.OptionBar().ShapeFile = Saved(corner);
    Drag({100, 20}, {20, 80});
    // The box spans 20 to 100 across and 20 to 80 down. Flipped, the quarter lies at the top
    // right, from (60, 20) to (100, 50).
    EXPECT_EQ(Selected(90, 30), 255);
    EXPECT_EQ(Selected(30, 30) + Selected(90, 70), 0);
    main.SetToolCode(tcRowSelection);
    Click(50, 30, Qt::AltModifier);
    EXPECT_EQ(Selected(90, 30), 0);
    EXPECT_EQ(Selected(90, 31), 255);
    document->UnDoHistory();
    EXPECT_EQ(Selected(90, 30), 255);
}

// Crosses four tools with five ways of joining at two zoom levels. Three probe points tell the
// ways apart: one in the old selection alone, one in both, one in the new alone.
TEST_F(Retouch, ShapesOutlinesRowsAndCurvesJoinInEveryModeAtAnyZoom)
{
    // Mouse positions are in zoomed coordinates, so this must run after ZoomTo; the draw functions
    // call it when they are invoked.
    const auto view = [&](int x, int y) { return TPoint{img->GetZoomX(x), img->GetZoomY(y)}; };
    const auto corners = [&] {
        for (const TPoint at : {view(80, 20), view(160, 20), view(160, 80), view(80, 80)})
            Click(at.x, at.y);
        document->qzImgDblClick();
    };
    main.OptionBar().ShapeFile = Saved(TBitmap(8, 8));
    const struct
    {
        int tool;
        std::array<const char*, 5> modes;
        std::function<void()> draw; // covers (90, 50) and (140, 50), but not (30, 70)
    } tools[] = {
        {tcShapeSelection,
         {"opnRB18", "opnRB19", "opnRB20", "opnRB21", "opnRB22"},
         [&] { Drag(view(80, 20), view(160, 80)); }},
        {tcSmartSelection, {"opnRb23", "opnRb24", "opnRb25", "opnRb26", "opnRb27"}, corners},
        {tcRowSelection,
         {"opnRb23", "opnRb24", "opnRb25", "opnRb26", "opnRb27"},
         [&] { Click(view(90, 50).x, view(90, 50).y); }},
        {tcCurveSelection, {"opnRb1", "opnRb2", "opnRb3", "opnRb16", "opnRb17"}, corners},
    };
    const auto probes = [&] { return std::array{Selected(30, 70), Selected(90, 50), Selected(140, 50)}; };
    // Ordered like the modes: new, add, subtract, intersect, and new without old. Subtracting, for
    // example, leaves just the first probe.
    const std::array<int, 3> old{255, 255, 0},
        expected[] = {{0, 255, 255}, {255, 255, 255}, {255, 0, 0}, {0, 255, 0}, {0, 0, 255}};
    Select({20, 30, 110, 75}, 255);
    for (const int percent : {50, 200})
        for (const auto& [tool, modes, draw] : tools)
            for (int mode = smNew; mode <= smSubtractOld; ++mode) {
                SCOPED_TRACE(testing::Message() << percent << " %, tool " << tool << ", mode " << mode);
                document->ZoomTo(percent);
                main.SetToolCode(tool);
                main.OptionBar().Control<QAbstractButton>(modes[mode])->setChecked(true);
                draw();
                EXPECT_EQ(probes(), expected[mode]);
                ASSERT_EQ(Steps(), 1);
                document->UnDoHistory();
                // Fatal, because every later pass relies on the old selection being back.
                ASSERT_EQ(probes(), old);
            }
}

TEST_F(Retouch, AShapeTakesItsLuminanceAndTheSizePanelsBox)
{
    TBitmap green(20, 10);
    green.FillColor(ColorOf(0, 255, 0));
    TOptionBar& options = main.OptionBar();
    QFile rex(options.ShapeFile = folder.filePath("shape.rex"));
    // The file stays open while the tool reads it, so the data must be flushed first.
    ASSERT_TRUE(rex.open(QIODevice::WriteOnly) && rex.write(WriteRex(green, green)) && rex.flush());
    main.SetToolCode(tcShapeSelection);
    Drag({100, 50}, {140, 52}, Qt::ShiftModifier | Qt::AltModifier);
    // Green weighs about 0.587 in luminance, and 255 times that is close to 149.
    EXPECT_NEAR(Selected(100, 50), 149, 2);
    // Alt makes the press the centre and Shift keeps the picture's 2 to 1 sides: 40 to each side,
    // 20 up and down.
    EXPECT_EQ(SelectedBox(img->SelRgn.nRgn), (TRect{60, 30, 140, 70}));

    options.Control<QAbstractButton>("OpnRrB2")->setChecked(true);
    options.Control<QLineEdit>("Edit1")->setText("3");
    options.Control<QLineEdit>("Edit2")->setText("1");
    Drag({100, 50}, {40, 90});
    // At 3 to 1 the width of 60 decides, so the height becomes 20 although the drag went 40 down.
    EXPECT_EQ(SelectedBox(img->SelRgn.nRgn), (TRect{40, 50, 100, 70}));

    options.Control<QAbstractButton>("OpnRrb3")->setChecked(true);
    for (const char* side : {"Edit3", "Edit4"})
        options.Control<QLineEdit>(side)->setText("9000000");
    ExpectMessage("内存不足");
    Click(20, 20);
    // The failed attempt must keep the previous selection and add no step to the two drags.
    EXPECT_TRUE(img->SelRgn.nSeled);
    EXPECT_EQ(SelectedBox(img->SelRgn.nRgn), (TRect{40, 50, 100, 70}));
    EXPECT_EQ(Steps(), 2);
}

TEST_F(Retouch, AnOpenCurveShowsItsPenAndYieldsToKeys)
{
    main.SetToolCode(tcCurve);
    main.OptionBar().Control<TSpinEdit>("opnEdit4")->SetValue(15);
    main.Tools().SetForeColor(ColorOf(255, 0, 0));
    Click(30, 50);
    Click(150, 50);
    // The pen is 15 wide, so the unfinished line along y = 50 already covers y = 55 in the view.
    EXPECT_EQ(document->View().viewport()->grab().toImage().pixelColor(At(90, 55)), Qt::red);
    document->FormKeyDown(Qt::Key_Backspace, {});
    EXPECT_FALSE(document->Busy());

    Layer().UseMark = true;
    Layer().Mark = TBitmap(200, 100);
    main.MaskThumbnail().ShowFor(document);
    Click(30, 50);
    Click(150, 50);
    // A tool key finishes the curve before switching, and on the open mask rather than the layer.
    document->FormKeyDown(Qt::Key_V, {});
    EXPECT_EQ(main.ToolCode(), tcMove);
    // Pixel (80, 50) of the mask is (90, 55) in the picture, the point read from the layer next.
    EXPECT_EQ(Layer().Mark.Color(80, 50), ColorOf(255, 0, 0));
    EXPECT_EQ(Color(90, 55), clWhite);
    document->UnDoHistory();
    EXPECT_EQ(Layer().Mark.Color(80, 50), clWhite);
}

TEST_F(Retouch, TheSmartLassoFollowsADiscAndClosesByItself)
{
    Open({300, 260});
    TCanvas canvas(Layer().Data);
    canvas.Brush.Color = clBlack;
    canvas.Ellipse({50, 30, 250, 230});
    main.SetToolCode(tcSmartSelection);
    Click(250, 130);
    // The pointer circles 3 pixels inside the edge of radius 100. The points must snap to the
    // edge, and coming back near the start closes the outline without another click.
    for (int degrees = 1; degrees <= 360; ++degrees)
        Move(150 + int(97 * std::cos(degrees * M_PI / 180)), 130 + int(97 * std::sin(degrees * M_PI / 180)));
    ASSERT_FALSE(document->Busy());
    EXPECT_GT(img->SelRgn.nRgnPts.size(), 30u);
    for (const TPoint point : img->SelRgn.nRgnPts)
        EXPECT_NEAR(std::hypot(point.x - 150, point.y - 130), 100, 2);
}

TEST_F(Retouch, NodesAreEditedUntilAQuickClickEndsTheCurve)
{
    main.SetToolCode(tcCurveSelection);
    for (const TPoint node : {TPoint{30, 20}, {100, 20}, {170, 20}, {170, 80}, {30, 80}})
        Click(node.x, node.y);
    // Alt removes the node at (170, 20), Ctrl inserts one at (120, 25), and the drag moves the
    // last node.
    Click(170, 20, Qt::AltModifier);
    Click(120, 25, Qt::ControlModifier);
    *FixedTickCount += 500;
    Drag({30, 80}, {40, 90});
    Click(30, 20, {}, 500);
    Click(30, 20, {}, 250);
    // Points are relative to the layer, so (30, 20) is stored as (20, 15), and the first point is
    // repeated at the end.
    EXPECT_EQ(img->SelRgn.nRgnPts,
              (std::vector<TPoint>{{20, 15}, {90, 15}, {110, 20}, {160, 75}, {30, 85}, {20, 15}}));
    EXPECT_EQ(Selected(90, 50), 255);
    EXPECT_EQ(Steps(), 1);
}

TEST_F(Retouch, CurvePensDrawWhenTheyEnd)
{
    main.SetToolCode(tcCurve);
    Click(30, 20);
    // After 150 ticks the click ends the curve with a single node, which draws nothing. After 250,
    // below, it still adds a second node.
    Click(90, 20, {}, 150);
    EXPECT_FALSE(document->Busy());
    EXPECT_EQ(Steps(), 0);
    Click(30, 20);
    Click(90, 20, {}, 250);
    document->FinishTool();
    main.SetToolCode(20);
    EXPECT_NE(Color(60, 20), clWhite);
    // This tool takes a drag and then two clicks: the count is still 1, from the earlier curve,
    // until the second click draws.
    Drag({30, 60}, {90, 60});
    Click(70, 60);
    EXPECT_EQ(Steps(), 1);
    Click(50, 60);
    EXPECT_NE(Color(60, 60), clWhite);
    EXPECT_EQ(Steps(), 2);
}

// The soft rim of the fill may mix colours but must not lower alpha.
TEST_F(Retouch, ASmoothFillInASelectionLeavesAnOpaqueLayerOpaque)
{
    TCanvas(Layer().Data).Ellipse({20, 20, 90, 80});
    Select({0, 0, 200, 100}, 255);
    main.SetToolCode(tcFill);
    const auto before = Planes();
    Click(60, 50);
    EXPECT_NE(Planes()[0], before[0]);
    EXPECT_EQ(Planes()[1], before[1]);
}
