/*
 * Checks the bar on which gradient stops are placed, then the editor dialog that stores a gradient
 * in the user's list. Positions are compared in pixels of a strip 500 wide, where a stop's length
 * is its distance to the next one. The bar tests click and drag on the widget directly; the last
 * test opens the editor through the first entry of the option bar's list and follows a gradient
 * from a failed save to its deletion.
 */
#include "filters/stop_bar.h"
#include "paint/gradient_list.h"
#include "platform/files.h"
#include "platform/numbers.h"
#include "shell/option_bar.h"
#include "support/window_test.h"
#include "ui/controls.h"

using namespace kvimage;
using testing::ElementsAre;

static std::vector<int> Lengths(const TGradient& stops)
{
    std::vector<int> pixels;
    for (const TColorListRcd& stop : stops)
        pixels.push_back(Round(stop.Length * 500));
    // The last stop has no next one, so its length means nothing and is dropped. The gradient must
    // have at least one stop.
    pixels.pop_back();
    return pixels;
}

static void ClickStrip(QWidget& parent, int x)
{
    QTest::mouseClick(parent.findChild<QWidget*>("Label1"), Qt::LeftButton, {}, {x, 5});
}

TEST(StopBar, LoadsAnyGradientInOrder)
{
    TStopBar bar(nullptr);
    // 0.5 gives 250 and the negative length becomes 0. The length 7 is cut to 249, which leaves
    // one pixel before the end, and the fourth stop gets that pixel instead of its 50.
    bar.Load({{1, 0, 0.5}, {2, 0, -0.2}, {3, 0, 7}, {4, 0, 0.1}, {5, 0, 0}});
    EXPECT_THAT(Lengths(bar.Stops()), ElementsAre(250, 0, 249, 1));
    TGradient many;
    for (int k = 1; k <= 60; ++k)
        many.push_back({k, 0, 0.01});
    bar.Load(many);
    // Of the 60 stops 52 remain: the first 51 and the last, with colour 60. The bar is full, so
    // this click may not add another.
    ClickStrip(bar, 400);
    ASSERT_EQ(bar.Stops().size(), 52u);
    EXPECT_EQ(bar.Stops()[50].Color, 51);
    EXPECT_EQ(bar.Stops()[51].Color, 60);
    // A single stop makes no gradient, so the bar falls back to black to white.
    bar.Load({{7, 0, 1}});
    EXPECT_TRUE(SameGradient(bar.Stops(), {{clBlack, 0, 1}, {clWhite}}));
}

TEST(StopBar, StopsKeepTheirDistanceAndTheirOrder)
{
    TStopBar bar(nullptr);
    // childAt() finds visible children only, so the bar has to be shown before a marker can be
    // picked.
    bar.show();
    const auto drag = [&](int tip, int by) {
        QWidget* const marker = bar.childAt(tip + 8, 30);
        QTest::mousePress(marker, Qt::LeftButton, {}, {5, 5});
        QTest::mouseRelease(marker, Qt::LeftButton, {}, {5 + by, 5});
    };
    ClickStrip(bar, 300);
    ClickStrip(bar, 100);
    // Dragged far past the left end, the stop halts at 5. The next drag takes the stop at 300 to
    // 494, so the lengths are 5, 489 and 6.
    drag(100, -200);
    drag(300, 400);
    EXPECT_THAT(Lengths(bar.Stops()), ElementsAre(5, 489, 6));
    // Acts on the stop dragged last. Its neighbour is at 5, so 0 percent puts it at 10.
    bar.SetPercent(0);
    EXPECT_THAT(Lengths(bar.Stops()), ElementsAre(5, 5, 490));
    bar.Delete();
    EXPECT_THAT(Lengths(bar.Stops()), ElementsAre(5, 495));

    // Five pixels before its next neighbour would lie before its previous one.
    bar.Load({{1, 0, 0.2}, {2, 0, 0.004}, {3, 0, 0.1}, {4}});
    // The new stop sits at 101, between 100 and 102. Half the strip would be 250, but with no room
    // for the distance on either side it stays where it is.
    ClickStrip(bar, 101);
    bar.SetPercent(50);
    EXPECT_THAT(Lengths(bar.Stops()), ElementsAre(100, 1, 1, 398));
}

TEST_F(WindowTest, AnEditedGradientIsStoredOnceAndChosen)
{
    auto* const list = main.OptionBar().Control<QComboBox>("OpnCB5");
    const int shipped = list->count();
    QStringList messages;
    MessageAnswer = [&](const QString& text) { return (messages << text).size(); };
    const auto edit = [&](const std::function<void(QDialog&)>& work) {
        // This fixture has no player for words, so the work closes the dialog itself and its
        // result is passed on.
        DialogAnswer = [&](QDialog& dialog) {
            work(dialog);
            return dialog.result();
        };
        list->setCurrentIndex(0);
        emit list->activated(0);
    };
    const auto design = [](QDialog& dialog) {
        ClickStrip(dialog, 250);
        ClickStrip(dialog, 252);
        // 252 of 500 pixels are 50.4 percent.
        EXPECT_EQ(dialog.findChild<QLineEdit*>("Edit1")->text(), "50.4");
        ClickStrip(dialog, 400);
        dialog.findChild<QLineEdit*>("Edit1")->setText("150");
        dialog.accept();
    };
    const QString file = UserDataPath() + "Colors.ini";
    // A folder in the place of the file makes saving fail. The list must then leave entry 0, which
    // opens the editor, for entry 1.
    ASSERT_TRUE(QDir().mkdir(file));
    edit(design);
    EXPECT_THAT(messages, ElementsAre("保存文件失败！"));
    EXPECT_EQ(list->currentIndex(), 1);
    QDir().rmdir(file);

    // The second round designs the same gradient again and must choose the stored one, so the
    // count grows by one in total. The stop clicked at 252 ends up at 255, five pixels after its
    // neighbour, and the 150 percent end up at 490.
    for (int again = 0; again < 2; ++again) {
        edit(design);
        EXPECT_EQ(list->currentIndex(), shipped);
        EXPECT_EQ(list->count(), shipped + 1);
        EXPECT_THAT(Lengths(main.ToolOptions().Gradient.value()), ElementsAre(250, 5, 235, 10));
    }
    edit([&](QDialog& dialog) {
        auto* const own = dialog.findChild<QComboBox*>("opnCB5");
        auto* const remove = dialog.findChild<QPushButton*>("Button2");
        // shipped - 1 is the last gradient that came with the program and can't be removed; the
        // entry after it is the user's own.
        for (const int entry : {shipped - 1, shipped}) {
            own->setCurrentIndex(entry);
            emit own->activated(entry);
            EXPECT_EQ(remove->isEnabled(), entry == shipped);
        }
        EXPECT_EQ(dialog.findChild<TStopBar*>()->Stops().size(), 5u);
        remove->click();
    });
    EXPECT_EQ(list->count(), shipped);
    // The removed gradient was the chosen one, so the tool may not keep it.
    EXPECT_FALSE(main.ToolOptions().Gradient);
}
