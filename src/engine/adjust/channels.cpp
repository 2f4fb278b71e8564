/*
 * Colour operations that compute each new pixel from the old pixel alone: exchanges, fixed and
 * user-chosen mixes, thresholds, luma and chroma, inks, posterizing and false colours. The
 * functions and factories in the unnamed namespace hold the arithmetic as callables from TPixel to
 * TPixel. The public functions pick one, bind the caller's values to it and return the answer of
 * OnLayer, OnSelection or OnAlignedSelection. Both twins of an operation share the same callable,
 * so a change to its arithmetic reaches the whole layer and the selection alike. No state is kept
 * between calls.
 */
#include "adjust/adjust.h"
#include "adjust/frame.h"

namespace
{
// ---- Channels exchanged

constexpr auto RedAndBlue = [](TPixel p) { return TPixel{p.r, p.g, p.b}; };
// TPixel is filled in the order blue, green, red, in every initializer here. Read from the right,
// this one leaves red alone and swaps the other two.
constexpr auto GreenAndBlue = [](TPixel p) { return TPixel{p.g, p.b, p.r}; };
constexpr auto RedAndGreen = [](TPixel p) { return TPixel{p.b, p.r, p.g}; };
// Red takes green, green takes blue, blue takes red: (10, 20, 30) as red, green, blue becomes (20,
// 30, 10). TurnedRight is the inverse, so one undoes the other.
constexpr auto TurnedLeft = [](TPixel p) { return TPixel{p.r, p.b, p.g}; };
constexpr auto TurnedRight = [](TPixel p) { return TPixel{p.g, p.r, p.b}; };

// ---- Fixed mixes named after colour spaces. Their weights are the effect; nothing converts them back.

TPixel Cut(double r, double g, double b)
{
    // Arguments come as red, green, blue and are turned round here into the order of TPixel.
    // Rounding comes before the clamp, so negative sums end at 0 and large ones at 255 instead of
    // wrapping.
    return {Clamp255(HalfUp(b)), Clamp255(HalfUp(g)), Clamp255(HalfUp(r))};
}

// The weights of a row need not add up to 1, so greys take on a tint: white gives 0.870 * 255,
// about 222, in red, while green and blue exceed 255 and are cut.
constexpr auto ToCIE = [](TPixel p) {
    return Cut(1.167 * p.r - 0.146 * p.g - 0.151 * p.b, 0.144 * p.r + 0.753 * p.g + 0.159 * p.b,
               0.059 * p.g + 1.128 * p.b - 0.001 * p.r);
};
constexpr auto ToXYZ = [](TPixel p) {
    return Cut(0.607 * p.r + 0.174 * p.g + 0.201 * p.b, 0.299 * p.r + 0.587 * p.g + 0.114 * p.b,
               0.06 * p.g + 1.117 * p.b);
};
// All weights are positive and each row adds up to more than 1, so white stays white and bright
// colours are cut at 255.
constexpr auto ToYIQ = [](TPixel p) {
    return Cut(0.31 * p.r + 0.59 * p.g + 0.11 * p.b, 0.6 * p.r + 0.28 * p.g + 0.32 * p.b,
               0.21 * p.r + 0.52 * p.g + 0.31 * p.b);
};
// The second and third rows can go negative and get no offset, so those results are cut to 0.
// White gives 255, 0 and -102, which ends as pure red.
constexpr auto ToYUV = [](TPixel p) {
    return Cut(0.301 * p.r + 0.586 * p.g + 0.113 * p.b, 0.887 * p.b - 0.301 * p.r - 0.586 * p.g,
               0.299 * p.r - 0.586 * p.g - 0.113 * p.b);
};

// ---- Grey, black and white, negative

constexpr auto ToGrey = [](TPixel p) { return Same(LumaOf(p)); };

// A luma equal to the threshold counts as white.
auto ToBlackAndWhite(uint8_t threshold)
{
    return [=](TPixel p) { return Same(LumaOf(p) >= threshold ? 255 : 0); };
}

auto Inverted(bool r, bool g, bool b)
{
    // The complement is taken on a promoted int and is negative; the cast back to uint8_t leaves
    // 255 - v. For 200, ~200 is -201, which becomes 55. Applying it again with the same switches
    // restores the pixel.
    return [=](TPixel p) {
        return TPixel{uint8_t(b ? ~p.b : p.b), uint8_t(g ? ~p.g : p.g), uint8_t(r ? ~p.r : p.r)};
    };
}

// ---- Luma and chroma, stored as Y red, Cb green, Cr blue

constexpr auto ToYCbCr = [](TPixel p) {
    // The chroma weights of each row add up to 0, so a grey pixel lands on 128 in both. The clamp
    // matters at the ends: pure red gives 0.5 * 255 + 128 = 255.5 for Cr.
    return TPixel{Clamp255(Round(0.5 * p.r - 0.4187 * p.g - 0.0813 * p.b + 128)),
                  Clamp255(Round(-0.1687 * p.r - 0.3313 * p.g + 0.5 * p.b + 128)), uint8_t(LumaOf(p))};
};

constexpr auto FromYCbCr = [](TPixel p) {
    // Takes the places that ToYCbCr fills; the two must change together. Removing 128 makes chroma
    // signed again. Y 100, Cb 128, Cr 228 gives red 240, green 29, blue 100.
    const int Y = p.r, Cb = p.g - 128, Cr = p.b - 128;
    return TPixel{Clamp255(Round(Y + Cb * 1.772)), Clamp255(Round(Y - Cb * 0.34414 - Cr * 0.71414)),
                  Clamp255(Round(Y + Cr * 1.402))};
};

// The sums are clamped while still luma and chroma, then converted back and clamped again. Even
// shifts of 0 pass through both roundings, so a pixel does not always come back exactly.
auto YCbCrMoved(int Y, int Cb, int Cr)
{
    return [=](TPixel p) {
        const TPixel c = ToYCbCr(p);
        return FromYCbCr({Clamp255(c.b + Cr), Clamp255(c.g + Cb), Clamp255(c.r + Y)});
    };
}

// The factors apply to the stored values, with the 128 included. A grey pixel's Cb of 128 times
// 1.1 becomes 141, which is 13 above neutral and adds blue; only a factor of 1 leaves neutral
// chroma where it is.
auto YCbCrScaled(double Y, double Cb, double Cr)
{
    return [=](TPixel p) {
        const TPixel c = ToYCbCr(p);
        return FromYCbCr({Clamp255(Round(c.b * Cr)), Clamp255(Round(c.g * Cb)), Clamp255(Round(c.r * Y))});
    };
}

// ---- Inks: ink(c, K) makes each channel from itself and the black part of the colour

template <class F> constexpr auto Inks(F ink)
{
    return [=](TPixel p) {
        // K is the distance of the brightest channel from 255: 55 for red 200, green 100, blue 50,
        // and 255 for black. The examples below use this colour.
        const int K = 255 - std::max({p.r, p.g, p.b});
        return TPixel{Clamp255(ink(p.b, K)), Clamp255(ink(p.g, K)), Clamp255(ink(p.r, K))};
    };
}

// Gives 145, 45, 0; the last is -5 before the clamp. The result has a larger K, so a second run
// darkens further.
constexpr auto WithoutBlack = Inks([](int c, int K) { return c - K; });
// Gives 255, 155, 105. The brightest channel always reaches 255, so black turns white, and a
// second run finds K = 0 and changes nothing.
constexpr auto WithBlack = Inks([](int c, int K) { return c + K; });
// Equals the brightest channel minus c, here 0, 100, 150, so it stays within range and every grey
// becomes black.
constexpr auto Separated = Inks([](int c, int K) { return 255 - K - c; });
// The negative of c - K before any clamp: 110, 210 and 260, cut to 255. Black gives 510 and so
// ends white.
constexpr auto SeparatedWithBlack = Inks([](int c, int K) { return 255 - (c - K); });

// ---- The mixer

struct TShares
{
    double r, g, b, constant;

    // Takes whole percents. It is deliberately usable from a braced list of four ints, which is
    // how the mixer functions below build their sets.
    TShares(int red, int green, int blue, int constant)
        : r(red / 100.0), g(green / 100.0), b(blue / 100.0), constant(constant / 100.0)
    {
    }
    uint8_t operator()(TPixel p) const
    {
        // The constant is a share of full scale, so 10 percent adds 25.5. Shares of 40, 30 and 30
        // on 200, 100, 50 give 80 + 30 + 15 = 125. Rounding once after the sum keeps the
        // fractions; shares may be negative or exceed 100 in total, and the clamp takes the
        // excess.
        return Clamp255(Round(p.r * r + p.g * g + p.b * b + constant * 255));
    }
};

auto ChannelMix(const TShares& red, const TShares& green, const TShares& blue)
{
    // The capture copies the sets themselves, not the references, so the callable does not depend
    // on the caller's temporaries. All three read the old pixel, so no new channel feeds into
    // another.
    return [=](TPixel p) { return TPixel{blue(p), green(p), red(p)}; };
}

auto GreyMix(const TShares& grey)
{
    return [=](TPixel p) { return Same(grey(p)); };
}

// ---- Fewer levels, false colours

auto Posterized(int bits, bool r, bool g, bool b)
{
    // The cast to uint8_t drops the bits shifted past the eighth. With 3 bits, 255 << 5 leaves
    // 224, and 200 becomes 192. 0 bits leave a mask of 0 and blacken the channel; the cap at 8
    // keeps the shift from going negative.
    const uint8_t kept = 255 << (8 - std::min(bits, 8));
    return [=](TPixel p) {
        return TPixel{uint8_t(b ? p.b & kept : p.b), uint8_t(g ? p.g & kept : p.g),
                      uint8_t(r ? p.r & kept : p.r)};
    };
}

// As v rises, the ramps pass through cyan at 0, blue near 64, green near 128, yellow near 192 and
// red at 255. Green falls to 2 at 63, climbs back, and is bent down after 191 by the second term
// of the minimum.
auto FalseColors()
{
    const auto red = [](int v) { return Clamp255(4 * v - 510); };
    const auto green = [](int v) { return Clamp255(std::min(std::abs(4 * v - 254), 1022 - 4 * v)); };
    const auto blue = [](int v) { return Clamp255(510 - 4 * v); };
    return Mapped(Tabulated(red), Tabulated(green), Tabulated(blue));
}
}

bool LayerRgbtoBgr(TqzImageVcl& img, int index)
{
    return OnLayer(img, index, RedAndBlue);
}

bool LayerRgbtoBgrwithSelRgn(TqzImageVcl& img, int index)
{
    return OnAlignedSelection(img, index, RedAndBlue);
}

bool LayerRGBToRBG(TqzImageVcl& img, int index)
{
    return OnLayer(img, index, GreenAndBlue);
}

bool LayerRGBToRBGWithSelrgn(TqzImageVcl& img, int index)
{
    return OnAlignedSelection(img, index, GreenAndBlue);
}

bool LayerRGBToGRB(TqzImageVcl& img, int index)
{
    return OnLayer(img, index, RedAndGreen);
}

bool LayerRGBToGRBWithSelrgn(TqzImageVcl& img, int index)
{
    return OnAlignedSelection(img, index, RedAndGreen);
}

bool LayerRGBToGBR(TqzImageVcl& img, int index)
{
    return OnLayer(img, index, TurnedLeft);
}

bool LayerRGBToGBRWithSelrgn(TqzImageVcl& img, int index)
{
    return OnAlignedSelection(img, index, TurnedLeft);
}

bool LayerRGBToBRG(TqzImageVcl& img, int index)
{
    return OnLayer(img, index, TurnedRight);
}

bool LayerRGBToBRGWithSelrgn(TqzImageVcl& img, int index)
{
    return OnAlignedSelection(img, index, TurnedRight);
}

bool LayerRGBtoCIE(TqzImageVcl& img, int index)
{
    return OnLayer(img, index, ToCIE);
}

bool LayerRGBtoCIEWithSelrgn(TqzImageVcl& img, int index)
{
    return OnAlignedSelection(img, index, ToCIE);
}

bool LayerRGBtoXYZ(TqzImageVcl& img, int index)
{
    return OnLayer(img, index, ToXYZ);
}

bool LayerRGBtoXYZWithSelRgn(TqzImageVcl& img, int index)
{
    return OnAlignedSelection(img, index, ToXYZ);
}

bool LayerRGBtoYIQ(TqzImageVcl& img, int index)
{
    return OnLayer(img, index, ToYIQ);
}

bool LayerRGBtoYIQWithSelRgn(TqzImageVcl& img, int index)
{
    return OnAlignedSelection(img, index, ToYIQ);
}

bool LayerRGBtoYUV(TqzImageVcl& img, int index)
{
    return OnLayer(img, index, ToYUV);
}

bool LayerRGBtoYUVWithSelRgn(TqzImageVcl& img, int index)
{
    return OnAlignedSelection(img, index, ToYUV);
}

bool LayerRGBtoHD(TqzImageVcl& img, int index)
{
    return OnLayer(img, index, ToGrey);
}

bool LayerRGBtoHDWithSelRgn(TqzImageVcl& img, int index)
{
    return OnSelection(img, index, ToGrey);
}

bool LayerRGBtoBK(TqzImageVcl& img, int index, uint8_t value)
{
    return OnLayer(img, index, ToBlackAndWhite(value));
}

bool LayerRGBToBkWithSelRgn(TqzImageVcl& img, int index, uint8_t value)
{
    return OnSelection(img, index, ToBlackAndWhite(value));
}

bool LayerToNotRGB(TqzImageVcl& img, int index, bool RValue, bool GValue, bool BValue)
{
    return OnLayer(img, index, Inverted(RValue, GValue, BValue));
}

bool LayerToNotRGBWithSelRgn(TqzImageVcl& img, int index, bool RValue, bool GValue, bool BValue)
{
    return OnSelection(img, index, Inverted(RValue, GValue, BValue));
}

bool LayerRGBtoYcbcr(TqzImageVcl& img, int index)
{
    return OnLayer(img, index, ToYCbCr);
}

bool LayerRGBtoYcbcrWithSelRgn(TqzImageVcl& img, int index)
{
    return OnAlignedSelection(img, index, ToYCbCr);
}

bool LayerYcbcrtoRGB(TqzImageVcl& img, int index)
{
    return OnLayer(img, index, FromYCbCr);
}

bool LayerYCbCrtoRGBWithSelRgn(TqzImageVcl& img, int index)
{
    return OnAlignedSelection(img, index, FromYCbCr);
}

// RValue, GValue and BValue are the shifts of Y, Cb and Cr, matching the places where ToYCbCr
// stores them.
bool LayerSetYCbCr(TqzImageVcl& img, int index, const TBitmap& srcbmp, int RValue, int GValue, int BValue)
{
    return OnLayer(img, index, srcbmp, YCbCrMoved(RValue, GValue, BValue));
}

bool LayerSetYCbCrWithSelrgn(TqzImageVcl& img, int index, const TBitmap& srcbmp, int RValue, int GValue,
                             int BValue)
{
    return OnSelection(img, index, srcbmp, YCbCrMoved(RValue, GValue, BValue));
}

bool LayerSetYCbCrReal(TqzImageVcl& img, int index, const TBitmap& srcbmp, double RValue, double GValue,
                       double BValue)
{
    return OnLayer(img, index, srcbmp, YCbCrScaled(RValue, GValue, BValue));
}

bool LayerSetYCbCrRealWithSelRgn(TqzImageVcl& img, int index, const TBitmap& srcbmp, double RValue,
                                 double GValue, double BValue)
{
    return OnSelection(img, index, srcbmp, YCbCrScaled(RValue, GValue, BValue));
}

bool LayerYouMoZhuangKuang(TqzImageVcl& img, int index)
{
    return OnLayer(img, index, WithoutBlack);
}

bool LayerYouMoZhuangKuangWithSelRgn(TqzImageVcl& img, int index)
{
    return OnSelection(img, index, WithoutBlack);
}

bool LayerJiaLiangYouMo(TqzImageVcl& img, int index)
{
    return OnLayer(img, index, WithBlack);
}

bool LayerJiaLiangYouMoWithSelRgn(TqzImageVcl& img, int index)
{
    return OnSelection(img, index, WithBlack);
}

bool LayerToCMYK(TqzImageVcl& img, int index)
{
    return OnLayer(img, index, Separated);
}

bool LayerToCMYKWithSelrgn(TqzImageVcl& img, int index)
{
    return OnSelection(img, index, Separated);
}

bool LayerToCMYKAddK(TqzImageVcl& img, int index)
{
    return OnLayer(img, index, SeparatedWithBlack);
}

bool LayerToCMYKAddKWithSelrgn(TqzImageVcl& img, int index)
{
    return OnSelection(img, index, SeparatedWithBlack);
}

// Sets 1, 2 and 3 make red, green and blue. All are plain ints, so the compiler will not notice
// two exchanged arguments; keep the order equal to that of the TShares constructor.
bool TongDaoHunhe(TqzImageVcl& img, int index, int srcRed1, int srcGreen1, int srcBlue1, int CstValue1,
                  int srcRed2, int srcGreen2, int srcBlue2, int CstValue2, int srcRed3, int srcGreen3,
                  int srcBlue3, int CstValue3, const TBitmap& srcbmp)
{
    return OnLayer(img, index, srcbmp,
                   ChannelMix({srcRed1, srcGreen1, srcBlue1, CstValue1},
                              {srcRed2, srcGreen2, srcBlue2, CstValue2},
                              {srcRed3, srcGreen3, srcBlue3, CstValue3}));
}

bool TongDaoHunheWithSelrgn(TqzImageVcl& img, int index, int srcRed1, int srcGreen1, int srcBlue1,
                            int CstValue1, int srcRed2, int srcGreen2, int srcBlue2, int CstValue2,
                            int srcRed3, int srcGreen3, int srcBlue3, int CstValue3, const TBitmap& srcbmp)
{
    return OnSelection(img, index, srcbmp,
                       ChannelMix({srcRed1, srcGreen1, srcBlue1, CstValue1},
                                  {srcRed2, srcGreen2, srcBlue2, CstValue2},
                                  {srcRed3, srcGreen3, srcBlue3, CstValue3}));
}

bool TongDaoHunheToGray(TqzImageVcl& img, int index, int srcRed, int srcGreen, int srcBlue, int CstValue,
                        const TBitmap& srcbmp)
{
    return OnLayer(img, index, srcbmp, GreyMix({srcRed, srcGreen, srcBlue, CstValue}));
}

bool TongDaoHunheToGrayWithSelrgn(TqzImageVcl& img, int index, int srcRed, int srcGreen, int srcBlue,
                                  int CstValue, const TBitmap& srcbmp)
{
    return OnSelection(img, index, srcbmp, GreyMix({srcRed, srcGreen, srcBlue, CstValue}));
}

bool LayerZhaoTieHua(TqzImageVcl& img, int index, uint8_t Value, bool RR, bool GR, bool BR)
{
    return OnLayer(img, index, Posterized(Value, RR, GR, BR));
}

bool LayerZhaoTieHuaWithSelRgn(TqzImageVcl& img, int index, uint8_t Value, bool RR, bool GR, bool BR)
{
    return OnSelection(img, index, Posterized(Value, RR, GR, BR));
}

bool LayerWCS(TqzImageVcl& img, int index)
{
    return OnLayer(img, index, FalseColors());
}

bool LayerWCSWithSelRgn(TqzImageVcl& img, int index)
{
    return OnSelection(img, index, FalseColors());
}
