/*
 * Resizes the current layer and, if wanted, the layers linked to it or selected with it. N83Click
 * shows the dialog, collects the layers, leaves out adjustments and records one history step.
 * ResizeLayerGroup then takes the size, method and anchor from the dialog. It derives two scale
 * factors from the current layer and applies them to the group as a whole, so that the layers keep
 * their arrangement. The anchor is a row in the dialog's list and an index into Anchors at once,
 * so the two must keep the same order.
 */
#include "commands/size_dialog.h"
#include "docwindow/document_window.h"
#include "docwindow/transform.h"
#include "layerstyle/layer_style.h"
#include "model/selection.h"
#include "model/size.h"
#include "platform/numbers.h"
#include "shell/commands.h"
#include "shell/main_window.h"

namespace kvimage
{
namespace
{
// What stays in place, in the order of the list: 0 the left or top edge, 1 the middle, 2 the other edge.
constexpr TPoint Anchors[] = {{0, 0}, {0, 1}, {0, 2}, {1, 2}, {2, 2}, {2, 1}, {2, 0}, {1, 0}, {1, 1}};
// One past the table, here 9, which is the last row of ComboBox1. It has no entry in Anchors and
// must be tested for before the table is read.
constexpr int KeepPlaces = std::size(Anchors);

TSize SizeOf(const TqzImageVcl& img, int index)
{
    const TRect frame = LayerFrame(img, index);
    return {frame.Width(), frame.Height()};
}

// The size of the current layer, and which layers follow it.
class TForm5 : public TSizeDialog
{
public:
    // At least 1 is passed on as the resolution, so that a picture with a resolution of 0 does not
    // hand a 0 to the base dialog.
    TForm5(QWidget* parent, const TqzImageVcl& img)
        : TSizeDialog(parent, "TForm5", "图层大小", SizeOf(img, img.CurrID), std::max(1, img.PicDPI))
    {
        auto* const rows = new TRows(this, Body);
        AddSizeRows(*rows);
        // The bottom layer has none before it. The index is then held at 0, and the button offers
        // the layer's own size.
        rows->Add({}, {},
                  {SizeButton("SpeedButton1", "与前一图层尺寸相同", SizeOf(img, std::max(0, img.CurrID - 1))),
                   SizeButton("SpeedButton2", "与画布尺寸相同", {img.PicWidth, img.PicHeight})});
        rows->Add("Label3", "缩放方法:", {Cb3});
        rows->Add("Label15", "对齐:", {ComboBox1});
        rows->Add({CheckBox1, CheckBox2});
        connect(Ck2, &QCheckBox::toggled, this, [this] { FollowRatio(0); });
    }

    QComboBox* const Cb3 = ZoomMethodList(this, "Windows 提供的平滑缩放函数");
    // The first nine rows follow Anchors: row 2, the lower left corner, is {0, 2}, the left edge
    // and the bottom edge.
    QComboBox* const ComboBox1 =
        List(this, "ComboBox1",
             {"左上角", "左边", "左下角", "底边", "右下角", "右边", "右上角", "顶边", "正中心", "位置不变"},
             KeepPlaces);
    QCheckBox* const CheckBox1 = Check(this, "CheckBox1", "同时缩放链接图层", true);
    QCheckBox* const CheckBox2 = Check(this, "CheckBox2", "同时缩放所有选中的图层", true);

private:
    QPushButton* SizeButton(const QString& name, const QString& caption, TSize size)
    {
        QPushButton* const button = Button(this, name, caption);
        connect(button, &QPushButton::clicked, this, [=, this] {
            // The ratio is switched off first, so that width and height can be set independently.
            // The unit is set before the number, which is in pixels.
            Ck2->setChecked(false);
            for (const int side : {0, 1}) {
                sides[side].Unit->setCurrentIndex(Pixels);
                Write(sides[side].Edit, QString::number(side == 0 ? size.width : size.height));
            }
        });
        return button;
    }
};

// The current layer takes the size. The others are scaled alike, and the group keeps its arrangement.
bool ResizeLayerGroup(TqzImageVcl& img, const std::vector<int>& layers, TSize size, int method, int anchor)
{
    TRect box;
    for (const int i : layers)
        box = United(box, LayerFrame(img, i));
    // Taken before the loop, which resizes the current layer along with the others.
    const TSize old = SizeOf(img, img.CurrID);
    const TPoint corner{box.left, box.top};
    // The corner is given as both origin and target, so scaling alone leaves the upper left corner
    // of the group in place. The anchor is added afterwards.
    const TScaling scaling{corner, corner, double(size.width) / old.width, double(size.height) / old.height};
    const TSize scaled = scaling.Size({box.Width(), box.Height()});
    for (const int i : layers) {
        TPoint place{img.Layers[i].lx, img.Layers[i].ly};
        if (anchor != KeepPlaces) {
            place = scaling.Place(place);
            // Shifts by none, half or all of the change in size. If a group 300 wide shrinks to
            // 150, the middle anchor adds 75 and the right one 150. The product is formed in 64
            // bits so that it cannot overflow.
            place.x += int(int64_t(box.Width() - scaled.width) * Anchors[anchor].x / 2);
            place.y += int(int64_t(box.Height() - scaled.height) * Anchors[anchor].y / 2);
        }
        // The current layer gets exactly the size that was typed, free of rounding by the factors.
        // The others are scaled from their own sizes.
        if (!ReSetLayerSize(img, i, place, i == img.CurrID ? size : scaling.Size(SizeOf(img, i)), method))
            return false;
        RefLayerStyle(img, i);
    }
    return true;
}

// Layer > Layer size
void N83Click(TForm1& main)
{
    TForm2* const document = CommandDocument(main);
    if (!document || !CanSetLayerEff(main, document->qzImg->CurrID))
        return;
    TqzImageVcl& img = *document->qzImg;
    TForm5 dialog(&main, img);
    if (ShowDialog(dialog) != QDialog::Accepted)
        return;
    std::vector<int> layers =
        LayersWithCurrent(*document, dialog.CheckBox1->isChecked(), dialog.CheckBox2->isChecked());
    // Adjustments are removed before the count, so a layer whose only companions are adjustments
    // is treated as being alone.
    std::erase_if(layers, [&](int i) { return img.Layers[i].IsAdjustment(); });
    const bool alone = layers.size() == 1;
    RunCommand(main,
               {.Changes = chStack,
                .Failure = "缩放图层失败！",
                .Status = alone ? "正在缩放当前图层..." : "就在缩放图层..."},
               [&](TForm2&) {
                   // A single layer gets a step of its own kind, and several share one step, so
                   // one undo covers the group. Both are recorded before any layer is resized.
                   if (alone)
                       document->AddLayerChangeHistory("改变图层大小", img.CurrID,
                                                       lpColors | lpAlpha | lpMask);
                   else
                       document->AddLayerGroupDataChangeHistory("缩放图层", layers);
                   return ResizeLayerGroup(img, layers, dialog.Size, dialog.Cb3->currentIndex(),
                                           dialog.ComboBox1->currentIndex());
               });
}

const TCommands commands{{"N83Click", N83Click}};
}
}
