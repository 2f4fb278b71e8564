#pragma once

#include "platform/colors.h"
#include "shell/palette.h"

#include <array>

class QListWidget;
class TColorBox;

namespace kvimage
{
class TForm1;

// Recently used colours, new adjustment layers and the layer styles.
class TCor : public TPaletteWindow
{
    Q_OBJECT
public:
    explicit TCor(TForm1& main);

    // Entry 0 is the latest colour; the last entry is only kept in the file.
    std::array<TColor, 81> CustomCors;

    void AddCustomColor(TColor value);
    void Select(TColor color); // in the colour box
    void LoadCustomColor();
    void SaveCustomColor() const;
    void UpdateStyleFileList();

private:
    QWidget* MakeColors();
    QWidget* MakeAdjustments();
    QWidget* MakeStyles();
    void ApplyStyle(int row);

    TForm1& main;
    TColorBox* ColorBox1;
    QWidget* PaintBox1;
    QListWidget* ListBox1;
    QString oldStylePath;
};
}
