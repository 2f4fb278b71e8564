#pragma once

#include "codecs/jpeg.h"
#include "ui/dialog.h"
#include "ui/slider_row.h"

namespace kvimage
{
// Quality of a JPEG picture, with the picture as it will be and the size of its file.
class TForm11 : public TDialog
{
    Q_OBJECT
public:
    // The picture must outlive the dialog.
    TForm11(QWidget* parent, const TBitmap& picture, int dpi, int quality, bool exif);

    TJpegOptions Options() const; // without the camera data
    bool KeepExif() const { return CheckBox2->isChecked(); }

protected:
    void showEvent(QShowEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;

private:
    void DoChange();

    const TBitmap& Img;
    const int DPI;
    TSliderRow* TB;
    QLabel *Label1, *Image1;
    QCheckBox *CheckBox1, *CheckBox2;
};

// The quality that a setting remembers.
int LastQuality(const QString& setting);
void KeepQuality(const QString& setting, int quality);

// Bytes as kilobytes with one decimal, cut off.
QString GetKB(qint64 Value);
}
