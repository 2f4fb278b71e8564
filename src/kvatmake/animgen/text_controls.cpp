/*
 * Provides the controls from which the text dialogs are put together: a font group that yields a
 * TTextLook and the wording, a place group that yields a position, and a view that draws the text
 * over a picture. The groups only announce edits through Changed; the dialog then reads the
 * settings and updates the view. A dialog extends the font group with the parts it needs, and
 * AddMemo must have been called before Text, which reads the box it creates.
 */
#include "animgen/text_controls.h"

#include "animation/pictures.h"
#include "animator/commands.h"
#include "layerstyle/style_file.h"
#include "platform/fonts.h"
#include "ui/color_swatch.h"
#include "ui/content_list.h"
#include "ui/dialog.h"

namespace kvatmake
{
namespace
{
constexpr int MaxTextLength = 2000, MaxFontSize = 10000;

// Sizes go by 1 up to 100 and then by 2 up to 200. Up to 100 the row is the size minus 1, which
// the constructor uses to preselect: size 28 is row 27.
QStringList FontSizes()
{
    QStringList sizes;
    for (int size = 1; size <= 200; size += size < 100 ? 1 : 2)
        sizes << QString::number(size);
    return sizes;
}
}

TFontGroup::TFontGroup(QWidget* parent, const QString& caption, int size)
    : QGroupBox(caption, parent), Cb1(List(this, "Cb1", FontNames())),
      Cb2(List(this, "Cb2", FontSizes(), size - 1)), CorBox(Named(new TColorBox(this, true), "CorBox")),
      rows(new QVBoxLayout(this)), second(new QHBoxLayout)
{
    Cb1->setCurrentText(TFont().Name);
    Cb2->setEditable(true);
    Cb2->setLineEdit(new TDigitEdit(this));
    Cb2->setInsertPolicy(QComboBox::NoInsert);
    // The default completer would extend a typed 2 to a longer size from the list.
    Cb2->setCompleter(nullptr);
    for (QComboBox* list : std::initializer_list<QComboBox*>{Cb1, Cb2, CorBox}) {
        // Without this, the longest font name would set the width of the whole group.
        list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        list->setMinimumContentsLength(list == Cb1 ? 14 : list == Cb2 ? 3 : 6);
    }
    QHBoxLayout* const first =
        InRow({new QLabel("字体:"), Cb1, new QLabel("字号:"), Cb2, new QLabel("字色:"), CorBox});
    first->setStretchFactor(Cb1, 1);
    rows->addLayout(first);
    rows->addLayout(second);
    // Look uses the position of a button as its bit in Font.Style, so the order of the captions
    // matters.
    for (const char* style : {"粗体", "斜体", "下划线", "删除线"}) {
        auto* const button = Named(new QToolButton(this), QString("SpeedButton%1").arg(styles.size() + 1));
        button->setText(style);
        button->setCheckable(true);
        connect(button, &QToolButton::toggled, this, &TFontGroup::ShowFont);
        second->addWidget(button);
        styles.push_back(button);
    }
    // Controls that Add appends later come after this stretch and so stand at the right edge.
    second->addStretch();
    // Font changes go through ShowFont, which updates the text box first and then emits Changed
    // itself.
    connect(Cb1, &QComboBox::currentTextChanged, this, &TFontGroup::ShowFont);
    connect(Cb2, &QComboBox::currentTextChanged, this, &TFontGroup::ShowFont);
    connect(CorBox, &TColorBox::Chosen, this, &TFontGroup::ShowFont);
}

void TFontGroup::Add(QWidget* control)
{
    second->addWidget(control);
}

void TFontGroup::AddStyleList()
{
    Cb4 = List(this, "Cb4", {});
    Cb4->addItem("标准（无特效）", NullStyle());
    for (const TContentFile& style : ListContent("LayerStyle", {"*.style"}, TContentOf::Program))
        Cb4->addItem(style.Title(), style.Path);
    // Connected after the list is filled, so that inserting the entries does not announce changes.
    connect(Cb4, &QComboBox::currentIndexChanged, this, &TFontGroup::Changed);
    Add(new QLabel("文字效果:"));
    Add(Cb4);
}

void TFontGroup::AddSmoothing(const QString& name, const QString& caption)
{
    Add(smoothing = Check(this, name, caption, true));
    connect(smoothing, &QCheckBox::toggled, this, &TFontGroup::Changed);
}

QPlainTextEdit* TFontGroup::AddMemo(const QString& text)
{
    Memo1 = Named(new QPlainTextEdit(text, this), "Memo1");
    Memo1->setLineWrapMode(QPlainTextEdit::NoWrap);
    Memo1->setTabChangesFocus(true);
    Memo1->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored);
    rows->addWidget(Memo1, 1);
    connect(Memo1, &QPlainTextEdit::textChanged, this, &TFontGroup::Changed);
    // Earlier calls found no box to style, so the current font and colours are applied now.
    ShowFont();
    return Memo1;
}

void TFontGroup::ShowFont()
{
    // With an invalid size the box keeps its last font, but Changed is still emitted below.
    if (const auto look = Look(); look && Memo1) {
        Memo1->setFont(FontOf(look->Font));
        // One line of a large font must still be readable.
        Memo1->setMinimumHeight(std::clamp(Memo1->fontMetrics().height() + 12, 70, 150));
        QPalette colors = Memo1->palette();
        colors.setColor(QPalette::Text, QColorOf(look->Font.Color));
        colors.setColor(QPalette::Base, GroundOfText(look->Font.Color));
        Memo1->setPalette(colors);
        Memo1->viewport()->setPalette(colors); // under a style sheet, children do not inherit it
    }
    emit Changed();
}

std::optional<TTextLook> TFontGroup::Look() const
{
    // A look without a smoothing box is smooth, and without a style list it has no style file. An
    // empty size field converts to 0, which the range check at the end rejects.
    TTextLook look{
        {.Name = Cb1->currentText(), .Size = Cb2->currentText().toInt(), .Color = CorBox->Selected()},
        !smoothing || smoothing->isChecked(),
        Cb4 ? Cb4->currentData().toString() : QString()};
    // The first button gives 1, the second 2, the third 4 and the fourth 8; the first and third
    // together make 5.
    for (std::size_t bit = 0; bit < styles.size(); ++bit)
        look.Font.Style |= styles[bit]->isChecked() << bit;
    return look.Font.Size >= 1 && look.Font.Size <= MaxFontSize ? std::optional(look) : std::nullopt;
}

// Look fails silently and suits live redrawing; this one tells the user what is wrong and is meant
// for the moment the settings are used.
std::optional<TTextLook> TFontGroup::CheckedLook()
{
    const auto look = Look();
    if (!look)
        Refuse(Cb2, "请输入正确的字号，例如 28。");
    return look;
}

QString TFontGroup::Text() const
{
    // Cut by whole code points: in UTF-16 the limit could fall between the two halves of an emoji
    // and leave a broken character.
    const std::u32string text = Memo1->toPlainText().toStdU32String();
    return QString::fromStdU32String(text.substr(0, MaxTextLength));
}

TPlaceGroup::TPlaceGroup(QWidget* parent)
    : QGroupBox("文字位置", parent), Rb1(Radio(this, "Rb1", "位置排列:", true)),
      Cb3(List(this, "Cb3",
               {"顶部", "左上角", "左边", "左下角", "底部", "右下角", "右边", "右上角", "正中央"}, 8)),
      Rb2(Radio(this, "Rb2", "自定义位置(像素):")), SpinEdit3(Spin(this, "SpinEdit3", 0, 0, 0)),
      SpinEdit4(Spin(this, "SpinEdit4", 0, 0, 0))
{
    auto* const grid = new QGridLayout(this);
    grid->addWidget(Rb1, 0, 0);
    grid->addWidget(Cb3, 0, 1);
    grid->addWidget(Rb2, 1, 0, 1, 2);
    grid->addWidget(new QLabel("左边距:"), 2, 0, Qt::AlignRight);
    grid->addWidget(SpinEdit3, 2, 1);
    grid->addWidget(new QLabel("上边距:"), 3, 0, Qt::AlignRight);
    grid->addWidget(SpinEdit4, 3, 1);
    grid->setRowStretch(4, 1);
    // One of the two buttons is always on, so watching Rb1 alone reports a switch in either
    // direction.
    connect(Rb1, &QRadioButton::toggled, this, &TPlaceGroup::Changed);
    connect(Cb3, &QComboBox::currentIndexChanged, this, &TPlaceGroup::Changed);
    connect(Cb3, &QComboBox::activated, Rb1, &QRadioButton::click);
    for (TSpinEdit* edit : {SpinEdit3, SpinEdit4}) {
        // Slots run in the order of connection: Rb2 is already checked when Changed makes the
        // dialog ask for the place.
        connect(edit, &TSpinEdit::Changed, Rb2, &QRadioButton::click);
        connect(edit, &TSpinEdit::Changed, this, &TPlaceGroup::Changed);
    }
}

TPoint TPlaceGroup::Place(TSize text, TSize picture) const
{
    constexpr int far = 1 << 28; // sums of positions and sizes must not overflow
    // A typed 2000000000 becomes 268435456, far outside any picture but still harmless in
    // additions.
    if (Rb2->isChecked())
        return {std::clamp(SpinEdit3->Value(), -far, far), std::clamp(SpinEdit4->Value(), -far, far)};
    // Placed counts the centre as 0 and the top as 8; in this list it is the other way round.
    const int entry = Cb3->currentIndex();
    // Entry 0, the top, becomes 8 and entry 8, the centre, becomes 0; entries 1 to 7 mean the same
    // in both.
    return Placed(entry % 8 == 0 ? 8 - entry : entry, text, picture);
}

void TPlaceGroup::SetPlace(TPoint place)
{
    {
        // Setting the button and both fields would emit Changed several times, once with the new x
        // and the old y. The blocker ends with this scope, so the single signal below gets
        // through.
        const QSignalBlocker once(this);
        Rb2->setChecked(true);
        SpinEdit3->SetValue(place.x);
        SpinEdit4->SetValue(place.y);
    }
    emit Changed();
}

TTextView::TTextView(QWidget* parent, const TBitmap& background) : TPictureView(parent), Text(background)
{
    setObjectName("qzImg");
    setFrameShape(StyledPanel);
    // The view only points to the image, which Text owns, so drawing into Text.qzImg is enough to
    // change what is shown here.
    SetImage(Text.qzImg.get());
}

void TTextView::SetText(const QString& txt, const TTextLook& look)
try {
    Text.SetText(txt, look);
} catch (const std::bad_alloc&) { // OK draws it again and reports the failure
}

void TTextView::Compose()
{
    // Changes to the text, its position or its style become visible only through this call: the
    // shown bitmap must be rebuilt before Refresh paints it.
    Text.qzImg->UpdateShowBmp();
    Refresh();
}
}
