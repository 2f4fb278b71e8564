// The colour commands that have no dialog.

#include "adjust/adjust.h"
#include "filters/frame.h"

namespace kvimage
{
// Must stay above commands: objects in one file are initialised in order of definition, and the
// table's entries use Correction and Conversion. The second string is this filter's own message
// for a text layer.
static const TFilter Correction{"自动调整", "当前图层为文字层，必须将其转换为光栅图层后才可以对它进行处理。"};
// Shared by the conversions, so they carry the same step name; only the step is given and the rest
// of the filter keeps its defaults.
static const TFilter Conversion{"颜色转换"};

// In each entry the function for the whole layer comes first, its twin for the selection second.
// Commands with a step name of their own build their filter in place. RGBCMYK3Click stands under
// Ink but uses Conversion, so its step is named like the colour conversions.
static const TCommands commands{
    // Adjust > Correct Underexposure, Correct Overexposure
    {"N386Click", DirectFilter(Correction, RevisedarkLightLayer, RevisedarkLightLayerWithSelRgn)},
    {"N385Click", DirectFilter(Correction, ReviseHighLightLayer, ReviseHighLightLayerWithSelRgn)},
    // Effects > Colour Conversion
    {"RGBBGR1Click", DirectFilter(Conversion, LayerRgbtoBgr, LayerRgbtoBgrwithSelRgn)},
    {"RGBRBG1Click", DirectFilter(Conversion, LayerRGBToRBG, LayerRGBToRBGWithSelrgn)},
    {"RGBGRB1Click", DirectFilter(Conversion, LayerRGBToGRB, LayerRGBToGRBWithSelrgn)},
    {"RGBGBR1Click", DirectFilter(Conversion, LayerRGBToGBR, LayerRGBToGBRWithSelrgn)},
    {"RGBGRG1Click", DirectFilter(Conversion, LayerRGBToBRG, LayerRGBToBRGWithSelrgn)},
    {"RGBCIE1Click", DirectFilter(Conversion, LayerRGBtoCIE, LayerRGBtoCIEWithSelrgn)},
    {"RGBXYZ1Click", DirectFilter(Conversion, LayerRGBtoXYZ, LayerRGBtoXYZWithSelRgn)},
    {"RGBYIQ1Click", DirectFilter(Conversion, LayerRGBtoYIQ, LayerRGBtoYIQWithSelRgn)},
    {"RGBYUV1Click", DirectFilter(Conversion, LayerRGBtoYUV, LayerRGBtoYUVWithSelRgn)},
    {"RGBCMYK2Click", DirectFilter(Conversion, LayerToCMYK, LayerToCMYKWithSelrgn)},
    {"RGBYCbCr1Click", DirectFilter(Conversion, LayerRGBtoYcbcr, LayerRGBtoYcbcrWithSelRgn)},
    {"YCbCrRGB1Click", DirectFilter(Conversion, LayerYcbcrtoRGB, LayerYCbCrtoRGBWithSelRgn)},
    {"N160Click", DirectFilter({"灰度化"}, LayerRGBtoHD, LayerRGBtoHDWithSelRgn)},
    {"N194Click", DirectFilter({"伪彩色处理"}, LayerWCS, LayerWCSWithSelRgn)},
    // Effects > Artistic > Oil Painting
    {"N175Click", DirectFilter(Mixing({"油画效果"}), LayerYouhuaXG, LayerYouhuaXGWithSelrgn)},
    // Effects > Ink
    {"N204Click", DirectFilter({"油墨状况"}, LayerYouMoZhuangKuang, LayerYouMoZhuangKuangWithSelRgn)},
    {"N205Click", DirectFilter({"加亮油墨"}, LayerJiaLiangYouMo, LayerJiaLiangYouMoWithSelRgn)},
    {"RGBCMYK3Click", DirectFilter(Conversion, LayerToCMYKAddK, LayerToCMYKAddKWithSelrgn)},
};
}
