#pragma once
// What can be done to the pixels of one layer. Nearly every operation comes with a twin that works through
// the selection. A source (srcbmp) is a copy of the layer's pixels from before the command, srcbmp1 or mskbmp
// beside it a copy of its alpha plane; they may be the layer's own planes. What has no source changes the
// layer as it stands.
//
// All answer false, with the layer as it was, when the index or a bitmap does not fit; the twins also when
// nothing is selected. Nobody but the caller records undo, composes and paints.

#include "model/document.h"
#include "raster/histogram.h"

#include <span>

using TCurve = std::span<const uint8_t>; // at least 256 output levels

// ---- tone.cpp: brightness, contrast, saturation, channel values

bool SetLayerDBD1(TqzImageVcl& img, int index, const TBitmap& srcbmp, int value); // contrast
bool SetLayerDBDWidthSelrgn(TqzImageVcl& img, int index, const TBitmap& srcbmp, int Value);
bool SetLayerBHD1(TqzImageVcl& img, int index, const TBitmap& srcbmp, int Value); // saturation, 1 is neutral
bool SetLayerBHDWithSelRgn(TqzImageVcl& img, int index, const TBitmap& srcbmp, int Value);
bool SetLayerLight(TqzImageVcl& img, int index, const TBitmap& srcbmp, int value);
bool SetLayerLightWithSelRgn(TqzImageVcl& img, int index, const TBitmap& srcbmp, int value);
bool SetLayerRgb(TqzImageVcl& img, int index, const TBitmap& srcbmp, int RValue, int GValue, int BValue);
bool SetLayerRgbWithSelRgn(TqzImageVcl& img, int index, const TBitmap& srcbmp, int RValue, int GValue,
                           int BValue);
bool SetLayerRGBReal(TqzImageVcl& img, int index, const TBitmap& SrcBmp, double RValue, double GValue,
                     double BValue);
bool SetLayerRGBRealWithSelRgn(TqzImageVcl& img, int index, const TBitmap& SrcBmp, double RValue,
                               double GValue, double BValue);
// value contrast, value1 brightness
bool SetLayerDBDAndLight(TqzImageVcl& img, int index, const TBitmap& srcbmp, int value, int value1);
bool SetLayerDBDAndLightWithSelrgn(TqzImageVcl& img, int index, const TBitmap& srcbmp, int value, int value1);

// ---- exposure.cpp: exposure, shadows and highlights, automatic correction

bool LayerBaoGuang(TqzImageVcl& img, int index, uint8_t Value); // inverts levels below Value
bool LayerBaoGuangWithSelRgn(TqzImageVcl& img, int index, uint8_t Value);
bool LayerBaoGuangGuodu(TqzImageVcl& img, int index, uint8_t value); // inverts levels above value
bool LayerBaoGuangGuoduWithSelRgn(TqzImageVcl& img, int index, uint8_t value);
// adv shadows, ggv highlights
bool LayerSetADGG(TqzImageVcl& img, int index, const TBitmap& Srcbmp, int adv, int ggv);
bool LayerSetADGGWithSelRgn(TqzImageVcl& img, int index, const TBitmap& Srcbmp, int adv, int ggv);
bool ReviseHighLightLayer(TqzImageVcl& img, int index);
bool ReviseHighLightLayerWithSelRgn(TqzImageVcl& img, int index);
bool RevisedarkLightLayer(TqzImageVcl& img, int index);
bool RevisedarkLightLayerWithSelRgn(TqzImageVcl& img, int index);

// ---- levels.cpp: curves, levels, histogram, colour balance

bool LayerCurveLight(TqzImageVcl& img, int index, const TBitmap& srcbmp, TCurve Value);
bool LayerCurveLightWithSelRgn(TqzImageVcl& img, int index, const TBitmap& srcbmp, TCurve Value);
bool LayerCurveRGB(TqzImageVcl& img, int index, const TBitmap& srcbmp, TCurve Rv, TCurve Gv, TCurve Bv);
bool LayerCurveRGBWithSelrgn(TqzImageVcl& img, int index, const TBitmap& srcbmp, TCurve Rv, TCurve Gv,
                             TCurve Bv);
// Input black, middle and white, output black and white; channels that are off stay as they are.
bool SetLayerZFT(TqzImageVcl& img, int index, int Bv, int Hv, int Wv, int fBv, int fWv, bool R, bool G,
                 bool B, const TBitmap& srcbmp);
bool SetLayerZFTWithSelrgn(TqzImageVcl& img, int index, int Bv, int Hv, int Wv, int fBv, int fWv, bool R,
                           bool G, bool B, const TBitmap& srcbmp);
bool SetLayerZFT1(TqzImageVcl& img, int index, int rBv, int rHv, int rWv, int rfBv, int rfWv, int gBv,
                  int gHv, int gWv, int gfBv, int gfWv, int bBv, int bHv, int bWv, int bfBv, int bfWv, bool R,
                  bool G, bool B, const TBitmap& srcbmp);
bool SetLayerZFTWithSelrgn1(TqzImageVcl& img, int index, int rBv, int rHv, int rWv, int rfBv, int rfWv,
                            int gBv, int gHv, int gWv, int gfBv, int gfWv, int bBv, int bHv, int bWv,
                            int bfBv, int bfWv, bool R, bool G, bool B, const TBitmap& srcbmp);
// The histogram of what is seen of a 24-bit bitmap that lies where a layer does: of all pixels or of the
// selected ones. The channels are those of GetBmpZft.
void CountSeen(const TqzImageVcl& img, int index, const TBitmap& bmp, uint8_t id, bool selected,
               TZFTRcd& zftrcd);
// The same on the current layer, of the selected pixels if there are any.
bool GetBmpSelrgnZft(const TqzImageVcl& img, const TBitmap& bmp, uint8_t id, TZFTRcd& zftrcd);
// nStyle 0 shadows, 1 midtones, 2 highlights
bool LayerSetColorBalance(TqzImageVcl& img, int index, uint8_t nStyle, int rv, int gv, int bv, bool keepl);
bool LayerSetColorBalanceWithSelrgn(TqzImageVcl& img, int index, uint8_t nStyle, int rv, int gv, int bv,
                                    bool keepl);

// ---- channels.cpp: channels exchanged, mixed and converted

bool LayerRgbtoBgr(TqzImageVcl& img, int index);
bool LayerRgbtoBgrwithSelRgn(TqzImageVcl& img, int index);
bool LayerRGBToRBG(TqzImageVcl& img, int index);
bool LayerRGBToRBGWithSelrgn(TqzImageVcl& img, int index);
bool LayerRGBToGRB(TqzImageVcl& img, int index);
bool LayerRGBToGRBWithSelrgn(TqzImageVcl& img, int index);
bool LayerRGBToGBR(TqzImageVcl& img, int index);
bool LayerRGBToGBRWithSelrgn(TqzImageVcl& img, int index);
bool LayerRGBToBRG(TqzImageVcl& img, int index);
bool LayerRGBToBRGWithSelrgn(TqzImageVcl& img, int index);
bool LayerRGBtoCIE(TqzImageVcl& img, int index);
bool LayerRGBtoCIEWithSelrgn(TqzImageVcl& img, int index);
bool LayerRGBtoXYZ(TqzImageVcl& img, int index);
bool LayerRGBtoXYZWithSelRgn(TqzImageVcl& img, int index);
bool LayerRGBtoYIQ(TqzImageVcl& img, int index);
bool LayerRGBtoYIQWithSelRgn(TqzImageVcl& img, int index);
bool LayerRGBtoYUV(TqzImageVcl& img, int index);
bool LayerRGBtoYUVWithSelRgn(TqzImageVcl& img, int index);
bool LayerRGBtoHD(TqzImageVcl& img, int index); // grey
bool LayerRGBtoHDWithSelRgn(TqzImageVcl& img, int index);
bool LayerRGBtoBK(TqzImageVcl& img, int index, uint8_t value); // black and white
bool LayerRGBToBkWithSelRgn(TqzImageVcl& img, int index, uint8_t value);
bool LayerToNotRGB(TqzImageVcl& img, int index, bool RValue, bool GValue, bool BValue);
bool LayerToNotRGBWithSelRgn(TqzImageVcl& img, int index, bool RValue, bool GValue, bool BValue);

// Y, Cb, Cr in the places of red, green, blue
bool LayerRGBtoYcbcr(TqzImageVcl& img, int index);
bool LayerRGBtoYcbcrWithSelRgn(TqzImageVcl& img, int index);
bool LayerYcbcrtoRGB(TqzImageVcl& img, int index);
bool LayerYCbCrtoRGBWithSelRgn(TqzImageVcl& img, int index);
// The values are added to Y, Cb and Cr, or multiply them.
bool LayerSetYCbCr(TqzImageVcl& img, int index, const TBitmap& srcbmp, int RValue, int GValue, int BValue);
bool LayerSetYCbCrWithSelrgn(TqzImageVcl& img, int index, const TBitmap& srcbmp, int RValue, int GValue,
                             int BValue);
bool LayerSetYCbCrReal(TqzImageVcl& img, int index, const TBitmap& srcbmp, double RValue, double GValue,
                       double BValue);
bool LayerSetYCbCrRealWithSelRgn(TqzImageVcl& img, int index, const TBitmap& srcbmp, double RValue,
                                 double GValue, double BValue);

// Inks: the black part taken out or added, and separations
bool LayerYouMoZhuangKuang(TqzImageVcl& img, int index);
bool LayerYouMoZhuangKuangWithSelRgn(TqzImageVcl& img, int index);
bool LayerJiaLiangYouMo(TqzImageVcl& img, int index);
bool LayerJiaLiangYouMoWithSelRgn(TqzImageVcl& img, int index);
bool LayerToCMYK(TqzImageVcl& img, int index);
bool LayerToCMYKWithSelrgn(TqzImageVcl& img, int index);
bool LayerToCMYKAddK(TqzImageVcl& img, int index);
bool LayerToCMYKAddKWithSelrgn(TqzImageVcl& img, int index);

// The channel mixer, in percent: a set for the new red, green and blue, or one for grey
bool TongDaoHunhe(TqzImageVcl& img, int index, int srcRed1, int srcGreen1, int srcBlue1, int CstValue1,
                  int srcRed2, int srcGreen2, int srcBlue2, int CstValue2, int srcRed3, int srcGreen3,
                  int srcBlue3, int CstValue3, const TBitmap& srcbmp);
bool TongDaoHunheWithSelrgn(TqzImageVcl& img, int index, int srcRed1, int srcGreen1, int srcBlue1,
                            int CstValue1, int srcRed2, int srcGreen2, int srcBlue2, int CstValue2,
                            int srcRed3, int srcGreen3, int srcBlue3, int CstValue3, const TBitmap& srcbmp);
bool TongDaoHunheToGray(TqzImageVcl& img, int index, int srcRed, int srcGreen, int srcBlue, int CstValue,
                        const TBitmap& srcbmp);
bool TongDaoHunheToGrayWithSelrgn(TqzImageVcl& img, int index, int srcRed, int srcGreen, int srcBlue,
                                  int CstValue, const TBitmap& srcbmp);

// Posterize keeps Value bits of each chosen channel; false colours run from cyan to red.
bool LayerZhaoTieHua(TqzImageVcl& img, int index, uint8_t Value, bool RR, bool GR, bool BR);
bool LayerZhaoTieHuaWithSelRgn(TqzImageVcl& img, int index, uint8_t Value, bool RR, bool GR, bool BR);
bool LayerWCS(TqzImageVcl& img, int index);
bool LayerWCSWithSelRgn(TqzImageVcl& img, int index);

// ---- hue.cpp: hue, saturation and lightness; colours replaced and selected

bool SetLayerHSL(TqzImageVcl& img, int index, int Hv, int Sv, int Lv, const TBitmap& srcbmp);
bool SetLayerHSLWithSelrgn(TqzImageVcl& img, int index, int Hv, int Sv, int Lv, const TBitmap& srcbmp);
bool SetImageHSL(int Hv, int Sv, int Lv, const TBitmap& Srcbmp, TBitmap& DstBmp);
// Only hues near that of SelCorV: a core fw degrees wide and a transition of gd degrees on each side
bool SetLayerHSLEx(TqzImageVcl& img, int index, int Hv, int Sv, int Lv, const TBitmap& srcbmp, TColor SelCorV,
                   double fw, double gd);
bool SetLayerHSLExWithSelRgn(TqzImageVcl& img, int index, int Hv, int Sv, int Lv, const TBitmap& srcbmp,
                             TColor SelCorV, double fw, double gd);
bool SetImageHSLEx(int Hv, int Sv, int Lv, const TBitmap& srcbmp, TBitmap& dstbmp, TColor SelCorV, double fw,
                   double gd);
bool FindColorUseHSL(TqzImageVcl& img, int index, TColor SelCorV, double fw, double gd);
// The three values are tolerances.
bool ReplaceLayerColor(TqzImageVcl& img, int index, TColor SrcCor, TColor DstCor, uint8_t RValue,
                       uint8_t GValue, uint8_t BValue);
bool ReplaceLayerColorWithSelRgn(TqzImageVcl& img, int index, TColor SrcCor, TColor DstCor, uint8_t RValue,
                                 uint8_t GValue, uint8_t BValue);
bool FindLayerColor(TqzImageVcl& img, int index, TColor Cor, uint8_t RValue, uint8_t GValue, uint8_t BValue);

// ---- neighbours.cpp: emboss, sharpen, soften and blur. opn is one of eight directions.

bool LayerFudiao(TqzImageVcl& img, int index, const TBitmap& SrcBmp, uint8_t value, uint8_t opn);
bool LayerfudiaoWithSelRgn(TqzImageVcl& img, int index, const TBitmap& SrcBmp, uint8_t value, uint8_t opn);
bool LayerFudiao2(TqzImageVcl& img, int index, const TBitmap& SrcBmp, uint8_t value, uint8_t opn);
bool LayerFudiaoWithSelrgn2(TqzImageVcl& img, int index, const TBitmap& SrcBmp, uint8_t value, uint8_t opn);
bool LayerCaiSeFuDiao(TqzImageVcl& img, int index, const TBitmap& SrcBmp, uint8_t Value, uint8_t opn);
bool LayerCaiSeFuDiaoWithSelRgn(TqzImageVcl& img, int index, const TBitmap& SrcBmp, uint8_t Value,
                                uint8_t opn);
bool LayerRuiHua(TqzImageVcl& img, int index, const TBitmap& SrcBmp, uint8_t Value); // sharpen, in tenths
bool LayerRuiHuaWithSelRgn(TqzImageVcl& img, int index, const TBitmap& SrcBmp, uint8_t Value);
bool LayerRouhua(TqzImageVcl& img, int index);
bool LayerRouhuaWithSelrgn(TqzImageVcl& img, int index);
bool LayerRouhua1(TqzImageVcl& img, int index);
bool LayerRouhuaWithSelrgn1(TqzImageVcl& img, int index);
bool LayerBlur(TqzImageVcl& img, int index);
bool LayerBlurWithSelRgn(TqzImageVcl& img, int index);

// ---- custom_filter.cpp: a filter of the user's own, stored as it stands in memory

struct TMatrixRcd
{
    int32_t nValue[49]; // the weights, 7 rows of 7
    // Switches come from files as any byte; 0 is off.
    uint8_t nLineScan[8]; // rows that take part; the last one is not used
    int32_t nDivValue, nAddValue;
    uint8_t nHuidu;              // grey first
    uint8_t nRed, nGreen, nBlue; // channels that are written
};
static_assert(sizeof(TMatrixRcd) == 216);

bool LayerCustomEffect(TqzImageVcl& img, int index, const TMatrixRcd& Matrix);
bool LayerCustomEffectWithSelrgn(TqzImageVcl& img, int index, const TMatrixRcd& Matrix);

// ---- windows.cpp: largest, smallest, median and mean value around a pixel; opn 0 smallest, else largest

bool LayerMaxValue(TqzImageVcl& img, int index);
bool LayerMaxValueWithSelrgn(TqzImageVcl& img, int index);
bool LayerMinValue(TqzImageVcl& img, int index);
bool LayerMinValueWithSelrgn(TqzImageVcl& img, int index);
bool LayerSameValue(TqzImageVcl& img, int index, const TBitmap& srcbmp, int value, uint8_t opn);
bool LayerSameValueWithSelrgn(TqzImageVcl& img, int index, const TBitmap& srcbmp, int value, uint8_t opn);
bool LayerZhongJianZhi(TqzImageVcl& img, int index, const TBitmap& srcbmp, int Value);
bool LayerZhongJianZhiWithSelrgn(TqzImageVcl& img, int index, const TBitmap& srcbmp, int Value);
bool LayerPJBluer(TqzImageVcl& img, int index, const TBitmap& Srcbmp, int Value);
bool LayerPJBluerWithSelrgn(TqzImageVcl& img, int index, const TBitmap& Srcbmp, int Value);

// ---- grain.cpp: wind, oil paint, mosaic, noise, spray

// The wind blows `value` thousandths of a pixel into the next one, to one of eight sides.
bool LayerJFXG(TqzImageVcl& img, int index, int value, uint8_t opn);
bool LayerYouhuaXG(TqzImageVcl& img, int index);
bool LayerYouhuaXGWithSelrgn(TqzImageVcl& img, int index);
bool LayerToMosaic(TqzImageVcl& img, int index, const TBitmap& SrcBmp, int Value);
bool LayerToMosaicWithSelRgn(TqzImageVcl& img, int index, const TBitmap& SrcBmp, int Value);
bool LayerAddColors(TqzImageVcl& img, int index, const TBitmap& Srcbmp, int Value, bool HDCor);
bool LayerAddColorsWithSelrgn(TqzImageVcl& img, int index, const TBitmap& Srcbmp, int Value, bool HDCor);
bool LayerSpray(TqzImageVcl& img, int index, const TBitmap& Srcbmp, const TBitmap& mskbmp, int Value);
bool LayerSprayWithSelrgn(TqzImageVcl& img, int index, const TBitmap& Srcbmp, const TBitmap& mskbmp,
                          int Value);

// ---- displacement.cpp: tiles, offset, cast shadow, mirrors

// `value` tiles on each side, moved by up to rl of their size. Between them opn 0 shows Cor, 1 the picture
// inverted, 2 nothing, else the picture.
bool LayertoPinTie(TqzImageVcl& img, int index, const TBitmap& srcbmp, int value, double rl, TColor Cor,
                   uint8_t opn);
bool LayertoPinTieWithSelrgn(TqzImageVcl& img, int index, const TBitmap& srcbmp, int value, double rl,
                             TColor Cor, uint8_t opn);
// The uncovered area: Opn 0 is filled from the opposite side, 1 with the edge pixels, 2 with Cor, else as it
// was.
bool LayerToWeiyi(TqzImageVcl& img, int index, const TBitmap& Srcbmp, int Vx, int Vy, TColor Cor,
                  uint8_t Opn);
bool LayerToWeiyiWithSelRgn(TqzImageVcl& img, int index, const TBitmap& Srcbmp, int Vx, int Vy, TColor Cor,
                            uint8_t Opn);
// The layer grows by the offset of its shadow; TM is the shadow's opacity from 0 to 1.
bool LayerTouying(TqzImageVcl& img, int Index, const TBitmap& srcbmp, int Vx, int Vy, TColor Cor, double TM);
bool LayerJingxiangH(TqzImageVcl& img, int index);
bool LayerJingxiangV(TqzImageVcl& img, int index);
bool LayerJingXiangHR1(TqzImageVcl& img, int index); // the right half onto the left one
bool LayerJingXiangHR2(TqzImageVcl& img, int index);
bool LayerJingXiangVR1(TqzImageVcl& img, int index); // the bottom half onto the top one
bool LayerJingXiangVR2(TqzImageVcl& img, int index);

// ---- patterns.cpp: textures, seamless tiles, dots and lines

bool TextureToLayer(TqzImageVcl& img, int index, const TBitmap& Srcbmp);
bool TextureToLayerWithSelrgn(TqzImageVcl& img, int index, const TBitmap& Srcbmp);
// Left and right edge fade into each other (opn 0), top and bottom (1), both (2); 3 joins opposite quarters.
// nvalue is the width of the edge, ntm the opacity in percent.
bool LayerWFTile(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcbmp1, int opn,
                 int nvalue, int ntm);
// The layer filled with pictures of itself, 1 / value as large.
bool LayerTile(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcbmp1, int value);
// Dots nwidth wide with a margin of nheight around them; lines nwidth thick and nheight apart, vertical
// unless nStyle is 0.
bool LayerAddDianZhen(TqzImageVcl& img, int index, int nwidth, int nheight, TColor nColor, int nAlpha);
bool LayerAddDianZhenWithSelrgn(TqzImageVcl& img, int index, int nwidth, int nheight, TColor nColor,
                                int nAlpha);
bool LayerAddChouXian(TqzImageVcl& img, int index, int nwidth, int nheight, TColor nColor, int nAlpha,
                      int nStyle);
bool LayerAddChouXianWithSelrgn(TqzImageVcl& img, int index, int nwidth, int nheight, TColor nColor,
                                int nAlpha, int nStyle);

// ---- distortion.cpp, streaks.cpp: distortions, blurs along a way; they move the alpha plane too

// Value is the height of the waves. What they uncover repeats the picture or, with useBkCor, becomes BKCor,
// clear with NoBk.
bool LayerWave(TqzImageVcl& img, int index, const TBitmap& Srcbmp1, const TBitmap& SrcBmp2, int XDiv,
               int YDiv, int Value, bool useBkCor, bool NoBk, TColor BKCor);
bool LayerWaveWithSelrgn(TqzImageVcl& img, int index, const TBitmap& Srcbmp1, const TBitmap& SrcBmp2,
                         int XDiv, int YDiv, int Value, bool useBkCor, bool NoBk, TColor BKCor);
// Fish-eye: Value is the radius relative to the layer's width. Twist: the distance in pixels per radian.
bool LayerFishEyeEff(TqzImageVcl& img, int index, const TBitmap& Srcbmp1, const TBitmap& Srcbmp2,
                     double Value);
bool LayerFishEyeEffWithSelrgn(TqzImageVcl& img, int index, const TBitmap& Srcbmp1, const TBitmap& Srcbmp2,
                               double Value);
bool LayerTwist(TqzImageVcl& img, int index, const TBitmap& Srcbmp1, const TBitmap& Srcbmp2, int Value);
bool LayerTwistWithSelrgn(TqzImageVcl& img, int index, const TBitmap& Srcbmp1, const TBitmap& Srcbmp2,
                          int Value);
// Motion blur: Value pixels along an angle from -90 to 90 degrees.
bool LayerDtBlur(TqzImageVcl& img, int index, int AngleV, int Value, const TBitmap& Srcbmp1,
                 const TBitmap& Srcbmp2);
bool LayerDtBlurWithSelRgn(TqzImageVcl& img, int index, int AngleV, int Value, const TBitmap& Srcbmp1,
                           const TBitmap& Srcbmp2);
// Zoom and rotation blur: the mean of Value pixels. Their centre lies (Vx, Vy) from the middle of the layer;
// reside repeats the edge pixels outside it.
bool LayerZoomBlur(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcbmp1, int Value,
                   int Vx, int Vy, bool reside);
bool LayerZoomBlurWithSelrgn(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcbmp1,
                             int Value, int Vx, int Vy, bool reside);
bool LayerRotateBlur(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcbmp1, int Value,
                     int Vx, int Vy, bool reside);
bool LayerRotateBlurWithSelrgn(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcbmp1,
                               int Value, int Vx, int Vy, bool reside);
