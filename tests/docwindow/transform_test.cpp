/*
 * Drives the handles around a layer or a selection with simulated drags and checks the frames,
 * pixels and tool codes that result. AddLayer puts a patterned layer at a known place, Start runs
 * the command that shows the handles, and the tests then read the outcome straight from img. A
 * handle must be pressed where the drag before has left it, so the order of the drags matters. The
 * right and bottom of a frame are exclusive: a layer side dragged to x = 89 ends at 90.
 */
#include "raster/resample.h"
#include "shell/option_bar.h"
#include "support/window_test.h"

using testing::ElementsAre;

namespace
{
class Transform : public WindowTest
{
protected:
    // A layer with a pattern that loses by every resampling.
    TqzLayer& AddLayer(TPoint place, int width = 40, int height = 30)
    {
        TBitmap picture(width, height);
        // The factors 37 and 53 make the bytes wrap at 256, so neighbours differ sharply.
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                picture.Pixels(y)[x] = {uint8_t(x * 37), uint8_t(y * 53), uint8_t(x * y)};
        img->AddLayerFromBitmap(picture);
        TqzLayer& layer = img->Layers[img->CurrID];
        layer.lx = place.x;
        layer.ly = place.y;
        document->RefreshAll();
        main.UpdateLayerList();
        return layer;
    }
    void Start() { main.RunItem("N273"); }

    static TRect Frame(const TqzLayer& layer) { return layer.Data.Box().Moved(layer.lx, layer.ly); }
    static bool Same(const TBitmap& a, const TBitmap& b)
    {
        // Compares the memory from the first row on, with the padding of the rows. SameSize comes
        // first, because b is read to the length of a.
        return a.SameSize(b) && std::equal(a.Row(0), a.Row(0) + a.Stride() * a.Height(), b.Row(0));
    }
};
}

TEST_F(Transform, ResizesALayerByItsHandles)
{
    TqzLayer& layer = AddLayer({40, 30});
    // The cases build on one another: a drag starts on the frame that the case before has left. In
    // the last one the width grows from 40 to 60, so the height of 30 becomes 45 and the bottom
    // 85, whatever the pointer's y of 20 says.
    const struct
    {
        TPoint from, to;
        Qt::KeyboardModifiers shift;
        TRect frame;
    } cases[] = {
        {{80, 45}, {80, 45}, {}, {40, 30, 80, 60}},                   // a click changes nothing
        {{80, 45}, {89, 99}, {}, {40, 30, 90, 60}},                   // right
        {{65, 30}, {0, 40}, {}, {40, 40, 90, 61}},                    // top
        {{40, 50}, {120, 50}, {}, {120, 40, 130, 61}},                // left beyond the right side
        {{130, 61}, {159, 69}, {}, {120, 40, 160, 70}},               // a corner
        {{160, 70}, {179, 20}, Qt::ShiftModifier, {120, 40, 180, 85}} // keeps the proportions
    };
    Start();
    for (const auto& c : cases) {
        Drag(c.from, c.to, c.shift);
        EXPECT_EQ(Frame(layer), c.frame) << "dragged to " << c.to.x << ", " << c.to.y;
        EXPECT_TRUE(layer.mark8.SameSize(layer.Data));
    }
}

TEST_F(Transform, StartsFromTheFirstPixelsEachTime)
{
    TqzLayer& layer = AddLayer({40, 30});
    const TBitmap first = layer.Data;
    Start();
    // Ten drags take the width from 40 to 20: the first goes from 80 to 77, which puts the right
    // side at 78. Resampling the last result each time would not equal the single reduction below.
    for (int x = 80; x > 60; x -= 2) // the drag of a side adds a pixel
        Drag({x, 45}, {x - 3, 45});
    EXPECT_EQ(layer.Width(), 20);
    TBitmap once;
    qzZoomBmpBest(first, once, 20, 30);
    EXPECT_TRUE(Same(layer.Data, once));

    // Also after it has moved.
    Drag({50, 45}, {60, 45});
    EXPECT_EQ(layer.lx, 50);
    // The right side goes from 70 to 90. The width is 40 again, so the first pixels must come back
    // byte for byte.
    Drag({70, 45}, {89, 45});
    EXPECT_TRUE(Same(layer.Data, first));
}

TEST_F(Transform, ResizesLinkedLayersAlike)
{
    TqzLayer& other = AddLayer({90, 40}, 31, 20);
    TqzLayer& current = AddLayer({40, 30}, 40, 30);
    TqzLayer& adjustment = AddLayer({0, 0}, 8, 8);
    adjustment.nType = lkInvert;
    img->CurrID = 2;
    main.UpdateLayerList();
    other.nLayerGroup = current.nLayerGroup = adjustment.nLayerGroup = 3;
    Start();
    // Halves the current layer from its corner (40, 30). The offset of the other layer is halved
    // too: 40 + 50 / 2 = 65 and 30 + 10 / 2 = 35.
    Drag({80, 60}, {59, 44});
    EXPECT_EQ(adjustment.lx, 0);
    EXPECT_EQ(Frame(current), (TRect{40, 30, 60, 45}));
    EXPECT_EQ(Frame(other), (TRect{65, 35, 81, 45})); // 15.5 wide: to the even side
    Drag({60, 45}, {79, 59});
    EXPECT_EQ(Frame(current), (TRect{40, 30, 80, 60}));
    // It is 31 wide again and not 32, twice the rounded 16, so the linked layer is also sized from
    // its first measure.
    EXPECT_EQ(Frame(other), (TRect{90, 40, 121, 60}));
}

TEST_F(Transform, TurnsALayerAboutItsCentre)
{
    TqzLayer& layer = AddLayer({80, 30}, 40, 20);
    const TBitmap first = layer.Data;
    Start();
    // A press 9 pixels outside the bottom right corner turns the layer, one degree for a pixel
    // down. The frame is read anew for each turn, because its box changes with the angle.
    const auto turn = [&](int degrees) {
        const TRect frame = Frame(layer);
        Drag({frame.right + 9, frame.bottom + 9}, {frame.right + 9, frame.bottom + 9 + degrees});
    };
    turn(45);
    EXPECT_EQ(layer.lx + layer.Width() / 2, 100);
    turn(45);
    EXPECT_EQ(Frame(layer), (TRect{90, 20, 110, 60}));
    // Clockwise by 90 degrees, the top left pixel comes to the top right of a layer that is now 20
    // wide.
    EXPECT_EQ(layer.Data.Pixel(19, 0), first.Pixel(0, 0));
    turn(-90);
    EXPECT_TRUE(Same(layer.Data, first));
    EXPECT_EQ(Frame(layer), (TRect{80, 30, 120, 50}));
}

TEST_F(Transform, ChangesTheShapeOfTheSelection)
{
    main.SetToolCode(3);
    Drag({20, 20}, {59, 59});
    main.RunItem("N144Click");
    // The ellipse reached from 20 to 59, so its right side is at 60. Here the handle goes exactly
    // to the pointer, without an added pixel.
    Drag({60, 40}, {80, 40}); // the right side
    EXPECT_EQ(img->SelRgn.nType, skEllipse);
    EXPECT_THAT(img->SelRgn.nRgnPts, ElementsAre(TPoint{20, 20}, TPoint{80, 60}));

    // The corners of a rectangle one by one, or its sides.
    main.SetToolCode(1);
    Drag({20, 20}, {60, 60});
    DialogAnswer = [](QDialog&) { return int(QDialog::Accepted); };
    main.RunItem("N144Click");
    Drag({61, 61}, {90, 80});
    EXPECT_THAT(img->SelRgn.nRgnPts,
                ElementsAre(TPoint{19, 19}, TPoint{61, 19}, TPoint{90, 80}, TPoint{19, 61}));
    const auto click = [&](TPoint point, Qt::KeyboardModifiers shift) {
        Press(point.x, point.y, shift);
        Release(point.x, point.y, shift);
    };
    click({40, 19}, Qt::ControlModifier);
    EXPECT_EQ(img->SelRgn.nRgnPts.size(), 5u);
    EXPECT_EQ(img->SelRgn.nRgnPts[0], (TPoint{40, 19})); // beside the first point, which is as near as any
    // Five points become four and then three; the third click must change nothing.
    for (int i = 0; i < 3; ++i)
        click(img->SelRgn.nRgnPts[0], Qt::AltModifier);
    EXPECT_EQ(img->SelRgn.nRgnPts.size(), 3u); // no fewer
}

TEST_F(Transform, StretchesTheSelectedPixelsFromTheirFirstCopy)
{
    img->Layers[0].Data.FillColor(clWhite);
    // The blue byte holds the number of the row, which tells later where a row has landed.
    for (int y = 20; y < 30; ++y)
        std::fill_n(img->Layers[0].Data.Pixels(y) + 20, 10, TPixel{uint8_t(y), 0, 200});
    const TBitmap first = img->Layers[0].Data;
    main.SetToolCode(1);
    Drag({20, 20}, {29, 29});
    Start();
    // The square of 10 by 10 becomes 40 by 20. Dragging it back must also restore what it had
    // covered.
    Drag({29, 29}, {59, 39});
    EXPECT_EQ(img->Layers[0].Data.Pixel(50, 35).r, 200);
    Drag({59, 39}, {29, 29});
    EXPECT_TRUE(Same(img->Layers[0].Data, first));
    EXPECT_EQ(img->Layers[0].mark8.Row(35)[50], 255);

    // Beyond the edge of the layer nothing is cut off.
    Drag({29, 29}, {29, 179});
    // Blue 29 marks the last selected row. It lies at y = 99 although the pointer went to 179,
    // where a plain stretch would show a row from the middle here.
    EXPECT_EQ(img->Layers[0].Data.Pixel(25, 99).b, 29);

    // One column alone can be stretched.
    document->clearmvsh();
    main.SetToolCode(1);
    Drag({20, 20}, {20, 29});
    Start();
    Drag({20, 25}, {24, 25});
    EXPECT_EQ(img->SelRgn.nRgn.Row(25)[22], 255);
}

TEST_F(Transform, CanBeUndone)
{
    TqzLayer& other = AddLayer({10, 60});
    TqzLayer& current = AddLayer({60, 30});
    const TBitmap first = current.Data;
    const TPoint corner{60, 30}, turner{109, 69};
    const auto check = [&](const char* what, int steps) {
        // Makes sure that the drag did something, or the undo would prove nothing.
        EXPECT_NE(Frame(current), (TRect{60, 30, 100, 60})) << what;
        for (int i = 0; i < steps; ++i)
            document->UnDoHistory();
        EXPECT_EQ(Frame(current), (TRect{60, 30, 100, 60})) << what;
        EXPECT_EQ(Frame(other), (TRect{10, 60, 50, 90})) << what;
        EXPECT_TRUE(Same(current.Data, first)) << what;
        document->clearmvsh();
        main.SetToolCode(4);
    };
    Start();
    Drag(corner, {40, 20});
    check("size", 1);
    Start();
    Drag(turner, {109, 90});
    check("angle", 1);
    main.SetToolCode(4);
    Drag({80, 40}, {90, 50});
    check("place", 1);
    other.nLayerGroup = current.nLayerGroup = 3;
    Drag({80, 40}, {90, 50});
    Drag({90, 50}, {95, 50}); // one step with the first drag
    check("places of both", 1);
    Start();
    Drag(corner, {40, 20});
    check("sizes of both", 1);
}

TEST_F(Transform, EndsWithAClickOrACommand)
{
    TqzLayer& layer = AddLayer({40, 30});
    Start();
    Move(80, 45);
    // On a handle the double click keeps tool 101; away from the layer it ends the transformation
    // and tool 4 is back.
    QTest::mouseDClick(document->View().viewport(), Qt::LeftButton, {}, At(80, 45)); // on a handle
    Release(80, 45);
    EXPECT_EQ(main.ToolCode(), 101);
    Move(5, 5);
    QTest::mouseDClick(document->View().viewport(), Qt::LeftButton, {}, At(5, 5));
    EXPECT_EQ(main.ToolCode(), 4);
    Drag({80, 45}, {90, 45}); // no handle any more
    EXPECT_EQ(Frame(layer), (TRect{50, 30, 90, 60}));
}
