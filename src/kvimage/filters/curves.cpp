/*
 * Puts the curve editor into two dialogs, one that filters a layer and one that edits a single
 * curve. In the first, each reported edit leads to a new preview, DoChange turns the curves into
 * tables for the layer functions, and the histogram of the result's source goes back to the
 * editor. The second works on a copy, which EditContour hands back after OK.
 */
#include "filters/curves.h"

#include "adjust/adjust.h"
#include "filters/adjustment_layers.h"
#include "filters/curve_editor.h"
#include "filters/frame.h"
#include "ui/opening_tip.h"

namespace kvimage
{
namespace
{
// The balloon stands beside the box: over the curve it would take the first click for itself.
void ShowCurveTip(TCurveEditor& editor)
{
    ShowTipOnOpening("CurveSet", editor.PB,
                     "1、点击鼠标可以添加曲线控制点；\r\n2、按下键盘上的Delete键可以删除选中的控制点；\r\n"
                     "3、使用鼠标拖动控制点可以调整曲线。",
                     QPoint(255, 192));
}

// Curves for all channels together, or one each for red, green and blue; the channel shown decides which
// apply.
class TForm80 : public TFilterDialog
{
public:
    explicit TForm80(TPreviewSession& layer)
        : TFilterDialog(layer, "TForm80", "曲线", {.Preview = pvLive, .PreviewAtStart = layer.IsAdjustment()})
    {
        // An adjustment layer brings its stored curves and channel and its own limit of points.
        // The picture below is kept for the histogram.
        if (layer.IsAdjustment()) {
            const TCurvesSet stored = CurvesSetOf(layer.Layer());
            editor = new TCurveEditor(this, stored.Curves, stored.Channel, TCurvesSet::MostPoints);
            below = layer.PictureBelow();
        } else {
            editor = new TCurveEditor(this);
        }
        // Connected after the editor is built, so the change it reports from its own constructor
        // starts no preview.
        editor->OnChanged = [this] { Changed(); };
        Body->addWidget(editor);
        ScopeLabel->setText("应用范围:");
        Rb2->setText("当前图层中选中的区域");
        Ok->setObjectName("BitBtn2");
        Cancel->setObjectName("BitBtn3");
        ShowCurveTip(*editor);
    }

private:
    bool DoChange(bool selected) override
    {
        const auto& [all, red, green, blue] = editor->Curves();
        // Channel 0 applies the common curve alone. Any other channel applies the red, green and
        // blue curves together, whichever of them is shown, and leaves the common one out.
        if (editor->Channel() == 0)
            return (selected ? LayerCurveLightWithSelRgn : LayerCurveLight)(layer.img, layer.index,
                                                                            layer.tmpbmp, all.Table());
        return (selected ? LayerCurveRGBWithSelrgn : LayerCurveRGB)(layer.img, layer.index, layer.tmpbmp,
                                                                    red.Table(), green.Table(), blue.Table());
    }
    void Store(TqzLayer& settings) override { SetCurvesSet(settings, {editor->Channel(), editor->Curves()}); }
    void Previewed() override
    {
        TZFTRcd zft;
        // Counted for the channel shown, so the bars behind the curve change with the channel
        // list.
        GetBmpSelrgnZft(layer.img, layer.IsAdjustment() ? below : layer.Layer().Data, editor->Channel(), zft);
        editor->SetHistogram(zft);
    }

    TCurveEditor* editor;
    TBitmap below;
};

// The same controls for one curve that belongs to no picture.
class TContourDialog : public TDialog
{
public:
    // Only the first curve is given. The editor starts at channel 0 and the list is hidden, so
    // that is the one edited and read back.
    TContourDialog(QWidget* parent, const TToneCurve& curve)
        : TDialog(parent, "曲线"), editor(new TCurveEditor(this, {curve}))
    {
        setObjectName("TForm80");
        editor->HideChannels();
        Body->addWidget(editor);
        Ok->setObjectName("BitBtn2");
        Cancel->setObjectName("BitBtn3");
        editor->PB->setFocus();
        ShowCurveTip(*editor);
    }

    TCurveEditor* const editor;
};

// Adjust > Curves
void N368Click(TForm1& main)
{
    RunFilter<TForm80>(main, {.Step = "曲线", .TextLayer = TextLayerToAdjust});
}

const TCommands commands{{"N368Click", N368Click}};
}

bool ResetCurveLayer(TForm2& document)
{
    return RunAdjustment<TForm80>(document);
}

bool EditContour(QWidget* parent, TToneCurve& curve)
{
    TContourDialog dialog(parent, curve);
    // Any other way out of the dialog leaves the caller's curve as it was.
    if (ShowDialog(dialog) != QDialog::Accepted)
        return false;
    curve = dialog.editor->Curves()[0];
    return true;
}
}
