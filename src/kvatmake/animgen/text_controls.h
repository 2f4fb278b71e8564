#pragma once
// What the dialogs for texts are made of.

#include "animgen/text_renderer.h"
#include "ui/color_box.h"
#include "ui/controls.h"
#include "ui/picture_view.h"

#include <QGroupBox>
#include <QPlainTextEdit>

namespace kvatmake
{
// A group with font, size and colour in its first row and the four style buttons in its second.
class TFontGroup : public QGroupBox
{
    Q_OBJECT
public:
    TFontGroup(QWidget* parent, const QString& caption, int size);

    // These add controls in the order of the calls, AddMemo below the rows and the others to the second row.
    void AddStyleList();
    void AddSmoothing(const QString& name, const QString& caption);
    void Add(QWidget* control);
    QPlainTextEdit* AddMemo(const QString& text); // Memo1, shown in the chosen font

    // Empty while the font size is invalid. CheckedLook then also tells the user.
    std::optional<TTextLook> Look() const;
    std::optional<TTextLook> CheckedLook();
    QString Text() const; // of the memo, at most 2000 characters

signals:
    void Changed(); // the look or the text

private:
    void ShowFont();

    QComboBox *const Cb1, *const Cb2;
    TColorBox* const CorBox;
    std::vector<QToolButton*> styles; // in the order of their bits
    QComboBox* Cb4 = nullptr;
    QCheckBox* smoothing = nullptr;
    QPlainTextEdit* Memo1 = nullptr;
    QVBoxLayout* const rows;
    QHBoxLayout* const second;
};

// "文字位置": an alignment or a position in pixels.
class TPlaceGroup : public QGroupBox
{
    Q_OBJECT
public:
    explicit TPlaceGroup(QWidget* parent);

    TPoint Place(TSize text, TSize picture) const;
    void SetPlace(TPoint place);

signals:
    void Changed();

private:
    QRadioButton* const Rb1;
    QComboBox* const Cb3;
    QRadioButton* const Rb2;
    TSpinEdit *const SpinEdit3, *const SpinEdit4;
};

// Shows a styled text on its picture at 100 %.
class TTextView : public TPictureView
{
public:
    TTextView(QWidget* parent, const TBitmap& background);

    void SetText(const QString& txt, const TTextLook& look); // ignores a text that cannot be drawn
    void Compose();                                          // shows the changes

    TStyledText Text;
};
}
