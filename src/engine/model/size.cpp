/*
 * Scales, crops and reframes the layers of a document together with its canvas. New planes are
 * made aside, and a layer is touched only once its replacement is complete. ZoomImage and
 * CutoutImage collect a TLayerState for each layer, let SetCanvas change the picture size, and
 * swap the states in last, because SetCanvas can still report failure. ZoomLayer takes the same
 * path for a single layer, while SetFrame and LayerCut keep their new planes in local bitmaps
 * until all are made.
 */
#include "model/size.h"

#include "model/channels.h"
#include "model/places.h"
#include "model/selection.h"
#include "platform/canvas.h"
#include "platform/memory.h"
#include "raster/clear_pixels.h"
#include "raster/resample.h"
#include "text3d/scale_text.h"
#include "text3d/text_layers.h"

namespace
{
using TZoom = bool (*)(const TBitmap& source, TBitmap& target, int Nw, int Nh, const TWork& work);

// Gives a stretch function the TZoom signature. The result is always true, because a failed
// allocation in Raw throws instead. Each Stretch makes a function of its own, which lets
// ZoomedLayer recognise a method by comparing pointers.
template <auto Stretch> bool Stretched(const TBitmap& source, TBitmap& target, int Nw, int Nh, const TWork&)
{
    target = TBitmap::Raw(Nw, Nh, source.Bits());
    Stretch(target, target.Box(), source, source.Box());
    return true;
}

bool HalfTone8(const TBitmap& source, TBitmap& target, int Nw, int Nh, const TWork&)
{
    return WinZoomBmp8Bit(source, target, Nw, Nh);
}

// The resampling methods, in the order in which dialogs list them.
constexpr struct
{
    // `pixels` resamples the colours and the layer mask, `alpha` the mark8 plane.
    TZoom pixels, alpha;
} Methods[] = {{Stretched<StretchPlain>, Stretched<StretchPlain>},
               {qzZoomBmp, qzZoomBmp8},
               {qzZoomBmpBest, qzZoomBmpBest8},
               {Stretched<StretchHalfTone>, HalfTone8}};

// A resampler fails only when memory runs out.
TBitmap Zoomed(TZoom zoom, const TBitmap& source, int width, int height, const TWork& work)
{
    TBitmap target;
    RequireMemory(zoom(source, target, width, height, work));
    return target;
}

// Scales the settings of a text layer and draws it anew. Its letters keep their proportions.
TLayerState ZoomedText(const TqzLayer& layer, TSize size, const TWork& work)
{
    // At an unchanged size the text is copied and not drawn again.
    if (size == SizeOf(layer.Data))
        return StateOf(layer);
    const double across = double(size.width) / layer.Width(), down = double(size.height) / layer.Height();
    // The font follows the side that changes by more pixels. From 200x50 to 220x100 the height
    // changes by 50 and the width by 20, so the first factor is `down`, 2.0, and not `across`,
    // 1.1. A tie goes to the width.
    const bool byheight = std::abs(size.height - layer.Height()) > std::abs(size.width - layer.Width());
    TkvFont font = layer.nFont;
    TqzGraphic graphic = layer.nGraphic;
    ScaleText(font, graphic, {float(byheight ? down : across), across, down});
    TDrawn text = DrawText(font, graphic);
    TBitmap mask;
    // The mask takes the size of the drawn text, which need not be exactly the size asked for.
    if (layer.UseMark)
        mask = Zoomed(qzZoomBmp, WholeMask(layer), text.colors.Width(), text.colors.Height(), work);
    return {std::move(text.colors),
            std::move(text.alpha),
            std::move(mask),
            font,
            graphic,
            layer.lx,
            layer.ly,
            layer.nType};
}

// A layer in another size; an adjustment layer takes that of the canvas instead.
TLayerState ZoomedLayer(TqzImageVcl& img, int index, TSize size, TSize canvas, uint8_t id)
{
    const TqzLayer& layer = img.Layers[index];
    const TWork work = img.Work();
    // Only the mask of an adjustment layer is resampled, with qzZoomBmp whatever the id; `size` is
    // not used for it.
    if (layer.IsAdjustment()) {
        TLayerState state = StateOf(layer);
        if (layer.UseMark)
            state.Mark = Zoomed(qzZoomBmp, layer.Mark, canvas.width, canvas.height, work);
        return state;
    }
    // A thin layer can round to nothing, as 3 pixels at a factor of 0.1 do, so at least one pixel
    // is kept each way.
    const int width = std::max(1, size.width), height = std::max(1, size.height);
    // Text is handled before the id is looked at, as it is drawn anew and not resampled by a
    // chosen method.
    if (layer.nType == lkText)
        return ZoomedText(layer, {width, height}, work);
    // An id beyond the table gives back the layer as it is.
    if (id >= std::size(Methods))
        return StateOf(layer);
    const auto& method = Methods[id];
    const auto zoom = [&](const TBitmap& source) {
        return Zoomed(method.pixels, source, width, height, work);
    };
    // The new alpha has to exist before the colours, because MixedColors works with both the old
    // and the new one.
    TBitmap alpha = Zoomed(method.alpha, layer.mark8, width, height, work);
    // False for method 0 alone, which stretches the colours without regard to alpha.
    const bool mixes = method.pixels != Stretched<StretchPlain>;
    // Braced values are evaluated from left to right, so MixedColors has read `alpha` before the
    // next value moves it away.
    return {mixes ? MixedColors(layer.Data, layer.mark8, alpha, work.Threads, zoom) : zoom(layer.Data),
            std::move(alpha),
            layer.UseMark ? zoom(WholeMask(layer)) : TBitmap(),
            layer.nFont,
            layer.nGraphic,
            layer.lx,
            layer.ly,
            layer.nType};
}

// Whether the selection takes nothing from the pixels that show in this part of a layer.
bool KeepsAll(const TqzImageVcl& img, const TqzLayer& layer, const TRect& part)
{
    // The selection is asked for in canvas coordinates, hence the shift by lx and ly. Pixel (0, 0)
    // of `selected` then matches the top left corner of `part`.
    const TkvBitmapEx selected = MaskIn(img.SelRgn, part.Moved(layer.lx, layer.ly));
    // A visible pixel selected at 254 already counts as a loss; one with alpha 0 may be
    // unselected.
    for (int y = 0; y < part.Height(); ++y)
        for (int x = 0; x < part.Width(); ++x)
            if (layer.mark8.Row(part.top + y)[part.left + x] != 0 && selected.Row(y)[x] != 255)
                return false;
    return true;
}

// The pixels inside the crop as far as they are selected, at their new place; no pixels for a layer outside.
// What is partly selected keeps its colour and fades.
// A text stays whole unless that changes what it shows.
TLayerState Cropped(const TqzImageVcl& img, const TqzLayer& layer, const TRect& crop)
{
    // The planes start empty. CutoutImage takes empty Data to mean that the layer lies outside the
    // crop.
    TLayerState state{{}, {}, {}, layer.nFont, layer.nGraphic, layer.lx, layer.ly, layer.nType};
    if (layer.IsAdjustment()) {
        state.Data = layer.Data;
        state.mark8 = layer.mark8;
        // The mask of an adjustment layer is cut in canvas coordinates, without regard to lx and
        // ly.
        if (layer.UseMark)
            state.Mark = PartOf(layer.Mark, crop, clWhite);
        return state;
    }
    // The crop in the layer's own pixels. With lx 30, a width of 60 and a crop from 50 to 150, the
    // crop becomes 20 to 120 and the part 20 to 60. Its place on the canvas is 50, so the new lx
    // is 0.
    const TRect part = Intersection(crop.Moved(-layer.lx, -layer.ly), layer.Data.Box());
    if (part.Empty())
        return state;
    if (layer.nType == lkText) {
        // A text that loses nothing visible only moves and stays a text, even where its box
        // reaches beyond the crop.
        if (KeepsAll(img, layer, part)) {
            state = StateOf(layer);
            state.lx -= crop.left;
            state.ly -= crop.top;
            return state;
        }
        // The remaining pixels no longer match what the text settings would draw, so the layer
        // becomes a raster one.
        state.nType = lkRaster;
    }
    const TPoint place{layer.lx + part.left, layer.ly + part.top};
    state.lx = place.x - crop.left;
    state.ly = place.y - crop.top;
    if (layer.UseMark)
        state.Mark = PartOf(layer.Mark, part, clWhite);
    state.Data = TBitmap::Raw(part.Width(), part.Height());
    // Raw leaves the pixels undefined, so they need a colour wherever the loop below writes none.
    state.Data.FillColor(img.backColor);
    state.mark8 = EmptyMask(part);
    EachSelected(img, place, state.Data, [&](int x, int y, uint8_t value) {
        state.Data.Pixels(y)[x] = layer.Data.Pixel(part.left + x, part.top + y);
        state.mark8.Row(y)[x] = Toward(0, layer.mark8.Row(part.top + y)[part.left + x], value / 255.0);
    });
    return state;
}

// Whether an adjustment layer needs no new mask.
bool FitsCanvas(const TqzImageVcl& img, const TqzLayer& layer)
{
    return !layer.UseMark || (layer.Mark.Width() == img.PicWidth && layer.Mark.Height() == img.PicHeight);
}
}

// Swapping leaves the former content of the layer in this state, so a second call would put it
// back.
void TLayerState::Exchange(TqzLayer& layer)
{
    std::swap(Data, layer.Data);
    std::swap(mark8, layer.mark8);
    std::swap(Mark, layer.Mark);
    std::swap(nFont, layer.nFont);
    std::swap(nGraphic, layer.nGraphic);
    std::swap(lx, layer.lx);
    std::swap(ly, layer.ly);
    std::swap(nType, layer.nType);
}

TLayerState StateOf(const TqzLayer& layer)
{
    return {layer.Data,     layer.mark8, layer.Mark, layer.nFont,
            layer.nGraphic, layer.lx,    layer.ly,   layer.nType};
}

TBitmap WholeMask(const TqzLayer& layer)
{
    // A mask smaller than the layer is extended with white; one of the right size is copied
    // unchanged.
    TBitmap mask = layer.Mark;
    mask.SetSize(layer.Width(), layer.Height());
    return mask;
}

void SetFrame(TqzLayer& layer, const TRect& frame, TColor color, TColor alpha)
{
    // All three parts are made before the first assignment, so a failed allocation leaves the
    // planes matching each other. Without UseMark the stored mask is replaced by an empty one.
    TBitmap data = PartOf(layer.Data, frame, color), mark8 = PartOf(layer.mark8, frame, alpha),
            mask = layer.UseMark ? PartOf(layer.Mark, frame, clWhite) : TBitmap();
    layer.Data = std::move(data);
    layer.mark8 = std::move(mark8);
    layer.Mark = std::move(mask);
}

std::optional<TPoint> AnchorShift(int Alv, int dW, int dH)
{
    // With dW 40, anchor 0 shifts the content by 20, anchor 1 by 0 and anchor 3 by 40. For a
    // shrinking canvas dW is negative and the content moves out at the left.
    const TPoint places[] = {{dW / 2, dH / 2}, {0, 0},       {dW / 2, 0}, {dW, 0},    {dW, dH / 2},
                             {dW, dH},         {dW / 2, dH}, {0, dH},     {0, dH / 2}};
    return Alv >= 0 && Alv < int(std::size(places)) ? std::optional(places[Alv]) : std::nullopt;
}

TSize TScaling::Size(TSize size) const
{
    return {Round(size.width * sx), Round(size.height * sy)};
}

TPoint TScaling::Place(TPoint place) const
{
    // With from.x 100, to.x 40 and sx 0.5, a place at 160 comes to 40 + 60 * 0.5 = 70.
    return {Round(to.x + (place.x - from.x) * sx), Round(to.y + (place.y - from.y) * sy)};
}

bool ReSetLayerSize(TqzImageVcl& img, int index, TPoint place, TSize size, int zoomty)
{
    if (!img.ZoomLayer(index, size.width, size.height, uint8_t(zoomty)))
        return false;
    img.Layers[index].lx = place.x;
    img.Layers[index].ly = place.y;
    return true;
}

bool SetCanvas(TqzImageVcl& img, int width, int height)
{
    return Attempt([&] {
        // Allocated before any member changes, so that running out of memory here costs nothing.
        TBitmap show(width, height);
        // RedrawBackBmp gets no size as an argument, so the new one is set first and taken back if
        // it fails.
        const TSize former{std::exchange(img.PicWidth, width), std::exchange(img.PicHeight, height)};
        if (!img.RedrawBackBmp()) {
            img.PicWidth = former.width;
            img.PicHeight = former.height;
            return false;
        }
        img.ShowBmp = std::move(show);
        // RefZoom computes the view size from ZoomValue, so the zoom is reset before that call.
        if (img.AutoSize)
            img.ZoomValue = 1;
        return img.RefZoom();
    });
}

bool TqzImageVcl::ZoomLayer(int index, int NewWidth, int NewHeight, uint8_t id)
{
    TqzLayer& layer = Layers[index];
    // The mask of an adjustment layer depends on the canvas alone; if it fits already, there is
    // nothing to do and the result is false.
    if (layer.IsAdjustment() && FitsCanvas(*this, layer))
        return false;
    return Attempt([&] {
        // The new state is complete before Exchange runs. The old planes end up in the temporary
        // and go with it.
        ZoomedLayer(*this, index, {NewWidth, NewHeight}, {PicWidth, PicHeight}, id).Exchange(layer);
        return true;
    });
}

bool TqzImageVcl::ZoomImage(int NewWidth, int NewHeight, uint8_t id)
{
    if (LayerCount == 0 || NewWidth < 1 || NewHeight < 1)
        return false;
    const double sx = double(NewWidth) / PicWidth, sy = double(NewHeight) / PicHeight;
    return Attempt([&] {
        std::vector<TLayerState> made;
        made.reserve(LayerCount);
        for (int i = 0; i < LayerCount; ++i) {
            const TqzLayer& layer = Layers[i];
            if (OnShowMessage)
                OnShowMessage(QStringLiteral("正在缩放图层 ") + layer.nName + QStringLiteral(" ..."));
            const TSize size{HalfUp(layer.Width() * sx), HalfUp(layer.Height() * sy)};
            made.push_back(ZoomedLayer(*this, i, size, {NewWidth, NewHeight}, id));
            made[i].lx = HeldPlace(HalfUp(layer.lx * sx));
            made[i].ly = HeldPlace(HalfUp(layer.ly * sy));
        }
        // The last step that can report failure, so it comes before the first layer is changed.
        if (!SetCanvas(*this, NewWidth, NewHeight))
            return false;
        for (int i = 0; i < LayerCount; ++i)
            made[i].Exchange(Layers[i]);
        return true;
    });
}

bool TqzImageVcl::SetLayerCanvas(int index, int NewWidth, int NewHeight, int Alv, bool bkTM)
{
    TqzLayer& layer = Layers[index];
    // The size asked for is ignored here: the mask either fits the canvas already or is brought to
    // its size.
    if (layer.IsAdjustment())
        return FitsCanvas(*this, layer) || ZoomLayer(index, PicWidth, PicHeight, 1);
    if (NewWidth < 1 || NewHeight < 1)
        return false;
    return Attempt([&] {
        // An unknown anchor shifts the old content by a whole new width and height, which leaves
        // nothing of it in the frame.
        const TPoint place = AnchorShift(Alv, NewWidth - layer.Width(), NewHeight - layer.Height())
                                 .value_or(TPoint{NewWidth, NewHeight});
        // The frame moves against the content. When 100 columns grow to 140 about the centre, the
        // shift is 20, the frame runs from -20 to 120 and old column 0 lands at 20. With bkTM the
        // new area has alpha 0, else it is opaque.
        SetFrame(layer, TRect{0, 0, NewWidth, NewHeight}.Moved(-place.x, -place.y), backColor,
                 bkTM ? clBlack : clWhite);
        return true;
    });
}

bool TqzImageVcl::CutoutImage()
{
    const TRect crop = SelectedBox(SelRgn.nRgn).Moved(SelRgn.Lx, SelRgn.Ly);
    if (!SelRgn.nSeled || crop.Empty())
        return false;
    return Attempt([&] {
        std::vector<TLayerState> made;
        made.reserve(LayerCount);
        bool met = false;
        for (int i = 0; i < LayerCount; ++i) {
            made.push_back(Cropped(*this, Layers[i], crop));
            // Adjustment layers don't count: at least one other layer must keep pixels, or the
            // crop is refused before the canvas changes.
            met |= !Layers[i].IsAdjustment() && !made[i].Data.Empty();
        }
        if (!met || !SetCanvas(*this, crop.Width(), crop.Height()))
            return false;
        for (int i = 0; i < LayerCount; ++i) {
            TqzLayer& layer = Layers[i];
            if (layer.IsAdjustment() || !made[i].Data.Empty()) {
                made[i].Exchange(layer);
            } else {
                // A layer with nothing inside the crop keeps its planes and place and is only
                // hidden and marked.
                layer.nShow = false;
                layer.nState = lsOutside;
            }
        }
        // The selection moves along with the content, so it still covers the same pixels.
        SelRgn.Lx -= crop.left;
        SelRgn.Ly -= crop.top;
        return true;
    });
}

bool TqzImageVcl::LayerCut(int index, int l, int t, int R, int B)
{
    TqzLayer& layer = Layers[index];
    const TRect part = Intersection({l, t, R, B}, layer.Data.Box());
    if (layer.IsAdjustment() || part.Empty())
        return false;
    return Attempt([&] {
        // Both parts are made before either is assigned, so colours and alpha can't end up with
        // different sizes when memory runs out.
        TBitmap data = PartOf(layer.Data, part, clWhite), alpha = PartOf(layer.mark8, part, clBlack);
        layer.Data = std::move(data);
        layer.mark8 = std::move(alpha);
        return true;
    });
}
