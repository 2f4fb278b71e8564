/*
 * Tests moving layers and selections with tool code 4, by pointer and by arrow keys. The fixture
 * lays three small layers in a row above the background, makes the first of them current and
 * chooses the tool. The tests send events to the window and read the positions back from img, so a
 * layer that moves by mistake shows too.
 */
#include "shell/mask_thumbnail.h"
#include "shell/option_bar.h"
#include "support/window_test.h"

#include <QAbstractButton>

using testing::ElementsAre;

namespace
{
class MoveTool : public WindowTest
{
protected:
    MoveTool()
    {
        for (const TPoint place : {TPoint{20, 20}, {80, 20}, {140, 20}}) {
            img->AddLayerFromBitmap(TBitmap(40, 40));
            img->Layers[img->LayerCount - 1].lx = place.x;
            img->Layers[img->LayerCount - 1].ly = place.y;
        }
        img->CurrID = 1;
        document->RefreshAll();
        main.UpdateLayerList();
        main.SetToolCode(4);
    }

    // Left edges by layer index, background first; the fixture starts at 0, 20, 80, 140.
    std::vector<int> Lefts() const
    {
        std::vector<int> lefts;
        for (int i = 0; i < img->LayerCount; ++i)
            lefts.push_back(img->Layers[i].lx);
        return lefts;
    }
};
}

TEST_F(MoveTool, MovesLinkedLayersByOneWay)
{
    img->Layers[1].nLayerGroup = img->Layers[3].nLayerGroup = 5;
    img->Layers[3].ly = 31;
    img->Layers[3].nState = 1; // only the current layer must be free
    img->CKLines = {{1, 30}};
    Press(0, 0);
    for (const int x : {7, 12, 15, 9}) // the left edge sticks to the guide
        Move(x, 2);
    // The pointer ends 9 to the right, so the left edge is at 29 and the guide pulls it to 30. The
    // linked layer takes the same 10, from 140 to 150, not the bare 9.
    Release(9, 2);
    EXPECT_THAT(Lefts(), ElementsAre(0, 30, 80, 150));
    EXPECT_EQ(img->Layers[3].ly, 33);
    EXPECT_EQ(img->Layers[3].nLayerGroup, 5);
    EXPECT_TRUE(document->docchanged);

    main.OptionBar().Control<QAbstractButton>("MoveChkLink")->setChecked(false);
    Drag({0, 0}, {50, 0});
    EXPECT_THAT(Lefts(), ElementsAre(0, 80, 80, 150));
}

TEST_F(MoveTool, LeavesLockedLayers)
{
    std::string said;
    MessageAnswer = [&](const QString& text) {
        said = text.toStdString();
        return 0;
    };
    img->Layers[1].nState = 1;
    Drag({0, 0}, {9, 0});
    EXPECT_THAT(Lefts(), ElementsAre(0, 20, 80, 140));
    EXPECT_THAT(said, testing::StartsWith("图层位置已经被锁定"));

    // The message takes the release; the borrowed tool is given back all the same.
    main.SetToolCode(1);
    Press(30, 30, Qt::ControlModifier);
    // This move reports no button down, a sign that the release went elsewhere. The tool code must
    // be 1 again before the late Release below.
    QMouseEvent hover(QEvent::MouseMove, At(40, 40), At(40, 40), Qt::NoButton, Qt::NoButton,
                      Qt::ControlModifier);
    QCoreApplication::sendEvent(document->View().viewport(), &hover);
    EXPECT_EQ(document->ToolCode(), 1);
    Release(40, 40);
}

TEST_F(MoveTool, ShowsWhatItHasSnappedToDuringTheDrag)
{
    kvimage::TGuideOptions& options = kvimage::GuideOptions();
    options.AlignLayer = options.ShowAICL = 1;
    options.AIColor = 0x0000FF;
    const auto line = [&] { return document->View().viewport()->grab().toImage().pixelColor(At(80, 40)); };
    Press(30, 30);
    // A shift of 17 puts the right edge at 77. It snaps to 80, the left edge of layer 2, so lx
    // becomes 40 instead of 37.
    Move(47, 30);
    EXPECT_EQ(img->Layers[1].lx, 40);
    EXPECT_EQ(line(), Qt::red);
    Release(47, 30);
    EXPECT_EQ(line(), Qt::white);
}

TEST_F(MoveTool, NudgesByArrowKeys)
{
    img->Layers[1].Data.FillColor(clBlack);
    img->Layers[1].nLayerGroup = img->Layers[2].nLayerGroup = 5;
    document->FormKeyDown(Qt::Key_Left, {});
    document->FormKeyDown(Qt::Key_Left, {});
    EXPECT_THAT(Lefts(), ElementsAre(0, 18, 78, 140));
    // Column 18 lay outside the layer before, so black there proves that the view was composed
    // again.
    EXPECT_EQ(img->View.bitmap.Color(18, 30), clBlack);
}

TEST_F(MoveTool, TakesTheLayerUnderThePointer)
{
    img->Layers[3].mark8.Fill(0);
    main.OptionBar().Control<QAbstractButton>("opnCK1")->setChecked(true);
    Drag({100, 30}, {105, 30});
    EXPECT_EQ(img->CurrID, 2);
    img->SetMarkBmp(2, TBitmap(40, 40));
    main.MaskThumbnail().ShowFor(document);
    Drag({160, 30}, {160, 30}); // transparent
    EXPECT_EQ(img->CurrID, 0);
    EXPECT_FALSE(main.MaskThumbnail().isVisible());
    img->Layers[2].Mark.FillColor(clBlack);
    Drag({110, 30}, {110, 30}); // hidden by its mask
    EXPECT_EQ(img->CurrID, 0);
    Drag({30, 30}, {30, 30});
    EXPECT_EQ(img->CurrID, 1);
    img->Layers[0].nShow = img->Layers[1].nShow = false;
    img->CurrID = 3;
    Drag({30, 30}, {30, 30}); // nothing is seen here
    EXPECT_EQ(img->CurrID, 3);
    img->Layers[0].nShow = true;
    Drag({180, 60}, {180, 60}); // one pixel beside a layer
    EXPECT_EQ(img->CurrID, 0);
    // Only the first drag covered a distance, so layer 2 alone has moved, from 80 to 85.
    EXPECT_THAT(Lefts(), ElementsAre(0, 20, 85, 140));
}

TEST_F(MoveTool, MovesTheSelectionFromWhereItIsHalfSelected)
{
    img->SelAll(0);
    // 127 is just under half of 255: a press on this pixel moves the layer, a press on its
    // neighbour moves the selection.
    img->SelRgn.nRgn.Row(5)[5] = 127;
    document->SelectionChanged();
    Drag({5, 5}, {15, 5});
    EXPECT_EQ(img->SelRgn.Lx, 0);
    EXPECT_EQ(img->Layers[1].lx, 30);
    Drag({6, 5}, {16, 8});
    EXPECT_EQ(img->SelRgn.Lx, 10);
    EXPECT_EQ(img->SelRgn.Ly, 3);
    EXPECT_EQ(img->Layers[1].lx, 30);
}
