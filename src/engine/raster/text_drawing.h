#pragma once

#include "platform/canvas.h"

// The point of an ellipse at an angle in degrees, 0 at the top, clockwise.
TPoint ArcPoint(int CX, int CY, double Angle, int RX, int RY);

// Draws a text turned by Angle degrees counter-clockwise. The brush of the canvas becomes clear.
void TextOutAngle(double Angle, TCanvas& Canvas, int X, int Y, const QString& Text);

int TextCharCount(const QString& Text);

// Draws a text around a circle. StartAngle -1 centres it on the top, -3 on the bottom; -2 chooses the radius
// so that the text fills the circle.
bool DrawTextOnArc(TCanvas& Canvas, const QString& Text, int CX, int CY, int Radius, int Spacing,
                   double StartAngle, bool Reverse);

// The name itself, or a font that can stand for it.
QString GetValidFontName(const QString& Name);
