/*
 * Translates between the settings of adjustment layers and the fields of the layer's shape and
 * text records that hold them. Each kind has a reader and a writer, which must agree on the fields
 * and their order, since nothing in the records says what they mean. The kinds share fields such
 * as nAngle and nPenWidth, so a layer can hold the settings of one kind at a time. The readers of
 * levels, curves and hue also limit some stored numbers before they are used.
 */
#include "model/adjustments.h"

#include "platform/numbers.h"

#include <cstring>

TBrightContrastSet BrightContrastSetOf(const TqzLayer& layer)
{
    // The first point holds both settings, contrast as x and brightness as y.
    return {layer.nGraphic.pts[0].x, layer.nGraphic.pts[0].y};
}

void SetBrightContrastSet(TqzLayer& layer, const TBrightContrastSet& set)
{
    layer.nGraphic.pts[0] = {set.Contrast, set.Brightness};
}

TSaturationSet SaturationSetOf(const TqzLayer& layer)
{
    return {layer.nGraphic.nAngle};
}

void SetSaturationSet(TqzLayer& layer, const TSaturationSet& set)
{
    layer.nGraphic.nAngle = set.Saturation;
}

TRGBSet RGBSetOf(const TqzLayer& layer)
{
    const TqzGraphic& stored = layer.nGraphic;
    // Any pen width other than 0 means per cent.
    return {stored.nPenWidth != 0, stored.nAngle, stored.nWidth, stored.nHeight};
}

void SetRGBSet(TqzLayer& layer, const TRGBSet& set)
{
    TqzGraphic& stored = layer.nGraphic;
    stored.nPenWidth = set.Percent;
    stored.nAngle = set.Red;
    stored.nWidth = set.Green;
    stored.nHeight = set.Blue;
}

// ---- Levels. The three sets fill the first points of the shape.

static_assert(sizeof(TChannelLevels) <= sizeof TqzGraphic::pts);

TLevelsSet LevelsSetOf(const TqzLayer& layer)
{
    const TqzGraphic& stored = layer.nGraphic;
    TLevelsSet set;
    // The channel is capped at the last one, blue. The set that does not apply keeps its neutral
    // levels.
    set.Channel = std::min<int>(stored.nPenWidth, 3);
    if (set.Channel == 0)
        set.All = {stored.nFillColor, stored.nColor, stored.nAngle, stored.nWidth, stored.nHeight};
    else
        std::memcpy(&set.Each, stored.pts, sizeof set.Each);
    return set;
}

void SetLevelsSet(TqzLayer& layer, const TLevelsSet& set)
{
    TqzGraphic& stored = layer.nGraphic;
    stored.nPenWidth = uint8_t(set.Channel);
    // The fields follow the order of TLevel, from lvBlack in nFillColor to lvOutWhite in nHeight.
    // tuple_cat turns the array into a tuple that tie can take apart.
    if (set.Channel == 0)
        std::tie(stored.nFillColor, stored.nColor, stored.nAngle, stored.nWidth, stored.nHeight) =
            std::tuple_cat(set.All);
    else
        std::memcpy(static_cast<void*>(stored.pts), &set.Each, sizeof set.Each);
}

// ---- Curves. For each the text record holds the points at 500 characters' distance, the table at 500 bytes'
// distance, and the number of points in one of these fields.

static constexpr int Stride = 500;
// The order is that of the curves: all, red, green, blue.
static constexpr int32_t TkvFont::*Counts[] = {&TkvFont::FontSize, &TkvFont::RCValue, &TkvFont::TxtSpace,
                                               &TkvFont::LineSpace};

TCurvesSet::TCurvesSet(int channel, const TCurves& curves) : Channel(channel), Curves(curves)
{
    // A new set gets its tables from its curves. CurvesSetOf then overwrites them with the stored
    // ones.
    std::ranges::transform(Curves, Tables.begin(), &TToneCurve::Table);
}

TCurvesSet CurvesSetOf(const TqzLayer& layer)
{
    const TkvFont& stored = layer.nFont;
    TCurvesSet set(stored.nStyle);
    for (int i = 0; i < 4; ++i) {
        std::vector<TPoint>& points = set.Curves[i].Points;
        // The count comes from the record and decides how much is copied, so it is limited first:
        // 0 becomes 1 and 40 becomes 32.
        points.resize(Clamp(stored.*Counts[i], 1, TCurvesSet::MostPoints));
        std::memcpy(static_cast<void*>(points.data()), stored.nText + Stride * i,
                    points.size() * sizeof(TPoint));
        std::copy_n(stored.nTextFontID + Stride * i, 256, set.Tables[i].begin());
    }
    return set;
}

void SetCurvesSet(TqzLayer& layer, const TCurvesSet& set)
{
    TkvFont& stored = layer.nFont;
    stored.nStyle = int16_t(set.Channel);
    for (int i = 0; i < 4; ++i) {
        std::vector<TPoint> points = set.Curves[i].Points;
        stored.*Counts[i] = int(points.size());
        // The count is stored before the list is filled up. A curve of 5 points is followed by 27
        // zero points, which overwrite what a longer curve left behind.
        points.resize(TCurvesSet::MostPoints);
        std::memcpy(stored.nText + Stride * i, points.data(), points.size() * sizeof(TPoint));
        std::ranges::copy(set.Tables[i], stored.nTextFontID + Stride * i);
    }
}

// ---- Hue

THueSet HueSetOf(const TqzLayer& layer)
{
    const TqzGraphic& stored = layer.nGraphic;
    THueSet set{.Range = std::min<int>(stored.nPenWidth, THueSet::CustomColor),
                .Hue = stored.nAngle,
                .Saturation = stored.nWidth,
                .Lightness = stored.nHeight,
                .Center = stored.ptsCount & 0xFFFFFF}; // nColor may hold the number of a system colour
    // A width and transition of 0 count as unset only together with AllColors; the defaults of 30
    // degrees then stay. For the other ranges zeros are taken as they are.
    if (set.Range != THueSet::AllColors || stored.pts[0] != TPoint{}) { // else the layer is new
        set.Width = stored.pts[0].x;
        set.Transition = stored.pts[0].y;
    }
    return set;
}

void SetHueSet(TqzLayer& layer, const THueSet& set)
{
    TqzGraphic& stored = layer.nGraphic;
    stored.nPenWidth = uint8_t(set.Range);
    stored.nAngle = set.Hue;
    stored.nWidth = set.Saturation;
    stored.nHeight = set.Lightness;
    // HueSetOf reads the centre from ptsCount.
    stored.nColor = stored.ptsCount = set.Center;
    stored.pts[0] = {set.Width, set.Transition};
}
