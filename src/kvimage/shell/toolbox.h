#pragma once

#include "platform/colors.h"
#include "shell/palette.h"

#include <QHash>

class QMenu;
class QToolButton;
class TPBColor;

namespace kvimage
{
class TForm1;

// The toolbox: the tools in columns, the two colours below them.
class TTools : public TPaletteWindow
{
    Q_OBJECT
public:
    explicit TTools(TForm1& main);

    int ToolCode() const { return toolcode; }
    // Chooses a tool as its button does. Codes without a button are only set.
    void SetToolCode(int code);

    TColor ForeColor() const;
    TColor BackColor() const;
    void SetForeColor(TColor color);
    void SetBackColor(TColor color); // also of the active document, unless its background is transparent
    void SwapColors();

    // For each shortcut letter, the tool of its group that was chosen last.
    uint8_t SelShapeIndex = 0, LassoIndex = 0, DrawShapeIndex = 0, GradientIndex = 0, LightIndex = 0;

protected:
    bool event(QEvent* event) override;

private:
    void MakeButtons(QWidget* parent);
    QWidget* MakeColors(QWidget* parent);
    void Click(QToolButton* button);
    void BeforeDraw();
    void Press(int code);
    void Remember(int code);
    void PrepareOptions(int code);
    void FrCorPanelClick();
    void BkCorPanelClick();

    TForm1& main;
    int toolcode = 0;
    int fold1 = -1;                   // spacing that the eraser remembers
    int totitle = 0;                  // from the spot where a drag began up to the title, in pixels
    bool customcolors = false;        // the colour dialog has been given the colours of the colour table
    QHash<int, QToolButton*> buttons; // by tool code
    TPBColor *FrCor, *BkCor;
};
}
