/*
 * Fills shapes and then strokes their edges on the same paper, so that the edge lies over the
 * filling.
 */
#include "text3d/shape.h"

namespace
{
QBrush BrushOf(TBrushStyle style)
{
    constexpr Qt::BrushStyle patterns[] = {Qt::SolidPattern, Qt::NoBrush,         Qt::HorPattern,
                                           Qt::VerPattern,   Qt::FDiagPattern,    Qt::BDiagPattern,
                                           Qt::CrossPattern, Qt::DiagCrossPattern};
    // A style beyond the table takes its last pattern, whereas PenOf falls back to a solid line.
    return {Qt::white, patterns[std::min<size_t>(style, std::size(patterns) - 1)]};
}

QPen PenOf(TPenStyle style, double width)
{
    constexpr Qt::PenStyle lines[] = {Qt::SolidLine,   Qt::DashLine,       Qt::DotLine,
                                      Qt::DashDotLine, Qt::DashDotDotLine, Qt::NoPen};
    const Qt::PenStyle line = style < std::size(lines) ? lines[style] : Qt::SolidLine;
    return {Qt::white, width, line, line == Qt::SolidLine ? Qt::RoundCap : Qt::FlatCap, Qt::RoundJoin};
}
}

void DrawShapes(TPaper& paper, const TShapes& shapes, const TLook& look, TColor color)
{
    if (look.fill != bsClear)
        paper.Fill(look.fillcolor, shapes, BrushOf(look.fill));
    const bool inside = look.pen == psInsideFrame;
    const double width = look.width;
    paper.Cover(color, BoundsOf(shapes).adjusted(-width, -width, width, width), [&](QPainter& painter) {
        for (const QPainterPath& shape : shapes) {
            if (inside)
                painter.setClipPath(shape);
            // An inside edge is stroked twice as wide and clipped to its shape: of a stroke of 8
            // for a width of 4, the inner 4 remain. Each shape's clip replaces the one before.
            painter.strokePath(shape, PenOf(look.pen, inside ? 2 * width : width));
        }
    });
}
