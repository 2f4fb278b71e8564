/*
 * Exercises the program's own controls, dialogs, ruler and balloon tips with real widgets and
 * events. Most tests build a widget, send it keys, clicks or window events and read its state
 * back; drawing is checked by grabbing pixels. Where a dialog would wait for a person, a replaced
 * answer or a queued call takes over. Tests that open a balloon close it themselves unless the
 * event under test does so.
 */
#include "platform/settings.h"
#include "ui/balloon_tip.h"
#include "ui/color_box.h"
#include "ui/color_dialog.h"
#include "ui/dialog.h"
#include "ui/flat_style.h"
#include "ui/formatted_text.h"
#include "ui/long_work.h"
#include "ui/mdi_windows.h"
#include "ui/message.h"
#include "ui/ruler.h"
#include "ui/screen_room.h"
#include "ui/spin_edit.h"
#include "ui/track_bar.h"

#include <gmock/gmock.h>

#include <QApplication>
#include <QLabel>
#include <QLineEdit>
#include <QPainter>
#include <QScopedValueRollback>
#include <QStyleOption>
#include <QTest>
#include <QTimer>
#include <QToolTip>

using testing::ElementsAre;

TEST(Texts, FromFilesAreNoMarkup)
{
    const QString name = "<img src=file:/dev/zero>";
    // The style belongs to the whole application, so it also reaches the labels inside the message
    // box and the tooltip, which Qt creates itself.
    qApp->setStyle(new TFlatStyle);
    QWidget window;
    QMessageBox box(QMessageBox::Information, {}, name);
    QToolTip::showText({}, name, &window);
    QList<QLabel*> labels{Text(&window, {}, name), box.findChild<QLabel*>("qt_msgbox_label")};
    // The tooltip's label is a window of its own without a parent, so it can be found only among
    // the top-level widgets.
    for (QWidget* const hint : QApplication::topLevelWidgets())
        if (hint->objectName() == "qtooltip_label")
            labels << static_cast<QLabel*>(hint);
    ASSERT_EQ(labels.size(), 3);
    for (QLabel* const label : labels) {
        // A style may still change a widget when it is polished, so the format is read after that
        // step.
        label->ensurePolished();
        EXPECT_EQ(label->textFormat(), Qt::PlainText);
    }
    QLabel* const link = Formatted(&window, {}, "<a href='x'>x</a>");
    link->ensurePolished();
    EXPECT_EQ(link->textFormat(), Qt::RichText);
}

TEST(ColorBox, OpensNoDialogAtATurnOfTheWheel)
{
    // Any dialog that opens ends up in this answer and fails the test. The rollback puts the
    // former answer back at the end of the scope.
    const QScopedValueRollback<decltype(DialogAnswer)> answer(DialogAnswer, [](QDialog&) {
        ADD_FAILURE();
        return 0;
    });
    TColorBox box(nullptr);
    // The box starts at its first colour, so a turn up has nowhere to go and stays at black; the
    // turn down moves to the next colour.
    for (const auto& [turn, color] : {std::pair(120, 0x000000), std::pair(-120, 0x000080)}) {
        QWheelEvent event({}, {}, {}, {0, turn}, {}, {}, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(&box, &event);
        EXPECT_EQ(box.Selected(), color);
    }
}

TEST(TitleBar, ShowsAllOfAName)
{
    const auto drawn = [](const QString& name) {
        TFileWindow window;
        window.SetFile(name);
        QStyleOptionTitleBar bar;
        bar.rect = {0, 0, 200, 24};
        bar.titleBarFlags = Qt::WindowTitleHint;
        QImage image(200, 24, QImage::Format_RGB32);
        QPainter painter(&image);
        TFlatStyle().drawComplexControl(QStyle::CC_TitleBar, &bar, &painter, &window);
        // Painting has to end before the image is returned, because the painter still refers to
        // it.
        painter.end();
        return image;
    };
    EXPECT_EQ(drawn("a.png"), drawn("a.png"));
    // Qt takes [*] in a window title as the place of the modified mark and hides it. Drawn that
    // way, the two names would look the same. The check above shows that equal names give equal
    // pictures, so a difference here comes from the name.
    EXPECT_NE(drawn("[*].png"), drawn(".png"));
}

TEST(SpinEdit, ReportsEachTextAndKeepsItsLimits)
{
    TSpinEdit edit(nullptr, 1, 255, 10);
    int changes = 0;
    QObject::connect(&edit, &TSpinEdit::Changed, [&] { changes++; });
    edit.SetValue(10);
    EXPECT_EQ(changes, 0); // an equal value is no change
    edit.SetValue(999);
    EXPECT_EQ(edit.Value(), 255);
    EXPECT_EQ(changes, 1);

    edit.selectAll();
    QTest::keyClick(&edit, Qt::Key_Backspace);
    EXPECT_TRUE(edit.Empty());
    QTest::keyClicks(&edit, "4x2-");
    EXPECT_EQ(edit.text(), "42");
    // The one change from before, the deletion, the 4 and the 2 make four; the refused x and -
    // report nothing.
    EXPECT_EQ(changes, 4);

    edit.selectAll();
    QTest::keyClicks(&edit, "0");
    // Leaving the field corrects the shown 0 to the lower limit. That is not reported, so the
    // count stays at the 5 reached by typing.
    QFocusEvent left(QEvent::FocusOut);
    QCoreApplication::sendEvent(&edit, &left);
    EXPECT_EQ(edit.text(), "1"); // shows the value that it had all the time
    EXPECT_EQ(changes, 5);

    TSpinEdit free(nullptr, 0, 0, 8); // equal limits mean none
    free.SetValue(-30);
    EXPECT_EQ(free.Value(), -30);
}

TEST(TrackBar, GoesWhereItIsClicked)
{
    TTrackBar bar(nullptr, 0, 100, 0);
    bar.resize(220, 24);
    int changes = 0;
    QObject::connect(&bar, &TTrackBar::Changed, [&] { changes++; });
    QTest::mouseClick(&bar, Qt::LeftButton, {}, {110, 12});
    EXPECT_NEAR(bar.value(), 50, 2);
    EXPECT_EQ(changes, 2); // the movement and the release
}

TEST(HexEdit, AlwaysHoldsSixDigits)
{
    // Digits overwrite and move the cursor on, and at the end there is nothing left to overwrite.
    // Backspace puts a 0 in place of the digit before the cursor and steps back; Delete does so
    // with the digit at the cursor and steps forward. Key_unknown stands for no extra key.
    const struct
    {
        const char *Text, *Typed;
        int At;
        Qt::Key Key;
        const char* Result;
        int Cursor;
    } cases[] = {
        {"FFFFFF", "a1b2c3", 0, Qt::Key_unknown, "A1B2C3", 6},
        {"A1B2C3", "7", 6, Qt::Key_unknown, "A1B2C3", 6},
        {"A1B2C3", "", 6, Qt::Key_Backspace, "A1B2C0", 5},
        {"FFFFFF", "", 0, Qt::Key_Delete, "0FFFFF", 1},
        {"FFFFFF", "g ", 0, Qt::Key_unknown, "FFFFFF", 0},
    };
    for (const auto& row : cases) {
        THexEdit edit(nullptr);
        edit.setText(row.Text);
        edit.setCursorPosition(row.At);
        QTest::keyClicks(&edit, row.Typed);
        if (row.Key != Qt::Key_unknown)
            QTest::keyClick(&edit, row.Key);
        EXPECT_EQ(edit.text(), row.Result) << row.Typed;
        EXPECT_EQ(edit.cursorPosition(), row.Cursor) << row.Typed;
    }
    THexEdit edit(nullptr);
    edit.selectAll();
    // Cutting must not shorten the text. The digits typed next start at the front, so 12 replaces
    // the first two places.
    QTest::keyClick(&edit, Qt::Key_X, Qt::ControlModifier);
    EXPECT_EQ(edit.text(), "FFFFFF");
    QTest::keyClicks(&edit, "12");
    EXPECT_EQ(edit.text(), "12FFFF");
    EXPECT_EQ(edit.inputMethodQuery(Qt::ImEnabled), false); // "ff" would be composed
}

TEST(LongWork, LetsWindowsPaintAndHoldsUpTheRest)
{
    struct TWindow : QWidget
    {
        int painted = 0;
        void paintEvent(QPaintEvent*) override { ++painted; }
    } window;
    window.show();
    QCoreApplication::processEvents();
    int due = 0;
    QTimer::singleShot(1, [&] { ++due; });
    // The sleep makes the timer overdue before painting is allowed. A count of 0 afterwards
    // therefore means that it was held back, not that its time had not come.
    QTest::qSleep(5);
    // Showing the window has painted it already, so the counter restarts before the one update
    // that is measured.
    window.painted = 0;
    window.update();
    LetWindowsPaint();
    EXPECT_EQ(window.painted, 1);
    EXPECT_EQ(due, 0);
    EXPECT_TRUE(QTest::qWaitFor([&] { return due == 1; }));
}

// Where ticks reach a depth of the ruler.
static std::vector<int> Ticks(TkvRuler& ruler, int depth)
{
    // Grabbing draws the widget into a picture, so the ruler need not be on the screen.
    const QImage picture = ruler.grab().toImage();
    std::vector<int> found;
    const bool horizontal = ruler.Style == kvHorizontal;
    // The scan starts at 1, so a line at the very edge is not reported.
    for (int at = 1; at < (horizontal ? picture.width() : picture.height()); at++)
        if (picture.pixelColor(horizontal ? at : depth, horizontal ? depth : at) == Qt::black)
            found.push_back(at);
    return found;
}

TEST(Ruler, ReachesTheEndOfAnEnlargedPicture)
{
    TkvRuler ruler(nullptr);
    ruler.Zoom = 16;
    ruler.resize(96000, 17);
    // At 16 screen pixels each, 96000 show 6000 pixels of a picture. Column 200 of this part is
    // 95200, the mark at 5950 * 16, and ten columns before it there is none.
    const QImage end = ruler.grab({95000, 0, 400, 17}).toImage();
    EXPECT_EQ(end.pixelColor(200, 1), Qt::black);
    EXPECT_EQ(end.pixelColor(190, 1), Qt::white);
}

TEST(Ruler, KeepsItsMarksApart)
{
    TkvRuler ruler(nullptr);
    QPalette clear = ruler.palette();
    clear.setColor(QPalette::WindowText, Qt::white); // ticks without labels
    ruler.setPalette(clear);
    ruler.resize(210, 20);
    ruler.SetPosition(-5);
    EXPECT_THAT(Ticks(ruler, 1), ElementsAre(50, 100, 150, 200));

    ruler.Zoom = 2; // shows at the next RefDraw1
    EXPECT_THAT(Ticks(ruler, 1), ElementsAre(50, 100, 150, 200));
    ruler.RefDraw1();
    // The marks still stand at 50 and 100 of the picture, now twice as far apart on the screen.
    EXPECT_THAT(Ticks(ruler, 1), ElementsAre(100, 200));
    ruler.Zoom = 0.5; // the marks 50 and 150 fall within 30 pixels of the last one
    ruler.RefDraw1();
    // At half size a mark at 50 would fall on 25, too close to the last one. The marks at 100,
    // 200, 300 and 400 remain and land on 50 to 200.
    EXPECT_THAT(Ticks(ruler, 1), ElementsAre(50, 100, 150, 200));

    ruler.Zoom = 1;
    ruler.RulerUnit = kvCM;
    ruler.PixelsPerInch = 96;
    ruler.RefDraw1();
    // A centimetre is 96 / 2.54, about 37.8 pixels. Each tick is rounded from its own multiple, as
    // in 3 * 37.8 = 113.4, so errors do not add up.
    EXPECT_THAT(Ticks(ruler, 18), ElementsAre(38, 76, 113, 151, 189));

    ruler.RulerUnit = kvPercent;
    ruler.Style = kvVertical;
    ruler.resize(20, 200);
    // Percent refer to the length of the ruler: 200 pixels give a tick every 20, one for each
    // tenth.
    EXPECT_THAT(Ticks(ruler, 1), ElementsAre(20, 40, 60, 80, 100, 120, 140, 160, 180));
}

TEST(Balloon, ClosesWhenItsWindowLosesTheActivation)
{
    QWidget window;
    window.show();
    ShowBalloonTip(&window, "title", "text");
    // The balloon is a child of the window it was shown for, so it can be found as the only child
    // widget.
    const QWidget* const balloon = window.findChild<QWidget*>();
    ASSERT_TRUE(balloon && balloon->isVisible());
    QEvent lost(QEvent::WindowDeactivate);
    // The event is sent directly, so the test does not depend on the desktop really moving the
    // activation.
    QCoreApplication::sendEvent(&window, &lost);
    EXPECT_FALSE(balloon->isVisible());
}

TEST(Balloon, WaitsWhileAnotherProgramIsInFront)
{
    QWidget window;
    window.show(); // it becomes active with the next events
    // The refused call must not use up the tip: the same name is shown once the window is active,
    // and the stored count is then 1.
    EXPECT_FALSE(ShowBalloonIfDue("Waits", &window, "text"));
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    EXPECT_TRUE(ShowBalloonIfDue("Waits", &window, "text"));
    EXPECT_EQ(Setting("ToolTip", "Waits", 0), 1);
    CloseBalloonTip();
}

TEST(Balloon, CoversNothingThatCanBeClicked)
{
    struct TProbe : TDialog
    {
        TProbe() : TDialog(nullptr, "窗口")
        {
            Body->addWidget(Box);
            Body->addWidget(Track);
        }
        // These initializers run before the constructor's body, which puts both widgets into the
        // layout of the base class.
        QWidget* const Box = new QWidget(this);
        // The member hides the function of the same name, so the call needs the leading colons.
        QWidget* const Track = ::Track(this, "Track", 0, 9, 0);
        QWidgetList Free() const { return {Box, Track, Ok, Cancel}; }
    };
    for (const QSize size : {QSize(60, 20), QSize(256, 256), QSize(400, 40)}) {
        TProbe dialog;
        dialog.Box->setFixedSize(size);
        dialog.show();
        ShowBalloonTip(dialog.Box, "提示信息",
                       "点击鼠标可以添加曲线控制点；\n使用鼠标拖动控制点可以调整曲线。");
        for (const QWidget* tip : dialog.findChildren<QWidget*>())
            if (tip->windowType() == Qt::ToolTip) {
                constexpr int Arrow = 18;
                // The arrow may lie over a control, so 18 pixels are taken off the tip's top and
                // bottom. What remains must leave the box, the track bar and both buttons free.
                const QRect box = tip->geometry().adjusted(0, Arrow, 0, -Arrow);
                for (const QWidget* kept : dialog.Free())
                    EXPECT_FALSE(box.intersects({kept->mapToGlobal(QPoint()), kept->size()}))
                        << size.width() << kept->objectName().toStdString();
            }
        CloseBalloonTip();
    }
}

TEST(Balloon, StaysAtAWindowThatIsNarrowerThanItsControl)
{
    QWidget window;
    window.resize(300, 200);
    QWidget options(&window);
    options.resize(1000, 30);
    QPushButton below(&window); // covering it is better than covering another program
    below.setGeometry(0, 30, 300, 170);
    window.show();
    // The middle of the options is at 500, outside the window of 300. The second offset is 100 -
    // 500 = -400, which points at 100 and so inside the window.
    for (const int dx : {0, 100 - options.width() / 2}) { // to its middle, and near its left end
        ShowBalloonTip(&options, "title", "text", dx);
        for (const QWidget* tip : window.findChildren<QWidget*>()) {
            if (tip->windowType() == Qt::ToolTip) {
                EXPECT_TRUE(window.frameGeometry().contains(tip->geometry())) << dx;
            }
        }
    }
    CloseBalloonTip();
}

TEST(Balloon, PointsAtAMenuAboveItsControl)
{
    QWidget window;
    window.resize(300, 200);
    QWidget bar(&window);
    bar.setGeometry(0, 30, 300, 40);
    window.show();
    // The bar spans 30 to 69 in the window and its middle is 49, so 22 higher is 27, three pixels
    // above the bar. The same offset goes to the balloon, which has to reach that point.
    const QPoint menu = bar.mapToGlobal(bar.rect().center() - QPoint(0, 22));
    ShowBalloonTip(&bar, "title", "text", 0, -22);
    for (const QWidget* tip : window.findChildren<QWidget*>()) {
        if (tip->windowType() == Qt::ToolTip) {
            EXPECT_TRUE(tip->geometry().contains(menu));
        }
    }
    CloseBalloonTip();
}

TEST(Balloon, FollowsItsWindow)
{
    QWidget window;
    window.resize(300, 200);
    window.show();
    ShowBalloonTip(&window, "title", "text");
    const auto* const tip = window.findChild<QWidget*>();
    const QPoint way(200, 150), before = tip->pos();
    window.move(window.pos() + way);
    // The position is compared at once, without running events, so the balloon has to move along
    // with the window itself.
    EXPECT_EQ(tip->pos(), before + way);
    CloseBalloonTip();
}

TEST(Balloon, LetsAClickThrough)
{
    QPushButton button("button");
    button.resize(400, 300);
    button.show();
    ShowBalloonTip(&button, "title", "text");
    auto* const balloon = button.findChild<QWidget*>();
    ASSERT_TRUE(balloon);
    // The balloon is laid over the button, so that a press on it has the button underneath.
    balloon->move(button.mapToGlobal(QPoint(50, 50)));
    // The button is not released, because isDown tells that the press arrived only while it is
    // held.
    QTest::mousePress(balloon, Qt::LeftButton);
    EXPECT_FALSE(balloon->isVisible());
    EXPECT_TRUE(button.isDown());
}

TEST(MessageBox, HasRoomForItsTitleAndItsWholeText)
{
    // An empty answer lets the real box open here, which is then measured and closed by the queued
    // call.
    const QScopedValueRollback real(MessageAnswer, {});
    for (const QString text : {"失败！", "面积为 0 的图像是不存在的，请输入正确的图像宽度和高度。"}) {
        // Showing the message blocks until the box is closed, so the checks have to be queued
        // beforehand. They run inside the box's own event loop, while the captured text still
        // exists.
        QTimer::singleShot(0, [&] {
            QWidget* const box = QApplication::activeModalWidget();
            const auto* const label = box->findChild<QLabel*>("qt_msgbox_label");
            EXPECT_GE(label->width(), 280);
            // A long text may wrap; one that does not must fit on its line in full.
            EXPECT_TRUE(label->wordWrap() || label->width() >= label->fontMetrics().horizontalAdvance(text));
            box->close();
        });
        ShowMessage(nullptr, text);
    }
}

TEST(Dialogs, OfQtScrollWhereTheyAreHigherThanTheScreen)
{
    QDialog dialog;
    auto* const rows = new QVBoxLayout(&dialog);
    auto* const controls = new QWidget;
    controls->setMinimumHeight(900);
    auto* const ok = new QPushButton("OK");
    rows->addWidget(controls);
    rows->addWidget(ok);
    // The assumed screen is 540 high and the controls need 900. The dialog has to stay below the
    // screen's height and keep the button in view, so the rows above it are what scrolls.
    KeepOnScreen(dialog, {960, 540});
    dialog.show();
    EXPECT_LE(dialog.height(), 500);
    EXPECT_TRUE(dialog.rect().contains(ok->geometry()));
}
