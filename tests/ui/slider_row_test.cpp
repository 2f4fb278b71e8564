#include "ui/rows.h"

#include <QTest>
#include <gmock/gmock.h>

namespace
{

void Type(TSliderRow& row, const QString& text)
{
    QTest::keyClick(row.Field, Qt::Key_A, Qt::ControlModifier);
    QTest::keyClick(row.Field, Qt::Key_Delete);
    QTest::keyClicks(row.Field, text);
}

QString Shown(const TSliderRow& row)
{
    return row.Field->property("text").toString();
}

TEST(SliderRow, AFieldIsRewrittenOnlyWhenItIsLeft)
{
    const struct
    {
        TRange range;
        const char *typed, *left;
        int value;
    } cases[] = {{{2, 1000, 10, 1}, "0.5", "0.5", 5},    {{250, 1000, 500}, "750", "750", 750},
                 {{250, 1000, 500}, "", "500", 500},     {{2, 1000, 10, 1}, ".", "1", 10},
                 {{2, 1000, 10, 1}, "400", "100", 1000}, {{-9, 9, 3}, "-", "3", 3}};
    for (const auto& c : cases) {
        QWidget window;
        TSliderRow& row = *(new TRows(&window))->Slider("Label1", "值:", "TB", "Edit1", c.range);
        Type(row, c.typed);
        EXPECT_EQ(Shown(row), c.typed);
        EXPECT_EQ(row.Value(), c.value) << c.typed;
        QFocusEvent leave(QEvent::FocusOut);
        QCoreApplication::sendEvent(row.Field, &leave);
        EXPECT_EQ(Shown(row), c.left);
    }
}

TEST(SliderRow, APressOnTheGrooveHoldsTheSliderAtTheNearestValue)
{
    QWidget window;
    TSliderRow& row = *(new TRows(&window))->Slider("Label1", "值:", "TB", "SpinEdit1", {0, 4, 0});
    window.show();
    std::vector<std::pair<int, bool>> changes;
    QObject::connect(&row, &TSliderRow::Changed, [&] {
        changes.push_back({row.Value(), row.Track->isSliderDown()});
    });
    QTest::mouseClick(row.Track, Qt::LeftButton, {}, {row.Track->width() * 4 / 7, row.Track->height() / 2});
    EXPECT_THAT(changes, testing::ElementsAre(std::pair(2, true), std::pair(2, false)));
    EXPECT_EQ(Shown(row), "2");
}

} // namespace
