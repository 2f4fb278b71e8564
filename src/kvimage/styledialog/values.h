#pragma once
// The values on a page of the layer-style dialog: read from a layer, and applied to it. Needs no window.

#include "formats/gradient_file.h"
#include "model/document.h"
#include "raster/tone_curve.h"
#include "styledialog/style_dialog.h"

namespace kvimage
{
// Each page uses some of these. The initial values are those that most effects start with.
struct TStyleValues
{
    bool On = false;
    int Mode = 0, Opacity = 100;
    TColor Color = 0;
    bool FadesEffects = true; // the layer's opacity applies to its effects
    int Place = 0;            // a bevel's or a stroke's side of the edge
    int X = 5, Y = 5, Spread = 0, Size = 0;
    int DarkMode = 9, DarkOpacity = 60;
    TColor DarkColor = 0;

    bool UseContour = false;
    std::vector<TPoint> Points = {};
    std::array<uint8_t, 256> Table = {};

    bool UseGradient = false; // in a stroke
    TGradient Stops = {};
    int GradientType = 1, Angle = 45;
    bool Reversed = false;

    std::shared_ptr<const TBitmap> Tile = {}; // before scaling; null when the layer has none
    int Scale = 100;

    // Keeps the table of the whole curve, and as many points as a layer can hold.
    void SetContour(TToneCurve curve);
};

// An effect that the layer has never had gets the values that it starts with.
TStyleValues ReadValues(const TqzLayer& layer, TStylePage page);

// Takes the layer from the values `before` to `now`, and builds only the bitmaps that differ. On failure the
// layer is as before.
bool ApplyValues(TqzImageVcl& img, int index, TStylePage page, const TStyleValues& before,
                 const TStyleValues& now);
}
