#pragma once
// The option bar as plain values. The main window fills the record from its controls for each event.

#include "platform/canvas.h"
#include "platform/colors.h"

#include <QString>

#include <optional>
#include <vector>

namespace kvimage
{
enum TSelMode : uint8_t
{
    smNew,
    smAdd,
    smSubtract,
    smIntersect,
    smSubtractOld
};

struct TToolOptions
{
    int ToolCode = 0;
    TColor ForeColor = clBlack, BackColor = clWhite;

    // Move and measure
    bool AutoSelectLayer = false, MoveLinked = true, MoveSelected = true;

    // Selections; the values are those of the current tool's own panel
    TSelMode SelMode = smNew;
    bool SelSmooth = true;
    int SelCornerWidth = 50, SelCornerHeight = 50;
    int SelTolerance = 20;
    bool LassoByDrag = true, SelCurveFollows = true;
    int SearchRadius = 5, SearchDifference = 128;
    int RowOrColumn = 0; // 0 row, 1 column, 2 both
    enum
    {
        AnySize,
        FixedRatio,
        FixedSize
    } SelSize = AnySize;
    double SelWidth = 1, SelHeight = 1; // the ratio or the size
    int SelUnit = 0;                    // 0 pixels, 1 mm, 2 cm, 3 inches

    // Lines and shapes
    int LineWidth = 1;
    TPenStyle PenStyle = psSolid;
    int DrawMode = 0; // item of the drawing-mode list
    TPenMode PenMode = pmCopy;
    TBrushStyle FillStyle = bsClear;
    TColor FillColor = clWhite;
    int CornerWidth = 50, CornerHeight = 50;
    bool Smooth = true, CurveFollows = true;
    bool StartArrow = false, StartArrowSolid = false, EndArrow = true, EndArrowSolid = true;
    int StartArrowWidth = 8, StartArrowHeight = 6, EndArrowWidth = 8, EndArrowHeight = 6;

    // Text and fill
    bool EditClickedText = true;
    TBrushStyle FillToolStyle = bsSolid;
    int FillTolerance = 0;
    bool FillSmooth = true;

    // Gradients
    std::optional<std::vector<TColorListRcd>> Gradient; // none: from the background to the foreground colour
    bool GradientReversed = false;

    // Brushes
    QString BrushFile; // full path; empty when no brush is chosen
    QString BrushName;
    int BrushWidth = 1, BrushHeight = 1, BrushSpacing = 20;
    int BrushMode = 0, BrushOpacity = 100;
    bool BrushRotates = false;
    int BrushAngle = 15; // 1: random
    QString BrushAngleText;

    // Lighten and darken
    bool LightByPercent = true;
    int LightPercent = 20, LightValue = 5;

    // Shrink and expand brush
    int PinchSize = 100, PinchValue = 6;
    bool PinchBest = true, PinchSharpEdge = true;

    // Custom shape and white balance
    QString ShapeFile;
    int BalanceKind = 0; // 0 grey, 1 foreground colour, 2 the given colour
    TColor BalanceColor = clWhite;
};

// These convert between list items of the option bar and the platform's values.
TPenStyle GetPenStyle(int id);
int GetPenStyleID(TPenStyle nStyle);
TPenMode GetPenMode(int id);
TBrushStyle GetFillMode(int id);
int GetFillModeID(TBrushStyle nStyle);
}
