#pragma once
// Dialogs and commands that reshape the selection.

#include "model/document.h"
#include "ui/dialog.h"
#include "ui/slider_row.h"

namespace kvimage
{
// The edge of any selection, as a mask: wider by some pixels or, with a negative amount, narrower; soft; with
// round corners.
bool GrowMask(TqzImageVcl& img, int amount);
bool FeatherMask(TqzImageVcl& img, double radius);
bool RoundMask(TqzImageVcl& img, int size);

// 扩展选区, 收缩选区
class TForm46 : public TDialog
{
    Q_OBJECT
public:
    TForm46(QWidget* parent, bool grow);
    int Amount() const { return SpinEdit1->Value(); }

private:
    TSpinEdit* SpinEdit1;
};

// 羽化选区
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

// 设置选区圆角: one size for a mask.
class TForm65 : public TDialog
{
    Q_OBJECT
public:
    TForm65(QWidget* parent, bool mask, TSize size);
    TSize Size() const { return {SpinEdit1->Value(), SpinEdit2->Value()}; }

private:
    TSpinEdit *SpinEdit1, *SpinEdit2;
};

// 旋转选区
class TForm34 : public TDialog
{
    Q_OBJECT
public:
    explicit TForm34(QWidget* parent);
    int Angle() const { return TB->Value(); }

private:
    TSliderRow* TB;
};

// 放大或缩小选区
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
