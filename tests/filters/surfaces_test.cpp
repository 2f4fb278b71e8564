/*
 * Covers effects whose result is random, tiled or laid over the layer as a texture, along with the
 * painting of clouds. Random effects can't be compared with fixed pixels, so the tests check what
 * must hold in any run: unselected pixels stay, undo restores, two runs can differ. The cloud
 * tests call PaintClouds() directly with tiny pictures in place of the random ones, which makes
 * the colours predictable. The last test looks at the shipped texture files themselves.
 */
#include "adjust/clouds.h"
#include "filters/filter_test.h"
#include "model/blend.h"
#include "model/selection.h"
#include "ui/thumbnail_list.h"

TEST_F(FilterTest, RandomEffectsDifferSpareWhatIsNotSelectedAndUndo)
{
    for (const auto& [handler, words] : {std::pair{"N198Click", "TB=80"},
                                         {"N277Click", "Tb=4"},
                                         {"N207Click", "SpinEdit1=4 SpinEdit2=90"},
                                         {"N395Click", ""},
                                         {"N396Click", "Ck1=true"}}) {
        Load("canvas=50x40 N(40,30,1) at(3,2) selfull(13,12,24,16,4)");
        const QString before = Pixels();
        // The layer lies at (3,2), so its pixel (2,2) is (5,4) on the canvas, outside a selection
        // that begins at (13,12).
        const TPixel outside = Layer().Data.Pixel(2, 2);
        QSet<QString> results;
        // Two runs may agree by chance, so up to 12 are made until a second result turns up. Each
        // starts from the original pixels, thanks to the undo.
        for (int run = 0; run < 12 && results.size() < 2; ++run) {
            Run(handler, words);
            results << Pixels();
            EXPECT_EQ(Layer().Data.Pixel(2, 2), outside) << handler;
            document->UnDoHistory();
            EXPECT_EQ(Pixels(), before) << handler;
        }
        EXPECT_EQ(results.size(), 2) << handler;
    }
}

TEST_F(FilterTest, TilingEffectsHoldTheirNumbersToSmallLayers)
{
    // The sizes and counts typed below are far larger than these layers. The effects have to cope
    // with them instead of reporting a failure.
    for (const char* picture : {"P(1,1)", "P(9,3)"})
        for (const auto& [handler, words] : {std::pair{"N207Click", "SpinEdit1=500"},
                                             {"N407Click", "TB=100"},
                                             {"N406Click", "Rb1=true SpinEdit2=99"},
                                             {"N212Click", ""},
                                             {"N215Click", ""},
                                             {"N277Click", ""},
                                             {"N197Click", "TB=1"}}) {
            Load(picture);
            Run(handler, words);
            EXPECT_THAT(messages, testing::IsEmpty()) << handler << picture;
        }
}

TEST_F(FilterTest, ASeparateTextureLayerTakesPlaceAndSelectionAlsoAfterRedo)
{
    Load("canvas=50x40 P(20,10) at(3,2) kind=2 sel(5,4,9,6,4)");
    // The selection as a mask in the layer's own frame, taken beforehand; the new layer must carry
    // exactly this as its mark8.
    const QString before = Pixels(), soft = Fingerprint(MaskIn(img->SelRgn, LayerFrame(*img, 0)));
    const auto shown = [](QDialog& dialog) {
        dialog.show();
        // The list fills while events are handled. If the 16 entries don't arrive in time, the
        // false result cancels the dialog and the check of the steps fails.
        return QTest::qWaitFor([&] { return dialog.findChild<QListWidget*>()->count() == 16; });
    };
    Run("N251Click", shown);
    EXPECT_EQ(Steps(), (QStringList{"纹理化", "添加图层"}));
    document->UnDoHistory();
    // The new layer has been taken away and built again from the history, so the checks below also
    // cover what a redo restores.
    document->ReDoHistory();
    EXPECT_EQ(Fingerprint(img->Layers[0].Data), before);
    EXPECT_EQ(LayerFrame(*img, 1), LayerFrame(*img, 0));
    EXPECT_EQ(img->Layers[1].AC, bmLinearLight);
    EXPECT_EQ(Fingerprint(img->Layers[1].mark8), soft);

    Load("P(20,10)");
    Run("N251Click"); // the list is still empty
    EXPECT_THAT(Steps(), testing::IsEmpty());
}

TEST_F(FilterTest, CloudsMixTheirTwoColours)
{
    Load("F(3,3,#000000,0)");
    PaintClouds(*img, 0, PictureOf("F(2,2,#640000,255)").colors, ColorOf(200, 40, 0), ColorOf(20, 240, 255),
                false);
    // #64 is 100, so the mix lies 100/255 of the way from the first colour to the second: red 200
    // - 180 * 100 / 255 = 129, green 40 + 200 * 100 / 255 = 118, blue 100.
    EXPECT_EQ(Layer().Data.Color(2, 2), ColorOf(129, 118, 100));
    EXPECT_EQ(Layer().mark8.Row(2)[2], 255);

    Load("F(3,3,#FFFFFF,0) selfull(0,0,3,3,4)");
    // The mask of 51 selects one fifth. The layer's white is fully clear, so it may not tint the
    // result: the pixel gets the pure first colour, and the 51 goes into its mark8.
    img->SelRgn.nRgn.Fill(51);
    PaintClouds(*img, 0, PictureOf("F(3,3,#000000,255)").colors, ColorOf(200, 40, 0), clWhite, false);
    EXPECT_EQ(Layer().Data.Color(1, 1), ColorOf(200, 40, 0)) << "no edge of what was clear";
    EXPECT_EQ(Layer().mark8.Row(1)[1], 51);
}

TEST_F(FilterTest, CloudsGrowWithALargeLayer)
{
    TBitmap halves(2, 2); // white, and black on the right
    halves.Pixels(0)[1] = halves.Pixels(1)[1] = {};
    // The layer is black, and the difference from black is the cloud colour itself, so both modes
    // must meet the same limits.
    for (const bool difference : {false, true}) {
        Load("F(60,40,#000000,255)");
        PaintClouds(*img, 0, halves, clBlack, clWhite, difference);
        // The 2 x 2 picture has to spread over all 60 x 40 pixels. The columns lie equally far
        // from the left and right edges, and the rows are the first, a middle and the last.
        for (const int y : {0, 20, 39}) {
            for (const int x : {4, 5})
                EXPECT_GT(Layer().Data.Pixel(x, y).g, 200);
            for (const int x : {54, 55})
                EXPECT_LT(Layer().Data.Pixel(x, y).g, 55);
        }
    }
}

TEST(ShippedTextures, AreNeutral)
{
    for (const TContentFile& file : ListContent("Texture", {"*.bmp"})) {
        const TBitmap texture = *ReadContentBitmap(file.Path);
        double sum = 0;
        for (int y = 0; y < texture.Height(); ++y)
            for (int x = 0; x < texture.Width(); ++x)
                sum += RedOf(texture.Color(x, y));
        EXPECT_NEAR(sum / texture.Width() / texture.Height(), 128, 1) << qPrintable(file.Path);
    }
}
