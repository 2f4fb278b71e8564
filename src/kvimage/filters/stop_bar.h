#pragma once
// The bar of the gradient editor: a preview, and below it a marker for each colour stop.

#include "formats/gradient_file.h"

#include <QWidget>

namespace kvimage
{
// A marker: an arrow head, black while it is selected, over a box in the colour of its stop.
class TPtImage : public QWidget
{
    Q_OBJECT
public:
    TPtImage(QWidget* parent, TColor color);

    TColor SelColor() const { return FCor; }
    void SetSelColor(TColor color);
    void SetPtColor(TColor color);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    TColor FCor, fPtCor = clWhite;
};

// The first and the last stop are fixed; a click below the preview adds one of up to 50 between them.
class TStopBar : public QWidget
{
    Q_OBJECT
public:
    explicit TStopBar(QWidget* parent);

    TGradient Stops() const;
    // Fewer than 2 stops give black to white; of too many, the last one and those that fit before it count.
    void Load(const TGradient& stops);

    // The selected stop.
    bool IsInner() const;
    TColor Color() const { return selObj->SelColor(); }
    void SetColor(TColor color);
    double Percent() const;
    void SetPercent(double percent); // as far as its neighbours allow
    void Delete();                   // only an inner one

signals:
    void Selected();
    void DoubleClicked();

protected:
    bool eventFilter(QObject* target, QEvent* event) override;

private:
    TPtImage* Insert(int left, TColor color);
    void Mark(TPtImage* marker);
    void Select(TPtImage* marker);
    int Spaced(const TPtImage* marker, int left) const;
    void AddStop(int x);
    void MarkerEvent(TPtImage* marker, const QMouseEvent& event);

    QWidget *PaintBox1, *Label1, *Shape1;
    QList<TPtImage*> CorPts; // from left to right, the fixed ones included
    TPtImage* selObj = nullptr;
    bool dn = false; // a marker is dragged
    int lx = 0;      // where it is held
};
}
