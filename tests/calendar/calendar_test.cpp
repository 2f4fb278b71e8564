/*
 * Checks the almanac's labels, the templates made from layered pictures, and the windows that use
 * both. The Templet fixture builds a picture with a background, a photo, a calendar and a text and
 * writes it out; its tests change the picture or the written file before BuildTemplet reads it
 * into a second picture to be compared. The window tests run commands by handler name and work the
 * dialogs from DialogAnswer, so expected messages have to be announced before the step that raises
 * them.
 */
#include "calendar/calendar_panel.h"
#include "codecs/bmp.h"
#include "codecs/jpeg.h"
#include "formats/layered_files.h"
#include "formats/templet.h"
#include "layerstyle/layer_style.h"
#include "model/adjustments.h"
#include "model/selection.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "shell/commands.h"
#include "shell/requests.h"
#include "support/test_data.h"
#include "support/window_test.h"
#include "transform/rotation.h"
#include "ui/content_list.h"
#include "ui/controls.h"

#include <QDateEdit>
#include <QDirIterator>
#include <QTreeWidget>

using namespace kvimage;

TEST(Almanac, HoldsThePublishedYears)
{
    const QByteArray table = Content(ContentRootPath() + "NLDate.dat");
    int rows = 0;
    for (const QByteArray& line : Content(TestData("calendar.tsv")).split('\n'))
        if (line.left(4).toInt() > 0) {
            // The first five columns have to reach to the end of a line in the shipped table, as
            // the line end is searched for too.
            EXPECT_TRUE(table.contains(line.split('\t').mid(0, 5).join('\t') + '\n')) << line.data();
            ++rows;
        }
    // Guards against a test table that is empty or has lost its rows, with which the loop would
    // check nothing.
    EXPECT_GT(rows, 20);
}

TEST(Almanac, NamesTheDays)
{
    const TAlmanac almanac(ContentRootPath() + "NLDate.dat", {{false, 10, 1, "生日"}, {true, 6, 2, "纪念"}});
    // Leap months matter here: the lunar holiday on the 2nd day of month 6 falls on 26 June 2025
    // and is not repeated on 26 July, the same day of the leap month. 27 June 2009, the 5th of a
    // leap fifth month, shows no festival either. The days of 1901 lie before the lunar new year
    // of that year.
    const std::pair<QDate, const char*> days[] = {
        {{2027, 2, 5}, "除夕"},  {{2027, 2, 6}, "春节"},       {{2027, 2, 7}, "初二"},
        {{2027, 2, 4}, "立春"},  {{2033, 12, 22}, "闰十一月"}, {{1901, 1, 1}, "元旦"},
        {{1901, 1, 2}, "十二"},  {{1901, 2, 18}, "除夕"},      {{2027, 10, 1}, "生日"},
        {{2025, 6, 26}, "纪念"}, {{2025, 7, 26}, "初二"},      {{2009, 6, 27}, "初五"},
        {{2027, 2, 25}, "二十"}, {{2027, 2, 26}, "廿一"}};
    for (const auto& [date, text] : days)
        EXPECT_EQ(LabelOf(DefaultCalendar(), almanac, date).Text.toStdString(), text);
    EXPECT_TRUE(LabelOf(DefaultCalendar(), TAlmanac("missing"), {2027, 2, 6}).Text.isEmpty());
}

TEST(Calendar, ALongHolidayKeepsItsWidth)
{
    TRiLiRcd calendar = DefaultCalendar();
    SetDate(calendar, {2027, 3, 1});
    // Both calendars are drawn without a table and differ in the long holiday alone, so its text
    // must not widen the column of 9 March.
    EXPECT_EQ(DrawCalendar(calendar, TAlmanac("missing", {{false, 3, 9, "爸妈的结婚纪念日"}})).colors.Width(),
              DrawCalendar(calendar, TAlmanac("missing")).colors.Width());
}

// Layer 0 is the background, 1 the turned photo, 2 the calendar and 3 the text. The tests rely on
// these numbers and on section names such as Layer1 in the written file.
class Templet : public testing::Test
{
protected:
    Templet()
    {
        TBitmap& photo = input.Pictures[0] = TBitmap(120, 80);
        // Blue grows by 2 a column and green by 3 a row, up to 238 and 237, so a pixel's colour
        // tells where in the photo it came from.
        for (int y = 0; y < 80; ++y)
            for (int x = 0; x < 120; ++x)
                photo.Pixels(y)[x] = {uint8_t(2 * x), uint8_t(3 * y), 90};
        ReplaceFile(folder.filePath("photo.bmp"), WriteBmp(photo));
        img->CreatePicLayers(true, 0x403020, 24, 640, 480);
        img->Layers[0].mark8.Row(0)[0] = 0; // shows the background
        img->AddLayerFromBitmap(photo);
        // Whole degrees; with true as the last argument the angle counts in tenths.
        RevolveLayer(*img, 1, 30, 0, 0, false);
        img->MoveLayer(1, 20, 30, false);
        img->SetMarkBmp(1, photo);
        SetLayerProjection1(*img, 1, 0, 60, 3, 3, 0, 5, clBlack, {});
        TRiLiRcd calendar = DefaultCalendar();
        SetDate(calendar, {2027, 1, 6});
        AddCalendarLayer(*img, calendar, almanac);
        TkvFont font{};
        // The second line looks like an entry of the template file and must still come back as
        // text.
        SetText(font.nText, "一\r\nType=二");
        SetText(font.FontName, "黑体");
        font.FontSize = 20;
        CreateTextLayer(*img, 300, 10, font);
        img->UpdateShowBmp();
        // The calendar shows January and is stored as the month before the one asked for. As input
        // asks for February 2027, building draws January again, and the two pictures can be equal.
        roles = {true, {{2, "前一月", calendar}}, {{{1, "照片", true, true}}}};
        EXPECT_TRUE(WriteTemplet(*img, roles, folder.path(), "甲"));
    }
    // Gives an empty string on success and otherwise the message for the user.
    std::string Build() { return BuildTemplet(*built, path, input, almanac).value_or("").toStdString(); }

    QTemporaryDir folder;
    // Members are set up in the order of their declaration, so folder has to stand before path.
    const QString path = folder.filePath("甲.templet");
    TTempletInput input{{}, {2027, 2, 6}};
    const TAlmanac almanac;
    TTempletRoles roles;
    const std::unique_ptr<TqzImageVcl> img = std::make_unique<TqzImageVcl>(),
                                       built = std::make_unique<TqzImageVcl>();
};

TEST_F(Templet, ComesBackAsItWas)
{
    ASSERT_EQ(Build(), "");
    ASSERT_EQ(built->LayerCount, 4);
    EXPECT_TRUE(built->ShowBmp.View() == img->ShowBmp.View());
    EXPECT_EQ(built->Layers[3].nType, lkText);
    EXPECT_EQ(TextOf(built->Layers[3].nFont.nText), "一\r\nType=二");
    // With no photo to put in, the photo's layer is left out, and three of four remain.
    input.Pictures[0] = {};
    ASSERT_EQ(Build(), "");
    EXPECT_EQ(built->LayerCount, 3);
}

TEST_F(Templet, FitsOrCutsAPhotoAndAppliesEffects)
{
    // The box now runs from 20, 30 to 80, 90 and is 60 x 60. To fill it, 120 x 80 shrinks to 90 x
    // 60 and loses 15 columns at each side; the first column left comes from column 20 of the
    // photo, where blue is 40.
    for (const auto& [key, value] :
         {std::pair{"Rotate", "0"}, {"Alpha", ""}, {"Right", "80"}, {"Bottom", "90"}})
        IniWriteStr("Layer1", key, value, path);
    ASSERT_EQ(Build(), "");
    EXPECT_EQ(built->Layers[1].mark8.Row(0)[30], 255);
    EXPECT_NEAR(built->Layers[1].Data.Pixel(0, 30).b, 40, 3);
    // Uncut, the photo becomes 60 x 40, which leaves 10 rows clear above it: row 9 is masked out
    // and row 10 shown. The oversized red of the effect ends at 255.
    for (const auto& [key, value] : {std::pair{"usecut", "0"}, {"Effect1", "SetLayerRgb,9999,0,0"}})
        IniWriteStr("Layer1", key, value, path);
    ASSERT_EQ(Build(), "");
    EXPECT_EQ(built->Layers[1].mark8.Row(9)[30], 0);
    EXPECT_EQ(built->Layers[1].mark8.Row(10)[30], 255);
    EXPECT_EQ(built->Layers[1].Data.Pixel(30, 30).r, 255);
}

TEST_F(Templet, EveryEffectSkewAndFrameShow)
{
    ASSERT_EQ(Build(), "");
    const QByteArray sound = Content(path);
    std::vector<QImage> seen{built->ShowBmp.View().copy()};
    const auto expectNew = [&](const char* key, const char* value) {
        // Each case starts from the untouched file; otherwise the effects would pile up and a new
        // picture would prove little.
        ReplaceFile(path, sound);
        IniWriteStr("Layer1", "PXNCX", "40", path);
        IniWriteStr("Layer1", key, value, path);
        ASSERT_EQ(Build(), "") << value;
        // Compared with all earlier pictures, so an effect that does nothing or acts like another
        // one is found.
        EXPECT_EQ(std::ranges::count(seen, built->ShowBmp.View()), 0) << value;
        seen.push_back(built->ShowBmp.View().copy());
    };
    for (const char* effect :
         {"SetLayerBHD1,200", "SetLayerRgb,0,40,0", "LayerSetColorBalance,1,60,0,0,1", "LayerRGBtoHD",
          "SetLayerHSL,30,0,0", "LayerFudiao,128,1", "LayerFudiao2,128,1", "LayerRuiHua,30",
          "LayerSameValue,9,1", "LayerYouhuaXG", "LayerSpray,9", "LayerJingxiangH", "LayerJingxiangV"})
        expectNew("Effect1", effect);
    expectNew("PXNC", "1");
    expectNew("Frame", "photo.bmp");
    EXPECT_EQ(built->Layers[2].nState, lsPhotoFrame);
}

TEST_F(Templet, ClearHiddenAndAdjustmentLayersStayWhatTheyAre)
{
    // Layer 4 is wholly masked out, 5 is an adjustment and 6 is hidden. With the four of the
    // fixture they make seven, and the last one would cover the whole page if it were shown.
    img->AddLayerFromBitmap(TBitmap(640, 480));
    img->Layers[4].mark8.Fill(0);
    img->AddLayerFromBitmap(TBitmap(8, 8));
    img->Layers[5].nType = lkRGB;
    SetRGBSet(img->Layers[5], {.Red = 90, .Blue = -40});
    img->AddLayerFromBitmap(TBitmap(640, 480));
    img->Layers[6].nShow = false;
    img->UpdateShowBmp();
    ASSERT_TRUE(WriteTemplet(*img, roles, folder.path(), "甲"));
    ASSERT_EQ(Build(), "");
    EXPECT_EQ(built->LayerCount, 7);
    EXPECT_TRUE(built->ShowBmp.View() == img->ShowBmp.View());
}

TEST_F(Templet, APhotoKeepsAnyTurnToTheNearestDegree)
{
    // Tenths of a degree and the whole degrees they are stored as: 12.3 gives 12 and -12.7 gives
    // -13.
    for (const auto& [tenths, degrees] : {std::pair{-300, -30}, {123, 12}, {-127, -13}, {-900, -90}}) {
        TqzLayer& photo = img->Layers[1];
        // Each turn starts from the upright photo, since the layer still holds the result of the
        // turn before.
        photo.Data = input.Pictures[0];
        photo.mark8 = TBitmap(120, 80, 8);
        photo.UseMark = false;
        ASSERT_TRUE(RevolveLayer(*img, 1, tenths, 0, 0, true) &&
                    WriteTemplet(*img, roles, folder.path(), "甲"));
        EXPECT_EQ(IniReadInt("Layer1", "Rotate", 999, path), degrees);
        ASSERT_EQ(Build(), "");
        const TRect was = LayerFrame(*img, 1), is = LayerFrame(*built, 1);
        // Left plus right is twice the centre, so the centre may move by half a pixel, and the
        // width by two because the degree was rounded.
        EXPECT_NEAR(was.left + was.right, is.left + is.right, 1);
        EXPECT_NEAR(was.top + was.bottom, is.top + is.bottom, 1);
        EXPECT_NEAR(was.Width(), is.Width(), 2);
    }
}

TEST_F(Templet, IgnoresTheRecordOfAnEarlierTurn)
{
    EXPECT_EQ(IniReadInt("Layer1", "Rotate", -1, path), 30);
    // Once zoomed, the layer's pixels no longer follow from the recorded turn. They are exported
    // as they are, 70 wide and without rotation.
    img->ZoomLayer(1, 70, 60, 1);
    ASSERT_TRUE(WriteTemplet(*img, roles, folder.path(), "甲"));
    EXPECT_EQ(IniReadInt("Layer1", "Rotate", -1, path), 0);
    EXPECT_EQ(IniReadInt("Layer1", "Right", -1, path), img->Layers[1].lx + 70);
}

TEST_F(Templet, TextsComeBackAsTheyWere)
{
    const char *const line = "一二三四五六", *const lines = "一二三\r\n四五六";
    // Raster is expected for the free and the 3D style: these come back as pictures, the others as
    // text layers.
    const struct
    {
        const char* text;
        TTextStyle style;
        bool rich;
        int angle, spacing, width, kind;
    } texts[] = {{line, tsLines, false, 0, 0, 60, lkText},      {lines, tsLines, false, 30, 0, 0, lkText},
                 {line, tsTurnedLine, false, 30, 0, 0, lkText}, {lines, tsCircle, false, 0, 12, 0, lkText},
                 {lines, tsLines, true, 30, 12, 60, lkText},    {lines, tsColumns, true, 0, 12, 0, lkText},
                 {line, tsFree, false, 0, 0, 0, lkRaster},      {line, ts3D, false, 0, 0, 0, lkRaster}};
    TqzLayer& text = img->Layers[3];
    TkvFont plain = text.nFont;
    plain.FontStyle = fsBold;
    plain.Fnts[1] = FontInfoOf({"宋体", 33, fsItalic, 0x2040FF});
    plain.nTextFontID[5] = 2;
    for (const auto& [words, style, rich, angle, spacing, width, kind] : texts) {
        SCOPED_TRACE(testing::Message() << style << ' ' << rich << ' ' << angle);
        text.nFont = plain;
        SetText(text.nFont.nText, words);
        text.nFont.nStyle = style;
        text.nFont.nUseRTF = rich;
        SetSpacing(text.nFont, text.nGraphic, {spacing, spacing});
        text.nFont.nMaxWidth = width;
        SetLayerAngle(text.nFont, angle);
        // The layer is drawn first, then the page, then the file is written, since the built page
        // is compared with ShowBmp.
        ASSERT_TRUE(ReDrawTextLayer(*img, 3) && img->UpdateShowBmp() &&
                    WriteTemplet(*img, roles, folder.path(), "甲"));
        ASSERT_EQ(Build(), "");
        EXPECT_EQ(built->Layers[3].nType, kind);
        EXPECT_TRUE(built->ShowBmp.View() == img->ShowBmp.View());
    }
}

// Each is a few bytes, and asks for hours or for more memory than there is.
TEST_F(Templet, OneThatDrawsTooMuchIsRefused)
{
    input.Pictures[1] = TBitmap::Raw(12000, 12000, 8); // chosen for another template
    const auto expectRefused = [&](int layers, const QByteArray& layer) {
        QByteArray description =
            "[Templet]\nWidth=100\nHeight=100\nLayerCount=" + QByteArray::number(layers) +
            "\n[F]\nSize=-1000\n";
        for (int i = 0; i < layers; ++i)
            description += "[Layer" + QByteArray::number(i) + "]\n" + layer;
        ReplaceFile(path, description);
        EXPECT_EQ(Build(), "模板文件已损坏！") << layer.data();
    };
    const QByteArray picture = "Type=图片\nPicture=photo.bmp\n";
    // Only 30000 pixels, but turned by 45 degrees they need a square of about 21213 on each side.
    expectRefused(1, picture + "Right=30000\nBottom=1\nRotate=45\n");
    expectRefused(1, picture + "Right=14000\nBottom=14000\n");
    expectRefused(200, "Type=文字\nText=字字\nFont=F\n");
    expectRefused(2, "Type=日历\nFont1=F\nFont2=F\nFont3=F\n");
    QByteArray effects;
    // A hundred effects over a million pixels each: the size is modest and the work is not.
    for (int i = 1; i <= 100; ++i)
        effects += "Effect" + QByteArray::number(i) + "=LayerSameValue,20,0\n";
    expectRefused(1, picture + "Right=1000\nBottom=1000\n" + effects);
}

TEST_F(Templet, RefusesDamage)
{
    const QByteArray sound = Content(path);
    // One damage at a time, as the file is restored after each. LayerCount promises a fifth layer
    // that is not there, and the picture is named by a path instead of a plain file name.
    const char* const damages[][3] = {{"Templet", "Width", "0"},
                                      {"Templet", "LayerCount", "5"},
                                      {"Layer0", "Picture", "./photo.bmp"},
                                      {"Layer1", "Right", "99999999"},
                                      {"Layer1", "Effect1", "Format"},
                                      {"Layer2", "Space1", "-5"},
                                      {"Layer3", "Style", "photo.bmp"}};
    for (const auto& [section, key, value] : damages) {
        IniWriteStr(section, key, value, path);
        EXPECT_EQ(Build(), "模板文件已损坏！") << key;
        ReplaceFile(path, sound);
    }
    IniWriteInt("Templet", "MinVer", 77, path);
    EXPECT_EQ(Build(), "此模板需要更高版本的软件。");
}

TEST_F(Templet, AFailedExportLeavesTheOldOneWhole)
{
    const QImage before = img->ShowBmp.View().copy();
    img->Layers[0].Data.FillColor(clWhite);
    img->AddLayerFromBitmap(TBitmap(4, 4));
    // A folder under the name of a file for layer 4 makes the export fail. Neither the new white
    // background nor the added layer may then have reached the old template.
    QDir(folder.path()).mkdir("甲LayerStyle4.style");
    EXPECT_FALSE(WriteTemplet(*img, roles, folder.path(), "甲"));
    ASSERT_EQ(Build(), "");
    EXPECT_TRUE(built->ShowBmp.View() == before);
}

TEST_F(Templet, ShippedOnesBuild)
{
    int count = 0;
    input.Pictures[1] = input.Pictures[2] = input.Pictures[0];
    for (QDirIterator file(ShippedFolder("Templet"), {"*.templet"}, QDir::Files,
                           QDirIterator::Subdirectories);
         file.hasNext(); ++count) {
        EXPECT_FALSE(BuildTemplet(*built, file.next(), input, almanac)) << qPrintable(file.filePath());
    }
    EXPECT_GE(count, 6);
}

class CalendarWindows : public WindowTest
{
protected:
    // Runs a command, lets `use` work its dialog and presses OK.
    void Run(const QString& handler, const std::function<void(QDialog&)>& use)
    {
        // Answers nested dialogs as well as the first, so `use` may be called more than once and
        // has to tell them apart.
        DialogAnswer = [&](QDialog& dialog) {
            use(dialog);
            dialog.accept();
            return dialog.result();
        };
        (*FindCommand(handler))(main);
    }
};

TEST_F(CalendarWindows, InsertExportAndCreate)
{
    Run("I7Click", [](QDialog& dialog) {
        dialog.findChild<QDateEdit*>()->setDate({2027, 2, 6});
        dialog.findChild<TSpinEdit*>("SpinEdit3")->SetValue(7);
    });
    ASSERT_EQ(img->LayerCount, 2);
    EXPECT_EQ(Steps(), 1);
    main.RunItem("U1");
    ASSERT_EQ(img->LayerCount, 1);
    main.RunItem("R1");
    EXPECT_EQ(DateOf(img->Layers[1].nRiLiInfo), QDate(2027, 2, 6));
    EXPECT_EQ(img->Layers[1].nGraphic.ptsCount, 7);
    EXPECT_EQ(img->Layers[1].nGraphic.pts[8], (TPoint{csMonth, caGrid}));
    EXPECT_EQ(StoredCalendar().nDateVSpace, 7);

    Run("N438Click", [](QDialog& dialog) {
        auto* const rows = dialog.findChild<QTreeWidget*>();
        QTreeWidgetItem* const row = rows->topLevelItem(0);
        rows->setCurrentItem(row);
        auto* const dates = qobject_cast<QComboBox*>(rows->itemWidget(row, 1));
        rows->setCurrentItem(row, 1); // as a click on the list of dates does
        // The list has to survive the move to its column; a replaced one would vanish under the
        // user's click.
        ASSERT_EQ(rows->itemWidget(row, 1), dates);
        dates->setCurrentText("后一月");
        rows->clearSelection();
        // The list goes with the selection, yet the date chosen in it is still exported, as Layer1
        // shows at the end.
        EXPECT_FALSE(rows->itemWidget(row, 1));

        dialog.findChild<QLineEdit*>("Edit3")->setText("..");
        // Announced before accept(), which raises it. The dialog can still be used after a
        // refusal, so the next attempt is made in the same one.
        ExpectMessage("请输入正确的文件名。");
        dialog.accept();
        for (const char* name : {"Edit3", "Edit4", "Edit5"})
            dialog.findChild<QLineEdit*>(name)->setText("我的");
        QDir().mkpath(UserFolder("Templet"));
        ReplaceFile(UserFolder("Templet") + "我的", "a file where the folder should be");
        ExpectMessage("导出模板失败！");
        dialog.accept();
        QFile::remove(UserFolder("Templet") + "我的");
        dialog.findChild<QCheckBox*>("CheckBox3")->setChecked(true);
        const QString category = UserFolder("Templet") + "我的";
        ASSERT_TRUE(QDir().mkpath(UserFolder("Templet")) && ReplaceFile(category, "no folder"));
        ExpectMessage("导出模板失败！");
        dialog.accept();
        QFile::remove(category);
        // This one is raised by the accept() that Run calls afterwards.
        ExpectMessage("模板已成功导出。");
    });
    const QString path = UserFolder("Templet") + "我的/我的/我的.templet";
    EXPECT_EQ(IniReadStr("Layer0", "Picture", {}, path), "%UserSet%");
    EXPECT_EQ(IniReadStr("Layer1", "Date", {}, path), "后一月");

    ExpectMessage("请先设置图像。");
    Run("M2Click", [](QDialog&) {});
    DialogAnswer = [](QDialog& dialog) {
        auto* const list = dialog.findChild<QListWidget*>("ListView1");
        list->setCurrentItem(list->findItems("我的", Qt::MatchContains).value(0));
        dialog.accept();
        return dialog.result();
    };
    // A photo of 200 x 100 that the camera stored on its side.
    const QString photo = UserFolder("Templet") + "photo.jpeg";
    const QByteArray turned =
        QByteArray::fromHex("457869660000 49492a0008000000 0100 120103000100000006000000 00000000");
    ReplaceFile(photo, WriteJpeg(TBitmap(100, 200), {.App1 = turned}));
    QZIMAGE_DDEExecuteMacro(main, "[templet][" + photo + "]");
    ASSERT_EQ(main.Documents().size(), 2);
    document = main.ActiveDocument();
    EXPECT_EQ(document->qzImg->LayerCount, 2);
    EXPECT_EQ(document->qzImg->Layers[0].mark8.Row(50)[0], 255);
    // A document made from a template counts as changed from the start, although there is nothing
    // to undo.
    EXPECT_TRUE(document->docchanged);
    EXPECT_EQ(Steps(), 0);

    // With the template gone, a layered file in the category's folder is chosen instead. It opens
    // as a new untitled document and not under its own name.
    QFile::remove(path);
    ASSERT_TRUE(SaveTokvlFile(*img, UserFolder("Templet") + "我的/我的.kvl"));
    (*FindCommand("M2Click"))(main);
    ASSERT_EQ(main.Documents().size(), 3);
    EXPECT_TRUE(main.ActiveDocument()->windowTitle().startsWith("未命名"));
}

TEST_F(CalendarWindows, AChangedOneIsExportedAsAPictureUnlessTheUserAsks)
{
    Run("I7Click", [](QDialog&) {});
    const TqzLayer drawn = img->Layers[1];
    // Opens the export dialog, returns whether the calendar's row was ticked at first, and then
    // checks that a choice of date and the button for the definition each tick it. The dialog is
    // rejected at the end, so nothing is exported.
    const auto startsTicked = [&] {
        bool ticked = false;
        DialogAnswer = [&](QDialog& dialog) {
            auto* const rows = dialog.findChild<QTreeWidget*>();
            if (!rows) // the new definition
                return int(QDialog::Accepted);
            QTreeWidgetItem* const row = rows->topLevelItem(0);
            ticked = row->checkState(0) == Qt::Checked;
            rows->setCurrentItem(row);
            qobject_cast<QComboBox*>(rows->itemWidget(row, 1))->setCurrentText("后一月");
            EXPECT_EQ(row->checkState(0), Qt::Checked);
            row->setCheckState(0, Qt::Unchecked);
            qobject_cast<QPushButton*>(rows->itemWidget(row, 2))->click();
            EXPECT_EQ(row->checkState(0), Qt::Checked);
            return int(QDialog::Rejected);
        };
        (*FindCommand("N438Click"))(main);
        return ticked;
    };
    EXPECT_TRUE(startsTicked());
    const std::function<void(TqzLayer&)> changes[] = {
        [&](TqzLayer& layer) { img->ZoomLayer(1, layer.Width() / 2, layer.Height() / 2, 2); },
        [&](TqzLayer& layer) { layer.Data.FillColor(0x123456); },
        [&](TqzLayer& layer) { layer.mark8.Fill(9); },
        [&](TqzLayer& layer) { layer.nRiLiInfo.nDateHSpace = -100'000; }, // from a damaged file
    };
    for (const auto& change : changes) {
        // Back to the calendar as drawn, so that each change is judged alone.
        img->Layers[1] = drawn;
        change(img->Layers[1]);
        EXPECT_FALSE(startsTicked()) << &change - changes;
    }
}

TEST(DateField, TakesWhatIsTyped)
{
    QDate date;
    QWidget window;
    QWidget* const field = DateField(&window, [&](QDate day) { date = day; });
    QTest::keyClick(field, Qt::Key_A, Qt::ControlModifier);
    QTest::keyClicks(field, "2027-03-05");
    EXPECT_EQ(date.toString(Qt::ISODate).toStdString(), "2027-03-05");
    // Only the year is typed over; month and day stay.
    field->findChild<QLineEdit*>()->setCursorPosition(2); // as a click on the year does
    QTest::keyClicks(field, "2031");
    EXPECT_EQ(date.toString(Qt::ISODate).toStdString(), "2031-03-05");
}

TEST_F(CalendarWindows, AnExportedYearLooksTheSameWhenBuiltAgain)
{
    const TTempletInput input{{TBitmap(300, 200)}, {2027, 5, 5}};
    document = main.NewDocument();
    img = document->qzImg.get();
    document->show();
    ASSERT_FALSE(
        BuildTemplet(*img, ShippedFolder("Templet") + "/日历/年历/全年挂历.templet", input, TAlmanac()));
    Run("N438Click", [](QDialog& dialog) {
        auto* const categories = dialog.findChild<QComboBox*>("ComboBox4");
        categories->setCurrentIndex(categories->count() - 1); // a typed one
        for (const char* name : {"Edit3", "Edit4", "Edit5"})
            dialog.findChild<QLineEdit*>(name)->setText("年");
        ExpectMessage("模板已成功导出。");
    });
    TqzImageVcl built;
    ASSERT_FALSE(BuildTemplet(built, UserFolder("Templet") + "年/年/年.templet", input, TAlmanac()));
    EXPECT_TRUE(built.ShowBmp.View() == img->ShowBmp.View());
}

TEST_F(CalendarWindows, KeepsATypedHolidayAndAFontThatIsNotListed)
{
    // The buttons of TForm77 open further dialogs, which reach this function too. The one for
    // holidays gets a name, and any other is accepted as it stands.
    Run("I7Click", [](QDialog& dialog) {
        if (dialog.objectName() == "TFeastDialog")
            dialog.findChild<QLineEdit*>("Edit1")->setText("生日");
        else if (dialog.objectName() == "TForm77")
            for (const char* button : {"Button2", "Button4"})
                dialog.findChild<QPushButton*>(button)->click();
    });
    // A new almanac finds the name, so it was stored and not just kept by the dialog.
    EXPECT_EQ(TAlmanac().Holiday({2027, 1, 1}), "生日");
    EXPECT_EQ(TextOf(StoredCalendar().nGongLiFont.FontName), "Times New Roman");
}

TEST_F(CalendarWindows, TheWizardMakesTwoLayers)
{
    Run("D5Click", [](QDialog& dialog) {
        dialog.findChild<QRadioButton*>("RadioButton2")->setChecked(true);
        // The wizard is accepted twice, here and once more by Run.
        dialog.accept();
    });
    const TqzImageVcl& made = *main.ActiveDocument()->qzImg;
    EXPECT_EQ(made.PicHeight, 1600);
    EXPECT_EQ(made.Layers[1].nName, "日历");
    EXPECT_NE(made.ShowBmp.Color(0, 0), made.ShowBmp.Color(0, 800));
}
