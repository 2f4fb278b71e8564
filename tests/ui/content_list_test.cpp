/*
 * Builds a shipped and a user folder with pictures, a damaged file and files of other kinds, and
 * checks how they are joined, sorted, captioned and drawn as thumbnails.
 */
#include "codecs/pictures.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "ui/thumbnail_list.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(ContentList, JoinsShippedAndOwnFilesAndLeavesDamagedOnesOut)
{
    QTemporaryDir shipped;
    RegWriteStr("Path", "Sample", shipped.path());
    const QString own = UserFolder("Sample/b");
    for (const QString& folder : {own, shipped.filePath("b"), shipped.filePath("a")})
        ASSERT_TRUE(QDir().mkpath(folder));
    const QByteArray wide = WritePng(TBitmap(64, 32));
    for (const char* name : {"b/13.png", "b/8.PNG", "b/>1.png", "b/other.txt", "outside.png"})
        ASSERT_TRUE(ReplaceFile(shipped.filePath(name), wide));
    // Twenty bytes end within the first chunk of a PNG. The file still counts among the 4 listed
    // by name, but it cannot be read and gets no row.
    ASSERT_TRUE(ReplaceFile(shipped.filePath("b/9.png"), wide.left(20)));
    ASSERT_TRUE(ReplaceFile(own + "2.png", wide));

    EXPECT_EQ(ListCategories("Sample"), (QStringList{"a", "b"}));
    EXPECT_EQ(ListContent("Sample/b", {"*.png"}, TContentOf::Program).size(), 4);
    TThumbnailList list(nullptr, "List", 32);
    list.Fill(ListContent("Sample/b", {"*.png"}));
    QStringList captions;
    for (int row = 0; row < list.count(); row++)
        captions << list.item(row)->text();
    // User files are captioned with a leading >, which sorts first, and numbers sort by value, so
    // 8 precedes 13.
    EXPECT_EQ(captions, (QStringList{">1.png", ">2.png", "8.PNG", "13.png"}));
    EXPECT_EQ(list.Path(0), shipped.filePath("b/>1.png"));
    EXPECT_EQ(list.Path(1), own + "2.png");
    const QImage thumbnail = list.item(3)->icon().pixmap(32).toImage();
    // 64x32 shrinks to 32x16, leaving 8 clear rows above the picture.
    EXPECT_EQ(qAlpha(thumbnail.pixel(0, 7)), 0);
    EXPECT_EQ(qAlpha(thumbnail.pixel(0, 8)), 255);
}
