#pragma once
// Text and shape layers: their pixels follow from their records.

#include "model/document.h"

// Draws a text, line or rounded-rectangle layer anew; the layer takes the size of what was drawn. On failure it
// stays as it was.
bool ReDrawTextLayer(TqzImageVcl& img, int index);
bool ReDrawShapeLayer(TqzImageVcl& img, int index);
