/*
 * Keeps what an edit is about to change and later exchanges it with the image, so that one routine
 * serves both undo and redo. Fields stay in memory in the step's records, while pixels go to a
 * temporary file and are loaded only for the exchange. Keep fills a step, Exchange picks the
 * routine for its kind, and TakeBack is a shorter way for edits that left the pixels alone. A step
 * whose pixels could not be saved is marked lost and is not exchanged again.
 */
#include "docwindow/history.h"
#include "formats/input.h"
#include "text3d/text_layers.h"

namespace kvimage
{
// These planes are exchanged piece by piece in a step with an area, so its exchange of fields must
// leave them out.
constexpr unsigned Bitmaps = lpColors | lpAlpha | lpMask;

static unsigned PartsOf(const TDocHistoryItem& item, const TqzLayer& layer)
{
    // Layers that are added or deleted travel whole, whatever parts the step names.
    if (item.ChangesStack())
        return lpAll;
    // A new canvas changes the bitmaps of adjustment layers only.
    return item.kind == hkCanvas && !layer.IsAdjustment() ? lpPlace : item.parts;
}

// The order, by record and then by plane, must match the one in which KeepLayers saved them,
// because the file is read back by position.
static std::vector<TBitmap*> PlanesOf(TDocHistoryItem& item)
{
    std::vector<TBitmap*> planes;
    for (TqzLayer& record : item.records)
        for (TBitmap* plane : PlanesOf(record, PartsOf(item, record)))
            planes.push_back(plane);
    return planes;
}

namespace
{
// A rectangle of a step's area on one plane of its layer.
struct TPiece
{
    TBitmap& plane;
    TRect box;

    TBitmap Blank() const { return TBitmap::Raw(box.Width(), box.Height(), plane.Bits()); }
    bool Fits(const TBitmap& part) const
    {
        return part.Width() == box.Width() && part.Height() == box.Height() && part.Bits() == plane.Bits();
    }
    // Calls work(begin, end, row) for each row of the piece, with the same row of a bitmap that fits.
    template <class F> void WithRows(TBitmap& part, F&& work) const
    {
        const int bytes = plane.Bits() / 8;
        for (int y = box.top; y < box.bottom; ++y)
            work(plane.Row(y) + box.left * bytes, plane.Row(y) + box.right * bytes, part.Row(y - box.top));
    }
};
}

static std::vector<TPiece> PiecesOf(const TDocHistoryItem& item, TqzImageVcl& img)
{
    std::vector<TPiece> pieces;
    // The area is clipped to each plane, as planes may differ in size. QRect counts its right and
    // bottom pixels as inside and TRect does not: columns 0 to 9 have right() 9 and become 0 to
    // 10.
    for (TBitmap* plane : PlanesOf(img.Layers[item.layers[0]], item.parts))
        for (const QRect& box : item.area& QRect(0, 0, plane->Width(), plane->Height()))
            pieces.push_back({*plane, {box.left(), box.top(), box.right() + 1, box.bottom() + 1}});
    return pieces;
}

static std::vector<TBitmap*> PlanesOf(std::vector<TBitmap>& bitmaps)
{
    std::vector<TBitmap*> planes;
    for (TBitmap& bitmap : bitmaps)
        planes.push_back(&bitmap);
    return planes;
}

void TDocHistory::SavePlanes(TDocHistoryItem& item, const std::vector<TBitmap*>& planes) const
{
    // A step without pixels gives up its file, and one that already has a file writes over it.
    // Failure is not passed on but noted in lost, so the edit itself can go on without its undo.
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
    std::vector<TBitmap> loaded = item.planes.Load(img.Threads());
    // The count is checked before the first plane is replaced, so a mismatch leaves them as they
    // were.
    Require(loaded.size() == planes.size());
    for (std::size_t i = 0; i < planes.size(); ++i)
        *planes[i] = std::move(loaded[i]);
}

static void Clear(const std::vector<TBitmap*>& planes)
{
    for (TBitmap* plane : planes)
        *plane = {};
}

// Stores the state before the edit. Order steps and added layers need no copy: the first are
// undone from their two indexes, the second are taken from the image at undo.
void TDocHistory::Keep(TDocHistoryItem& item)
{
    item.canvas = {img.PicWidth, img.PicHeight};
    if (item.kind == hkDocument) {
        item.file = TTempFile(".tmp", SnapshotPath());
        Require(item.document.Save(img, item.file.Path()));
    } else if (item.OfSelection()) {
        const std::vector<TBitmap*> planes{&img.SelRgn.nRgn};
        item.selection = WithoutPlanes(planes, [&] { return img.SelRgn; });
        SavePlanes(item, planes);
    } else if (item.kind != hkOrder && !item.AddsLayers()) {
        KeepLayers(item);
    }
}

void TDocHistory::KeepLayers(TDocHistoryItem& item)
{
    std::vector<TBitmap*> planes;
    for (const int i : item.layers) {
        Require(i >= 0 && i < img.LayerCount);
        TqzLayer& layer = img.Layers[i];
        // The record gets the fields without any pixels; just the planes that the step needs are
        // saved below.
        item.records.push_back(WithoutPlanes(PlanesOf(layer, lpAll), [&] { return layer; }));
        for (TBitmap* plane : PlanesOf(layer, PartsOf(item, layer)))
            planes.push_back(plane);
    }
    if (item.area.isEmpty()) {
        SavePlanes(item, planes);
        return;
    }
    std::vector<TBitmap> parts;
    for (const TPiece& piece : PiecesOf(item, img))
        piece.WithRows(parts.emplace_back(piece.Blank()), std::copy<uint8_t*, uint8_t*>);
    SavePlanes(item, PlanesOf(parts));
}

bool TDocHistory::Exchange(TDocHistoryItem& item)
{
    // A step for added or deleted layers has no records while its layers are in the image, so
    // empty records mean that they must come out and filled ones that they must go back.
    return !item.lost && Undamaged([&] {
        if (item.kind == hkDocument)
            ExchangeDocument(item);
        else if (item.kind == hkOrder)
            ExchangeOrder(item);
        else if (item.OfSelection())
            ExchangeSelection(item);
        else if (!item.area.isEmpty())
            ExchangeArea(item);
        else if (!item.ChangesStack())
            ExchangeLayers(item);
        else if (item.records.empty())
            TakeOut(item);
        else
            PutBack(item);
        return true;
    });
}

// Undoes an edit without loading pixels, provided the image still has those that were saved.
// Returns false where this way does not apply, before anything is exchanged, so the caller can
// still use Exchange.
bool TDocHistory::TakeBack(TDocHistoryItem& item)
{
    if (item.lost || item.ChangesStack() || item.kind == hkOrder || !item.area.isEmpty())
        return false;
    if (item.kind == hkDocument)
        return item.document.LoadFields(img);
    std::vector<TBitmap*> planes{&img.SelRgn.nRgn}, kept{&item.selection.nRgn};
    if (!item.OfSelection()) {
        planes.clear();
        kept = PlanesOf(item);
        for (std::size_t i = 0; i < item.layers.size(); ++i) {
            if (item.layers[i] >= img.LayerCount)
                return false;
            for (TBitmap* plane : PlanesOf(img.Layers[item.layers[i]], PartsOf(item, item.records[i])))
                planes.push_back(plane);
        }
    }
    if (!item.planes.Holds(planes, img.Threads()))
        return false;
    // The live pixels move into the record first, and the exchange of fields below brings them
    // back. The image ends with its old fields and the same pixels, without a copy.
    for (std::size_t i = 0; i < planes.size(); ++i)
        std::swap(*planes[i], *kept[i]);
    if (item.OfSelection())
        std::swap(img.SelRgn, item.selection);
    else
        ExchangeFields(item);
    return true;
}

// Colours count only where the layer is not transparent.
static bool LooksTheSame(const TqzLayer& a, const TqzLayer& b)
{
    if (!a.mark8.SameSize(b.mark8))
        return false;
    for (int y = 0; y < a.Height(); ++y) {
        const uint8_t* const alpha = a.mark8.Row(y);
        if (std::memcmp(alpha, b.mark8.Row(y), a.Width()) != 0)
            return false;
        for (int x = 0; x < a.Width(); ++x)
            if (alpha[x] != 0 && a.Data.Pixels(y)[x] != b.Data.Pixels(y)[x])
                return false;
    }
    return true;
}

// Decides for the steps since start whether a layer is still text once its pixels may have
// changed. If it looks as before, it stays text and gets its earlier colours back, since those
// under zero alpha may differ. Otherwise it becomes a raster layer, as its font and graphic no
// longer describe what it shows.
void TDocHistory::SettleTexts(const TSavepoint& start)
{
    if (transactions > 1) // the outermost one sees the final pixels
        return;
    for (int step = start.steps; step <= HistoryCurID; ++step) {
        TDocHistoryItem& item = HistoryList[step];
        const auto maychange = [&](const TqzLayer& before) {
            // Records and layers run in parallel, so a record's position in its vector gives the
            // index of its layer.
            const int layer = item.layers[&before - item.records.data()];
            return !item.ChangesStack() && PartsOf(item, before) & (lpColors | lpAlpha) &&
                   layer < img.LayerCount && before.nType == lkText &&
                   IsText(img.Layers[layer], before.nFont, before.nGraphic);
        };
        if (std::ranges::none_of(item.records, maychange))
            continue;
        const std::vector<TBitmap*> planes = PlanesOf(item);
        const bool kept = Undamaged([&] { return LoadPlanes(item, planes), true; });
        for (TqzLayer& before : item.records) {
            if (!maychange(before))
                continue;
            if (!kept) { // there was no room for the step's file
                TDrawn text = DrawText(before.nFont, before.nGraphic);
                before.Data = std::move(text.colors);
                before.mark8 = std::move(text.alpha);
            }
            TqzLayer& layer = img.Layers[item.layers[&before - item.records.data()]];
            if (LooksTheSame(before, layer))
                std::swap(layer.Data, before.Data);
            else
                layer.nType = lkRaster;
        }
        Clear(planes);
    }
}

void TDocHistory::ExchangeDocument(TDocHistoryItem& item)
{
    TTempFile file(".tmp", SnapshotPath());
    TSnapshot now;
    // The present document is saved before the old one replaces it. If that fails, the undo still
    // goes through, but the step is lost for redo.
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
    // All indexes are checked before the first layer changes, so that no step is half exchanged.
    for (const int i : item.layers)
        Require(i < img.LayerCount);
    const std::vector<TBitmap*> planes = PlanesOf(item);
    LoadPlanes(item, planes);
    ExchangeFields(item);
    SavePlanes(item, planes);
    Clear(planes);
}

void TDocHistory::ExchangeFields(TDocHistoryItem& item)
{
    for (std::size_t i = 0; i < item.layers.size(); ++i)
        ExchangeParts(img.Layers[item.layers[i]], item.records[i], PartsOf(item, item.records[i]));
    if (item.kind == hkCanvas) {
        std::swap(img.PicWidth, item.canvas.width);
        std::swap(img.PicHeight, item.canvas.height);
    }
}

void TDocHistory::ExchangeArea(TDocHistoryItem& item)
{
    Require(item.layers[0] < img.LayerCount);
    const std::vector<TPiece> pieces = PiecesOf(item, img);
    std::vector<TBitmap> parts = item.planes.Load(img.Threads());
    // The pieces are cut from the planes as they are now. If count, size or depth differ from the
    // saved parts, nothing may be written.
    Require(std::ranges::equal(pieces, parts, &TPiece::Fits));
    for (std::size_t i = 0; i < pieces.size(); ++i)
        pieces[i].WithRows(parts[i], std::swap_ranges<uint8_t*, uint8_t*>);
    ExchangeParts(img.Layers[item.layers[0]], item.records[0], item.parts & ~Bitmaps);
    SavePlanes(item, PlanesOf(parts));
}

void TDocHistory::ExchangeOrder(TDocHistoryItem& item)
{
    int &to = item.layers[0], &from = item.layers[1];
    Require(std::min(from, to) >= 0 && std::max(from, to) < img.LayerCount);
    TqzLayer* const layers = img.Layers;
    // With from 1 and to 3, A B C D becomes A C D B; with from 3 and to 1 it becomes A D B C. The
    // layers between shift by one place.
    if (from < to)
        std::rotate(layers + from, layers + from + 1, layers + to + 1);
    else
        std::rotate(layers + to, layers + from, layers + from + 1);
    // Both names refer to the step's own list, so this prepares the opposite move.
    std::swap(from, to);
    std::swap(img.CurrID, item.current);
}

void TDocHistory::ExchangeSelection(TDocHistoryItem& item)
{
    // The pointer stays valid over the swap: it first receives the old mask and then leads to the
    // one that was current.
    const std::vector<TBitmap*> planes{&item.selection.nRgn};
    LoadPlanes(item, planes);
    std::swap(img.SelRgn, item.selection);
    SavePlanes(item, planes);
    Clear(planes);
}

void TDocHistory::TakeOut(TDocHistoryItem& item)
{
    const int count = int(item.layers.size());
    // At least one layer must remain in the image.
    Require(count < img.LayerCount && item.layers.front() >= 0 && item.layers.back() < img.LayerCount);
    item.records.resize(count);
    const std::vector<TBitmap*> planes = PlanesOf(item);
    // Going from the top down keeps the lower indexes valid: for {1, 3}, layer 3 leaves first and
    // 1 has not moved.
    for (int i = count - 1; i >= 0; --i) {
        TqzLayer* const place = img.Layers + item.layers[i];
        std::rotate(place, place + 1, img.Layers + img.LayerCount);
        item.records[i] = std::exchange(img.Layers[--img.LayerCount], {});
    }
    std::swap(img.CurrID, item.current);
    // An added layer may have been recorded after it had become the current one.
    if (item.AddsLayers() &&
        std::find(item.layers.begin(), item.layers.end(), img.CurrID) != item.layers.end())
        img.CurrID = item.layers.front() - 1;
    // If the lowest added layer was 0, the line above gives -1, which becomes 0 here.
    img.CurrID = std::clamp(img.CurrID, 0, img.LayerCount - 1);
    SavePlanes(item, planes);
    Clear(planes);
}

void TDocHistory::PutBack(TDocHistoryItem& item)
{
    const int count = int(item.layers.size());
    // The indexes rise, so if the last one fits, the earlier ones fit too at their turn.
    Require(img.LayerCount + count <= MaxLayers && item.layers.back() < img.LayerCount + count);
    LoadPlanes(item, PlanesOf(item));
    // Each layer is appended and then rotated down to its place. Going upwards makes the stored
    // indexes final: with three layers and {1, 3}, the first lands at 1 and the second at 3 of
    // five.
    for (int i = 0; i < count; ++i) {
        img.Layers[img.LayerCount] = std::move(item.records[i]);
        TqzLayer* const place = img.Layers + item.layers[i];
        std::rotate(place, img.Layers + img.LayerCount, img.Layers + img.LayerCount + 1);
        ++img.LayerCount;
    }
    std::swap(img.CurrID, item.current);
    // Empty records tell Exchange to take the layers out next time.
    item.records.clear();
    item.file = {};
}
}
