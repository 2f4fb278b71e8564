// The View menu: zoom, rulers and guides.

#include "commands/guide_dialogs.h"
#include "docwindow/document_window.h"
#include "docwindow/guide_options.h"
#include "platform/texts.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "ui/picture_view.h"

namespace kvimage
{
// View > Zoom > Actual size
static void N351Click(TForm1& main)
{
    if (TForm2* document = main.ActiveDocument())
        document->ZoomTo(100);
}

// View > Zoom > Fit to window
static void N352Click(TForm1& main)
{
    if (TForm2* document = main.ActiveDocument()) {
        const TqzImageVcl& img = *document->qzImg;
        const auto fit = [&](QSizeF client) {
            // The tighter side decides: a picture of 1600 x 800 in an area of 800 x 600 gives 0.5
            // and 0.75, so it is shown at 50 percent and fits both ways.
            document->ZoomTo(100 * std::min(client.width() / img.PicWidth, client.height() / img.PicHeight));
        };
        // This size leaves no room for scroll bars, so the first pass assumes that none are
        // needed.
        fit(document->View().maximumViewportSize() * document->View().Scale());
        fit(document->View().ClientSize()); // again, as scroll bars may have appeared or gone
        const int margin = document->View().Scaled(TPictureView::Margin);
        document->View().ScrollTo(margin, margin);
    }
}

// View > Rulers > Pixels, Centimetres, Percent: the rulers of all documents, hidden while no unit is checked.
static void RulerUnitClick(TForm1& main)
{
    for (TForm2* document : main.Documents())
        document->FormShow();
}

// View > Rulers > Hide rulers
static void N409Click(TForm1& main)
{
    // Runs the item of the checked unit instead of hiding the rulers itself, so the documents are
    // refreshed through RulerUnitClick. With no unit checked nothing happens.
    for (const char* unit : {"N360", "N361", "N362"}) {
        if (main.Item(unit)->isChecked()) {
            main.RunItem(unit);
            return;
        }
    }
}

static void GuidesChanged(TForm2& document)
{
    // Guides and their switches belong to the picture, so a change to them marks the document as
    // changed besides repainting it.
    document.docchanged = true;
    document.View().Update();
}

// View > New guide
static void N411Click(TForm1& main)
{
    TForm2* const document = main.ActiveDocument();
    TForm94 dialog(&main);
    if (!document || ShowDialog(dialog) != QDialog::Accepted)
        return;
    try {
        dialog.AddGuides(*document->qzImg);
        // Skipped when AddGuides throws, so input that cannot be converted is not kept for the
        // next time.
        dialog.SaveValues();
    } catch (const TConvertError& error) {
        ShowError(&main, QString::fromUtf8(error.what()));
    }
    GuidesChanged(*document);
}

// View > Guides > Manage guides
static void N413Click(TForm1& main)
{
    TForm2* const document = main.ActiveDocument();
    if (!document || document->qzImg->CKLines.empty())
        return;
    TForm95 dialog(&main, document->qzImg->CKLines, document->qzImg->PicDPI);
    if (ShowDialog(dialog) != QDialog::Accepted)
        return;
    // The exchange stores the new guides and returns the old ones for the comparison. If only the
    // colour was changed, the flag keeps its value, and `|=` never clears one set earlier. Colour
    // and style are not part of the document; they go into the shared options below.
    document->docchanged |= std::exchange(document->qzImg->CKLines, dialog.Guides) != dialog.Guides;
    GuideOptions().Color = dialog.Color();
    GuideOptions().Style = dialog.Style();
    GuideOptions().Save();
    document->View().Update();
}

// View > Guides > Clear guides
static void N412Click(TForm1& main)
{
    if (TForm2* document = main.ActiveDocument()) {
        document->qzImg->CKLines.clear();
        GuidesChanged(*document);
    }
}

// View > Guides > Hide guides, Lock guides
static THandler GuideSwitch(bool TqzImageVcl::*value)
{
    // The member pointer is captured by value, so one function serves both switches. The state is
    // read from the menu item when the command runs, not when the table is built.
    return [value](TForm1& main) {
        if (TForm2* document = main.ActiveDocument()) {
            (*document->qzImg).*value = CommandSender()->isChecked();
            GuidesChanged(*document);
        }
    };
}

// View > Snap to > any target, Show smart guides
static THandler SnapSwitch(int TGuideOptions::*value)
{
    return [value](TForm1&) {
        // These options are shared by all documents, so they are saved at once, and no document is
        // needed or marked as changed.
        GuideOptions().*value = CommandSender()->isChecked();
        GuideOptions().Save();
    };
}

static void ShowSwitches(TForm1& main)
{
    // Brings the check marks in line with the stored options at the start. SnapSwitch takes the
    // item's mark as the new value, so with a wrong mark the first click would store the value
    // that is already set.
    const TGuideOptions& options = GuideOptions();
    main.Item("N507")->setChecked(options.AlignCL);
    main.Item("N508")->setChecked(options.AlignDoc);
    main.Item("N509")->setChecked(options.AlignLayer);
    main.Item("N511")->setChecked(options.AlignCenter);
    main.Item("N512")->setChecked(options.ShowAICL);
}

static const TStartStep switches{10, "正在调入参考线设置...", ShowSwitches};

static const TCommands commands{
    {"N351Click", N351Click},
    {"N352Click", N352Click},
    {"N360Click", RulerUnitClick},
    {"N361Click", RulerUnitClick},
    {"N362Click", RulerUnitClick},
    {"N409Click", N409Click},
    {"N411Click", N411Click},
    {"N412Click", N412Click},
    {"N413Click", N413Click},
    {"N414Click", GuideSwitch(&TqzImageVcl::HideCKLines)},
    {"N415Click", GuideSwitch(&TqzImageVcl::LockCKLines)},
    {"N507Click", SnapSwitch(&TGuideOptions::AlignCL)},
    {"N508Click", SnapSwitch(&TGuideOptions::AlignDoc)},
    {"N509Click", SnapSwitch(&TGuideOptions::AlignLayer)},
    {"N511Click", SnapSwitch(&TGuideOptions::AlignCenter)},
    {"N512Click", SnapSwitch(&TGuideOptions::ShowAICL)},
};
}
