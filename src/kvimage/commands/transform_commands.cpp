// Commands that show handles around the selection or the layers.

#include "commands/transform_commands.h"

#include "commands/selection_commands.h"
#include "docwindow/document_window.h"
#include "model/selection.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "shell/option_bar.h"

#include <QAction>

namespace kvimage
{
TForm106::TForm106(QWidget* parent) : TDialog(parent, "调整选区")
{
    RB1 = Radio(this, "RB1", "按多边形选区调整四个顶点", true);
    Rb2 = Radio(this, "Rb2", "按矩形选区调整");
    Body->addWidget(RB1);
    Body->addWidget(Rb2);
}

// Select > Adjust selection
static void N144Click(TForm1& main)
{
    TForm2* const document = CommandDocument(main);
    if (!document || !document->qzImg->SelRgn.nSeled)
        return;
    TSelRgn& sel = document->qzImg->SelRgn;
    // Only a rectangle leaves a choice; other shapes go straight to their handles. Cancelling
    // leaves the selection untouched.
    if (IsRectangle(sel)) {
        TForm106 dialog(&main);
        if (ShowDialog(dialog) != QDialog::Accepted)
            return;
        // The selection itself is converted before ReSetSelrgn, which works on the shape it finds.
        if (dialog.BySides())
            MakeRoundRect(sel, {});
    }
    document->ReSetSelrgn();
}

// Edit > Transform size: the selected pixels, or without a selection the layers that move together.
static void N273Click(TForm1& main)
{
    TForm2* const document = CommandDocument(main);
    if (!document)
        return;
    main.SetToolCode(tcMove);
    TqzImageVcl& img = *document->qzImg;
    // Without a selection the move tool set above is replaced at once by the transform tool.
    if (!img.SelRgn.nSeled) {
        main.SetToolCode(tcTransform);
        document->ReSetLayerSizeV();
        return;
    }
    // From here the selection counts as a mask, whatever shape it had. It is refreshed for the
    // current layer and announced before the handles are requested.
    img.SelRgn.nType = skMask;
    img.RefselRgn(img.CurrID);
    document->SelectionChanged();
    document->ReSetSelrgn(true);
}

// Select > Convert polygon to curve, and back
static void N373Click(TForm1& main)
{
    const TForm2* const active = main.ActiveDocument();
    // Lets polygons and curves through; the comparison relies on the order of the selection types.
    if (!active || active->qzImg->SelRgn.nType < skPolygon || active->qzImg->SelRgn.nType == skMask)
        return;
    ChangeSelection(main, {}, [&](TqzImageVcl& img) {
        TSelRgn shape = ShapeOn(img, img.CurrID);
        // The nodes stay as they are and only the type flips; MakeSelection then builds the new
        // selection from them.
        shape.nType = shape.nType == skPolygon ? skCurve : skPolygon;
        // Smoothing follows the options of the rounded rectangle tool, whichever tool is active.
        const bool smooth = main.OptionBar().Options(tcRoundRectSelection).SelSmooth;
        Replace(img.SelRgn, MakeSelection(img, img.CurrID, std::move(shape), 0, 0, 0, smooth));
        return true;
    });
}

// Select (on opening): the convert item says what the outline will become.
static void mnuSelClick(TForm1& main)
{
    const TForm2* const document = main.ActiveDocument();
    // Without a selection the item keeps its last text. Any type but a polygon gets the wording
    // for curves.
    if (document && document->qzImg->SelRgn.nSeled)
        main.Item("N373")->setText(document->qzImg->SelRgn.nType == skPolygon
                                       ? "将多边形选区转换为曲线形选区"
                                       : "将曲线形选区转换为多边形选区");
}

static const TCommands commands{{"N144Click", N144Click},
                                {"N273Click", N273Click},
                                {"N373Click", N373Click},
                                {"mnuSelClick", mnuSelClick}};
}
