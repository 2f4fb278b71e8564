/*
 * Puts effect descriptors and saved filter files into the user folders and checks what the main
 * window makes of them: where the menu items land, what happens when one is triggered, and which
 * descriptor text the function dialog writes. The tests reach the menus through caption lists and
 * drive the dialogs by the words of the filter fixture. The files outlive a window, so the fixture
 * removes the three user folders after each test; without that, one test's items would turn up in
 * the menus of the next.
 */
#include "filters/effect_menu.h"
#include "filters/filter_test.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "ui/content_list.h"

#include <QMenuBar>
#include <QTableWidget>

#include <dlfcn.h>

using namespace kvimage;
using testing::ElementsAre;

namespace
{
class EffectMenu : public FilterTest
{
protected:
    ~EffectMenu() override
    {
        for (const char* folder : {"Custom", "Effect", "PlugIn"})
            QDir(UserFolder(folder)).removeRecursively();
    }

    // Lists the entries in menu order. A separator is an action too and counts as an entry, which
    // matters where the tests count from the end.
    static QStringList Captions(const QWidget* menu)
    {
        QStringList captions;
        for (const QAction* item : menu->actions())
            captions << item->text();
        return captions;
    }
    QStringList Captions(const char* menu) const { return Captions(main.PopupMenu(menu)); }

    void Write(const QString& folder, const QString& name, const QByteArray& content)
    {
        // UserFolder() ends in a separator, as the name is appended directly. A failed ASSERT
        // leaves only this helper, not the test that called it.
        ASSERT_TRUE(QDir().mkpath(UserFolder(folder)) && ReplaceFile(UserFolder(folder) + name, content));
    }
};
}

TEST_F(EffectMenu, PlacesItemsByTheirGroups)
{
    // Taken before any file is written, so it is the baseline for the menu after loading.
    const QStringList effects = Captions("mnuEff");
    EXPECT_EQ(main.findChildren<QAction*>("FromFile").size(), 8);
    EXPECT_TRUE(main.findChildren<QMenu*>("FromFile").isEmpty());
    Write("Effect", "Blur2.ini", "");
    Write("Effect", "c.ini", "[Effect]\nGroup=调整(A)");
    Write("Effect", "d.ini", "[Effect]\nGroup=我的");
    Write("Effect", "e.ini", "[Effect]\nGroup=我的\nCaption=戊");
    Write("Custom", "short.eff", "abc");
    Write("PlugIn", "f.ini", "[PlugIn]\nGroup=效果\nIndex=0");
    Write("PlugIn", "g.ini", "[PlugIn]\nGroup=更多");
    Write("PlugIn", "h.ini", "[PlugIn]\nIndex=99");
    LoadEffectDllSet(main);
    // The second load must replace the items of the first. If it added to them, the exact list
    // below would hold entries twice.
    LoadEffectDllSet(main);
    // Index=0 puts f first. The others go in front of the last three entries: one submenu 我的
    // shared by d and e, and Blur2, whose empty file gives it neither group nor caption, so its
    // file name serves. Neither short.eff nor h.ini may add an entry here.
    EXPECT_EQ(Captions("mnuEff"), QStringList("f") + effects.first(effects.size() - 3) +
                                      QStringList({"我的", "Blur2"}) + effects.last(3));
    // The last five are 我的, Blur2 and the three closing entries, so [0] is the new submenu. The
    // item d shows its file name, e its Caption.
    EXPECT_THAT(Captions(main.PopupMenu("mnuEff")->actions().last(5)[0]->menu()), ElementsAre("d", "戊"));
    EXPECT_EQ(Captions("N29").last(5)[0], "c");
    // A group that names no existing menu becomes a new one at the end of the menu bar when it
    // comes from the PlugIn folder.
    EXPECT_EQ(Captions(main.menuBar()).last(), "更多");
    main.PopupMenu("mnuEff")->actions().first()->trigger();
    EXPECT_THAT(messages, ElementsAre("本版本不能运行外部插件。"));
    EXPECT_TRUE(Steps().isEmpty());
}

TEST_F(EffectMenu, ASavedFilterRunsLikeItsDesign)
{
    const QString input = "P(13,9) sel(3,2,8,6,4)", design = "spinedits12=3 SpinEdit1=0 SpinEdit2=-20 ";
    Load(input);
    // The first BitBtn4 opens a dialog that refuses ../a and stays open, then accepts 黑白底片. That
    // name is taken, and the fixture answers the question with Yes. The second BitBtn4 saves the
    // same design as b, with Ck1 set. The outer dialog gets OK when the words run out.
    Run("N218Click",
        design + "BitBtn3=click BitBtn4=click Edit1=../a Edit2=甲 BitBtn1=click Edit1=黑白底片 close=ok "
                 "BitBtn4=click Edit1=b Edit2=乙 Ck1=true close=ok");
    EXPECT_THAT(messages,
                ElementsAre("请输入正确的文件名。", "同名的效果文件已存在，是否要替换已存在的文件？"));
    // The replaced file now carries the caption 甲 and belongs to mnuOther, so its old entry must
    // be gone.
    EXPECT_FALSE(Captions("mnuColorSpace").contains("黑白底片"));
    const QString designed = Pixels();
    const QList<QAction*> items = main.PopupMenu("mnuOther")->actions().last(2);
    // Ck1 shows as the dots after 乙. The order of the two items is left open.
    EXPECT_THAT((QStringList{items[0]->text(), items[1]->text()}),
                testing::UnorderedElementsAre("甲", "乙..."));
    for (QAction* item : items) {
        Load(input);
        item->trigger();
        EXPECT_EQ(Pixels(), designed);
        EXPECT_THAT(Steps(), ElementsAre("矩阵滤镜"));
        // The item's data is the path of its file. With the file gone, the second trigger must
        // report the failure and add no step, so the count stays at the one from the first run.
        QFile::remove(item->data().toString());
        item->trigger();
        EXPECT_THAT(messages, ElementsAre("载入文件失败！"));
        EXPECT_EQ(Steps().size(), 1);
    }
}

TEST_F(EffectMenu, ADescriptorIsWrittenOnceItsFunctionIsFound)
{
    Dl_info zlib;
    // Finds the file of the zlib that is already loaded, which gives the test a real library with
    // a function called inflate.
    ASSERT_TRUE(dladdr(dlsym(RTLD_DEFAULT, "inflate"), &zlib));
    Write("Effect", "text.so", "text");
    // The saved descriptor must replace this file as a whole: Param3 may not survive in the text
    // compared at the end.
    Write("Effect", "自定义.ini", "[Effect]\nParam3=stale");
    ASSERT_TRUE(QDir().mkpath(UserFolder("Effect/lib")) &&
                QFile::copy(zlib.dli_fname, UserFolder("Effect/lib") + "z.so"));
    const auto choose = [](QDialog& dialog, int row, const QString& kind) {
        auto* const list = static_cast<QComboBox*>(dialog.findChild<QTableWidget*>("Sg")->cellWidget(row, 1));
        list->setCurrentIndex(list->findText(kind));
        // setCurrentIndex() does not emit activated(), so a choice by the user has to be signalled
        // by hand.
        emit list->activated(list->currentIndex());
    };
    Run("N219Click", [&](QDialog& dialog) {
        // Three parameters added and one removed leave two: rows 0 and 1 are the parameters and
        // row 2 is the return value, as the two refusals below show.
        Do(dialog, "Button1=click Button1=click Button1=click Button2=click");
        choose(dialog, 0, "无返回值");
        choose(dialog, 2, "软件窗口句柄");
        EXPECT_THAT(std::exchange(messages, {}),
                    ElementsAre("对于函数参数，不能设置为：无返回值",
                                "对于整个函数的返回值，不能设置为：软件窗口句柄"));
        // Has to be set before 结构体 is chosen, because that choice opens the members dialog. Row 0
        // keeps its ImageHandle and row 1 becomes the integer 5, which is written as
        // qzStruct:2@ImageHandle|qzInteger:5.
        Answer([&](QDialog& members) {
            Do(members, "Button1=click");
            choose(members, 1, "32位有符号数字(Integer)");
            static_cast<QLineEdit*>(members.findChild<QTableWidget*>()->cellWidget(1, 2))->setText("5");
            return true;
        });
        choose(dialog, 1, "结构体");
        // What one round types stays for the next, so each round gets one check further. Edit2=插件
        // goes to the dialog that BitBtn2 opens; the outer Edit2 still holds Inflate in the fourth
        // round, which fails because symbol names are case-sensitive.
        for (const auto& [words, message] : {std::pair("Edit1=none.so", "请输入正确的DLL文件位置！"),
                                             {"Edit1=text.so", "请输入正确函数名！"},
                                             {"Edit2=Inflate", "text.so 不能被作为DLL"},
                                             {"Edit1=lib\\z.so", "获取函数名为 Inflate 的"}}) {
            Do(dialog, words + QString(" BitBtn2=click Edit2=插件 close=ok"));
            EXPECT_TRUE(messages.takeLast().startsWith(message)) << message;
            EXPECT_TRUE(dialog.isVisible());
        }
        // The path is typed in full, yet the descriptor holds it relative to the Effect folder and
        // with a backslash.
        Do(dialog, "Edit1=" + UserFolder("Effect/lib") + "z.so Edit2=inflate Button3=click");
        EXPECT_EQ(messages.takeLast(), "本版本不能运行外部插件。");
        return true;
    });
    QFile file(UserFolder("Effect") + "自定义.ini");
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(file.readAll().toStdString(),
              "[Effect]\nDll=lib\\z.so\nProcName=inflate\nParamCount=2\nParam1=ImageHandle\n"
              "Param2=qzStruct:2@ImageHandle|qzInteger:5\nResult=Apply\nCaption=插件\nHint=\nGroup=其它\n");
    // The new item is there without a call to LoadEffectDllSet() by the test.
    EXPECT_EQ(Captions("mnuOther").last(), "插件");
}
