/*
 * Takes and restores undo states. Save sends the planes to a file and copies layers and fields
 * while the planes are set aside; Load builds a second document from both parts and swaps it in at
 * the end, whereas LoadFields reuses the planes still in the document.
 */
#include "formats/snapshot.h"

#include "formats/input.h"
#include "formats/layer_parts.h"
#include "platform/memory.h"

static std::vector<TBitmap*> AllPlanes(TqzImageVcl& img)
{
    // The order matters: the selection mask first, then the layers. Load assigns bitmaps to places
    // by index, so saving and loading must list them alike.
    std::vector<TBitmap*> planes{&img.SelRgn.nRgn};
    for (int i = 0; i < img.LayerCount; ++i) {
        const std::vector<TBitmap*> more = PlanesOf(img.Layers[i], lpAll);
        planes.insert(planes.end(), more.begin(), more.end());
    }
    return planes;
}

bool TSnapshot::Save(TqzImageVcl& img, const QString& filename)
{
    return Attempt([&] {
        const std::vector<TBitmap*> bitmaps = AllPlanes(img);
        TSnapshot made;
        if (!made.planes.Save(bitmaps, filename, img.Threads()))
            return false;
        WithoutPlanes(bitmaps, [&] {
            made.layers.assign(img.Layers, img.Layers + img.LayerCount);
            made.fields = ValuesOf(DocumentFields(img));
        });
        *this = std::move(made);
        return true;
    });
}

bool TSnapshot::LoadFields(TqzImageVcl& img) const
{
    const std::vector<TBitmap*> bitmaps = AllPlanes(img);
    if (img.LayerCount != std::ssize(layers) || !planes.Holds(bitmaps, img.Threads()))
        return false;
    return Attempt([&] {
        // The copies are made before img is touched, since making them can run out of memory.
        auto records = layers;
        auto values = fields;
        WithoutPlanes(bitmaps, [&] {
            std::move(records.begin(), records.end(), img.Layers);
            DocumentFields(img) = std::move(values);
        });
        return true;
    });
}

bool TSnapshot::Load(TqzImageVcl& img) const
{
    return Undamaged([&] {
        auto read = Beside(img);
        // LayerCount and layers must be set before AllPlanes walks through them.
        read->LayerCount = int(layers.size());
        std::copy(layers.begin(), layers.end(), read->Layers);
        DocumentFields(*read) = fields;

        std::vector<TBitmap> bitmaps = planes.Load(img.Threads());
        const std::vector<TBitmap*> places = AllPlanes(*read);
        for (std::size_t i = 0; i < places.size(); ++i)
            *places[i] = std::move(bitmaps[i]);
        RequireMemory(TakePlace(img, *read));
        return true;
    });
}
