#include "adjust/binder.h"

#include <gtest/gtest.h>

TEST(Effects, MatchesTheTable)
{
    const auto custom = [](auto operation) {
        return [=](TScene& s) {
            TMatrixRcd matrix{};
            const auto list = [&](int place, auto* values) {
                for (const QString& value : s.Text(place).split(','))
                    *values++ = value.toInt();
            };
            list(0, matrix.nValue);
            list(1, matrix.nLineScan);
            matrix.nDivValue = s.Int(2);
            matrix.nAddValue = s.Int(3);
            matrix.nHuidu = s.Bool(4);
            matrix.nRed = s.Bool(5);
            matrix.nGreen = s.Bool(6);
            matrix.nBlue = s.Bool(7);
            return operation(s.img, s.index, matrix);
        };
    };
    CheckTable("effects.tsv",
               {{"LayerCustomEffect", custom(LayerCustomEffect)},
                {"LayerCustomEffectWithSelrgn", custom(LayerCustomEffectWithSelrgn)},
                ROW(LayerMaxValue),
                ROW(LayerMaxValueWithSelrgn),
                ROW(LayerMinValue),
                ROW(LayerMinValueWithSelrgn),
                ROW(LayerSameValue),
                ROW(LayerSameValueWithSelrgn),
                ROW(LayerZhongJianZhi),
                ROW(LayerZhongJianZhiWithSelrgn),
                ROW(LayerPJBluer),
                ROW(LayerPJBluerWithSelrgn),
                ROW(LayerJFXG),
                ROW(LayerToMosaic),
                ROW(LayerToMosaicWithSelRgn),
                ROW(LayerToWeiyi),
                ROW(LayerToWeiyiWithSelRgn),
                ROW(LayerTouying),
                ROW(LayerJingxiangH),
                ROW(LayerJingxiangV),
                ROW(LayerJingXiangHR1),
                ROW(LayerJingXiangHR2),
                ROW(LayerJingXiangVR1),
                ROW(LayerJingXiangVR2),
                ROW(TextureToLayer),
                ROW(TextureToLayerWithSelrgn),
                ROW(LayerWFTile),
                ROW(LayerTile),
                ROW(LayerAddDianZhen),
                ROW(LayerAddDianZhenWithSelrgn),
                ROW(LayerAddChouXian),
                ROW(LayerAddChouXianWithSelrgn),
                ROW(LayerWave),
                ROW(LayerWaveWithSelrgn),
                ROW(LayerFishEyeEff),
                ROW(LayerFishEyeEffWithSelrgn),
                ROW(LayerTwist),
                ROW(LayerTwistWithSelrgn),
                ROW(LayerDtBlur),
                ROW(LayerDtBlurWithSelRgn),
                ROW(LayerZoomBlur),
                ROW(LayerZoomBlurWithSelrgn),
                ROW(LayerRotateBlur),
                ROW(LayerRotateBlurWithSelrgn)},
               44);
}
