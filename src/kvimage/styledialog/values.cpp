/*
 * Turns the settings of one layer effect into a TStyleValues and back. ReadValues lays what the
 * layer stores over the effect's starting values. ApplyValues hands two such sets to TChange,
 * which writes the settings and builds a bitmap again only where the difference calls for it. Read
 * and Write share PlainFields, so both directions follow one list of fields; values stored in
 * another form, such as offsets, are converted beside it.
 */
#include "styledialog/values.h"

#include "layerstyle/layer_style.h"
#include "platform/numbers.h"
#include "raster/resample.h"

namespace kvimage
{
void TStyleValues::SetContour(TToneCurve curve)
{
    // Take the table first: Shorten may drop points, and a table made after it would follow the
    // shorter curve.
    Table = curve.Table();
    curve.Shorten(std::size(TLightRcdEx2{}.nPts));
    Points = curve.Points;
}

namespace
{
constexpr int Multiply = 9, Screen = 16;
constexpr TColor Red = 0x0000FF, Yellow = 0x66E0FF;

template <class T> constexpr bool IsBevel = std::is_same_v<T, TBevelAndEmbossRcdEx2>;
template <class T> constexpr bool IsStroke = std::is_same_v<T, TDrawFrameRcdEx2>;
template <class T> constexpr bool HasOffset = IsBevel<T> || std::is_same_v<T, TProjectionRcdEx2>;

template <class T> bool WasUsed(bool on, const T& record)
{
    // A record with any byte set counts as used even when the effect is off, so its old settings
    // come back instead of the starting values.
    return on || std::ranges::any_of(std::as_bytes(std::span(&record, 1)),
                                     [](std::byte value) { return value != std::byte(); });
}

// By how much the mask is larger than the layer, on each side.
template <class T> int Margin(const T& record)
{
    // A stroke adds its two widths, the other effects take the larger one: with nExtend 2 and
    // nSize 3 the margin is 10 for a stroke and 6 otherwise.
    return 2 * (IsStroke<T> ? record.nExtend + record.nSize : std::max(record.nExtend, record.nSize));
}

// Calls pair(field, value) for the fields that are stored as they are shown.
template <class T, class V, class F> void PlainFields(T& record, V& values, F pair)
{
    using TRecord = std::remove_const_t<T>;
    // A bevel has two sets of mode, opacity and color. The highlight uses the common values, the
    // dark side the Dark ones.
    if constexpr (IsBevel<TRecord>) {
        pair(record.nStyle, values.Place);
        pair(record.nHighMode, values.Mode);
        pair(record.nHighTransparentcy, values.Opacity);
        pair(record.nHighColor, values.Color);
        pair(record.nDarkMode, values.DarkMode);
        pair(record.nDarkTransparentcy, values.DarkOpacity);
        pair(record.nDarkColor, values.DarkColor);
    } else {
        pair(record.nMode, values.Mode);
        pair(record.nTransparency, values.Opacity);
    }
    // The requires tests let one function serve records that lack a color, or a size and contour.
    if constexpr (requires { record.nColor; })
        pair(record.nColor, values.Color);
    if constexpr (IsStroke<TRecord>)
        pair(record.nFillStyle, values.Place);
    if constexpr (requires { record.nSize; }) {
        pair(record.nExtend, values.Spread);
        pair(record.nSize, values.Size);
        pair(record.nUseCurve, values.UseContour);
    }
}

template <class T> TStyleValues Read(bool on, const T& record, TStyleValues values)
{
    // An unused record is also switched off, so the starting values can go back with On still
    // false.
    if (!WasUsed(on, record))
        return values;
    values.On = on;
    PlainFields(record, values, [](auto field, auto& value) { value = field; });
    if constexpr (HasOffset<T>) {
        // Undoes the shift made in Write. An X of 5 with size 8 and no spread has a margin of 16
        // and is stored as -11; adding 16 gives 5 again.
        values.X = record.nLx + Margin(record);
        values.Y = record.nLy + Margin(record);
    }
    if constexpr (requires { record.nPts; }) {
        // The count comes from the layer, so it is held to the array before it serves as the end
        // of the range.
        values.Points.assign(record.nPts, record.nPts + Clamp(record.nPtsCnt, 0, std::size(record.nPts)));
        std::copy_n(record.nRGBV, values.Table.size(), values.Table.begin());
    }
    return values;
}

template <class T> void Write(T& record, const TStyleValues& values)
{
    // This must come first, because Margin below reads the nExtend and nSize that it stores.
    PlainFields(record, values, [](auto& field, auto value) { field = value; });
    if constexpr (requires { record.nPts; }) {
        // An effect without an offset stores the bare margin; otherwise the initial X and Y of 5
        // would move it.
        record.nLx = (HasOffset<T> ? values.X : 0) - Margin(record);
        record.nLy = (HasOffset<T> ? values.Y : 0) - Margin(record);
        record.nPtsCnt = int(values.Points.size());
        // Nothing checks the length here, so the points must already fit: Read clamps their count
        // and SetContour shortens them.
        std::ranges::copy(values.Points, record.nPts);
        std::ranges::copy(values.Table, record.nRGBV);
    }
    if constexpr (IsBevel<T>) {
        // The second place of a bevel mirrors the first. With X 5 and size 5 the margin is 10, so
        // nLx becomes -5 and nLx1 -15.
        record.nLx1 = -values.X - Margin(record);
        record.nLy1 = -values.Y - Margin(record);
    }
}

TStyleValues WithGradient(TStyleValues values, bool on, const TShadeAddRcdEx1& record)
{
    const TColorListRcdEx& colors = record.nColors;
    if (WasUsed(on, record)) {
        values.Stops.assign(colors.Corlst, colors.Corlst + Clamp(colors.nCount, 0, std::size(colors.Corlst)));
        values.GradientType = record.nStyle;
        values.Angle = colors.nAngle;
        values.Reversed = colors.nRe;
    }
    // A gradient that is off and has no stops needs something to start from: the first stored
    // gradient, or white to black when none is stored. One that is on keeps its stops, even if
    // there are none.
    if (!on && values.Stops.empty()) {
        const std::vector<TGradient> stored = StoredGradients();
        values.Stops =
            stored.empty() ? TGradient{{.Color = clWhite, .Length = 1}, {.Color = clBlack}} : stored.front();
    }
    return values;
}

bool SameFill(const TStyleValues& a, const TStyleValues& b)
{
    // Mode and opacity are left out on purpose: they are only written to the record and need no
    // new bitmap.
    return SameGradient(a.Stops, b.Stops) && a.GradientType == b.GradientType && a.Angle == b.Angle &&
           a.Reversed == b.Reversed;
}

// The pattern at this scale; empty when it would be too large.
TBitmap Scaled(const TBitmap& tile, int percent)
{
    if (percent == 100)
        return tile;
    // At least one pixel must remain: a tile 3 pixels wide at 10 per cent would round to 0.
    const int width = std::max<int>(1, Round(double(tile.Width()) * percent / 100));
    const int height = std::max<int>(1, Round(double(tile.Height()) * percent / 100));
    const auto resample = tile.Bits() == 32 ? Resample32 : ResampleBicubic24;
    TBitmap scaled;
    // The product is taken in double because it could overflow an int. The size is tested before
    // resampling, so no oversized bitmap is built; a failed resampling also gives the empty one.
    return double(width) * height <= MostTilePixels && resample(tile, scaled, width, height) ? scaled
                                                                                             : TBitmap();
}

struct TChange
{
    // Holds references only, so the image and both sets of values must outlive it, and the layer
    // must stay in its place in the list meanwhile. The const methods can still change the layer
    // through its reference.
    TqzImageVcl& img;
    const int index;
    const TStyleValues &before, &now;
    TqzLayer& layer = img.Layers[index];

    bool SwitchOff(bool& on, TBitmap& bitmap) const
    {
        // The record is left alone, so that ReadValues finds the settings again when the effect is
        // next shown.
        on = false;
        bitmap = {};
        return true;
    }

    // Only a new size or spread calls for a new mask. An effect that was off has no mask to keep,
    // since SwitchOff dropped it.
    bool KeepsMask() const { return before.On && before.Size == now.Size && before.Spread == now.Spread; }

    template <class T> bool Masked(bool& on, T& record, TBitmap& mask, bool rebuild(TqzImageVcl&, int)) const
    {
        if (!now.On)
            return SwitchOff(on, mask);
        // rebuild is given just the image and the index, so the new settings and the flag must be
        // in the layer before it runs. If it fails, both are put back.
        const T old = record;
        Write(record, now);
        on = true;
        if (KeepsMask() || rebuild(img, index))
            return true;
        record = old;
        on = before.On;
        return false;
    }

    bool Blending() const
    {
        img.SetLayerAc(index, now.Mode);
        // A stored 0.333 is shown as 33; writing that back unasked would turn it into 0.33.
        if (now.Opacity != before.Opacity) // the stored opacity may lie between two per cents
            img.SetLayerTransparency(index, now.Opacity / 100.0);
        layer.nNotStyleTm = !now.FadesEffects;
        return true;
    }

    bool Color() const
    {
        // This effect has no bitmap, so nothing can fail. Switching it off leaves the stored color
        // for the next time.
        if (now.On)
            Write(layer.nColorAddSet, now);
        layer.nColorAdd = now.On;
        return true;
    }

    bool Gradient() const
    {
        if (!now.On)
            return SwitchOff(layer.nShadeAdd, layer.nShadeAddBmp);
        // SetLayerShade gets every value and builds the fill anew. When only mode or opacity
        // differ, writing the record is enough.
        if (!before.On || !SameFill(before, now))
            return SetLayerShade(img, index, now.Mode, now.Opacity, now.GradientType, now.Stops, now.Reversed,
                                 now.Angle);
        Write(layer.nShadeAddSet, now);
        return true;
    }

    bool Pattern() const
    {
        if (!now.On)
            return SwitchOff(layer.nDesignAdd, layer.nDesignBmp);
        // Tiles are compared by pointer, and ReadValues makes a new one for each reading. So `now`
        // must start as a copy of `before`, or an untouched pattern would be built again.
        if (!before.On || before.Tile != now.Tile || before.Scale != now.Scale)
            return now.Tile && Attempt([&] {
                       return SetLayerDesign(img, index, now.Mode, now.Opacity, Scaled(*now.Tile, now.Scale));
                   });
        Write(layer.nDesignAddSet, now);
        return true;
    }

    bool StrokeFill() const
    {
        if (!now.UseGradient)
            return SwitchOff(layer.nShadeFrameAdd, layer.nShadeFrameBmp);
        // The gradient can stay only if the mask stays too, because its size follows the mask.
        return (KeepsMask() && before.UseGradient && SameFill(before, now)) ||
               SetLayerShadeFrameBmp(img, index, now.GradientType, now.Stops, now.Reversed, now.Angle);
    }

    // The gradient takes the size of the new mask, so the old mask is kept until both are built.
    bool Stroke() const
    {
        if (!now.On) {
            // The flag nShadeFrameAdd stays set, so a stroke that is switched on again still has
            // its gradient, which is then built anew.
            layer.nShadeFrameBmp = {};
            return SwitchOff(layer.nDrawFrame, layer.nDrawFrameBmp);
        }
        // Masked undoes just its own failure. If the mask succeeds and the gradient then fails,
        // the settings, flag and mask are restored from here.
        const TDrawFrameRcdEx2 old = layer.nDrawFrameSet;
        TBitmap oldMask = KeepsMask() ? TBitmap() : std::exchange(layer.nDrawFrameBmp, {});
        if (Masked(layer.nDrawFrame, layer.nDrawFrameSet, layer.nDrawFrameBmp, RefLayerDrawFrame) &&
            StrokeFill())
            return true;
        layer.nDrawFrame = before.On;
        layer.nDrawFrameSet = old;
        // When the mask was kept, oldMask is empty and moving it back would erase the good one.
        if (!KeepsMask())
            layer.nDrawFrameBmp = std::move(oldMask);
        return false;
    }
};
}

// Each page names its own starting values, and Read replaces them only if the record was used. The
// styles page has no values, so it gets the plain defaults.
TStyleValues ReadValues(const TqzLayer& l, TStylePage page)
{
    const TStyleValues shadow{.Mode = Multiply, .Opacity = 60, .Size = 8};
    const TStyleValues glow{.Opacity = 75, .Color = Yellow, .Size = 12};
    switch (page) {
    case spStyles:
        break;
    case spBlending:
        return {.Mode = l.AC, .Opacity = int(Round(l.Transparency * 100)), .FadesEffects = !l.nNotStyleTm};
    case spShadow:
        return Read(l.nProjection, l.nProjectionset, shadow);
    case spInnerShadow:
        return Read(l.nInnerProjection, l.nInnerProjectionSet, shadow);
    case spOuterGlow:
        return Read(l.nOutLight, l.nOutLightSet, glow);
    case spInnerGlow:
        return Read(l.nInnerLight, l.nInnerLightSet, glow);
    case spBevel:
        return Read(l.nInnerBevel, l.nInnerBevelSet,
                    {.Mode = Screen, .Opacity = 75, .Color = clWhite, .Size = 5});
    case spColor:
        return Read(l.nColorAdd, l.nColorAddSet, {.Color = Red});
    case spGradient:
        return WithGradient(Read(l.nShadeAdd, l.nShadeAddSet, {}), l.nShadeAdd, l.nShadeAddSet);
    case spPattern:
        // The bitmap in the layer is already scaled, and Scale starts at 100 again: a pattern
        // applied at 50 per cent reads back as a smaller tile at 100.
        return Read(l.nDesignAdd, l.nDesignAddSet,
                    {.Tile = l.nDesignAdd ? std::make_shared<const TBitmap>(l.nDesignBmp) : nullptr});
    case spStroke:
        // Two flags are at work: nDrawFrame says whether there is a stroke, nShadeFrameAdd whether
        // a gradient fills it. Read does not touch UseGradient, so it passes through.
        return WithGradient(
            Read(l.nDrawFrame, l.nDrawFrameSet, {.Color = Red, .Size = 3, .UseGradient = l.nShadeFrameAdd}),
            l.nShadeFrameAdd, l.nShadeFrameSet);
    }
    return {};
}

// `before` must match what the layer holds now, because bitmaps are kept on the strength of the
// comparison. The styles page changes nothing and succeeds.
bool ApplyValues(TqzImageVcl& img, int index, TStylePage page, const TStyleValues& before,
                 const TStyleValues& now)
{
    const TChange change{img, index, before, now};
    TqzLayer& l = change.layer;
    switch (page) {
    case spStyles:
        break;
    case spBlending:
        return change.Blending();
    case spShadow:
        return change.Masked(l.nProjection, l.nProjectionset, l.nProjectionBmp, RefLayerProjection);
    case spInnerShadow:
        return change.Masked(l.nInnerProjection, l.nInnerProjectionSet, l.nInnerProjectionBmp,
                             RefLayerInnerProjection);
    case spOuterGlow:
        return change.Masked(l.nOutLight, l.nOutLightSet, l.nOutLightBmp, RefLayerOutLight);
    case spInnerGlow:
        return change.Masked(l.nInnerLight, l.nInnerLightSet, l.nInnerLightBmp, RefLayerInnerLight);
    case spBevel:
        return change.Masked(l.nInnerBevel, l.nInnerBevelSet, l.nInnerBevelBmp, RefLayerInnerBevel);
    case spColor:
        return change.Color();
    case spGradient:
        return change.Gradient();
    case spPattern:
        return change.Pattern();
    case spStroke:
        return change.Stroke();
    }
    return true;
}
}
