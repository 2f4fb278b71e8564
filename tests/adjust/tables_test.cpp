/*
 * Runs the adjustments and effects of layers against tables of golden results, without a call
 * written by hand for each. A list pairs the name of an operation with a wrapper that takes a
 * scene. The wrapper derives the arguments from the operation's parameter types: a binder walks
 * through them from left to right and takes them from the scene and the row's texts. So the
 * arguments in a table must follow the order of the parameters. The three tests share the list and
 * differ in the table they read.
 */
#include "adjust/adjust.h"
#include "support/golden.h"

#include <gtest/gtest.h>

#include <tuple>

namespace
{
// Arguments 0 and 1 are lists with commas, 2 to 7 single values. A list may be shorter than its
// array, whose rest stays at the zeros of the empty braces, but not longer.
TMatrixRcd MatrixOf(const TScene& scene)
{
    TMatrixRcd matrix{
        {}, {}, scene.Int(2), scene.Int(3), scene.Bool(4), scene.Bool(5), scene.Bool(6), scene.Bool(7)};
    const auto list = [&](int place, auto* values) {
        for (const QString& value : scene.Text(place).split(','))
            *values++ = value.toInt();
    };
    list(0, matrix.nValue);
    list(1, matrix.nLineScan);
    return matrix;
}

// Hands out what an operation asks for by the types of its parameters: the document and the layer's index,
// copies of the layer's planes as sources, then the row's arguments in their order.
class TBinder
{
public:
    explicit TBinder(TScene& scene) : scene(scene) {}

    // Chooses by type at compile time. With decltype(auto) the parentheses around a returned name
    // make it a reference, so the operation changes the scene's own document and bitmaps; the
    // matrix is returned by value.
    template <class T> decltype(auto) Next()
    {
        if constexpr (std::is_same_v<T, TqzImageVcl&>) {
            wantsindex = true;
            return (scene.img);
        } else if constexpr (std::is_same_v<T, const TBitmap&>) {
            // The first constant bitmap gets src, each later one src8.
            return (sources++ == 0 ? scene.src : scene.src8);
        } else if constexpr (std::is_same_v<T, TBitmap&>) {
            return (scene.dst);
        } else if constexpr (std::is_same_v<T, bool>) {
            return scene.Bool(place++);
        } else if constexpr (std::is_same_v<T, double>) {
            return scene.Real(place++);
        } else if constexpr (std::is_same_v<T, const TMatrixRcd&>) {
            // Reads its fixed places 0 to 7 and leaves the counter alone.
            return MatrixOf(scene);
        } else if constexpr (std::is_same_v<T, TCurve>) {
            return TableOf(scene.Text(place++));
        } else {
            // Only the first number after the document is the layer's index. Clearing the flag
            // sends the next one to the row's arguments.
            if (std::exchange(wantsindex, false))
                return T(scene.index);
            // Taken once, because the place is used twice below and a second increment would skip
            // an argument.
            const int argument = place++;
            return T(scene.Text(argument).startsWith('#') ? scene.Color(argument) : scene.Int(argument));
        }
    }

private:
    TScene& scene;
    int place = 0, sources = 0;
    bool wantsindex = false;
};

template <class... A> TOperation Bound(bool (*operation)(A...))
{
    return [=](TScene& scene) {
        TBinder binder(scene);
        // Braces evaluate their elements from left to right, which the arguments of a plain call
        // do not promise. The binder counts, so the order decides which parameter gets which
        // argument. The tuple keeps references as references and owns the values, among them a
        // matrix that the operation takes by reference.
        std::tuple<decltype(binder.Next<A>())...> arguments{binder.Next<A>()...};
        return std::apply(operation, std::move(arguments));
    };
}

// Has its own wrapper because the operation fills a record of counts. The answer holds their total
// and a checksum.
bool CountSelected(TScene& scene)
{
    TZFTRcd levels;
    const bool result = GetBmpSelrgnZft(scene.img, scene.src, scene.Int(0), levels);
    scene.Answer("hist", QString("%1:%2").arg(levels.AllCnt).arg(CrcText(levels.Cnt.data(), 1024)));
    return result;
}

// clang-format off
#define ROW(operation) {#operation, Bound(operation)}

// The macro makes the function's name the row's name too. Bound finds the parameter types through
// the pointer, so an entry must be a function that returns bool and has no overloads.
const TOperations Operations = {
    ROW(SetLayerDBD1), ROW(SetLayerDBDWidthSelrgn), ROW(SetLayerBHD1), ROW(SetLayerBHDWithSelRgn),
    ROW(SetLayerLight), ROW(SetLayerLightWithSelRgn), ROW(SetLayerRgb), ROW(SetLayerRgbWithSelRgn),
    ROW(SetLayerRGBReal), ROW(SetLayerRGBRealWithSelRgn), ROW(SetLayerDBDAndLight),
    ROW(SetLayerDBDAndLightWithSelrgn), ROW(LayerBaoGuang), ROW(LayerBaoGuangWithSelRgn),
    ROW(LayerBaoGuangGuodu), ROW(LayerBaoGuangGuoduWithSelRgn), ROW(LayerSetADGG),
    ROW(LayerSetADGGWithSelRgn), ROW(ReviseHighLightLayer), ROW(ReviseHighLightLayerWithSelRgn),
    ROW(RevisedarkLightLayer), ROW(RevisedarkLightLayerWithSelRgn), ROW(LayerCurveLight),
    ROW(LayerCurveLightWithSelRgn), ROW(LayerCurveRGB), ROW(LayerCurveRGBWithSelrgn),
    ROW(LayerSetColorBalance), ROW(LayerSetColorBalanceWithSelrgn), ROW(LayerRgbtoBgr),
    ROW(LayerRgbtoBgrwithSelRgn), ROW(LayerRGBToRBG), ROW(LayerRGBToRBGWithSelrgn), ROW(LayerRGBToGRB),
    ROW(LayerRGBToGRBWithSelrgn), ROW(LayerRGBToGBR), ROW(LayerRGBToGBRWithSelrgn), ROW(LayerRGBToBRG),
    ROW(LayerRGBToBRGWithSelrgn), ROW(LayerRGBtoCIE), ROW(LayerRGBtoCIEWithSelrgn), ROW(LayerRGBtoXYZ),
    ROW(LayerRGBtoXYZWithSelRgn), ROW(LayerRGBtoYIQ), ROW(LayerRGBtoYIQWithSelRgn), ROW(LayerRGBtoYUV),
    ROW(LayerRGBtoYUVWithSelRgn), ROW(LayerRGBtoHD), ROW(LayerRGBtoHDWithSelRgn), ROW(LayerRGBtoBK),
    ROW(LayerRGBToBkWithSelRgn), ROW(LayerToNotRGB), ROW(LayerToNotRGBWithSelRgn), ROW(LayerRGBtoYcbcr),
    ROW(LayerRGBtoYcbcrWithSelRgn), ROW(LayerYcbcrtoRGB), ROW(LayerYCbCrtoRGBWithSelRgn), ROW(LayerSetYCbCr),
    ROW(LayerSetYCbCrWithSelrgn), ROW(LayerSetYCbCrReal), ROW(LayerSetYCbCrRealWithSelRgn),
    ROW(LayerYouMoZhuangKuang), ROW(LayerYouMoZhuangKuangWithSelRgn), ROW(LayerJiaLiangYouMo),
    ROW(LayerJiaLiangYouMoWithSelRgn), ROW(LayerToCMYK), ROW(LayerToCMYKWithSelrgn), ROW(LayerToCMYKAddK),
    ROW(LayerToCMYKAddKWithSelrgn), ROW(TongDaoHunhe), ROW(TongDaoHunheWithSelrgn), ROW(TongDaoHunheToGray),
    ROW(TongDaoHunheToGrayWithSelrgn), ROW(SetLayerHSL), ROW(SetLayerHSLWithSelrgn), ROW(SetImageHSL),
    ROW(SetLayerHSLEx), ROW(SetLayerHSLExWithSelRgn), ROW(SetImageHSLEx), ROW(FindColorUseHSL),
    ROW(ReplaceLayerColor), ROW(ReplaceLayerColorWithSelRgn), ROW(FindLayerColor), ROW(SetLayerZFT),
    ROW(SetLayerZFTWithSelrgn), ROW(SetLayerZFT1), ROW(SetLayerZFTWithSelrgn1), ROW(LayerZhaoTieHua),
    ROW(LayerZhaoTieHuaWithSelRgn), ROW(LayerWCS), ROW(LayerWCSWithSelRgn), ROW(LayerFudiao),
    ROW(LayerfudiaoWithSelRgn), ROW(LayerFudiao2), ROW(LayerFudiaoWithSelrgn2), ROW(LayerCaiSeFuDiao),
    ROW(LayerCaiSeFuDiaoWithSelRgn), ROW(LayerRuiHua), ROW(LayerRuiHuaWithSelRgn), ROW(LayerRouhua),
    ROW(LayerRouhuaWithSelrgn), ROW(LayerRouhua1), ROW(LayerRouhuaWithSelrgn1), ROW(LayerBlur),
    ROW(LayerBlurWithSelRgn), ROW(LayerMaxValue), ROW(LayerMaxValueWithSelrgn), ROW(LayerMinValue),
    ROW(LayerMinValueWithSelrgn), ROW(LayerSameValue), ROW(LayerSameValueWithSelrgn), ROW(LayerZhongJianZhi),
    ROW(LayerZhongJianZhiWithSelrgn), ROW(LayerPJBluer), ROW(LayerPJBluerWithSelrgn), ROW(LayerJFXG),
    ROW(LayerToMosaic), ROW(LayerToMosaicWithSelRgn), ROW(LayerToWeiyi), ROW(LayerToWeiyiWithSelRgn),
    ROW(LayerTouying), ROW(LayerJingxiangH), ROW(LayerJingxiangV), ROW(LayerJingXiangHR1),
    ROW(LayerJingXiangHR2), ROW(LayerJingXiangVR1), ROW(LayerJingXiangVR2), ROW(TextureToLayer),
    ROW(TextureToLayerWithSelrgn), ROW(LayerWFTile), ROW(LayerTile), ROW(LayerAddDianZhen),
    ROW(LayerAddDianZhenWithSelrgn), ROW(LayerAddChouXian), ROW(LayerAddChouXianWithSelrgn), ROW(LayerWave),
    ROW(LayerWaveWithSelrgn), ROW(LayerFishEyeEff), ROW(LayerFishEyeEffWithSelrgn), ROW(LayerTwist),
    ROW(LayerTwistWithSelrgn), ROW(LayerDtBlur), ROW(LayerDtBlurWithSelRgn), ROW(LayerZoomBlur),
    ROW(LayerZoomBlurWithSelrgn), ROW(LayerRotateBlur), ROW(LayerRotateBlurWithSelrgn),
    ROW(LayerCustomEffect), ROW(LayerCustomEffectWithSelrgn),
    {"GetBmpSelrgnZft", CountSelected}};
// clang-format on
}

TEST(Tables, OfAdjustments)
{
    CheckTable("adjust.tsv", Operations);
}

TEST(Tables, OfEffects)
{
    CheckTable("effects.tsv", Operations);
}

// Layers wider than the tiles and stripes of the kernels, on threads, beside soft selections that overhang
// them.
TEST(Tables, OfMovedLayers)
{
    CheckTable("effects_moved.tsv", Operations);
}
