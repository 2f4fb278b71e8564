// Files of the versions that nobody writes any more, put together field by field.

#include "codecs/bmp.h"
#include "formats/layered_files.h"
#include "platform/files.h"
#include "raster/planes.h"
#include "support/golden.h"
#include "text3d/text_layers.h"

#include <gmock/gmock.h>

#include <QDateTime>
#include <QTemporaryDir>

namespace
{
// Where a version keeps a field of its layer record; 0 when it has none.
struct TLayout
{
    int version, size;
    int state, shadowon, strokeon, gradienton;
    // The length of the stroke's stream is given from the start of the stroke's settings, unlike
    // the other places, which count from the start of the record.
    int shadow, stroke, strokelength, gradient, notstyletm, group;
};
// A version is looked up at version - 256, so the rows must stay in order and without gaps.
constexpr TLayout Layouts[] = {
    {256, 2528, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0},
    {257, 2856, 0, 2308, 2318, 0, 2320, 2808, 28, 0, 2848, 0},
    {258, 4392, 2304, 2309, 2319, 2317, 2324, 3496, 28, 2648, 4380, 0},
    {259, 8440, 2304, 2309, 2319, 2317, 2324, 6872, 704, 6024, 8428, 0},
    {260, 8440, 2304, 2309, 2319, 2317, 2324, 6872, 704, 6024, 8428, 8432},
    {261, 8440, 2304, 2309, 2319, 2317, 2324, 6872, 704, 6024, 8428, 8432},
};
// The same in all of them.
constexpr int Kind = 17, Left = 20, Opacity = 32, Mode = 40, Text = 44, Shape = 2168, Shown = 2292;
constexpr int Masked = 2293, DataLength = 2296, MaskLength = 2300;

// A record filled with zeros whose fields are written over at their places, with any streams added
// at the end.
struct TBytes : QByteArray
{
    explicit TBytes(int size) : QByteArray(size, '\0') {}

    // A place of 0 means that the version lacks the field, and nothing is written. So one test can
    // set every field for all versions, but nothing can be put at the very start this way.
    template <class T> void Put(int at, const T& value)
    {
        if (at > 0)
            replace(at, sizeof value, reinterpret_cast<const char*>(&value), sizeof value);
    }
    // The length goes into one byte before the text. As many bytes are replaced as are written, so
    // the fields behind do not move.
    void PutText(int at, const QByteArray& text) { replace(at, 1 + text.size(), char(text.size()) + text); }
    // Behind the record, which keeps its length.
    void AddStream(int at, const TBitmap& picture)
    {
        // The length goes into the record and the bitmap behind all that is there already. The
        // streams therefore lie in the order of the calls: pixels, mask, shadow, stroke.
        const QByteArray stream = WriteBmp(picture);
        Put(at, int(stream.size()));
        append(stream);
    }
};

TBytes Head(const TLayout& layout, uint8_t layers)
{
    TBytes head(1044);
    head.replace(0, 3, "KVL");
    head.Put(4, uint16_t(layout.version));
    head.Put(8, TPoint{40, 30});
    head.Put(24, layers);
    // There is no thumbnail, so the first layer follows the head directly.
    head.Put(36, 1044);
    head.PutText(40, "title");
    // The resolution, then the number of guides and the guides themselves. They are written for
    // every version, also for those whose reader ignores them.
    head.Put(224, 150);
    head.Put(228, 1);
    head.Put(232, TGuide{1, 7});
    return head;
}

TBytes Layer(const TLayout& layout, TLayerKind kind)
{
    TBytes layer(layout.size);
    layer.Put(Kind, kind);
    layer.Put(Opacity, 0.5);
    layer.Put(Shown, true);
    // Texts and shapes are drawn from their record, so only pictures bring pixels.
    if (kind == lkRaster)
        layer.AddStream(DataLength, Joined(PictureOf("P(12,9)").colors, PictureOf("P(12,9)").alpha, 1));
    return layer;
}

// To be called after Layer and before other streams are added, since the mask lies right behind
// the pixels. It has the size of the picture, 12 by 9.
void AddMask(TBytes& layer)
{
    layer.Put(Masked, true);
    layer.AddStream(MaskLength, PictureOf("N(12,9,1)").colors);
}

struct OldVersions : testing::Test
{
    // The date matters because the reader of some versions goes by the age of the file. It can
    // only be set on an open file, and after the bytes are written, which would set it anew.
    bool Load(const QByteArray& bytes, QDate saved = {2020, 1, 1})
    {
        QFile file(folder.filePath("a.kvl"));
        img = std::make_unique<TqzImageVcl>();
        return ReplaceFile(file.fileName(), bytes) && file.open(QIODevice::ReadWrite) &&
               file.setFileTime(saved.startOfDay(), QFileDevice::FileModificationTime) &&
               LoadkvlFile(*img, file.fileName());
    }

    QTemporaryDir folder;
    std::unique_ptr<TqzImageVcl> img;
};
}

TEST_F(OldVersions, EachBringsWhatItKeeps)
{
    // Shadow and stroke differ in size from each other and from the layer, so a mixed-up stream
    // would be noticed.
    const TBitmap shadow = PictureOf("N(20,17,2)").alpha, stroke = PictureOf("N(18,15,3)").alpha;
    const auto drawn = std::make_unique<TqzImageVcl>();
    ASSERT_TRUE(drawn->CreatePicLayers(true, clWhite, 24, 40, 30) &&
                CreateLineLayer(*drawn, 3, 4, 30, 20, 0xFF, 3, psSolid));
    for (const TLayout& at : Layouts) {
        SCOPED_TRACE(at.version);
        TBytes styled = Layer(at, lkRaster), line = Layer(at, lkLine);
        // The name is stored in the Chinese code page with two bytes a character; this one is read
        // back as "图".
        styled.PutText(0, "\xCD\xBC");
        styled.Put(Left, TPoint{-4, 8});
        styled.Put(Mode, uint8_t(16));
        AddMask(styled);
        for (const int on : {at.state, at.shadowon, at.strokeon, at.gradienton, at.notstyletm})
            styled.Put(on, true);
        styled.Put(at.group, 0x58580005);
        // A place added to 0 would no longer be 0, and Put would write into the middle of another
        // field. So versions without effects must be left out here.
        if (at.shadow) {
            styled.Put(at.shadow + 12, 120);
            styled.AddStream(at.shadow + 40, shadow);
            styled.Put(at.stroke + 16, 0x123456);
            styled.AddStream(at.stroke + at.strokelength, stroke);
        }
        // The record of a line that was really drawn, so that the reader's drawing can be compared
        // with the original below.
        line.Put(Shape, drawn->Layers[1].nGraphic);
        ASSERT_TRUE(Load(Head(at, 2) + styled + line));

        EXPECT_EQ(img->nfiletitle, at.version >= 257 ? "title" : "");
        EXPECT_EQ(img->PicDPI, at.version >= 260 ? 150 : 96);
        // The comparison serves as the length of the vector: one guide from version 260 on, none
        // before.
        EXPECT_EQ(img->CKLines, (std::vector(at.version >= 260, TGuide{1, 7})));
        const TqzLayer& layer = img->Layers[0];
        EXPECT_EQ(std::tie(layer.nName, layer.lx, layer.ly, layer.Transparency, layer.AC),
                  std::tuple(QString("图"), -4, 8, 0.5, 16));
        EXPECT_EQ(Fingerprint(layer.mark8), Fingerprint(PictureOf("P(12,9)").alpha));
        EXPECT_EQ(Fingerprint(layer.Mark), Fingerprint(PictureOf("N(12,9,1)").colors));
        EXPECT_EQ(layer.nState, at.state ? 1 : 0);
        EXPECT_EQ(layer.nLayerGroup, at.group ? 5 : 0);
        EXPECT_EQ(layer.nNotStyleTm, at.notstyletm != 0);
        // No stream was given for the gradient. The reader makes its bitmap itself, as wide as the
        // layer.
        EXPECT_EQ(layer.nShadeAddBmp.Width(), at.gradient ? 12 : 0);
        if (at.shadow) {
            EXPECT_EQ(layer.nProjectionset.nAngle, 120);
            EXPECT_EQ(layer.nDrawFrameSet.nColor, 0x123456);
            EXPECT_EQ(Fingerprint(layer.nProjectionBmp), Fingerprint(shadow));
            EXPECT_EQ(Fingerprint(layer.nDrawFrameBmp), Fingerprint(stroke));
        }
        EXPECT_EQ(Fingerprint(img->Layers[1].mark8), Fingerprint(drawn->Layers[1].mark8));
    }
}

// What lies around the letters follows them when they were drawn with another font, in some versions also
// when the file is old.
TEST_F(OldVersions, MasksFollowTextsInOtherFonts)
{
    const QByteArray song = "\xCB\xCE\xCC\xE5"; // always counts as installed
    const struct
    {
        int version;
        QByteArray font;
        // The last day that counts as old is 30 October 2006, and only version 259 looks at it. A
        // missing font matters in 260 but not in 258.
        QDate saved;
        bool follows;
    } cases[] = {
        {258, "No such font", QDate(2020, 1, 1), false}, {259, song, QDate(2006, 10, 30), true},
        {259, song, QDate(2006, 10, 31), false},         {260, song, QDate(2006, 10, 30), false},
        {260, "No such font", QDate(2020, 1, 1), true},
    };
    for (const auto& [version, font, saved, follows] : cases) {
        const TLayout& layout = Layouts[version - 256];
        TBytes text = Layer(layout, lkText);
        // Writes four bytes, as the closing zero belongs to the literal.
        text.Put(Text, "ABC");
        text.PutText(Text + 2001, font);
        text.Put(Text + 2108, 40); // its size
        AddMask(text);
        ASSERT_TRUE(Load(Head(layout, 1) + text, saved));
        const TqzLayer& layer = img->Layers[0];
        // The letters must come out wider than the stored mask, or its width could not tell
        // whether it was made anew.
        EXPECT_GT(layer.Width(), 12);
        EXPECT_EQ(layer.Mark.Width(), follows ? layer.Width() : 12) << version << " " << font.data();
    }
}

TEST_F(OldVersions, CountsAndIndexesStayWithinTheirArrays)
{
    const TLayout& at = Layouts[5];
    TBytes head = Head(at, 2), layer = Layer(at, lkRaster);
    // There are only two layers, so the index is brought to the last one, 1.
    head.Put(25, uint8_t(9)); // the current layer
    head.Put(224, 0);
    head.Put(228, 5000);
    // An unknown mode falls back to 0, not to the nearest known one.
    layer.Put(Mode, uint8_t(33));
    // One more point than there is room for becomes 51, and the -1 below becomes 0. The 1000
    // colors of the gradient are held to 51 as well.
    layer.Put(at.shadow + 48, 52);
    layer.Put(at.stroke + 32, -1);
    layer.Put(at.gradienton, true);
    layer.Put(at.gradient + 8, 1000);
    ASSERT_TRUE(Load(head + layer + layer));
    EXPECT_EQ(img->CurrID, 1);
    EXPECT_EQ(img->PicDPI, 96);
    EXPECT_EQ(img->CKLines.size(), 101u);
    EXPECT_EQ(img->Layers[0].AC, 0);
    EXPECT_EQ(img->Layers[0].nProjectionset.nPtsCnt, 51);
    EXPECT_EQ(img->Layers[0].nDrawFrameSet.nPtsCnt, 0);
    EXPECT_EQ(img->Layers[0].nShadeAddSet.nColors.nCount, 51);
}
