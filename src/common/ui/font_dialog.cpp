/*
 * Lets the user edit a font and see a sample of it. The controls hold the state: Font() reads a
 * new TFont from them, both for the sample after each change and for the result. The caller's font
 * is written only when the dialog is accepted.
 */
#include "ui/font_dialog.h"

#include "platform/fonts.h"
#include "ui/color_dialog.h"
#include "ui/dialog.h"
#include "ui/rows.h"

namespace
{
class TFontDialog : public TDialog
{
public:
    TFontDialog(QWidget* parent, const TFont& font)
        : TDialog(parent, "字体"), name(List(this, "FontName", FontNames())),
          size(Spin(this, "FontSize", 1, 1000, font.Size)),
          color(ColorButton(this, "FontColor", font.Color, [this] { ShowSample(); }))
    {
        setObjectName("FDL");
        // A font that is not in the list is added, so that opening the dialog does not replace it.
        // The item's data keeps the bare name, as its text may carry a remark.
        if (name->findText(font.Name) < 0)
            name->addItem(FontInstalled(font.Name) ? font.Name : font.Name + "(未安装字体)", font.Name);
        // A search without a match gives -1, so the larger number is the one that was found, by
        // text or by data.
        name->setCurrentIndex(std::max(name->findText(font.Name), name->findData(font.Name)));
        for (const char* style : {"粗体", "斜体", "下划线", "删除线"}) {
            // The number of boxes made so far is the bit of the next one. A style of 5 (binary
            // 0101) checks the first and the third.
            styles << Check(this, QString("FontStyle%1").arg(styles.size() + 1), style,
                            font.Style >> styles.size() & 1);
            connect(styles.last(), &QCheckBox::toggled, this, &TFontDialog::ShowSample);
        }
        auto* const rows = new TRows(this, Body);
        rows->Add("Label1", "字体:", {name});
        rows->Add("Label2", "大小:", {size, new QLabel("  颜色:"), color});
        rows->Add("Label3", "字形:", {styles[0], styles[1], styles[2], styles[3]});
        sample->setFrameShape(QFrame::StyledPanel);
        sample->setAlignment(Qt::AlignCenter);
        sample->setAutoFillBackground(true);
        sample->setFixedHeight(90);
        // The width of the sample text is ignored, so a wide or large font cannot stretch the
        // dialog.
        sample->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
        Body->addWidget(sample);
        connect(name, &QComboBox::currentIndexChanged, this, &TFontDialog::ShowSample);
        connect(size, &TSpinEdit::Changed, this, &TFontDialog::ShowSample);
        // The lists and boxes were filled before their signals were connected, so the first sample
        // is asked for here.
        ShowSample();
    }

    TFont Font() const
    {
        const QVariant unlisted = name->currentData();
        TFont font{.Name = unlisted.isValid() ? unlisted.toString() : name->currentText(),
                   .Size = size->Value(),
                   .Color = color->SelColor()};
        // The same order of bits as in the constructor; moving a box there changes the meaning of
        // the stored style.
        for (int bit = 0; bit < styles.size(); ++bit)
            font.Style |= styles[bit]->isChecked() << bit;
        return font;
    }

private:
    void ShowSample()
    {
        QPalette colors = palette();
        colors.setColor(QPalette::WindowText, QColorOf(color->SelColor()));
        colors.setColor(QPalette::Window, GroundOfText(color->SelColor()));
        sample->setPalette(colors);
        sample->setFont(FontOf(Font()));
    }

    QComboBox* const name;
    TSpinEdit* const size;
    TPBColor* const color;
    QList<QCheckBox*> styles; // in the order of their bits
    QLabel* const sample = Text(this, "Sample", "文字示例 AaBb 123");
};
}

bool ChooseFont(QWidget* parent, TFont& font)
{
    TFontDialog dialog(parent, font);
    if (ShowDialog(dialog) != QDialog::Accepted)
        return false;
    font = dialog.Font();
    return true;
}
