#include "codecs/bmp.h"
#include "formats/templet.h"
#include "layerstyle/layer_style.h"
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

using namespace kvimage;

static QByteArray Contents(const QString& path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

TEST(Almanac, HoldsThePublishedYears)
{
    const QByteArray table = Contents(ContentRootPath() + "NLDate.dat");
    int rows = 0;
    for (const QByteArray& line : Contents(TestData("calendar.tsv")).split('\n'))
        if (line.left(4).toInt() > 0) {
            EXPECT_TRUE(table.contains(line.split('\t').mid(0, 5).join('\t') + '\n')) << line.data();
            ++rows;
        }
    EXPECT_GT(rows, 20);
}

TEST(Almanac, NamesTheDays)
{
    const TAlmanac almanac(ContentRootPath() + "NLDate.dat", {{false, 10, 1, "生日"}, {true, 6, 2, "纪念"}});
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

class Templet : public testing::Test
{
protected:
    Templet()
    {
        TBitmap photo(120, 80);
        for (int y = 0; y < 80; ++y)
            for (int x = 0; x < 120; ++x)
                photo.Pixels(y)[x] = {uint8_t(2 * x), uint8_t(3 * y), 90};
        ReplaceFile(input.Pictures[0], WriteBmp(photo));
        img->CreatePicLayers(true, 0x403020, 24, 640, 480);
        img->AddLayerFromBitmap(photo);
        RevolveLayer(*img, 1, 30, 0, 0, false);
        img->MoveLayer(1, 20, 30, false);
        img->SetMarkBmp(1, photo);
        SetLayerProjection1(*img, 1, 0, 60, 3, 3, 0, 5, clBlack, {});
        TRiLiRcd calendar = DefaultCalendar();
        SetDate(calendar, {2027, 1, 6});
        AddCalendarLayer(*img, calendar, almanac);
        TkvFont font{};
        SetText(font.nText, "一\nType=二");
        SetText(font.FontName, "黑体");
        font.FontSize = 20;
        CreateTextLayer(*img, 300, 10, font);
        img->UpdateShowBmp();
        roles = {true, {{2, "前一月", calendar}}, {{{1, "照片", true, true}}}};
        EXPECT_TRUE(WriteTemplet(*img, roles, folder.path(), "甲"));
    }
    std::string Build() { return BuildTemplet(*built, path, input, almanac).value_or("").toStdString(); }

    QTemporaryDir folder;
    const QString path = folder.filePath("甲.templet");
    TTempletInput input{{folder.filePath("photo.bmp")}, {2027, 2, 6}};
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
    EXPECT_EQ(TextOf(built->Layers[3].nFont.nText), "一\nType=二");
    input.Pictures[0].clear();
    ASSERT_EQ(Build(), "");
    EXPECT_EQ(built->LayerCount, 3);
}

TEST_F(Templet, FitsOrCutsAPhotoAndAppliesEffects)
{
    for (const auto& [key, value] :
         {std::pair{"Rotate", "0"}, {"Alpha", ""}, {"Right", "80"}, {"Bottom", "90"}})
        IniWriteStr("Layer1", key, value, path);
    ASSERT_EQ(Build(), "");
    EXPECT_EQ(built->Layers[1].mark8.Row(0)[30], 255);
    EXPECT_NEAR(built->Layers[1].Data.Pixel(0, 30).b, 40, 3);
    for (const auto& [key, value] : {std::pair{"usecut", "0"}, {"Effect1", "SetLayerRgb,9999,0,0"}})
        IniWriteStr("Layer1", key, value, path);
    ASSERT_EQ(Build(), "");
    EXPECT_EQ(built->Layers[1].mark8.Row(9)[30], 0);
    EXPECT_EQ(built->Layers[1].mark8.Row(10)[30], 255);
    EXPECT_EQ(built->Layers[1].Data.Pixel(30, 30).r, 255);
}

TEST_F(Templet, RefusesDamage)
{
    const QByteArray sound = Contents(path);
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
    QDir(folder.path()).mkdir("甲LayerStyle4.style");
    EXPECT_FALSE(WriteTemplet(*img, roles, folder.path(), "甲"));
    ASSERT_EQ(Build(), "");
    EXPECT_TRUE(built->ShowBmp.View() == before);
}

TEST_F(Templet, ShippedOnesBuild)
{
    int count = 0;
    input.Pictures.fill(input.Pictures[0]);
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
        dialog.findChild<QLineEdit*>("Edit3")->setText("..");
        ExpectMessage("请输入正确的文件名。");
        dialog.accept();
        for (const char* name : {"Edit3", "Edit4", "Edit5"})
            dialog.findChild<QLineEdit*>(name)->setText("我的");
        dialog.findChild<QCheckBox*>("CheckBox3")->setChecked(true);
        ExpectMessage("模板已成功导出。");
    });
    const QString path = UserFolder("Templet") + "我的/我的/我的.templet";
    EXPECT_EQ(IniReadStr("Layer0", "Picture", {}, path), "%UserSet%");
    EXPECT_EQ(IniReadStr("Layer1", "Type", {}, path), "日历");

    ExpectMessage("请先设置图像。");
    Run("M2Click", [](QDialog&) {});
    DialogAnswer = [](QDialog& dialog) {
        auto* const list = dialog.findChild<QListWidget*>("ListView1");
        list->setCurrentItem(list->findItems("我的", Qt::MatchContains).value(0));
        dialog.accept();
        return dialog.result();
    };
    QZIMAGE_DDEExecuteMacro(main, "[templet][" + UserFolder("Templet") + "我的/我的/我的Zoom.jpg]");
    ASSERT_EQ(main.Documents().size(), 2);
    document = main.ActiveDocument();
    EXPECT_EQ(document->qzImg->LayerCount, 2);
    EXPECT_TRUE(document->docchanged);
    EXPECT_EQ(Steps(), 0);
}

TEST_F(CalendarWindows, TheWizardMakesTwoLayers)
{
    Run("D5Click", [](QDialog& dialog) {
        dialog.findChild<QRadioButton*>("RadioButton2")->setChecked(true);
        dialog.accept();
    });
    const TqzImageVcl& made = *main.ActiveDocument()->qzImg;
    EXPECT_EQ(made.PicHeight, 1600);
    EXPECT_EQ(made.Layers[1].nName, "日历");
    EXPECT_NE(made.ShowBmp.Color(0, 0), made.ShowBmp.Color(0, 800));
}
