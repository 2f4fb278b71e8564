#pragma once
// The frame of the Adjust and Effects commands. It checks the layer, keeps the backups, previews, records the
// undo step and refreshes; a filter only says what it does to the layer.
// Without a dialog it is one row:
//     {"N160Click", DirectFilter({"灰度化"}, LayerRGBtoHD, LayerRGBtoHDWithSelRgn)}
// With one it is a TFilterDialog that makes its controls and overrides DoChange, and a handler that calls
// RunFilter<TFormNN>(main, {.Step = ...}). tone.cpp has short examples.

#include "formats/layer_parts.h"
#include "shell/commands.h"
#include "ui/color_swatch.h"
#include "ui/dialog.h"
#include "ui/rows.h"

#include <QButtonGroup>
#include <QTimer>

namespace kvimage
{
// What the user reads of a filter command, and what it changes.
struct TFilter
{
    QString Step; // the name of the undo step
    // The first sentence that refuses a text layer; the advice to convert it is added. Empty accepts the
    // layer.
    QString TextLayer = "当前图层为文字层，必须将其转换为光栅图层后才可以对它进行效果处理。";
    QString NotRaster = {}; // refuses a shape layer; when empty, the text layer's message does
    // lpColors, lpAlpha, lpMask: restored after a preview and kept by the step, with the layer's size and
    // place. With lpAlpha the layer's effects follow every change.
    unsigned Parts = lpColors;
    QString Status = "正在处理图像...";
    // Whether it mixes neighbouring pixels or moves them without their alpha. While it works, each clear
    // pixel has the colour of the nearest visible one; those that stay clear get their own back.
    bool Mixes = false;
    // With Mixes: it moves pixels together with their alpha, so it moves the hidden colours alike.
    bool Moves = false;
};
// The other usual values of TextLayer and Status.
inline const QString TextLayerToAdjust = "当前图层为文字层，必须将其转换为光栅图层后才可以对它进行调整。";
inline const QString TextLayerToAdjustRGB =
    "当前图层为文字层，必须将其转换为光栅图层后才可以调整它的三原色值。";
inline const QString Adjusting = "正在调整图像...";

// A filter that changes the alpha plane with the pixels.
inline TFilter Reshaping(const QString& step)
{
    return {.Step = step, .Parts = lpColors | lpAlpha};
}

inline TFilter Mixing(TFilter filter)
{
    filter.Mixes = true;
    return filter;
}

// A filter that distorts the layer.
inline TFilter Warping(TFilter filter)
{
    filter.Moves = true;
    return Mixing(filter);
}

// ---- Filters without a dialog

using TLayerChange = std::function<bool(TqzImageVcl& img, int index)>;

// Changes the current layer in place: with `twin` when there is one and something is selected, else with
// `whole`.
THandler DirectFilter(const TFilter& filter, const TLayerChange& whole, const TLayerChange& twin = {});

// Its two halves, for a command that asks something in between. The first gives the active document, or null
// after telling the user why its current layer is refused. The second runs the change as one undo step.
TForm2* FilterDocument(TForm1& main, const TFilter& filter);
bool ApplyFilter(TForm2& document, const TFilter& filter, const std::function<bool()>& change);

// ---- Filters with a dialog

// The current layer and the selection as they were before the dialog. What was not committed is restored when
// the session ends. Of an adjustment layer it keeps the settings.
class TPreviewSession
{
public:
    TPreviewSession(TForm2& document, const TFilter& filter);
    ~TPreviewSession();
    Q_DISABLE_COPY_MOVE(TPreviewSession)

    TForm2& document;
    TqzImageVcl& img;
    const int index;

private:
    const TFilter filter;
    TqzLayer backup;
    TBitmap filled; // the colours for a filter that mixes pixels; empty when they are the original ones

public:
    // The original pixels, as the filter is to see them, and their alpha plane.
    const TBitmap &tmpbmp, &tmpbmp1;
    const TBitmap& Original() const { return backup.Data; }

    TqzLayer& Layer() const { return img.Layers[index]; }
    bool IsAdjustment() const { return Layer().IsAdjustment(); }
    bool HasSelection() const { return selection.nSeled; }
    qint64 Pixels() const;        // of the layer; of the canvas for an adjustment layer
    TBitmap PictureBelow() const; // the composite of the layers below this one
    TColor ForeColor() const;     // of the toolbox
    TColor BackColor() const;

    // Each starts from the original. Preview and Revert leave history and changed mark alone.
    void Preview(const std::function<bool()>& change);
    void Revert();
    bool Commit(const std::function<bool()>& change); // one undo step; none for an adjustment layer
    // CommitPreview commits what the layer shows. With a selection it cannot: the change may have cut it.
    // Nor can it where hidden colours must still be moved.
    bool CanKeepPreview() const
    {
        return changed && done && !HasSelection() && !IsAdjustment() && !MovesHidden();
    }
    bool CommitPreview();

private:
    bool MovesHidden() const { return filter.Moves && !filled.Empty(); }
    bool ChangeAll(const std::function<bool()>& change);
    void Restore();
    void Show();

    TSelRgn selection;
    bool changed = false; // the layer differs from the backup and is not committed
    bool done = false;    // the last change succeeded
};

// Pixel counts for TFilterOptions.
constexpr qint64 Always = -1, Never = std::numeric_limits<qint64>::max();

enum TPreviewMode
{
    pvSwitch,   // every change previews while `Ck1` "预览" is checked
    pvLive,     // every change previews; there is no switch
    pvOnRequest // only Preview() does: the dialog has a button for it, or no preview at all
};

enum TScope
{
    scChoice,    // `Rb1` the layer or `Rb2` the selection
    scSelection, // no choice: the selection whenever there is one
    scLayer      // no choice: the selection is ignored
};

struct TFilterOptions
{
    TPreviewMode Preview = pvSwitch;
    TScope Scope = scChoice;
    qint64 DeferAbove = Never; // on a layer of more pixels, a held slider previews only at its release
    qint64 OffAbove = Never;   // on a layer of more pixels, the switch starts unchecked
    bool PreviewAtStart = false;
};

// Every slider row, spin edit, check box, radio button, list and Swatch() of the dialog previews by itself,
// after the dialog's own handlers have run. An empty spin edit keeps its last value.
class TFilterDialog : public TDialog
{
public:
    // Shows the dialog and commits after OK. False when it is cancelled or fails.
    bool Run();

protected:
    TFilterDialog(TPreviewSession& layer, const QString& name, const QString& caption,
                  const TFilterOptions& options = {});

    // Applies the dialog's values to the layer, which is the original again at every call. False is a
    // failure, so return true where there is nothing to do; throw TCommandFailed for a message of your own.
    virtual bool DoChange(bool selected) = 0;
    // Called instead of DoChange for an adjustment layer: writes the values into the layer's record.
    virtual void Store(TqzLayer&) {}
    // Runs when the layer shows a new preview or the original again, and once at the start.
    virtual void Previewed() {}

    void Changed();                                  // a value that no control holds; previews like a control
    void Together(const std::function<void()>& set); // sets several controls and previews once
    void Preview();                                  // now, whatever the switch says

    // A colour that the user chooses by clicking it.
    TPBColor* Swatch(const QString& name, TColor color);
    // A titled box in Body with one radio button in each row. The swatch stands beside the button `filling`.
    TRows* ChoiceBox(const QString& title, QButtonGroup* choice, int filling, TPBColor* swatch);
    // A button at the left end of the row of OK and Cancel.
    QPushButton* AddButton(const QString& name, const QString& caption, const std::function<void()>& click);

    TPreviewSession& layer;
    TRows* const Rows; // the first thing in Body
    // Null where the options leave them out. A dialog may give them other names and captions.
    QCheckBox* Ck1 = nullptr;
    QLabel* ScopeLabel = nullptr;
    QRadioButton *Rb1 = nullptr, *Rb2 = nullptr;

private:
    void PlaceSharedControls();
    void WatchControls();
    void ControlChanged();
    void SwitchChanged();
    bool Apply();
    std::vector<int> Values() const;

    const TFilterOptions options;
    std::vector<std::function<int()>> values; // one for each control
    std::map<TSpinEdit*, int> lastvalid;
    std::optional<std::vector<int>> previewed; // the values that the layer shows
    QTimer pending;
    bool running = false;
};

// Runs a dialog on the current layer. The arguments follow the session into the dialog's constructor.
template <class TForm, class... TArgs> bool RunFilter(TForm1& main, const TFilter& filter, TArgs&&... args)
{
    TForm2* const document = FilterDocument(main, filter);
    if (!document)
        return false;
    TPreviewSession layer(*document, filter);
    return TForm(layer, std::forward<TArgs>(args)...).Run();
}

// RunFilter as a row of a command table.
template <class TForm, class... TArgs> THandler DialogFilter(const TFilter& filter, TArgs... args)
{
    return [=](TForm1& main) { RunFilter<TForm>(main, filter, args...); };
}

// Runs a dialog on the settings of the current layer, which is an adjustment layer.
template <class TForm, class... TArgs> bool RunAdjustment(TForm2& document, TArgs&&... args)
{
    TPreviewSession layer(document, {.Step = {}, .Parts = lpContent});
    return TForm(layer, std::forward<TArgs>(args)...).Run();
}
}
