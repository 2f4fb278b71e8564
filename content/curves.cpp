/*
 * Writes a fixed set of tone curves, one .cve file each. The table gives points as input and
 * output levels from 0 to 255, in order of rising input, and a loop flips each curve and saves it
 * under its name. The first failed write throws and leaves the files before it in place.
 */
#include "content.h"

#include "formats/curve_file.h"

#include <stdexcept>

// The first six suit photos, the others the contours of layer styles.
void MakeCurves(const QString& folder)
{
    const std::pair<const char*, std::vector<TPoint>> curves[] = {
        // input and output levels
        {"线性", {{0, 0}, {255, 255}}},
        {"变亮", {{0, 0}, {108, 148}, {255, 255}}},
        {"变暗", {{0, 0}, {148, 108}, {255, 255}}},
        {"增强对比度", {{0, 0}, {68, 48}, {187, 207}, {255, 255}}},
        {"降低对比度", {{0, 0}, {56, 74}, {199, 181}, {255, 255}}},
        {"褪色胶片", {{0, 34}, {64, 62}, {176, 192}, {255, 238}}},
        {"反相", {{0, 255}, {255, 0}}},
        {"锥形", {{0, 0}, {112, 228}, {128, 255}, {143, 228}, {255, 0}}},
        {"半圆", {{0, 0}, {16, 89}, {72, 178}, {160, 237}, {255, 255}}},
        {"环形", {{0, 0}, {40, 60}, {88, 216}, {128, 255}, {167, 216}, {215, 60}, {255, 0}}},
        {"双环",
         {{0, 0},
          {44, 216},
          {64, 250},
          {84, 216},
          {112, 40},
          {128, 5},
          {143, 40},
          {171, 216},
          {191, 250},
          {211, 216},
          {255, 0}}},
        {"阶梯",
         {{0, 0},
          {30, 4},
          {56, 80},
          {85, 85},
          {115, 90},
          {140, 165},
          {170, 170},
          {199, 175},
          {225, 251},
          {255, 255}}},
    };
    for (const auto& [name, levels] : curves) {
        TToneCurve curve{levels};
        // Saved curves count the output from the top down, so the point (108, 148) is stored as
        // (108, 107). The table keeps plain levels, and the flip must happen exactly once, before
        // saving.
        for (TPoint& point : curve.Points)
            point.y = 255 - point.y;
        if (!kvSaveCurveToFile(folder + name + ".cve", curve))
            throw std::runtime_error(std::string("cannot write the curve ") + name);
    }
}
