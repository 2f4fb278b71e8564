#pragma once

#include "formats/curve_file.h"
#include "model/adjustments.h"
#include "raster/histogram.h"
#include "ui/controls.h"

namespace kvimage
{
// The controls of the curves dialog: channel list, curve box, the selected point's levels, reset and presets.
class TCurveEditor : public QWidget
{
public:
    using TCurves = TCurvesSet::TCurves;

    // No curve gets more than `most` points.
    TCurveEditor(QWidget* parent, const TCurves& curves = {}, int channel = 0, int most = MaxCurvePoints);

    const TCurves& Curves() const { return curves; }
    int Channel() const { return CB->currentIndex(); }
    void HideChannels();
    void SetHistogram(const TZFTRcd& counts); // shown behind the curve

    QWidget* const PB;                       // the curve box: a pixel is a level
    std::function<void()> OnChanged = [] {}; // after each finished edit

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    TToneCurve& Curve() { return curves[Channel()]; }
    QWidget* MakePresets();
    void ShowChannel();
    void ShowPoint();
    void Edited();

    void PBPaint();
    void PBMouse(const QMouseEvent& event);
    void DeletePoint();
    void UpdateCurveList(const QString& chosen = {});
    void LoadPreset();
    void SavePreset();

    TCurves curves;
    const int most;
    int selid = 0;   // the selected point
    bool dn = false; // it is being dragged
    TZFTRcd zft;
    QLabel *Label1, *Image1, *Image2;
    QComboBox *CB, *Cb1;
    QLineEdit *SpinEdit1, *SpinEdit2;
};
}
