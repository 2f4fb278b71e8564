/*
 * Checks the colour operations on layers and the selections made by colour. Exact results come
 * first, from one-pixel pictures through Of; then each listed whole-layer operation is the measure
 * for its twin that works through the selection. The remaining tests pin down how unseen pixels,
 * unwritten pixels, refused arguments and a shared source buffer are treated. Images are built by
 * With and given a selection by Select, and results are read back mainly from Layers[0].Data and
 * SelRgn.
 */
#include "adjust/adjust.h"
#include "adjust/layers.h"
#include "platform/numbers.h"
#include "support/golden.h"

#include <gtest/gtest.h>

namespace
{
using TColors = std::array<int, 3>; // red, green, blue

// What an operation makes of a single pixel.
TColors Of(TColors color, const std::function<bool(TqzImageVcl& img, const TBitmap& source)>& operation)
{
    // The source bitmap and layer 0 start with the same colour, so operations that read either can
    // go through here.
    TBitmap picture(1, 1);
    picture.FillColor(ColorOf(color[0], color[1], color[2]));
    const auto img = With(picture);
    EXPECT_TRUE(operation(*img, picture));
    const TPixel p = img->Layers[0].Data.Pixel(0, 0);
    return {p.r, p.g, p.b};
}
}

#define OF(r, g, b, call)                                                                                    \
    Of({r, g, b}, [](TqzImageVcl& img, [[maybe_unused]] const TBitmap& src) { return call; })

TEST(Adjust, MakesTheColorsOfEachEffect)
{
    // The expected values fit a distance from 128 that changes by amount / 128: 100 lies 28 below,
    // and 64 adds half of that, giving 86. An amount of -300 ends in plain 128, as -128 would.
    EXPECT_EQ(OF(0, 100, 129, SetLayerDBD1(img, 0, src, 64)), (TColors{0, 86, 129}));
    EXPECT_EQ(OF(0, 100, 255, SetLayerDBD1(img, 0, src, -64)), (TColors{64, 114, 192}));
    EXPECT_EQ(OF(0, 1, 255, SetLayerDBD1(img, 0, src, -300)), (TColors{128, 128, 128}));
    EXPECT_EQ(OF(200, 100, 50, SetLayerBHD1(img, 0, src, 100)), (TColors{233, 94, 25}));
    EXPECT_EQ(OF(10, 200, 30, SetLayerBHD1(img, 0, src, 500)), (TColors{0, 255, 0}));
    // Halves go to the even neighbour: 0.5 becomes 0, 1.5 becomes 2 and 2.5 becomes 2.
    EXPECT_EQ(OF(1, 3, 5, SetLayerRGBReal(img, 0, src, 0.5, 0.5, 0.5)), (TColors{0, 2, 2}));
    // The first inverts values below the threshold, 10 to 245, the second those above it, 200 to
    // 55; 128 itself stays in both.
    EXPECT_EQ(OF(10, 128, 200, LayerBaoGuang(img, 0, 128)), (TColors{245, 128, 200}));
    EXPECT_EQ(OF(10, 128, 200, LayerBaoGuangGuodu(img, 0, 128)), (TColors{10, 128, 55}));
    // Highlights begin at 192; 191 is left alone.
    EXPECT_EQ(OF(192, 192, 192, LayerSetADGG(img, 0, src, 0, 1)), (TColors{193, 193, 193}));
    EXPECT_EQ(OF(191, 191, 191, LayerSetADGG(img, 0, src, 0, 1)), (TColors{191, 191, 191}));
    EXPECT_EQ(OF(250, 240, 230, ReviseHighLightLayer(img, 0)), (TColors{236, 203, 172}));
    EXPECT_EQ(OF(50, 50, 50, RevisedarkLightLayer(img, 0)), (TColors{128, 128, 128}));
    EXPECT_EQ(OF(255, 255, 255, LayerSetColorBalance(img, 0, 0, -100, 100, 0, false)),
              (TColors{248, 254, 255}));
    EXPECT_EQ(OF(0, 127, 192, LayerSetColorBalance(img, 0, 2, 100, 100, 100, false)), (TColors{7, 223, 255}));
    EXPECT_EQ(OF(100, 150, 200, LayerRGBtoCIE(img, 0)), (TColors{65, 159, 234}));
    EXPECT_EQ(OF(100, 150, 200, LayerRGBtoYUV(img, 0)), (TColors{141, 59, 0}));
    EXPECT_EQ(OF(255, 0, 0, LayerRGBtoYcbcr(img, 0)), (TColors{76, 85, 255}));
    // The way back from the line above loses one step of red, so a round trip is not exact.
    EXPECT_EQ(OF(76, 85, 255, LayerYcbcrtoRGB(img, 0)), (TColors{254, 0, 0}));
    // The complements 155, 105 and 55 share a black of 55, which is added to each.
    EXPECT_EQ(OF(100, 150, 200, LayerToCMYKAddK(img, 0)), (TColors{210, 160, 110}));
    EXPECT_EQ(OF(100, 150, 200, TongDaoHunheToGray(img, 0, 30, 59, 11, 0, src)), (TColors{140, 140, 140}));
    // A hue of 400 counts as 40 degrees: 40 / 60 * 255 = 170 of green.
    EXPECT_EQ(OF(255, 0, 0, SetLayerHSL(img, 0, 400, 0, 0, src)), (TColors{255, 170, 0}));
    EXPECT_EQ(OF(255, 0, 0, SetLayerHSL(img, 0, -400, 0, 0, src)), (TColors{0, 0, 0}));
    EXPECT_EQ(OF(5, 10, 175, SetLayerHSL(img, 0, 0, 0, 0, src)), (TColors{5, 11, 175}));
    // Hue 336 lies 24 from red. The expected value fits full strength up to 15 and a fade over the
    // next 30: (45 - 24) / 30 = 0.7 of the shift of 60 is 42, which leads to hue 18 and a green of
    // 76.
    EXPECT_EQ(OF(255, 0, 102, SetLayerHSLEx(img, 0, 60, 0, 0, src, 255, 30, 30)), (TColors{255, 76, 0}));
    EXPECT_EQ(OF(102, 255, 0, SetLayerHSLEx(img, 0, 0, -100, 0, src, 65280, 30, 30)),
              (TColors{120, 166, 90}));
    // The middle input 100 goes to 128, and each half is stretched by itself: 51 gives 1 / 50 *
    // 128, about 3.
    EXPECT_EQ(OF(51, 100, 199, SetLayerZFT(img, 0, 50, 100, 200, 0, 255, 1, 1, 1, src)),
              (TColors{3, 128, 254}));
    EXPECT_EQ(OF(0, 64, 200, SetLayerZFT(img, 0, 0, 128, 255, 255, 0, 1, 1, 1, src)),
              (TColors{255, 191, 55}));
    EXPECT_EQ(OF(127, 255, 64, LayerZhaoTieHua(img, 0, 4, true, false, true)), (TColors{112, 255, 64}));
    EXPECT_EQ(OF(128, 128, 128, LayerWCS(img, 0)), (TColors{2, 255, 0}));
}

// Each twin mixes what its whole-layer operation makes, wherever layer and selection lie.
#define PAIR(whole, twin, ...)                                                                               \
    {                                                                                                        \
#twin, [](TqzImageVcl& img, [[maybe_unused]] const TBitmap& src) { return whole(img, 0, ##__VA_ARGS__); }, \
            [](TqzImageVcl& img, [[maybe_unused]] const TBitmap& src) { return twin(img, 0, ##__VA_ARGS__); } \
    }

TEST(Adjust, MixesThroughTheSelection)
{
    using TOperate = bool (*)(TqzImageVcl&, const TBitmap&);
    struct TPair
    {
        const char* name;
        TOperate whole, twin;
    };
    const TPair pairs[] = {
        PAIR(SetLayerDBD1, SetLayerDBDWidthSelrgn, src, -50),
        PAIR(SetLayerBHD1, SetLayerBHDWithSelRgn, src, 300),
        PAIR(SetLayerLight, SetLayerLightWithSelRgn, src, -70),
        PAIR(SetLayerRgb, SetLayerRgbWithSelRgn, src, 90, -5, 3),
        PAIR(SetLayerRGBReal, SetLayerRGBRealWithSelRgn, src, 2.5, 0, 0.3),
        PAIR(LayerBaoGuang, LayerBaoGuangWithSelRgn, 200),
        PAIR(LayerBaoGuangGuodu, LayerBaoGuangGuoduWithSelRgn, 30),
        PAIR(LayerSetColorBalance, LayerSetColorBalanceWithSelrgn, 0, -90, 40, 7, true),
        PAIR(LayerRgbtoBgr, LayerRgbtoBgrwithSelRgn),
        PAIR(LayerRGBtoYUV, LayerRGBtoYUVWithSelRgn),
        PAIR(LayerRGBtoHD, LayerRGBtoHDWithSelRgn),
        PAIR(LayerRGBtoBK, LayerRGBToBkWithSelRgn, 99),
        PAIR(LayerToNotRGB, LayerToNotRGBWithSelRgn, false, true, false),
        PAIR(LayerYcbcrtoRGB, LayerYCbCrtoRGBWithSelRgn),
        PAIR(LayerSetYCbCr, LayerSetYCbCrWithSelrgn, src, 50, -255, 9),
        PAIR(LayerToCMYKAddK, LayerToCMYKAddKWithSelrgn),
        PAIR(TongDaoHunheToGray, TongDaoHunheToGrayWithSelrgn, -200, 100, 150, 20, src),
        PAIR(SetLayerHSL, SetLayerHSLWithSelrgn, -90, 60, 5, src),
        PAIR(SetLayerHSLEx, SetLayerHSLExWithSelRgn, 90, 60, 5, src, 0xFF0000, 90, 45),
        PAIR(ReplaceLayerColor, ReplaceLayerColorWithSelRgn, 0x808080, 0x4080FF, 90, 100, 110),
        PAIR(LayerZhaoTieHua, LayerZhaoTieHuaWithSelRgn, 1, true, true, false),
        PAIR(LayerWCS, LayerWCSWithSelRgn),
    };
    const TBitmap picture = PictureOf("N(40,30,5)").colors, mask = PictureOf("N(25,50,9)").alpha;
    constexpr TPoint layer{-7, 12};
    const auto whole = With(picture, layer.x, layer.y), img = With(picture, layer.x, layer.y);
    // Three threads are set for the twins' image alone, so their work is held against an image
    // without this setting.
    img->CanUseThread = true;
    img->ThreadCount = 3;
    // The layer covers -7 to 33 across and 12 to 42 down. The places put the mask over its left
    // part, over its lower right corner, exactly at its own corner and far outside, where nothing
    // may change.
    for (const TPoint place : {TPoint{-15, -3}, TPoint{10, 20}, TPoint{-7, 12}, TPoint{500, 0}}) {
        for (const TPair& pair : pairs) {
            // Operations write into the layer, so both start from the picture again.
            whole->Layers[0].Data = img->Layers[0].Data = picture;
            Select(*img, place, mask);
            ASSERT_TRUE(pair.whole(*whole, picture) && pair.twin(*img, picture)) << pair.name;
            int wrong = 0;
            for (int y = 0; y < 30; ++y) {
                for (int x = 0; x < 40; ++x) {
                    // From layer to mask coordinates: for the place (-15, -3), pixel (0, 0) falls
                    // on (8, 15).
                    const int mx = x + layer.x - place.x, my = y + layer.y - place.y;
                    // Outside the mask nothing is selected; inside, 51 means a fifth, so 100 and
                    // 200 mix to 120.
                    const double f = mask.Box().Contains(mx, my) ? mask.Row(my)[mx] / 255.0 : 0;
                    const TPixel old = picture.Pixel(x, y), made = whole->Layers[0].Data.Pixel(x, y);
                    const auto mixed = [&](int a, int b) { return uint8_t(Round(a * (1 - f) + b * f)); };
                    wrong += img->Layers[0].Data.Pixel(x, y) !=
                             TPixel{mixed(old.b, made.b), mixed(old.g, made.g), mixed(old.r, made.r)};
                }
            }
            EXPECT_EQ(wrong, 0) << pair.name << " at " << place.x << "," << place.y;
        }
    }
}

// A dark cut-out: what lies unseen around it says nothing about its exposure.
TEST(Adjust, CountsOnlyWhatIsSeen)
{
    TBitmap picture(20, 20);
    for (const bool selected : {false, true}) {
        std::array<TPixel, 2> results;
        for (const TColor hidden : {clBlack, clWhite}) {
            picture.FillColor(hidden);
            for (int x = 0; x < 6; ++x)
                picture.Pixels(9)[x] = {130, 140, 150};
            const auto img = With(picture);
            // Only six pixels in row 9 are marked as seen; the rest keeps the hidden colour in the
            // data.
            img->Layers[0].mark8.Fill(0);
            std::fill_n(img->Layers[0].mark8.Row(9), 6, 1);
            TBitmap all(20, 20, 8);
            Select(*img, {}, all);
            img->SelRgn.nSeled = selected;
            TZFTRcd levels;
            ASSERT_TRUE(GetBmpSelrgnZft(*img, picture, 1, levels));
            EXPECT_EQ(levels.AllCnt, 6);
            // 150 is the red of the six pixels, as TPixel holds blue first.
            EXPECT_EQ(levels.Cnt[150], 6);
            ASSERT_TRUE((selected ? ReviseHighLightLayerWithSelRgn : ReviseHighLightLayer)(*img, 0));
            results[hidden == clWhite] = img->Layers[0].Data.Pixel(3, 9);
        }
        // Equal results under black and white show that the hidden colour had no influence.
        EXPECT_EQ(results[0], results[1]) << selected;
    }
}

TEST(Adjust, LeavesUnwrittenPixelsToTheLayer)
{
    const TBitmap source = PictureOf("F(2,1,#808080,255)").colors,
                  other = PictureOf("F(2,1,#102030,255)").colors;
    const auto img = With(other);
    // The source differs from the layer, so a pixel copied without need would show.
    EXPECT_TRUE(LayerSetADGG(*img, 0, source, 100, 100)); // a middle grey
    EXPECT_EQ(img->Layers[0].Data.Pixel(0, 0), other.Pixel(0, 0));
    EXPECT_TRUE(SetLayerHSLEx(*img, 0, 60, 0, 0, source, 65280, 30, 30)); // outside the band
    EXPECT_EQ(img->Layers[0].Data.Pixel(0, 0), other.Pixel(0, 0));
    EXPECT_TRUE(SetLayerZFT(*img, 0, 0, 128, 255, 255, 0, true, false, true, source));
    EXPECT_EQ(img->Layers[0].Data.Pixel(0, 0), (TPixel{128, 0x20, 128}));

    // Shadows and highlights mix with the source, also where nothing is selected.
    const TBitmap dark = PictureOf("F(2,1,#000000,255)").colors;
    TBitmap mask(2, 1, 8);
    mask.Row(0)[0] = 0;
    mask.Row(0)[1] = 51;
    Select(*img, {0, 0}, mask);
    // The mask value 51 gives 100 * 51 / 255 = 20. At mask 0 the black of the source is written
    // over the layer's 128.
    EXPECT_TRUE(LayerSetADGGWithSelRgn(*img, 0, dark, 100, 0));
    EXPECT_EQ(img->Layers[0].Data.Pixel(0, 0), (TPixel{0, 0, 0}));
    EXPECT_EQ(img->Layers[0].Data.Pixel(1, 0), (TPixel{20, 20, 20}));
}

TEST(Adjust, RefusesWhatDoesNotFit)
{
    const TBitmap picture = PictureOf("P(9,7)").colors, small = PictureOf("P(9,6)").colors;
    const auto img = With(picture);
    const TBitmap deep(9, 7, 32);
    EXPECT_FALSE(SetLayerLight(*img, 1, picture, 50));
    EXPECT_FALSE(LayerRGBtoHD(*img, -1));
    EXPECT_FALSE(SetLayerLight(*img, 0, small, 50));
    EXPECT_FALSE(SetLayerHSL(*img, 0, 50, 0, 0, deep));
    EXPECT_FALSE(LayerCurveLight(*img, 0, picture, std::array<uint8_t, 255>{}));
    EXPECT_FALSE(LayerSetColorBalance(*img, 0, 3, 50, 50, 50, false));
    EXPECT_FALSE(SetLayerLightWithSelRgn(*img, 0, picture, 50)); // nothing is selected
    EXPECT_FALSE(LayerRgbtoBgrwithSelRgn(*img, 0));
    EXPECT_EQ(Fingerprint(img->Layers[0].Data), Fingerprint(picture));

    // The layer's own pixels may be the source.
    EXPECT_TRUE(SetLayerZFT(*img, 0, 50, 100, 200, 0, 255, true, true, true, img->Layers[0].Data));
    const auto apart = With(picture);
    EXPECT_TRUE(SetLayerZFT(*apart, 0, 50, 100, 200, 0, 255, true, true, true, picture));
    // Source and target in one buffer must give what separate ones give.
    EXPECT_EQ(Fingerprint(img->Layers[0].Data), Fingerprint(apart->Layers[0].Data));
}

TEST(Adjust, SelectsByColor)
{
    // A column of reds: hues 0, 24, 36 and 60.
    const TBitmap picture = PictureOf("C(1,4,#FF0000,#FF6600,#FF9900,#FFFF00)").colors;
    const auto img = With(picture, 5, -2);
    const auto mask = [&] {
        std::vector<int> values;
        for (int y = 0; y < 4; ++y)
            values.push_back(img->SelRgn.nRgn.Row(y)[0]);
        return values;
    };
    // 255 is pure red. With the same band as for SetLayerHSLEx, hue 24 gets (45 - 24) / 30 of 255,
    // hue 36 gets 9 / 30, and hue 60 lies outside.
    EXPECT_TRUE(FindColorUseHSL(*img, 0, 255, 30, 30));
    EXPECT_TRUE(img->SelRgn.nSeled); // also with a mask one pixel wide
    EXPECT_EQ(mask(), (std::vector{255, 178, 77, 0}));
    EXPECT_EQ((TPoint{img->SelRgn.Lx, img->SelRgn.Ly}), (TPoint{5, -2}));
    // #FF6600 differs by 5, 8 and 5, within the limits of 5, 10 and 5, so a difference equal to
    // the limit still counts.
    EXPECT_TRUE(FindLayerColor(*img, 0, ColorOf(250, 110, 5), 5, 10, 5));
    EXPECT_EQ(mask(), (std::vector{0, 255, 0, 0}));
    // A missing layer fails and leaves the selection; a search without a hit succeeds and clears
    // it.
    EXPECT_FALSE(FindLayerColor(*img, 7, 255, 0, 0, 0));
    EXPECT_TRUE(img->SelRgn.nSeled);
    EXPECT_TRUE(FindLayerColor(*img, 0, clBlack, 9, 9, 9));
    EXPECT_FALSE(img->SelRgn.nSeled);
}
