#pragma once

#include "model/document.h"

bool RefLayerProjection(TqzImageVcl& img, int index);
bool RefLayerInnerProjection(TqzImageVcl& img, int index);
bool RefLayerInnerLight(TqzImageVcl& img, int index);
bool RefLayerOutLight(TqzImageVcl& img, int index);
bool RefLayerInnerBevel(TqzImageVcl& img, int index);
bool RefLayerDrawFrame(TqzImageVcl& img, int index);
bool RefLayerShade(TqzImageVcl& img, int index);
bool RefLayerShadeFramebmp(TqzImageVcl& img, int index);
