// The dialog "新建图层" and its command.

#include "commands/layer_commands.h"
#include "docwindow/document_window.h"
#include "model/places.h"
#include "model/selection.h"
#include "shell/blend_modes.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "ui/color_box.h"
#include "ui/dialog.h"

#include <QFormLayout>

namespace kvimage
{
// Asks for a new layer's properties and inserts that layer into the picture. The dialog fills its
// fields from the current layer, the selection and the background colour, and its buttons copy
// ready rectangles into the size and place fields. After OK, N42Click passes AddTo to AddLayer, so
// the picture isn't changed while the dialog is open. AddTo inserts a bitmap first and then sets
// name, blending and place on the current layer, which relies on the insertion making the new
// layer current.
constexpr int MaxSide = 99999;

// Name, background, size and place of a new layer.
class TForm6 : public TDialog
{
public:
    TForm6(QWidget* parent, TqzImageVcl& img, TColor ground) : TDialog(parent, "新建图层")
    {
        setObjectName("TForm6");
        Edit1 = Edit(this, "Edit1", img.GetNextLayerName());
        Rb1 = Radio(this, "Rb1", "透明", true);
        Rb2 = Radio(this, "Rb2", "指定背景色:");
        Cor1 = Named(new TColorBox(this, true), "Cor1");
        Cor1->SetSelected(ground);
        // Offers just the first six modes. AddTo stores the chosen index as the mode, so the order
        // of the names must match the values of `AC`.
        CB1 = List(this, "CB1", BlendModeNames().first(6));
        SpinEdit1 = Spin(this, "SpinEdit1", 0, 100, 100);

        const TRect canvas = CanvasFrame(img), former = LayerFrame(img, img.CurrID);
        // The box is measured within the selection's own mask, so it is moved by the mask's
        // offset: a box starting at 5 in a mask at 40 has its left edge at 45.
        const TRect selected = SelectedBox(img.SelRgn.nRgn).Moved(img.SelRgn.Lx, img.SelRgn.Ly);
        SpinEdit2 = Spin(this, "SpinEdit2", 1, MaxSide, former.Width());
        SpinEdit3 = Spin(this, "SpinEdit3", 1, MaxSide, former.Height());
        // The bounds 0 and 0 can't be a real range, because a layer's place, which is the start
        // value, may be something else.
        SpinEdit4 = Spin(this, "SpinEdit4", 0, 0, former.left);
        SpinEdit5 = Spin(this, "SpinEdit5", 0, 0, former.top);
        auto* const likelayer = Button(this, "Button1", "尺寸与前一图层相同");
        auto* const likecanvas = Button(this, "Button2", "与画布尺寸相同");
        auto* const atlayer = Button(this, "Button3", "与前一图层相同");
        auto* const likeselection = Button(this, "Button4", "位置与大小与选区相同");
        // An empty box would ask for a width and height of 0, below the fields' minimum of 1.
        likeselection->setEnabled(img.SelRgn.nSeled && !selected.Empty());
        // Choosing a colour also switches away from the transparent background; otherwise AddTo
        // would ignore the colour.
        connect(Cor1, &TColorBox::Chosen, this, [this] { Rb2->setChecked(true); });
        // This button changes the size alone and the next one the place alone; the two in the loop
        // below change both.
        connect(likelayer, &QPushButton::clicked, this, [this, former] { SetSize(former); });
        connect(atlayer, &QPushButton::clicked, this, [this, former] { SetPlace(former); });
        // The pairs live only as long as the loop, so each handler takes its own copy of the
        // rectangle.
        for (const auto& [button, frame] :
             {std::pair(likecanvas, canvas), std::pair(likeselection, selected)})
            connect(button, &QPushButton::clicked, this, [this, frame = frame] {
                SetSize(frame);
                SetPlace(frame);
            });

        auto* const form = new QFormLayout;
        const auto row = [&](const QString& caption, std::initializer_list<QWidget*> widgets) {
            auto* const line = new QHBoxLayout;
            for (QWidget* widget : widgets)
                line->addWidget(widget);
            line->addStretch();
            form->addRow(caption, line);
        };
        form->addRow("名称:", Edit1);
        row("背景:", {Rb1, Rb2, Cor1});
        row("混合模式:", {CB1, new QLabel("不透明度:"), SpinEdit1, new QLabel("%")});
        row("图层尺寸:",
            {new QLabel("宽度:"), SpinEdit2, new QLabel("高度:"), SpinEdit3, new QLabel("像素")});
        row({}, {likelayer, likecanvas});
        row("图层位置:",
            {new QLabel("左边距:"), SpinEdit4, new QLabel("上边距:"), SpinEdit5, new QLabel("像素")});
        row({}, {atlayer, likeselection});
        Body->addLayout(form);
    }

    bool AddTo(TqzImageVcl& img) const
    {
        const bool clear = Rb1->isChecked();
        // A transparent layer is passed on as 32 bits and left unfilled, a coloured one as 24
        // bits, which leaves no room for alpha.
        TBitmap picture(SpinEdit2->Value(), SpinEdit3->Value(), clear ? 32 : 24);
        if (!clear)
            picture.FillColor(Cor1->Selected());
        // Leaving here on failure matters: the lines below would otherwise rename and move the
        // layer that was current before.
        if (!img.InsertLayer1(img.CurrID, picture))
            return false;
        TqzLayer& layer = img.CurrentLayer();
        layer.nName = Edit1->text();
        layer.AC = uint8_t(CB1->currentIndex());
        // The field holds percent and the layer a fraction, so 75 is stored as 0.75.
        layer.Transparency = SpinEdit1->Value() / 100.0;
        layer.lx = HeldPlace(SpinEdit4->Value());
        layer.ly = HeldPlace(SpinEdit5->Value());
        return true;
    }

private:
    QLineEdit* Edit1;
    QRadioButton *Rb1, *Rb2;
    TColorBox* Cor1;
    QComboBox* CB1;
    TSpinEdit *SpinEdit1, *SpinEdit2, *SpinEdit3, *SpinEdit4, *SpinEdit5;

    void SetSize(const TRect& frame)
    {
        SpinEdit2->SetValue(frame.Width());
        SpinEdit3->SetValue(frame.Height());
    }
    void SetPlace(const TRect& frame)
    {
        SpinEdit4->SetValue(frame.left);
        SpinEdit5->SetValue(frame.top);
    }
};

// Layer > New layer
static void N42Click(TForm1& main)
{
    TForm2* const document = CommandDocument(main);
    if (!document)
        return;
    TForm6 dialog(&main, *document->qzImg, main.ToolOptions().BackColor);
    if (ShowDialog(dialog) == QDialog::Accepted)
        AddLayer(main, [&](TqzImageVcl& img) { return dialog.AddTo(img); });
}

static const TCommands commands{{"N42Click", N42Click}};
}
