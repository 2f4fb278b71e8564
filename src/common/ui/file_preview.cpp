/*
 * Gets a preview in one of three ways: ReadqzlZoom for layered files, a small reading for very
 * large JPEG files, and a full reading for the rest. The size returned with the last two is that
 * of the upright picture, not of the reduced one.
 */
#include "ui/file_preview.h"

#include "raster/fitted.h"
#include "ui/file_types.h"
#include "ui/load_source.h"

// It would take seconds to read all of a picture with more pixels.
constexpr qint64 ManyPixels = 50'000'000;

static TPreview PreviewOfLarge(const QString& path, TSize box, TSize size)
{
    auto file = isjpgfile(path) ? ReadSmallJpeg(path, std::max(box.width, box.height)) : std::nullopt;
    if (!file)
        return {{}, size};
    // Orientations 6 and 8 are quarter turns, so 9000 x 6000 is reported as 6000 x 9000.
    if (file->Orientation == 6 || file->Orientation == 8)
        std::swap(size.width, size.height);
    return {FittedOnWhite(AsSeen(std::move(*file)), box), size};
}

std::optional<TPreview> PreviewOf(const QString& path, TSize box)
try {
    if (IsLayered(path)) {
        auto preview = ReadqzlZoom(path);
        if (preview && (preview->Picture.Width() > box.width || preview->Picture.Height() > box.height))
            preview->Picture = FittedOnWhite(std::move(preview->Picture), box);
        return preview;
    }
    const QSize head = SizeOfPicture(path);
    // In 64 bits, since 50000 x 50000 would overflow an int.
    if (qint64(head.width()) * head.height() > ManyPixels)
        return PreviewOfLarge(path, box, {head.width(), head.height()});
    auto file = ReadPicture(path);
    if (!file || file->Bitmap.Empty())
        return {};
    TBitmap picture = AsSeen(std::move(*file));
    // Taken before the picture is moved away and reduced.
    const TSize size = SizeOf(picture);
    return TPreview{FittedOnWhite(std::move(picture), box), size};
} catch (const std::bad_alloc&) {
    return {};
}
