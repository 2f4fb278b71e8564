/*
 * Turns picture files into bitmaps for display: LoadSource gives the whole picture, PreviewOf one
 * scaled for a box. Layered files take their own readers in both, while other files pass through
 * ReadPicture and AsSeen, which settles alpha and orientation before anything is measured or
 * scaled.
 */
#include "ui/file_preview.h"

#include "codecs/bmp.h"
#include "formats/layered_files.h"
#include "platform/canvas.h"
#include "platform/numbers.h"
#include "ui/file_types.h"

TSize Fitted(TSize picture, TSize box)
{
    // The side with the larger ratio to the box sets the scale: 4000x1000 in 200x100 gives ratios
    // 20 and 10, hence 200x50. The max keeps a very thin picture at least one pixel thick. Smaller
    // pictures are enlarged.
    const double across = double(picture.width) / box.width, down = double(picture.height) / box.height;
    return across > down ? TSize{box.width, std::max(1, Round(picture.height / across))}
                         : TSize{std::max(1, Round(picture.width / down)), box.height};
}

TBitmap AsSeen(TPictureFile file)
{
    OpaqueIfUnused(file.Bitmap);
    return Upright(std::move(file.Bitmap), file.Orientation);
}

std::optional<TBitmap> LoadSource(const QString& path)
{
    if (IsLayered(path)) {
        const auto img = std::make_unique<TqzImageVcl>();
        img->UseMachineThreads();
        TBitmap flat;
        const bool read = (ExtensionOf(path) == "qzl" ? LoadqzlFile : LoadkvlFile)(*img, path) &&
                          img->OutBitmap(flat, false);
        return read ? std::optional(std::move(flat)) : std::nullopt;
    }
    auto file = ReadPicture(path);
    // A file named bmp must also have the format bmp; other extensions are not compared.
    if (!file || file->Bitmap.Empty() || (ExtensionOf(path) == "bmp" && file->Format != "bmp"))
        return {};
    return AsSeen(std::move(*file));
}

TBitmap FittedOnWhite(TBitmap picture, TSize box)
{
    const TSize size = Fitted(SizeOf(picture), box);
    // Box and size are read before the picture is moved away.
    const TRect whole = picture.Box();
    TBitmap fitted(size.width, size.height);
    StretchHalfTone(fitted, fitted.Box(), OnWhite(std::move(picture)), whole);
    return fitted;
}

std::optional<TPreview> PreviewOf(const QString& path, TSize box)
{
    if (IsLayered(path)) {
        auto preview = ReadqzlZoom(path);
        // A stored preview that fits the box keeps its size.
        if (preview && (preview->Picture.Width() > box.width || preview->Picture.Height() > box.height))
            preview->Picture = FittedOnWhite(std::move(preview->Picture), box);
        return preview;
    }
    auto file = ReadPicture(path);
    if (!file || file->Bitmap.Empty())
        return {};
    TBitmap picture = AsSeen(std::move(*file));
    const TSize size = SizeOf(picture);
    return TPreview{FittedOnWhite(std::move(picture), box), size};
}
