// Selects the pixels of the current layer that are near a colour.

#include "adjust/adjust.h"
#include "docwindow/document_window.h"
#include "filters/picker.h"
#include "model/selection.h"
#include "platform/settings.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "ui/color_dialog.h"
#include "ui/color_swatch.h"
#include "ui/dialog.h"
#include "ui/picture_view.h"
#include "ui/rows.h"

#include <QButtonGroup>
#include <QGroupBox>

namespace kvimage
{
namespace
{
// Finds pixels near a colour or hue in the current layer and makes them the selection, alone or
// combined with the old one. The dialog writes each preview straight into the picture's selection,
// always starting from the copy of the old selection it took when it was built. FindColor keeps a
// second copy, puts it back when the dialog closes, and after OK runs the same DoChange again
// inside a command. Undo therefore records the old selection, not a preview.
constexpr const char* ToleranceSettings[] = {"FindColorRedRC", "FindColorGreenRC", "FindColorBlueRC"};

// A colour, its tolerances or its range of hues, and how the result joins the old selection. The marching
// ants preview every change.
class TForm21 : public TDialog
{
public:
    // The members are initialised in the order of their declaration, so `img` has to stay above
    // `oldselection` and `oldselbmp`, which read it. Both copies must be taken before the first
    // preview overwrites the selection.
    TForm21(TForm2& document, bool byhue)
        : TDialog(&document.Main, byhue ? "根据色相查找颜色" : "根据三原色查找颜色"), document(document),
          img(*document.qzImg), byhue(byhue), oldselection(img.SelRgn), oldselbmp(OldMask(img))
    {
        setObjectName("TForm21");
        PBColor1 = Named(new TPBColor(this, document.Main.ToolOptions().ForeColor), "PBColor1");
        PBColor1->setFixedSize(68, 24);
        PBColor1->setCursor(Qt::PointingHandCursor);
        QPushButton* const BitBtn3 = Button(this, "BitBtn3", "拾取颜色(&P)...");
        (new TRows(this, Body))->Add("Label1", "要查找的颜色:", {PBColor1, BitBtn3});
        // These three create the controls that the connections and the loop over the number fields
        // below rely on, so they must run first.
        AddTolerances();
        AddHues();
        AddModes();

        connect(PBColor1, &TPBColor::Clicked, this, [this] {
            if (TColor color = PBColor1->SelColor(); ChooseColor(this, color))
                Search(color);
        });
        connect(BitBtn3, &QPushButton::clicked, this, [this] {
            // If no colour is picked, neither the colour nor the selection changes.
            if (const auto color = PickColor(this, img.CurrentLayer().Data, PBColor1->SelColor()))
                Search(*color);
        });
        connect(Ck1, &QCheckBox::toggled, this, &TForm21::Preview);
        // This signal comes from user clicks and not from setting a button in code.
        connect(modes, &QButtonGroup::idClicked, this, &TForm21::Preview);
        // The loop also reaches the fields of the hidden group, so DoChange and SaveSettings find
        // a value for each field they use.
        for (TSpinEdit* spin : findChildren<TSpinEdit*>()) {
            values[spin] = spin->Value();
            connect(spin, &TSpinEdit::Changed, this, [this, spin] {
                // The new number is stored and the old one compared with it, so a search runs only
                // on a real change. Clearing a field that held 10 and typing 12 searches for 1 and
                // then 12, but not for the empty field.
                if (!spin->Empty() && std::exchange(values[spin], spin->Value()) != spin->Value())
                    Preview();
            });
        }
        (byhue ? SpinEdit4 : tolerances[0])->setFocus(Qt::TabFocusReason);
    }

    // Replaces the selection.
    bool DoChange()
    {
        const TColor color = PBColor1->SelColor();
        // The fields run from 0 to 255, so the narrowing loses nothing.
        const auto tolerance = [this](int channel) { return uint8_t(values[tolerances[channel]]); };
        const uint8_t red = tolerance(0), green = tolerance(1), blue = tolerance(2);
        // There are three ways to search: by hue; by RGB with the degree of selection depending on
        // the difference; or by RGB with everything within the tolerances fully selected.
        const bool found = byhue
                               ? FindColorUseHSL(img, img.CurrID, color, values[SpinEdit4], values[SpinEdit5])
                           : Ck1->isChecked() ? img.FindLayerColorEx(img.CurrID, color, red, green, blue)
                                              : FindLayerColor(img, img.CurrID, color, red, green, blue);
        // The outline is traced again only if clear pixels were removed, because the mask has then
        // changed since the search.
        const bool traced = found && (!DropClear() || img.RefRgnPts());
        if (!traced || modes->checkedId() == smNew)
            return traced;
        // The order must follow the mode ids from smAdd on, which are also the order of the radio
        // buttons. The third button, "减选区", has index 1 and so calls DelBitmapToSel.
        constexpr std::array Combine{&TqzImageVcl::AddBitmapToSel, &TqzImageVcl::DelBitmapToSel,
                                     &TqzImageVcl::OverLopToSel, &TqzImageVcl::DelOldBitmapToSel};
        // A search may end with nothing selected, and combining must still work then: adding
        // nothing has to leave the old selection.
        img.SelRgn.nSeled = true;
        // The old mask was cut to the layer's frame, so adding and subtracting must bring back
        // what lay beside it. The other two modes keep only found pixels, and none are found
        // outside the layer. The outline comes last, when the mask is final.
        const bool keeps = modes->checkedId() == smAdd || modes->checkedId() == smSubtract;
        return (img.*Combine[modes->checkedId() - smAdd])(oldselbmp) &&
               (!keeps || KeepBeside(img, oldselection)) && img.RefRgnPts();
    }

    void Preview()
    {
        const TBusyCursor busy;
        // The result is not used: the view is refreshed even if the search fails.
        DoChange();
        document.View().Refresh();
    }

    void SaveSettings()
    {
        // Hue settings are not stored, so that dialog starts from 30 and 30 each time.
        SetSetting("Application", "FindColorUseYC", Ck1->isChecked());
        for (int channel = 0; channel < 3; ++channel)
            SetSetting("Application", ToleranceSettings[channel], values[tolerances[channel]]);
    }

private:
    // The old selection in the frame of the layer, as a search gives its result. Empty without a selection.
    static TBitmap OldMask(const TqzImageVcl& img)
    {
        const TRect frame = LayerFrame(img, img.CurrID);
        if (!img.SelRgn.nSeled)
            return {};
        // A mask that already has the layer's frame is taken as it is; any other is redrawn into
        // that frame. Either way it lines up with the search result, as combining requires.
        return MaskFrame(img.SelRgn) == frame ? img.SelRgn.nRgn : MaskIn(SelectionOn(img, img.CurrID), frame);
    }

    // Takes clear pixels out of what was found: nobody sees the colour under them. True when there were some.
    bool DropClear()
    {
        // The alpha is read at the same coordinates as the found mask, so the two must be equal in
        // size. Only an alpha of exactly 0 clears a pixel; with an alpha of 1 it stays selected.
        const TBitmap& alpha = img.CurrentLayer().mark8;
        TBitmap& found = img.SelRgn.nRgn;
        bool dropped = false;
        for (int y = 0; y < found.Height() && img.SelRgn.nSeled; ++y)
            for (int x = 0; x < found.Width(); ++x)
                if (alpha.Row(y)[x] == 0 && std::exchange(found.Row(y)[x], 0) != 0)
                    dropped = true;
        return dropped;
    }

    void AddTolerances()
    {
        Ck1 = Check(this, "Ck1", "根据与指定颜色的差异决定选中度",
                    Setting("Application", "FindColorUseYC", 0) == 1);
        auto* const GroupBox1 = Named(new QGroupBox(this), "GroupBox1");
        auto* const row = new QHBoxLayout(GroupBox1);
        for (int channel = 0; const char* caption : {"红色容差:", "绿色容差:", "蓝色容差:"}) {
            tolerances[channel] = Spin(GroupBox1, "SpinEdit" + QString::number(channel + 1), 0, 255,
                                       Setting("Application", ToleranceSettings[channel], 10));
            row->addWidget(Text(GroupBox1, "Label" + QString::number(channel + 3), caption));
            row->addWidget(tolerances[channel++], 1);
        }
        // Called once by hand below, since the toggled signal doesn't report the state the box
        // starts with.
        const auto title = [GroupBox1](bool graded) {
            GroupBox1->setTitle(graded ? "三原色容差（指定范围内的颜色将根据色差决定选中度）"
                                       : "三原色容差（指定范围内的颜色将被100%选中）");
        };
        title(Ck1->isChecked());
        connect(Ck1, &QCheckBox::toggled, this, title);
        for (QWidget* part : std::initializer_list<QWidget*>{Ck1, GroupBox1}) {
            Body->addWidget(part);
            // In the hue dialog these controls exist but stay hidden, because SaveSettings still
            // reads them.
            part->setHidden(byhue);
        }
    }

    void AddHues()
    {
        auto* const GroupBox2 = Named(new QGroupBox("设置颜色范围和过渡范围", this), "GroupBox2");
        SpinEdit4 = Spin(GroupBox2, "SpinEdit4", 0, 360, 30);
        SpinEdit5 = Spin(GroupBox2, "SpinEdit5", 0, 0, 30);
        (new TRows(GroupBox2))
            ->Add("Label7", "范围:",
                  {SpinEdit4, Text(GroupBox2, "Label9", "°"), Text(GroupBox2, "Label2", "过渡:"), SpinEdit5,
                   Text(GroupBox2, "Label10", "°")});
        Body->addWidget(GroupBox2);
        GroupBox2->setVisible(byhue);
    }

    void AddModes()
    {
        auto* const row = new QHBoxLayout;
        for (int mode = smNew;
             const char* caption : {"新建选区", "添加选区", "减选区", "保留重叠", "减去旧选区"}) {
            QRadioButton* const button =
                Radio(this, "Rb" + QString::number(mode + 1), caption, mode == smNew);
            // Without an old selection there is nothing to combine with, so only the first mode
            // can be chosen.
            button->setEnabled(mode == smNew || img.SelRgn.nSeled);
            modes->addButton(button, mode++);
            row->addWidget(button);
        }
        Body->addLayout(row);
    }

    void Search(TColor color)
    {
        PBColor1->SetSelColor(color);
        Preview();
    }

    TForm2& document;
    TqzImageVcl& img;
    const bool byhue;
    const TSelRgn oldselection;
    const TBitmap oldselbmp; // its mask in the frame of the layer
    TPBColor* PBColor1;
    QCheckBox* Ck1;
    TSpinEdit *tolerances[3], *SpinEdit4, *SpinEdit5;
    QHash<TSpinEdit*, int> values; // an empty field keeps its last one
    QButtonGroup* const modes = new QButtonGroup(this);
};

// Select > Find colour by RGB, Find colour by hue
void FindColor(TForm1& main, bool byhue)
{
    TForm2* const document = CommandDocument(main);
    if (!document || !CanSetLayerEff(main, document->qzImg->CurrID))
        return;
    TSelRgn& sel = document->qzImg->SelRgn;
    // `sel` refers to the live selection, which the previews overwrite, so `old` has to be a real
    // copy made before the dialog exists.
    TSelRgn old = sel;
    TForm21 dialog(*document, byhue);
    // Shows the result for the starting colour before the user changes anything.
    dialog.Preview();
    const bool accepted = ShowDialog(dialog) == QDialog::Accepted;
    // The settings are stored after Cancel too.
    dialog.SaveSettings();
    // Must come before the command, or the undo step would hold the last preview.
    sel = std::move(old);
    const bool done = accepted && RunCommand(main, {.Changes = chSelection}, [&](TForm2&) {
                          if (sel.nSeled)
                              document->AddSelRgnChangeHistory("查找颜色");
                          return dialog.DoChange();
                      });
    // After Cancel the view may still show the preview's outline, so it is told that the selection
    // changed. A search that succeeds but selects nothing gets a message instead.
    if (!done)
        document->SelectionChanged();
    else if (!sel.nSeled)
        ShowMessage(&main, "没有选中任何像素。");
}

const TCommands commands{{"F2Click", [](TForm1& main) { FindColor(main, false); }},
                         {"H2Click", [](TForm1& main) { FindColor(main, true); }}};
}
}
