#pragma once

#include "platform/colors.h"

#include <QColor>
#include <QWidget>

inline QColor QColorOf(TColor color)
{
    return {RedOf(color), GreenOf(color), BlueOf(color)};
}
// The background for a text of this colour: white, or grey when the text is too light for white.
inline QColor GroundOfText(TColor color)
{
    return LumaOf(PixelOf(color)) > 200 ? Qt::darkGray : Qt::white;
}
inline TColor ColorOf(const QColor& color)
{
    return ColorOf(color.red(), color.green(), color.blue());
}
// RRGGBB
inline QString WebColor(TColor color)
{
    return QColorOf(color).name().mid(1).toUpper();
}

// Shows one colour.
class TPBColor : public QWidget
{
    Q_OBJECT
public:
    explicit TPBColor(QWidget* parent, TColor color = clWhite) : QWidget(parent), color(color) {}

    TColor SelColor() const { return color; }
    void SetSelColor(TColor value);

signals:
    void Clicked();

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    TColor color;
};
