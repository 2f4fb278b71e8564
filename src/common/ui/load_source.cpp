/*
 * Reads a picture file of either sort, layered or plain, into one bitmap. ReadSource leaves the
 * pixels as stored, with their orientation beside them; LoadSource also applies AsSeen.
 */
#include "ui/load_source.h"

#include "codecs/bmp.h"
#include "formats/layered_files.h"
#include "ui/file_types.h"

TBitmap AsSeen(TPictureFile file)
{
    if (file.Format != "bmp") // ReadPicture has judged that, and a frame may be wholly clear
        OpaqueIfUnused(file.Bitmap);
    return Upright(std::move(file.Bitmap), file.Orientation);
}

std::optional<TPictureFile> ReadSource(const QString& path, TGround ground)
{
    if (IsLayered(path)) {
        const auto img = std::make_unique<TqzImageVcl>();
        img->UseMachineThreads();
        TBitmap flat;
        // OutBitmap runs only after a successful load. Its last argument is true for a colored
        // ground, or for AsShown when the image has a BackType other than 0.
        const bool read = (ExtensionOf(path) == "qzl" ? LoadqzlFile : LoadkvlFile)(*img, path) &&
                          img->OutBitmap(flat, ground == TGround::Colored ||
                                                   (ground == TGround::AsShown && img->BackType != 0));
        return read ? std::optional(
                          TPictureFile{.Bitmap = std::move(flat), .Format = "kvl", .Dpi = img->PicDPI})
                    : std::nullopt;
    }
    auto file = ReadPicture(path);
    // A .bmp file whose contents turn out to be another format is refused, like an empty picture.
    if (!file || file->Bitmap.Empty() || (ExtensionOf(path) == "bmp" && file->Format != "bmp"))
        return {};
    return file;
}

std::optional<TBitmap> LoadSource(const QString& path)
{
    auto file = ReadSource(path);
    return file ? std::optional(AsSeen(std::move(*file))) : std::nullopt;
}
