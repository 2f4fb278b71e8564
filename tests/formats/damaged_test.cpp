// Small files that ask for far too much.

#include "codecs/pictures.h"
#include "formats/layered_files.h"
#include "formats/selection_file.h"
#include "layerstyle/style_file.h"
#include "model/places.h"
#include "support/test_data.h"
#include "text3d/text_layers.h"

#include <gmock/gmock.h>

#include <QTemporaryDir>

namespace
{
// Each test starts from a document with one white layer of 8 by 8, so a refused file shows in a
// LayerCount that is still 1.
struct Damaged : testing::Test
{
    Damaged() { img.CreatePicLayers(true, clWhite, 24, 8, 8); }
    static QString File(const char* name) { return TestData("damaged/") + name; }

    // The owner has to stand before the reference, since members are initialized in the order of
    // their declaration. The same holds for folder and path.
    const std::unique_ptr<TqzImageVcl> owner = std::make_unique<TqzImageVcl>();
    TqzImageVcl& img = *owner;
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.kvl");
};
}

TEST_F(Damaged, FilesThatDrawTooMuchAreRefused)
{
    EXPECT_FALSE(ReadPicture(File("frame-far.gif")));
    EXPECT_FALSE(ReadPicture(File("fills-many.wmf")));
    EXPECT_FALSE(LoadkvlFile(img, File("shapes-huge.kvl")));
    EXPECT_FALSE(LoadLayerStyle(img, 0, File("shadow-huge.style")));
    EXPECT_EQ(img.LayerCount, 1);
}

TEST_F(Damaged, ValuesAreHeldToTheirRanges)
{
    LoadSaveSelrgn(img, File("points-none.sel")); // for the sanitizers
    ASSERT_TRUE(LoadkvlFile(img, File("guide-far.kvl")));
    EXPECT_EQ(img.CKLines.at(0).Pos, MaxPlace);
    img.ZoomValue = 16;
    // The largest place, zoomed 16 times, must come out larger and not wrap around to something
    // negative.
    EXPECT_GT(img.GetZoomX(MaxPlace), MaxPlace);
}

TEST_F(Damaged, WhatIsSavedCanBeOpened)
{
    // INT_MIN has no positive counterpart in an int, so the move has to be limited without
    // negating it.
    img.MoveLayer(0, 0, INT_MIN, false);
    EXPECT_EQ(img.Layers[0].ly, -MaxPlace);
    // Written straight into the field, this value passes by the limit that MoveLayer applies. It
    // is back within MaxPlace after saving and loading.
    img.Layers[0].lx = 600'000'000;
    ASSERT_TRUE(CreateLineLayer(img, 0, 0, 6000, 6000, clBlack, 1, psSolid)); // beyond the reader's budget
    QString told;
    img.OnCallMessageBox = [&](const QString& text, int) { told = text; };
    ASSERT_TRUE(SaveTokvlFileWithZlib(img, path) && LoadkvlFile(img, path));
    EXPECT_TRUE(told.endsWith(img.Layers[1].nName));
    EXPECT_EQ(img.Layers[0].lx, MaxPlace);
    EXPECT_EQ(img.Layers[1].Width(), 6003);
}

TEST_F(Damaged, ADocumentOpensWithoutItsCutSelection)
{
    ASSERT_TRUE(img.SelAll(0) && SaveTokvlFile(img, path));
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const qint64 block = file.readAll().lastIndexOf("DLES");
    // The count starts at the tag: 20 leaves the tag and 16 bytes, 6 leaves two bytes behind it,
    // and 2 cuts the tag itself. The lengths must fall, because the same file is shortened each
    // time and a longer size would only pad it.
    for (const int kept : {20, 6, 2}) {
        ASSERT_TRUE(QFile::resize(path, block + kept));
        const auto read = std::make_unique<TqzImageVcl>();
        EXPECT_TRUE(LoadkvlFile(*read, path)) << kept;
        EXPECT_FALSE(read->SelRgn.nSeled);
    }
}
