/*
 * Shows a dialog for the current layer of the active document and writes the accepted name and
 * kind straight into the model. The dialog class only holds the controls; the function that runs
 * it compares them with the layer afterwards, sets the name in the palette row and marks the
 * document changed if something differs.
 */
#include "shell/layer_properties.h"

#include "docwindow/document_window.h"
#include "shell/commands.h"
#include "shell/layers_palette.h"
#include "shell/main_window.h"
#include "ui/dialog.h"

namespace kvimage
{
// Layer properties: the name, and for a text layer the choice to become a raster layer.
class TForm14 : public TDialog
{
public:
    TForm14(QWidget* parent, const TqzLayer& layer, bool raster) : TDialog(parent, "图层属性")
    {
        setObjectName("TForm14");
        auto* row = new QHBoxLayout;
        Edit1 = Edit(this, "Edit1", layer.nName);
        Edit1->setMaxLength(16);
        row->addWidget(new QLabel("图层名称:", this));
        row->addWidget(Edit1);
        Body->addLayout(row);
        RB1 = Radio(this, "RB1", "文字图层(矢量图层)", layer.nType == lkText);
        RB2 = Radio(this, "RB2", "光栅图层", raster);
        RB1->setEnabled(layer.nType == lkText);
        // For a shape without `shapeAsRaster` both buttons are disabled and unchecked, so its kind
        // cannot be edited.
        RB2->setEnabled(layer.nType == lkText || raster);
        Body->addWidget(RB1);
        Body->addWidget(RB2);
    }

    QLineEdit* Edit1;
    QRadioButton *RB1, *RB2;
};

void EditLayerProperties(TForm1& main, bool shapeAsRaster)
{
    TForm2* const document = main.ActiveDocument();
    if (!document)
        return;
    TqzLayer& layer = document->qzImg->CurrentLayer();
    TForm14 dialog(&main, layer,
                   shapeAsRaster ? layer.nType != lkText && !layer.IsAdjustment() : layer.nType == lkRaster);
    const QString shown = dialog.Edit1->text(); // the field cuts a longer name
    if (ShowDialog(dialog) != QDialog::Accepted)
        return;
    // Compared with the text that the field showed, not with the layer's name: a name of 20
    // characters shows as 16, and accepting it unedited must keep all 20.
    const bool renamed = dialog.Edit1->text() != shown;
    const bool rasterized = dialog.RB2->isChecked() && layer.nType == lkText;
    if (renamed)
        layer.nName = dialog.Edit1->text();
    if (rasterized)
        layer.nType = lkRaster;
    main.LayersPalette().Rename(document->qzImg->CurrID, layer.nName);
    document->docchanged |= renamed || rasterized;
}

// Layer > Layer properties
static void I4Click(TForm1& main)
{
    EditLayerProperties(main, false);
}

static const TCommands commands{{"I4Click", I4Click}};
}
