#include "codecs/bmp.h"
#include "codecs/gif.h"
#include "codecs/ico.h"
#include "codecs/jpeg.h"
#include "codecs/pictures.h"
#include "codecs/rex.h"
#include "support/golden.h"
#include "support/test_data.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

namespace
{
class PictureLayers : public testing::Test
{
protected:
    QTemporaryDir folder;
    std::unique_ptr<TqzImageVcl> owner = std::make_unique<TqzImageVcl>();
    TqzImageVcl& img = *owner;

    QString File(const QString& name, const QByteArray& bytes)
    {
        QFile file(folder.filePath(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
        return file.fileName();
    }
    void Layers(int count)
    {
        for (int i = 0; i < count; ++i)
            ASSERT_TRUE(img.AddLayerFromBitmap(TBitmap(2, 2)));
    }
    uint8_t Alpha(int x, int y) const { return img.Layers[img.CurrID].mark8.Row(y)[x]; }
    TColor Color(int x, int y) const { return img.Layers[img.CurrID].Data.Color(x, y); }
};

TBitmap WithAlpha(uint8_t alpha)
{
    TBitmap bitmap(2, 1, 32);
    bitmap.Pixels32(0)[0] = {30, 20, 10, alpha};
    bitmap.Pixels32(0)[1] = {60, 50, 40, 255};
    return bitmap;
}

// Three pixels, the first clear and the last painted in the background colour.
TGIFImage SmallGif(bool transparent, int frames = 1)
{
    TGIFImage gif;
    gif.Width = 3;
    gif.Height = 1;
    gif.BackgroundColor = ColorOf(1, 2, 3);
    TBitmap image(3, 1, 8);
    TPalette palette{ColorOf(7, 8, 9), ColorOf(4, 5, 6), ColorOf(1, 2, 3)};
    image.SetPalette(palette);
    for (int x = 0; x < 3; ++x)
        image.Row(0)[x] = uint8_t(x);
    gif.Frames.assign(frames, {.Image = image, .TransparentIndex = transparent ? 0 : -1});
    return gif;
}
}

TEST_F(PictureLayers, NamesAreChosenInOnePass)
{
    const struct
    {
        QStringList names;
        QString name;
    } cases[] = {
        {{"背景图层", "图层 1", "图层 2"}, "图层 3"},
        {{"背景图层", "图层 2", "图层 1"}, "图层 2"},
        {{"背景图层", "图层 1", "图层 3"}, "图层 2"},
    };
    for (const auto& c : cases) {
        img.FreePicLayers();
        Layers(3);
        for (int i = 0; i < 3; ++i)
            img.Layers[i].nName = c.names[i];
        ASSERT_TRUE(img.AddLayerFromBitmap(TBitmap(1, 1)));
        EXPECT_EQ(img.Layers[3].nName, c.name);
    }
}

TEST_F(PictureLayers, AFullStackRefusesMore)
{
    Layers(MaxLayers);
    img.CurrID = 5;
    EXPECT_FALSE(img.AddLayerFromBitmap(TBitmap(1, 1)));
    EXPECT_FALSE(img.AddLayerFromGIF(SmallGif(false)));
    EXPECT_EQ(img.LayerCount, MaxLayers);
    EXPECT_EQ(img.CurrID, 5);
}

TEST_F(PictureLayers, ContentDecidesBeforeTheExtension)
{
    const QByteArray bmp = WriteBmp(WithAlpha(100)), gif = WriteGif(SmallGif(true));
    const struct
    {
        QString path;
        TColor color;
        int alpha;
    } cases[] = {
        {File("a.bmp", bmp), ColorOf(10, 20, 30), 100},
        {File("unused.bmp", WriteBmp(TBitmap(2, 1, 32))), clWhite, 255},
        {File("unused.png", WritePng(TBitmap(2, 1, 32))), clWhite, 255},
        {File("png.jpeg", WritePng(WithAlpha(0))), clWhite, 255},
        {File("gif.png", gif), ColorOf(1, 2, 3), 0},
        {File("gif.rex", gif), ColorOf(1, 2, 3), 0},
        {File("opaque.gif", WriteGif(SmallGif(false))), ColorOf(7, 8, 9), 255},
        {File("a.png", WritePng(WithAlpha(100))), ColorOf(10, 20, 30), 100},
        {File("a.ico", WriteIco(WithAlpha(100))), ColorOf(10, 20, 30), 100},
        {File("a.rex", WriteRex(WithAlpha(77), TBitmap(1, 1))), -1, 77},
    };
    for (const auto& c : cases) {
        ASSERT_TRUE(img.AddLayerFromFile(c.path)) << c.path.toStdString();
        EXPECT_EQ(Alpha(0, 0), c.alpha) << c.path.toStdString();
        if (c.color >= 0) {
            EXPECT_EQ(Color(0, 0), c.color) << c.path.toStdString();
        }
    }
    const int count = img.LayerCount;
    EXPECT_FALSE(img.AddLayerFromFile(File("no.png", "no picture at all")));
    EXPECT_FALSE(img.AddLayerFromFile(folder.filePath("missing.bmp")));
    EXPECT_EQ(img.LayerCount, count);
}

TEST_F(PictureLayers, PicturesAndMasksAreTakenAsTheyLookOnWhite)
{
    ASSERT_TRUE(img.AddLayerFromPicture(WithAlpha(0)));
    EXPECT_EQ(Alpha(0, 0), 255);
    EXPECT_EQ(Color(0, 0), clWhite);
    EXPECT_FALSE(img.SetMarkFile(0, folder.filePath("missing.png")));
    EXPECT_FALSE(img.Layers[0].UseMark);
    ASSERT_TRUE(img.SetMarkFile(0, File("mask.png", WritePng(WithAlpha(0)))));
    EXPECT_EQ(img.Layers[0].Mark.Color(0, 0), clWhite);
    EXPECT_EQ(img.Layers[0].Mark.Color(1, 0), ColorOf(40, 50, 60));
}

TEST_F(PictureLayers, ACameraPictureIsTurnedForALayerButNotWhenOpened)
{
    // Orientation 6: a quarter turn clockwise.
    const QByteArray exif = QByteArray("Exif\0\0", 6) +
                            QByteArray::fromHex("49492A0008000000010012010300010000000600000000000000");
    const QString path = File("a.jpg", WriteJpeg(TBitmap(16, 8), {.App1 = exif}));
    ASSERT_TRUE(img.AddLayerFromFile(path));
    EXPECT_EQ(img.Layers[0].Width(), 8);
    ASSERT_TRUE(img.LoadPicture(path));
    EXPECT_EQ(img.PicWidth, 16);
    EXPECT_EQ(img.Layers[0].nName, "a.jpg");
}

TEST_F(PictureLayers, OpeningKeepsWhatSavingNeeds)
{
    TPalette grey = TBitmap::GreyPalette(), colored = grey;
    grey[0] = ColorOf(255, 0, 0);
    colored[9] = ColorOf(255, 0, 0);
    TBitmap indexed(3, 2, 8);
    const auto bmp = [&](const TPalette& palette) {
        indexed.SetPalette(palette);
        return WriteBmp(indexed);
    };
    int warnings = 0;
    img.OnCallMessageBox = [&](const QString&, int type) {
        warnings += type == 48;
        EXPECT_TRUE(img.ShowBmp.SameSize(img.Layers[0].Data)); // the window is painted behind the box
    };
    const struct
    {
        const char* name;
        QByteArray bytes;
        int back, bits, alpha;
        bool greypalette;
        int warnings;
    } cases[] = {
        {"grey.bmp", bmp(grey), 2, 8, 255, true, 0},
        {"colored.bmp", bmp(colored), 2, 8, 255, false, 0},
        {"alpha.bmp", WriteBmp(WithAlpha(9)), 0, 32, 9, false, 0},
        {"plain.gif", WriteGif(SmallGif(false)), 1, -1, 255, false, 0},
        {"clear.gif", WriteGif(SmallGif(true)), 0, -1, 0, false, 0},
        {"moving.gif", WriteGif(SmallGif(false, 3)), 1, -1, 255, false, 1},
        {"jpeg.bmp", WriteJpeg(TBitmap(8, 8)), 2, -1, 255, false, 0},
        {"png.ico", WritePng(WithAlpha(9)), 0, -1, 9, false, 0},
    };
    for (const auto& c : cases) {
        warnings = 0;
        ASSERT_TRUE(img.LoadPicture(File(c.name, c.bytes))) << c.name;
        EXPECT_EQ(img.BackType, c.back) << c.name;
        EXPECT_EQ(Alpha(0, 0), c.alpha) << c.name;
        if (c.bits > 0) {
            EXPECT_EQ(img.BmpPixelF, c.bits) << c.name;
            EXPECT_EQ(img.bmphd8bit && c.bits == 8, c.greypalette) << c.name;
        }
        EXPECT_EQ(bool(img.gifPal), QString(c.name).endsWith("gif")) << c.name;
        EXPECT_EQ(warnings, c.warnings) << c.name;
        EXPECT_TRUE(img.CanDraw && img.ShowBmp.Width() == img.PicWidth) << c.name;
    }
    EXPECT_FALSE(img.LoadPicture(File("cut.bmp", bmp(grey).left(60))));
    EXPECT_EQ(img.LayerCount, 0);
}

TEST_F(PictureLayers, AnAssignedFileReplacesThePixelsOnly)
{
    const QString folder = TestData("formats/");
    CheckTable("formats.tsv", {{"LayerAssignFile", [&](TScene& s) {
                                    return s.img.LayerAssignFile(s.index, folder + s.Text(0));
                                }}});
    Layers(1);
    img.Layers[0].AC = 7;
    ASSERT_TRUE(img.SetLayerImage(0, WithAlpha(5)));
    EXPECT_EQ(img.Layers[0].AC, 7);
    ASSERT_TRUE(img.LayerAssignFile(0, File("a.jpg", WriteGif(SmallGif(true)))));
    EXPECT_EQ(img.Layers[0].mark8.Row(0)[0], 0);
    EXPECT_EQ(img.Layers[0].mark8.Row(0)[1], 255);
    EXPECT_EQ(img.Layers[0].mark8.Row(0)[2], 255); // painted in the background colour
    EXPECT_EQ(img.Layers[0].AC, 0);
}

TEST_F(PictureLayers, ABitmapIsPaintedWithItsAlpha)
{
    Layers(1);
    img.Layers[0].mark8.Fill(0);
    TBitmap source(4, 4, 32);
    for (int y = 0; y < 4; ++y)
        for (int x = 0; x < 4; ++x)
            source.Pixels32(y)[x] = {0, 0, 0, 128};
    ASSERT_TRUE(img.DrawBitmapToLayer(0, source, -3, 1));
    EXPECT_EQ(Alpha(0, 0), 0);
    EXPECT_EQ(Alpha(1, 1), 0);
    EXPECT_EQ(Alpha(0, 1), 128);
    EXPECT_EQ(Color(0, 1), ColorOf(127, 127, 127));
    ASSERT_TRUE(img.DrawBitmapToLayer(0, source, -3, 1));
    EXPECT_EQ(Alpha(0, 1), 255);
}

TEST_F(PictureLayers, AreInsertedAboveAnyLayer)
{
    for (const int index : {-1, 0, 2}) {
        img.FreePicLayers();
        Layers(3);
        img.Layers[2].nRiLiInfo.nAlign = 7;
        ASSERT_TRUE(img.InsertLayer1(index, TBitmap(5, 5)));
        EXPECT_EQ(img.CurrID, index + 1);
        EXPECT_EQ(img.Layers[index + 1].Width(), 5);
        EXPECT_EQ(img.Layers[index == 2 ? 2 : 3].nRiLiInfo.nAlign, 7);
    }
    EXPECT_FALSE(img.InsertLayer1(9, TBitmap(5, 5)));
    EXPECT_EQ(img.LayerCount, 4);
}
