#pragma once
// Turns layers and documents, and changes the size of the canvas. Angles are in degrees, with useFloat in
// tenths; positive turns clockwise on screen.

#include "model/document.h"

// Turns pixels, alpha plane and mask, or draws a text anew; the layer keeps its position. Adjustment layers
// are refused. cx and cy are not used.
bool RevolveLayer(TqzImageVcl& img, int index, int value, int cx, int cy, bool useFloat);

// Turns all layers, their positions and the canvas, whose new top left corner is that of the turned canvas.
bool RevolveImage(TqzImageVcl& img, int Value, int cx, int cy, bool usefloat);

// Adds or takes canvas at the right and at the bottom; only the masks of adjustment layers are stretched.
// Always answers false.
bool ZoomCanvas(TqzImageVcl& img, int NewWidth, int NewHeight);
