#pragma once

namespace kvimage
{
// The numbers also name the help tips and the counters in the settings.
enum TToolCode
{
    tcNone = 0,
    tcRectangleSelection = 1,
    tcRoundRectSelection = 2,
    tcEllipseSelection = 3,
    tcMove = 4,
    tcLasso = 5,
    tcPolygonLasso = 6,
    tcWand = 7,
    tcPencil = 8,
    tcLine = 9,
    tcEllipse = 10,
    tcRoundRect = 11,
    tcRectangle = 12,
    tcPolygon = 13,
    tcText = 14,
    tcEraser = 15,
    tcFill = 16,
    tcHorizontalGradient = 17,
    tcPicker = 18,
    tcClone = 19,
    tcBezier = 20,
    tcBrush = 21,
    tcVerticalGradient = 22,
    tcRectGradient = 23,
    tcEllipseGradient = 24,
    tcLighten = 25,
    tcDarken = 26,
    tcDiagonalGradient = 27,
    tcShapeSelection = 28,
    tcSmartSelection = 29,
    tcRowSelection = 30,
    tcCurve = 31,
    tcCurveSelection = 32,
    tcZoom = 33,
    tcShrink = 34,
    tcExpand = 35,
    tcRedEye = 36,
    tcMeasure = 37,
    tcWhiteBalance = 38,
    tcPatch = 39,
    tcRingLine = 40,
    tcRichText = 60,
    tcTextMover = 61,
    tcArrowLine = 62,
    tcTransform = 101
};

template <class... T> constexpr bool IsOneOf(int toolcode, T... codes)
{
    return ((toolcode == codes) || ...);
}

// The selection tools with which Ctrl adds to the selection. With the curve it inserts a node.
constexpr bool AddsByCtrl(int toolcode)
{
    return IsOneOf(toolcode, tcRectangleSelection, tcRoundRectSelection, tcEllipseSelection, tcLasso,
                   tcPolygonLasso, tcWand, tcShapeSelection, tcSmartSelection, tcRowSelection);
}

// The tools that draw an outline and may fill it.
constexpr bool IsShapeTool(int toolcode)
{
    return IsOneOf(toolcode, tcEllipse, tcRoundRect, tcRectangle, tcPolygon);
}
}
