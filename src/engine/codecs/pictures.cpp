/*
 * Turns picture files into bitmaps, choosing the decoder by the content's first bytes; the suffix
 * counts only for bmpt and tga. Read sends BMP, JPEG, GIF and metafiles to the program's own
 * decoders and the rest to Qt through FromOtherFormat, which checks the bytes before Qt decodes
 * them and corrects the result afterwards. The orientation is only reported along with the pixels;
 * LoadImageFile applies it through Upright. Lack of memory leaves most functions as
 * std::bad_alloc, which LoadImageFile and LoadPicture turn into a plain failure.
 */
#include "codecs/pictures.h"

#include "codecs/bmp.h"
#include "codecs/exif.h"
#include "codecs/gif.h"
#include "codecs/ico.h"
#include "codecs/jpeg.h"
#include "codecs/metafile.h"
#include "codecs/tga.h"
#include "codecs/tiff.h"
#include "platform/files.h"
#include "platform/memory.h"
#include "platform/numbers.h"

#include <QBuffer>
#include <QFile>
#include <QFileInfo>
#include <QImageReader>
#include <QtEndian>

#include <climits>
#include <span>

namespace
{
// A file that can't be opened gives the same empty array as an empty one, so signature tests
// simply fail. With a length the result may be shorter than asked, and callers that index into it
// must check its size.
QByteArray Content(const QString& path, qint64 length = -1)
{
    QFile file(FindFile(path));
    if (!OpenToRead(file))
        return {};
    return length < 0 ? ReadWhole(file) : file.read(length);
}

// Lets Qt's readers use half of the machine's memory for one picture. This runs when the program starts, as
// Qt also reads the pictures that others have copied.
[[maybe_unused]] const bool allowslarge = [] {
    // Shifting by 21 divides by two megabytes: 16 GB gives a limit of 8192. The lower bound also
    // keeps the limit from becoming 0, which Qt takes as no limit.
    const qint64 megabytes = MachineMemory() >> 21;
    QImageReader::setAllocationLimit(int(std::clamp<qint64>(megabytes, 256, INT_MAX)));
    return true;
}();

// Passes the first `count` frames to `show` as a viewer sees them, each on top of what the earlier ones left:
// in 32 bits, transparent where nothing was painted.
void Play(const TGIFImage& gif, std::size_t count, const std::function<void(const TBitmap&)>& show)
{
    constexpr int Cleared = 2, Restored = 3;
    TBitmap screen(gif.Width, gif.Height, 32);
    for (const TGIFFrame& frame : std::span(gif.Frames).first(count)) {
        // The copy has to be taken before the frame is painted, and only for frames that will be
        // undone, as it costs a whole screen.
        TBitmap before = frame.Disposal == Restored ? screen : TBitmap();
        // Clipping keeps an overhanging frame inside the screen. On a screen 100 wide, a frame 10
        // wide at Left 95 paints columns 95 to 99 from its own columns 0 to 4.
        const TRect box = Intersection(frame.Image.Box().Moved(frame.Left, frame.Top), screen.Box());
        for (int y = box.top; y < box.bottom; ++y)
            for (int x = box.left; x < box.right; ++x)
                if (const int entry = frame.Image.Row(y - frame.Top)[x - frame.Left];
                    entry != frame.TransparentIndex) {
                    const TPixel color = PixelOf(frame.Image.Palette()[entry]);
                    screen.Pixels32(y)[x] = {color.b, color.g, color.r, 255};
                }
        // Disposal comes after the frame has been shown, since it only prepares the ground for the
        // next one. The same screen is painted on again, so `show` must copy what it wants to
        // keep.
        show(screen);
        if (frame.Disposal == Restored)
            screen = std::move(before);
        else if (frame.Disposal == Cleared && !box.Empty())
            for (int y = box.top; y < box.bottom; ++y)
                std::fill_n(screen.Pixels32(y) + box.left, box.Width(), TPixel32{255, 255, 255, 0});
    }
}

// The frame must exist, as Play takes the first `frame + 1` frames without a check; Read tests
// this beforehand.
TPictureFile FromGif(const TGIFImage& gif, int frame)
{
    TBitmap picture;
    // Each call overwrites the last copy, so the requested frame is what remains.
    Play(gif, frame + 1, [&](const TBitmap& screen) { picture = screen; });
    if (!gif.IsTransparent())
        picture.SetBits(24);
    return {
        .Bitmap = std::move(picture), .Format = "gif", .Indexed = true, .FrameCount = int(gif.Frames.size())};
}

// Translates Qt's transformation into the EXIF number that TPictureFile and Upright work with. A
// picture that needs no turn gives 1.
int OrientationOf(QImageIOHandler::Transformations turn)
{
    switch (turn) {
    case QImageIOHandler::TransformationMirror:
        return 2;
    case QImageIOHandler::TransformationRotate180:
        return 3;
    case QImageIOHandler::TransformationFlip:
        return 4;
    case QImageIOHandler::TransformationFlipAndRotate90:
        return 5;
    case QImageIOHandler::TransformationRotate90:
        return 6;
    case QImageIOHandler::TransformationMirrorAndRotate90:
        return 7;
    case QImageIOHandler::TransformationRotate270:
        return 8;
    default:
        return 1;
    }
}

qint64 PixelsOf(QImageReader& reader)
{
    // An unknown size counts as 0 pixels. The product is taken in 64 bits, as 50000 by 50000 would
    // overflow an int.
    const QSize size = reader.size();
    return size.isEmpty() ? 0 : qint64(size.width()) * size.height();
}

// Qt's readers take their memory without asking.
QImage Next(QImageReader& reader)
{
    // Counts at least 32 bits a pixel, also when the reader can't name its format. A picture of
    // 4000 by 3000 thus asks for 48,000,000 bytes.
    const int bits = std::max<int>(QImage::toPixelFormat(reader.imageFormat()).bitsPerPixel(), 32);
    RequireFree(double(PixelsOf(reader)) * bits / 8);
    return reader.read();
}

// Whether the file is too small for as many pixels as it claims to have.
bool Absurd(QImageReader& reader, qint64 filesize)
{
    constexpr int PixelsPerByte = 1032 * 8; // the best packing, of single bits
    constexpr qint64 Page = 1 << 26;        // a white fax takes a bit for each row
    // With 8256 pixels to a byte, a file of 1000 bytes may claim up to 8,264,255 pixels; one more
    // makes the quotient 1001. An unknown size gives 0 and passes.
    const qint64 pixels = PixelsOf(reader);
    if (reader.format() == "tiff" && reader.imageFormat() == QImage::Format_Mono && pixels <= Page)
        return false;
    return (reader.format() == "png" || reader.format() == "tiff") && pixels / PixelsPerByte > filesize;
}

// The index of the largest picture: an icon file holds one picture in several sizes.
int LargestOf(QImageReader& reader)
{
    // Of equally large pictures the first wins. The search leaves the reader at some other
    // picture, so the caller has to jump to the result.
    int largest = 0;
    qint64 most = 0;
    for (int i = 0; i < reader.imageCount() && reader.jumpToImage(i); ++i) {
        const qint64 pixels = PixelsOf(reader);
        if (pixels == 0) // the list is longer than the file
            break;
        if (pixels > most) {
            most = pixels;
            largest = i;
        }
    }
    return largest;
}

std::optional<TPictureFile> FromOtherFormat(QByteArray& content, int frame)
{
    // This may cut a chunk out of `content`, so it must come before the buffer opens on those
    // bytes. Qt then decodes without the key, and ClearColor applies it further down.
    const std::optional<QRgba64> key = TakeDeepKey(content);
    QBuffer buffer(&content);
    buffer.open(QIODevice::ReadOnly);
    QImageReader reader(&buffer);
    reader.setDecideFormatFromContent(true);
    // The pixels stay as stored, because the orientation is handed on separately and would
    // otherwise be applied twice.
    reader.setAutoTransform(false);
    const QByteArray format = reader.format();
    // SVG drawings are refused: they may refer to other files.
    if (!reader.canRead() || format.startsWith("svg"))
        return {};
    const int count = std::max(reader.imageCount(), 1); // a TIFF reader no longer knows it after size()
    TPictureFile file{.Bitmap = {}, .Format = format, .FrameCount = count};
    // For an animation this ends with `frame` at 0 and the reader standing at the wanted frame, so
    // the jump below is skipped. Other formats keep their number and jump.
    for (; frame > 0 && reader.supportsAnimation(); --frame)
        Next(reader); // each frame builds on the one before
    if (format == "ico")
        frame = LargestOf(reader);
    // An icon's entry can itself be a PNG, so the check needs the bytes of the chosen entry and
    // not those of the whole file.
    const QByteArrayView stored = format == "ico" ? IcoPicture(content, frame) : QByteArrayView(content);
    if (!HoldsItsChunks(stored))
        return {};
    // An icon jumps even to picture 0, since LargestOf has moved the reader.
    if ((frame > 0 || format == "ico") && !reader.jumpToImage(frame))
        return {};
    // Has to stand between the jump, which decides whose size is asked, and Next, which takes the
    // memory.
    if (Absurd(reader, content.size()))
        return {};
    file.Orientation = OrientationOf(reader.transformation());
    QImage image = Next(reader);
    if (image.isNull() || (format == "tiff" && !CorrectTiff(content, frame, image)))
        return {};
    // The key is compared while the image still has 16 bits a channel; with 8, neighbouring
    // colours would match it too.
    if (key)
        ClearColor(image, *key);
    file.Indexed = image.format() == QImage::Format_Indexed8;
    // Dots per metre become dots per inch: 3780 * 0.0254 = 96.012, so 96.
    file.Dpi = Round(image.dotsPerMeterX() * 0.0254);
    file.Bitmap = TBitmap::FromImage(image);
    if (format == "ico")
        CorrectIco(stored, file.Bitmap);
    return file;
}

// Once a signature matches, a failure of that decoder is final and Qt isn't tried. Only the GIF
// branch and FromOtherFormat look at `frame`.
std::optional<TPictureFile> Read(QByteArray content, const QString& suffix, int frame)
{
    if (content.startsWith("BM")) {
        int dpi = 0;
        auto bitmap = ReadBmp(content, &dpi);
        if (!bitmap)
            return {};
        if (suffix.compare("bmpt", Qt::CaseInsensitive) != 0) // a frame may be wholly clear
            OpaqueIfUnused(*bitmap);
        // Asked before the bitmap is moved away.
        const bool indexed = bitmap->Bits() == 8;
        return TPictureFile{.Bitmap = std::move(*bitmap), .Format = "bmp", .Indexed = indexed, .Dpi = dpi};
    }
    if (content.startsWith("\xFF\xD8")) {
        auto jpeg = ReadJpeg(content);
        if (!jpeg)
            return {};
        // The items must be read before App1 is moved into the result. They supply the resolution
        // only when the JPEG itself names none.
        const std::vector<TExifItem> items = ReadExif(jpeg->App1);
        return TPictureFile{.Bitmap = std::move(jpeg->Bitmap),
                            .Format = "jpg",
                            .Dpi = jpeg->Dpi > 0 ? jpeg->Dpi : DpiOf(items),
                            .Orientation = OrientationOf(items),
                            .App1 = std::move(jpeg->App1)};
    }
    if (content.startsWith("GIF")) {
        const auto gif = ReadGif(content);
        return gif && frame < int(gif->Frames.size()) ? std::optional(FromGif(*gif, frame)) : std::nullopt;
    }
    if (IsWmf(content) || IsEmf(content)) {
        int dpi = 0;
        auto drawing = ReadMetafile(content, &dpi);
        if (!drawing)
            return {};
        return TPictureFile{
            .Bitmap = std::move(*drawing), .Format = IsWmf(content) ? "wmf" : "emf", .Dpi = dpi};
    }
    // TGA has no signature at its start, so the suffix decides, and a failure here still leaves
    // the content to Qt.
    if (suffix.compare("tga", Qt::CaseInsensitive) == 0)
        if (auto picture = ReadTga(content))
            return TPictureFile{.Bitmap = std::move(*picture), .Format = "tga"};
    return FromOtherFormat(content, frame);
}
}

std::optional<TPictureFile> ReadPicture(const QString& path, int frame)
{
    return Read(Content(path), QFileInfo(path).suffix(), frame);
}

// Without a suffix the TGA decoder is never tried. The orientation is dropped, so a photo may come
// out lying on its side.
std::optional<TBitmap> PictureFrom(const QByteArray& content)
{
    auto file = Read(content, {}, 0);
    return file ? std::optional(std::move(file->Bitmap)) : std::nullopt;
}

void ReadPictures(const QString& path, int count, const std::function<void(const TBitmap&)>& take)
{
    // A GIF gives no more calls than it has frames, while the formats below give exactly `count`.
    if (const auto gif = isGiffile(path) ? ReadGifFile(path) : std::nullopt)
        return Play(*gif, std::min<std::size_t>(count, gif->Frames.size()), take);
    QImageReader reader(FindFile(path));
    reader.setDecideFormatFromContent(true);
    // The one reader moves on through an animation by itself. Other formats are read anew for each
    // index.
    for (int i = 0; i < count; ++i)
        take(reader.supportsAnimation() ? TBitmap::FromImage(Next(reader))
                                        : ReadPicture(path, i).value_or(TPictureFile{}).Bitmap);
}

QSize SizeOfPicture(const QString& path)
{
    // The 14 bytes of the file header are followed by the size of the next header, then width and
    // height. The old header of 12 bytes holds 16-bit sizes, so it is left to Qt.
    constexpr int WidthAt = 18, HeightAt = 22, End = 26, OldHeader = 12;
    // A negative height marks rows stored from the top: -600 gives 600. The bound of -INT_MAX is
    // there because std::abs can't negate INT_MIN.
    if (const QByteArray head = Content(path, End); // Qt refuses to look at a large BMP
        head.startsWith("BM") && head.size() == End && head[14] != OldHeader)
        return {qFromLittleEndian<int>(head.data() + WidthAt),
                std::abs(std::max(qFromLittleEndian<int>(head.data() + HeightAt), -INT_MAX))};
    // Only a PNG is read whole here, to give no size for one whose chunks run past its end.
    return isPngfile(path) && !HoldsItsChunks(Content(path)) ? QSize() : QImageReader(FindFile(path)).size();
}

std::optional<TPictureFile> ReadSmallJpeg(const QString& path, int side)
{
    QImageReader reader(FindFile(path), "jpeg");
    // The longer side becomes `side`: 4000 by 3000 with 200 gives 200 by 150, and a smaller
    // picture is enlarged. It must be set before read().
    reader.setScaledSize(reader.size().scaled(side, side, Qt::KeepAspectRatio));
    const int orientation = OrientationOf(reader.transformation());
    const QImage image = reader.read();
    if (image.isNull())
        return {};
    return TPictureFile{.Bitmap = TBitmap::FromImage(image), .Format = "jpg", .Orientation = orientation};
}

std::optional<TGIFImage> ReadGifFile(const QString& path)
{
    return ReadGif(Content(path));
}

TBitmap Upright(TBitmap bitmap, int orientation)
{
    // The number of quarter turns handed to Turned. Orientation 1 and the mirrored ones give 0 and
    // return the bitmap in its own depth.
    const int turns = orientation == 6 ? 1 : orientation == 3 ? 2 : orientation == 8 ? 3 : 0;
    if (turns == 0)
        return bitmap;
    if (bitmap.Bits() < 24)
        bitmap.SetBits(24);
    return bitmap.Turned(turns);
}

TBitmap OnWhite(TBitmap bitmap)
{
    // Other depths skip the loop and are only converted. Adding 127 rounds to the nearest: 100 at
    // alpha 128 gives (12800 + 32385 + 127) / 255 = 177, and alpha 0 gives 255.
    for (int y = 0; bitmap.Bits() == 32 && y < bitmap.Height(); ++y) {
        for (int x = 0; x < bitmap.Width(); ++x) {
            TPixel32& pixel = bitmap.Pixels32(y)[x];
            for (uint8_t* const color : {&pixel.b, &pixel.g, &pixel.r})
                *color = uint8_t((*color * pixel.a + 255 * (255 - pixel.a) + 127) / 255);
        }
    }
    bitmap.SetBits(24);
    return bitmap;
}

bool LoadImageFile(const QString& FileName, TBitmap& Bitmap)
{
    try {
        auto file = ReadPicture(FileName);
        if (!file)
            return false;
        // The exchange file between the two programs keeps its own depth.
        if (FileName.endsWith(".bmpt", Qt::CaseInsensitive)) {
            Bitmap = std::move(file->Bitmap);
            return true;
        }
        // Noted now, as the conversion to 24 bits would blur which pictures came with an alpha.
        const bool alpha = file->Bitmap.Bits() == 32;
        if (!alpha)
            file->Bitmap.SetBits(24);
        TBitmap upright = Upright(std::move(file->Bitmap), file->Orientation);
        // A palette picture without alpha passes through 24 bits for the turn and gets its 32 bits
        // only here.
        if (file->Indexed && !alpha) {
            upright.SetBits(32);
            OpaqueIfUnused(upright);
        }
        // `Bitmap` is assigned only when everything that can fail is done.
        Bitmap = std::move(upright);
        return true;
    } catch (const std::bad_alloc&) {
        return false;
    }
}

std::optional<TBitmap> LoadPicture(const QString& path)
try {
    auto file = ReadPicture(path);
    return file ? std::optional(std::move(file->Bitmap)) : std::nullopt;
} catch (const std::bad_alloc&) {
    return {};
}

// A missing or shorter file yields fewer bytes and so compares unequal; the same holds for the
// tests below.
bool isBmpfile(const QString& filename)
{
    return Content(filename, 2) == "BM";
}

bool isGiffile(const QString& filename)
{
    return Content(filename, 3) == "GIF";
}

bool isjpgfile(const QString& filename)
{
    return Content(filename, 2) == "\xFF\xD8";
}

bool isPngfile(const QString& filename)
{
    return Content(filename, 4) == "\x89PNG";
}

bool isAnimatedPngfile(const QString& filename)
{
    // Reading stops after 1 MB, so a large animation isn't loaded just for this answer.
    constexpr int Head = 1 << 20; // an animation says so before its first pixels
    return IsAnimatedPng(Content(filename, Head));
}

// Opens the name as given, without FindFile, and doesn't check the signature. The 54 bytes are the
// file header of 14 and the usual info header of 40.
int GetBitmapfileBit(const QString& filename)
{
    constexpr int HeadersSize = 54, BitCountOffset = 28;
    QFile file(filename);
    const QByteArray head = OpenToRead(file) ? file.read(HeadersSize) : QByteArray();
    return head.size() == HeadersSize ? qFromLittleEndian<quint16>(head.data() + BitCountOffset) : 0;
}
