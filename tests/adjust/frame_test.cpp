/*
 * Checks how a change to a layer is confined to a selection. A fixture builds a small black layer
 * and a partly soft mask, each at its own place in the document. The tests run a callback through
 * the frame functions and read the layer's rows back, so they also cover the shift between
 * document, mask and layer coordinates.
 */
#include "adjust/frame.h"
#include "support/golden.h"

#include <gtest/gtest.h>

namespace
{
// A layer at (10, 20) and a selection of its columns 2 to 4 in the rows 1 and 2, soft in the last column.
struct TFrame : testing::Test
{
    std::unique_ptr<TqzImageVcl> img = std::make_unique<TqzImageVcl>();
    TqzLayer& layer = img->Layers[0];

    TFrame()
    {
        img->CreatePicLayers(true, clWhite, 24, 8, 5);
        layer.lx = 10;
        layer.ly = 20;
        layer.Data = PictureOf("F(8,5,#000000,255)").colors;
        layer.mark8.Fill(0);
        TBitmap mask(9, 9, 8);
        mask.Fill(0);
        // Mask columns 3 to 5 lie at 9 + 3 = 12 to 14 in the document, and so at columns 2 to 4 of
        // the layer; rows 4 and 5 become 17 + 4 - 20 = 1 and 2.
        for (const int y : {4, 5})
            for (const int x : {3, 4, 5})
                mask.Row(y)[x] = x == 5 ? 51 : 255;
        img->SelRgn.nRgn = mask;
        img->SelRgn.Lx = 9;
        img->SelRgn.Ly = 17;
        img->SelRgn.nType = skMask;
        img->SelRgn.nSeled = true;
    }

    // One row of the layer: blue, or alpha.
    std::vector<int> Blues(int y) const
    {
        std::vector<int> values;
        for (int x = 0; x < 8; ++x)
            values.push_back(layer.Data.Pixel(x, y).b);
        return values;
    }
    std::vector<int> Alphas(int y) const { return {layer.mark8.Row(y), layer.mark8.Row(y) + 8}; }
};

constexpr auto White = [](TPixel) { return TPixel{255, 255, 255}; };
const std::vector Nothing(8, 0);
}

TEST_F(TFrame, ReachesOnlyFullySelectedPixels)
{
    EXPECT_TRUE(OnFullSelection(*img, 0, White));
    EXPECT_EQ(Blues(1), (std::vector{0, 0, 255, 255, 0, 0, 0, 0}));
    EXPECT_EQ(Blues(3), Nothing);
}

TEST_F(TFrame, CutsOutTheSelectedBox)
{
    TRect box;
    const auto fill = [&](TBitmap& colors, TBitmap& alpha) {
        box = colors.Box();
        colors.Fill(255);
        alpha.Fill(100);
        return true;
    };
    // The callback has filled its bitmaps, but its false keeps them from reaching the layer.
    EXPECT_FALSE(
        OnSelectedBox(*img, 0, [&](TBitmap& colors, TBitmap& alpha) { return !fill(colors, alpha); }));
    EXPECT_EQ(Blues(1), Nothing);
    EXPECT_TRUE(OnSelectedBox(*img, 0, fill));
    EXPECT_EQ(box, (TRect{0, 0, 3, 2}));
    // The soft column takes 51 of 255 parts: 255 becomes 51, and the alpha 100 becomes 20.
    EXPECT_EQ(Blues(2), (std::vector{0, 0, 255, 255, 51, 0, 0, 0}));
    EXPECT_EQ(Alphas(2), (std::vector{0, 0, 100, 100, 20, 0, 0, 0}));
    EXPECT_EQ(Blues(3), Nothing);

    layer.lx = 15; // beside the selection
    EXPECT_FALSE(OnSelectedBox(*img, 0, fill));
    layer.lx = 14; // only the soft column is left
    EXPECT_TRUE(OnSelectedBox(*img, 0, fill));
    EXPECT_EQ(box, (TRect{0, 0, 1, 2}));
}

TEST_F(TFrame, RestoresTheSources)
{
    const auto source = PictureOf("P(8,5)");
    EXPECT_FALSE(Restore(*img, 0, source.colors, &source.alpha));
    EXPECT_EQ(Fingerprint(layer.Data), Fingerprint(source.colors));
    EXPECT_EQ(Fingerprint(layer.mark8), Fingerprint(source.alpha));
}
