#pragma once

// Hue in degrees 0 <= H < 360, saturation and lightness 0 to 100; others give black. The functions are not
// inverse to each other: HSLToRGB pulls a pure hue towards mid-grey, then towards white or black.
void HSLToRGB(double H, double S, double L, int& R, int& G, int& B);
void RGBToHSL(int R, int G, int B, double& H, double& S, double& L);
