/*
 * Turns one layer or a whole image by an angle, and scales the masks of adjustment layers along
 * with the canvas. TurnLayer picks one of three ways: text is drawn anew at its new angle, other
 * pixels are resampled, and an adjustment layer has only its mask turned. Each way hands back the
 * former state through its last parameter, or returns false with the layer as it was. RevolveImage
 * collects these states and puts them back when a later step fails.
 */
#include "transform/rotation.h"

#include "model/size.h"
#include "platform/numbers.h"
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

    // Rounds tenths to the whole degrees that text angles and shape records hold: 127 gives 12.7 +
    // 0.5 = 13.2, so 13.
    int Degrees() const { return tenths ? Trunc(value / 10.0 + 0.5) : value; }
    double Radians() const { return (tenths ? value / 10.0 : value) * std::numbers::pi / 180; }

    bool Colors(const TBitmap& source, TBitmap& target, TColor outside, const TWork& work) const
    {
        return (tenths ? RevolvebmpEx : Revolvebmp)(source, target, value, outside, work);
    }
    bool Plane(const TBitmap& source, TBitmap& target, const TWork& work) const
    {
        return (tenths ? Revolvebmp8bitEx : Revolvebmp8bit)(source, target, value, clBlack, work);
    }
    // The top left corner of a turned rectangle.
    TPoint Corner(int width, int height) const
    {
        int left, top, right, bottom;
        AcRevolveRect(width, height, value, 0, 0, left, top, right, bottom, tenths);
        return {left, top};
    }
};

bool TurnText(TqzImageVcl& img, int index, const TTurn& turn, TLayerState& former)
{
    TqzLayer& layer = img.Layers[index];
    // Must come before the angle is written, because the reference below points straight into the
    // layer's font.
    former = StateOf(layer);
    // The mask turns by whole degrees, like the text angle, so that both turn by the same amount.
    TBitmap mask;
    if (layer.UseMark && !Revolvebmp(WholeMask(layer), mask, turn.Degrees(), clBlack, img.Work()))
        return false;
    // The angle lives where the text's renderer reads it.
    TkvFont& font = layer.nFont;
    const bool rich = font.nUseRTF && (font.nStyle == 0 || font.nStyle == 1 || font.nStyle == 6);
    int32_t& angle = rich ? font.RCValue : font.UnderLineWidth;
    // Added in 64 bits against overflow, then brought back by one full turn: 350 + 20 = 370
    // becomes 10, -350 - 20 = -370 becomes -10, while 360 itself stays.
    const int64_t sum = int64_t(angle) + turn.Degrees();
    angle = int32_t(sum > 360 ? sum - 360 : sum < -360 ? sum + 360 : sum);
    const bool drawn = Attempt([&] {
        if (!ReDrawTextLayer(img, index))
            return false;
        if (layer.UseMark) {
            // The redraw decides the size of the layer, so the turned mask is fitted to it
            // afterwards.
            mask.SetSize(layer.Width(), layer.Height());
            layer.Mark = std::move(mask);
        }
        return true;
    });
    if (!drawn)
        former.Exchange(layer);
    return drawn;
}

bool TurnPixels(TqzImageVcl& img, int index, const TTurn& turn, TLayerState& former)
{
    TqzLayer& layer = img.Layers[index];
    const TWork work = img.Work();
    TBitmap data, alpha, mask;
    // The new planes are made in locals, so a failure here leaves the layer untouched.
    if (!turn.Colors(layer.Data, data, clWhite, work) || !turn.Plane(layer.mark8, alpha, work) ||
        (layer.UseMark && !turn.Colors(WholeMask(layer), mask, clBlack, work)))
        return false;
    alpha.SetSize(data.Width(), data.Height());
    TqzGraphic graphic = layer.nGraphic;
    if (layer.nType == lkLine || layer.nType == lkRoundRect) {
        graphic.nAngle = (graphic.nAngle + turn.Degrees()) % 360; // files keep only the record of a shape
    } else {
        graphic.nAngle = turn.Degrees();
        // Read before the exchange below, so this is the size of the picture before the turn.
        graphic.nWidth = layer.Width();
        graphic.nHeight = layer.Height();
        graphic.nPenWidth = 1;
        graphic.ptsCount = 2;
        graphic.pts[8] = {10, 10};
    }
    // Filled with the new state first; the exchange then gives that to the layer and leaves the
    // old state in former.
    former = {std::move(data), std::move(alpha), std::move(mask), layer.nFont, graphic, layer.lx, layer.ly};
    former.Exchange(layer);
    return true;
}

// An adjustment layer has no pixels: only its mask turns, with the canvas.
bool TurnMask(TqzImageVcl& img, int index, const TTurn& turn, TLayerState& former)
{
    TqzLayer& layer = img.Layers[index];
    TBitmap mask;
    if (layer.UseMark && !turn.Colors(layer.Mark, mask, clBlack, img.Work()))
        return false;
    former = {layer.Data, layer.mark8, std::move(mask), layer.nFont, layer.nGraphic, layer.lx, layer.ly};
    former.Exchange(layer);
    return true;
}

bool TurnLayer(TqzImageVcl& img, int index, const TTurn& turn, TLayerState& former)
{
    const TqzLayer& layer = img.Layers[index];
    return (layer.IsAdjustment()    ? TurnMask
            : layer.nType == lkText ? TurnText
                                    : TurnPixels)(img, index, turn, former);
}
}

bool RevolveLayer(TqzImageVcl& img, int index, int value, int, int, bool useFloat)
{
    if (index < 0 || index >= img.LayerCount || img.Layers[index].IsAdjustment())
        return false;
    return Attempt([&] {
        TLayerState former;
        return TurnLayer(img, index, {value, useFloat}, former);
    });
}

bool RevolveImage(TqzImageVcl& img, int Value, int, int, bool usefloat)
{
    const TTurn turn{Value, usefloat};
    const double sine = std::sin(turn.Radians()), cosine = std::cos(turn.Radians());
    const TPoint origin = turn.Corner(img.PicWidth, img.PicHeight);
    std::vector<TLayerState> former;
    const bool done = Attempt([&] {
        // With the room reserved, storing the state of a layer that has already been turned needs
        // no new memory for the list.
        former.reserve(img.LayerCount);
        for (int i = 0; i < img.LayerCount; ++i) {
            TqzLayer& layer = img.Layers[i];
            if (img.OnShowMessage)
                img.OnShowMessage(QStringLiteral("正在旋转图层 ") + layer.nName + QStringLiteral(" ..."));
            // Measured before the turn, which changes the size. An adjustment layer without a mask
            // counts as large as the canvas.
            const TSize box = !layer.IsAdjustment() ? TSize{layer.Width(), layer.Height()}
                              : layer.UseMark       ? TSize{layer.Mark.Width(), layer.Mark.Height()}
                                                    : TSize{img.PicWidth, img.PicHeight};
            const TPoint corner = turn.Corner(box.width, box.height);
            TLayerState before;
            if (!TurnLayer(img, i, turn, before))
                return false;
            // The layer's corner turns about the canvas origin, then the offsets of both turned
            // boxes are applied. Take a quarter turn of a 100 x 50 canvas with a 20 x 10 layer at
            // (30, 5): the point goes to (-5, 30), the box corners are (-10, 0) and (-50, 0), so
            // the layer lands at (-5 - 10 + 50, 30) = (35, 30).
            const int x = layer.lx, y = layer.ly;
            layer.lx = Round(x * cosine - y * sine) + corner.x - origin.x;
            layer.ly = Round(x * sine + y * cosine) + corner.y - origin.y;
            former.push_back(std::move(before));
        }
        TSize size;
        (usefloat ? AcRevolveWidthEx : AcRevolveWidth)(img.PicWidth, img.PicHeight, Value, size.width,
                                                       size.height);
        return SetCanvas(img, size.width, size.height);
    });
    // One state was stored per turned layer, in layer order, so the index fits both lists. The
    // layer that failed is not among them.
    for (std::size_t i = 0; !done && i < former.size(); ++i)
        former[i].Exchange(img.Layers[i]);
    return done;
}

bool ZoomCanvas(TqzImageVcl& img, int NewWidth, int NewHeight)
{
    if (NewWidth < 1 || NewHeight < 1)
        return false;
    Attempt([&] {
        // Every mask is scaled before the canvas changes, so a failed one leaves the image as it
        // was. The index is kept because layers without such a mask are skipped.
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
