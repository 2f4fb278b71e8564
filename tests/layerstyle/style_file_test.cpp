/*
 * Saves layer styles, loads them into a second image and compares file bytes and drawn pictures.
 * The fixture holds two images, styled and other, and one temporary path that both Saved and Loads
 * write to. A typical test calls UseAll on styled and Reset on other, then loads what was saved.
 * Others change bytes at known places to see them refused or held in range, draw effects in
 * pieces, or check gradients and the rebuilding of effect bitmaps.
 */
#include "formats/layered_files.h"
#include "layerstyle/effects.h"
#include "layerstyle/layer_style.h"
#include "layerstyle/style_file.h"
#include "platform/files.h"
#include "support/golden.h"
#include "support/test_data.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QFile>
#include <QTemporaryDir>

namespace
{
// path is built from folder, so folder has to stay declared before it. Reset gives an image a
// white 20 x 16 layer with a mask, and on a used image it takes the old effects away.
class StyleFile : public testing::Test
{
protected:
    StyleFile() { Reset(styled); }

    static void Reset(TqzImageVcl& img)
    {
        img.CreatePicLayers(true, clWhite, 24, 20, 16);
        img.Layers[0].mark8 = PictureOf("D(20,16)").alpha;
    }

    // Every effect, with a contour, a pattern with alpha and gradients.
    void UseAll()
    {
        std::array<uint8_t, 256> table = TableOf("lin(3,7)");
        const TPoint points[] = {{0, 255}, {255, 0}};
        const TContour contour{true, points, table};
        // The third number is the share of the way to the next stop, so the last stop has 0.
        const TColorListRcd stops[] = {{0x204080, 0, 0.25}, {0x80FF00, 0, 0.75}, {0xFFFFFF, 0, 0}};
        TBitmap pattern = PictureOf("N(7,5,3)").colors;
        pattern.SetBits(32);
        pattern.Pixels32(1)[2].a = 200;
        TqzLayer& layer = styled.Layers[0];
        layer.Transparency = 0.8;
        layer.AC = 9;
        layer.nNotStyleTm = true;
        layer.nColorAddSet = {3, {}, 0x1020FF, 40, {}, 0};
        layer.nColorAdd = true;
        EXPECT_TRUE(SetLayerProjection1(styled, 0, 9, 75, 3, -2, 1, 3, 0x203040, contour));
        EXPECT_TRUE(SetLayerInnerProjection(styled, 0, 9, 75, 1, 1, 0, 2, 0x203040, contour));
        EXPECT_TRUE(SetLayerOutLight(styled, 0, 16, 50, 0, 4, 0xC0FFFF, contour));
        EXPECT_TRUE(SetLayerInnerLight(styled, 0, 16, 50, 2, 2, 0xC0FFFF, contour));
        EXPECT_TRUE(SetLayerInnerBevel(styled, 0, 16, 9, 70, 60, 2, 2, 0, 3, clWhite, clBlack, contour));
        EXPECT_TRUE(SetLayerDrawFrame(styled, 0, 0, 100, 1, 2, 0x0000C0, contour));
        // The gradient belongs to the stroke and its bitmap takes the stroke's size, so the stroke
        // is set first.
        EXPECT_TRUE(SetLayerShadeFrameBmp(styled, 0, 4, stops, true, 30));
        EXPECT_TRUE(SetLayerShade(styled, 0, 0, 50, 1, stops, false, 0));
        EXPECT_TRUE(SetLayerDesign(styled, 0, 0, 30, pattern));
    }

    QByteArray Saved(const TqzImageVcl& img)
    {
        EXPECT_TRUE(SaveLayerStyle(img, 0, path));
        QFile file(path);
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        return file.readAll();
    }

    bool Loads(TqzImageVcl& img, const QByteArray& bytes)
    {
        EXPECT_TRUE(ReplaceFile(path, bytes));
        return LoadLayerStyle(img, 0, path);
    }

    static QString Shown(TqzImageVcl& img)
    {
        EXPECT_TRUE(img.UpdateShowBmp());
        return Fingerprint(img.ShowBmp);
    }

    QTemporaryDir folder;
    QString path = folder.filePath("a.style");
    TqzImageVcl styled, other;
};

// Where the records of version 259 begin.
constexpr int Shadow = 25, Glow = 14 + 10 + 2 * 729 + 1,
              Gradient = 14 + 10 + 2 * 729 + 2 * 721 + 741 + 713 + 17 + 49 + 1;
}

TEST_F(StyleFile, ComesBackByteForByte)
{
    UseAll();
    const QByteArray written = Saved(styled);
    Reset(other);
    ASSERT_TRUE(Loads(other, written));
    EXPECT_EQ(Saved(other), written);
    EXPECT_EQ(Shown(other), Shown(styled));

    // Another style takes all of it away again.
    Reset(styled);
    ASSERT_TRUE(Loads(other, Saved(styled)));
    EXPECT_EQ(Shown(other), Shown(styled));
    EXPECT_TRUE(other.Layers[0].nProjectionBmp.Empty() && other.Layers[0].nDesignBmp.Empty() &&
                other.Layers[0].nShadeFrameBmp.Empty());
}

TEST_F(StyleFile, LeavesTheLayerAloneWhenTheFileIsBad)
{
    UseAll();
    const QByteArray good = Saved(styled);
    Reset(other);
    // A glow of its own gives other something to lose if a refused file is applied in part.
    ASSERT_TRUE(SetLayerOutLight(other, 0, 0, 100, 1, 2, 0x00FF00, {}));
    const QByteArray before = Saved(other);
    const QString shown = Shown(other);
    // Loads must come first: Saved then writes over the same path, and shows whether the layer is
    // still as before.
    const auto refused = [&](const QByteArray& bytes) {
        return !Loads(other, bytes) && Saved(other) == before && Shown(other) == shown;
    };
    for (qsizetype length = 0; length < good.size(); length += 97)
        EXPECT_TRUE(refused(good.first(length))) << length;
    const std::pair<int, int32_t> values[] = {
        {Shadow + 24, -1}, {Shadow + 24, 0x7FFFFFFF}, {Shadow + 20, -5}, {Shadow + 48, 52},
        {Glow + 40, -1},   {Gradient + 8, 52},        {Gradient + 8, -1}};
    for (const auto& [place, value] : values) {
        QByteArray bad = good;
        std::memcpy(bad.data() + place, &value, sizeof value);
        EXPECT_TRUE(refused(bad)) << place << " " << value;
    }

    QString message;
    other.OnCallMessageBox = [&](const QString& text, int) { message = text; };
    QByteArray newer = good;
    // Version 259 is 0x0103, so a low byte of 4 makes it 260.
    newer[12] = 4;
    EXPECT_TRUE(refused(newer));
    EXPECT_TRUE(message.startsWith("要读取的样式列表文件版本过高"));
}

TEST_F(StyleFile, RefusesADocumentWhoseEffectsCannotBeBuilt)
{
    UseAll();
    for (const int size : {3, -1, 1 << 30}) {
        // Written straight into the settings, past SetLayerProjection1, so it is loading that has
        // to deal with the number when it rebuilds the effect.
        styled.Layers[0].nProjectionset.nSize = size;
        ASSERT_TRUE(SaveTokvlFile(styled, path, "", "", "", ""));
        EXPECT_EQ(LoadkvlFile(other, path), size >= 0); // a huge size is held to 1000
    }
}

TEST_F(StyleFile, HoldsModesAndOpacities)
{
    UseAll();
    QByteArray odd = Saved(styled);
    // Values out of range are mended here, not refused: modes 33 and 40 become 0, and an opacity
    // of 250 becomes 100.
    odd[22] = 33;
    odd[Shadow] = 40;
    odd[Shadow + 8] = char(250);
    Reset(other);
    ASSERT_TRUE(Loads(other, odd));
    EXPECT_EQ(other.Layers[0].AC, 0);
    EXPECT_EQ(other.Layers[0].nProjectionset.nMode, 0);
    EXPECT_EQ(other.Layers[0].nProjectionset.nTransparency, 100);
}

TEST_F(StyleFile, PassesThroughAStream)
{
    UseAll();
    Reset(other);
    QBuffer stream;
    stream.open(QIODevice::ReadWrite);
    stream.write("before");
    ASSERT_TRUE(SaveLayerStyleToStream(styled, 0, stream));
    ASSERT_TRUE(LoadLayerStyleFromStream(other, 0, stream));
    // Six is the length of "before": the position is back where the style begins, not at the start
    // of the stream or behind the style.
    EXPECT_EQ(stream.pos(), 6);
    EXPECT_EQ(Saved(other), Saved(styled));
}

TEST_F(StyleFile, TakesOlderVersionsFromAStreamToo)
{
    const QString name = TestData("styles/v258-stroke.style");
    QFile stream(name);
    ASSERT_TRUE(stream.open(QIODevice::ReadOnly));
    Reset(other);
    ASSERT_TRUE(LoadLayerStyle(styled, 0, name) && LoadLayerStyleFromStream(other, 0, stream));
    EXPECT_EQ(Saved(other), Saved(styled));
}

TEST_F(StyleFile, DrawsAWideLayerInPiecesAsInOne)
{
    const TPlanes planes = PictureOf("D(1300,12)");
    TqzLayer& layer = styled.Layers[0];
    layer.Data = planes.colors;
    layer.mark8 = planes.alpha;
    layer.lx = -37;
    layer.ly = 3;
    // The layer's picture, mask and size come first, since the effects are built to fit them.
    UseAll();
    for (const int bits : {24, 32}) {
        for (int effect = efProjection; effect <= efInnerBevel; ++effect) {
            TBitmap ground = PictureOf("N(1280,16,5)").colors;
            ground.SetBits(bits);
            TBitmap whole = ground, pieces = ground;
            DrawEffect(TEffect(effect), styled, whole, 0, whole.Box());
            // Tiles of 301 x 9 meet without overlapping, so no pixel is blended twice. The last
            // ones reach to column 1505 and row 18, past the 1280 x 16 ground, and must be
            // clipped.
            for (int x = 0; x < pieces.Width(); x += 301)
                for (const int y : {0, 9})
                    DrawEffect(TEffect(effect), styled, pieces, 0, {x, y, x + 301, y + 9});
            // Without this check an effect that draws nothing would pass the next one.
            EXPECT_NE(Fingerprint(whole), Fingerprint(ground)) << effect;
            EXPECT_EQ(Fingerprint(pieces), Fingerprint(whole)) << effect;
        }
    }
}

TEST_F(StyleFile, KeepsAGradientForAStrokeThatIsOff)
{
    UseAll();
    // Switch and bitmap go, the gradient's settings stay. Loading must keep them without building
    // a bitmap for a stroke that isn't there.
    styled.Layers[0].nDrawFrame = false;
    styled.Layers[0].nDrawFrameBmp = {};
    const QByteArray written = Saved(styled);
    Reset(other);
    ASSERT_TRUE(Loads(other, written));
    EXPECT_TRUE(other.Layers[0].nShadeFrameAdd && other.Layers[0].nShadeFrameBmp.Empty());
    EXPECT_EQ(Shown(other), Shown(styled));
    EXPECT_EQ(Saved(other), written);
}

TEST(LayerStyleGradient, MirrorsUnequalStretchesAndFoldsSurplusStops)
{
    TqzImageVcl img;
    img.CreatePicLayers(true, clWhite, 24, 101, 1);
    const TBitmap& gradient = img.Layers[0].nShadeAddBmp;
    const std::vector<TColorListRcd> stops{{0x0000FF, 0, 0.2}, {0x00FF00, 0, 0.8}, {0xFF0000, 0, 0}};
    ASSERT_TRUE(SetLayerShade(img, 0, 0, 100, 0, stops, true, 0));
    EXPECT_EQ(gradient.Color(0, 0), 0xFF0000);
    // With 101 pixels a column is one percent. Green lies 0.2 from the first stop, so mirroring
    // puts it at column 80.
    EXPECT_GT(GreenOf(gradient.Color(80, 0)), 250);
    EXPECT_EQ(gradient.Color(100, 0), 0x0000FF);

    std::vector<TColorListRcd> many(53, {0, 0, 1 / 52.0});
    many.back() = {clWhite, 0, 0};
    ASSERT_TRUE(SetLayerShade(img, 0, 0, 100, 0, many, false, 0));
    const TColorListRcdEx& stored = img.Layers[0].nShadeAddSet.nColors;
    EXPECT_EQ(stored.nCount, 51);
    // Of 53 stops 51 are kept. The first 49 stretches stay at 1/52 and the last takes the
    // remaining three, so the sum is still 1.
    EXPECT_DOUBLE_EQ(stored.Corlst[49].Length, 3 / 52.0);
    EXPECT_EQ(stored.Corlst[50].Color, clWhite);
}

TEST(LayerStylePattern, NeedsAPicture)
{
    TqzImageVcl img;
    img.CreatePicLayers(true, clWhite, 24, 4, 4);
    EXPECT_FALSE(SetLayerDesign(img, 0, 0, 100, TBitmap()));
    EXPECT_FALSE(img.Layers[0].nDesignAdd);
}

TEST(LayerStyleRebuild, FollowsTheLayersSize)
{
    TqzImageVcl img;
    img.CreatePicLayers(true, clWhite, 24, 10, 10);
    TqzLayer& layer = img.Layers[0];
    const std::vector<TColorListRcd> stops{{clBlack, 0, 1}, {clWhite, 0, 0}};
    ASSERT_TRUE(SetLayerDrawFrame(img, 0, 0, 100, 0, 3, clBlack, {}));
    ASSERT_TRUE(SetLayerShadeFrameBmp(img, 0, 0, stops, false, 0));
    ASSERT_TRUE(SetLayerShade(img, 0, 0, 100, 0, stops, false, 0));
    layer.Data.SetSize(14, 12);
    layer.mark8.SetSize(14, 12);
    ASSERT_TRUE(RefLayerStyle(img, 0));
    EXPECT_EQ(layer.nShadeAddBmp.Box(), layer.Data.Box());
    // The stroke's bitmap is 12 larger both ways than the 14 x 12 layer, four times the stroke's
    // size of 3.
    EXPECT_EQ(layer.nDrawFrameBmp.Box(), (TRect{0, 0, 26, 24}));
    EXPECT_TRUE(layer.nShadeFrameBmp.SameSize(layer.nDrawFrameBmp));
    EXPECT_FALSE(layer.nProjection);
}
