#include "link/link.h"

#include "platform/files.h"

#include <gmock/gmock.h>

#include <QCoreApplication>
#include <QEventLoop>
#include <QThread>

#include <chrono>
#include <future>

// Runs a sender on another thread, as another program would, while this one serves.
template <class F> static auto FromOutside(F send)
{
    auto result = std::async(std::launch::async, send);
    while (result.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready)
        QCoreApplication::processEvents();
    return result.get();
}

TEST(Link, CarriesMessagesMacrosAndTheMailbox)
{
    QStringList macros;
    int activated = 0;
    TLink* link = nullptr;
    const TLinkHandlers handlers{[&](int wParam, int lParam) {
                                     link->Mailbox += "!";
                                     QCoreApplication::processEvents();
                                     return wParam == 100 && lParam == 200 ? 100 : 0;
                                 },
                                 [&](const QString& macro) { macros << macro; }, [&] { ++activated; }};
    link = new TLink({"TForm1", "Korvane图像处理系统 7.8", "runs"}, handlers);

    EXPECT_TRUE(MarkerExists("runs"));
    EXPECT_FALSE(MarkerExists("other"));
    ASSERT_EQ(LinkedWindows().size(), 1u);
    const TLinkedWindow window = LinkedWindows()[0];
    EXPECT_EQ(window.Caption, "Korvane图像处理系统 7.8");
    EXPECT_FALSE(FindLinkedWindow("TForm1", "Korvane")) << "a program does not find itself";

    EXPECT_TRUE(FromOutside([&] { return WriteMailbox(window, "/tmp/图.gif"); }));
    EXPECT_EQ(FromOutside([&] { return SendCustomMessage(window, 100, 200); }), 100);
    EXPECT_EQ(FromOutside([&] { return SendCustomMessage(window, 102, 1); }), 0);
    EXPECT_EQ(FromOutside([&] { return ReadMailbox(window); }), "/tmp/图.gif!!");
    EXPECT_TRUE(FromOutside([&] { return ExecuteMacro(window, "CloseGIF"); }));
    EXPECT_TRUE(FromOutside([&] { return ActivateWindow(window); }));
    EXPECT_EQ(macros, QStringList("CloseGIF"));
    EXPECT_EQ(activated, 1);

    delete link;
    EXPECT_FALSE(MarkerExists("runs"));
    EXPECT_EQ(SendCustomMessage(window, 100, 200), 0);
}

// An editor that starts asks for the clipboard before it answers, and the sender may own that.
TEST(Link, ASenderAnswersOthersWhileItWaits)
{
    std::promise<void> alive;
    QObject* sender = nullptr;
    const auto ask = [&](int, int) {
        QThread::msleep(50);
        QMetaObject::invokeMethod(sender, [&] { alive.set_value(); });
        return alive.get_future().wait_for(std::chrono::seconds(5)) == std::future_status::ready ? 100 : 0;
    };
    const TLink link({"TForm1", "", "runs"}, {ask, {}, {}});
    const TLinkedWindow window = LinkedWindows().at(0);
    const auto send = [&] {
        const QEventLoop loop; // gives the thread its events
        QObject own;
        sender = &own;
        return SendCustomMessage(window, 100, 100);
    };
    EXPECT_EQ(FromOutside(send), 100);
}

TEST(Link, KeepsAProgramThatIsTooBusyToAccept)
{
    const TLink link({"TForm1", "", "runs"}, {});
    const TLinkedWindow window = LinkedWindows().at(0);
    EXPECT_TRUE(FromOutside([&] { return IsIdle(window); }));
    EXPECT_FALSE(std::async(std::launch::async, [&] { return IsIdle(window); }).get());
    for (int call = 0; call < 200; ++call)
        ASSERT_TRUE(MarkerExists("runs")) << call;
}

TEST(Link, ForgetsAProgramThatEndedWithoutACall)
{
    const QString record = GetTempDir() + "link/999999999.window";
    ASSERT_TRUE(ReplaceFile(record, QByteArray("x")));
    EXPECT_TRUE(LinkedWindows().empty());
    EXPECT_FALSE(QFile::exists(record));
}
