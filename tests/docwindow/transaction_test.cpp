/*
 * Tests that a command or tool gesture that fails leaves picture and history as they were, and
 * that running out of disk space or memory is reported. Failures are brought about with
 * exceptions, with process limits for file size and address space, and with a lower
 * MostBitmapBytes(). The tests take a snapshot or count steps and compare afterwards. A limit
 * lasts as long as the guard that set it, so the scopes in these tests matter.
 */
#include "docwindow/tool.h"
#include "platform/memory.h"
#include "platform/settings.h"
#include "shell/commands.h"
#include "support/facts.h"
#include "support/window_test.h"
#include "text3d/text_layers.h"

#include <QScopedValueRollback>
#include <QTreeWidget>

#include <csignal>

#include <sys/resource.h>
#include <unistd.h>

using namespace kvimage;

namespace
{
class Transaction : public WindowTest
{
protected:
    // The step is recorded before the pixels change, since it has to hold the old ones. Its name
    // is the colour number, which lets Names() tell the steps apart.
    void Paint(TColor color)
    {
        document->AddLayerChangeHistory(QString::number(color), 0, lpColors);
        img->Layers[0].Data.FillColor(color);
    }
    QStringList Names() const
    {
        QStringList names;
        for (const TDocHistoryItem& step : document->History().HistoryList)
            names << step.name;
        return names;
    }
};

// Lowers a limit of the process for as long as the result lives.
auto Limited(int resource, rlim_t value)
{
    rlimit old;
    getrlimit(resource, &old);
    // Only the soft limit goes down. The hard limit stays, because a process without privileges
    // could not raise it again.
    const rlimit low{value, old.rlim_max};
    setrlimit(resource, &low);
    return qScopeGuard([=] { setrlimit(resource, &old); });
}
}

TEST_F(Transaction, AFailedCommandLeavesNothing)
{
    SetSetting("Application", "MaxHistoryCount", 3);
    const auto reset = qScopeGuard([] { SetSetting("Application", "MaxHistoryCount", 20); });
    img->InsertLayer1(0, TBitmap(4, 4));
    for (const TColor color : {1, 2, 3})
        Paint(color);
    // Leaves step 3 as a redo step. Painting 4 would drop it, and the limit of three would push
    // out step 1, so a failed command has to bring back both.
    document->UnDoHistory();
    document->docchanged = false;
    const TFacts before = FactsOf(*img);

    const std::pair<QString, std::function<bool()>> endings[] = {
        {"处理图像失败！", [] { return false; }},
        {"内存不足", []() -> bool { throw std::bad_alloc(); }},
        {"载入图像失败！", []() -> bool { throw TCommandFailed{"载入图像失败！"}; }},
        {"", []() -> bool { throw TCommandFailed(); }}};
    for (const auto& [message, end] : endings) {
        if (!message.isEmpty())
            ExpectMessage(message);
        EXPECT_FALSE(RunCommand(main, {}, [&](TForm2&) {
            Paint(4);
            EXPECT_TRUE(RunCommand(main, {.Changes = chStack}, [&](TForm2&) {
                img->InsertLayer1(0, TBitmap(5, 5));
                document->AddLayerAddHistory("added", 1);
                return true;
            }));
            // A step for a deletion that never took place; rolling back must not add a layer for
            // it.
            document->AddLayerDelHistory("never deleted", 2);
            return end();
        }));
        EXPECT_EQ(Difference(before, FactsOf(*img)), "");
        EXPECT_EQ(Names(), QStringList({"1", "2", "3"}));
        EXPECT_EQ(Steps(), 2);
        EXPECT_FALSE(document->docchanged);
        EXPECT_EQ(main.LayersPalette().findChild<QTreeWidget*>("Lv")->topLevelItemCount(), 2);
    }

    EXPECT_TRUE(RunCommand(main, {}, [&](TForm2&) {
        Paint(5);
        Paint(6);
        return true;
    }));
    // Step 3 was undone and is dropped by the new steps; 1, 2, 5, 6 is one over the limit, so 1
    // goes.
    EXPECT_EQ(Names(), QStringList({"2", "5", "6"}));
}

TEST_F(Transaction, ACommandEndsAnOpenOutlineFirst)
{
    main.SetToolCode(tcPolygonLasso);
    Drag({10, 10}, {50, 10});
    ASSERT_TRUE(document->Busy());
    // The body returns false while an outline is open, so success means that the outline ended
    // before the body ran.
    EXPECT_TRUE(RunCommand(main, {}, [](TForm2& target) { return !target.Busy(); }));
    EXPECT_TRUE(document->docchanged);
}

TEST_F(Transaction, AToolThatThrowsLosesItsGesture)
{
    struct TFailing : TTool
    {
        void Press(TForm2& document, const TToolEvent&) override
        {
            // Nothing here sets dn back, so Busy() can turn false only if the document lets go of
            // this object.
            dn = true;
            document.AddSelRgnChangeHistory("half done");
            throw std::bad_alloc();
        }
        void Move(TForm2&, const TToolEvent&) override { EXPECT_FALSE(dn); }
        void Release(TForm2&, const TToolEvent&) override { EXPECT_FALSE(dn); }
        bool Busy() const override { return dn; }
        bool dn = false;
    };
    constexpr int Code = 999;
    const TToolRow row{Code, [] { return std::make_unique<TFailing>(); }};
    main.SetToolCode(Code);
    ExpectMessage("内存不足");
    Drag({10, 10}, {50, 10});
    EXPECT_FALSE(document->Busy());
    EXPECT_EQ(Steps(), 0);
}

TEST_F(Transaction, AFullHistoryFolderIsReportedOnce)
{
    // By default this signal ends the process when a file grows past the limit; ignored, the write
    // fails with an error instead.
    std::signal(SIGXFSZ, SIG_IGN);
    for (int time = 0; time < 2; ++time) {
        // The limit of the pass before is gone, so this step can be saved. The two paints after it
        // fail with one message between them, and each pass reports anew.
        Paint(1);
        const auto limit = Limited(RLIMIT_FSIZE, 1000);
        Paint(2);
        Paint(3);
        ExpectMessage("无法保存操作记录，请检查磁盘空间。");
        QCoreApplication::processEvents();
    }
}

TEST_F(Transaction, AFullHistoryFolderLeavesATextAsItLooks)
{
    std::signal(SIGXFSZ, SIG_IGN);
    TkvFont font{};
    SetText(font.nText, "春江花月");
    font.FontSize = -40;
    ASSERT_TRUE(CreateTextLayer(*img, 10, 10, font));
    const auto limit = Limited(RLIMIT_FSIZE, 100);
    ExpectMessage("无法保存操作记录，请检查磁盘空间。");
    main.RunItem("N523"); // there is nothing to trim
    EXPECT_EQ(img->Layers[1].nType, lkText);
    QCoreApplication::processEvents();
}

#ifndef __SANITIZE_ADDRESS__ // it needs all of the address space
TEST_F(Transaction, AnUndoWithoutMemoryKeepsTheSteps)
{
    img->Layers[0].Data = TBitmap(8000, 4000);
    document->AddLayerChangeHistory("shrunk", 0, lpColors);
    // Holding on to the old pixels keeps their memory taken, so the undo has to find room for 32
    // million pixels anew.
    const TBitmap large = std::exchange(img->Layers[0].Data, TBitmap(200, 100));
    QFile usage("/proc/self/statm");
    ASSERT_TRUE(usage.open(QIODevice::ReadOnly));
    {
        // The first number in statm is the size of the process in pages; the limit leaves 20 MiB
        // beyond it.
        const auto limit =
            Limited(RLIMIT_AS, usage.readLine().split(' ')[0].toLongLong() * getpagesize() + (20 << 20));
        ExpectMessage("内存不足");
        document->UnDoHistory();
    }
    EXPECT_EQ(Steps(), 1);
}
#endif

// Its first, second, third ... large bitmap finds no memory. Nothing of the command stays, and what was done
// before can be taken back with as little memory.
TEST_F(Transaction, ACommandThatRunsOutOfMemoryBlocksNoUndo)
{
    const auto fits = [](std::size_t bytes) {
        const QScopedValueRollback limit(MostBitmapBytes(), bytes);
        return Attempt([] { return !TBitmap(1, 1).Empty(); });
    };
    for (const char* item : {"N901Click", "N903Click"}) { // turns the picture, turns the layer
        Open({800, 600});
        img->AddLayerFromBitmap(TBitmap(1600, 1200));
        img->SelAll(0);
        document->RefreshAll();
        int failed = 0;
        for (std::size_t room = 1'000'000;; room += 500'000) { // the window needs some, too
            document->AddLayerNameChangeHistory("图层名称", 1);
            img->Layers[1].nName = "new";
            const TFacts before = FactsOf(*img);
            const TBitmap seen = img->ShowBmp;
            std::size_t used = 0;
            // Finds the largest limit at which not even a 1x1 bitmap fits, which is about what the
            // live bitmaps use. If 6 bytes were the least that fits, 4 is added, 6 fits, 5 does
            // not, and used ends at 5.
            for (std::size_t bit = 1 << 30; bit > 0; bit /= 2)
                if (!fits(used + bit))
                    used += bit;
            const QScopedValueRollback limit(MostBitmapBytes(), used + room);
            QString message;
            MessageAnswer = [&](const QString& text) {
                message = text;
                return 0;
            };
            main.RunItem(item);
            if (message.isEmpty())
                break;
            ++failed;
            SCOPED_TRACE(QString("%1 %2").arg(item).arg(room).toStdString());
            ASSERT_EQ(Difference(before, FactsOf(*img)), "");
            EXPECT_EQ(img->ShowBmp.View(), seen.View());
            ASSERT_EQ(Steps(), 1);
            message.clear();
            // The undo runs under the same limit as the failed command. It takes back the name
            // step, so the next pass records a new one.
            main.RunItem("U1");
            EXPECT_EQ(message, "");
            ASSERT_EQ(Steps(), 0);
            EXPECT_NE(img->Layers[1].nName, "new");
        }
        EXPECT_GT(failed, 3);
        EXPECT_EQ(Steps(), 2);
    }
}
