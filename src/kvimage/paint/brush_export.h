#pragma once
// The picture of the document becomes a brush style: a sheet of equal cells and its settings.

#include "platform/bitmap.h"
#include "ui/dialog.h"

namespace kvimage
{
// The cell to propose for a picture of this size.
TSize ProposedCell(int width, int height);
// True when more than a few pixels are transparent. Such a brush keeps its own colours.
bool HasAlpha(const TBitmap& picture);
// Writes the sheet in grey, or in colours with alpha.
bool SaveBrushSheet(const TBitmap& picture, bool grey, const QString& file);

// Asks for the name and the settings of a new brush style.
class TForm90 : public TDialog
{
    Q_OBJECT
public:
    TForm90(QWidget* parent, TBitmap picture); // 32 bits

    void accept() override; // saves

private:
    void ShowCells();
    bool SaveSettings(const QString& file) const;

    const TBitmap tmpbmp;
    QLabel *Image1, *Label6;
    TSpinEdit *SpinEdit1, *SpinEdit2, *SpinEdit3, *SpinEdit4, *SpinEdit5, *SpinEdit6, *SpinEdit7, *SpinEdit8,
        *SpinEdit9;
    QCheckBox *Ck1, *Ck2, *Ck3, *Ck4, *Ck5;
    QComboBox* Cb1;
};
}
