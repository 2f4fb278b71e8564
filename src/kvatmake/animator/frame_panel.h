/*
 * Declares the panel that edits the selected frame through references to the main form and the
 * strip, both of which must outlive it.
 */
#pragma once

#include "ui/color_swatch.h"
#include "ui/controls.h"

namespace kvatmake
{
class TForm1;
class TFrameStrip;
struct TAmnrcd;

// The properties of the selected frame. Its edits record no snapshot.
class TFramePanel : public QWidget
{
public:
    TFramePanel(TForm1& main, TFrameStrip& strip);

    // Needed after another frame or document becomes active, as the panel keeps no copy.
    void UpdateInfo();

private:
    void LayOut();
    void Edit1Exit();
    template <class T> void Store(T TAmnrcd::*field, T value);

    TForm1& main;
    TFrameStrip& strip;
    QLineEdit* const Edit1;
    QComboBox *const Cb1, *const Cb2;
    QCheckBox *const Ck1, *const Ck2;
    TPBColor* const PBColor1;
    TSpinEdit *const SpinEdit1, *const SpinEdit2;
};
}
