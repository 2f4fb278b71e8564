#pragma once

#include "model/document.h"
#include "ui/color_box.h"
#include "ui/dialog.h"

class QTreeWidget;

namespace kvimage
{
// A length typed in pixels, millimetres, centimetres or inches (0 to 3), as pixels. Throws TConvertError.
int PixelsOf(const QString& text, int unit, int dpi);

// New guides: one, or a series at equal distances.
class TForm94 : public TDialog
{
    Q_OBJECT
public:
    explicit TForm94(QWidget* parent);

    // Appends the guides, up to the largest number that a document can have.
    void AddGuides(TqzImageVcl& img) const;
    void SaveValues() const;

private:
    QRadioButton *Rb1, *Rb2;
    QLineEdit *Edit1, *Edit2;
    QComboBox *Cb, *Cb1;
    QCheckBox* CheckBox1;
    TSpinEdit* SpinEdit1;
};

// The list of guides, each with its place and direction, and their look.
class TForm95 : public TDialog
{
    Q_OBJECT
public:
    TForm95(QWidget* parent, const std::vector<TGuide>& guides, int dpi);

    std::vector<TGuide> Guides;
    TColor Color() const { return CorBox->Selected(); }
    int Style() const { return ComboBox1->currentIndex(); }

private:
    QTreeWidget* LV;
    QRadioButton *Rb1, *Rb2;
    QLineEdit* Edit1;
    QComboBox *Cb, *ComboBox1;
    TColorBox* CorBox;
    const int dpi;

    int Row() const;
    void FillList(int row);
    void ShowPlace(int row, const QString& centimetres);
    void ShowGuide();
    void Changed();
    void Remove();
};
}
