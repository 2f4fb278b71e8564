/*
 * Checks the gradients that the user keeps in Colors.ini, one numbered section for each and their
 * number under "Application". Both tests write the same file in the user's data folder and remove
 * it at the end, so they cannot run side by side.
 */
#include "formats/gradient_file.h"
#include "platform/files.h"
#include "platform/settings.h"

#include <gmock/gmock.h>

#include <QTemporaryDir>

TEST(Gradient, ADamagedSectionHidesAndCostsNoOther)
{
    const QString path = UserDataPath() + "Colors.ini";
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    // Sections 2 and 3 have counts that cannot be true and are passed over, which leaves 1 and 4
    // as the two gradients.
    file.write("[Application]\nCount=2000000000\n"
               "[1]\nCount=2\nColor1=255\nLength1=5000\nColor2=65280\n"
               "[2]\nCount=2000000000\nColor1=7\nLength1=5000\nColor2=8\n"
               "[3]\nCount=-4\n"
               "[4]\nCount=2\nColor1=9\nLength1=5000\nColor2=10\n");
    file.close();
    const std::vector<TGradient> gradients = UserGradients();
    ASSERT_EQ(gradients.size(), 2u);
    ASSERT_EQ(gradients[0].size(), 2u);
    EXPECT_EQ(gradients[0][0].Color, 255);
    // Lengths are stored in ten-thousandths, so 5000 is 0.5.
    EXPECT_EQ(gradients[0][0].Length, 0.5);
    EXPECT_EQ(gradients[1][0].Color, 9);
    EXPECT_EQ(AddUserGradient({{1, 0, 1}, {2}}), -1);
    // The number counts the readable gradients from 1, so 2 means section 4. The gradient just
    // added moves from section 5 to 4, while the damaged section 2 stays where it is.
    ASSERT_TRUE(DeleteUserGradient(2));
    EXPECT_THAT(TIni(path).Sections(), testing::ElementsAre("Application", "1", "2", "3", "4"));
    EXPECT_EQ(IniReadInt("2", "Color1", 0, path), 7);
    EXPECT_EQ(IniReadInt("4", "Color1", 0, path), 1);
    EXPECT_EQ(UserGradients().size(), 2u);
    EXPECT_TRUE(ReadGradients("/nowhere.ini").empty());
    QFile::remove(path);
}

TEST(Gradient, TheUsersListHasNoTwinsAndNoGaps)
{
    const QString file = UserDataPath() + "Colors.ini";
    const auto gradient = [](TColor first, double last) {
        return TGradient{{first, 0, 0.002}, {clWhite, 0, last}};
    };
    for (const TColor color : {1, 2, 3, 4})
        EXPECT_EQ(AddUserGradient(gradient(color, 1)), -1);
    // The length behind the last color does not count, so this is the third gradient again. Its
    // number is returned, whereas -1 tells that a gradient was added.
    EXPECT_EQ(AddUserGradient(gradient(3, 0.5)), 3);
    EXPECT_FALSE(DeleteUserGradient(5));
    ASSERT_TRUE(DeleteUserGradient(2));
    EXPECT_THAT(TIni(file).Sections(), testing::ElementsAre("Application", "1", "2", "3"));
    EXPECT_EQ(IniReadInt("Application", "Count", 0, file), 3);
    EXPECT_EQ(IniReadInt("2", "Color1", 0, file), 3);
    EXPECT_EQ(IniReadInt("2", "Length1", 0, file), 20);
    QFile::remove(file);
}
