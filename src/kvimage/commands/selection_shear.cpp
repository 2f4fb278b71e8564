// Select > Shear selection

#include "commands/selection_commands.h"
#include "docwindow/document_window.h"
#include "filters/skew_rows.h"
#include "shell/main_window.h"
#include "ui/dialog.h"

namespace kvimage
{
namespace
{
// The parallelogram dialog for the selection, whose outline shows the preview.
class TSelectionSkew : public TDialog
{
public:
    explicit TSelectionSkew(TForm2& document)
        : TDialog(&document.Main, "变形为平行四边形"), document(document)
    {
        setObjectName("TForm75");
        Buttons->insertWidget(0, Ck3);
        connect(Ck3, &QCheckBox::toggled, this, [this](bool on) { Show(on); });
        // The preview is redone on every change of a slider, except that a large selection waits
        // while the slider is held down. The size is that of the bounding box: 400 x 300 gives
        // exactly 120,000 and still follows the drag.
        for (TSliderRow* row : {skew.Tb1, skew.Tb2})
            connect(row, &TSliderRow::Changed, this, [this, row] {
                const bool large = qint64(original.nRgn.Width()) * original.nRgn.Height() > 120'000;
                if (Ck3->isChecked() && !(large && row->Track->isSliderDown()))
                    Show(true);
            });
    }

    void Run()
    {
        const bool accepted = ShowDialog(*this) == Accepted;
        // Puts the unskewed selection back first, so that the change below starts from it and not
        // from the preview.
        Show(false);
        if (accepted)
            ChangeSelection(document.Main, "变换选区", [this](TqzImageVcl&) { return DoChange(); },
                            {.Status = "正在处理图像..."});
    }

private:
    bool DoChange()
    {
        TqzImageVcl& img = *document.qzImg;
        img.SelRgn.nType = skMask;
        // Skews the saved region, not the current one, so repeated previews do not add up.
        return img.SelRgnToPingXingSiBianXingEx(original.nRgn, 0, skew.Tb1->Value(), skew.Tb2->Value());
    }
    void Show(bool skewed)
    {
        Attempt([&] {
            // DoChange sets the type before it can fail, hence the whole selection is restored
            // then.
            if (!skewed || !DoChange())
                document.qzImg->SelRgn = original;
            document.SelectionChanged();
            return true;
        });
    }

    TForm2& document;
    // Must stay declared before `skew`, whose initialiser reads it.
    const TSelRgn original = document.qzImg->SelRgn;
    const TSkewRows skew{*new TRows(this, Body), original.nRgn};
    QCheckBox* const Ck3 = Check(this, "Ck3", "预览", true);
};

void ShearSelection(TForm1& main)
{
    if (TForm2* const document = SelectedDocument(main))
        TSelectionSkew(*document).Run();
}

const TCommands commands{{"N375Click", ShearSelection}};
}
}
