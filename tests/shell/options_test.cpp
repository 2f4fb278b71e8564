/*
 * Drives the main window through its menu items to check the options dialog, the links and the
 * start page, and tests the tutorial file on its own. DialogAnswer stands in for the user in
 * dialogs, ExpectMessage announces a message before the action that raises it, and TDesktop
 * records the addresses that would be opened. Settings outlive a window, so some tests rely on
 * earlier values or put them back.
 */
#include "formats/tutorials.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "shell/start.h"
#include "support/desktop.h"
#include "support/window_test.h"
#include "ui/spin_edit.h"
#include "ui/start_page.h"

#include <QApplication>
#include <QTreeWidget>

using namespace kvimage;
using testing::ElementsAre;

class Options : public WindowTest
{
protected:
    // Answers whether OK closed the dialog.
    bool Change(const std::function<void(QDialog&)>& edit)
    {
        bool accepted = false;
        // The handler refers to edit and accepted, which live only as long as this call, so
        // another test step has to set its own handler before it opens a dialog.
        DialogAnswer = [&](QDialog& dialog) {
            edit(dialog);
            dialog.accept();
            // accept() may be turned down by the dialog's own checks; the result then stays
            // Rejected and nothing counts as stored.
            accepted = dialog.result() == QDialog::Accepted;
            return dialog.result();
        };
        main.RunItem("O2");
        return accepted;
    }
    static void Type(QDialog& dialog, const char* edit, const QString& text)
    {
        dialog.findChild<QLineEdit*>(edit)->setText(text);
    }
    // Finds the row by the beginning of its text; a row that matches nothing makes at(0) fail.
    static void Tick(QDialog& dialog, const char* list, const QString& row, bool on)
    {
        dialog.findChild<QTreeWidget*>(list)
            ->findItems(row, Qt::MatchStartsWith)
            .at(0)
            ->setCheckState(0, on ? Qt::Checked : Qt::Unchecked);
    }
};

TEST_F(Options, AreStoredWholeOrNotAtAll)
{
    // 64 serves as a marker: refused dialogs must leave it alone, and the first accepted one
    // brings it down to 16.
    SetSetting("Application", "ThreadCount", 64);
    for (const auto& [edit, text, message] :
         {std::tuple("Edit2", "1.2.3", "数值"), {"Edit3", "/proc/history", "历史记录文件夹"}}) {
        ExpectMessage(message);
        EXPECT_FALSE(Change([edit = edit, text = text](QDialog& dialog) { Type(dialog, edit, text); }));
    }
    ExpectMessage("数值");
    EXPECT_FALSE(Change([](QDialog& dialog) { dialog.findChild<TSpinEdit*>("SpinEdit1")->clear(); }));
    EXPECT_EQ(Setting("Application", "ThreadCount", 0), 64);

    const QTemporaryDir history;
    EXPECT_TRUE(Change([&](QDialog& dialog) {
        Type(dialog, "Edit1", "2.19");
        Type(dialog, "Edit3", history.path());
        Type(dialog, "Edit4", "7.5");
        dialog.findChild<QCheckBox*>("CheckBox8")->setChecked(false);
        dialog.findChild<TSpinEdit*>("SpinEdit5")->SetValue(12);
        Tick(dialog, "ListView2", "GIF", true);
    }));
    // The folder is stored with a closing slash.
    EXPECT_EQ(RegReadStr("Path", "HistoryPath", {}), history.path() + '/');
    EXPECT_TRUE(Change([](QDialog& dialog) {
        // An empty folder removes the setting, so the fallback "none" comes back below.
        Type(dialog, "Edit3", {});
        Type(dialog, "Edit4", {});
    }));
    EXPECT_EQ(RegReadStr("Path", "HistoryPath", "none"), "none");
    // Numbers are stored in whole tenths and cut, not rounded: 2.19 gives 21 and 7.5 gives 75.
    EXPECT_EQ(Setting("Option", "AutoLevelsLow", 0), 21);
    EXPECT_EQ(Setting("Application", "MouseZoomStep", 0), 75);
    // CheckBox8 was cleared, and the setting holds the opposite of the box.
    EXPECT_EQ(Setting("Application", "NotOnlyAcceptPic", 0), 1);
    EXPECT_EQ(Setting("Application", "ThreadCount", 0), 16);
    EXPECT_EQ(Setting("ConsultLine", "Distance", 0), 12);
    // One character stands for each file type, and the ticked GIF is the third.
    EXPECT_EQ(AssociationFlags(), "0010");
    ApplyAssociationFlags("0");
}

TEST(OptionsAtStart, KeepTheToolBarButHideTheCamera)
{
    // Each round builds a new window, so the second one starts with what the first stored. It
    // finds the web button hidden and ticks it again, while the camera button starts hidden
    // although the first round ticked it.
    for (const bool first : {true, false}) {
        TForm1 main;
        EXPECT_EQ(main.Item("ToolButton18")->isVisible(), first);
        EXPECT_FALSE(main.Item("ToolButton30")->isVisible());
        DialogAnswer = [first](QDialog& dialog) {
            auto* list = dialog.findChild<QTreeWidget*>("ListView1");
            list->findItems("Korvane软件官方网站", {})[0]->setCheckState(0,
                                                                         first ? Qt::Unchecked : Qt::Checked);
            list->findItems("捕获摄像头", Qt::MatchStartsWith)[0]->setCheckState(0, Qt::Checked);
            return int(QDialog::Accepted);
        };
        main.RunItem("O2");
        EXPECT_NE(main.Item("ToolButton18")->isVisible(), first);
        EXPECT_TRUE(main.Item("ToolButton30")->isEnabled());
    }
}

class Links : public WindowTest
{
protected:
    // The settings are removed after each test, so that the next one starts without hosts again.
    ~Links() override
    {
        RegDelValue("Web", "Hosts");
        RegDelValue("Web", "Mail");
    }

    TDesktop desktop;
};

TEST_F(Links, OpenOnlyTheHostsOfTheSettings)
{
    // Without hosts or helper programs, each item must answer with its own message and open
    // nothing.
    for (const auto& [item, message] : {std::pair("H3", "尚未设置网站地址。"),
                                        {"E2", "尚未设置网站地址。"},
                                        {"N235", "未找到该程序。"},
                                        {"O3", "未找到彩信发送程序！"}}) {
        ExpectMessage(message);
        main.RunItem(item);
    }
    // The notice is expected once for two runs of I6, so it may appear only the first time; the
    // missing file is reported both times.
    ExpectMessage("重要说明", QMessageBox::No);
    for (int i = 0; i < 2; ++i) {
        ExpectMessage("未找到与手机通信所需的文件");
        main.RunItem("I6");
    }
    // The entry with an http scheme is passed over. The bare host name is used and gets https in
    // front.
    RegWriteStr("Web", "Hosts", "http://plain.example; safe.example;");
    RegWriteStr("Web", "Mail", "a@safe.example");
    for (const char* item : {"H3", "E2", "N235"})
        main.RunItem(item);
    EXPECT_THAT(desktop.Opened,
                ElementsAre("https://safe.example/kvimage/index.html", "mailto:a@safe.example",
                            "https://safe.example/kvimage/download/index.html"));
}

TEST_F(Links, OfTheStartPageRunCommandsAndOpenPictures)
{
    auto* page = main.findChild<TStartPage*>();
    EXPECT_TRUE(page->toHtml().contains("kvimage:new"));
    DialogAnswer = [](QDialog&) { return int(QDialog::Accepted); };
    // Commands are recognised in capitals too; the next line opens a picture by its relative path.
    page->setSource(QUrl("kvimage:NEW"));
    page->setSource(QUrl("Help/polygon.png"));
    EXPECT_EQ(main.Documents().size(), 3u);

    ExpectMessage("无法打开");
    page->setSource(QUrl("ssh://example.org/"));
    // An https address that merely contains a command in its path goes to the desktop and does not
    // run it.
    page->setSource(QUrl("https://example.org/kvimage:update"));
    EXPECT_THAT(desktop.Opened, ElementsAre("https://example.org/kvimage:update"));

    ExpectMessage("在线升级", QMessageBox::No);
    // Two titles arrive but one question is expected, so just one of them may ask.
    for (const char* title : {"interrupted", "tips upt"})
        emit page->Titled(title);
    // The question comes later through the event loop, so the test waits until the expected
    // message has been used up.
    EXPECT_TRUE(QTest::qWaitFor([] { return TAnswers::Expected.empty(); }));
    EXPECT_TRUE(main.isVisible());
}

TEST(StartPage, OpensPicturesAtADoubleClickBesideItsText)
{
    TForm1 main;
    main.resize(1200, 900);
    main.show();
    auto* const page = main.findChild<TStartPage*>();
    int asked = 0;
    DialogAnswer = [&](QDialog&) {
        ++asked;
        return int(QDialog::Rejected);
    };
    QTextCursor title(page->document());
    title.setPosition(3);
    for (const QPoint place : {page->cursorRect(title).center(), QPoint(9, 9)}) {
        // This runs before each click, so in the second round it proves that the click on the
        // title asked nothing. The click on the empty margin at 9, 9 then asks once.
        EXPECT_EQ(asked, 0);
        QTest::mouseDClick(page->viewport(), Qt::LeftButton, {}, place);
    }
    EXPECT_EQ(asked, 1);
}

TEST_F(Links, TheTutorialListMakesWayForAModalDialog)
{
    main.RunItem("N417");
    // The list is a window of its own, so it is looked for among the top-level widgets by its
    // object name.
    const QWidgetList windows = QApplication::topLevelWidgets();
    const auto list = std::ranges::find(windows, "TForm97", &QWidget::objectName);
    ASSERT_NE(list, windows.end());
    EXPECT_FALSE((*list)->isMinimized());
    QDialog dialog(&main);
    dialog.setModal(true);
    // show() returns at once, so the list can be checked while the modal dialog is still open.
    dialog.show();
    EXPECT_TRUE((*list)->isMinimized());
}

TEST(Tutorials, SurviveTheScramblingAndAShortFile)
{
    const std::vector<TTutorial> list{{"裁剪", "Help/crop.htm"}, {QString(256, 'x'), "b"}, {"c", "d"}};
    const QByteArray file = WriteTutorials(list);
    // The file has 8 bytes of header and 1024 for each entry, here 3080 in all, however short the
    // texts are.
    EXPECT_EQ(file.size(), 8 + 3 * 1024);
    EXPECT_FALSE(file.startsWith("TIPS"));
    EXPECT_EQ(ReadTutorials(file), list);
    // With the last record cut off, the count from the header still gives three entries, and the
    // third stays empty.
    EXPECT_THAT(ReadTutorials(file.chopped(1024)), ElementsAre(list[0], list[1], TTutorial()));
    // 99 bytes do not hold even one whole record, so the list is empty.
    EXPECT_TRUE(ReadTutorials(file.left(99)).empty());
    QByteArray newer = file;
    // One changed bit in header byte 4 is enough to have the whole file turned down.
    newer[4] = char(newer[4] ^ 1);
    EXPECT_TRUE(ReadTutorials(newer).empty());
}
