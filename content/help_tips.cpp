// A picture for each tool or command whose use nobody guesses. The user sees it once.

#include "content.h"

#include "platform/settings.h"

#include <QDir>
#include <QImage>
#include <QPainter>

#include <stdexcept>

namespace
{
constexpr QSize Size{420, 250};
const QColor Ink(0x2B, 0x33, 0x3B), Blue(0x2F, 0x80, 0xD0), Orange(0xF0, 0x8C, 0x2E), Paper(0xF1, 0xF5, 0xF9);

void Write(QPainter& painter, const QRectF& box, const QString& text, const QColor& color, int size,
           Qt::Alignment align = Qt::AlignCenter)
{
    QFont font("Noto Sans CJK SC");
    font.setPixelSize(size);
    painter.setFont(font);
    painter.setPen(color);
    painter.drawText(box, int(align) | Qt::TextWordWrap, text);
}

// A place where the user presses the button.
void Step(QPainter& painter, QPointF at, int number)
{
    painter.setPen(QPen(Qt::white, 2));
    painter.setBrush(Orange);
    painter.drawEllipse(at, 11, 11);
    Write(painter, {at - QPointF(11, 12), QSizeF(22, 22)}, QString::number(number), Qt::white, 13);
}

void Corners(QPainter& painter, const QPen& outline)
{
    const QPolygonF corners{{95, 120}, {135, 40}, {255, 28}, {315, 85}, {235, 140}};
    painter.setPen(outline);
    painter.setBrush(QColor(0xD6, 0xE8, 0xFA));
    painter.drawPolygon(corners);
    for (int i = 0; i < corners.size(); i++)
        Step(painter, corners[i], i + 1);
    Write(painter, {250, 132, 44, 20}, "双击", Ink, 13);
}

void PolygonLasso(QPainter& painter)
{
    Corners(painter, QPen(Ink, 1.5, Qt::DashLine));
}

void Polygon(QPainter& painter)
{
    Corners(painter, QPen(Blue, 3));
}

void DiagonalGradient(QPainter& painter)
{
    const QPointF from(130, 125), to(290, 45);
    QLinearGradient colors(from, to);
    colors.setStops({{0, Blue}, {1, QColor(0xFF, 0xE8, 0xB0)}});
    painter.fillRect(QRectF(70, 18, 280, 134), colors);
    painter.setPen(QPen(Qt::white, 2));
    painter.drawLine(from, to);
    Step(painter, from, 1);
    Step(painter, to, 2);
}

void Transform(QPainter& painter)
{
    const QRectF box(125, 30, 170, 110);
    painter.fillRect(box, QColor(0xBF, 0xDD, 0xF8));
    painter.setPen(Qt::NoPen);
    painter.setBrush(Orange);
    painter.drawEllipse(QPointF(260, 58), 13, 13);
    painter.setBrush(Blue);
    painter.drawPolygon(QPolygonF{{125, 140}, {180, 68}, {218, 114}, {245, 92}, {295, 140}});
    painter.setPen(QPen(Ink, 1));
    painter.setBrush(Qt::NoBrush);
    painter.drawRect(box);
    painter.setBrush(Qt::white);
    for (const double x : {box.left(), box.center().x(), box.right()})
        for (const double y : {box.top(), box.center().y(), box.bottom()})
            if (QPointF(x, y) != box.center())
                painter.drawRect(QRectF(x - 4, y - 4, 8, 8));
    painter.setPen(QPen(Qt::red, 1));
    painter.setBrush(Qt::yellow);
    painter.drawEllipse(box.bottomRight() + QPointF(10, 10), 4, 4); // turns the layer
}

constexpr struct
{
    const char *Section, *File;
    void (*Draw)(QPainter& painter);
    const char* Text;
} Tips[] = {
    {"Tool6", "polygon-lasso", PolygonLasso,
     "依次单击选区的各个顶点，在最后一个顶点处双击完成选区。\n点错了可以按 Backspace 键退回一个顶点。"},
    {"Tool13", "polygon", Polygon,
     "拖动鼠标画出第一条边，再依次单击其余的顶点。\n在最后一个顶点处双击完成绘制。"},
    {"Tool27", "diagonal-gradient", DiagonalGradient,
     "从 1 拖动到 2，颜色沿着这条直线渐变。\n按住 Shift 键可画水平、垂直或 45 度角的渐变。"},
    {"Menu_变换大小(&S)", "transform", Transform,
     "拖动四周的控制点改变大小，按住 Shift 键保持长宽比。\n拖动右下角的圆点旋转，在框内拖动改变位置。\n"
     "双击图像结束对图层的变换。"},
};
}

void MakeHelpTips(const QString& program)
{
    QDir(program).mkpath("Help");
    QFile::remove(program + "Help.ini");
    TIni list(program + "Help.ini");
    list.SetValue("OPTION", "每个帮助信息最多显示次数", "1");
    for (const auto& tip : Tips) {
        QImage picture(Size, QImage::Format_RGB32);
        picture.fill(Qt::white);
        QPainter painter(&picture);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.fillRect(0, 0, Size.width(), 170, Paper);
        tip.Draw(painter);
        Write(painter, QRectF(0, 178, Size.width(), 72), tip.Text, Ink, 14);
        const QString file = QString("Help/%1.png").arg(tip.File);
        if (!picture.save(program + file))
            throw std::runtime_error("cannot write " + file.toStdString());
        list.SetValue(tip.Section, "file", file);
        list.SetValue(tip.Section, "URL", QString("Help/index.html#") + tip.File);
    }
    if (!list.Save())
        throw std::runtime_error("cannot write Help.ini");
}
