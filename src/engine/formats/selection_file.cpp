/*
 * Turns the selection into bytes and back. The bytes are a head, then a box, a list of points or a
 * bitmap depending on the kind, then one more byte if a shape has smooth edges. ReadSelection
 * parses them into a separate TSelRgn, so damaged input leaves the document alone. It completes
 * rectangles and masks itself, while Load has CreateRgnBmp build the other shapes and puts the old
 * selection back if that fails.
 */
#include "formats/selection_file.h"

#include "codecs/bmp.h"
#include "formats/input.h"
#include "formats/streams.h"
#include "model/selection.h"
#include "platform/files.h"

#include <cstring>

namespace
{
constexpr char Magic[4] = {3, 'S', 'E', 'L'};
constexpr int MaxPoints = 10001;

struct THead
{
    char magic[4];
    uint32_t kind;
    int32_t count, Lx, Ly;
};
// The struct is read and written as raw bytes, so padding or a changed field would change the file
// format.
static_assert(sizeof(THead) == 20);

struct TBox
{
    TPoint first, second;
    int32_t nX1, nY1;
};

// Copies the value as it lies in memory, so the layout of the struct is the layout in the file.
template <class T> void Append(QByteArray& bytes, const T& value)
{
    bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
}

// A point of a selection. Only a damaged file has points so far from any picture.
TPoint Near(int64_t x, int64_t y)
{
    // Far is 16,777,216. Sums arrive as int64_t, so extreme 32-bit values cannot wrap around
    // before the test, and what passes fits an int32_t.
    constexpr int64_t Far = 1 << 24;
    Require(std::abs(x) <= Far && std::abs(y) <= Far);
    return {int32_t(x), int32_t(y)};
}

// Builds the mask of a rectangle: on the layer when it fits there, else on the canvas, like other shapes.
void BuildRectangle(const TqzImageVcl& img, TSelRgn& sel)
{
    TRect frame = LayerFrame(img, img.CurrID);
    const auto fits = [&](TPoint p) {
        // The far edges are included because right and bottom lie just outside the filled box. On
        // a layer 100 wide, a box from 0 to 100 fits and one to 101 does not.
        return p.x >= 0 && p.y >= 0 && p.x <= frame.Width() && p.y <= frame.Height();
    };
    if (!fits(sel.nRgnPts[0]) || !fits(sel.nRgnPts[1])) {
        // The points count from the corner of the layer; they are shifted to canvas positions
        // before the frame changes to the canvas.
        MovePoints(sel, frame.left, frame.top);
        frame = CanvasFrame(img);
    }
    sel.Lx = frame.left;
    sel.Ly = frame.top;
    sel.nRgn = EmptyMask(frame);
    // The two corners may come in any order: x values of 40 and 10 give left 10 and right 40.
    const auto [left, right] = std::minmax(sel.nRgnPts[0].x, sel.nRgnPts[1].x);
    const auto [top, bottom] = std::minmax(sel.nRgnPts[0].y, sel.nRgnPts[1].y);
    TCanvas canvas(sel.nRgn);
    canvas.Brush.Color = clWhite;
    canvas.FillRect({left, top, right, bottom});
}

// Follows the points of a shape with smooth edges.
constexpr char Smooth = 1;

TSelRgn ReadSelection(const TqzImageVcl& img, const QByteArray& stream, bool assaved)
{
    qsizetype at = 0;
    const auto take = [&](void* to, qsizetype size) {
        // Compares with the bytes that remain instead of adding to at, so a short stream is
        // refused before anything is copied.
        Require(size <= stream.size() - at);
        std::copy_n(stream.data() + at, size, static_cast<char*>(to));
        at += size;
    };
    THead head;
    take(&head, sizeof head);
    Require(std::memcmp(head.magic, Magic, sizeof Magic) == 0 && head.kind <= skCurve);

    const TSelRgn& old = img.SelRgn;
    const TqzLayer& layer = img.CurrentLayer();
    const TPoint origin = Near(head.Lx, head.Ly);
    const auto onlayer = [&](TPoint p) {
        // Goes from saved coordinates through the canvas to the current layer. A point at 5 with
        // Lx 100 and a layer at 80 becomes 25.
        return Near(int64_t(p.x) + origin.x - layer.lx, int64_t(p.y) + origin.y - layer.ly);
    };
    TSelRgn sel;
    sel.Lx = origin.x;
    sel.Ly = origin.y;
    sel.nType = uint8_t(head.kind);
    sel.nSeled = true;
    sel.nOptimize = old.nOptimize;
    sel.nIID = old.nIID;
    sel.nX1 = old.nX1;
    sel.nY1 = old.nY1;
    if (head.kind == skMask) {
        // The rest of the stream is the bitmap. The points are not part of it, so those of the old
        // selection are kept.
        sel.nRgnPts = old.nRgnPts;
        sel.nRgn = ReadGreyPlane(stream.sliced(at));
        Require(!sel.nRgn.Empty());
    } else if (head.kind <= skEllipse) {
        TBox box;
        take(&box, sizeof box);
        sel.nRgnPts = {onlayer(box.first), onlayer(box.second)};
        sel.nX1 = box.nX1;
        sel.nY1 = box.nY1;
    } else {
        // Checked before resize, so that a damaged count cannot ask for a huge amount of memory.
        Require(head.count >= 0 && head.count <= MaxPoints);
        sel.nRgnPts.resize(head.count);
        take(sel.nRgnPts.data(), head.count * sizeof(TPoint));
        for (TPoint& point : sel.nRgnPts)
            point = onlayer(point);
    }
    // The byte is present only for smooth edges. If the stream ends here, the edges are not
    // smooth.
    if (assaved && head.kind != skMask)
        sel.nOptimize = stream.sliced(at).startsWith(Smooth);
    if (head.kind == skRect)
        BuildRectangle(img, sel);
    return sel;
}

bool Load(TqzImageVcl& img, const QByteArray& stream, bool assaved)
{
    return Readable([&] {
        // ReadSelection finishes before the exchange takes place, so a stream that it refuses
        // leaves img.SelRgn untouched.
        TSelRgn old = std::exchange(img.SelRgn, ReadSelection(img, stream, assaved));
        if (img.SelRgn.nType == skRect || img.SelRgn.nType == skMask ||
            img.CreateRgnBmp(img.CurrID, 0, 0, img.SelRgn.nType, img.SelRgn.nOptimize))
            return true;
        img.SelRgn = std::move(old);
        return false;
    });
}
}

bool SaveSelRgnToStream(const TqzImageVcl& img, QByteArray& OutMM)
{
    const TSelRgn& sel = img.SelRgn;
    if (!sel.nSeled)
        return false;
    return Attempt([&] {
        QByteArray bytes;
        THead head{{}, sel.nType, int32_t(sel.nRgnPts.size()), sel.Lx, sel.Ly};
        std::copy(std::begin(Magic), std::end(Magic), head.magic);
        Append(bytes, head);
        // A box is stored with two points in any case; one that is missing becomes a zero point.
        const auto point = [&](std::size_t i) { return i < sel.nRgnPts.size() ? sel.nRgnPts[i] : TPoint{}; };
        if (sel.nType <= skEllipse)
            Append(bytes, TBox{point(0), point(1), sel.nX1, sel.nY1});
        else if (sel.nType == skMask)
            bytes += WriteBmp(sel.nRgn);
        else
            for (const TPoint& p : sel.nRgnPts)
                Append(bytes, p);
        if (sel.nOptimize && sel.nType != skMask)
            bytes += Smooth;
        // OutMM is replaced only once the bytes are complete.
        OutMM = std::move(bytes);
        return true;
    });
}

bool SaveSelRgn(const TqzImageVcl& img, const QString& filename)
{
    QByteArray bytes;
    return SaveSelRgnToStream(img, bytes) && ReplaceFile(filename, bytes);
}

bool LoadSaveSelrgnFromStream(TqzImageVcl& img, const QByteArray& SrcMM)
{
    return Load(img, SrcMM, false);
}

bool LoadSelectionAsSaved(TqzImageVcl& img, const QByteArray& SrcMM)
{
    return Load(img, SrcMM, true);
}

bool LoadSaveSelrgn(TqzImageVcl& img, const QString& filename)
{
    return Readable([&] {
        TInput file(filename);
        return LoadSaveSelrgnFromStream(img, file.Read(file.Left()));
    });
}
