#include "ui/file_list.h"

#include <gmock/gmock.h>

TEST(FileList, MovesAndRemovesSelectedRows)
{
    TFileList list(nullptr);
    for (const char* path : {"/a/0.gif", "/a/1.jpg", "/b/2.kvl", "/b/3.wmf", "/a/1.jpg"}) {
        list.AddFileToLst(path);
        EXPECT_FALSE(GetFileIcon(path).pixmap(16).isNull());
    }
    EXPECT_FALSE(list.RemoveSelected());
    list.selectRow(1);
    list.MoveSelected(-1);
    list.MoveSelected(-1);
    EXPECT_EQ(list.Files(), (QStringList{"/a/1.jpg", "/a/0.gif", "/b/2.kvl", "/b/3.wmf", "/a/1.jpg"}));
    list.setRangeSelected({4, 0, 4, 1}, true);
    list.MoveSelected(1);
    EXPECT_TRUE(list.RemoveSelected());
    EXPECT_EQ(list.Files(), (QStringList{"/a/0.gif", "/b/2.kvl", "/b/3.wmf"}));
}
