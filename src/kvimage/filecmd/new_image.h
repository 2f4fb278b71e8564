#pragma once

#include "ui/dialog.h"

#include <optional>

namespace kvimage
{
// What a new image is made of.
struct TNewImage
{
    enum TBackground
    {
        White,
        BackColor,
        Transparent,
        Picture
    };

    QString Width = "400", Height = "300"; // as typed
    int WidthUnit = 0, HeightUnit = 0;     // 0 pixels, 1 centimetres, 2 inches, 3 millimetres
    int DPI = 96;
    int Background = White;
    QString BackImage = {}; // a path

    friend bool operator==(const TNewImage&, const TNewImage&) = default;
};

// Nothing for a text that is no number. Less than half a pixel is 0.
std::optional<int> LengthInPixels(const QString& text, int unit, int dpi);
QString LengthInUnit(int pixels, int unit, int dpi);

// Presets: named choices, shipped and the user's own. False when they cannot be written.
QStringList PresetNames();
std::optional<TNewImage> FindPreset(const QString& name,
                                    const TNewImage& missing); // for values that it lacks
bool SavePreset(const QString& name, const TNewImage& image);
bool DeletePreset(const QString& name);

// Size, resolution and background of a new image.
class TfrmNew : public TDialog
{
    Q_OBJECT
public:
    TfrmNew(QWidget* parent, const TNewImage& image);

    TNewImage Values() const;
    QString SizeText() const;                          // such as "10 x 15 厘米"
    void AskSizeOnly();                                // hides resolution, background and template
    bool FromTemplate() const { return fromtemplate; } // the user prefers a template
    void accept() override;

private:
    void Show(const TNewImage& image);
    void Measure();
    void ChooseUnit(int chosen);
    void ChoosePicture();
    void RefNewList(const QString& selected);
    void AddPreset();
    void RemovePreset();

    QLineEdit *Edit1, *Edit2;
    QComboBox *Cb1, *CB2, *Cb3;
    TSpinEdit* SpinEdit1;
    QRadioButton* Rb[4];
    QPushButton* Label8;    // the background picture; its hint is the path
    int oldw = 0, oldh = 0; // in pixels
    int unit = 0;           // in which they are shown
    bool fromtemplate = false;
};
}
