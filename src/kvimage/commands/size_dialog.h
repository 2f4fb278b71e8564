#pragma once
// What the dialogs for the size of the picture, the canvas and a layer share.

#include "model/size.h"
#include "ui/dialog.h"
#include "ui/rows.h"

#include <array>
#include <optional>

namespace kvimage
{
// To the nearest whole number with halves to even, and with halves up. Both keep values beyond 32 bits.
double Nearest(double value);
double NearestUp(double value);
// Turns both sides into a size. A side beyond 32 bits becomes the largest number, for which no memory is
// enough. Shows a message and returns nothing when a side is under one pixel.
std::optional<TSize> CheckedSize(QWidget* parent, double width, double height);

// The resampling methods in the order of their numbers; the best one is chosen.
QComboBox* ZoomMethodList(QWidget* parent, const QString& lastcaption);

// `Edit1` and `Edit2` for width and height, their units `Cb1` and `Cb2`, and the ratio lock `Ck2`. OK is
// refused until they give a size.
class TSizeDialog : public TDialog
{
public:
    TSize Size; // after OK

protected:
    enum TUnit
    {
        Pixels,
        Percent,
        Centimetres
    };
    struct TSide
    {
        QLineEdit* Edit;
        QComboBox* Unit;
        int Old; // in pixels
    };

    // A resolution of 0 offers no centimetres.
    TSizeDialog(QWidget* parent, const QString& name, const QString& caption, TSize old, int dpi);
    void AddSizeRows(TRows& rows);

    // Side 0 is the width, side 1 the height.
    virtual void SideChanged(int side) { FollowRatio(side); }
    virtual QString PercentText(double percent) const;
    void FollowRatio(int side);                        // the other side follows while the ratio is locked
    std::optional<double> PixelsOf(int side) const;    // not rounded
    void Write(QLineEdit* field, const QString& text); // sets the text without running the rules of OnEdit
    // Runs the rule whenever the field changes, unless the dialog writes it.
    void OnEdit(QLineEdit* field, const std::function<void()>& rule);
    void accept() override;

    const std::array<TSide, 2> sides;
    QCheckBox* const Ck2;

private:
    QString SideText(int side, double ratio) const;

    const int dpi;
    bool writing = false;
};
}
