// The lists of brushes and gradients, and the styles that the user makes.

#include "paint/brush_export.h"
#include "paint/brush_list.h"
#include "paint/brush_style.h"
#include "paint/gradient_list.h"
#include "paint/shape_list.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "shell/option_bar.h"
#include "support/window_test.h"

#include <QFileDialog>
#include <QLabel>
#include <QMenu>
#include <QTemporaryDir>

using namespace kvimage;

TEST_F(WindowTest, ChoosesABrushWithItsSettings)
{
    auto* const list = main.findChild<TBrushList*>();
    ASSERT_TRUE(list);
    const TOptionBar& bar = main.OptionBar();
    EXPECT_EQ(bar.Brush.Name, "8像素");
    EXPECT_EQ(main.ToolOptions().BrushWidth, 8);
    // The category replaces the rows, so the loop below reads count() and the names only after
    // this call.
    list->TakeCategory("图案");
    EXPECT_GT(list->count(), 8);
    for (int row = 0; row < list->count(); ++row) {
        list->Choose(row);
        const TToolOptions now = main.ToolOptions();
        EXPECT_EQ(now.BrushName, list->item(row)->text());
        // Comparing two truth values checks both ways: the two named brushes must turn at random,
        // and no other brush may.
        EXPECT_EQ(now.BrushAngleText == "随机旋转", now.BrushName == "落叶" || now.BrushName == "星星");
        const TStamper brush = BrushStamper(now);
        EXPECT_EQ(brush.penbmp.Width(), now.BrushWidth);
        EXPECT_EQ(brush.nOldPenBmp.Empty(),
                  now.BrushName != "落叶" && now.BrushName != "星星" && now.BrushName != "小草");
    }
    // A category without any brushes does not leave the old choice standing: the bar falls back to
    // the one pixel brush.
    list->TakeCategory("没有");
    EXPECT_EQ(bar.Brush.Name, "1像素");

    list->Drop();
    EXPECT_TRUE(list->isVisible());
    QTest::keyClick(list, Qt::Key_Escape);
    EXPECT_FALSE(list->isVisible());
    list->Drop();
    // The point (-5, -5) lies outside the list, and a press there closes it just as Escape does.
    QTest::mousePress(list, Qt::LeftButton, {}, {-5, -5});
    EXPECT_FALSE(list->isVisible());
}

TEST_F(WindowTest, ListsTheUsersOwnBrushesWithTheirLatestSettings)
{
    const QString folder = UserDataPath() + "PenStyle/我的/";
    ASSERT_TRUE(QDir().mkpath(folder));
    ASSERT_TRUE(SaveBrushSheet(TBitmap(300, 100, 32), true, folder + "甲.pen"));
    ASSERT_TRUE(ReplaceFile(folder + "坏.pen", "no picture"));
    ASSERT_TRUE(ReplaceFile(folder + "PenBrush.ini", "[甲.pen]\nPenWidth=100\nSpace=10\nRevoleSpace=30\n"));
    // Where both files name a key, this one wins: Space becomes 50 instead of 10. RevoleSpace
    // stands only in the first file and still counts, so the files are merged key by key.
    ASSERT_TRUE(ReplaceFile(folder + "PenBrush2.ini", "[甲.pen]\nSpace=50\nDefWidth=40\nDefHeight=40\n"));
    auto* const list = main.findChild<TBrushList*>();
    list->TakeCategory("我的");
    // Only 甲 is listed, since a .pen file that holds no picture gets no row. Being the only row,
    // it is also the chosen brush that the options below describe.
    ASSERT_EQ(list->count(), 1);
    const TToolOptions now = main.ToolOptions();
    EXPECT_EQ(now.BrushName, ">甲");
    EXPECT_EQ(now.BrushSpacing, 50);
    EXPECT_EQ(now.BrushAngleText, "30度");
    EXPECT_EQ(now.BrushAngle, 30);
    // PenWidth cuts the sheet of 300 x 100 into three cells of 100. Each is scaled to the default
    // size of 40 x 40, which makes a strip of 120 x 40.
    EXPECT_EQ(BrushStamper(now).nOldPenBmp.Box(), (TRect{0, 0, 120, 40}));
}

TEST_F(WindowTest, ChoosesAGradientFromEitherList)
{
    const std::vector<TGradient> stored = StoredGradients();
    // value() throws when no gradient is set, so this may be called only while one of the stored
    // gradients is chosen.
    const auto first = [&] { return main.ToolOptions().Gradient.value().front().Color; };
    auto* const box = main.OptionBar().Control<QComboBox>("OpnCB5");
    ASSERT_EQ(box->count(), stored.size() + 2);
    EXPECT_EQ(first(), stored[0][0].Color);
    box->setCurrentIndex(1);
    EXPECT_FALSE(main.ToolOptions().Gradient);

    UseColorLV(main);
    main.SetToolCode(17);
    auto* const list = main.findChild<QListWidget*>("ColorLV");
    QTest::mouseClick(box, Qt::LeftButton);
    ASSERT_TRUE(list->isVisible());
    EXPECT_EQ(list->currentRow(), 1);
    // Two rows come before the stored gradients, so row 4 stands for stored[2]. The box and the
    // list count their rows alike, as the current row 1 showed above.
    list->setCurrentRow(4);
    QTest::keyClick(list, Qt::Key_Return);
    EXPECT_FALSE(list->isVisible());
    EXPECT_EQ(first(), stored[2][0].Color);
}

TEST_F(WindowTest, MakesABrushOfThePicture)
{
    const QTemporaryDir folder;
    img->Layers[0].Data.FillColor(0x0000FF);
    TBitmap picture;
    ASSERT_TRUE(img->OutBitmap(picture, false));
    TForm90 form(&main, picture);
    EXPECT_EQ(form.findChild<TSpinEdit*>("SpinEdit1")->Value(), 100);
    EXPECT_TRUE(form.findChild<QLabel*>("Label6")->text().contains(" 2 "));
    // Has to be set before accept(), which asks for the file name while it runs. The same answer
    // serves the second accept() below, so the typed name stays 红.pen there.
    DialogAnswer = [&](QDialog& dialog) {
        static_cast<QFileDialog&>(dialog).selectFile(folder.filePath("红.pen"));
        return int(QDialog::Accepted);
    };
    form.accept();
    EXPECT_EQ(form.result(), QDialog::Accepted);
    const QString ini = folder.filePath("PenBrush.ini");
    EXPECT_EQ(IniReadInt("红.pen", "PenWidth", 0, ini), 100);
    EXPECT_EQ(IniReadInt("红.pen", "Space", 0, ini), 100);
    // The default of 7 differs from the expected 0, so a key that was never written would fail
    // here.
    EXPECT_EQ(IniReadInt("红.pen", "RevoleSpace", 7, ini), 0);
    TToolOptions options;
    options.BrushFile = folder.filePath("红.pen");
    options.BrushWidth = options.BrushHeight = 100;
    const TStamper brush = BrushStamper(options);
    EXPECT_EQ(brush.nOldPenBmp.Width(), 200);
    // The sheet keeps grey values only. Pure red weighs 299 of 1000, so its 255 becomes 76, which
    // the stamper uses as alpha.
    EXPECT_EQ(brush.penbmp.Pixels32(50)[50].a, 255 * 299 / 1000);
    EXPECT_TRUE(IniWriteInt("红.pen", "PenWidth", 0, ini)); // counts as missing
    // The same options gave a sheet of 200 pixels before, so the stamper must take the changed
    // width from the ini file instead of keeping its earlier result.
    EXPECT_TRUE(BrushStamper(options).nOldPenBmp.Empty());

    // A colour sheet gets another extension than the one that was typed.
    ASSERT_TRUE(ReplaceFile(folder.filePath("红.bmp"), "old"));
    form.findChild<QCheckBox*>("Ck5")->setChecked(false);
    ExpectMessage("红.bmp 已经存在", QMessageBox::No);
    form.accept();
    // After the answer No the file still has the three bytes of "old", so nothing was written over
    // it.
    EXPECT_EQ(FileSizeOf(folder.filePath("红.bmp")), 3);
}

TEST_F(WindowTest, ListsAnExportedBrushAtOnce)
{
    auto* const list = main.findChild<TBrushList*>();
    const int before = list->count();
    const QString chosen = main.ToolOptions().BrushFile;
    // A width set by hand differs from the brush's own. It must outlast the reloading of the list,
    // which would lose it by choosing the brush anew.
    main.OptionBar().Control<TSpinEdit>("opnEdit12")->SetValue(33);
    // Answers two kinds of dialogs: a file dialog gets the name, and any other is accepted as it
    // stands. Accepting the export form is what asks for the file.
    DialogAnswer = [](QDialog& dialog) {
        if (auto* files = qobject_cast<QFileDialog*>(&dialog))
            files->selectFile(UserDataPath() + "PenStyle/新.pen");
        else
            dialog.accept();
        return int(QDialog::Accepted);
    };
    main.RunItem("N398");
    EXPECT_EQ(list->count(), before + 1);
    EXPECT_EQ(list->findItems(">新", Qt::MatchExactly).size(), 1);
    EXPECT_EQ(main.ToolOptions().BrushFile, chosen);
    EXPECT_EQ(main.ToolOptions().BrushWidth, 33);
    // The user's folder is not a temporary one. A brush left there would already be listed in the
    // next run, and the count could not grow by one.
    for (const char* file : {"新.pen", "PenBrush.ini"})
        QFile::remove(UserDataPath() + "PenStyle/" + file);
}

TEST(BrushStyle, AColouredTipHasNoPaleEdgeInAnotherSize)
{
    const QTemporaryDir folder;
    TBitmap disc(40, 40, 32); // red on hidden white
    for (int y = 0; y < 40; ++y)
        for (int x = 0; x < 40; ++x)
            if (std::hypot(x - 20, y - 20) < 15)
                disc.Pixels32(y)[x] = {0, 0, 255, 255};
    TToolOptions options;
    options.BrushFile = folder.filePath("a.bmp");
    ASSERT_TRUE(SaveBrushSheet(disc, false, options.BrushFile));
    // Neither size is the 40 of the sheet: one shrinks the tip and the other enlarges it. Both mix
    // neighbouring pixels, and hidden white mixed in at the rim would show as pink.
    for (const int size : {17, 63}) {
        options.BrushWidth = options.BrushHeight = size;
        const TBitmap tip = BrushStamper(options).penbmp;
        for (int y = 0; y < size; ++y)
            for (const TPixel32& pixel : std::span(tip.Pixels32(y), size))
                EXPECT_TRUE(pixel.a == 0 || WithoutAlpha(pixel) == (TPixel{0, 0, 255})) << size << ' ' << y;
    }
}

TEST(BrushCells, AreProposedByThePicture)
{
    // Each cell is the picture divided by whole numbers, with the rest dropped: 800 / 6 = 133 and
    // 700 / 5 = 140, or 901 / 10 = 90 and 900 / 6 = 150.
    const struct
    {
        int width, height;
        TSize cell;
    } cases[] = {
        {640, 64, {64, 64}},   {100, 100, {100, 100}}, {800, 700, {133, 140}},
        {901, 900, {90, 150}}, {450, 301, {150, 100}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(ProposedCell(c.width, c.height), c.cell) << c.width;
}

TEST_F(WindowTest, ChoosesShapesByCategoriesThatShareTheBrushesMenu)
{
    auto* const list = main.findChild<TCategoryList*>("SellstView");
    EXPECT_TRUE(main.ToolOptions().ShapeFile.endsWith("Shape/版权符.bmp"));
    // Both buttons open the same menu, so the click must come first: it decides whether the item
    // goes to the brushes or to the shapes. A category that is not in the menu ends in the failure
    // below.
    const auto choose = [&](const char* button, const QString& category) {
        main.OptionBar().Control<QAbstractButton>(button)->click();
        QMenu* const menu = main.PopupMenu("PopupMenu7");
        menu->hide();
        for (QAction* item : menu->actions())
            if (item->text() == category)
                return item->trigger();
        ADD_FAILURE() << category.toStdString();
    };
    const QString folder = UserDataPath() + "Shape/箭头/";
    ASSERT_TRUE(QDir().mkpath(folder));
    choose("Button4", "箭头");
    const int shipped = list->count();
    ASSERT_TRUE(ReplaceFile(folder + "1.bmp", "no picture"));
    ASSERT_TRUE(SaveBrushSheet(TBitmap(100, 100, 32), true, folder + "2.bmp"));
    // The files were written after the category had been loaded, so it is loaded again. Only 2.bmp
    // adds a row, and it comes first and is chosen.
    loadShapelst(main, "箭头");
    EXPECT_EQ(list->count(), shipped + 1);
    EXPECT_EQ(main.ToolOptions().ShapeFile, folder + "2.bmp");
    EXPECT_EQ(main.OptionBar().Control<QLabel>("Label24")->text(), ">2");
    EXPECT_EQ(list->item(0)->icon().pixmap(100).toImage().pixelColor(50, 50), Qt::black);

    // A choice made through the brushes' button must leave the category of the shapes as it was.
    choose("Button3", "常用风格");
    EXPECT_EQ(main.OptionBar().Brush.Name, "1像素");
    EXPECT_EQ(list->Category(), "箭头");
}
