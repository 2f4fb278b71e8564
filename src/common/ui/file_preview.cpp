#include "ui/file_preview.h"

#include "raster/fitted.h"
#include "ui/file_types.h"
#include "ui/load_source.h"

std::optional<TPreview> PreviewOf(const QString& path, TSize box)
{
    if (IsLayered(path)) {
        auto preview = ReadqzlZoom(path);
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
