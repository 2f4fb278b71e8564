#include "animator/main_window.h"

#include <gmock/gmock.h>

#include <QAction>
#include <QMenuBar>

TEST(MainWindow, ShowsItsMenusAndCloses)
{
    kvatmake::TForm1 main;
    EXPECT_EQ(main.menuBar()->actions().size(), 6);
    ASSERT_TRUE(main.Item("C2") && main.Item("A6"));
    EXPECT_TRUE(main.Item("C2")->isEnabled());
    main.show();
    main.Item("C2")->trigger();
    EXPECT_FALSE(main.isVisible());
}
