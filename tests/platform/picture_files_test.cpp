/*
 * Writes pictures as BMP, JPEG and GIF, reads them back and compares, and checks how colours are
 * reduced to a palette. PictureOf makes the source pictures from short descriptions; Picture32 and
 * Animation build on them. Where nothing may be lost the results must be equal, and where loss is
 * expected Difference measures it against a limit. The GIF tests lean on the palette code too,
 * since Animation reduces its frames before they are written. The last test hands damaged files to
 * all three readers.
 */
#include "platform/bmp.h"
#include "platform/gif.h"
#include "platform/jpeg.h"
#include "support/golden.h"

#include <gtest/gtest.h>

#include <set>

namespace
{
TBitmap Picture32()
{
    // Colours and alpha come as separate planes. The alpha can go in only after SetBits has made
    // 32-bit pixels, which have a place for it.
    const TPlanes planes = PictureOf("P(13,9)");
    TBitmap picture = planes.colors;
    picture.SetBits(32);
    for (int y = 0; y < 9; ++y)
        for (int x = 0; x < 13; ++x)
            picture.Pixels32(y)[x].a = planes.alpha.Row(y)[x];
    return picture;
}

int Difference(const TBitmap& a, const TBitmap& b)
{
    // The largest gap in a single channel, not a sum: (10, 20, 30) against (12, 15, 30) gives 5.
    // The loops take their size from a, so b must be at least as large.
    int most = 0;
    for (int y = 0; y < a.Height(); ++y)
        for (int x = 0; x < a.Width(); ++x) {
            const TColor one = a.Color(x, y), two = b.Color(x, y);
            most = std::max({most, std::abs(RedOf(one) - RedOf(two)), std::abs(GreenOf(one) - GreenOf(two)),
                             std::abs(BlueOf(one) - BlueOf(two))});
        }
    return most;
}

TGIFImage Animation()
{
    TGIFImage gif;
    gif.Width = 20;
    gif.Height = 12;
    gif.BackgroundColor = ColorOf(1, 200, 3);
    gif.LoopCount = 3;
    for (int i = 0; i < 3; ++i) {
        // Position, delay, disposal, transparent index and picture width all change with i, so
        // frames that change places show up in the comparison. Only the second frame is
        // interlaced.
        TGIFFrame frame{.Left = i,
                        .Top = 2 * i,
                        .Delay = 10 + i,
                        .Disposal = i + 1,
                        .TransparentIndex = i * 5,
                        .Interlaced = i == 1};
        const TBitmap picture = PictureOf(QString("P(%1,9)").arg(13 + i)).colors;
        frame.Image = ReduceColors(picture, OptimizedPalette(picture), false);
        gif.Frames.push_back(frame);
    }
    return gif;
}
}

TEST(Bmp, ComesBackAsItWent)
{
    for (const int bits : {1, 4, 8, 15, 16, 24, 32}) {
        // Starts from the full picture for each depth, so that the loss at one depth does not
        // carry over to the next. At 32 bits the alpha stays in and has to survive as well.
        TBitmap picture = Picture32();
        if (bits < 32)
            picture.SetBits(bits);
        int dpi = 0;
        // BMP holds whole pixels per metre. 300 dpi is 11811.02 of them, and a stored 11811 gives
        // 299.9994 dpi, so the way back has to round to reach 300.
        const auto read = ReadBmp(WriteBmp(picture, 300), &dpi);
        ASSERT_TRUE(read) << bits;
        EXPECT_EQ(read->Bits(), bits);
        EXPECT_EQ(Fingerprint(*read), Fingerprint(picture)) << bits;
        EXPECT_EQ(Difference(*read, picture), 0) << bits;
        EXPECT_EQ(dpi, 300);
    }
}

TEST(Bmp, ReadsTheOtherKindsOfFile)
{
    // The neighbouring literals join into one hex text, so the line breaks are only for the
    // reader. Hex also lets a const char* carry zero bytes, which would otherwise end it early.
    const auto file = [](const char* hex) { return QByteArray::fromHex(hex); };
    // Headers: old with 3-byte palette entries; runs of 8 and 4 bits; fields of 10 bits; top row first.
    const struct
    {
        const char* name;
        QByteArray bytes;
        std::vector<TColor> pixels;
    } cases[] = {
        {"old header",
         file("424D240000000000000020000000"
              "0C000000"
              "0200"
              "0100"
              "0100"
              "0100"
              "030201060504"
              "40000000"),
         {ColorOf(1, 2, 3), ColorOf(4, 5, 6)}},
        {"8-bit runs",
         file("424D000000000000000042000000"
              "28000000"
              "03000000"
              "02000000"
              "0100"
              "0800"
              "01000000"
              "00000000"
              "0000000000000000"
              "03000000"
              "00000000"
              "030201000605040009080700"
              "0301"
              "0000"
              "0003000102000001"),
         {ColorOf(1, 2, 3), ColorOf(4, 5, 6), ColorOf(7, 8, 9), ColorOf(4, 5, 6), ColorOf(4, 5, 6),
          ColorOf(4, 5, 6)}},
        {"4-bit runs",
         file("424D00000000000000003E000000"
              "28000000"
              "03000000"
              "01000000"
              "0100"
              "0400"
              "02000000"
              "00000000"
              "0000000000000000"
              "02000000"
              "00000000"
              "0302010006050400"
              "0301"
              "0001"),
         {ColorOf(1, 2, 3), ColorOf(4, 5, 6), ColorOf(1, 2, 3)}},
        {"10-bit fields",
         file("424D000000000000000042000000"
              "28000000"
              "01000000"
              "01000000"
              "0100"
              "2000"
              "03000000"
              "00000000"
              "0000000000000000"
              "00000000"
              "00000000"
              "0000F03F"
              "00FC0F00"
              "FF030000"
              "FF03F03F"),
         {ColorOf(255, 0, 255)}},
        {"top-down",
         file("424D000000000000000036000000"
              "28000000"
              "01000000"
              "FEFFFFFF"
              "0100"
              "1800"
              "00000000"
              "00000000"
              "0000000000000000"
              "00000000"
              "00000000"
              "03020100"
              "060504"),
         {ColorOf(1, 2, 3), ColorOf(4, 5, 6)}},
    };
    for (const auto& c : cases) {
        const auto read = ReadBmp(c.bytes);
        ASSERT_TRUE(read) << c.name;
        // Collected from the top row down and from left to right, so the expected lists check the
        // order of the rows too. BMP normally stores the bottom row first.
        std::vector<TColor> pixels;
        for (int y = 0; y < read->Height(); ++y)
            for (int x = 0; x < read->Width(); ++x)
                pixels.push_back(read->Color(x, y));
        EXPECT_EQ(pixels, c.pixels) << c.name;
    }
}

TEST(Bmp, ForeignPicturesWithoutAlphaAreOpaque)
{
    TBitmap picture(2, 1, 32);
    picture.Pixels32(0)[1].a = 1;
    // Copied before the next call changes the picture, so both cases start from the same pixels.
    TBitmap transparent = picture;
    OpaqueIfUnused(picture);
    EXPECT_EQ(picture.Pixels32(0)[0].a, 255);
    // One step decides: with a highest alpha of 1 the picture was made opaque, with 2 its alpha
    // counts as real and the 0 beside it stays.
    transparent.Pixels32(0)[1].a = 2;
    OpaqueIfUnused(transparent);
    EXPECT_EQ(transparent.Pixels32(0)[0].a, 0);
}

TEST(Jpeg, KeepsPictureResolutionAndMetadata)
{
    const TBitmap picture = PictureOf("G(40,30)").colors;
    // The length is given because the data has zero bytes inside; without it the array would end
    // after "Exif".
    const QByteArray app1 = QByteArray("Exif\0\0MM", 8);
    const auto read =
        ReadJpeg(WriteJpeg(picture, {.Quality = 95, .Dpi = 300, .Subsampling = false, .App1 = app1}));
    ASSERT_TRUE(read);
    // JPEG loses a little even at quality 95, so a gap of up to 6 per channel passes. Full colour
    // resolution keeps it that small.
    EXPECT_LE(Difference(read->Bitmap, picture), 6);
    EXPECT_EQ(read->Dpi, 300);
    EXPECT_EQ(read->App1, app1);
    // At equal quality the default must give the smaller file, which shows that subsampling is on
    // unless it is switched off.
    EXPECT_LT(WriteJpeg(picture, {.Quality = 95}).size(),
              WriteJpeg(picture, {.Quality = 95, .Subsampling = false}).size());
}

TEST(Gif, AnAnimationComesBackAsItWent)
{
    const TGIFImage gif = Animation();
    const auto read = ReadGif(WriteGif(gif));
    ASSERT_TRUE(read);
    EXPECT_EQ(read->Width, gif.Width);
    EXPECT_EQ(read->Height, gif.Height);
    EXPECT_EQ(read->BackgroundColor, gif.BackgroundColor);
    EXPECT_EQ(read->LoopCount, gif.LoopCount);
    ASSERT_EQ(read->Frames.size(), gif.Frames.size());
    for (std::size_t i = 0; i < gif.Frames.size(); ++i) {
        const TGIFFrame &a = read->Frames[i], &b = gif.Frames[i];
        EXPECT_EQ(Fingerprint(a.Image), Fingerprint(b.Image)) << i;
        // The order of the entries matters, not just their colours, because TransparentIndex is a
        // position in this palette.
        EXPECT_EQ(a.Image.Palette(), b.Image.Palette()) << i;
        EXPECT_EQ(std::tie(a.Left, a.Top, a.Delay, a.Disposal, a.TransparentIndex, a.Interlaced),
                  std::tie(b.Left, b.Top, b.Delay, b.Disposal, b.TransparentIndex, b.Interlaced))
            << i;
    }
}

TEST(Colors, AreKeptWhen256AreEnough)
{
    const TBitmap picture = PictureOf("A(16,16,12345)").colors;
    const TPalette palette = OptimizedPalette(picture);
    // 16 x 16 pixels have at most 256 colours, so each can get an entry of its own. Dithering must
    // then change nothing either, as there is no error to spread.
    EXPECT_EQ(Difference(ReduceColors(picture, palette, false), picture), 0);
    EXPECT_EQ(Difference(ReduceColors(picture, palette, true), picture), 0);
}

TEST(Colors, AreCloseWhenThereAreMore)
{
    const TBitmap picture = PictureOf("G(200,150)").colors;
    const TPalette palette = OptimizedPalette(picture);
    EXPECT_LE(Difference(ReduceColors(picture, palette, false), picture), 24);
    // Spread errors keep the mean colour.
    const TBitmap grey = PictureOf("F(64,64,#646464)").colors;
    // Grey 100 from black and white alone: about 100 / 255 = 39 % of the pixels must turn white,
    // some 1606 of 4096. Entry 1 is white, so counting that index is enough.
    const TBitmap dithered = ReduceColors(grey, {clBlack, clWhite}, true, 2);
    int white = 0;
    for (int y = 0; y < 64; ++y)
        white += int(std::count(dithered.Row(y), dithered.Row(y) + 64, 1));
    EXPECT_NEAR(white / 4096.0, 100 / 255.0, 0.01);
}

TEST(Colors, OnlyKeyPixelsTakeTheKeyEntry)
{
    TBitmap picture = PictureOf("G(60,40)").colors;
    const TColor key = ColorOf(255, 0, 255);
    for (int y = 10; y < 20; ++y)
        for (int x = 5; x < 30; ++x)
            picture.Pixels(y)[x] = PixelOf(key);
    // Entry 255 is kept for the key, which leaves 0 to 254 for the other colours. Dithering is on
    // because spread errors could otherwise push a pixel into or out of the key entry.
    const TBitmap reduced = ReduceColors(picture, OptimizedPalette(picture, 255, key), true, 255, key);
    EXPECT_EQ(reduced.Palette()[255], key);
    // Compares two truths, so it fails both when a key pixel gets another entry and when another
    // pixel gets the key's.
    for (int y = 0; y < 40; ++y)
        for (int x = 0; x < 60; ++x)
            ASSERT_EQ(reduced.Row(y)[x] == 255, ColorOf(picture.Pixel(x, y)) == key);
}

TEST(PictureFiles, CutShortOrAbsurdAreRefused)
{
    const TBitmap picture = PictureOf("N(60,40,7)").colors;
    const auto bmp = [](QByteArrayView file) { return ReadBmp(file).has_value(); };
    const auto jpeg = [](QByteArrayView file) { return ReadJpeg(file).has_value(); };
    const auto gif = [](QByteArrayView file) { return ReadGif(file).has_value(); };
    const struct
    {
        const char* name;
        std::function<bool(QByteArrayView)> read;
        QByteArray file;
        // Where the four bytes to overwrite begin; -1 means that the place has to be searched for.
        int size;
    } kinds[] = {
        {"bmp", bmp, WriteBmp(picture), 18},
        {"jpeg", jpeg, WriteJpeg(picture), -1},
        {"gif", gif, WriteGif(Animation()), 6},
    };
    for (const auto& kind : kinds) {
        // The whole file must be readable, or the refusals below would prove nothing.
        EXPECT_TRUE(kind.read(kind.file)) << kind.name;
        // The set drops lengths that coincide. Each must stay below the file size, up to the last
        // one, which lacks just five bytes.
        std::set<qsizetype> cuts{0, 1, 2, 5, 13, 14, 20, 30, kind.file.size() / 2, kind.file.size() - 5};
        for (const qsizetype length : cuts)
            EXPECT_FALSE(kind.read(QByteArrayView(kind.file).first(length))) << kind.name << " " << length;
        QByteArray huge = kind.file;
        // In a JPEG the height and width follow the FF C0 marker, two bytes of length and one of
        // precision, hence 5. For JPEG and GIF the four bytes cover both sides, for BMP only the
        // 32-bit width.
        const qsizetype at = kind.size >= 0 ? kind.size : huge.indexOf("\xFF\xC0") + 5;
        huge.replace(at, 4, "\xF0\xFF\xF0\xFF");
        EXPECT_FALSE(kind.read(huge)) << kind.name;
        // No byte, whatever it says, does more than spoil the picture.
        for (qsizetype i = 0; i < std::min<qsizetype>(kind.file.size(), 700); ++i) {
            // A fresh copy each time, so only one byte is wrong at once.
            QByteArray bent = kind.file;
            bent[i] = char(~bent[i]);
            // The result is ignored on purpose: reading and refusing are both fine, and only a
            // crash or an escaping exception fails the test.
            kind.read(bent);
        }
    }
}
