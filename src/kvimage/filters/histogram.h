#pragma once
// The histogram viewer, and the charts that it shares with levels and curves.

#include "raster/histogram.h"

#include <QPixmap>

namespace kvimage
{
class TForm2;

// The dialog TForm4: of the whole picture, or of what is selected of the current layer.
void ShowPictureHistogram(TForm2& document);
void ShowLayerHistogram(TForm2& document);

// Channels: 0 grey, 1 red, 2 green, 3 blue.
QPixmap HistogramChart(const TZFTRcd& zft, int channel); // 256 x 127
QPixmap ChannelRamp(int channel);                        // 256 x 15, level 0 at the left
}
