/*
 * Tests the selection commands: selecting, inverting, taking a selection from a layer, growing,
 * rounding, feathering, and saving to a file. Most tests set up SelRgn, run a menu item and read
 * the mask nRgn, where 0 is unselected and 255 fully selected. The mask has its own place, Lx and
 * Ly, so its coordinates can differ from those of the canvas. Selections made from points need
 * CreateRgnBmp to draw the mask before they are marked as selected.
 */
#include "commands/selection_edge.h"
#include "docwindow/document_window.h"
#include "model/selection.h"
#include "shell/main_window.h"
#include "support/facts.h"
#include "support/window_test.h"
#include "ui/message.h"

#include <QAction>
#include <QFileDialog>
#include <QTemporaryDir>
#include <gmock/gmock.h>

using namespace kvimage;

namespace
{
class SelectionCommands : public WindowTest
{
protected:
    SelectionCommands() : WindowTest({20, 10}) {}

    std::vector<int> Column(int x) const
    {
        std::vector<int> values;
        for (int y = 0; y < img->SelRgn.nRgn.Height(); ++y)
            values.push_back(img->SelRgn.nRgn.Row(y)[x]);
        return values;
    }
};
}

TEST_F(SelectionCommands, DropInvertAndBringBack)
{
    main.RunItem("A3Click");
    EXPECT_TRUE(img->SelRgn.nSeled);
    EXPECT_EQ(img->SelRgn.nRgnPts.size(), 4u);
    // An odd value in the mask shows that N337 restores the mask itself rather than drawing it
    // anew from the four points.
    img->SelRgn.nRgn.Row(0)[0] = 55;
    main.RunItem("N113Click");
    EXPECT_FALSE(img->SelRgn.nSeled);
    EXPECT_FALSE(main.Item("N113Click")->isEnabled());
    main.RunItem("N337");
    EXPECT_TRUE(img->SelRgn.nSeled);
    EXPECT_EQ(img->SelRgn.nType, skPolygon);
    EXPECT_EQ(img->SelRgn.nRgn.Row(0)[0], 55);
    main.RunItem("N112Click");
    // Inverting gives 255 - 55 = 200 here and 0 where the mask was full.
    EXPECT_EQ(img->SelRgn.nRgn.Row(0)[0], 200);
    EXPECT_EQ(img->SelRgn.nRgn.Row(0)[1], 0);
}

TEST_F(SelectionCommands, TakeThePlanesOfTheLayer)
{
    TqzLayer& layer = img->Layers[0];
    layer.lx = 3;
    // Blue comes first in a pixel, so the second colour is red.
    const TPixel colors[] = {{255, 255, 255}, {0, 0, 255}, {0, 255, 0}, {255, 0, 0}, {0, 0, 0}};
    for (int y = 0; y < 5; ++y)
        layer.Data.Pixels(y)[2] = colors[y];
    main.RunItem("N283");
    // Brightness becomes the selection: red 0.299 * 255 = 76, green 0.587 * 255 = 149 with the
    // fraction dropped, blue 29. The mask keeps the layer's own columns and is placed by Lx, so
    // column 2 stays column 2.
    EXPECT_THAT(Column(2), testing::ElementsAre(255, 76, 149, 29, 0, 255, 255, 255, 255, 255));
    EXPECT_EQ(img->SelRgn.Lx, 3);

    layer.mark8.Row(4)[2] = 0;
    layer.mark8.Row(5)[2] = 100;
    layer.mark8.Row(6)[2] = 0;
    main.RunItem("N283");
    // Clear pixels are left out, as row 6 shows, but the alpha of 100 in row 5 does not weaken the
    // white there.
    EXPECT_THAT(Column(2), testing::ElementsAre(255, 76, 149, 29, 0, 255, 0, 255, 255, 255));
    layer.mark8.Row(6)[2] = 255;
    main.RunItem("Alpha6");
    // Alpha6 takes the alpha as it is.
    EXPECT_THAT(Column(2), testing::ElementsAre(255, 255, 255, 255, 0, 100, 255, 255, 255, 255));
    main.RunItem("N199");
    // N199 selects fully wherever the alpha is not zero, so 100 becomes 255.
    EXPECT_THAT(Column(2), testing::ElementsAre(255, 255, 255, 255, 0, 255, 255, 255, 255, 255));
    layer.mark8.Fill(100);
    // At 100 of 255 no pixel reaches half, so the user is told that nothing is selected by more
    // than 50%.
    ExpectMessage("提示：任何像素都不大于50%选择");
    main.RunItem("Alpha6");
}

TEST_F(SelectionCommands, TakeTheCanvasForAnAdjustmentLayer)
{
    img->AddLayerFromBitmap(TBitmap(8, 8));
    TqzLayer& layer = img->Layers[1];
    layer.nType = lkInvert;
    layer.UseMark = true;
    layer.Mark = TBitmap(12, 10);
    for (const char* item : {"N267", "N283"}) {
        main.UpdateMenus();
        main.RunItem(item);
        // The frame is the 20 by 10 canvas, neither the 8 by 8 layer nor its 12 by 10 mask.
        EXPECT_EQ(SelectedBox(img->SelRgn.nRgn), (TRect{0, 0, 20, 10})) << item;
        // Emptied so that the next item cannot pass with the result of this one.
        img->SelRgn = {};
    }
}

TEST_F(SelectionCommands, ClearWhatIsSelected)
{
    main.RunItem("A3Click");
    img->SelRgn.nRgn.Row(0)[0] = 128;
    main.RunItem("D2");
    // Clearing removes alpha in proportion: 255 - 128 = 127.
    EXPECT_EQ(img->Layers[0].mark8.Row(0)[0], 127);
    EXPECT_EQ(img->Layers[0].mark8.Row(0)[1], 0);
    EXPECT_TRUE(document->docchanged);
}

TEST_F(SelectionCommands, GrowShapesByTheirCornersAndOthersByTheirEdge)
{
    img->FreePicLayers();
    img->CreatePicLayers(true, clWhite, 24, 200, 200);
    img->UpdateShowBmp();
    const auto select = [&](std::vector<TPoint> points) {
        img->SelRgn.nType = skPolygon;
        img->SelRgn.nRgnPts = std::move(points);
        img->CreateRgnBmp(0, 0, 0, 0, false);
        img->SelRgn.nSeled = true;
        document->SelectionChanged();
        main.UpdateMenus();
    };
    const auto width = [&] { // of the middle row
        int selected = 0;
        // A pixel counts from half selected on, which places a soft edge at its middle.
        for (int x = 0; x < 200; ++x)
            selected += img->SelRgn.nRgn.Row(100)[x] >= 128;
        return selected;
    };
    DialogAnswer = [](QDialog& dialog) {
        dialog.findChild<TSpinEdit*>("SpinEdit1")->SetValue(10);
        return int(QDialog::Accepted);
    };
    // Both describe the same square, 80 pixels wide inside. The second has an extra point on its
    // bottom side, so it is not taken for a rectangle and goes the way of the mask.
    const std::vector<TPoint> rectangle{{59, 59}, {140, 59}, {140, 140}, {59, 140}},
        outline{{59, 59}, {140, 59}, {140, 140}, {100, 140}, {59, 140}};
    select(rectangle);
    main.RunItem("N233");
    // Moving the corners is exact: 80 + 2 * 10.
    EXPECT_EQ(width(), 100);
    EXPECT_EQ(img->SelRgn.nType, skPolygon);
    select(outline);
    main.RunItem("N233");
    // Growing along the edge is approximate, and the result is a mask, since the points no longer
    // fit it.
    EXPECT_NEAR(width(), 98, 4);
    EXPECT_EQ(img->SelRgn.nType, skMask);
    select(outline);
    main.RunItem("N234");
    EXPECT_NEAR(width(), 62, 4);
    EXPECT_EQ(img->SelRgn.nRgn.Row(100)[100], 255);

    // Round corners take the corner away and nothing else.
    for (const auto& shape : {rectangle, outline}) {
        select(shape);
        DialogAnswer = [](QDialog& dialog) {
            for (const char* name : {"SpinEdit1", "SpinEdit2"})
                dialog.findChild<TSpinEdit*>(name)->SetValue(40);
            return int(QDialog::Accepted);
        };
        main.RunItem("N301");
        EXPECT_NEAR(width(), 80, 2);
        // The pixel at (60, 60) is the first inside the corner, so it has to go, while the middle
        // row keeps its 80 pixels.
        EXPECT_EQ(img->SelRgn.nRgn.Row(60)[60], 0);
    }

    select(rectangle);
    DialogAnswer = [](QDialog& dialog) {
        dialog.findChild<QLineEdit*>("Edit1")->setText("300");
        // The radius is limited to 200, and an empty field counts as 0.6.
        EXPECT_EQ(static_cast<TForm55&>(dialog).Radius(), 200);
        dialog.findChild<QLineEdit*>("Edit1")->setText("");
        EXPECT_EQ(static_cast<TForm55&>(dialog).Radius(), 0.6);
        dialog.findChild<QLineEdit*>("Edit1")->setText("5");
        return int(QDialog::Accepted);
    };
    main.RunItem("N263Click");
    // The first pixel inside the old edge is left about half selected.
    const int edge = img->SelRgn.nRgn.Row(100)[60];
    EXPECT_GT(edge, 100);
    EXPECT_LT(edge, 160);
}

TEST_F(SelectionCommands, LeaveNothingOfARectangleShrunkByMoreThanHalf)
{
    Open({200, 200});
    img->SelRgn.nType = skPolygon;
    img->SelRgn.nRgnPts = {{59, 59}, {140, 59}, {140, 140}, {59, 140}};
    img->CreateRgnBmp(0, 0, 0, 0, false);
    img->SelRgn.nSeled = true;
    int amount = 39;
    DialogAnswer = [&](QDialog& dialog) {
        dialog.findChild<TSpinEdit*>("SpinEdit1")->SetValue(amount);
        return int(QDialog::Accepted);
    };
    main.RunItem("N234");
    // 60 + 39 = 99 and 140 - 39 = 101, so two pixels are left each way.
    EXPECT_EQ(SelectedBox(img->SelRgn.nRgn), (TRect{99, 99, 101, 101}));
    document->UnDoHistory();
    // More than the half width of 40, so the sides would cross. The undo before it restores the
    // full square to start from.
    amount = 60;
    ExpectMessage("没有选中任何像素。");
    main.RunItem("N234");
    EXPECT_FALSE(img->SelRgn.nSeled);
    document->UnDoHistory();
    EXPECT_EQ(SelectedBox(img->SelRgn.nRgn), (TRect{60, 60, 140, 140}));
}

TEST_F(SelectionCommands, KeepASelectionInAFile)
{
    const QTemporaryDir folder;
    DialogAnswer = [&](QDialog& dialog) {
        auto& files = dynamic_cast<QFileDialog&>(dialog);
        files.setDirectory(folder.path());
        files.selectFile("one.sel");
        return int(QDialog::Accepted);
    };
    main.RunItem("A3Click");
    main.RunItem("N154");
    main.RunItem("N113Click");
    // Wipes what is kept in memory, so the selection can come back from the file alone.
    img->SelRgn = {};
    main.RunItem("N155");
    EXPECT_TRUE(img->SelRgn.nSeled);
    EXPECT_EQ(img->SelRgn.nRgnPts.size(), 4u);
    document->UnDoHistory();
    EXPECT_FALSE(img->SelRgn.nSeled);
}

TEST_F(WindowTest, FeatheringReachesAsFarAsTyped)
{
    SelectSquare(*img, 0, 0, 100);
    DialogAnswer = [](QDialog& dialog) {
        dialog.findChild<QLineEdit*>("Edit1")->setText("20");
        return int(QDialog::Accepted);
    };
    main.RunItem("N263Click");
    const TSelRgn& sel = img->SelRgn;
    ASSERT_GT(MaskFrame(sel).right, 125);
    // The mask has grown beyond the square, so its own corner is subtracted to read canvas place
    // (125, 50), 25 pixels outside the old edge.
    EXPECT_GT(sel.nRgn.Row(50 - sel.Ly)[125 - sel.Lx], 0);
}

TEST_F(WindowTest, FeatheringKeepsTheInsideFullySelected)
{
    img->SelAll(0);
    ASSERT_TRUE(FeatherMask(*img, 5));
    main.RunItem("D2");
    // An inside at 254 instead of 255 would leave an alpha of 1 here.
    EXPECT_EQ(img->Layers[0].mark8.Row(50)[100], 0);
}
