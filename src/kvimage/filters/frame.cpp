/*
 * Runs image filters on the current layer, either at once or behind a dialog with previews. A
 * direct filter goes from FilterDocument to ApplyFilter, which records the undo step and then
 * changes the layer. A dialog works on a TPreviewSession that owns the backup: a changed control
 * leads through ControlChanged to Preview, which restores the original and lets Apply pass the
 * values to DoChange. OK keeps the previewed pixels or computes them again from the original. The
 * session's flag changed tells its destructor whether the backup must still go back into the
 * layer.
 */
#include "filters/frame.h"

#include "docwindow/document_window.h"
#include "layerstyle/layer_style.h"
#include "model/selection.h"
#include "raster/clear_pixels.h"
#include "shell/main_window.h"
#include "shell/toolbox.h"
#include "shell/work_time.h"
#include "ui/balloon_tip.h"
#include "ui/color_dialog.h"

#include <QGroupBox>

namespace kvimage
{
TForm2* FilterDocument(TForm1& main, const TFilter& filter)
{
    TForm2* const document = CommandDocument(main);
    if (!document || !CanSetLayerEff(main, document->qzImg->CurrID))
        return nullptr;
    const int kind = document->qzImg->CurrentLayer().nType;
    // An empty TextLayer lets every kind of layer through, even when NotRaster is set.
    if (kind == lkRaster || filter.TextLayer.isEmpty())
        return document;
    const QString advice = "\r\n\r\n您可以使用菜单命令：图层——转换为光栅图层 将文字层转换为光栅图层。";
    const bool text = kind == lkText || filter.NotRaster.isEmpty();
    ShowError(&main, text ? filter.TextLayer + advice : filter.NotRaster);
    return nullptr;
}

// Some operations return false for such a selection, though there is just nothing to do.
static bool SelectionMissesLayer(const TqzImageVcl& img)
{
    // The region has an offset of its own, so its box is moved by Lx and Ly before it is compared
    // with the layer's frame.
    const TSelRgn& sel = img.SelRgn;
    return sel.nSeled &&
           Intersection(SelectedBox(sel.nRgn).Moved(sel.Lx, sel.Ly), LayerFrame(img, img.CurrID)).Empty();
}

bool ApplyFilter(TForm2& document, const TFilter& filter, const std::function<bool()>& change)
{
    TqzImageVcl& img = *document.qzImg;
    const TCommandRun run{.Changes = chPixels | chSelection, .Status = filter.Status};
    return RunCommand(document.Main, run, [&](TForm2&) {
        // The history must come before the change, because it records the layer as it is now.
        document.AddLayerChangeHistory(filter.Step, img.CurrID, filter.Parts);
        // Worked out before the change, which may cut the selection or move the layer.
        const bool idle = SelectionMissesLayer(img);
        const TWorkTime time(document.Main);
        // The change runs even when idle is true; idle only turns its false into a success.
        return change() || idle;
    });
}

static TBitmap FilledFor(const TFilter& filter, const TqzImageVcl& img)
{
    const TqzLayer& layer = img.CurrentLayer();
    // An empty bitmap tells ChangeFilled and the session that the filter works on the original
    // colours.
    return filter.Mixes ? Filled(layer.Data, layer.mark8, img.Threads()) : TBitmap();
}

// Runs a change on the filled colours, if there are any.
static bool ChangeFilled(TqzLayer& layer, TBitmap filled, const std::function<bool()>& change)
{
    if (filled.Empty())
        return change();
    // Both bitmaps are kept as they were before the change, since KeepClear needs the old alpha to
    // find the pixels that were clear.
    const TBitmap colors = std::exchange(layer.Data, std::move(filled)), alpha = layer.mark8;
    const TPoint place{layer.lx, layer.ly};
    const bool done = change();
    // The change may have moved the layer's corner. If lx goes from 10 to 6, the offset is 4: the
    // old column 0 is now column 4.
    KeepClear(layer.Data, layer.mark8, colors, alpha, {place.x - layer.lx, place.y - layer.ly});
    return done;
}

THandler DirectFilter(const TFilter& filter, const TLayerChange& whole, const TLayerChange& twin)
{
    // Captures copies, because the handler runs long after the arguments of DirectFilter are gone.
    return [=](TForm1& main) {
        if (TForm2* const document = FilterDocument(main, filter)) {
            TqzImageVcl& img = *document->qzImg;
            const TLayerChange& change = twin && img.SelRgn.nSeled ? twin : whole;
            ApplyFilter(*document, filter, [&] {
                TqzLayer& layer = img.CurrentLayer();
                return ChangeFilled(layer, FilledFor(filter, img), [&] { return change(img, img.CurrID); });
            });
        }
    };
}

// ---- The session

// Effect bitmaps are not copied: they are rebuilt from the alpha plane.
static void CopyParts(const TqzLayer& from, TqzLayer& to, unsigned parts)
{
    if (parts & lpColors)
        to.Data = from.Data;
    if (parts & lpAlpha)
        to.mark8 = from.mark8;
    if (parts & lpMask) {
        to.Mark = from.Mark;
        to.UseMark = from.UseMark;
    }
    if (parts & lpContent) {
        to.nType = from.nType;
        to.nGraphic = from.nGraphic;
        to.nFont = from.nFont;
    }
    // The place is copied whatever the parts are, because a change that resizes the planes may
    // also move the layer.
    to.lx = from.lx;
    to.ly = from.ly;
}

static TqzLayer Copied(const TqzLayer& layer, unsigned parts)
{
    TqzLayer copy;
    CopyParts(layer, copy, parts);
    return copy;
}

// The order of the members matters: Layer() needs img and index, filled comes after backup, and
// tmpbmp and tmpbmp1 are references to members that must exist by then. Colours and alpha are
// always backed up, even if the filter changes neither, because filters read them through these
// references.
TPreviewSession::TPreviewSession(TForm2& document, const TFilter& filter)
    : document(document), img(*document.qzImg), index(img.CurrID), filter(filter),
      backup(Copied(Layer(), filter.Parts | lpColors | lpAlpha)), filled(FilledFor(filter, img)),
      tmpbmp(filled.Empty() ? backup.Data : filled), tmpbmp1(backup.mark8), selection(img.SelRgn)
{
}

TPreviewSession::~TPreviewSession()
{
    if (!changed)
        return;
    // The bitmaps change places, so that a lack of memory cannot leave the preview in the layer.
    const unsigned planes = filter.Parts & (lpColors | lpAlpha | lpMask);
    ExchangeParts(backup, Layer(), planes);
    // Takes the remaining parts, and also the place, which the exchange of the planes leaves out.
    CopyParts(backup, Layer(), filter.Parts & ~planes);
    img.SelRgn = std::move(selection);
    // The layer and the selection are whole again before anything is drawn, so a failure here
    // costs no pixels.
    Attempt([&] {
        Show();
        document.SelectionChanged();
        return true;
    });
}

qint64 TPreviewSession::Pixels() const
{
    // One factor is widened before the multiplication: 50,000 x 50,000 is 2,500,000,000, more than
    // an int holds.
    return IsAdjustment() ? qint64(img.PicWidth) * img.PicHeight : qint64(tmpbmp.Width()) * tmpbmp.Height();
}

TBitmap TPreviewSession::PictureBelow() const
{
    // Drawing sees only the layers 0 to index - 1 while the count is lowered. The rollback
    // restores the count even when the drawing throws.
    const QScopedValueRollback below(img.LayerCount, index);
    TBitmap picture(img.PicWidth, img.PicHeight);
    img.DrawImageToBitmapThread(picture);
    return picture;
}

TColor TPreviewSession::ForeColor() const
{
    return document.Main.Tools().ForeColor();
}

TColor TPreviewSession::BackColor() const
{
    return document.Main.Tools().BackColor();
}

void TPreviewSession::Restore()
{
    // Copies rather than exchanges, because the backup serves the next preview too. If the copy
    // throws, changed stays true and the destructor still restores the layer.
    if (changed)
        CopyParts(backup, Layer(), filter.Parts);
    changed = false;
}

void TPreviewSession::Show()
{
    if (filter.Parts & lpAlpha)
        RefLayerStyle(img, index);
    document.RefreshAll();
}

void TPreviewSession::Preview(const std::function<bool()>& change)
{
    QString failure;
    try {
        Restore();
        // Set before the change runs, so that a layer left half changed by an exception is still
        // restored later.
        changed = true;
        done = false;
        // Some operations cut the selection to the layer or drop it. Only OK may keep that.
        const auto reselect =
            qScopeGuard([this, kept = selection]() mutable { img.SelRgn = std::move(kept); });
        // A result of false gives no message here; it only keeps CanKeepPreview from accepting the
        // layer.
        done = ChangeFilled(Layer(), filled, change);
    } catch (const TCommandFailed& failed) {
        failure = failed.Message;
    } catch (const std::bad_alloc&) {
        failure = "内存不足";
    }
    // Also needed after a failure, since the layer may already differ from what the window shows.
    Show();
    if (!failure.isEmpty())
        ShowError(&document.Main, failure);
}

void TPreviewSession::Revert()
{
    if (!changed)
        return;
    Restore();
    Show();
}

// Changes the layer, and the hidden colours in a run of their own.
bool TPreviewSession::ChangeAll(const std::function<bool()>& change)
{
    TqzLayer& layer = Layer();
    // Without hidden colours to move, one run is enough. Otherwise the change runs twice from the
    // same original, so it must give the same geometry both times.
    if (!MovesHidden())
        return ChangeFilled(layer, filled, change);
    {
        // Exchanges the contents, not the references: a filter that reads tmpbmp now gets the real
        // colours, which the layer holds as well.
        std::swap<TBitmap>(filled, backup.Data); // shows the filter the real colours
        const auto back = qScopeGuard([this] { std::swap<TBitmap>(filled, backup.Data); });
        if (!change())
            return false;
    }
    // The result of the first run has the real colours, hidden ones included, at their new places.
    const TqzLayer hidden = Copied(layer, lpColors | lpAlpha);
    // The inner block has ended, so backup.Data holds the real colours again. Copying earlier
    // would put the filled ones into the layer.
    CopyParts(backup, layer, filter.Parts);
    // The first run may have cut or dropped the selection, and the second must start from the same
    // one.
    img.SelRgn = selection;
    const bool succeeded = ChangeFilled(layer, filled, change);
    // Clear pixels of the second result take their colours from the first. The offset is zero when
    // both runs end at the same place.
    KeepClear(layer.Data, layer.mark8, hidden.Data, hidden.mark8,
              {hidden.lx - layer.lx, hidden.ly - layer.ly});
    return succeeded;
}

bool TPreviewSession::Commit(const std::function<bool()>& change)
{
    // The original must be back before ApplyFilter, or the undo step would record the preview.
    Restore();
    changed = true;
    done = IsAdjustment() ? RunCommand(document.Main, {}, [&](TForm2&) { return change(); })
                          : ApplyFilter(document, filter, [&] { return ChangeAll(change); });
    // After a failure changed stays true, and the destructor puts the original back.
    changed = !done;
    return done;
}

bool TPreviewSession::CommitPreview()
{
    // The preview waits in the backup while the step records the original.
    const auto exchange = [this] {
        ExchangeParts(backup, Layer(), filter.Parts | lpPlace);
        return true;
    };
    // The first exchange puts the original into the layer, so changed becomes false. If the
    // command fails before the second exchange, nothing is left to restore. The second one, run
    // after the history is recorded, brings the preview back.
    changed = !exchange();
    return ApplyFilter(document, filter, exchange);
}

// ---- The dialog

// On a layer of more pixels, a preview takes longer than the user needs for the next key or mouse event.
constexpr qint64 SlowAbove = 1'000'000;

TFilterDialog::TFilterDialog(TPreviewSession& layer, const QString& name, const QString& caption,
                             const TFilterOptions& options)
    : TDialog(&layer.document.Main, caption), layer(layer), Rows(new TRows(this, Body)), options(options)
{
    setObjectName(name);
    if (options.Preview == pvSwitch) {
        Ck1 = Check(this, "Ck1", "预览", layer.Pixels() <= options.OffAbove);
        Buttons->insertWidget(0, Ck1);
    }
    if (options.Scope == scChoice) {
        ScopeLabel = Text(this, "ScopeLabel", "应用范围：");
        Rb1 = Radio(this, "Rb1", "当前图层");
        Rb2 = Radio(this, "Rb2", "当前图层的选定区域");
        Grouped({Rb1, Rb2}, layer.HasSelection());
        Rb2->setEnabled(layer.HasSelection());
    }
    // The interval stays at 0, so the timer fires once the waiting events are handled.
    pending.setSingleShot(true);
    connect(&pending, &QTimer::timeout, this, &TFilterDialog::Preview);
}

TPBColor* TFilterDialog::Swatch(const QString& name, TColor color)
{
    // Values() knows no colours, so Changed is called here instead of ControlChanged, which would
    // see no difference and skip the preview.
    return ColorButton(this, name, color, [this] { Changed(); });
}

TRows* TFilterDialog::ChoiceBox(const QString& title, QButtonGroup* choice, int filling, TPBColor* swatch)
{
    auto* const box = new QGroupBox(title, this);
    auto* const rows = new TRows(box);
    for (QAbstractButton* button : choice->buttons())
        choice->id(button) == filling ? rows->Add({button, swatch}) : rows->Add({button});
    Body->addWidget(box);
    return rows;
}

QPushButton* TFilterDialog::AddButton(const QString& name, const QString& caption,
                                      const std::function<void()>& click)
{
    QPushButton* const button = Button(this, name, caption);
    // Counting from Ok keeps several added buttons in the order of their calls.
    Buttons->insertWidget(Buttons->indexOf(Ok) - 1, button);
    connect(button, &QPushButton::clicked, this, click);
    return button;
}

bool TFilterDialog::Run()
{
    // The controls are collected here and not in the constructor, because the derived class makes
    // its own only after the base is built.
    PlaceSharedControls();
    WatchControls();
    running = true;
    if (options.PreviewAtStart && (!Ck1 || Ck1->isChecked()))
        Preview();
    else
        Previewed();
    const bool accepted = ShowDialog(*this) == Accepted;
    running = false;
    // A preview still waiting in the timer must not run after the dialog has closed.
    pending.stop();
    if (!accepted)
        return false;
    // The preview is kept only if it was made with the present values. They differ, for instance,
    // when OK comes before a waiting preview; then the change is computed anew.
    return layer.CanKeepPreview() && previewed == Values() ? layer.CommitPreview()
                                                           : layer.Commit([this] { return Apply(); });
}

// The range choice stands below the dialog's own controls.
void TFilterDialog::PlaceSharedControls()
{
    // An adjustment layer gets Store, which is not told of any range, so the choice would have no
    // effect.
    if (Rb1 && layer.IsAdjustment()) {
        for (QWidget* part : std::initializer_list<QWidget*>{ScopeLabel, Rb1, Rb2})
            part->hide();
    } else if (Rb1) {
        (Body->count() == 1 ? Rows : new TRows(this, Body))->Add(ScopeLabel, {Rb1, Rb2});
    }
    Body->addStretch();
    if (!testAttribute(Qt::WA_Resized))
        resize(sizeHint()); // Qt would make a single row higher than it is
}

// Qt calls slots in the order of their connection. The dialog's handlers, connected in its
// constructor, therefore run before these.
void TFilterDialog::WatchControls()
{
    const auto watch = [this](auto* control, auto signal, std::function<int()> value) {
        values.push_back(std::move(value));
        connect(control, signal, this, &TFilterDialog::ControlChanged);
    };
    QList<TSpinEdit*> spins = findChildren<TSpinEdit*>();
    for (TSliderRow* row : findChildren<TSliderRow*>()) {
        watch(row, &TSliderRow::Changed, [row] { return row->Value(); });
        // The field belongs to the slider row, and watching both would count one value twice.
        spins.removeOne(row->Field);
    }
    for (TSpinEdit* spin : spins) {
        lastvalid[spin] = spin->Value();
        // Clearing a field that held 12 still yields 12, so it causes no preview.
        values.push_back([this, spin] { return spin->Empty() ? lastvalid[spin] : spin->Value(); });
        connect(spin, &TSpinEdit::Changed, this, [this, spin] {
            if (spin->Empty())
                return;
            lastvalid[spin] = spin->Value();
            ControlChanged();
        });
        connect(spin, &TSpinEdit::editingFinished, this, [this, spin] { spin->SetValue(lastvalid[spin]); });
    }
    for (QComboBox* list : findChildren<QComboBox*>())
        watch(list, &QComboBox::currentIndexChanged, [list] { return list->currentIndex(); });
    // The switch is no value of the filter; SwitchChanged handles it.
    for (QCheckBox* box : findChildren<QCheckBox*>())
        if (box != Ck1)
            watch(box, &QCheckBox::toggled, [box] { return box->isChecked(); });
    for (QListWidget* list : findChildren<QListWidget*>()) // the dialog itself previews a new row
        values.push_back([list] { return list->currentRow(); });
    for (QRadioButton* radio : findChildren<QRadioButton*>()) {
        values.push_back([radio] { return radio->isChecked(); });
        // Choosing another button toggles two of them; only the one switched on starts a preview.
        connect(radio, &QRadioButton::toggled, this, [this](bool on) {
            if (on)
                ControlChanged();
        });
    }
    if (Ck1)
        connect(Ck1, &QCheckBox::toggled, this, &TFilterDialog::SwitchChanged);
}

std::vector<int> TFilterDialog::Values() const
{
    std::vector<int> now;
    for (const auto& value : values)
        now.push_back(value());
    return now;
}

void TFilterDialog::Changed()
{
    previewed.reset();
    ControlChanged();
}

void TFilterDialog::Together(const std::function<void()>& set)
{
    {
        // With running false, ControlChanged returns early for each control that is set.
        const QScopedValueRollback quiet(running, false);
        set();
    }
    Changed();
}

void TFilterDialog::ControlChanged()
{
    CloseBalloonTip();
    if (!running || options.Preview == pvOnRequest || (Ck1 && !Ck1->isChecked()) || previewed == Values())
        return;
    // With DeferAbove at Always, -1, every layer counts as larger, so a held slider never
    // previews.
    const bool held = std::ranges::any_of(findChildren<TTrackBar*>(), &TTrackBar::isSliderDown);
    if (held && layer.Pixels() > options.DeferAbove)
        return;
    // A layer of 1000 x 1000 pixels is not above the limit and previews at once; one of 1200 x
    // 1000 waits for the timer.
    if (layer.Pixels() > SlowAbove)
        pending.start(); // waiting input goes first, so only its last value is computed
    else
        Preview();
}

void TFilterDialog::SwitchChanged()
{
    // Forgets the previewed values, because after Revert the layer no longer shows them and equal
    // values would be skipped.
    if (Ck1->isChecked())
        return Changed();
    // A waiting preview would otherwise change the layer again after Revert.
    pending.stop();
    layer.Revert();
    Previewed();
}

void TFilterDialog::Preview()
{
    pending.stop();
    std::optional<TBusyCursor> busy;
    if (layer.Pixels() > std::min(options.DeferAbove, SlowAbove))
        busy.emplace();
    layer.Preview([this] { return Apply(); });
    // Noted even after a failure, so the same values are not tried again until something changes.
    previewed = Values();
    Previewed();
}

bool TFilterDialog::Apply()
{
    const QScopedValueRollback quiet(running, false);
    // An empty field counts as its last value, but stays as the user has left it.
    std::vector<std::pair<QLineEdit*, QString>> typed;
    for (const auto& [spin, value] : lastvalid)
        if (spin->Empty()) {
            typed.emplace_back(spin->findChild<QLineEdit*>(), spin->text());
            spin->SetValue(value);
        }
    // Runs before quiet ends, as locals are destroyed in reverse order, so putting the text back
    // starts no preview.
    const auto restore = qScopeGuard([&] {
        for (const auto& [edit, text] : typed)
            edit->setText(text);
    });
    if (layer.IsAdjustment()) {
        Store(layer.Layer());
        return true;
    }
    // Without radio buttons, scSelection follows the session's selection and scLayer always gives
    // false.
    return DoChange(Rb2 ? Rb2->isChecked() : options.Scope == scSelection && layer.HasSelection());
}

// Effects menu, when it opens
static const TCommands menu{{"mnuEffClick", [](TForm1& main) {
                                 if (main.ToolCode() == tcTransform)
                                     main.BeforeCommand();
                             }}};
}
