#pragma once
// A layer turned grey by one of eight rules. The conventions are those of adjust.h.

#include "model/document.h"

enum TGreyRule
{
    grWeighted, // luminance
    grLargest,
    grMedian,
    grSmallest,
    grMean,
    grRed,
    grGreen,
    grBlue
};

bool DoHuiDuhua(TqzImageVcl& img, int index, TGreyRule rule);
bool DoHuiDuHuaSel(TqzImageVcl& img, int index, TGreyRule rule);
