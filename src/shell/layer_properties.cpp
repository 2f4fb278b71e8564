/*
 * Lets the user rename the current layer and turn a text layer into a raster one. The menu finds
 * I4Click by name; it fills TForm14 from the layer, and only an accepted dialog writes name and
 * kind back, updates the layers palette and marks the document as changed.
 */
#include "docwindow/document_window.h"
#include "shell/commands.h"
#include "shell/layers_palette.h"
#include "shell/main_window.h"
#include "ui/dialog.h"

namespace kvimage
{
// Name of a layer; a text layer may become pixels for good.
class TForm14 : public TDialog
{
public:
    TForm14(QWidget* parent, const TqzLayer& layer) : TDialog(parent, "图层属性")
    {
        setObjectName("TForm14");
        auto* row = new QHBoxLayout;
        Edit1 = Edit(this, "Edit1", layer.nName);
        Edit1->setMaxLength(16);
        Edit1->selectAll();
        row->addWidget(new QLabel("图层名称:", this));
        row->addWidget(Edit1);
        Body->addLayout(row);
        RB1 = Radio(this, "RB1", "文字图层(矢量图层)", layer.nType == lkText);
        RB2 = Radio(this, "RB2", "光栅图层", layer.nType == lkRaster);
        // Both choices are off for other kinds of layer, and a raster layer cannot become text
        // again.
        RB1->setEnabled(layer.nType == lkText);
        RB2->setEnabled(layer.nType == lkText || layer.nType == lkRaster);
        Body->addWidget(RB1);
        Body->addWidget(RB2);
    }

    QLineEdit* Edit1;
    QRadioButton *RB1, *RB2;
};

// Layer > Layer properties
static void I4Click(TForm1& main)
{
    TForm2* const document = main.ActiveDocument();
    if (!document)
        return;
    TqzLayer& layer = document->qzImg->Layers[document->qzImg->CurrID];
    TForm14 dialog(&main, layer);
    if (ShowDialog(dialog) != QDialog::Accepted)
        return;
    layer.nName = dialog.Edit1->text();
    // Other kinds keep their type, as neither button starts checked for them.
    if (dialog.RB2->isChecked())
        layer.nType = lkRaster;
    main.LayersPalette().Rename(document->qzImg->CurrID, layer.nName);
    document->docchanged = true;
}

static const TCommands commands{{"I4Click", I4Click}};
}
