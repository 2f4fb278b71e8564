#pragma once
// A layer's picture squeezed into a shape within its own rectangle. srcbmp and srcmark are copies of the
// layer's pixels and alpha plane from before the warp. Cls fills what lies outside the shape with the colour,
// else the former picture stays there; ClsMark makes it transparent, else the alpha plane stays as it is.

#include "model/document.h"

// Rhombus (LingXing), ellipse, triangle (SanjiaoXing) and parallelogram (PingXingSiBanXing). H squeezes each
// row, V each column. The layouts opn are in the order of the dialogs' lists.
bool LayerToLingXingH(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcmark, bool Cls,
                      bool clsmark, TColor bkcor);
bool LayerToLingXingV(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcmark, bool Cls,
                      bool clsmark, TColor bkcor);
// resetedge softens the rim of the alpha plane.
bool LayerToEllipseH(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcmark, bool Cls,
                     bool clsmark, TColor bkcor, bool resetedge);
bool LayerToEllipseV(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcmark, bool Cls,
                     bool clsmark, TColor bkcor, bool resetedge);
bool LayerToSanjiaoXingV(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcmark, bool Cls,
                         bool ClsMark, TColor BkCor, uint8_t opn);
bool LayerToPingXingSiBanXingH(TqzImageVcl& img, int index, const TBitmap& Srcbmp, const TBitmap& SrcMark,
                               bool Cls, bool ClsMark, TColor BkCor, uint8_t opn);
bool LayerToPingXingSiBanXingV(TqzImageVcl& img, int index, const TBitmap& Srcbmp, const TBitmap& SrcMark,
                               bool Cls, bool ClsMark, TColor BkCor, uint8_t opn);

// Trapezoids (TiXing) of twelve kinds; the short side is HighLn long. HV squeezes both ways, kinds 0 to 3
// only.
bool LayerToTiXingH(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcmark, bool Cls,
                    bool ClsMark, TColor BkCor, uint8_t opn, int HighLn);
bool LayerToTiXingV(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcmark, bool Cls,
                    bool ClsMark, TColor BkCor, uint8_t opn, int HighLn);
bool LayerToTiXingHV(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcmark, bool Cls,
                     bool ClsMark, TColor BkCor, uint8_t opn, int HighLn);

// These squeeze rows and columns at once.
bool LayerToEllipseEx(TqzImageVcl& img, int index, const TBitmap& Srcbmp, const TBitmap& Srcbmp8,
                      TColor BkCor, bool usebkcor, bool delbk, bool ReSetEdge);
bool LayerToLingXingEx(TqzImageVcl& img, int index, const TBitmap& Srcbmp, const TBitmap& Srcbmp8,
                       TColor BkCor, bool usebkcor, bool delbk, bool ReSetEdge);
// A parallelogram by shearing. The layer grows by the offsets: HValue moves the top row to the right, VValue
// the left column down; negative values move the opposite row or column.
bool layerToPingXingSiBianXingEx(TqzImageVcl& img, int index, const TBitmap& SrcBmp, const TBitmap& SrcMark,
                                 bool Cls, bool ClsMark, TColor bkCor, int HValue, int VValue);
