/*
 * Saves a document to a snapshot file, strips the document and expects loading to restore it,
 * judged by the facts taken before. It then flips a bit, shortens the file and deletes it; each of
 * these loads must fail and leave the document alone.
 */
#include "formats/snapshot.h"
#include "support/facts.h"
#include "support/golden.h"

#include <gmock/gmock.h>

#include <QFile>
#include <QTemporaryDir>

// What a layered file would drop or cut comes back too.
TEST(Snapshot, BringsBackEverything)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath("step");
    const auto img = FullDocument();
    TqzLayer& layer = img->Layers[1];
    layer.nName = QString(80, QChar(u'名'));
    layer.nOutBevel = layer.nBlare = layer.nRed = true;
    layer.nBlareSet.nSize = 12;
    img->Layers[2].nName = "日历";
    img->Layers[2].nGraphic.nPenWidth = 1;
    img->nfilememo = QString(300, QChar(u'记'));
    const TFacts saved = FactsOf(*img);
    TSnapshot snapshot;
    ASSERT_TRUE(snapshot.Save(*img, file));
    EXPECT_EQ(Difference(saved, FactsOf(*img)), "");

    img->FreePicLayers();
    img->nfilememo.clear();
    img->SelRgn = {};
    ASSERT_TRUE(snapshot.Load(*img));
    EXPECT_EQ(Difference(saved, FactsOf(*img)), "");
    EXPECT_EQ(img->Layers[1].nBlareSet.nSize, 12);

    // A damaged file changes nothing.
    QFile bytes(file);
    ASSERT_TRUE(bytes.open(QIODevice::ReadWrite));
    const qint64 size = bytes.size();
    bytes.seek(size / 2);
    char byte;
    bytes.getChar(&byte);
    bytes.seek(size / 2);
    bytes.putChar(byte ^ 1);
    // The snapshot opens the file by itself, so the changed byte must leave this QFile's buffer
    // first.
    bytes.flush();
    // The new name sets the document apart from the snapshot, so a load that gets partly through
    // would show.
    img->Layers[0].nName = "now";
    const TFacts now = FactsOf(*img);
    EXPECT_FALSE(snapshot.Load(*img));
    EXPECT_EQ(Difference(now, FactsOf(*img)), "");
    bytes.resize(size - 1);
    EXPECT_FALSE(snapshot.Load(*img));
    bytes.remove();
    EXPECT_FALSE(snapshot.Load(*img));
    EXPECT_EQ(Difference(now, FactsOf(*img)), "");
}
