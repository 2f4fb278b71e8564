#pragma once
// Gradients from the first stop to the last: down, to the right, from the centre to the edge, or at an angle.

#include "platform/canvas.h"

using TStops = std::span<const TColorListRcd>;

void DrawGradientV(TStops Stops, TCanvas& Canvas, int X, int Y, int W, int H);
void DrawGradientH(TStops Stops, TCanvas& Canvas, int X, int Y, int W, int H);
void DrawGradientRect(TStops Stops, TCanvas& Canvas, int X, int Y, int W, int H);
void DrawGradientEllipse(TStops Stops, TCanvas& Canvas, int X, int Y, int W, int H);

// Fraction 0 runs from left to right, 1 from top to bottom. The bitmap becomes 24-bit, W x H.
void DrawGradientAngleToBmp(TStops Stops, TBitmap& Bitmap, double Fraction, int W, int H);
// At (0, 0) of the canvas; mirrored, the first stop is at the right.
void DrawGradientAngle(TStops Stops, TCanvas& Canvas, double Fraction, int W, int H);
void DrawGradientAngleMirror(TStops Stops, TCanvas& Canvas, double Fraction, int W, int H);

bool MirrorBmp24H(TBitmap& Bitmap);

// Bands of Count rows or columns, each a gradient from Color1 that ends at Color2.
bool DrawBlindsH(TBitmap& Bitmap, int Count, TColor Color1, TColor Color2);
bool DrawBlindsV(TBitmap& Bitmap, int Count, TColor Color1, TColor Color2);
