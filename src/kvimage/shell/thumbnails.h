#pragma once

#include "model/document.h"

#include <QImage>

namespace kvimage
{
// Small pictures of 32 x 24 pixels that show a layer and its mask in their place on the canvas.
constexpr int CellWidth = 32, CellHeight = 24;

// How the canvas fits into a cell: canvas pixels per cell pixel, and its frame.
struct TCell
{
    double Scale;
    TRect Frame;
};
TCell CellOf(const TqzImageVcl& img);
TRect LayerBox(const TqzImageVcl& img, int index, const TCell& cell);

QImage LayerThumbnail(const TqzImageVcl& img, int index); // not for adjustment layers
QImage MaskThumbnail(const TqzImageVcl& img, int index);  // null without a mask
}
