/*
 * Holds what text dialogs share: the row of font controls, the fields for spacing, edge, width and
 * effect, and the delayed preview. A derived dialog calls AddEditor before it adds rows, fills the
 * controls, and calls PreviewChanges last. From then on a change restarts the timer, and Preview
 * calls Show, which has the derived Read put the controls into a copy of Record and shows the
 * result on the draft. Accept runs Show once more and stays open if it refuses.
 */
#include "texttools/text_dialog.h"

#include "docwindow/document_window.h"
#include "layerstyle/layer_style.h"
#include "platform/fonts.h"
#include "platform/settings.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "ui/color_dialog.h"
#include "ui/composing.h"
#include "ui/content_list.h"
#include "ui/picture_view.h"

#include <QElapsedTimer>
#include <QShowEvent>
#include <QSignalBlocker>

namespace kvimage
{
namespace
{
struct TSizeName
{
    const char* name;
    double points;
    // Points become pixels at 96 to the inch, cut to a whole number, and the minus sign marks
    // pixels: 10.5 points give -14, 22 points 29.33 and so -29.
    int Size() const { return -int(points * 96 / 72); }
};
constexpr TSizeName SizeNames[] = {{"初号", 42},  {"小初", 36},  {"一号", 26},   {"小一", 24},
                                   {"二号", 22},  {"小二", 18},  {"三号", 16},   {"小三", 15},
                                   {"四号", 14},  {"小四", 12},  {"五号", 10.5}, {"小五", 9},
                                   {"六号", 7.5}, {"小六", 6.5}, {"七号", 5.5},  {"八号", 5}};
// The default equals the size named 二号. An effect's path lies in UserRole, so its kind needs the
// next role.
constexpr int DefaultSize = -29, KindRole = Qt::UserRole + 1;
}

std::optional<int> GetFontSizeEx(const QString& text)
{
    // Reads a size name, a number of pixels or a plain number: "30像素" gives -30 and "30" gives 30.
    // Anything below 1 or not a number gives nothing, and the caller chooses what to use instead.
    QString number = text.trimmed();
    for (const TSizeName& size : SizeNames)
        if (number == size.name)
            return size.Size();
    const bool pixels = number.endsWith("像素");
    const int value = number.remove("像素").toInt();
    if (value < 1)
        return {};
    return pixels ? -std::min(value, 10000) : std::min(value, 1000);
}

QString GetFontSizeName(int size)
{
    // The way back from GetFontSizeEx. A pixel size that equals a named one gets the name, so -16
    // shows as 小四, while -30 shows as "30像素".
    for (const TSizeName& named : SizeNames)
        if (size == named.Size())
            return named.name;
    // Widened first, because the lowest int has no positive counterpart.
    return size < 0 ? QString::number(-qint64(size)) + "像素" : QString::number(size);
}

TkvFont StartingFont(TColor color, bool rich)
{
    TkvFont font{};
    SetText(font.FontName, rich ? "宋体" : RegReadStr("Text", "FontName", "宋体"));
    // For rich text the empty string yields no size, so the default applies, as it does when the
    // remembered size cannot be read.
    font.FontSize =
        GetFontSizeEx(rich ? "" : RegReadStr("Text", "FontSizeText", "二号")).value_or(DefaultSize);
    font.nUseRTF = rich;
    // Both become 1 for rich text and 0 otherwise.
    font.FillMode = font.FrameWidth = rich;
    font.FontColor = color;
    font.nOptimize = 3;
    return font;
}

TTextDialog::TTextDialog(QWidget* parent, const QString& caption, TTextDraft draft, const QString& width)
    : TDialog(parent, caption), Draft(std::move(draft)), Record(Draft.Layer().nFont)
{
    // Record is a copy of the layer's font as it was at the start. The parameter draft has been
    // moved from, so the code here goes through the member Draft.
    const TkvFont& font = Record;
    AddFontRow();
    // Needs the controls that AddFontRow has just made.
    ShowFont({TextOf(font.FontName), font.FontSize, font.FontStyle, font.FontColor});
    SpinEdit1 = Spin(this, "SpinEdit1", -360, 360, 0);
    SpinEdit2 = Spin(this, "SpinEdit2", -100, 500, 0);
    SpinEdit3 = Spin(this, "SpinEdit3", -100, 500, 0);
    SpinEdit4 = Spin(this, "SpinEdit4", 1, 60, 1);
    Cb4 = List(this, "Cb4", {"无", "弱", "中", "强"}, std::min<int>(font.nOptimize, 3));
    ComboBox1 = List(this, "ComboBox1", {});
    ComboBox2 = List(this, "ComboBox2", {"实线", "虚线", "点线", "点划线", "双点划线", "内收实线"});
    ComboBox3 =
        List(this, "ComboBox3",
             {"透明", "实线", "水平直线", "垂直直线", "上斜对角线", "下斜对角线", "十字线", "交叉对角线"}, 1);

    // Solid letters with a solid edge have no edge of their own.
    SpinEdit4->setEnabled(false);
    for (const QComboBox* list : {ComboBox2, ComboBox3})
        connect(list, &QComboBox::currentIndexChanged, this, [this] {
            // Matches the starting choice, pen 0 and fill 1, for which the width is disabled.
            SpinEdit4->setEnabled(ComboBox2->currentIndex() != 0 || ComboBox3->currentIndex() != 1);
        });

    const TqzImageVcl& img = *Draft.Document.qzImg;
    Widths = List(this, {}, {width, "0 (不限制行宽)", QString::number(img.PicWidth) + " (画布)"});
    // The widths of other layers are offered too, without the current one and adjustment layers.
    // The captions may follow the number, since LineWidth reads just the leading digits.
    for (int i = 0; i < img.LayerCount; ++i)
        if (i != img.CurrID && !img.Layers[i].IsAdjustment())
            Widths->addItem(QString::number(img.Layers[i].Width()) + " (" + img.Layers[i].nName + ")");
    Widths->setEditable(true);
    Widths->setLineEdit(new TDigitEdit(this));
    Widths->setInsertPolicy(QComboBox::NoInsert);
    Widths->setCompleter(nullptr);
    if (!Draft.IsNew)
        Widths->setEditText(QString::number(font.nMaxWidth));

    // Each start begins the wait anew, so quick typing leads to one preview after the last change.
    timer.setSingleShot(true);
    connect(&timer, &QTimer::timeout, this, [this] {
        if (isVisible())
            Preview();
    });
}

void TTextDialog::showEvent(QShowEvent* event)
{
    TDialog::showEvent(event);
    // A spontaneous event comes from the window system, for example after minimising, and must not
    // move a dialog the user has placed.
    if (event->spontaneous())
        return;
    constexpr int Margin = 40;
    const TForm2& document = Draft.Document;
    const TPoint corner = document.View().Corner();
    const int row = corner.y + document.qzImg->GetZoomY(Draft.Layer().ly);
    // The dialog goes to the half that the text leaves free. The row is in device pixels and the
    // height is not: at a ratio of 2, row 900 is 450, below the middle of a view 800 high, so the
    // dialog goes to the top.
    const bool low = row / devicePixelRatio() > document.View().height() / 2;
    const QRect room = document.Main.geometry();
    move(room.right() - width() - Margin / 4, low ? room.top() + Margin : room.bottom() - height() - Margin);
}

void TTextDialog::AddFontRow()
{
    // Callers update Font first, because FontChosen reads the new value from it.
    const auto chosen = [this](int part) {
        FontChosen(part);
        Changed();
    };
    Cb1 = List(this, "Cb1", {});
    for (const QString& name : FontNames())
        Cb1->addItem(name, name);
    Cb1->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    Cb1->setMinimumContentsLength(14);
    // Connected after the list is filled, so that filling it does not choose a font.
    connect(Cb1, &QComboBox::currentIndexChanged, this, [=, this] {
        Font.Name = Cb1->currentData().toString();
        chosen(fpName);
    });
    CB2 = List(this, "CB2", {});
    for (const TSizeName& size : SizeNames)
        CB2->addItem(size.name);
    for (const int points : {8, 9, 10, 12, 14, 16, 18, 20, 24, 28, 36, 48, 72, 96, 144, 200, 300, 400, 600})
        CB2->addItem(QString::number(points));
    CB2->setEditable(true);
    CB2->setInsertPolicy(QComboBox::NoInsert);
    CB2->setCompleter(nullptr);
    CB2->setMinimumContentsLength(6);
    CB2->setMaxVisibleItems(16);
    connect(CB2, &QComboBox::currentTextChanged, this, [=, this](const QString& text) {
        // While the typed text is no valid size, the last good one stays.
        Font.Size = GetFontSizeEx(text).value_or(Font.Size);
        chosen(fpSize);
    });
    CorBox1 = ColorButton(this, "CorBox1", clBlack, [=, this] {
        Font.Color = CorBox1->SelColor();
        chosen(fpColor);
    });
    QHBoxLayout* const row = InRow({Caption("字体:"), Cb1, Caption("大小:"), CB2, Caption("颜色:"), CorBox1});
    row->setStretch(1, 1);
    const char* const hints[] = {"粗体", "斜体", "下划线", "删除线"};
    for (int i = 0; i < 4; ++i) {
        QToolButton* const button = styles[i] =
            IconButton(this, "SpeedButton" + QString::number(i + 1), hints[i], {});
        QFont look = font();
        look.setBold(i == 0);
        look.setItalic(i == 1);
        look.setUnderline(i == 2);
        look.setStrikeOut(i == 3);
        button->setFont(look);
        button->setText(QChar("BIUS"[i]));
        button->setCheckable(true);
        button->setMinimumSize(24, 24);
        // Clicked comes from the user and not from setChecked, so ShowFont can set the buttons
        // without flipping the style again.
        connect(button, &QToolButton::clicked, this, [=, this] {
            Font.Style ^= 1 << i;
            chosen(fpStyle << i);
        });
        row->addWidget(button);
    }
    Body->addLayout(row);
}

void TTextDialog::ShowFont(const TFont& font)
{
    // Without the blockers, showing the font at the cursor would be taken for a choice and change
    // the text.
    const QSignalBlocker name(Cb1), size(CB2);
    Font = font;
    // A font missing from the list is added, so that looking at a text does not replace its font.
    if (Cb1->findData(font.Name) < 0)
        Cb1->addItem(FontInstalled(font.Name) ? font.Name : font.Name + "(未安装字体)", font.Name);
    Cb1->setCurrentIndex(Cb1->findData(font.Name));
    CB2->setCurrentIndex(CB2->findText(GetFontSizeName(font.Size)));
    // Set after the index, because a size that is not in the list gives index -1 and clears the
    // field.
    CB2->setEditText(GetFontSizeName(font.Size));
    CorBox1->SetSelColor(font.Color);
    for (int i = 0; i < 4; ++i)
        styles[i]->setChecked(font.Style >> i & 1);
}

void TTextDialog::AddEffects(bool keepLast)
{
    const auto add = [&](const QString& text, TTextEffect::TKind kind, const QString& path = {}) {
        ComboBox1->addItem(text, path);
        ComboBox1->setItemData(ComboBox1->count() - 1, int(kind), KindRole);
    };
    add("无特效", TTextEffect::None);
    for (const TContentFile& file : ListContent("LayerStyle", {"*.style"}))
        add(file.Title(), TTextEffect::File, file.Path);
    add("保留现有特效", TTextEffect::Keep);
    // Keep is the last entry at this point, which is why the custom entry is added later. With
    // keepLast an existing text starts on Keep even without effects.
    if (keepLast ? !Draft.IsNew : HasEffects(Draft.Layer()))
        ComboBox1->setCurrentIndex(ComboBox1->count() - 1);
    if (!keepLast)
        add("自定义特效...", TTextEffect::Custom);
}

int TTextDialog::LineWidth() const
{
    static const QRegularExpression leading("^\\s*(\\d+)");
    // "800 (画布)" gives 800. An empty field gives 0, which means no limit.
    return leading.match(Widths->currentText()).captured(1).toInt();
}

void TTextDialog::SetStored(TSpinEdit* field, int value)
{
    // Remembers the exact value beside the field, whose range may not cover it: a width of 80 lies
    // beyond 1 to 60 but is returned by Stored until the field changes. The value is noted after
    // SetValue, as a connection from an earlier call would erase it.
    field->SetValue(value);
    stored[field] = value;
    connect(field, &TSpinEdit::Changed, this, [=, this] { stored.erase(field); });
}

int TTextDialog::Stored(TSpinEdit* field) const
{
    const auto kept = stored.find(field);
    return kept == stored.end() ? field->Value() : kept->second;
}

void TTextDialog::ShowEdge(const TTextEdge& edge)
{
    ComboBox2->setCurrentIndex(GetPenStyleID(edge.pen));
    ComboBox3->setCurrentIndex(GetFillModeID(edge.fill));
    SetStored(SpinEdit4, edge.width);
}

TTextEdge TTextDialog::Edge() const
{
    return {.pen = GetPenStyle(ComboBox2->currentIndex()),
            .width = Stored(SpinEdit4),
            .fill = GetFillMode(ComboBox3->currentIndex())};
}

void TTextDialog::AddRow(std::initializer_list<QWidget*> controls)
{
    const int row = Grid->rowCount();
    for (int column = 0; QWidget * control : controls) {
        const bool last = column + 1 == int(controls.size());
        // The last control takes the remaining columns, so shorter rows end at the same edge. A
        // row must not have more controls than Columns.
        Grid->addWidget(control, row, column, 1, last ? Columns - column : 1);
        ++column;
    }
}

void TTextDialog::AddEditor(QWidget* editor)
{
    editor->setMinimumWidth(540);
    text = editor;
    // The filter sends the focus to text, so that is set first. AddRow needs the Grid made below.
    CB2->installEventFilter(this);
    Body->addWidget(editor, 1);
    Grid = new QGridLayout;
    Grid->setColumnStretch(Columns - 1, 1);
    Body->addLayout(Grid);
}

// Enter in the size field leads back to the text.
bool TTextDialog::eventFilter(QObject* target, QEvent* event)
{
    if (target != CB2 || event->type() != QEvent::KeyPress)
        return false;
    const int key = static_cast<QKeyEvent&>(*event).key();
    if (key != Qt::Key_Return && key != Qt::Key_Enter)
        return false;
    text->setFocus();
    // Swallowed, so that Enter goes no further and cannot press a button of the dialog.
    return true;
}

void TTextDialog::PreviewChanges()
{
    // Finds the controls that exist now; any made later would not be followed.
    for (auto* spin : findChildren<TSpinEdit*>())
        connect(spin, &TSpinEdit::Changed, this, &TTextDialog::Changed);
    for (auto* list : findChildren<QComboBox*>())
        connect(list, &QComboBox::currentTextChanged, this, &TTextDialog::Changed);
    for (auto* box : findChildren<QCheckBox*>())
        connect(box, &QCheckBox::toggled, this, &TTextDialog::Changed);
    // The first preview runs without marking the text as changed.
    timer.start();
}

void TTextDialog::Changed()
{
    changed = true;
    timer.start();
}

QString TTextDialog::Show()
{
    // An existing text that nobody touched is not drawn again, so the layer stays as it was.
    if (!changed && !Draft.IsNew)
        return {};
    // Works on copies, so fields that Read does not set keep their values and a refusal leaves
    // Record alone.
    TkvFont font = Record;
    TqzGraphic graphic = Draft.Layer().nGraphic;
    if (const QString refusal = Read(font, graphic); !refusal.isEmpty())
        return refusal;
    const TTextEffect effect{TTextEffect::TKind(ComboBox1->currentData(KindRole).toInt()),
                             ComboBox1->currentData().toString()};
    if (!Draft.Show(font, graphic, effect, Place()))
        return "内存不足";
    // An empty text is still shown on the draft, and the message matters just to accept and Leave;
    // Preview ignores it.
    return TextOf(font.nText).trimmed().isEmpty() ? "文字内容不能为空！" : "";
}

void TTextDialog::Preview()
{
    constexpr int Noticed = 200; // milliseconds
    std::optional<TBusyCursor> busy;
    // Judged by the preview before: if that took more than 200 milliseconds, this one shows the
    // busy cursor.
    if (slow)
        busy.emplace();
    QElapsedTimer time;
    time.start();
    Show();
    slow = time.hasExpired(Noticed);
}

void TTextDialog::accept()
{
    // A waiting preview is dropped, as Show brings the draft up to date here.
    timer.stop();
    if (const QString refusal = Show(); !refusal.isEmpty()) {
        ShowMessage(this, refusal, QMessageBox::Warning);
        return;
    }
    try {
        // StartingFont reads these values for the next text that is not rich.
        RegWriteValues("Text", {{"FontName", Font.Name}, {"FontSizeText", GetFontSizeName(Font.Size)}});
    } catch (const TSettingsError& error) {
        qWarning("%s", error.what()); // not remembering the font does no harm
    }
    TDialog::accept();
}

void TTextDialog::Leave()
{
    EndComposing(*this);
    // Show is tried first, so that a text that would be refused is given up without a message
    // while the window is closing. An untouched text is rejected too, even a new one.
    if (changed && Show().isEmpty())
        accept();
    else
        reject();
}
}
