/*
 * Feeds pictures through the codecs and checks what comes back, in three ways: a written file must
 * read back unchanged or nearly so, files built byte by byte must give known pixels, and damaged
 * or absurd files must be refused. Small helpers make the pictures, the comparisons and the raw
 * records that the tests share. Tests of readers that take a path derive from a fixture that first
 * writes the bytes to a temporary folder, while the others pass byte arrays directly. Expected
 * colours are often worked out by hand from the bytes, so a change to such bytes also needs new
 * expected values.
 */
#include "codecs/bmp.h"
#include "codecs/bytes.h"
#include "codecs/exif.h"
#include "codecs/gif.h"
#include "codecs/ico.h"
#include "codecs/jpeg.h"
#include "codecs/metafile.h"
#include "codecs/pictures.h"
#include "codecs/rex.h"
#include "codecs/tga.h"
#include "support/golden.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include <QBuffer>
#include <QFile>
#include <QTemporaryDir>
#include <QtEndian>

#include <map>

#include <sys/resource.h>

namespace
{
// Joins the colour and alpha planes of one fixture into a 32-bit picture. SetBits(32) has to run
// before the loop, because only then do the pixels have an alpha field to fill.
TBitmap Picture32()
{
    const TPlanes planes = PictureOf("P(13,9)");
    TBitmap picture = planes.colors;
    picture.SetBits(32);
    for (int y = 0; y < 9; ++y)
        for (int x = 0; x < 13; ++x)
            picture.Pixels32(y)[x].a = planes.alpha.Row(y)[x];
    return picture;
}

// Gives the largest difference of any single channel over all pixels, so 0 means equal colours.
// Alpha is not compared. The loops follow the size of the first picture, so the second must be at
// least as large.
int Difference(const TBitmap& a, const TBitmap& b)
{
    int most = 0;
    for (int y = 0; y < a.Height(); ++y)
        for (int x = 0; x < a.Width(); ++x) {
            const TColor one = a.Color(x, y), two = b.Color(x, y);
            most = std::max({most, std::abs(RedOf(one) - RedOf(two)), std::abs(GreenOf(one) - GreenOf(two)),
                             std::abs(BlueOf(one) - BlueOf(two))});
        }
    return most;
}

// Builds three frames that differ in each property, so that mixed-up frames or fields show. Frame
// 2, for example, has Left 2, Top 4, Delay 12, Disposal 3 and TransparentIndex 10; only frame 1 is
// interlaced. Every frame has its own palette and width, 13 to 15 pixels.
TGIFImage Animation()
{
    TGIFImage gif;
    gif.Width = 20;
    gif.Height = 12;
    gif.BackgroundColor = ColorOf(1, 200, 3);
    gif.LoopCount = 3;
    for (int i = 0; i < 3; ++i) {
        TGIFFrame frame{.Left = i,
                        .Top = 2 * i,
                        .Delay = 10 + i,
                        .Disposal = i + 1,
                        .TransparentIndex = i * 5,
                        .Interlaced = i == 1};
        const TBitmap picture = PictureOf(QString("P(%1,9)").arg(13 + i)).colors;
        // The palette comes from the same picture that is reduced to it. Spreading of errors is
        // switched off here.
        frame.Image = ReduceColors(picture, OptimizedPalette(picture), false);
        gif.Frames.push_back(frame);
    }
    return gif;
}
}

TEST(Bmp, ComesBackAsItWent)
{
    for (const int bits : {1, 4, 8, 15, 16, 24, 32}) {
        TBitmap picture = Picture32();
        // The picture already has 32 bits, and its alpha has to stay as it is for that case.
        if (bits < 32)
            picture.SetBits(bits);
        int dpi = 0;
        const auto read = ReadBmp(WriteBmp(picture, 300), &dpi);
        ASSERT_TRUE(read) << bits;
        EXPECT_EQ(read->Bits(), bits);
        EXPECT_EQ(Fingerprint(*read), Fingerprint(picture)) << bits;
        EXPECT_EQ(Difference(*read, picture), 0) << bits;
        // BMP stores dots per metre, so 300 becomes 11811 in the file, which is 299.9994 per inch
        // again. The reader must round, not cut.
        EXPECT_EQ(dpi, 300);
    }
}

TEST(Bmp, ReadsTheOtherKindsOfFile)
{
    const auto file = [](const char* hex) { return QByteArray::fromHex(hex); };
    // Headers: old with 3-byte palette entries; runs of 8 and 4 bits; fields of 10 bits; top row first.
    const struct
    {
        // The expected pixels run from the top row down and from left to right, whatever order the
        // file has. In "8-bit runs" the bottom row is stored first: 03 01 is three pixels of entry
        // 1, 00 00 ends the row, and 00 03 00 01 02 00 gives entries 0, 1, 2 and a filler byte for
        // the top row. In "4-bit runs" 03 01 alternates the half bytes 0 and 1 over three pixels:
        // 0, 1, 0.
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
    // In "10-bit fields" the pixel 3FF003FF has all bits of the red and blue masks and none of the
    // green, hence 255, 0, 255. The height FEFFFFFF of "top-down" is -2, which marks the top row
    // as first, and its last row comes without the filler byte.
    for (const auto& c : cases) {
        const auto read = ReadBmp(c.bytes);
        ASSERT_TRUE(read) << c.name;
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
    // An alpha of at most 1 still counts as unused, so the whole picture becomes opaque. A single
    // alpha of 2 is enough to keep all values, including the 0 beside it.
    picture.Pixels32(0)[1].a = 1;
    // The copy must be made before the call, which changes its argument in place.
    TBitmap transparent = picture;
    OpaqueIfUnused(picture);
    EXPECT_EQ(picture.Pixels32(0)[0].a, 255);
    transparent.Pixels32(0)[1].a = 2;
    OpaqueIfUnused(transparent);
    EXPECT_EQ(transparent.Pixels32(0)[0].a, 0);
}

TEST(Jpeg, KeepsPictureResolutionAndMetadata)
{
    const TBitmap picture = PictureOf("G(40,30)").colors;
    // The length is given because the text holds zero bytes, at which a plain C string would end.
    const QByteArray app1 = QByteArray("Exif\0\0MM", 8);
    const auto read =
        ReadJpeg(WriteJpeg(picture, {.Quality = 95, .Dpi = 300, .Subsampling = false, .App1 = app1}));
    ASSERT_TRUE(read);
    // JPEG loses detail, so a small difference is allowed. Colours are kept at full resolution
    // here, since subsampling would blur them between neighbouring pixels.
    EXPECT_LE(Difference(read->Bitmap, picture), 6);
    EXPECT_EQ(read->Dpi, 300);
    EXPECT_EQ(read->App1, app1);
    // Without a setting for subsampling the file must come out smaller, which shows that it is on
    // by default.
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
        EXPECT_EQ(a.Image.Palette(), b.Image.Palette()) << i;
        EXPECT_EQ(std::tie(a.Left, a.Top, a.Delay, a.Disposal, a.TransparentIndex, a.Interlaced),
                  std::tie(b.Left, b.Top, b.Delay, b.Disposal, b.TransparentIndex, b.Interlaced))
            << i;
    }
}

TEST(Gif, OnlyItsPixelsMustHaveArrived)
{
    const QByteArray whole = WriteGif(Animation());
    const QString last = Fingerprint(Animation().Frames[2].Image);
    // Counts as read only if all three frames are there and the last one has its exact pixels,
    // since damage at the end of the file hits that frame first.
    const auto read = [&](const QByteArray& file) {
        const auto gif = ReadGif(file);
        return gif && gif->Frames.size() == 3 && Fingerprint(gif->Frames[2].Image) == last;
    };
    const QByteArray unmarked = whole.chopped(1); // the end mark; an empty block comes before it
    // Bytes after the end mark must be ignored, even commas, which introduce a frame in a GIF. The
    // last file starts a comment that promises 9 bytes and has 3. Its text stands in a literal of
    // its own because the c of "cut" would otherwise be taken as a hex digit of \x09.
    for (const QByteArray& file : {whole + "a,b,c", unmarked, unmarked.chopped(1), unmarked + "\1\2\3",
                                   unmarked + "!\xFE\x09"
                                              "cut"})
        EXPECT_TRUE(read(file)) << file.size() - whole.size();
    // The last block says that it is longer than the file.
    QByteArray longer = unmarked.chopped(1);
    // Walks back from the end to the length byte of the last data block: the byte that equals the
    // number of bytes behind it. Lengths below 100 are not tried, so the last block must hold at
    // least 100 bytes. The cast keeps values above 127 from comparing as negative.
    qsizetype length = 100;
    while (uint8_t(longer[longer.size() - 1 - length]) != length)
        ++length;
    // Now the block claims 255 bytes although the file ends earlier. All pixel data is still
    // there, so the frame must be read; without the last 20 bytes some of it is gone.
    longer[longer.size() - 1 - length] = char(0xFF);
    EXPECT_TRUE(read(longer));
    EXPECT_FALSE(read(longer.chopped(20)));
}

TEST(Colors, AreKeptWhen256AreEnough)
{
    // 16 x 16 pixels can have at most 256 colours, so each gets its own palette entry. There is
    // then no error to spread, and both ways of reducing must be exact.
    const TBitmap picture = PictureOf("A(16,16,12345)").colors;
    const TPalette palette = OptimizedPalette(picture);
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
    // Grey 100 between black and white has to become white in 100 of 255 pixels, about 1606 of
    // 4096. White is entry 1, so counting the ones in the rows gives the share.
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
    // A block of 25 x 10 pixels gets the key colour. The rest keeps its many colours, so that
    // errors are spread right up to the edge of the block.
    for (int y = 10; y < 20; ++y)
        for (int x = 5; x < 30; ++x)
            picture.Pixels(y)[x] = PixelOf(key);
    const TBitmap reduced = ReduceColors(picture, OptimizedPalette(picture, 255, key), true, 255, key);
    EXPECT_EQ(reduced.Palette()[255], key);
    // Checked both ways: a key pixel must not drift to another entry because of errors from its
    // neighbours, and no other pixel may land on entry 255, where it would turn clear.
    for (int y = 0; y < 40; ++y)
        for (int x = 0; x < 60; ++x)
            ASSERT_EQ(reduced.Row(y)[x] == 255, ColorOf(picture.Pixel(x, y)) == key);
}

TEST(Exif, ItemsComeBackAsTheyWent)
{
    const auto value = [](const char* hex) { return QByteArray::fromHex(hex); };
    // Values are in little-endian order: 2C010000 01000000 is the fraction 300/1 and 01000000
    // 7D000000 is 1/125. The last item is three fractions: 30, 0 and 1.
    const std::vector<TExifItem> items = {
        {exOrientation, 3, value("0600")},
        {exXResolution, 5, value("2C01000001000000")},
        {exSoftware, 2, "a program\0"},
        {0x829A, 5, value("010000007D000000")},
        {0x0002, 5, value("1E0000000100000000000000010000000000000001000000")},
    };
    // Keyed by the id, so the order in which items are written and read does not matter.
    const auto sorted = [](std::vector<TExifItem> list) {
        std::map<int, std::pair<int, QByteArray>> all;
        for (const TExifItem& item : list)
            all[item.Id] = {item.Type, item.Value};
        return all;
    };
    EXPECT_EQ(sorted(ReadExif(WriteExif(items))), sorted(items));
    EXPECT_EQ(OrientationOf(ReadExif(WriteExif(items))), 6);
    // The first 6 bytes, the Exif mark, are cut off to leave a bare TIFF. Only orientation,
    // resolution and software belong to its first directory; the other two items live in linked
    // ones and must not show up here.
    EXPECT_EQ(ReadTiffPage(WriteExif(items).sliced(6), 0).size(), 3u) << "reads linked directories";
    // The other byte order.
    const QByteArray big =
        QByteArray("Exif\0\0", 6) + value("4D4D002A00000008000101120003000000010008000000000000");
    // Big-endian numbers stand at the front of the 4-byte value field, so 00080000 is the short
    // number 8. A reader that took all four bytes as one number would get 524288.
    EXPECT_EQ(OrientationOf(ReadExif(big)), 8);

    // A bent file could make gigabytes of one value that all items share.
    const QByteArray item = value("010102002800000026000000"),
                     shared = QByteArray("Exif\0\0", 6) + value("49492A00080000000200") + item + item +
                              value("00000000") + QByteArray(40, 'x');
    // Both entries point to offset 38, which is 8 for the header, 2 for the count, 24 for two
    // entries and 4 for the next directory. They claim the same 40 bytes, and only one of them may
    // be kept.
    EXPECT_EQ(ReadExif(shared).size(), 1u);
}

namespace
{
// Each test gets a new folder, which is deleted together with the fixture, so tests may use the
// same file names.
class Pictures : public testing::Test
{
protected:
    QTemporaryDir folder;

    // Writes the bytes under the given name and returns the full path. The file is closed when the
    // function ends, so a caller can read it at once. Using a name again replaces the earlier
    // file.
    QString File(const QString& name, const QByteArray& bytes)
    {
        QFile file(folder.filePath(name));
        file.remove(); // the disk waits for a file that is overwritten
        // ASSERT_TRUE returns without a value and cannot be used in a function that returns one.
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
        return file.fileName();
    }
};

// Lets Qt write the file, so that these formats are not only tested against our own writers. It
// needs the Qt plugin for the format; without it the expectation fails.
QByteArray Encoded(const QImage& image, const char* format)
{
    QByteArray bytes;
    QBuffer buffer(&bytes);
    EXPECT_TRUE(buffer.open(QIODevice::WriteOnly) && image.save(&buffer, format));
    return bytes;
}

// A record of a WMF file: the words in their stored order.
QByteArray WmfRecord(int function, std::initializer_list<qint64> words)
{
    QByteArray record;
    // The size counts 16-bit words and includes itself (2 words) and the function (1 word). A
    // record with two parameters thus says 5 and takes 10 bytes; one without any says 3.
    PutNumbers<quint32>(record, {3 + std::ssize(words)});
    PutNumbers<quint16>(record, {function});
    PutNumbers<quint16>(record, words);
    return record;
}
}

TEST_F(Pictures, AreRecognisedByTheirContent)
{
    QImage image(3, 2, QImage::Format_ARGB32);
    image.fill(qRgba(10, 20, 30, 40));
    // 11811 dots per metre are 300 per inch.
    image.setDotsPerMeterX(11811);
    image.setDotsPerMeterY(11811);
    const QImage opaque = image.convertToFormat(QImage::Format_RGB32);
    const QImage indexed = opaque.convertToFormat(QImage::Format_Indexed8);
    const struct
    {
        const char* name;
        QByteArray bytes;
        const char* format;
        // What ReadPicture gives may differ from what LoadImageFile gives: the indexed PNG has 24
        // bits in one and 32 in the other. A dpi of 0 means that the resolution is not checked.
        // Several names carry the wrong suffix, such as a TIFF called d.png, because the content
        // has to decide.
        int bits, layerbits, dpi;
    } cases[] = {
        {"a.png", Encoded(image, "PNG"), "png", 32, 32, 300},
        {"b.png", Encoded(opaque, "PNG"), "png", 24, 24, 300},
        {"c.png", Encoded(indexed, "PNG"), "png", 24, 32, 300},
        {"d.png", Encoded(image, "TIFF"), "tiff", 32, 32, 300},
        {"fax.tif", Encoded(opaque.convertToFormat(QImage::Format_Mono), "TIFF"), "tiff", 24, 24, 300},
        {"e.webp", Encoded(image, "WEBP"), "webp", 32, 32, 0},
        {"f.png", WriteBmp(TBitmap(3, 2), 300), "bmp", 24, 24, 300},
        {"g.ico", WriteIco(TBitmap::FromImage(image)), "ico", 32, 32, 0},
        {"h.ico", WriteIco(TBitmap(300, 2)), "ico", 32, 32, 0},
        {"i.bmpt", WriteBmp(TBitmap(3, 2, 8)), "bmp", 8, 8, 96},
    };
    for (const auto& c : cases) {
        const auto file = ReadPicture(File(c.name, c.bytes));
        ASSERT_TRUE(file) << c.name;
        EXPECT_EQ(file->Format, c.format) << c.name;
        EXPECT_EQ(file->Bitmap.Bits(), c.bits) << c.name;
        if (c.dpi > 0) {
            EXPECT_EQ(file->Dpi, c.dpi) << c.name;
        }
        TBitmap bitmap;
        ASSERT_TRUE(LoadImageFile(folder.filePath(c.name), bitmap));
        EXPECT_EQ(bitmap.Bits(), c.layerbits) << c.name;
        if (bitmap.Bits() == 32) {
            // Alpha 40 comes only from the 3 pixels wide image with alpha. The icon 300 pixels
            // wide and the pictures that gain an alpha channel on loading must be opaque.
            EXPECT_EQ(bitmap.Pixels32(0)[0].a, c.bits == 32 && bitmap.Width() == 3 ? 40 : 255) << c.name;
        }
    }
}

// Colours of 16 bits, of which only the first is stored as the clear one.
TEST_F(Pictures, ADeepPngKeepsItsClearColor)
{
    QImage image(2, 1, QImage::Format_RGBX64);
    // These are 10, 20 and 30 times 257, the 16-bit forms of those 8-bit values. The second pixel
    // differs by 1 in blue and becomes the same 8-bit colour, so the clear colour must be compared
    // before the depth is reduced.
    image.setPixelColor(0, 0, QColor::fromRgba64(2570, 5140, 7710));
    image.setPixelColor(1, 0, QColor::fromRgba64(2570, 5140, 7711));
    // A tRNS chunk: length 6, name, three 16-bit samples, checksum. It goes in at byte 33, after
    // the signature (8) and the header chunk (25), because it has to stand before the pixel data.
    const auto key = QByteArray::fromHex("00000006 74524E53 0A0A14141E1E 00000000");
    const auto file = ReadPicture(File("a.png", Encoded(image, "PNG").insert(33, key)));
    ASSERT_TRUE(file);
    EXPECT_EQ(file->Bitmap.Pixels32(0)[0].a, 0);
    // The fields of TPixel32 are in the order blue, green, red, alpha.
    EXPECT_EQ(file->Bitmap.Pixels32(0)[1], (TPixel32{30, 20, 10, 255}));
    // Chunks of 0 and 8 bytes do not have the 6 that an RGB picture needs. The picture must still
    // open with its colours.
    for (const char* other : {"00000000 74524E53 00000000", "00000008 74524E53 0A0A14141E1E0000 00000000"}) {
        const QByteArray bytes = Encoded(image, "PNG").insert(33, QByteArray::fromHex(other));
        const auto plain = ReadPicture(File("b.png", bytes));
        ASSERT_TRUE(plain) << other;
        EXPECT_EQ(plain->Bitmap.Color(0, 0), ColorOf(10, 20, 30)) << other;
    }
}

// The mask alone tells what is clear.
TEST_F(Pictures, AnIconWithoutAlphaKeepsItsClearPixels)
{
    for (const int bits : {24, 32}) {
        QByteArray file;
        PutNumbers<quint16>(file, {0, 1, 1});
        PutNumbers<quint8>(file, {2, 1, 0, 0});
        PutNumbers<quint16>(file, {1, bits});
        // The data is 40 bytes of header, 8 of pixels and 4 of mask, and starts at 22, after the
        // directory (6) and its entry (16). The height in the bitmap header is 2 for one row,
        // since it counts the mask as well.
        PutNumbers<quint32>(file, {40 + 8 + 4, 22, 40, 2, 2});
        PutNumbers<quint16>(file, {1, bits});
        PutNumbers<quint32>(file, {0, 0, 0, 0, 0, 0});
        // Two pixels of 24 bits take 6 bytes and are filled up to 8, as rows must be multiples of
        // 4. The mask byte 40 has only its second bit set, so the second pixel is clear.
        file += QByteArray(2 * bits / 8, 7).leftJustified(8, '\0') + QByteArray::fromHex("40000000");
        // Sets the alpha of both pixels to 0, as in icons that do not use it. Taken at its word,
        // it would make the first pixel vanish too.
        if (bits == 32)
            file[22 + 40 + 3] = file[22 + 40 + 7] = '\0';
        const auto icon = ReadPicture(File("a.ico", file));
        ASSERT_TRUE(icon);
        EXPECT_EQ(icon->Bitmap.Pixels32(0)[0], (TPixel32{7, 7, 7, 255})) << bits;
        EXPECT_EQ(icon->Bitmap.Pixels32(0)[1].a, 0) << bits;
    }
}

TEST_F(Pictures, ATiffOpensRightOrNotAtAll)
{
    // One pixel whose samples are 10, 20 and so on. Huge files have wider counts and offsets.
    const auto tiff = [](int photometric, int bits, int samples, int planes, int extra, bool huge = false) {
        QByteArray file = huge ? QByteArray("II+\0\x08\0\0\0\x10\0\0\0\0\0\0\0", 16)
                               : QByteArray("II*\0\x08\0\0\0", 8),
                   data;
        // Repeating one byte for 16-bit samples gives 0A0A for the first, which is exactly 10 when
        // reduced to 8 bits.
        for (int i = 0; i < samples; ++i)
            data += QByteArray(bits / 8, char(10 * (i + 1)));
        constexpr int Tags = 11;
        // The pixel data follows the header, the entry count, 11 entries and the offset of the
        // next directory: 8 + 2 + 132 + 4 = 146, or 16 + 8 + 220 + 8 = 252 for a huge file. If a
        // tag is added, Tags must grow with it.
        const int dataat = huge ? 16 + 8 + 20 * Tags + 8 : 8 + 2 + 12 * Tags + 4;
        const int entries[Tags][2] = {{256, 1},       {257, 1},           {258, bits},
                                      {259, 1},       {262, photometric}, {273, dataat},
                                      {277, samples}, {278, 1},           {279, int(data.size())},
                                      {284, planes},  {338, extra}};
        huge ? PutNumbers<quint64>(file, {Tags}) : PutNumbers<quint16>(file, {Tags});
        for (const auto& [tag, value] : entries) {
            PutNumbers<quint16>(file, {tag, 3});
            // The type is a 16-bit number, yet the whole value field is written. In little-endian
            // order the low bytes come first, so a reader of 16 bits finds the value.
            huge ? PutNumbers<quint64>(file, {1, value}) : PutNumbers<quint32>(file, {1, value});
        }
        // The zeros filled in up to dataat are the offset of the next directory: there is none.
        return file.leftJustified(dataat, '\0') + data;
    };
    constexpr int Grey = 1, Rgb = 2, Inks = 5, Together = 1, Apart = 2, Premultiplied = 1, Alpha = 2;
    const auto faded = ReadPicture(File("a.tif", tiff(Grey, 8, 2, Together, Alpha)));
    ASSERT_TRUE(faded);
    EXPECT_EQ(faded->Bitmap.Pixels32(0)[0], (TPixel32{10, 10, 10, 20}));
    const auto color = ReadPicture(File("b.tif", tiff(Rgb, 16, 3, Together, 0)));
    ASSERT_TRUE(color);
    EXPECT_EQ(color->Bitmap.Color(0, 0), ColorOf(10, 20, 30));
    const auto deep = ReadPicture(File("c.tif", tiff(Grey, 16, 2, Together, Alpha)));
    ASSERT_TRUE(deep);
    EXPECT_EQ(deep->Bitmap.Pixels32(0)[0], (TPixel32{10, 10, 10, 20}));
    const auto printed = ReadPicture(File("g.tif", tiff(Inks, 8, 5, Together, Alpha)));
    ASSERT_TRUE(printed);
    // Inks 10, 20, 30 and 40 with alpha 50. The expected red is (255 - 10) * (255 - 40) / 255 =
    // 206, rounded down; green and blue follow in the same way from 20 and 30.
    EXPECT_EQ(printed->Bitmap.Pixels32(0)[0], (TPixel32{189, 198, 206, 50}));
    EXPECT_FALSE(ReadPicture(File("h.tif", tiff(Inks, 8, 5, Together, Premultiplied))));
    EXPECT_FALSE(ReadPicture(File("d.tif", tiff(Rgb, 16, 3, Apart, 0))));
    const auto light = ReadPicture(File("e.tif", tiff(Grey, 8, 2, Together, Premultiplied)));
    ASSERT_TRUE(light);
    // The stored grey 10 is already multiplied by alpha 20, so the real one is 10 * 255 / 20 =
    // 127, rounded down.
    EXPECT_EQ(light->Bitmap.Pixels32(0)[0], (TPixel32{127, 127, 127, 20}));
    const auto huge = ReadPicture(File("f.tif", tiff(Grey, 8, 2, Together, Alpha, true)));
    ASSERT_TRUE(huge);
    EXPECT_EQ(huge->Bitmap.Pixels32(0)[0], (TPixel32{10, 10, 10, 20}));
}

// Two tiles, of which the second reaches beyond the picture. Each row stores the differences between
// neighbours.
TEST_F(Pictures, ATiledTiffKeepsItsAlpha)
{
    // One column more than a tile is wide: the second tile holds column 16 and 15 columns that are
    // not part of the picture.
    constexpr int Width = 17, Side = 16, Samples = 2;
    QByteArray tiles[2];
    for (QByteArray& tile : tiles) {
        QByteArray samples;
        for (int i = 0; i < Side * Side; ++i) // grey 0, 3, 6 ... and alpha 255, 254, 253 ...
            i % Side == 0 ? PutNumbers<quint16>(samples, {0, 0xFFFF})
                          : PutNumbers<quint16>(samples, {0x300, -0x100});
        // qCompress puts a 4-byte length before the zlib stream, which TIFF does not have.
        tile = qCompress(samples).mid(4);
    }
    const auto file = [&](quint32 dataat, int extra) {
        const auto item = [](uint16_t id, std::initializer_list<qint64> numbers) {
            TExifItem item{id, 4};
            PutNumbers<quint32>(item.Value, numbers);
            return item;
        };
        constexpr int Deflate = 8, Differences = 2;
        // The directory writer for Exif serves for the TIFF as well, once the 6 bytes of the Exif
        // mark are removed.
        return WriteExif({item(256, {Width}), item(257, {Side}), item(258, {16}), item(259, {Deflate}),
                          item(262, {1}), item(277, {Samples}), item(317, {Differences}), item(322, {Side}),
                          item(323, {Side}), item(324, {dataat, dataat + tiles[0].size()}),
                          item(325, {tiles[0].size(), tiles[1].size()}), item(338, {extra})})
            .mid(6);
    };
    const auto read = [&](int extra) {
        // The tiles begin where the directory ends, but the directory holds their offset. It is
        // built once with offset 0 just to learn its size, which the real offset does not change
        // because each number takes 4 bytes.
        return ReadPicture(File("a.tif", file(quint32(file(0, 0).size()), extra) + tiles[0] + tiles[1]));
    };
    constexpr int Unknown = 0, Alpha = 2;
    const auto picture = read(Alpha);
    ASSERT_TRUE(picture);
    // Column 15 is the sum of 15 differences: grey 15 * 0x300 = 0x2D00, of which the high byte is
    // 45, and alpha 0xFFFF - 15 * 0x100 = 0xF0FF, giving 240. Column 16 starts the second tile,
    // where the sums begin anew.
    EXPECT_EQ(picture->Bitmap.Pixels32(0)[15], (TPixel32{45, 45, 45, 240}));
    EXPECT_EQ(picture->Bitmap.Pixels32(0)[16], (TPixel32{0, 0, 0, 255}));
    EXPECT_FALSE(read(Unknown)) << "would show wrong pixels in the second tile";
}

TEST(Tga, ReadsAllItsKinds)
{
    // Kind, colours of the palette with their depth, depth of the pixels, flags, data; all are 3 x 2 pixels.
    const auto file = [](int kind, int colors, int colordepth, int depth, int flags, const char* data) {
        // The 18 bytes of the header, with sizes small enough for the low byte alone. In the flags
        // 32 means top row first, 16 means from right to left, and 8 is the number of alpha bits.
        const char head[] = {
            0, char(colors > 0), char(kind), 0, 0, char(colors), 0, char(colordepth), 0, 0, 0, 0, 3, 0, 2,
            0, char(depth),      char(flags)};
        return QByteArray(head, sizeof head) + QByteArray::fromHex(data);
    };
    // All cases show the same picture: blue, blue, white above a row of red. Pixels are stored as
    // blue, green, red, and the bottom row comes first without flag 32. In the packed ones 81
    // repeats the next pixel twice, 82 three times, and 02 is followed by three single pixels. The
    // blanks are skipped by fromHex.
    const struct
    {
        const char* Name;
        QByteArray File;
    } cases[] = {
        {"24 bits", file(2, 0, 0, 24, 0, "0000ff 0000ff 0000ff  ff0000 ff0000 ffffff")},
        {"packed, from the top", file(10, 0, 0, 24, 32, "81 ff0000 00 ffffff 82 0000ff")},
        {"from the right", file(2, 0, 0, 24, 48, "ffffff ff0000 ff0000  0000ff 0000ff 0000ff")},
        {"16 bits", file(2, 0, 0, 16, 0, "007c 007c 007c  1f00 1f00 ff7f")},
        {"32 bits", file(2, 0, 0, 32, 8, "0000ffff 0000ffff 0000ffff  ff0000ff ff0000ff ffffffff")},
        {"palette", file(1, 3, 24, 8, 0, "0000ff ff0000 ffffff  000000 010102")},
        {"packed palette", file(9, 3, 24, 8, 0, "0000ff ff0000 ffffff  82 00 02 010102")},
    };
    for (const auto& [name, content] : cases) {
        const auto picture = ReadTga(content);
        ASSERT_TRUE(picture) << name;
        EXPECT_EQ(picture->Color(0, 0), ColorOf(0, 0, 255)) << name;
        EXPECT_EQ(picture->Color(2, 0), clWhite) << name;
        EXPECT_EQ(picture->Color(1, 1), ColorOf(255, 0, 0)) << name;
        // Even one missing byte at the end must make the reader refuse the file.
        EXPECT_FALSE(ReadTga(content.chopped(1))) << name;
    }
    // Kind 3 is grey, so its single byte 20 (32) fills all channels. The same data as kind 2, true
    // colour, has no valid depth and is refused.
    EXPECT_EQ(ReadTga(file(3, 0, 0, 8, 32, "102030 405060"))->Color(1, 0), ColorOf(32, 32, 32));
    EXPECT_FALSE(ReadTga(file(2, 0, 0, 8, 32, "102030 405060")));
}

TEST(Picture, IsTurnedUpright)
{
    const TBitmap picture = PictureOf("A(3,2,0)").colors;
    const struct
    {
        // The blue values of the picture are 0, 1, 2 over 3, 4, 5, so the corner tells which pixel
        // came to the top left. Turning for 6 brings up the 3 from the bottom left, for 8 the 2
        // from the top right, and both swap width and height. Orientation 2 is expected to leave
        // the corner as it is.
        int orientation, width, corner;
    } cases[] = {{1, 3, 0}, {2, 3, 0}, {3, 3, 5}, {6, 2, 3}, {8, 2, 2}};
    for (const auto& c : cases) {
        const TBitmap upright = Upright(picture, c.orientation);
        EXPECT_EQ(upright.Width(), c.width);
        EXPECT_EQ(BlueOf(upright.Color(0, 0)), c.corner) << c.orientation;
    }
}

TEST(Metafile, APictureComesBackWithItsClearColor)
{
    const TBitmap picture = PictureOf("C(5,3,#FF0000,#00FF00,#0000FF)").colors;
    // Both writers take the same arguments. An empty colour means that nothing is clear.
    for (const auto& write : {WriteWmf, WriteEmf}) {
        const auto whole = ReadMetafile(write(picture, {})),
                   clear = ReadMetafile(write(picture, ColorOf(0, 255, 0)));
        ASSERT_TRUE(whole && clear);
        EXPECT_EQ(Fingerprint(*whole), Fingerprint(picture));
        EXPECT_EQ(clear->Color(0, 0), ColorOf(255, 0, 0));
        // The green pixel was the clear one, so the white ground shows in its place.
        EXPECT_EQ(clear->Color(1, 0), clWhite);
        EXPECT_EQ(clear->Color(2, 0), ColorOf(0, 0, 255));
    }
}

TEST(Metafile, ShapesAreDrawnWithTheirPensAndBrushes)
{
    // Parameters are stored in reverse, so y comes before x, except in the list of polygon points.
    // Created objects take the lowest free number: the red brush is 0 and the pen 1. After the
    // brush is deleted, the blue one gets number 0 again, which the last selection relies on.
    QByteArray records =
        WmfRecord(0x020B, {0, 0}) + WmfRecord(0x020C, {400, 800}) // the window, height first
        + WmfRecord(0x02FC, {0, 0x00FF, 0, 0}) + WmfRecord(0x02FA, {5, 0, 0, 0, 0}) // red, no pen
        + WmfRecord(0x012D, {0}) + WmfRecord(0x012D, {1}) +
        WmfRecord(0x041B, {200, 400, 0, 0}) // bottom, right, top, left
        + WmfRecord(0x01F0, {0}) + WmfRecord(0x02FC, {0, 0, 0x00FF, 0}) + WmfRecord(0x012D, {0}) // blue
        + WmfRecord(0x0324, {3, 400, 400, 800, 400, 800, 0})                                     // a triangle
        + WmfRecord(0, {});
    const QByteArray file =
        QByteArray::fromHex("D7CDC69A0000000000002003900160000000000000000100090000030000000000000000000000");
    QByteArray placeable =
        file.left(22) + QByteArray::fromHex("010009000003000000000000000000000000") + records;
    // Right edge, bottom edge and units per inch of the frame. At 96 dots per inch, 960 units make
    // ten per pixel, so 800 x 400 units become 80 x 40 pixels.
    qToLittleEndian(quint16(800), placeable.data() + 10);
    qToLittleEndian(quint16(400), placeable.data() + 12);
    qToLittleEndian(quint16(960), placeable.data() + 14); // ten units are a pixel
    const auto drawing = ReadMetafile(placeable);
    ASSERT_TRUE(drawing);
    EXPECT_EQ(drawing->Width(), 80);
    EXPECT_EQ(drawing->Height(), 40);
    const struct
    {
        // In pixels the rectangle covers 40 x 20 at the top left, and (38,18) lies just inside its
        // corner. The triangle's long side runs where x + y is 80, so (78,30) is inside and
        // (10,30) outside.
        int x, y;
        TColor color;
    } points[] = {{1, 1, ColorOf(255, 0, 0)},
                  {38, 18, ColorOf(255, 0, 0)},
                  {42, 2, clWhite},
                  {78, 30, ColorOf(0, 0, 255)},
                  {10, 30, clWhite}};
    for (const auto& p : points)
        EXPECT_EQ(drawing->Color(p.x, p.y), p.color) << p.x << "," << p.y;

    // The oldest version, without a frame: the window is the picture.
    const auto plain = ReadMetafile(QByteArray::fromHex("010009000001000000000000000000000000") + records);
    ASSERT_TRUE(plain);
    // One unit is one pixel now, so this is the same spot as (78,30) above.
    EXPECT_EQ(plain->Color(780, 300), ColorOf(0, 0, 255));
}

TEST(Metafile, AWholePageForAPrinterIsReduced)
{
    QByteArray file = WriteEmf(TBitmap(4, 4), {});
    // Offsets in the EMF header: right and bottom of the frame in hundredths of a millimetre, then
    // the device in pixels and in millimetres. This is an A4 page at 600 dots per inch, 4960 x
    // 7016 or about 35 million pixels, over the limit of 1 << 24.
    const std::pair<int, int> page[] = {{32, 21000}, {36, 29700}, {72, 4960},
                                        {76, 7016},  {80, 210},   {84, 297}};
    for (const auto& [at, value] : page)
        qToLittleEndian(qint32(value), file.data() + at);
    int dpi = 0;
    const auto drawing = ReadMetafile(file, &dpi);
    ASSERT_TRUE(drawing);
    EXPECT_LE(drawing->Width() * drawing->Height(), 1 << 24);
    // The reported resolution has to shrink along with the pixels, so that the page stays 21 cm
    // wide.
    EXPECT_NEAR(drawing->Width() / double(dpi), 21 / 2.54, 0.02);
    EXPECT_EQ(drawing->Color(0, 0), clWhite);
    qToLittleEndian(qint32(21), file.data() + 80); // ten times as dense, but 10 cm wide
    qToLittleEndian(qint32(2100), file.data() + 32);
    // A frame 20 km high is refused instead of being reduced.
    qToLittleEndian(qint32(2'000'000'000), file.data() + 36);
    EXPECT_FALSE(ReadMetafile(file));
}

TEST(Metafile, AnImpossibleDeviceOrFrameIsRefused)
{
    // Pairs of header offset and value: 72 and 76 are the device in pixels, 80 and 84 in
    // millimetres, 28 and 32 the top and right of the frame. Every case starts from a fresh file,
    // so the changes do not add up.
    const std::vector<std::pair<int, int>> cases[] = {
        {{72, -1000}, {76, -1000}, {80, 1}, {84, 1}}, {{80, -1016}}, {{84, -635}}, {{32, 0}}, {{28, 106}}};
    for (const auto& changes : cases) {
        QByteArray file = WriteEmf(TBitmap(4, 4), {});
        for (const auto& [at, value] : changes)
            qToLittleEndian(qint32(value), file.data() + at);
        EXPECT_FALSE(ReadMetafile(file)) << changes[0].first;
    }
}

TEST(Metafile, ALineWithoutPointsAddsNothingToAPath)
{
    // The last 20 bytes are the end record; new records have to go before it to be played.
    const QByteArray file = WriteEmf(TBitmap(9, 9), {}), end = file.last(20);
    const auto record = [](std::initializer_list<int> fields) {
        return QByteArray(reinterpret_cast<const char*>(fields.begin()), qsizetype(4 * fields.size()));
    };
    // Begins a path, adds a line from (1,1) to (7,7) and one with no points, ends the path and
    // strokes it. The second field of each record is its size in bytes, 4 for every number. The
    // empty line must not disturb the path, so (4,4) is still drawn.
    const QByteArray path = record({59, 8}) + record({4, 44, 0, 0, 0, 0, 2, 1, 1, 7, 7}) +
                            record({4, 28, 0, 0, 0, 0, 0}) + record({60, 8}) + record({64, 24, 0, 0, 0, 0});
    const auto drawing = ReadMetafile(file.chopped(20) + path + end);
    ASSERT_TRUE(drawing);
    EXPECT_EQ(drawing->Color(4, 4), clBlack);
}

TEST_F(Pictures, AContainerHoldsPictureAlphaAndPreview)
{
    // The preview has a size of its own, so the width of 4 below proves that the preview was read
    // and not the picture.
    const TBitmap picture = Picture32(), preview(4, 3);
    const QString path = File("a.rex", WriteRex(picture, preview));
    const auto whole = ReadRex(path);
    ASSERT_TRUE(whole);
    EXPECT_EQ(whole->Pixels32(3)[4].a, picture.Pixels32(3)[4].a);
    // Read on its own, the picture comes without the alpha, which ReadRex puts back in.
    EXPECT_EQ(ReadRexPicture(path)->Bits(), 24);
    EXPECT_EQ(ReadRexPreview(path)->Width(), 4);
    EXPECT_FALSE(ReadRexGif(path));
    // An 8-bit picture keeps its palette form in the container, and only then does ReadRexGif
    // succeed.
    const QString grey = File("b.rex", WriteRex(PictureOf("P(9,7)").alpha, preview));
    EXPECT_EQ(Fingerprint(*ReadRexPicture(grey)), Fingerprint(PictureOf("P(9,7)").alpha));
    EXPECT_TRUE(ReadRexGif(grey));
}

TEST_F(Pictures, CutShortOrAbsurdAreRefused)
{
    const TBitmap picture = PictureOf("N(60,40,7)").colors;
    // The name has no suffix, so the content alone decides which reader runs.
    const auto any = [&](QByteArrayView file) {
        return ReadPicture(File("x", file.toByteArray())).has_value();
    };
    const auto container = [&](QByteArrayView file) {
        return ReadRex(File("x.rex", file.toByteArray())).has_value();
    };
    const QByteArray jpeg = WriteJpeg(picture), large = QByteArray::fromHex("F0FFF0FF"),
                     size = QByteArray::fromHex("0000EA600000EA60");
    const QByteArray tiff = Encoded(picture.View(), "TIFF");
    // The directory starts at the offset stored in byte 4. After its 2-byte count, an entry has 8
    // bytes of id, type and count before the value, so this points at the width. The 16 bytes put
    // there run on through the second entry up to its value, making both sides 40000.
    const qsizetype sizes = qFromLittleEndian<quint32>(tiff.data() + 4) + 10; // in its first two entries
    const struct
    {
        const char* name;
        std::function<bool(QByteArrayView)> read;
        QByteArray file;
        // For the icon this is the offset of the picture data, and for the EMF the right edge of
        // its frame. In the JPEG the height follows the marker (2 bytes), a length (2) and the
        // depth (1), hence the 5.
        qsizetype at; // where the size stands
        QByteArray huge;
    } kinds[] = {
        {"bmp", any, WriteBmp(picture), 18, large},
        {"jpeg", any, jpeg, jpeg.indexOf("\xFF\xC0") + 5, large},
        {"gif", any, WriteGif(Animation()), 6, large},
        {"png", any, Encoded(picture.View(), "PNG"), 16, size},
        {"tiff", any, tiff, sizes,
         QByteArray::fromHex("409C0000"
                             "0101030001000000"
                             "409C0000")},
        {"wmf", any, WriteWmf(picture), 10, QByteArray::fromHex("FF7FFF7F")},
        {"emf", any, WriteEmf(picture), 32, QByteArray::fromHex("FFFFFF7F")},
        {"ico", any, WriteIco(picture), 18, QByteArray::fromHex("FFFFFF7F")},
        {"rex", container, WriteRex(picture, picture), 20, QByteArray::fromHex("FFFFFFFF")},
    };
    for (const auto& kind : kinds) {
        // The whole file must open first; otherwise the refusals below would prove nothing.
        EXPECT_TRUE(kind.read(kind.file)) << kind.name;
        for (const qsizetype length :
             {0, 1, 2, 5, 13, 14, 20, 30, int(kind.file.size() / 2), int(kind.file.size() - 9)})
            EXPECT_FALSE(kind.read(QByteArrayView(kind.file).first(length))) << kind.name << " " << length;
        QByteArray huge = kind.file;
        huge.replace(kind.at, kind.huge.size(), kind.huge);
        // The checksum of the PNG header covers its name and 13 bytes of data, 17 from byte 12,
        // and stands at 29. It is made to fit again, so that the file is refused for its size and
        // not for a wrong checksum.
        if (huge.startsWith("\x89PNG"))
            qToBigEndian(quint32(crc32(0, reinterpret_cast<const Bytef*>(huge.constData()) + 12, 17)),
                         huge.data() + 29);
        EXPECT_FALSE(kind.read(huge)) << kind.name;
        // No byte, whatever it says, does more than spoil the picture.
        for (qsizetype i = 0; i < std::min<qsizetype>(kind.file.size(), 200); ++i) {
            QByteArray bent = kind.file;
            bent[i] = char(~bent[i]);
            // The result does not matter, since some changed bytes still leave a readable picture.
            // The reader only has to return.
            kind.read(bent);
        }
    }
    // A comment that claims two gigabytes, in a picture and in one of an icon.
    QByteArray png = Encoded(picture.View(), "PNG");
    png.insert(33, QByteArray::fromHex("7FFFFFF0") + "tEXt");
    EXPECT_FALSE(any(png));
    EXPECT_FALSE(SizeOfPicture(File("x", png)).isValid());
    // The first 22 bytes are the icon's directory with its one entry, after which the picture data
    // begins.
    EXPECT_FALSE(any(WriteIco(picture).first(22) + png));
    rusage used;
    getrusage(RUSAGE_SELF, &used);
    // Linux gives the peak of the whole process in kilobytes, so the limit is 1 GiB and also
    // covers tests that ran before this one in the same process.
    EXPECT_LT(used.ru_maxrss, 1 << 20) << "kilobytes";
}
