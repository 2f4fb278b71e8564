#pragma once
// The settings of an adjustment layer. Layered files keep them in the layer's shape and text records, in
// fields that have other names; only these readers and writers know which.

#include "model/document.h"
#include "raster/tone_curve.h"

struct TBrightContrastSet
{
    int Contrast = 0, Brightness = 0;
};
TBrightContrastSet BrightContrastSetOf(const TqzLayer& layer);
void SetBrightContrastSet(TqzLayer& layer, const TBrightContrastSet& set);

struct TSaturationSet
{
    int Saturation = 0;
};
TSaturationSet SaturationSetOf(const TqzLayer& layer);
void SetSaturationSet(TqzLayer& layer, const TSaturationSet& set);

struct TRGBSet
{
    bool Percent = false; // the amounts are per cent, else they are added
    int Red = 0, Green = 0, Blue = 0;
};
TRGBSet RGBSetOf(const TqzLayer& layer);
void SetRGBSet(TqzLayer& layer, const TRGBSet& set);

enum TLevel
{
    lvBlack,
    lvMiddle,
    lvWhite,
    lvOutBlack,
    lvOutWhite
};
using TLevels = std::array<int32_t, 5>;
using TChannelLevels = std::array<TLevels, 3>; // red, green, blue
constexpr TLevels NeutralLevels{0, 128, 255, 0, 255};

struct TLevelsSet
{
    int Channel = 0; // shown by the dialog; 0: All applies, else Each
    TLevels All = NeutralLevels;
    TChannelLevels Each{NeutralLevels, NeutralLevels, NeutralLevels};
};
TLevelsSet LevelsSetOf(const TqzLayer& layer);
void SetLevelsSet(TqzLayer& layer, const TLevelsSet& set); // stores those that apply

struct TCurvesSet
{
    using TCurves = std::array<TToneCurve, 4>; // of all channels together, of red, green and blue
    static constexpr int MostPoints = 32;      // of a curve

    TCurvesSet(int channel = 0, const TCurves& curves = {});

    int Channel; // shown by the dialog; 0: the first table applies, else the other three
    TCurves Curves;
    std::array<std::array<uint8_t, 256>, 4> Tables; // the layer is drawn with them, not with the curves
};
TCurvesSet CurvesSetOf(const TqzLayer& layer);
void SetCurvesSet(TqzLayer& layer, const TCurvesSet& set);

struct THueSet
{
    enum
    {
        AllColors = 0, // then red, yellow, green, cyan, blue, magenta
        CustomColor = 7
    };
    int Range = AllColors;
    int Hue = 0, Saturation = 0, Lightness = 0; // the shift
    TColor Center = clBlack;                    // of the range
    int Width = 30, Transition = 30;            // in degrees
};
THueSet HueSetOf(const TqzLayer& layer);
void SetHueSet(TqzLayer& layer, const THueSet& set);
