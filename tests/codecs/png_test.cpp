/*
 * Writes bitmaps of several depths as PNG and lets Qt's own reader decode them, comparing size,
 * resolution, colour and alpha. Qt's log messages are counted across the whole run, so a file that
 * decodes correctly but draws a warning still fails.
 */
#include "codecs/png.h"

#include "support/golden.h"

#include <gmock/gmock.h>

// Noise above, stripes below and several strips high, so that more than one way of packing is used.
static TBitmap Mixed(int bits)
{
    TBitmap picture = PictureOf("N(701,1700,1)").colors;
    // Rows 0 to 599 stay as generated. The stripes repeat a tile 9 wide and 2 high from rows 0 and
    // 1, which this loop never overwrites.
    for (int y = 600; y < picture.Height(); ++y)
        for (int x = 0; x < picture.Width(); ++x)
            picture.Pixels(y)[x] = y < 1100 ? TPixel{uint8_t(x / 3 + y), uint8_t(y / 2), uint8_t(x / 5)}
                                            : picture.Pixel(x % 9, y % 2);
    picture.SetBits(bits);
    // Alpha is set after SetBits because Pixels32 needs the 32-bit layout; the sum wraps, so 250 +
    // 10 gives 4.
    for (int y = 0; bits == 32 && y < picture.Height(); ++y)
        for (int x = 0; x < picture.Width(); ++x)
            picture.Pixels32(y)[x].a = uint8_t(x + y);
    return picture;
}

TEST(Png, AnotherReaderGetsPixelsAlphaAndResolutionWithoutAWarning)
{
    static int warnings;
    const auto handler =
        qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString&) { ++warnings; });
    for (const TBitmap& picture : {Mixed(1), Mixed(4), Mixed(8), Mixed(16), Mixed(24), Mixed(32),
                                   PictureOf("P(13,9)").alpha, TBitmap(1, 1)}) {
        SCOPED_TRACE(picture.Bits());
        const QByteArray file = WritePng(picture, 300, 1);
        EXPECT_TRUE(file == WritePng(picture, 300, 5));
        const QImage read = QImage::fromData(file, "PNG").convertToFormat(QImage::Format_ARGB32);
        ASSERT_EQ(read.size(), QSize(picture.Width(), picture.Height()));
        // 300 dots per inch is 300 / 0.0254 = 11811.02 per metre, kept as a whole number.
        EXPECT_EQ(read.dotsPerMeterX(), 11811);
        int wrong = 0;
        for (int y = 0; y < read.height(); ++y)
            for (int x = 0; x < read.width(); ++x) {
                const TPixel color = PixelOf(picture.Color(x, y));
                wrong += read.pixel(x, y) != qRgba(color.r, color.g, color.b,
                                                   picture.Bits() == 32 ? picture.Pixels32(y)[x].a : 255);
            }
        EXPECT_EQ(wrong, 0);
    }
    qInstallMessageHandler(handler);
    EXPECT_EQ(warnings, 0);
}
