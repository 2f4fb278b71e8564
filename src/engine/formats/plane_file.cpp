/*
 * Keeps the pixels of bitmaps in a file and their sizes, depths, palettes and checksums in memory.
 * The file says nothing of its own layout, so Load needs the object that Save filled. Load reads
 * the planes back in the saved order and compares their checksums; Holds compares bitmaps with the
 * saved description without touching the file.
 */
#include "formats/plane_file.h"

#include "formats/input.h"
#include "platform/threads.h"

#include <zlib.h>

static std::size_t BytesOf(const TBitmap& plane)
{
    // Counts whole strides, padding included, and needs the rows to lie in one block from Row(0)
    // on.
    return plane.Stride() * plane.Height();
}

static uint32_t CheckOf(const TBitmap& plane)
{
    return uint32_t(adler32_z(1, plane.Row(0), BytesOf(plane)));
}

bool TPlaneFile::HoldsNothing(const std::vector<TBitmap*>& bitmaps)
{
    return std::all_of(bitmaps.begin(), bitmaps.end(), [](const TBitmap* plane) { return plane->Empty(); });
}

std::vector<TPlaneFile::TPlane> TPlaneFile::Described(const std::vector<TBitmap*>& bitmaps, int threads)
{
    // Sized beforehand, so that each band writes its own elements and nothing moves.
    std::vector<TPlane> planes(bitmaps.size());
    RunBands(int(bitmaps.size()), threads, [&](int first, int last) {
        for (int i = first; i < last; ++i) {
            const TBitmap& plane = *bitmaps[i];
            planes[i] = {plane.Width(), plane.Height(), plane.Bits(),
                         plane.HasOwnPalette() ? std::optional(plane.Palette()) : std::nullopt,
                         CheckOf(plane)};
        }
    });
    return planes;
}

bool TPlaneFile::Holds(const std::vector<TBitmap*>& bitmaps, int threads) const
{
    return planes == Described(bitmaps, threads);
}

bool TPlaneFile::Save(const std::vector<TBitmap*>& bitmaps, const QString& filename, int threads)
{
    file = filename;
    planes = Described(bitmaps, threads);
    // No file is written for empty planes; Load does not open one either, as their sizes are 0.
    if (HoldsNothing(bitmaps))
        return true;
    QFile out(filename);
    if (!out.open(QIODevice::WriteOnly | QIODevice::Unbuffered))
        return false;
    for (const TBitmap* plane : bitmaps) {
        const auto size = qint64(BytesOf(*plane));
        if (size > 0 && out.write(reinterpret_cast<const char*>(plane->Row(0)), size) != size) {
            // A failed write leaves an empty file, not half of the planes.
            out.resize(0);
            return false;
        }
    }
    return true;
}

std::vector<TBitmap> TPlaneFile::Load(int threads) const
{
    QFile in(file);
    std::vector<TBitmap> bitmaps;
    for (const TPlane& plane : planes) {
        TBitmap& bitmap = bitmaps.emplace_back(TBitmap::Raw(plane.width, plane.height, plane.bits));
        if (plane.palette)
            bitmap.SetPalette(*plane.palette);
        const auto size = qint64(BytesOf(bitmap));
        if (size == 0)
            continue;
        Require(in.isOpen() || in.open(QIODevice::ReadOnly | QIODevice::Unbuffered));
        Require(in.read(reinterpret_cast<char*>(bitmap.Row(0)), size) == size);
    }
    // The checksums wait until the reading is done, since the file is read in sequence.
    RunBands(int(bitmaps.size()), threads, [&](int first, int last) {
        for (int i = first; i < last; ++i)
            Require(CheckOf(bitmaps[i]) == planes[i].check);
    });
    return bitmaps;
}
