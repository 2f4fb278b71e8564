#pragma once
// The dialogs of the text tools, and what they share.

#include "text3d/text_layers.h"
#include "texttools/text_draft.h"
#include "ui/color_swatch.h"
#include "ui/dialog.h"

#include <QTimer>

#include <array>
#include <map>

namespace kvimage
{
// `width` is a line width that the list offers first: "120 (当前坐标距边缘距离)".
void RunPlainTextDialog(TTextDraft draft, const QString& width); // TForm7, modal
void OpenRichTextDialog(TTextDraft draft, const QString& width); // TFormAddText; returns at once
// TForm96: the user places the letters. False when it is cancelled.
bool DrawFreeLetters(QWidget* parent, const TBitmap& picture, const TkvFont& font,
                     std::vector<TFreeLetter>& placed);
std::vector<QSizeF> FreeLetterBoxes(const TkvFont& font);
// Writes the places; letters without one follow the last, or begin at `start`.
void PlaceFreeLetters(TkvFont& font, const std::vector<TFreeLetter>& placed, TPoint start);

// Negative sizes are pixels, the others points. No value for a text that is no size.
std::optional<int> GetFontSizeEx(const QString& text);
QString GetFontSizeName(int size);
// The record of an empty text. Plain text starts in the font that was used last.
TkvFont StartingFont(TColor color, bool rich);

// The font row on top, the controls that both dialogs have, the preview and the checks at OK.
class TTextDialog : public TDialog
{
public:
    void accept() override;

protected:
    enum TFontPart
    {
        fpName = 1,
        fpSize = 2,
        fpColor = 4,
        fpStyle = 8, // shifted left by the number of the style's button
        fpAll = 255
    };

    TTextDialog(QWidget* parent, const QString& caption, TTextDraft draft, const QString& width);

    void showEvent(QShowEvent* event) override; // in a corner, clear of the text
    bool eventFilter(QObject* target, QEvent* event) override;

    // Fills the records from the controls. Returns a message when they cannot be used, else an empty text.
    virtual QString Read(TkvFont& font, TqzGraphic& graphic) = 0;
    // Where the text begins, unless the layer stays where it is.
    virtual std::optional<TPoint> Place() const { return {}; }
    virtual void FontChosen(int /*parts*/) {}
    virtual void Preview();
    // Call it when the document closes. It keeps a text that the user has changed, and so asks about it.
    void Leave();
    void Changed();
    void PreviewChanges(); // watches all controls; call it when they are complete

    void ShowFont(const TFont& font);
    void AddEffects(bool keepLast);
    // A field keeps a stored value, even one beyond its range, until the user changes it.
    void SetStored(TSpinEdit* field, int value);
    int Stored(TSpinEdit* field) const;
    int LineWidth() const;
    void ShowEdge(const TTextEdge& edge);
    TTextEdge Edge() const;          // without a background
    void AddEditor(QWidget* editor); // with the grid below it
    // Adds a row to the grid; its last control takes the remaining width.
    void AddRow(std::initializer_list<QWidget*> controls);
    QLabel* Caption(const QString& text) { return new QLabel(text, this); }

    static constexpr int Columns = 8;
    QGridLayout* Grid = nullptr;
    TTextDraft Draft;
    TkvFont Record;                                              // also holds what no control shows
    TFont Font;                                                  // as the font row shows it
    QComboBox *Cb1, *CB2;                                        // its name and size
    TSpinEdit *SpinEdit1, *SpinEdit2, *SpinEdit3, *SpinEdit4;    // angle, letter and line spacing, edge width
    QComboBox *Cb4, *ComboBox1, *ComboBox2, *ComboBox3, *Widths; // smoothing, effect, edge, fill

private:
    void AddFontRow();
    QString Show();

    TPBColor* CorBox1;
    QWidget* text = nullptr; // the editor
    std::array<QToolButton*, 4> styles;
    QTimer timer;
    bool slow = false; // the last preview took long
    std::map<TSpinEdit*, int> stored;
    bool changed = false; // by the user; before that a text keeps every pixel
};
}
