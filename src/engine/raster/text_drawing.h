#pragma once

#include "platform/canvas.h"

// The point of an ellipse at an angle in degrees, 0 at the top, clockwise.
TPoint ArcPoint(int CX, int CY, double Angle, int RX, int RY);

// Turned by Angle degrees, counter-clockwise; the canvas keeps a clear brush.
void TextOutAngle(double Angle, TCanvas& Canvas, int X, int Y, const QString& Text);

int TextCharCount(const QString& Text);

// StartAngle -1 centres the text on the top, -3 on the bottom, -2 fits the radius to a full circle.
bool DrawTextOnArc(TCanvas& Canvas, const QString& Text, int CX, int CY, int Radius, int Spacing,
                   double StartAngle, bool Reverse);

// The name itself, or a font that can stand for it.
QString GetValidFontName(const QString& Name);
