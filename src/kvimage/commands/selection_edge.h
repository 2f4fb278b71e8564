#pragma once
// Dialogs and commands that reshape the selection.

#include "model/document.h"
#include "ui/dialog.h"
#include "ui/rows.h"

namespace kvimage
{
// These turn the selection into a mask and grow it (a negative amount shrinks it), feather it or round its
// corners.
bool GrowMask(TqzImageVcl& img, int amount);
bool FeatherMask(TqzImageVcl& img, double radius);
bool RoundMask(TqzImageVcl& img, int size);
// A mask that covers the edge of another one on both sides, about as wide as asked.
TSelRgn EdgeRing(const TSelRgn& sel, int width, int threads);

// Asks by how many pixels to expand or contract the selection.
class TForm46 : public TDialog
{
    Q_OBJECT
public:
    TForm46(QWidget* parent, bool grow);
    int Amount() const { return SpinEdit1->Value(); }

private:
    TSpinEdit* SpinEdit1;
};

// Asks for the feather radius.
class TForm55 : public TDialog
{
    Q_OBJECT
public:
    explicit TForm55(QWidget* parent);
    double Radius() const; // 0.6 to 200

private:
    void Step(int way);
    QLineEdit* Edit1;
};

// Asks for the size of the selection's round corners; a mask takes only one value.
class TForm65 : public TDialog
{
    Q_OBJECT
public:
    TForm65(QWidget* parent, bool mask, TSize size);
    TSize Size() const { return {SpinEdit1->Value(), SpinEdit2->Value()}; }

private:
    TSpinEdit *SpinEdit1, *SpinEdit2;
};

// Asks for the angle by which to rotate the selection.
class TForm34 : public TDialog
{
    Q_OBJECT
public:
    explicit TForm34(QWidget* parent);
    int Angle() const { return TB->Value(); }

private:
    TSliderRow* TB;
};

// Asks for the percentage by which to scale the selection.
class TForm115 : public TDialog
{
    Q_OBJECT
public:
    explicit TForm115(QWidget* parent);
    QString Percent() const { return Edit1->text(); }

private:
    QLineEdit* Edit1;
};
}
