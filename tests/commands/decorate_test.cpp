/*
 * Tests frames, added bitmaps, masks and the picture lists of the layers palette, partly through
 * direct calls and partly through the palette's controls. Input files are written to a temporary
 * folder, and replies to file dialogs and message boxes are set up before the action that opens
 * them. Results are read from the layers, the undo history and the settings, and refused input
 * must leave the image as it was.
 */
#include "commands/decorate.h"

#include "codecs/bmp.h"
#include "codecs/pictures.h"
#include "codecs/rex.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "support/facts.h"
#include "support/window_test.h"
#include "ui/balloon_tip.h"
#include "ui/file_dialog.h"
#include "ui/thumbnail_list.h"

#include <QMenu>
#include <QScopedValueRollback>
#include <QTemporaryDir>
#include <QToolButton>

using namespace kvimage;

namespace
{
class Decorate : public WindowTest
{
protected:
    // Overwrites a file of the same name, which lets a test change the source behind a path. It
    // uses EXPECT because ASSERT cannot be used in a function that returns a value.
    QString Written(const QString& name, const QByteArray& bytes) const
    {
        EXPECT_TRUE(ReplaceFile(folder.filePath(name), bytes));
        return folder.filePath(name);
    }
    static TBitmap HalfClear()
    {
        TBitmap picture(8, 8, 32);
        picture.Fill(128);
        return picture;
    }

    // The name must belong to a child of type T, as the pointer is dereferenced at once.
    template <class T> T& Control(const char* name) { return *main.LayersPalette().findChild<T*>(name); }
    // Needs a popup that is still open. A disabled item is passed over without a failure, so a
    // test can also choose a command that is not available.
    void Pick(const QString& caption)
    {
        auto* const menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        ASSERT_TRUE(menu);
        menu->close();
        const auto items = menu->actions();
        const auto item = std::ranges::find(items, caption, &QAction::text);
        ASSERT_NE(item, items.end()) << caption.toStdString();
        if ((*item)->isEnabled())
            (*item)->trigger();
    }
    void FromListMenu(TThumbnailList& list, const QString& caption)
    {
        // The handler must return with the menu still open, because Pick looks for the active
        // popup afterwards.
        emit list.customContextMenuRequested({});
        Pick(caption);
    }
    static void Select(TThumbnailList& list, const QString& caption)
    {
        // Without a match value(0) is null, which leaves no current item and fails below with the
        // caption.
        list.setCurrentItem(list.findItems(caption, Qt::MatchExactly).value(0));
        ASSERT_TRUE(list.currentItem()) << caption.toStdString();
    }
    static void Use(TThumbnailList& list, const QString& caption)
    {
        Select(list, caption);
        emit list.doubleClicked(list.currentIndex());
    }
    static void AnswerWith(const QString& file)
    {
        DialogAnswer = [file](QDialog& dialog) {
            // The cast is valid only if the next dialog is a TFileDialog.
            static_cast<TFileDialog&>(dialog).SetFileName(file);
            return int(QDialog::Accepted);
        };
    }

    QTemporaryDir folder;
};
}

TEST_F(Decorate, AFrameFitsThePhotoAndGetsTheModeOfItsKind)
{
    const QByteArray container = WriteRex(HalfClear(), TBitmap(4, 4));
    // Opaque pictures expect mode 13 and those with alpha 0, whatever the file format or source.
    const struct
    {
        QString File;
        TFrameSource Source;
        int Mode;
    } frames[] = {
        {Written("opaque.bmp", WriteBmp(TBitmap(8, 8))), fsPalette, 13},
        {Written("clear.BMP", WriteBmp(HalfClear())), fsPalette, 0},
        {Written("clear.png", WritePng(HalfClear())), fsPalette, 0},
        {Written("opaque.png", WritePng(TBitmap(8, 8))), fsPalette, 13},
        {Written("clear.rex", container), fsPalette, 0},
        {Written("clear.rex", container), fsTemplate, 0},
        {Written("opaque.rex", WriteRex(TBitmap(8, 8), TBitmap(4, 4))), fsTemplate, 13},
    };
    main.InsertLayerFromBitmap(0, TBitmap(60, 40), "photo", false);
    img->MoveLayer(1, 7, -3, false);
    for (const auto& [file, source, mode] : frames) {
        SCOPED_TRACE(file.toStdString());
        // Adding a frame makes it the current layer, so the photo has to be chosen again for each
        // round.
        Choose(1);
        // A copy, not a reference, because a new frame replaces the old one in this slot: the
        // count stays at 3 in every round.
        const TqzLayer before = img->Layers[2];
        ASSERT_TRUE(kvAddFrametoLayer(main, file, source));
        ASSERT_EQ(img->LayerCount, 3);
        EXPECT_EQ(img->CurrID, 2);
        const TqzLayer& frame = img->Layers[2];
        // The 8 by 8 picture is stretched to the 60 by 40 photo at (7, -3), so it ends at 7 + 60 =
        // 67 and -3 + 40 = 37.
        EXPECT_EQ(frame.Data.Box().Moved(frame.lx, frame.ly), (TRect{7, -3, 67, 37}));
        EXPECT_EQ(frame.AC, mode);
        EXPECT_GT(frame.nLayerGroup, 0);
        EXPECT_EQ(frame.nLayerGroup, img->Layers[1].nLayerGroup);
        document->UnDoHistory();
        EXPECT_EQ(frame.AC, before.AC);
        EXPECT_EQ(WriteBmp(frame.mark8), WriteBmp(before.mark8));
        document->ReDoHistory();
        EXPECT_EQ(frame.AC, mode);
    }
    // One step for each of the seven frames; inserting and moving the photo added none.
    EXPECT_EQ(Steps(), 7);

    const TFacts before = FactsOf(*img);
    ExpectMessage("更新边框出错！");
    // Two bytes give the signature of a BMP but no header, so reading fails.
    EXPECT_FALSE(kvAddFrametoLayer(main, Written("bad.bmp", "BM")));
    EXPECT_EQ(Difference(before, FactsOf(*img)), "");
    EXPECT_EQ(Steps(), 7);
}

TEST_F(Decorate, AFrameOverAnAdjustmentTakesTheCanvas)
{
    main.RunItem("N482");
    ASSERT_TRUE(kvAddFrametoLayer(main, Written("frame.bmp", WriteBmp(HalfClear()))));
    // Unlike a frame on a photo, this one is as large as the canvas and joins no group.
    EXPECT_EQ(img->Layers[2].Data.Box(), (TRect{0, 0, 200, 100}));
    EXPECT_EQ(img->Layers[2].nLayerGroup, 0);
}

TEST_F(Decorate, ABitmapIsCentredOnTheSelectionInsideTheCanvas)
{
    TBitmap alpha(50, 20, 8);
    alpha.Fill(77);
    ASSERT_TRUE(kvAddBitmapToImage(main, TBitmap(50, 20), alpha, "日历"));
    // Without a selection the canvas is the target: (200 - 50) / 2 = 75 and (100 - 20) / 2 = 40.
    EXPECT_EQ(std::tuple(img->Layers[1].lx, img->Layers[1].ly, img->Layers[1].mark8.Row(3)[3]),
              std::tuple(75, 40, 77));

    img->SelRgn = {
        .Lx = 180, .Ly = 10, .nRgn = TBitmap(20, 41, 8), .nSeled = true, .nRgnPts = {}, .nPts = {}};
    ASSERT_TRUE(kvAddBitmapToImage(main, TBitmap(50, 20), {}, {}));
    // The selection is centred on x = 190, so the bitmap would span 165 to 215 and is pushed back
    // to 150 to fit the canvas. Vertically it is 10 + (41 - 20) / 2 = 20, rounded down.
    EXPECT_EQ(std::pair(img->Layers[2].lx, img->Layers[2].ly), std::pair(150, 20));
    EXPECT_FALSE(img->SelRgn.nSeled);
    // The second bitmap took two steps: undoing both brings the selection back and leaves the
    // first bitmap in place.
    document->UnDoHistory();
    document->UnDoHistory();
    EXPECT_TRUE(img->SelRgn.nSeled);
    EXPECT_EQ(img->LayerCount, 2);
}

TEST_F(Decorate, TheMaskTabAppliesContainersAndRefusesDamagedFiles)
{
    auto& list = Control<TThumbnailList>("Lv1");
    // The list stays empty until its tab is opened.
    EXPECT_EQ(list.count(), 0);
    main.RunItem("M1");
    ExpectMessage("请首先选择要使用的蒙板图片。");
    Control<QToolButton>("SpeedButton7").click();

    AnswerWith(Written("bad.bmp", "BM"));
    ExpectMessage("载入图像失败！");
    Use(list, "更多蒙板...");
    EXPECT_FALSE(img->Layers[0].UseMark || document->docchanged || Steps() > 0);

    Use(list, "心形.rex");
    const TBitmap& mask = img->Layers[0].Mark;
    // The mask is scaled to the layer, white in the middle of the heart and black near the corner.
    ASSERT_EQ(mask.Box(), (TRect{0, 0, 200, 100}));
    EXPECT_EQ(std::pair(mask.Color(100, 50), mask.Color(2, 97)), std::pair(clWhite, clBlack));
    ASSERT_EQ(Steps(), 2);
    document->UnDoHistory();
    document->UnDoHistory();
    EXPECT_FALSE(img->Layers[0].UseMark);
}

TEST_F(Decorate, OwnPicturesAreAddedUsedAndDeletedInTheirCategory)
{
    main.RunItem("P3");
    auto& list = Control<TThumbnailList>("Lv2");
    Control<QToolButton>("SpeedButton6").click();
    Pick("节日");
    // Counts are compared with this one, so the test does not depend on how many pictures are
    // supplied.
    const int shipped = list.count();
    const QString copy = UserDataPath() + "Image/节日/mine.PNG";
    AnswerWith(Written("mine.PNG", WritePng(HalfClear())));
    FromListMenu(list, "添加其它图片到列表中...");
    EXPECT_EQ(list.count(), shipped + 1);

    // The source is now 30 wide under the same name. Answering No must keep the first copy, which
    // the width of 8 further down proves.
    Written("mine.PNG", WritePng(TBitmap(30, 30)));
    ExpectMessage("mine.PNG 已经存在", QMessageBox::No);
    FromListMenu(list, "添加其它图片到列表中...");
    AnswerWith(Written("bad.png", "no picture"));
    ExpectMessage("添加图片失败！");
    FromListMenu(list, "添加其它图片到列表中...");

    // A picture of the user's own is listed with a leading ">".
    Use(list, ">mine.PNG");
    EXPECT_EQ(img->Layers[1].Width(), 8);
    ASSERT_EQ(Steps(), 1);
    EXPECT_EQ(document->History().HistoryList[0].name, "添加小图片");

    // No comes first, since Yes removes the file that both rounds ask about.
    for (const auto answer : {QMessageBox::No, QMessageBox::Yes}) {
        ExpectMessage("确定要删除 >mine.PNG 吗？", answer);
        FromListMenu(list, "删除列表中选中的图片");
        EXPECT_EQ(QFile::exists(copy), answer == QMessageBox::No);
    }
    EXPECT_EQ(list.count(), shipped);
    // This entry opens a file dialog and is no picture, so no question is expected here.
    Select(list, "更多图片...");
    FromListMenu(list, "删除列表中选中的图片");

    Control<QToolButton>("SpeedButton5").click();
    Pick("光效");
    Use(list, "星光.rex");
    EXPECT_EQ(img->Layers[2].nState, lsPhotoFrame);
    EXPECT_EQ(img->Layers[2].AC, 0);
}

TEST_F(Decorate, TheCategoryBalloonsComeSixTimes)
{
    // Balloons are switched on for this test only; the old value returns at the end of the scope.
    const QScopedValueRollback shown(ToolTipHidden, false);
    // Eight rounds go past the limit, so the counters must stop at 6. Alternating the two items
    // makes each tab open anew.
    for (int i = 0; i < 8; i++)
        for (const char* item : {"M1", "P3"})
            main.RunItem(item);
    EXPECT_EQ(Setting("ToolTip", "MaskToolTip", 0), 6);
    EXPECT_EQ(Setting("ToolTip", "FrameToolTip", 0), 6);
}
