#pragma once

#include "platform/color_chart.h"
#include "shell/palette.h"

class QListWidget;
class TColorBox;

namespace kvimage
{
class TForm1;

// The palette of recently used colours, new adjustment layers and layer styles.
class TCor : public TPaletteWindow
{
    Q_OBJECT
public:
    explicit TCor(TForm1& main);

    TCustomColors CustomCors = ChartColors();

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
};
}
