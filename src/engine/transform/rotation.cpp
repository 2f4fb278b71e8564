/*
 * Turns one layer or a whole document by an angle, and resizes the canvas while stretching the
 * masks of adjustment layers. TTurn carries the angle through the steps; Turned picks the way that
 * suits the layer's kind and hands back a complete TLayerState. The entry points build the new
 * states or masks first and put them into the layers at the end, so a failure while building
 * leaves the layers as they were. For a whole document the canvas is set between these two phases,
 * and positions are worked out against the turned canvas.
 */
#include "transform/rotation.h"

#include "model/size.h"
#include "platform/memory.h"
#include "platform/numbers.h"
#include "raster/clear_pixels.h"
#include "raster/resample.h"
#include "raster/rotate.h"
#include "text3d/text_layers.h"

#include <numbers>
#include <utility>

namespace
{
struct TTurn
{
    int value;
    bool tenths;
    TWork work;

    bool IsQuarter() const { return value % (tenths ? 900 : 90) == 0; }
    // Halves go up, towards positive: 455 tenths give 46 degrees, -455 give -45. Texts and nAngle
    // take this whole number, while pixels turn by the exact value.
    int Degrees() const { return tenths ? Trunc(std::floor(value / 10.0 + 0.5)) : value; }

    // Pixels, alpha plane or mask. A rotation fails only when memory runs out.
    TBitmap Bitmap(const TBitmap& source, TColor outside) const
    {
        const auto rotate = source.Bits() == 8 ? (tenths ? Revolvebmp8bitEx : Revolvebmp8bit)
                                               : (tenths ? RevolvebmpEx : Revolvebmp);
        TBitmap target;
        RequireMemory(rotate(source, target, value, outside, work));
        return target;
    }

    TSize Size(TSize size) const
    {
        (tenths ? AcRevolveWidthEx : AcRevolveWidth)(size.width, size.height, value, size.width, size.height);
        return size;
    }

    // The top left corner of a rectangle that was turned about the origin.
    TPoint Corner(TPoint place, TSize size) const
    {
        // The place is turned as a point about the origin, then left and top add how far the
        // bounding box of the turned rectangle reaches from that point. At 90 degrees a 20 x 10
        // rectangle at (10, 0) has its place at (0, 10) and its box begins 10 further left, so the
        // corner is (-10, 10).
        int left, top, right, bottom;
        AcRevolveRect(size.width, size.height, value, 0, 0, left, top, right, bottom, tenths);
        const double radians = (tenths ? value / 10.0 : value) * std::numbers::pi / 180;
        const double sine = std::sin(radians), cosine = std::cos(radians);
        return {Round(place.x * cosine - place.y * sine) + left,
                Round(place.x * sine + place.y * cosine) + top};
    }
};

// The place of a text that was drawn anew within the room of its turned picture. A text that stood aslant
// before can take less room; both have the same centre.
TRect InMiddle(TSize room, const TBitmap& text)
{
    return text.Box().Moved((room.width - text.Width()) / 2, (room.height - text.Height()) / 2);
}

TLayerState TurnedText(const TqzLayer& layer, const TTurn& turn)
{
    if (turn.Degrees() == 0)
        return StateOf(layer);
    TkvFont font = layer.nFont;
    // The sum is 64 bits wide so that it cannot overflow, and one full circle is taken off or
    // added: 350 + 20 = 370 becomes 10, while exactly 360 stays.
    const int64_t sum = int64_t(LayerAngle(font)) + turn.Degrees();
    SetLayerAngle(font, int(sum > 360 ? sum - 360 : sum < -360 ? sum + 360 : sum));
    TDrawn text = DrawText(font, layer.nGraphic);
    TBitmap mask;
    if (layer.UseMark) {
        // The mask turns by the same whole degrees as the text, or the two would drift apart, and
        // is then cut to the size of the new text around their common centre.
        mask = TTurn{turn.Degrees(), false, turn.work}.Bitmap(WholeMask(layer), clBlack);
        mask = PartOf(mask, InMiddle(SizeOf(mask), text.colors), clWhite);
    }
    return {std::move(text.colors),
            std::move(text.alpha),
            std::move(mask),
            font,
            layer.nGraphic,
            layer.lx,
            layer.ly,
            layer.nType};
}

TLayerState TurnedPixels(const TqzLayer& layer, const TTurn& turn)
{
    // nPenWidth stays: together with the name it marks a calendar.
    TqzGraphic graphic = layer.nGraphic;
    graphic.nAngle = turn.Degrees();
    graphic.nWidth = layer.Width();
    graphic.nHeight = layer.Height();
    graphic.ptsCount = 2;
    graphic.pts[8] = {10, 10};
    const auto pixels = [&](const TBitmap& source) { return turn.Bitmap(source, clWhite); };
    // Turned before the colours, because MixedColors needs the new alpha plane. Braces evaluate
    // from left to right, so it is read there before it is moved into the state.
    TBitmap alpha = turn.Bitmap(layer.mark8, clBlack);
    return {turn.IsQuarter() ? pixels(layer.Data)
                             : MixedColors(layer.Data, layer.mark8, alpha, turn.work.Threads, pixels),
            std::move(alpha),
            layer.UseMark ? turn.Bitmap(WholeMask(layer), clBlack) : TBitmap(),
            layer.nFont,
            graphic,
            layer.lx,
            layer.ly,
            layer.nType};
}

// An adjustment layer has no pixels: only its mask turns, with the canvas.
TLayerState TurnedMask(const TqzLayer& layer, const TTurn& turn)
{
    TBitmap mask = layer.UseMark ? turn.Bitmap(layer.Mark, clBlack) : TBitmap();
    return {layer.Data,     layer.mark8, std::move(mask), layer.nFont,
            layer.nGraphic, layer.lx,    layer.ly,        layer.nType};
}

TLayerState Turned(const TqzLayer& layer, const TTurn& turn)
{
    return layer.IsAdjustment()    ? TurnedMask(layer, turn)
           : layer.nType == lkText ? TurnedText(layer, turn)
                                   : TurnedPixels(layer, turn);
}

TLayerState TurnedWithCanvas(const TqzLayer& layer, TSize canvas, const TTurn& turn)
{
    const TSize box = !layer.IsAdjustment() ? SizeOf(layer.Data)
                      : layer.UseMark       ? SizeOf(layer.Mark)
                                            : canvas;
    // Both corners are turned about the old canvas's origin, so their difference is the place on
    // the new canvas. A 100 x 50 canvas turned by 90 degrees begins at (-50, 0); a layer whose
    // turned corner is (-10, 10) lands at (40, 10).
    const TPoint corner = turn.Corner({layer.lx, layer.ly}, box), origin = turn.Corner({}, canvas);
    TLayerState state = Turned(layer, turn);
    const TRect inside = layer.nType == lkText ? InMiddle(turn.Size(box), state.Data) : TRect{};
    state.lx = corner.x - origin.x + inside.left;
    state.ly = corner.y - origin.y + inside.top;
    return state;
}
}

bool RevolveLayer(TqzImageVcl& img, int index, int value, int, int, bool useFloat)
{
    if (index < 0 || index >= img.LayerCount || img.Layers[index].IsAdjustment())
        return false;
    return Attempt([&] {
        Turned(img.Layers[index], {value, useFloat, img.Work()}).Exchange(img.Layers[index]);
        return true;
    });
}

bool RevolveImage(TqzImageVcl& img, int Value, int, int, bool usefloat)
{
    return Attempt([&] {
        const TTurn turn{Value, usefloat, img.Work()};
        const TSize canvas{img.PicWidth, img.PicHeight}, turned = turn.Size(canvas);
        std::vector<TLayerState> made;
        for (int i = 0; i < img.LayerCount; ++i) {
            if (img.OnShowMessage)
                img.OnShowMessage("正在旋转图层 " + img.Layers[i].nName + " ...");
            made.push_back(TurnedWithCanvas(img.Layers[i], canvas, turn));
        }
        if (!SetCanvas(img, turned.width, turned.height))
            return false;
        for (int i = 0; i < img.LayerCount; ++i)
            made[i].Exchange(img.Layers[i]);
        return true;
    });
}

bool ZoomCanvas(TqzImageVcl& img, int NewWidth, int NewHeight)
{
    if (NewWidth < 1 || NewHeight < 1)
        return false;
    Attempt([&] {
        // Skipped layers leave gaps, so each stretched mask is kept with the index of its layer.
        std::vector<std::pair<int, TBitmap>> masks;
        for (int i = 0; i < img.LayerCount; ++i) {
            if (!img.Layers[i].IsAdjustment() || !img.Layers[i].UseMark)
                continue;
            TBitmap mask;
            if (!qzZoomBmp(img.Layers[i].Mark, mask, NewWidth, NewHeight, img.Work()))
                return false;
            masks.emplace_back(i, std::move(mask));
        }
        if (!SetCanvas(img, NewWidth, NewHeight))
            return false;
        for (auto& [i, mask] : masks)
            img.Layers[i].Mark = std::move(mask);
        return true;
    });
    return false;
}
