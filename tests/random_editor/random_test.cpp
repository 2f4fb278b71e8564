#include "support/monkey.h"
#include "support/window_test.h"

#include <QMenuBar>

using namespace kvimage;

TEST_F(WindowTest, SurvivesARandomUser)
{
    TMonkey monkey(main, 1, 40);
    monkey.Avoided = {"E1Click"};
    while (monkey.Next())
        monkey.PickItem(*main.menuBar());
    EXPECT_GT(monkey.Reached("accepted"), 3);
}
