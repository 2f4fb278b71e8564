/*
 * Runs the layer-style dialog, which shows its effect by changing the layer itself while it is
 * open. A page reports a change, Schedule marks it stale and starts a timer, and Apply then writes
 * the stale pages to the layer and refreshes the document once. EditLayerStyle keeps the old style
 * beside the layer, puts it back when the dialog ends, and brings in the new one only as a command
 * with a history entry.
 */
#include "styledialog/style_dialog.h"

#include "docwindow/document_window.h"
#include "formats/layer_parts.h"
#include "layerstyle/style_file.h"
#include "platform/memory.h"
#include "shell/color_table.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "styledialog/settings_page.h"
#include "styledialog/style_list.h"
#include "ui/dialog.h"

#include <QBuffer>
#include <QButtonGroup>
#include <QScreen>
#include <QStackedWidget>
#include <QTimer>

namespace kvimage
{
namespace
{
// Indexed by page id, so the order must follow TStylePage.
const QStringList Captions{"样式列表", "混合选项", "投影",     "内阴影",   "外发光", "内发光",
                           "斜面",     "颜色叠加", "渐变叠加", "图案叠加", "描边"};

// The layer-style dialog: labels on the left, the chosen page on the right. It changes the layer itself.
class TForm63 : public TDialog
{
public:
    TForm63(TForm2& document, TStylePage first)
        : TDialog(&document.Main, "图层样式"), document(document), img(*document.qzImg), index(img.CurrID)
    {
        setObjectName("TForm63");
        auto* const stack = Named(new QStackedWidget(this), "Pages");
        stack->setFrameShape(QFrame::StyledPanel);
        styles = new TStyleList(this, [this](const QString& file) {
            // Brings waiting changes into the layer first, since the file is written from the
            // layer.
            Apply();
            return SaveLayerStyle(img, index, file);
        });
        // Widgets enter the stack in the order of their ids, so a label's id serves directly as
        // the stack index.
        stack->addWidget(styles);
        for (int id = spBlending; id <= spStroke; ++id)
            stack->addWidget(AddPage(TStylePage(id)));
        auto* const sides = new QHBoxLayout;
        sides->addWidget(MakeLabels());
        sides->addWidget(stack, 1);
        Body->addLayout(sides);

        connect(styles, &TStyleList::Chosen, this, &TForm63::LoadStyle);
        connect(styles, &TStyleList::Saved, this,
                [this] { this->document.Main.ColorTable().UpdateStyleFileList(); });
        connect(&labels, &QButtonGroup::idToggled, this,
                [this, stack] { stack->setCurrentIndex(labels.checkedId()); });
        // Clicking an effect's label also switches the effect on. This holds for the click made
        // below too, so opening the dialog at an effect turns it on.
        connect(&labels, &QButtonGroup::idClicked, this, [this](int id) {
            if (id >= spShadow)
                pages.at(TStylePage(id)).Box->setChecked(true);
        });
        pending.setSingleShot(true);
        connect(&pending, &QTimer::timeout, this, &TForm63::Apply);

        // Must come before the click below: reading the layer afterwards would undo the effect
        // that the click switches on.
        ReadLayer();
        // The other labels are disabled here, and click() does nothing on a disabled button, so
        // the first page has to be the blending one.
        if (img.Layers[index].IsAdjustment()) {
            OfferOpacityOnly();
            first = spBlending;
        }
        labels.button(first)->click();
        labels.button(first)->setFocus();
        Apply();
        MoveAside();
    }

    // Applies the changed pages to the layer. It runs after all queued input, so only the newest values are
    // built.
    void Apply()
    {
        // Saving, loading and accepting call this directly; the timer then has nothing left to do.
        pending.stop();
        bool changed = false, failed = false;
        for (auto& [id, page] : pages) {
            if (!std::exchange(page.Stale, false))
                continue;
            // Takes the values the layer has and those it should get. If it fails, the controls go
            // back to the former.
            if (ApplyValues(img, index, id, page.Applied, page.Controls->Values)) {
                page.Applied = page.Controls->Values;
                changed = true;
            } else {
                page.Show(page.Applied);
                failed = true;
            }
        }
        if (changed)
            document.RefreshAll();
        if (failed)
            ShowError(this, "设置图层样式失败！");
    }

private:
    struct TPage
    {
        TSettingsPage* Controls = nullptr;
        QCheckBox* Box = nullptr;  // effects only
        TStyleValues Applied = {}; // what the layer has
        // Set by Schedule, cleared by Apply.
        bool Stale = false;

        void Show(const TStyleValues& values)
        {
            // Values come first: when the box is set below, its handler finds On unchanged and
            // schedules nothing.
            Controls->Values = values;
            Controls->Fill();
            if (Box)
                Box->setChecked(values.On);
        }
    };

    QWidget* AddPage(TStylePage id)
    {
        // The handlers below keep this reference. That works because a std::map does not move its
        // elements when others are added.
        TPage& page = pages[id];
        page.Controls = Named(new TSettingsPage(document.Main, id, this), QString("Page%1").arg(id + 1));
        // Changing a setting switches its effect on, so the user sees what it does.
        connect(page.Controls, &TSettingsPage::Changed, this, [this, &page] {
            if (page.Box)
                page.Box->setChecked(true);
            Schedule(page);
        });
        connect(page.Controls, &TSettingsPage::GradientsChanged, this, [this] {
            // Both pages with a gradient list are shown again, so that each selects its own stops
            // in the refilled list.
            for (const TStylePage shaded : {spGradient, spStroke})
                pages.at(shaded).Controls->Fill();
        });
        if (id >= spShadow) {
            page.Box = Check(this, QString("Ck%1").arg(id + 1), {});
            page.Box->setAccessibleName(Captions[id]);
            connect(page.Box, &QCheckBox::toggled, this, [this, &page](bool on) {
                if (std::exchange(page.Controls->Values.On, on) != on)
                    Schedule(page);
            });
        }
        return page.Controls;
    }

    QWidget* MakeLabels()
    {
        auto* const panel = Named(new QFrame(this), "Panel1");
        panel->setFrameShape(QFrame::StyledPanel);
        panel->setBackgroundRole(QPalette::Base);
        panel->setAutoFillBackground(true);
        auto* const grid = new QGridLayout(panel);
        grid->setContentsMargins(6, 6, 6, 6);
        grid->setSpacing(2);
        for (int id = spStyles; id <= spStroke; ++id) {
            QPushButton* const label = Button(panel, QString("Label%1").arg(id + 1), Captions[id]);
            label->setStyleSheet(
                "QPushButton { border: none; outline: none; padding: 6px 14px 6px 6px; text-align: left }"
                "QPushButton:hover { background: palette(window) }"
                "QPushButton:checked { background: palette(highlight); color: palette(highlighted-text) }");
            label->setCheckable(true);
            labels.addButton(label, id);
            if (id >= spShadow) {
                // The boxes are made by AddPage, so all pages must exist before the labels; at()
                // would throw otherwise.
                grid->addWidget(pages.at(TStylePage(id)).Box, id, 0);
                grid->addWidget(label, id, 1);
            } else {
                grid->addWidget(label, id, 0, 1, 2);
            }
        }
        grid->setRowStretch(grid->rowCount(), 1);
        return panel;
    }

    // An adjustment layer draws no effects and has no blend mode.
    void OfferOpacityOnly()
    {
        for (QAbstractButton* label : labels.buttons())
            label->setEnabled(labels.id(label) == spBlending);
        for (const auto& [id, page] : pages)
            if (page.Box)
                page.Box->setEnabled(false);
        findChild<QComboBox*>("Cb1")->setEnabled(false);
    }

    // Places the dialog over the palettes, so that the document stays in sight.
    void MoveAside()
    {
        constexpr int Gap = 12;
        adjustSize();
        const QRect room = document.Main.geometry() & document.Main.screen()->availableGeometry();
        // Right edge, vertically centred, but never past the left or top of the room. With the
        // right edge at 1919 and a width of 600, x is 1919 - 600 - 12 = 1307.
        move(std::max(room.left(), room.right() - width() - Gap),
             std::max(room.top(), room.center().y() - height() / 2));
    }

    void Schedule(TPage& page)
    {
        page.Stale = true;
        // The layer is about to differ from the style file chosen in the list.
        styles->Deselect();
        pending.start();
    }

    void ReadLayer()
    {
        for (auto& [id, page] : pages) {
            page.Show(ReadValues(img.Layers[index], id));
            // Taken from the page and not from the layer, because Show may complete the values:
            // the pattern page fills in a tile when the layer has none.
            page.Applied = page.Controls->Values;
        }
    }

    void LoadStyle(const QString& file)
    {
        // A change still waiting would otherwise be applied later, on top of the loaded style.
        Apply();
        QString failure = "载入样式失败！";
        // While the file is loading, a message from the image is caught as the reason for the
        // failure, to be shown once below. The rollback puts the old handler back.
        const QScopedValueRollback once(img.OnCallMessageBox,
                                        {[&](const QString& text, int) { failure = text; }});
        if (LoadLayerStyle(img, index, file)) {
            ReadLayer();
            document.RefreshAll();
        } else {
            styles->Deselect();
            ShowError(this, failure);
        }
    }

    TForm2& document;
    TqzImageVcl& img;
    const int index;
    TStyleList* styles;
    std::map<TStylePage, TPage> pages;
    QButtonGroup labels;
    QTimer pending;
};

// The current layer's style in its stored form, so that two states can be compared byte by byte.
QByteArray StyleBytes(const TqzImageVcl& img)
{
    QBuffer buffer;
    RequireMemory(buffer.open(QIODevice::WriteOnly) && SaveLayerStyleToStream(img, img.CurrID, buffer));
    return buffer.data();
}

// Runs the dialog. True when the user has accepted a style that the layer did not have.
bool ChooseStyle(TForm2& document, TStylePage page)
{
    // Taken before the dialog is built, since its constructor may already switch an effect on and
    // apply it.
    const QByteArray before = StyleBytes(*document.qzImg);
    TForm63 dialog(document, page);
    if (ShowDialog(dialog) != QDialog::Accepted)
        return false;
    // The user may accept before the timer has run, so the last changes are applied here.
    dialog.Apply();
    return StyleBytes(*document.qzImg) != before;
}
}

// Returns true if a new style has become part of the document. After a cancel, an unchanged style
// or a failure the layer has its old style again, and the refresh removes what the dialog had
// shown.
bool EditLayerStyle(TForm1& main, TStylePage page)
{
    TForm2* const document = CommandDocument(main);
    if (!document)
        return false;
    const int index = document->qzImg->CurrID;
    TqzLayer& layer = document->qzImg->Layers[index];
    const auto other = std::make_unique<TqzLayer>(); // holds the old style, and after the dialog the new one
    const auto exchange = [&] { ExchangeParts(*other, layer, lpStyle | lpMixing); };
    bool chosen = false;
    const bool enough = Attempt([&] {
        static_cast<TLayerStyleSet&>(*other) = layer;
        other->AC = layer.AC;
        other->Transparency = layer.Transparency;
        // Set up only after the copies are complete, so a failed copy is never swapped into the
        // layer. It also runs when ChooseStyle throws. From then on the layer has the old style
        // and other the new one.
        const auto restore = qScopeGuard(exchange);
        chosen = ChooseStyle(*document, page);
        return true;
    });
    if (chosen && RunCommand(main, {.Changes = chStyles}, [&](TForm2& changed) {
            // The history entry is made while the layer still has the old style; the exchange then
            // brings in the new one.
            changed.AddLayerStyleChangeHistory("设置图层样式", index);
            exchange();
            return true;
        }))
        return true;
    document->RefreshAll();
    if (!enough)
        ShowError(&main, "内存不足");
    return false;
}

static THandler Opens(TStylePage page)
{
    return [page](TForm1& main) { EditLayerStyle(main, page); };
}

// Layer > Layer style > Blending options, the nine effects, Style list
static const TCommands commands{
    {"N285Click", Opens(spBlending)},  {"N287Click", Opens(spShadow)},    {"N288Click", Opens(spInnerShadow)},
    {"N289Click", Opens(spOuterGlow)}, {"N290Click", Opens(spInnerGlow)}, {"N291Click", Opens(spBevel)},
    {"N294Click", Opens(spColor)},     {"N295Click", Opens(spGradient)},  {"N296Click", Opens(spPattern)},
    {"N297Click", Opens(spStroke)},    {"N299Click", Opens(spStyles)},
};
}
