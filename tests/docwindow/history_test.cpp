/*
 * Exercises the undo history on a document with several kinds of layer. The Changes table pairs a
 * call that records a step with the edit that step stands for; recording comes first there,
 * because the history takes the old state from the document at that moment. Facts gathered from
 * the document before and after the edits are compared with those found after undo and redo, first
 * for each pair alone, then for all of them in a row. The remaining tests deal with the limit on
 * steps and their snapshot files, moves that join, the current layer and damaged files.
 */
#include "docwindow/history.h"
#include "platform/settings.h"
#include "support/facts.h"

#include <gmock/gmock.h>

#include <random>

using namespace kvimage;

namespace
{
// Layers of the test's document by what they are; their places change.
int Find(const TqzImageVcl& img, const char* name)
{
    // Gives LayerCount when no layer has the name, which is no layer of the document, so a change
    // must look its layer up while the name still exists.
    return int(std::find_if(img.Layers, img.Layers + img.LayerCount,
                            [&](const TqzLayer& layer) { return layer.nName == name; }) -
               img.Layers);
}

std::unique_ptr<TqzImageVcl> Document()
{
    auto img = FullDocument();
    img->Layers[2].nName = "隐藏";
    for (const int kind : {lkText, lkLine}) {
        // Layer 0 is copied into the first free slot and only then made a text or a line, so both
        // start with its other properties.
        TqzLayer& layer = img->Layers[img->LayerCount++] = img->Layers[0];
        layer.nName = kind == lkText ? "文字" : "直线";
        layer.nType = uint8_t(kind);
        layer.nGraphic.nPenWidth = 7;
        SetText(layer.nFont.nText, "文字");
    }
    return img;
}

void Scribble(TBitmap& plane, const TRect& area)
{
    // Columns are counted in bytes, so a 24-bit plane gets all three channels changed: left 50
    // starts at byte 150. XOR alters a byte unless x * 7 + y + 1 is a multiple of 256, as at x 36,
    // y 3. The area must lie within the plane, as nothing is clipped here.
    for (int y = area.top; y < area.bottom; ++y)
        for (int x = area.left * plane.Bits() / 8; x < area.right * plane.Bits() / 8; ++x)
            plane.Row(y)[x] ^= uint8_t(x * 7 + y + 1);
}

void Resize(TqzLayer& layer, int width, int height)
{
    layer.Data.SetSize(width, height);
    layer.mark8.SetSize(width, height);
}

struct TChange
{
    const char* what;
    void (*record)(TDocHistory& history, TqzImageVcl& img);
    void (*change)(TqzImageVcl& img);
};

// The order counts. One test plays the whole table on one document, so each entry works on what
// those above have left. Entries that remove or rename a layer come after the last one that looks
// it up by name.
const TChange Changes[] = {
    {"pixels, size, mask and place",
     [](TDocHistory& history, TqzImageVcl& img) {
         history.AddLayerChangeHistory("旋转", Find(img, "样式 1"), lpColors | lpAlpha | lpMask);
     },
     [](TqzImageVcl& img) {
         TqzLayer& layer = img.Layers[Find(img, "样式 1")];
         Scribble(layer.Data, layer.Data.Box());
         Resize(layer, 40, 17);
         layer.UseMark = false;
         layer.Mark = {};
         layer.lx = 11;
     }},
    {"a rectangle that reaches over the edge",
     [](TDocHistory& history, TqzImageVcl& img) {
         history.AddLayerChangeHistory("画笔", Find(img, "背景图层"), lpColors | lpAlpha | lpMask,
                                       {50, 30, 21, 6});
     },
     [](TqzImageVcl& img) {
         TqzLayer& layer = img.Layers[Find(img, "背景图层")];
         Scribble(layer.Data, {50, 30, 61, 36});
         Scribble(layer.mark8, {50, 30, 61, 36});
     }},
    {"a text",
     [](TDocHistory& history, TqzImageVcl& img) {
         history.AddLayerChangeHistory("文字", Find(img, "文字"), lpColors | lpAlpha | lpMask);
     },
     [](TqzImageVcl& img) {
         TqzLayer& layer = img.Layers[Find(img, "文字")];
         SetText(layer.nFont.nText, "新的文字");
         Resize(layer, 90, 20);
         layer.nColorAdd = true;
         layer.Transparency = 0.5;
     }},
    {"an adjustment",
     [](TDocHistory& history, TqzImageVcl& img) {
         history.AddLayerChangeHistory("曲线", Find(img, "曲线调整 1"), lpColors | lpAlpha | lpMask);
     },
     [](TqzImageVcl& img) {
         TqzLayer& layer = img.Layers[Find(img, "曲线调整 1")];
         layer.nFont.nTextFontID[9] = 1;
         Scribble(layer.Mark, layer.Mark.Box());
     }},
    {"a style",
     [](TDocHistory& history, TqzImageVcl& img) { history.Add(hkStyle, "样式", {Find(img, "样式 1")}); },
     [](TqzImageVcl& img) {
         // Assigning through the base clears the styles and leaves pixels, name and place alone.
         static_cast<TLayerStyleSet&>(img.Layers[Find(img, "样式 1")]) = {};
         img.Layers[Find(img, "样式 1")].AC = 4;
     }},
    {"a move",
     [](TDocHistory& history, TqzImageVcl& img) {
         history.AddLayerMoveHistory("移动", Find(img, "隐藏"), true);
     },
     [](TqzImageVcl& img) { img.Layers[Find(img, "隐藏")].ly = -300; }},
    {"the order",
     [](TDocHistory& history, TqzImageVcl& img) { history.AddLayerSwapHistory("次序", 1, 3, img.CurrID); },
     [](TqzImageVcl& img) {
         // Moves layer 1 to place 3 and shifts 2 and 3 down by one; CurrID follows the moved
         // layer.
         std::rotate(img.Layers + 1, img.Layers + 2, img.Layers + 4);
         img.CurrID = 3;
     }},
    {"a name",
     [](TDocHistory& history, TqzImageVcl& img) { history.Add(hkName, "名称", {Find(img, "直线")}); },
     [](TqzImageVcl& img) { img.Layers[Find(img, "直线")].nName = QString(50, QChar(u'长')); }},
    {"blend mode and opacity",
     [](TDocHistory& history, TqzImageVcl&) { history.Add(hkBlendMode, "混合", {0}); },
     [](TqzImageVcl& img) { img.Layers[0].AC = 9; }},
    {"a mask",
     [](TDocHistory& history, TqzImageVcl& img) {
         history.AddLayerMaskChangeHistory("蒙板", Find(img, "曲线调整 1"),
                                           QRegion(3, 4, 7, 6) + QRegion(20, 8, 5, 5));
     },
     [](TqzImageVcl& img) {
         // The two scribbles cover exactly the recorded region: 3 + 7 = 10 and 4 + 6 = 10, then 20
         // + 5 = 25 and 8 + 5 = 13.
         Scribble(img.Layers[Find(img, "曲线调整 1")].Mark, {3, 4, 10, 10});
         Scribble(img.Layers[Find(img, "曲线调整 1")].Mark, {20, 8, 25, 13});
     }},
    {"a new mask",
     [](TDocHistory& history, TqzImageVcl& img) {
         history.AddLayerMaskChangeHistory("蒙板", Find(img, "背景图层"));
     },
     [](TqzImageVcl& img) {
         TqzLayer& layer = img.Layers[Find(img, "背景图层")];
         layer.UseMark = true;
         layer.Mark = layer.Data;
     }},
    {"a deleted mask",
     [](TDocHistory& history, TqzImageVcl& img) {
         history.Add(hkDeleteMask, "蒙板", {Find(img, "曲线调整 1")});
     },
     [](TqzImageVcl& img) {
         img.Layers[Find(img, "曲线调整 1")].UseMark = false;
         img.Layers[Find(img, "曲线调整 1")].Mark = {};
     }},
    {"several moved layers",
     [](TDocHistory& history, TqzImageVcl&) {
         history.AddMove(hkGroupMove, "移动", {2, 0});
     },
     [](TqzImageVcl& img) { img.Layers[0].lx = img.Layers[2].lx = 77; }},
    {"pixels of several layers",
     [](TDocHistory& history, TqzImageVcl& img) {
         history.Add(hkGroupLayers, "变换", {Find(img, "文字"), Find(img, "样式 1")});
     },
     [](TqzImageVcl& img) {
         Resize(img.Layers[Find(img, "文字")], 5, 6);
         Resize(img.Layers[Find(img, "样式 1")], 70, 6);
         img.Layers[Find(img, "文字")].nFont.FontSize = 99;
         img.Layers[Find(img, "文字")].lx = -9;
     }},
    {"the whole document", [](TDocHistory& history, TqzImageVcl&) { history.Add(hkDocument, "图像大小"); },
     [](TqzImageVcl& img) {
         img.PicWidth = 20;
         img.PicHeight = 90;
         img.PicDPI = 72;
         img.CKLines.clear();
         img.nfilememo = QString(400, QChar(u'记'));
         img.Layers[--img.LayerCount] = {};
         Resize(img.Layers[0], 20, 90);
     }},
    {"an added layer", [](TDocHistory& history, TqzImageVcl&) { history.Add(hkAdd, "新建图层", {1}); },
     [](TqzImageVcl& img) {
         // The new layer is put into the free slot past the end and rotated down to index 1, the
         // index recorded beforehand. With five layers, slot 5 goes to 1 and layers 1 to 4 move to
         // 2 to 5. LayerCount grows last because the rotation uses its old value.
         img.Layers[img.LayerCount] = img.Layers[Find(img, "样式 1")];
         std::rotate(img.Layers + 1, img.Layers + img.LayerCount, img.Layers + img.LayerCount + 1);
         ++img.LayerCount;
         img.Layers[1].nName = "副本";
         img.CurrID = 1;
     }},
    {"several added layers",
     [](TDocHistory& history, TqzImageVcl& img) {
         history.Add(hkAddSeveral, "添加图层", {img.LayerCount, img.LayerCount + 1});
     },
     [](TqzImageVcl& img) {
         img.Layers[img.LayerCount] = img.Layers[img.LayerCount + 1] = img.Layers[0];
         img.LayerCount += 2;
     }},
    {"a deleted layer",
     [](TDocHistory& history, TqzImageVcl& img) { history.Add(hkDelete, "删除图层", {Find(img, "样式 1")}); },
     [](TqzImageVcl& img) {
         img.CurrID = Find(img, "样式 1"); // the next one takes its place
         TqzLayer* const layer = img.Layers + img.CurrID;
         std::rotate(layer, layer + 1, img.Layers + img.LayerCount);
         img.Layers[--img.LayerCount] = {};
     }},
    {"several deleted layers",
     [](TDocHistory& history, TqzImageVcl&) {
         history.Add(hkDeleteSeveral, "删除图层", {2, 0});
     },
     [](TqzImageVcl& img) {
         // With layers 0 and 2 gone, layer 1 becomes 0 and those from 3 up follow from 1. Of six
         // layers, 1, 3, 4 and 5 are left in that order.
         img.Layers[0] = std::move(img.Layers[1]);
         std::move(img.Layers + 3, img.Layers + img.LayerCount, img.Layers + 1);
         img.LayerCount -= 2;
         img.Layers[img.LayerCount] = img.Layers[img.LayerCount + 1] = {};
         img.CurrID = 0;
     }},
    {"a layer's kind", [](TDocHistory& history, TqzImageVcl&) { history.Add(hkType, "栅格化", {1}); },
     [](TqzImageVcl& img) { img.Layers[1].nType = img.Layers[1].nType ? lkRaster : lkRoundRect; }},
    {"the selection", [](TDocHistory& history, TqzImageVcl&) { history.Add(hkSelection, "选择"); },
     [](TqzImageVcl& img) {
         img.SelRgn.nRgn = TBitmap(9, 9, 8);
         img.SelRgn.nType = skPolygon;
         img.SelRgn.nRgnPts = {{1, 2}, {3, 4}, {5, 0}};
     }},
    {"a moved selection",
     [](TDocHistory& history, TqzImageVcl&) { history.AddMove(hkSelectionMove, "移动选区"); },
     [](TqzImageVcl& img) { img.SelRgn.Lx = 40; }},
    {"no selection", [](TDocHistory& history, TqzImageVcl&) { history.Add(hkSelection, "取消选择"); },
     [](TqzImageVcl& img) { img.SelRgn = {}; }},
    {"the canvas", [](TDocHistory& history, TqzImageVcl&) { history.Add(hkCanvas, "画布大小"); },
     [](TqzImageVcl& img) {
         img.PicWidth = 100;
         for (int i = 0; i < img.LayerCount; ++i) {
             img.Layers[i].lx += 12;
             if (img.Layers[i].IsAdjustment())
                 img.Layers[i].Mark.SetSize(100, 50);
         }
     }},
    {"styles of several layers",
     [](TDocHistory& history, TqzImageVcl&) {
         history.Add(hkStyles, "样式", {0, 1});
     },
     [](TqzImageVcl& img) { img.Layers[0].nShadeAdd = img.Layers[1].nDesignAdd = true; }},
};

class History : public testing::Test
{
protected:
    // The setting outlives the fixture, so a limit left here would carry over to the next test.
    ~History() override { RegDelValue("Application", "MaxHistoryCount"); }

    void Do(const TChange& change)
    {
        change.record(history, *img);
        change.change(*img);
    }
    std::string ComparedWith(const TFacts& facts) const { return Difference(facts, FactsOf(*img)); }

    // Must stand before history, which is built on this document and so has to be destroyed first.
    std::unique_ptr<TqzImageVcl> img = Document();
    TDocHistory history{*img};
};
}

TEST_F(History, BringsBackBothSidesOfEveryKindOfStep)
{
    for (const TChange& change : Changes) {
        const auto own = Document();
        TDocHistory steps(*own);
        const TFacts before = FactsOf(*own);
        change.record(steps, *own);
        change.change(*own);
        const TFacts after = FactsOf(*own);
        // An edit that the facts do not show would let the checks below pass without proving
        // anything.
        EXPECT_NE(Difference(before, after), "") << change.what;
        for (int i = 0; i < 2; ++i) {
            ASSERT_TRUE(steps.UnDo()) << change.what;
            EXPECT_EQ(Difference(before, FactsOf(*own)), "") << change.what;
            ASSERT_TRUE(steps.ReDo()) << change.what;
            EXPECT_EQ(Difference(after, FactsOf(*own)), "") << change.what;
        }
    }
}

TEST_F(History, WalksThroughMixedStepsWhenTheOldestAreGone)
{
    constexpr int Depth = 20;
    std::vector<TFacts> facts{FactsOf(*img)};
    for (const TChange& change : Changes) {
        Do(change);
        facts.push_back(FactsOf(*img));
    }
    ASSERT_EQ(history.HistoryList.size(), Depth);
    const int dropped = int(std::size(Changes)) - Depth;
    std::mt19937 random(1);
    for (int i = 0; i < 300; ++i) {
        // Runs of 40 tries lean by turns towards undo, with 12 chances in 20, and towards redo,
        // with 8 in 20 for undo, so the walk drifts both ways through the history. The fixed seed
        // repeats the same walk each time.
        const bool back = random() % 20 < (i / 40 % 2 ? 8 : 12);
        if (back ? !history.CanUnDo() : !history.CanReDo())
            continue;
        ASSERT_TRUE(back ? history.UnDo() : history.ReDo());
        // HistoryCurID is the index of the last step still done. With 25 entries and 20 kept, 5
        // are dropped: all done gives 5 + 19 + 1 = 25, and all undone, with HistoryCurID at -1,
        // gives 5.
        const int now = dropped + history.HistoryCurID + 1;
        // An undo that arrives at state n took back Changes[n]; a redo that arrives there did
        // Changes[n - 1].
        ASSERT_EQ(ComparedWith(facts[now]), "")
            << (back ? "undo of " : "redo of ") << Changes[now - !back].what;
    }
}

static int SnapshotFiles()
{
    return int(QDir(SnapshotPath()).entryList(QDir::Files).size());
}

TEST_F(History, KeepsAsManyStepsAsTheSettingSaysAndOnlyTheirFiles)
{
    const auto steps = [&](int count) {
        for (int i = 0; i < count; ++i)
            history.AddLayerChangeHistory("画笔", 0, lpColors, {1, 1, 2, 2});
        return history.HistoryList.size();
    };
    RegWriteInt("Application", "MaxHistoryCount", 200);
    EXPECT_EQ(steps(130), 127);
    EXPECT_EQ(SnapshotFiles(), 127);
    RegWriteInt("Application", "MaxHistoryCount", 20);
    // A lower setting does not shorten the list at once: each new step pushes out just one old
    // one, so it stays at 127.
    EXPECT_EQ(steps(3), 127);
    for (int i = 0; i < 100; ++i)
        history.UnDo();
    // 127 steps less 100 undone leaves 27. The new step discards the undone ones and makes 28, and
    // one old step goes because that is above 20.
    EXPECT_EQ(steps(1), 27);
    EXPECT_EQ(SnapshotFiles(), 27);
    RegWriteInt("Application", "MaxHistoryCount", 0);
    // Neither 0 nor a text that is no number lifts the limit or empties the list: again one step
    // comes and one goes.
    EXPECT_EQ(steps(1), 27);
    RegWriteStr("Application", "MaxHistoryCount", "many");
    EXPECT_EQ(steps(1), 27);
    history.HistoryList.clear();
    EXPECT_EQ(SnapshotFiles(), 0);
}

// Moves in a row are one step. One that joins the step before an undone one leaves redo as it is.
TEST_F(History, RedoLeavesALayerWhereItWasMovedInBetween)
{
    TqzLayer& layer = img->Layers[0];
    const auto move = [&](int x) {
        history.AddLayerMoveHistory("移动", 0, true);
        layer.lx = x;
    };
    move(10);
    move(20);
    const TFacts painted = FactsOf(*img);
    history.AddLayerChangeHistory("画笔", 0, lpColors | lpAlpha | lpMask);
    Scribble(layer.Data, layer.Data.Box());
    layer.lx -= 5; // the layer has grown
    const TFacts after = FactsOf(*img);
    EXPECT_EQ(history.HistoryList.size(), 2);

    history.UnDo();
    EXPECT_EQ(ComparedWith(painted), "");
    move(50);
    history.ReDo();
    // Painting shifted the layer from 20 to 15. Redo applies that shift of -5 to the new place,
    // 50, and gives 45 rather than 15.
    EXPECT_EQ(layer.lx, 45);
    layer.lx = 15;
    EXPECT_EQ(ComparedWith(after), "");
    layer.lx = 45;
    history.UnDo();
    EXPECT_EQ(layer.lx, 50);
    history.UnDo();
    // The joined step still holds the place before the first move.
    EXPECT_EQ(layer.lx, 0);
}

// Filters fit the selection to their layer, and no step records that.
TEST_F(History, UndoOfAMovedSelectionSurvivesANewFrame)
{
    const TFacts before = FactsOf(*img);
    history.AddMove(hkSelectionMove, "移动选区");
    img->SelRgn.Lx += 9;
    // Stands between the move and its undo, which therefore cannot rely on finding the selection
    // as the move left it.
    ASSERT_TRUE(img->RefselRgn(0));
    ASSERT_TRUE(history.UnDo());
    EXPECT_EQ(ComparedWith(before), "");
}

TEST_F(History, UndoOfAnAddedLayerMakesTheOneBelowCurrent)
{
    img->CurrID = 3;
    history.Add(hkAdd, "添加图层", {3}); // it is there already
    ASSERT_TRUE(history.UnDo());
    EXPECT_EQ(img->CurrID, 2);
    ASSERT_TRUE(history.ReDo());
    EXPECT_EQ(img->CurrID, 3);
}

TEST_F(History, ALostFileChangesNothingAndEndsTheWay)
{
    for (int i = 0; i < 3; ++i)
        Do(Changes[0]);
    ASSERT_TRUE(history.UnDo());
    const TFacts now = FactsOf(*img);
    for (const QString& file : QDir(SnapshotPath()).entryList(QDir::Files))
        QFile::resize(SnapshotPath() + file, 100);
    // The failed redo closes its own way only. Undo still counts as possible until it is tried,
    // and then closes too.
    EXPECT_FALSE(history.ReDo());
    EXPECT_FALSE(history.CanReDo());
    EXPECT_TRUE(history.CanUnDo());
    EXPECT_FALSE(history.UnDo());
    EXPECT_FALSE(history.CanUnDo() || history.CanReDo());
    EXPECT_EQ(ComparedWith(now), "");
}
