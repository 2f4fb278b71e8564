/*
 * Stores a document for undo and brings it back. Save writes the bare pixels of all planes one
 * after another into a file and keeps sizes, palettes, checksums and records in memory. Load
 * builds a second document from both and lets it take the place of the open one once every
 * checksum agrees. Both rely on PlanesOf giving the same order.
 */
#include "formats/snapshot.h"

#include "formats/input.h"
#include "platform/threads.h"

#include <QScopeGuard>

#include <zlib.h>

namespace
{
std::vector<TBitmap*> PlanesOf(TqzImageVcl& img)
{
    // The selection comes first, then 13 planes for each layer, so two layers make 27. The file
    // has no marks between planes; this order alone tells which bytes belong where.
    std::vector<TBitmap*> planes{&img.SelRgn.nRgn};
    for (int i = 0; i < img.LayerCount; ++i) {
        TqzLayer& layer = img.Layers[i];
        planes.insert(planes.end(), {&layer.Data, &layer.mark8, &layer.Mark, &layer.nProjectionBmp,
                                     &layer.nInnerProjectionBmp, &layer.nOutLightBmp, &layer.nInnerLightBmp,
                                     &layer.nInnerBevelBmp, &layer.nDrawFrameBmp, &layer.nShadeAddBmp,
                                     &layer.nDesignBmp, &layer.nShadeFrameBmp, &layer.nGuangzeBmp});
    }
    return planes;
}

std::size_t SizeOf(const TBitmap& plane)
{
    return plane.Stride() * plane.Height();
}

uint32_t CheckOf(const TBitmap& plane)
{
    // 1 is the usual start of Adler-32, and also the result for a plane without bytes.
    return uint32_t(adler32_z(1, plane.Row(0), SizeOf(plane)));
}
}

bool TSnapshot::Save(TqzImageVcl& img, const QString& filename)
{
    return Attempt([&] {
        const std::vector<TBitmap*> bitmaps = PlanesOf(img);
        // Everything is gathered here and replaces the present values only at the end, so a
        // failure midway leaves them unchanged.
        TSnapshot made;
        made.file = filename;
        made.planes.resize(bitmaps.size());
        // Each thread writes only the entries of its own range, so no lock is needed.
        RunBands(int(bitmaps.size()), img.Threads(), [&](int first, int last) {
            for (int i = first; i < last; ++i) {
                const TBitmap& plane = *bitmaps[i];
                made.planes[i] = {plane.Width(), plane.Height(), plane.Bits(),
                                  plane.HasOwnPalette() ? std::optional(plane.Palette()) : std::nullopt,
                                  CheckOf(plane)};
            }
        });
        QFile out(filename);
        if (!out.open(QIODevice::WriteOnly | QIODevice::Unbuffered))
            return false;
        for (const TBitmap* plane : bitmaps) {
            const auto size = qint64(SizeOf(*plane));
            if (size > 0 && out.write(reinterpret_cast<const char*>(plane->Row(0)), size) != size) {
                // Gives the disk space back at once when the plane could not be written whole.
                out.resize(0);
                return false;
            }
        }

        // The planes step aside while the records are copied.
        std::vector<TBitmap> aside(bitmaps.size());
        // Its own inverse: the first call leaves empty bitmaps in the document, the second returns
        // the real ones.
        const auto exchange = [&] {
            for (std::size_t i = 0; i < bitmaps.size(); ++i)
                std::swap(*bitmaps[i], aside[i]);
        };
        exchange();
        // Brings the planes back on every way out, also when copying the records throws.
        const auto back = qScopeGuard(exchange);
        made.layers.assign(img.Layers, img.Layers + img.LayerCount);
        made.fields = ValuesOf(DocumentFields(img));
        *this = std::move(made);
        return true;
    });
}

bool TSnapshot::Load(TqzImageVcl& img) const
{
    return Readable([&] {
        auto read = Beside(img);
        // Must be set before PlanesOf, which goes by LayerCount to find the planes.
        read->LayerCount = int(layers.size());
        std::copy(layers.begin(), layers.end(), read->Layers);
        DocumentFields(*read) = fields;

        QFile in(file);
        Require(in.open(QIODevice::ReadOnly | QIODevice::Unbuffered));
        const std::vector<TBitmap*> bitmaps = PlanesOf(*read);
        for (std::size_t i = 0; i < bitmaps.size(); ++i) {
            const TPlane& plane = planes[i];
            // The sizes come from memory, not from the file, so a file that is too short shows up
            // as an incomplete read.
            TBitmap bitmap = TBitmap::Raw(plane.width, plane.height, plane.bits);
            if (plane.palette)
                bitmap.SetPalette(*plane.palette);
            const auto size = qint64(SizeOf(bitmap));
            Require(size == 0 || in.read(reinterpret_cast<char*>(bitmap.Row(0)), size) == size);
            *bitmaps[i] = std::move(bitmap);
        }
        // Checked after all planes are read and before TakePlace, so damaged pixels do not reach
        // the open document.
        RunBands(int(bitmaps.size()), img.Threads(), [&](int first, int last) {
            for (int i = first; i < last; ++i)
                Require(CheckOf(*bitmaps[i]) == planes[i].check);
        });
        return TakePlace(img, *read);
    });
}
