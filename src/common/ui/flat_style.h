#pragma once

#include <QProxyStyle>

// Qt's Fusion style with flat title bars and frames for the document windows, and with our own icons.
class TFlatStyle : public QProxyStyle
{
public:
    TFlatStyle() : QProxyStyle("Fusion") {}

    // Labels, message boxes and hints take their texts as they stand: the name of a layer or a file could
    // hold markup that loads other files. Only a label that asks for it shows formats and links.
    void polish(QWidget* widget) override;
    using QProxyStyle::polish;

    QSize sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& contents,
                           const QWidget* widget) const override;
    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                            const QWidget* widget) const override;
    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override;
    QIcon standardIcon(StandardPixmap which, const QStyleOption* option,
                       const QWidget* widget) const override;
};
