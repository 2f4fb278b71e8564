/*
 * Tests two guide dialogs, one adding guides to an image and one editing a list of them, then the
 * ruler and zoom commands of the main window. The dialog tests find controls by object name, fill
 * them in and read the guides back from the image or the dialog. The last test runs menu items on
 * an open document and compares its view with the viewport.
 */
#include "commands/guide_dialogs.h"
#include "docwindow/document_window.h"
#include "shell/main_window.h"
#include "support/window_test.h"
#include "ui/picture_view.h"

#include <QAction>
#include <QTreeWidget>
#include <gmock/gmock.h>

using namespace kvimage;
using testing::ElementsAre;

template <class T> static T* Find(QWidget& dialog, const char* name)
{
    return dialog.findChild<T*>(name);
}

TEST(Guides, TakeLengthsInFourUnits)
{
    // Unit 0 counts pixels and drops the half; 1, 2 and 3 are millimetres, centimetres and inches,
    // so 10 / 25.4 * 300 = 118.1 gives 118.
    EXPECT_EQ(PixelsOf("12.5", 0, 300), 12);
    EXPECT_EQ(PixelsOf("10", 1, 300), 118);
    EXPECT_EQ(PixelsOf("1", 2, 300), 118);
    EXPECT_EQ(PixelsOf("1", 3, 300), 300);
}

TEST(Guides, ComeAsASeriesUpToTheMost)
{
    TqzImageVcl img;
    TForm94 dialog(nullptr);
    Find<QLineEdit>(dialog, "Edit1")->setText("100");
    Find<QLineEdit>(dialog, "Edit2")->setText("50");
    Find<TSpinEdit>(dialog, "SpinEdit1")->SetValue(3);
    Find<QCheckBox>(dialog, "CheckBox1")->setChecked(true);
    dialog.AddGuides(img);
    // The 3 counts the guides after the first one, so the last lies at 100 + 3 * 50.
    EXPECT_THAT(img.CKLines, ElementsAre(TGuide{1, 100}, TGuide{1, 150}, TGuide{1, 200}, TGuide{1, 250}));
    img.CKLines.resize(98);
    // Four more would make 102; the series is cut at 100.
    dialog.AddGuides(img);
    EXPECT_EQ(img.CKLines.size(), 100u);
}

TEST(Guides, AreEditedInTheirList)
{
    TForm95 dialog(nullptr, {{1, 236}, {0, 7}, {0, 9}}, 300);
    auto& list = *Find<QTreeWidget>(dialog, "LV");
    // 236 / 300 * 2.54 = 1.998.
    EXPECT_EQ(list.topLevelItem(0)->text(1), "垂直 236 像素 | 1.998 厘米");
    list.setCurrentItem(list.topLevelItem(1));
    EXPECT_TRUE(Find<QRadioButton>(dialog, "Rb1")->isChecked());
    // QLineEdit does not emit textEdited for text set from code, so the signal is sent by hand.
    emit Find<QLineEdit>(dialog, "Edit1")->textEdited("30");
    Find<QRadioButton>(dialog, "Rb2")->click();
    EXPECT_EQ(dialog.Guides[1], (TGuide{1, 30}));
    Find<QPushButton>(dialog, "Button1")->click();
    EXPECT_THAT(dialog.Guides, ElementsAre(TGuide{1, 236}, TGuide{0, 9}));
    // The guide after the deleted one moves up and becomes the current row.
    EXPECT_EQ(list.indexOfTopLevelItem(list.currentItem()), 1);
}

TEST_F(WindowTest, ViewCommandsShowOneRulerUnitAndFitTheWindow)
{
    Open({800, 600});
    document->resize(500, 500);
    auto* const ruler = document->findChild<QWidget*>("kvRuler1");
    main.RunItem("N360");
    main.RunItem("N361");
    EXPECT_FALSE(main.Item("N360")->isChecked());
    EXPECT_TRUE(ruler->isVisible());
    main.RunItem("N409");
    EXPECT_FALSE(ruler->isVisible());
    main.RunItem("N352");
    EXPECT_EQ(document->qzImg->View.width, document->View().viewport()->width());
    EXPECT_EQ(document->View().Corner().x, 0);
    main.RunItem("N351");
    EXPECT_EQ(document->qzImg->ZoomValue, 1);

    Open({1000, 750}); // nearly the window's shape: both scroll bars stay
    main.RunItem("N352");
    QCoreApplication::processEvents();
    EXPECT_LE(img->View.width, document->View().viewport()->width());
    EXPECT_LE(img->View.height, document->View().viewport()->height());
}
