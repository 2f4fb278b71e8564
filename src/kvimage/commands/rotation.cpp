// The commands that turn the whole picture or the current layer.

#include "transform/rotation.h"

#include "docwindow/document_window.h"
#include "filters/frame.h"
#include "layerstyle/layer_style.h"
#include "raster/clear_pixels.h"
#include "shell/main_window.h"
#include "text3d/turned_picture.h"
#include "ui/spin_button.h"

namespace kvimage
{
namespace
{
// Turns the whole picture or the current layer, by fixed angles, by a free angle, or in space.
// Angles from the sliders are tenths of a degree, while the fixed commands pass whole degrees; the
// last argument of RevolveImage and RevolveLayer tells the two apart. The picture is turned in one
// step after a plain dialog closes, whereas a free turn of a layer runs in a filter dialog whose
// DoChange does the work. In the fixed turns, the undo step is recorded before the pixels change.
const TRange Angles{.Min = -3600, .Max = 3600, .Decimals = 1}; // tenths of a degree
const QString LayerFailure = "旋转图层失败！", TurningLayer = "正在旋转图层...";
constexpr unsigned WholeLayer = lpColors | lpAlpha | lpMask | lpContent;

TSliderRow* AngleRow(QWidget* dialog, TRows& rows)
{
    TSliderRow* const row = rows.Slider("Label1", "旋转角度:", "TB1", "Edit1", Angles);
    // One step is 10 tenths, so 45.5 degrees goes from 455 to 465. The button is put at row 0,
    // column 3, which fits only if the angle is the first row added to the grid.
    rows.addWidget(
        SpinButton(dialog, "SpinButton1", [row](int way) { row->SetValue(row->Value() + 10 * way); }), 0, 3);
    return row;
}

// ---- The whole picture

void TurnImage(TForm1& main, int angle, bool tenths)
{
    RunCommand(main, {.Changes = chCanvas, .Failure = "旋转图像失败！", .Status = "正在旋转图像..."},
               [&](TForm2& document) {
                   // Recorded ahead of the turn; afterwards there would be no old picture left to
                   // keep.
                   document.AddFileChangeHistory("旋转图像");
                   if (!RevolveImage(*document.qzImg, angle, 0, 0, tenths))
                       return false;
                   // Layer styles are refreshed only once the turn has succeeded, so that they
                   // follow the turned layers.
                   RefAllLayerStyles(*document.qzImg);
                   return true;
               });
}

// Image > Rotate > Whole picture > 180 degrees, 90 degrees either way
template <int Degrees> void TurnImageClick(TForm1& main)
{
    // False means whole degrees. With true, 90 would be read as 9 degrees.
    TurnImage(main, Degrees, false);
}

// One angle for the whole picture, without a preview.
class TImageAngleDialog : public TDialog
{
public:
    explicit TImageAngleDialog(QWidget* parent) : TDialog(parent, "旋转图像") { setObjectName("TForm16"); }
    TSliderRow* const TB1 = AngleRow(this, *new TRows(this, Body));
};

// Image > Rotate > Whole picture > Any angle
void N25Click(TForm1& main)
{
    if (!CommandDocument(main))
        return;
    TImageAngleDialog dialog(&main);
    // Full turns are skipped, so 0, 3600 and -3600 leave no undo step. The remainder of a negative
    // angle keeps its sign, so -450 still counts as a turn.
    if (ShowDialog(dialog) == QDialog::Accepted && dialog.TB1->Value() % 3600 != 0)
        TurnImage(main, dialog.TB1->Value(), true);
}

// ---- The current layer

// An adjustment layer has nothing to turn.
TForm2* TurnableDocument(TForm1& main)
{
    TForm2* const document = CommandDocument(main);
    // Without a document this returns null silently; only an adjustment layer brings up the error
    // message. The test for null must stay first, as the second half uses the pointer.
    if (!document || !document->qzImg->CurrentLayer().IsAdjustment())
        return document;
    ShowError(&main, LayerFailure);
    return nullptr;
}

// Layer > Rotate layer > 180 degrees, 90 degrees either way
template <int Degrees> void TurnLayerClick(TForm1& main)
{
    // The pointer serves just as a yes or no here; the lambda works on the document that
    // RunCommand passes in.
    if (TurnableDocument(main))
        RunCommand(main, {.Failure = LayerFailure, .Status = TurningLayer}, [](TForm2& document) {
            document.AddLayerChangeHistory("旋转图层", document.qzImg->CurrID, WholeLayer);
            return RevolveLayer(*document.qzImg, document.qzImg->CurrID, Degrees, 0, 0, false);
        });
}

// One angle for the current layer, with a preview.
class TForm16 : public TFilterDialog
{
public:
    explicit TForm16(TPreviewSession& layer)
        : TFilterDialog(layer, "TForm16", "旋转图层", {.Scope = scLayer, .DeferAbove = Always}),
          TB1(AngleRow(this, *Rows))
    {
    }

private:
    bool DoChange(bool) override
    {
        // The angle is applied to the layer as it stands, so each run must start from the unturned
        // layer: 10 and then 20 degrees in a row would add up to 30. Zero leaves the layer alone
        // and counts as success, while a failure is thrown, not returned.
        if (TB1->Value() != 0 && !RevolveLayer(layer.img, layer.index, TB1->Value(), 0, 0, true))
            throw TCommandFailed{LayerFailure};
        return true;
    }
    TSliderRow* const TB1;
};

// Layer > Rotate layer > Any angle
void N130Click(TForm1& main)
{
    if (TurnableDocument(main))
        RunFilter<TForm16>(
            main, {.Step = "旋转图层", .TextLayer = {}, .Parts = WholeLayer, .Status = TurningLayer});
}

// Three angles that turn the current layer in space.
class TFormRotate3D : public TFilterDialog
{
public:
    explicit TFormRotate3D(TPreviewSession& layer)
        : TFilterDialog(layer, "TFormRotate3D", "3D旋转",
                        {.Preview = pvLive, .Scope = scLayer, .DeferAbove = Always})
    {
        Rows->Add({Text(this, "Label1", "旋转角度:")});
        Tb1 = Rows->Slider("Label2", "X:", "Tb1", "Edit1", Angles);
        Tb2 = Rows->Slider("Label3", "Y:", "Tb2", "Edit2", Angles);
        Tb3 = Rows->Slider("Label4", "Z:", "Tb3", "Edit3", Angles);
    }

private:
    bool DoChange(bool) override
    {
        // Draws any set of colours with the same alpha and the same three angles, so that two
        // sheets drawn in one run line up.
        const auto draw = [this](const TBitmap& colors) {
            return Tkv3DDraw(colors, layer.tmpbmp1, layer.img.Threads())
                .Draw(Tb1->Value(), Tb2->Value(), Tb3->Value());
        };
        // An empty result means that the layer's own colours are drawn directly. Otherwise the
        // filled colours make the sheet, and a second sheet from the untouched colours goes to
        // KeepClear. The sources are the session's bitmaps, not the layer written below, so this
        // code doesn't build one turn upon another.
        const TBitmap filled = Filled(layer.tmpbmp, layer.tmpbmp1, layer.img.Threads());
        TBitmap sheet = draw(filled.Empty() ? layer.tmpbmp : filled);
        if (!filled.Empty())
            KeepClear(sheet, draw(layer.tmpbmp));
        // Throwing here leaves the layer's type and mask as they were.
        if (!layer.img.SetLayerImage(layer.index, sheet))
            throw TCommandFailed{LayerFailure};
        TqzLayer& turned = layer.Layer();
        turned.nType = lkRaster; // a text or shape would be drawn flat again
        // The turned sheet can differ in size from the old picture, so a mask in use is brought to
        // the new width and height.
        if (turned.UseMark)
            turned.Mark.SetSize(turned.Width(), turned.Height());
        return true;
    }
    TSliderRow *Tb1, *Tb2, *Tb3;
};

// Layer > Rotate layer > 3-D rotation
void N3D1Click(TForm1& main)
{
    RunFilter<TFormRotate3D>(
        main, {.Step = "3D旋转图层", .TextLayer = {}, .Parts = WholeLayer, .Status = TurningLayer});
}

const TCommands commands{
    {"N1801Click", TurnImageClick<180>},
    {"N901Click", TurnImageClick<90>},
    {"N902Click", TurnImageClick<-90>},
    {"N25Click", N25Click},
    {"N1802Click", TurnLayerClick<180>},
    {"N903Click", TurnLayerClick<90>},
    {"N904Click", TurnLayerClick<-90>},
    {"N130Click", N130Click},
    {"N3D1Click", N3D1Click},
    {"N128Click", &TForm1::BeforeCommand},
};
}
}
