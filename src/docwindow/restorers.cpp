/*
 * Stores what a history step needs and swaps it with the picture. Keep fills an item before a
 * change; Exchange then trades its content for the present state, so the same call serves undo and
 * redo by turns. Bitmaps pass through SavePlanes and LoadPlanes, while the other layer data stays
 * in records. Both directions must list the planes in the same order, since they are matched by
 * position.
 */
#include "docwindow/history.h"
#include "formats/input.h"

namespace kvimage
{
// The parts that are pixel planes, which ExchangeLayers leaves out once it has swapped them row by
// row.
constexpr unsigned Bitmaps = lpColors | lpAlpha | lpMask;

static unsigned PartsOf(const TDocHistoryItem& item, const TqzLayer& layer)
{
    if (item.ChangesStack())
        return lpAll;
    // A new canvas changes the bitmaps of adjustment layers only.
    return item.kind == hkCanvas && !layer.IsAdjustment() ? lpPlace : item.parts;
}

// Lists the planes record by record, as KeepLayers does for the layers; loading relies on this
// shared order.
static std::vector<TBitmap*> PlanesOf(TDocHistoryItem& item)
{
    std::vector<TBitmap*> planes;
    for (TqzLayer& record : item.records)
        for (TBitmap* plane : PlanesOf(record, PartsOf(item, record)))
            planes.push_back(plane);
    return planes;
}

static TRect Inside(const TBitmap& plane, const TRect& area)
{
    return Intersection(area, plane.Box());
}

// Each row of the area next to that of a bitmap which is as large as it.
template <class F> static void WithRows(TBitmap& plane, const TRect& inside, TBitmap& part, F&& work)
{
    // Counts in bytes, with an exclusive right edge: columns 10 to 20 at 32 bits are the bytes 40
    // to 80 of the row.
    const int bytes = plane.Bits() / 8;
    for (int y = inside.top; y < inside.bottom; ++y) {
        uint8_t* const row = plane.Row(y);
        work(row + inside.left * bytes, row + inside.right * bytes, part.Row(y - inside.top));
    }
}

void TDocHistory::SavePlanes(TDocHistoryItem& item, const std::vector<TBitmap*>& planes) const
{
    // A failed save does not stop the edit; it marks the step as lost, and Exchange then refuses
    // it. The file is created when there is first something to hold and its path is used again
    // afterwards.
    item.lost = !Attempt([&] {
        if (TPlaneFile::HoldsNothing(planes))
            item.file = {};
        else if (item.file.Path().isEmpty())
            item.file = TTempFile(".tmp", SnapshotPath());
        return item.planes.Save(planes, item.file.Path(), img.Threads());
    });
}

void TDocHistory::LoadPlanes(TDocHistoryItem& item, const std::vector<TBitmap*>& planes) const
{
    // Everything is loaded and counted before the first target is replaced.
    std::vector<TBitmap> loaded = item.planes.Load(img.Threads());
    Require(loaded.size() == planes.size());
    for (std::size_t i = 0; i < planes.size(); ++i)
        *planes[i] = std::move(loaded[i]);
}

static void Clear(const std::vector<TBitmap*>& planes)
{
    for (TBitmap* plane : planes)
        *plane = {};
}

void TDocHistory::Keep(TDocHistoryItem& item)
{
    item.canvas = {img.PicWidth, img.PicHeight};
    if (item.kind == hkDocument) {
        item.file = TTempFile(".tmp", SnapshotPath());
        Require(item.document.Save(img, item.file.Path()));
    } else if (item.OfSelection()) {
        const std::vector<TBitmap*> planes{&img.SelRgn.nRgn};
        item.selection = WithoutPlanes(planes, [&] { return img.SelRgn; });
        // Order steps need no more than their indices, and for added layers there is nothing to
        // keep yet: TakeOut collects them when the step is undone.
        SavePlanes(item, planes);
    } else if (item.kind != hkOrder && !item.AddsLayers()) {
        KeepLayers(item);
    }
}

void TDocHistory::KeepLayers(TDocHistoryItem& item)
{
    std::vector<TBitmap*> planes;
    std::vector<TBitmap> cut;
    for (const int i : item.layers) {
        Require(i >= 0 && i < img.LayerCount);
        TqzLayer& layer = img.Layers[i];
        item.records.push_back(WithoutPlanes(PlanesOf(layer, lpAll), [&] { return layer; }));
        for (TBitmap* plane : PlanesOf(layer, PartsOf(item, layer)))
            planes.push_back(plane);
    }
    // Copies just the area out of each plane. The pointers are redirected in a second loop,
    // because a growing vector may move its elements and would leave earlier pointers dangling.
    if (!item.area.Empty()) {
        for (TBitmap* plane : planes) {
            const TRect inside = Inside(*plane, item.area);
            cut.push_back(TBitmap::Raw(inside.Width(), inside.Height(), plane->Bits()));
            WithRows(*plane, inside, cut.back(), std::copy<uint8_t*, uint8_t*>);
        }
        for (std::size_t i = 0; i < planes.size(); ++i)
            planes[i] = &cut[i];
    }
    SavePlanes(item, planes);
}

// Returns false for a lost step. For added or deleted layers the records show the direction: when
// empty, the layers are in the picture and are taken out, otherwise they are put back.
bool TDocHistory::Exchange(TDocHistoryItem& item)
{
    return !item.lost && Readable([&] {
        if (item.kind == hkDocument)
            ExchangeDocument(item);
        else if (item.kind == hkOrder)
            ExchangeOrder(item);
        else if (item.OfSelection())
            ExchangeSelection(item);
        else if (!item.ChangesStack())
            ExchangeLayers(item);
        else if (item.records.empty())
            TakeOut(item);
        else
            PutBack(item);
        return true;
    });
}

void TDocHistory::ExchangeDocument(TDocHistoryItem& item)
{
    TTempFile file(".tmp", SnapshotPath());
    TSnapshot now;
    // The present state has to be saved before Load overwrites it. If that fails the step is still
    // carried out, but it is marked as lost and cannot be reversed. The zoom stays as the user has
    // it.
    const bool kept = now.Save(img, file.Path());
    const double zoom = img.ZoomValue;
    Require(item.document.Load(img));
    img.ZoomValue = zoom;
    item.document = std::move(now);
    item.file = std::move(file);
    item.lost = !kept;
}

void TDocHistory::ExchangeLayers(TDocHistoryItem& item)
{
    for (const int i : item.layers)
        Require(i < img.LayerCount);
    const std::vector<TBitmap*> planes = PlanesOf(item);
    LoadPlanes(item, planes);
    unsigned parts = lpAll;
    if (!item.area.Empty()) {
        // An area belongs to a step of one layer, hence the first index. All sizes and depths are
        // checked before any row is swapped, so a mismatch cannot leave the layer half restored.
        // After the swap the planes hold the pixels that were just replaced.
        const std::vector<TBitmap*> whole = PlanesOf(img.Layers[item.layers[0]], item.parts);
        for (std::size_t i = 0; i < whole.size(); ++i) {
            const TRect inside = Inside(*whole[i], item.area);
            Require(planes[i]->Box() == TRect{0, 0, inside.Width(), inside.Height()} &&
                    planes[i]->Bits() == whole[i]->Bits());
        }
        for (std::size_t i = 0; i < whole.size(); ++i)
            WithRows(*whole[i], Inside(*whole[i], item.area), *planes[i],
                     std::swap_ranges<uint8_t*, uint8_t*>);
        // The pixels are exchanged already; swapping whole planes now would put the small cuts
        // into the layer.
        parts = ~Bitmaps;
    }
    // From here on nothing can fail.
    for (std::size_t i = 0; i < item.layers.size(); ++i)
        ExchangeParts(img.Layers[item.layers[i]], item.records[i], PartsOf(item, item.records[i]) & parts);
    if (item.kind == hkCanvas) {
        std::swap(img.PicWidth, item.canvas.width);
        std::swap(img.PicHeight, item.canvas.height);
    }
    SavePlanes(item, planes);
    Clear(planes);
}

void TDocHistory::ExchangeOrder(TDocHistoryItem& item)
{
    int &to = item.layers[0], &from = item.layers[1];
    Require(std::min(from, to) >= 0 && std::max(from, to) < img.LayerCount);
    TqzLayer* const layers = img.Layers;
    // Moves one layer and shifts those between: from 1 to 3 turns A B C D into A C D B. Swapping
    // the two indices afterwards makes the next call move it back.
    if (from < to)
        std::rotate(layers + from, layers + from + 1, layers + to + 1);
    else
        std::rotate(layers + to, layers + from, layers + from + 1);
    std::swap(from, to);
    std::swap(img.CurrID, item.current);
}

void TDocHistory::ExchangeSelection(TDocHistoryItem& item)
{
    const std::vector<TBitmap*> planes{&item.selection.nRgn};
    LoadPlanes(item, planes);
    std::swap(img.SelRgn, item.selection);
    SavePlanes(item, planes);
    Clear(planes);
}

void TDocHistory::TakeOut(TDocHistoryItem& item)
{
    const int count = int(item.layers.size());
    // At least one layer must remain. The front and back checks cover all indices only if the list
    // is ascending.
    Require(count < img.LayerCount && item.layers.front() >= 0 && item.layers.back() < img.LayerCount);
    item.records.resize(count);
    // Taken after the resize, so the addresses stay valid while the layers are moved into the
    // records.
    const std::vector<TBitmap*> planes = PlanesOf(item);
    // Runs from the highest index down, so that a removal does not shift the layers still to be
    // taken: 3 and then 1 out of A B C D E leaves A C E.
    for (int i = count - 1; i >= 0; --i) {
        TqzLayer* const place = img.Layers + item.layers[i];
        std::rotate(place, place + 1, img.Layers + img.LayerCount);
        item.records[i] = std::exchange(img.Layers[--img.LayerCount], {});
    }
    std::swap(img.CurrID, item.current);
    // An added layer may be recorded once it is there and current.
    if (item.AddsLayers() &&
        std::find(item.layers.begin(), item.layers.end(), img.CurrID) != item.layers.end())
        img.CurrID = item.layers.front() - 1;
    // If the added layer was at index 0 the line above gives -1, which becomes 0 here.
    img.CurrID = std::clamp(img.CurrID, 0, img.LayerCount - 1);
    SavePlanes(item, planes);
    Clear(planes);
}

void TDocHistory::PutBack(TDocHistoryItem& item)
{
    const int count = int(item.layers.size());
    Require(img.LayerCount + count <= MaxLayers && item.layers.back() < img.LayerCount + count);
    LoadPlanes(item, PlanesOf(item));
    // Runs upwards, so each index is right when its turn comes: into A C E, B goes to 1 and then D
    // to 3. Each layer is placed at the end and rotated down to its index.
    for (int i = 0; i < count; ++i) {
        img.Layers[img.LayerCount] = std::move(item.records[i]);
        TqzLayer* const place = img.Layers + item.layers[i];
        std::rotate(place, img.Layers + img.LayerCount, img.Layers + img.LayerCount + 1);
        ++img.LayerCount;
    }
    std::swap(img.CurrID, item.current);
    // Empty records make the next Exchange take the layers out again.
    item.records.clear();
    item.file = {};
}
}
