/*
 * Makes the pointers of the tools from path data while the program runs. NamedCursor answers with
 * a shape of Qt or from its cache; on a miss, Draw takes path and hot spot from DrawingOf and
 * renders them as SVG into a transparent picture. The cache has no lock and pixmaps belong to the
 * GUI thread, so calls must come from there.
 */
#include "ui/cursors.h"

#include <QHash>
#include <QPainter>
#include <QPixmap>
#include <QSvgRenderer>

namespace
{
// Black lines with a white border, on 32 x 32 pixels.
struct TDrawing
{
    const char* path;
    int x, y; // the hot spot
};
}

// The four lines leave a gap around 12.5, 12.5, the centre of pixel 12, 12, which is the hot spot
// of the drawings with this cross.
#define CROSS "M12.5 3V10 M12.5 15V22 M3 12.5H10 M15 12.5H22"
#define PIPETTE "M4 28L5 23L16 12L20 16L9 27Z M14 10L22 18 M18 14L23 9A2.8 2.8 0 0 1 27 5A2.8 2.8 0 0 1 23 9"

static TDrawing DrawingOf(TCursorId id)
{
    switch (id) {
    case crSelAnd:
    case crSelAnd2:
        return {CROSS " M20 25.5H29 M24.5 21V30", 12, 12};
    case crSelDel:
    case crSelDel2:
        return {CROSS " M20 25.5H29", 12, 12};
    case crPencil:
        return {"M4 28L6 21L21 6L26 11L11 26Z M6 21L11 26 M18 9L23 14", 4, 28};
    case crEraser:
        return {"M5 21L17 9L26 18L16 28H11Z M11 15L20 24", 8, 25};
    case crPoint:
    case crGetColor:
        return {PIPETTE, 4, 28};
    case crFill:
        return {"M9 15L18 6L28 16L18 26Z M9 15H27 M14 3L20 9 M9 15C5 18 4 22 4 27", 4, 27};
    case crCopyPen:
        return {"M8 24H24V28H8Z M12 24C12 19 14 17 14 14A4 4 0 1 1 18 14C18 17 20 19 20 24", 16, 28};
    case crLight:
        // SVG omits an arc that ends where it starts, so the circle runs from 16 to 15.9 and Z
        // closes it.
        return {"M16 11A5 5 0 1 1 15.9 11Z M16 4V7 M16 25V28 M4 16H7 M25 16H28 M8 8L10 10 M22 22L24 24 M8 "
                "24L10 22 M22 10L24 8",
                16, 16};
    case crZoom:
        return {"M12.5 4A8.5 8.5 0 1 1 12.4 4Z M19 19L28 28 M8.5 12.5H16.5 M12.5 8.5V16.5", 12, 12};
    case crPatch:
        return {"M6 12L12 6L26 20L20 26Z M11 17L17 11 M15 21L21 15 M16 15.9V16.1", 16, 16};
    case crRotate:
        return {"M25 12A10 10 0 1 0 26 17 M26 5V12H19", 16, 16};
    // crSel and crDraw have no case of their own and get the plain cross.
    default:
        return {CROSS, 12, 12};
    }
}

static QCursor Draw(TCursorId id)
{
    QPixmap picture(32, 32);
    picture.fill(Qt::transparent);
    const TDrawing drawing = DrawingOf(id);
    const QString lines = QStringLiteral("<path d='%1' fill='none' stroke='%2' stroke-width='%3' "
                                         "stroke-linecap='round' stroke-linejoin='round'/>");
    // White comes first and black on top: with widths of 3.6 and 1.3, a border of 1.15 stays
    // visible on either side.
    const QString svg = "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 32 32'>" +
                        lines.arg(drawing.path, "white", "3.6") + lines.arg(drawing.path, "black", "1.3") +
                        "</svg>";
    QPainter painter(&picture);
    QSvgRenderer(svg.toUtf8()).render(&painter);
    return QCursor(picture, drawing.x, drawing.y);
}

QCursor NamedCursor(TCursorId id)
{
    if (id == crNothing)
        return Qt::BlankCursor;
    if (id == crGrab)
        return Qt::OpenHandCursor;
    static QHash<int, QCursor> cursors;
    if (!cursors.contains(id))
        cursors[id] = Draw(id);
    return cursors[id];
}
