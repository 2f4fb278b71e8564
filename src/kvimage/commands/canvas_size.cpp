/*
 * Resizes the canvas of the current document, after a dialog that asks for the new size and for
 * the place of the old picture in it. The accepted values go into one command with two independent
 * halves: ResizeCanvas changes the canvas and moves the layers and masks, then SetLayerCanvas can
 * bring layer 0 to the same size. Layer 0 gets its shift from one half or the other, not both,
 * which is what the `first` argument arranges.
 */
#include "commands/size_dialog.h"
#include "docwindow/document_window.h"
#include "layerstyle/layer_style.h"
#include "model/size.h"
#include "shell/commands.h"
#include "shell/main_window.h"

#include <QButtonGroup>
#include <QGroupBox>

namespace kvimage
{
namespace
{
// The size of the canvas, and where the picture lies in it.
class TForm15 : public TSizeDialog
{
public:
    TForm15(QWidget* parent, const TqzImageVcl& img)
        : TSizeDialog(parent, "TForm15", "画布大小", {img.PicWidth, img.PicHeight}, std::max(1, img.PicDPI))
    {
        auto* const rows = new TRows(this, Body);
        AddSizeRows(*rows);
        rows->Add({Ck1});
        rows->Add({Ck3});
        auto* const box = new QGroupBox("图像定位", this);
        auto* const grid = new QGridLayout(box);
        Body->addWidget(box);
        // The number is the anchor code handed to AnchorShift and SetLayerCanvas: 0 is the centre,
        // and 1 to 8 run clockwise from the top left corner. The list itself follows the grid row
        // by row, so entry 3, with code 8, lands in row 1, column 0.
        constexpr std::pair<int, const char*> anchors[] = {
            {1, "画布左上角"}, {2, "画布顶部"},   {3, "画布右上角"}, {8, "画布左边"},  {0, "画布中央"},
            {4, "画布右边"},   {7, "画布左下角"}, {6, "画布底部"},   {5, "画布右下角"}};
        for (int i = 0; i < 9; ++i) {
            QRadioButton* const button =
                Radio(box, QString("RadioButton%1").arg(i + 1), anchors[i].second, i == 0);
            AlV.addButton(button, anchors[i].first);
            grid->addWidget(button, i / 3, i % 3);
        }
    }

    QCheckBox* const Ck1 = Check(this, "Ck1", "同时调整背景图层画布大小");
    QCheckBox* const Ck3 = Check(this, "Ck3", "让背景图层扩展出的部分透明", true);
    QButtonGroup AlV;
};

// Layers from `first` on move with the anchor, and so do the masks of all adjustment layers.
bool ResizeCanvas(TqzImageVcl& img, TSize size, int anchor, int first)
{
    // Worked out before SetCanvas, because the differences are taken against the old PicWidth and
    // PicHeight.
    const TPoint shift = *AnchorShift(anchor, size.width - img.PicWidth, size.height - img.PicHeight);
    if (!SetCanvas(img, size.width, size.height))
        return false;
    for (int i = 0; i < img.LayerCount; ++i) {
        TqzLayer& layer = img.Layers[i];
        // The rectangle is the new canvas seen from the old mask. With a shift of 20, 10 it starts
        // at -20, -10, so the old corner pixel ends up at 20, 10 and the uncovered border is
        // filled with white.
        if (layer.IsAdjustment() && layer.UseMark)
            layer.Mark =
                PartOf(layer.Mark, TRect{0, 0, size.width, size.height}.Moved(-shift.x, -shift.y), clWhite);
        if (!layer.IsAdjustment() && i >= first) {
            layer.lx += shift.x;
            layer.ly += shift.y;
        }
    }
    return true;
}

// Image > Canvas size
void C4Click(TForm1& main)
{
    TForm2* const document = CommandDocument(main);
    if (!document)
        return;
    TqzImageVcl& img = *document->qzImg;
    TForm15 dialog(&main, img);
    if (ShowDialog(dialog) != QDialog::Accepted)
        return;
    RunCommand(main, {.Changes = chCanvas, .Failure = "缩放图像失败！"}, [&](TForm2&) {
        const TSize size = dialog.Size;
        const int anchor = dialog.AlV.checkedId();
        // A text has no clear border that could grow: it moves like the layers above it.
        const bool background =
            dialog.Ck1->isChecked() && !(dialog.Ck3->isChecked() && img.Layers[0].nType == lkText);
        // An unchanged size skips the canvas step and its history, yet layer 0 can still be
        // brought to the canvas size below.
        if (size != TSize{img.PicWidth, img.PicHeight}) {
            document->AddCanvasChangeHistory("改变画布大小");
            if (!ResizeCanvas(img, size, anchor, background ? 1 : 0))
                return false;
        }
        if (background) {
            document->AddLayerChangeHistory("改变图层大小", 0, lpColors | lpAlpha | lpMask);
            if (!img.SetLayerCanvas(0, size.width, size.height, anchor, dialog.Ck3->isChecked()))
                return false;
            RefLayerStyle(img, 0);
        }
        return true;
    });
}

const TCommands commands{{"C4Click", C4Click}};
}
}
