/*
 * Plays WMF and EMF drawings onto an image in memory and returns it as a bitmap. ReadMetafile
 * picks the player for the format, and Played asks it for the extent, chooses a size in pixels and
 * has a fresh player run the records in file order. Both players turn records into calls on a
 * stage, which holds the drawing state, maps coordinates to pixels and paints. Pens, brushes and
 * fonts wait in a numbered table until a record selects them. The stage charges its work to a draw
 * budget, and after std::bad_alloc a reduced drawing is tried again with fewer pixels.
 */
#include "codecs/bmp.h"
#include "codecs/bytes.h"
#include "codecs/metafile.h"
#include "codecs/metafile_codes.h"
#include "platform/draw_budget.h"
#include "platform/fonts.h"
#include "platform/numbers.h"
#include "platform/texts.h"

#include <QFontMetricsF>
#include <QPainter>
#include <QPainterPath>

#include <array>
#include <cmath>
#include <variant>

using namespace metafile;

namespace
{
// Red is in the lowest byte: 0x00FF8000 gives red 0, green 128 and blue 255. The highest byte is
// ignored.
QColor ColorFrom(quint32 value)
{
    return QColor(value & 255, value >> 8 & 255, value >> 16 & 255);
}

// A bitmap in a record: its header and colours, then its pixels.
QImage ImageFrom(QByteArrayView info, QByteArrayView bits, bool alpha = false)
{
    QByteArray file("BM");
    // With "BM" these three numbers make up the 14 bytes of a BMP file header. The last is the
    // offset of the pixels: 54 for a header of 40 bytes. It stays 0 when header and pixels came in
    // one piece, because their border is not known here.
    PutNumbers<quint32>(file, {0, 0, bits.isEmpty() ? 0 : 14 + info.size()});
    file.append(info).append(bits);
    const auto bitmap = ReadBmp(file);
    if (!bitmap)
        return {};
    // This QImage only refers to the rows of the bitmap, which is gone when the function returns,
    // so the copy is needed.
    if (alpha && bitmap->Bits() == 32)
        return QImage(bitmap->Row(0), bitmap->Width(), bitmap->Height(), qsizetype(bitmap->Stride()),
                      QImage::Format_ARGB32_Premultiplied)
            .copy();
    return bitmap->View().convertToFormat(QImage::Format_RGB32);
}

constexpr double ScreenDpi = 96, Twips = 1440; // dots per inch

// The size of a drawing in dots of its own resolution.
struct TExtent
{
    QSizeF size;
    double dpi = 0;
};

// QFont has no slope of the line, so the angle travels beside it and TStage::Text turns the
// painter.
struct TFace
{
    QFont font;
    double angle = 0; // degrees, counter-clockwise
};

// An object that has a number but is never drawn with, such as a palette.
struct TUnused
{
};

// Executes the commands of both formats, which use the drawing's own coordinates.
class TStage
{
public:
    TStage(int width, int height) : image(width, height, QImage::Format_RGB32)
    {
        // An image that could not be allocated is null. The exception leads to the handler in
        // Played, which may try a smaller size.
        if (image.isNull())
            throw std::bad_alloc();
        image.fill(Qt::white);
        painter.begin(&image);
    }

    using TObject = std::variant<std::monostate, QPen, QBrush, TFace, TUnused>;
    // What Save stores and Restore brings back. The clipping is missing here because the painter
    // keeps it on its own stack. With a window and a view of 1 by 1, one unit of the drawing is
    // one unit of the view.
    struct TState
    {
        QPointF windoworigin, vieworigin, position;
        QSizeF window{1, 1}, view{1, 1};
        QTransform world;
        QPen pen{Qt::black, 0};
        QBrush brush{Qt::white};
        TFace face;
        QColor textcolor = Qt::black, ground = Qt::white;
        bool opaque = true;
        int align = 0;
        Qt::FillRule fill = Qt::OddEvenFill;
        QPainter::CompositionMode mode = QPainter::CompositionMode_SourceOver;
    };
    TState now;
    QTransform device; // from the view to the pixels

    // Qt applies the left factor first: world, then window to view, then device.
    QTransform Transform() const
    {
        // With a window 200 wide from 50 and a view 400 wide from 0, sx is 2 and x 100 lands on
        // (100 - 50) * 2 = 100. A negative size flips the axis, and a zero window counts as 1 to
        // avoid a division by zero.
        const double sx = now.view.width() / (now.window.width() ? now.window.width() : 1),
                     sy = now.view.height() / (now.window.height() ? now.window.height() : 1);
        return now.world *
               QTransform(sx, 0, 0, sy, now.vieworigin.x() - now.windoworigin.x() * sx,
                          now.vieworigin.y() - now.windoworigin.y() * sy) *
               device;
    }

    void Save()
    {
        // The two stacks must grow and shrink together, or a later Restore would pair a state with
        // the wrong clipping.
        painter.save();
        saved.push_back(now);
    }
    // A negative level counts from the newest.
    void Restore(int level)
    {
        // With three saved states, level -1 keeps two and so undoes one Save, while level 1 keeps
        // none and returns to the first. Level 0, or a level beyond the stack in either direction,
        // changes nothing.
        const int keep = level < 0 ? int(saved.size()) + level : level - 1;
        while (keep >= 0 && int(saved.size()) > keep) {
            now = saved.back();
            saved.pop_back();
            painter.restore();
        }
    }

    void Draw(const QPainterPath& shape, bool filled = true)
    {
        // Mapping happens now and not when painting, so shapes collected in a bracket keep their
        // place even if the window or the world changes before the path is used.
        const QPainterPath path = Transform().map(shape);
        if (path.isEmpty())
            return;
        // Each LineTo arrives as a path of its own. Joined, they form one figure that CloseFigure
        // can close; separate, it would close just the last line.
        if (bracket) {
            // A line that starts where the last one ended continues its figure.
            if (!filled && !bracket->isEmpty() && bracket->currentPosition() == path.elementAt(0))
                bracket->connectPath(path);
            else
                bracket->addPath(path);
            return;
        }
        Paint(path, true, filled);
    }
    void LineTo(QPointF point)
    {
        Lines({now.position, point}, false);
        now.position = point;
    }
    // The flag also decides about the brush: an open line is stroked but not filled.
    void Lines(const QPolygonF& points, bool closed)
    {
        QPainterPath path;
        path.addPolygon(points);
        if (closed)
            path.closeSubpath();
        Draw(path, closed);
    }
    void Curves(const QPolygonF& points)
    {
        // For an empty list value(0) gives the origin. The path then holds nothing but a start,
        // which Draw treats as empty.
        QPainterPath path(points.value(0));
        // One start point, then three points for each curve: 7 points make two curves. With 6
        // points the last two belong to an incomplete curve and are dropped.
        for (int i = 1; i + 2 < points.size(); i += 3)
            path.cubicTo(points[i], points[i + 1], points[i + 2]);
        Draw(path, false);
    }

    enum TArc
    {
        arOpen,
        arChord,
        arPie
    };
    void Arc(QRectF box, QPointF from, QPointF to, TArc kind)
    {
        // A box with swapped corners would flip the angles, and an empty one would make them
        // divide by zero.
        box = box.normalized();
        const QPointF middle = box.center();
        if (box.isEmpty())
            return;
        // Dividing by the sides turns the ellipse into a circle, so the points need not lie on the
        // curve; only their direction from the middle counts. The sign of y changes because angles
        // grow counter-clockwise while y grows downwards.
        const auto angle = [&](QPointF point) {
            return std::atan2(-(point.y() - middle.y()) / box.height(),
                              (point.x() - middle.x()) / box.width()) *
                   180 / M_PI;
        };
        // Arcs run counter-clockwise. From 0 to 90 degrees the sweep is 90, and from 90 back to 0
        // it is -90 + 360 = 270. Equal directions give the full ellipse.
        double sweep = angle(to) - angle(from);
        sweep += sweep <= 0 ? 360 : 0;
        QPainterPath path;
        // A pie starts in the middle, so arcTo adds the first radius and closing adds the second.
        // The other kinds must start on the curve itself, or a stray line would lead to it.
        if (kind == arPie)
            path.moveTo(middle);
        else
            path.arcMoveTo(box, angle(from));
        path.arcTo(box, angle(from), sweep);
        if (kind != arOpen)
            path.closeSubpath();
        Draw(path, kind != arOpen);
    }

    // A bracket that is still open loses what it has collected.
    void BeginPath() { bracket.emplace(); }
    void EndPath()
    {
        // Without an open bracket the path finished earlier stays as it is.
        if (bracket)
            finished = *std::exchange(bracket, {});
    }
    void CloseFigure()
    {
        if (bracket)
            bracket->closeSubpath();
    }
    // Taking the path leaves an empty one behind, so a finished path serves for one painting or
    // one clipping and is not painted twice.
    void PaintPath(bool stroked, bool filled) { Paint(std::exchange(finished, {}), stroked, filled); }
    void ClipToPath(int how)
    {
        // The path was mapped to pixels when its shapes were drawn, so no transform is applied
        // here.
        painter.setClipPath(std::exchange(finished, {}),
                            how == ClipBoth ? Qt::IntersectClip : Qt::ReplaceClip);
    }
    void Clip(const QRectF& box)
    {
        QPainterPath path;
        path.addRect(box);
        painter.setClipPath(Transform().map(path), Qt::IntersectClip);
    }
    // The area is given in dots of the drawing's device, not in its window coordinates, so window,
    // view and world are left out and just the shift and reduction of the device apply.
    void ClipToPixels(const QPainterPath& area, int how)
    {
        // To replace the clipping with an empty area means to remove it; setClipPath with an empty
        // path would hide everything drawn later.
        if (how == ClipAnew && area.isEmpty())
            painter.setClipping(false);
        else
            painter.setClipPath(device.map(area), how == ClipBoth ? Qt::IntersectClip : Qt::ReplaceClip);
    }

    // Combines a picture or the brush with what is already drawn, by a raster operation.
    void Blit(const QRectF& target, const QImage& picture, const QRectF& source, quint32 operation,
              double opacity = 1)
    {
        // mapRect gives the upright box around the mapped target. A negative size is made positive
        // here and comes back below as a mirrored picture.
        const QRectF box = Transform().mapRect(target.normalized());
        // Qt numbers NoBrush and SolidPattern 0 and 1, so a higher style is a pattern or a picture
        // and costs more to fill with.
        Charge(box, picture.isNull() && (operation != FillBrush || now.brush.style() <= Qt::SolidPattern));
        painter.save();
        painter.setOpacity(opacity);
        painter.setCompositionMode(ModeOf(operation));
        if (operation == FillBrush || operation == FillBlack || operation == FillWhite) {
            painter.fillRect(box, operation == FillBrush
                                      ? now.brush
                                      : QBrush(operation == FillBlack ? Qt::black : Qt::white));
        } else if (operation == InvertGround) {
            // ModeOf chose XOR for this operation, and XOR with white inverts: 0x30 becomes 0xCF.
            painter.fillRect(box, Qt::white);
        } else if (!picture.isNull()) {
            const bool sideways = target.width() < 0, headover = target.height() < 0;
            painter.drawImage(box, sideways || headover ? picture.mirrored(sideways, headover) : picture,
                              source);
        }
        painter.restore();
    }

    void Text(QPointF at, const QString& text, const std::vector<double>& steps)
    {
        const QTransform transform = Transform();
        // Letters are scaled evenly, by the root of the area scale: a transform of 2 by 8 has
        // determinant 16 and gives 4, so a font of 12 is drawn with 48 pixels. The painter itself
        // gets no scale, just a shift and a rotation.
        const double scale = std::sqrt(std::abs(transform.determinant()));
        QFont font = now.face.font;
        font.setPixelSize(std::max(1, Round(std::abs(font.pixelSize()) * scale)));
        const QFontMetricsF metrics(font, &image);
        double width = 0;
        // If there are fewer steps than characters, the last one is repeated. Without steps the
        // font's own widths are used.
        for (qsizetype i = 0; i < text.size() && !steps.empty(); ++i)
            width += steps[std::min<std::size_t>(i, steps.size() - 1)] * scale;
        if (steps.empty())
            width = metrics.horizontalAdvance(text);

        // The point in the record is then ignored, and the text starts where the last one, or a
        // move, left the position.
        const bool current = now.align & AtPosition;
        painter.save();
        painter.translate(transform.map(current ? now.position : at));
        // Qt turns clockwise for positive angles, the face counts the other way.
        painter.rotate(-now.face.angle);
        // Centre has to be tested first with its full mask, because its bits include the one for
        // right.
        double x = (now.align & AlignCentre) == AlignCentre ? -width / 2
                   : now.align & AlignRight                 ? -width
                                                            : 0;
        // drawText expects the baseline. With an ascent of 16 and a descent of 4, a text aligned
        // at its top has y 16, one aligned at its bottom has y -4.
        const double y = (now.align & AlignBaseline) == AlignBaseline ? 0
                         : now.align & AlignBottom                    ? -metrics.descent()
                                                                      : metrics.ascent();
        Charge(painter.transform().mapRect(QRectF(x, y - metrics.ascent(), width, metrics.height())), false);
        if (now.opaque)
            painter.fillRect(QRectF(x, y - metrics.ascent(), width, metrics.height()), now.ground);
        painter.setFont(font);
        painter.setPen(now.textcolor);
        if (steps.empty())
            painter.drawText(QPointF(x, y), text);
        // With steps each character is drawn alone, so that its distance to the next is the one
        // from the file and not that of the font found here.
        for (qsizetype i = 0; i < text.size() && !steps.empty(); ++i) {
            painter.drawText(QPointF(x, y), text.mid(i, 1));
            x += steps[std::min<std::size_t>(i, steps.size() - 1)] * scale;
        }
        painter.restore();
        // The width is in pixels, the position in units of the drawing: 90 pixels at scale 3 move
        // it by 30. A scale of 0 must not divide.
        if (current)
            now.position.rx() += width / (scale > 0 ? scale : 1);
    }
    void FillGround(const QRectF& box)
    {
        Charge(Transform().mapRect(box), true);
        painter.fillRect(Transform().mapRect(box), now.ground);
    }
    void SetPixel(QPointF at, QColor color)
    {
        // The size is added after mapping, so the dot stays one pixel at whatever scale.
        painter.fillRect(QRectF(Transform().map(at), QSizeF(1, 1)), color);
    }

    // Copies the object into the state, so deleting or replacing its number later does not affect
    // what is selected. An empty entry or a TUnused changes nothing.
    void Select(const TObject& object)
    {
        if (const auto* pen = std::get_if<QPen>(&object))
            now.pen = *pen;
        else if (const auto* brush = std::get_if<QBrush>(&object))
            now.brush = *brush;
        else if (const auto* face = std::get_if<TFace>(&object))
            now.face = *face;
    }

    void SetMode(int code)
    {
        using M = QPainter;
        // The order is that of the codes, which start at 1: code 7 takes the entry with index 6,
        // XOR. Code 11 leaves the ground alone and 13 is normal painting.
        constexpr QPainter::CompositionMode modes[] = {
            M::RasterOp_ClearDestination,        M::RasterOp_NotSourceAndNotDestination,
            M::RasterOp_NotSourceAndDestination, M::RasterOp_NotSource,
            M::RasterOp_SourceAndNotDestination, M::RasterOp_NotDestination,
            M::RasterOp_SourceXorDestination,    M::RasterOp_NotSourceOrNotDestination,
            M::RasterOp_SourceAndDestination,    M::RasterOp_NotSourceXorDestination,
            M::CompositionMode_Destination,      M::RasterOp_NotSourceOrDestination,
            M::CompositionMode_SourceOver,       M::RasterOp_SourceOrNotDestination,
            M::RasterOp_SourceOrDestination,     M::RasterOp_SetDestination};
        // Clamping keeps a wild code from reading beyond the table; 0 counts as 1.
        now.mode = modes[Clamp(code, 1, 16) - 1];
    }

    TBitmap Finish()
    {
        // The painter has to let go of the image before it is read. The stage cannot draw after
        // this.
        painter.end();
        TBitmap bitmap = TBitmap::FromImage(image);
        bitmap.SetBits(24);
        return bitmap;
    }

private:
    // The image must stand before the painter: members are destroyed in reverse order, and a
    // painter must not outlive the image it paints on. That matters when a broken record or an
    // exception leaves before Finish.
    QImage image;
    QPainter painter;
    std::vector<TState> saved;
    std::optional<QPainterPath> bracket; // between BeginPath and EndPath: collects shapes instead of painting
    // In pixels, filled by EndPath and taken by PaintPath or ClipToPath.
    QPainterPath finished;

    // Filling with one colour is far cheaper than pictures, patterns and letters.
    void Charge(const QRectF& box, bool plain) const
    {
        // Only the visible part counts. A box of 800 by 600 costs 7500 when plain and 30000
        // otherwise.
        const QRectF part = box & QRectF(image.rect());
        TDrawBudget::Charge(part.width() * part.height() / (plain ? 64 : 16));
    }

    void Paint(QPainterPath path, bool stroked, bool filled)
    {
        // Expects the path in pixels. The fill rule is the one valid at painting, not at the time
        // the shapes were collected.
        path.setFillRule(now.fill);
        QPen pen = stroked ? now.pen : QPen(Qt::NoPen);
        // The path is mapped already but the pen is not, so its width is scaled here: 3 units at
        // scale 2 make 6 pixels.
        pen.setWidthF(pen.widthF() * std::sqrt(std::abs(Transform().determinant())));
        // Qt draws a pen of width 0 as a line of one pixel at any scale. This keeps thin lines
        // visible in a reduced drawing.
        if (pen.widthF() <= 1)
            pen.setWidth(0);
        const double reach = pen.widthF();
        // The box grows by the pen width on each side, since thick lines reach beyond their
        // points. A thin outline without a filling is not charged.
        if (reach > 0 || (filled && now.brush.style() != Qt::NoBrush))
            Charge(path.controlPointRect().adjusted(-reach, -reach, reach, reach),
                   now.brush.style() <= Qt::SolidPattern);
        painter.setPen(pen);
        painter.setBrush(filled ? now.brush : QBrush());
        painter.setCompositionMode(now.mode);
        painter.drawPath(path);
        // Texts, grounds and single pixels set no mode of their own, so the mode of the pen must
        // not stay behind.
        painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
    }

    static QPainter::CompositionMode ModeOf(quint32 operation)
    {
        switch (operation) {
        case AndInto:
            return QPainter::RasterOp_SourceAndDestination;
        case OrInto:
            return QPainter::RasterOp_SourceOrDestination;
        case XorInto:
        case InvertGround:
            return QPainter::RasterOp_SourceXorDestination;
        case CopyInverted:
            return QPainter::RasterOp_NotSource;
        case OrInverted:
            return QPainter::RasterOp_NotSourceOrDestination;
        // CopyOver and the three fills end here too; an operation without a name is painted like a
        // plain copy.
        default:
            return QPainter::CompositionMode_SourceOver;
        }
    }
};

QPen PenOf(int style, double width, quint32 color)
{
    constexpr Qt::PenStyle styles[] = {Qt::SolidLine,   Qt::DashLine,       Qt::DotLine,
                                       Qt::DashDotLine, Qt::DashDotDotLine, Qt::NoPen};
    const int line = style & 15;
    const Qt::PenCapStyle cap = style & 0x200 ? Qt::FlatCap : style & 0x100 ? Qt::SquareCap : Qt::RoundCap;
    const Qt::PenJoinStyle join = style & 0x2000   ? Qt::MiterJoin
                                  : style & 0x1000 ? Qt::BevelJoin
                                                   : Qt::RoundJoin;
    return QPen(ColorFrom(color), width, line < 6 ? styles[line] : Qt::SolidLine, cap, join);
}

QBrush BrushOf(int style, quint32 color, int hatch)
{
    constexpr Qt::BrushStyle hatches[] = {Qt::HorPattern,   Qt::VerPattern,   Qt::FDiagPattern,
                                          Qt::BDiagPattern, Qt::CrossPattern, Qt::DiagCrossPattern};
    // Style 1 paints nothing and 2 is a hatch; other styles become one solid colour. The hatch is
    // clamped to stay inside the table.
    return style == 1 ? QBrush()
                      : QBrush(ColorFrom(color), style == 2 ? hatches[Clamp(hatch, 0, 5)] : Qt::SolidPattern);
}

TFace FaceOf(const QString& name, int height, int angle, int weight, bool italic, bool underline,
             bool strikeout)
{
    QFont font(FontFamily(name));
    // The limits let the height be negated or multiplied by 4 without overflow. Then -20 gives 20
    // pixels, 20 gives 16, and 0 gives the least size of 1.
    height = Clamp(height, -0xFFFFFF, 0xFFFFFF);
    // A positive height counts the space above the letters too.
    font.setPixelSize(std::max(1, height < 0 ? -height : height * 4 / 5));
    font.setBold(weight > 500);
    font.setItalic(italic);
    font.setUnderline(underline);
    font.setStrikeOut(strikeout);
    // The angle comes in tenths of a degree: 900 is a text that runs upwards.
    return {font, angle / 10.0};
}

// The numbered objects of one drawing. EMF records name the number and use Put; WMF records do
// not, so Add has to give out the same numbers as the program that wrote the file. That is why
// kinds that cannot be drawn with are stored as TUnused: left out, they would shift the numbers of
// later objects.
class TObjects
{
public:
    void Put(std::size_t index, TStage::TObject object)
    {
        // A number from a damaged file could otherwise make the table grow without measure.
        if (index >= 0x10000)
            return;
        if (index >= all.size())
            all.resize(index + 1);
        all[index] = std::move(object);
    }
    // Uses the first free number.
    void Add(TStage::TObject object)
    {
        // An empty entry is a free number. With 0, 1 and 2 in use, after Delete(1) the next object
        // gets 1 and the one after it 3.
        std::size_t index = 0;
        while (index < all.size() && all[index].index() != 0)
            ++index;
        Put(index, std::move(object));
    }
    void Delete(std::size_t index) { Put(index, {}); }
    TStage::TObject Get(std::size_t index) const
    {
        // A number that was not given out yields an empty object, which Select ignores.
        return index < all.size() ? all[index] : TStage::TObject();
    }

private:
    std::vector<TStage::TObject> all;
};

QPainterPath BoxPath(const QRectF& box)
{
    QPainterPath path;
    path.addRect(box);
    return path;
}

QPainterPath EllipsePath(const QRectF& box)
{
    QPainterPath path;
    path.addEllipse(box);
    return path;
}

QPainterPath RoundPath(const QRectF& box, double width, double height)
{
    QPainterPath path;
    // The file gives the full width and height of the corner ellipse, Qt takes radii: 20 becomes
    // 10.
    path.addRoundedRect(box.normalized(), std::abs(width) / 2, std::abs(height) / 2);
    return path;
}

// ---- Windows metafiles: 16-bit records, arguments in reverse order

class TWmfPlayer
{
public:
    explicit TWmfPlayer(QByteArrayView file) : all(file)
    {
        // A placeable header states the corners of the drawing. Without it the frame has to be
        // collected from the window records.
        if (placeable)
            frame = QRectF(QPointF(all.Short(6), all.Short(8)), QPointF(all.Short(10), all.Short(12)));
        else
            frame = OwnFrame(start);
        frame = frame.normalized();
    }

    // Only a placeable file names its unit; the others are taken to use twips.
    TExtent Extent() const
    {
        // Byte 14 holds the units per inch: 2880 units at 1440 per inch are 2 inches or 192 dots.
        // A zero there counts as 1.
        return placeable ? TExtent{frame.size() * ScreenDpi / std::max(1, all.Short(14)), ScreenDpi}
                         : TExtent{frame.size(), Twips};
    }

    // The reduction is not needed, since stretching the frame to width and height already contains
    // it.
    std::optional<TBitmap> Play(int width, int height, double)
    {
        TStage stage(width, height);
        // The window is stretched over the picture.
        stage.now.windoworigin = frame.topLeft();
        // Records may replace origin and size of the window later. The view stays the whole
        // picture, so coordinates keep being stretched to it.
        stage.now.window = frame.size();
        stage.now.view = QSizeF(width, height);
        if (!ForRecords(start,
                        [&](Wmf function, const TByteReader& record) { Record(stage, function, record); }))
            return {};
        return stage.Finish();
    }

private:
    TByteReader all;
    // The order of these members matters: this one reads from the file reader above, and the start
    // below depends on it.
    const bool placeable = all.Size(0) == PlaceableKey;
    const qint64 start = WmfHeaderSize + (placeable ? PlaceableSize : 0); // of the records
    QRectF frame;
    TObjects objects;

    // Calls play for each record before the end record. Returns false if the chain breaks off
    // without one; records played up to then have taken effect.
    template <class F> bool ForRecords(qint64 at, F play) const
    {
        for (;;) {
            // The size counts words and includes the 6 bytes of size and function, so 3 is a
            // record without arguments. A smaller one would step back into itself, and 0 would
            // loop forever.
            const qint64 size = 2 * qint64(all.Size(at));
            if (size < 6 || at + size > all.Length())
                return false;
            const Wmf function = Wmf(all.Word(at + 4));
            if (function == Wmf::End)
                return true;
            // The reader starts behind the function, so offset 0 in Record is the first argument.
            play(function, TByteReader(all.Part(at + 6, size - 6)));
            at += size;
        }
    }

    // The last origin and the first usable size win. The result of ForRecords is not needed,
    // because Play walks the same chain and returns nothing if it is broken.
    QRectF OwnFrame(qint64 at) const
    {
        QPointF origin;
        QSizeF size;
        ForRecords(at, [&](Wmf function, const TByteReader& record) {
            if (function == Wmf::WindowOrigin)
                origin = {double(record.Short(2)), double(record.Short(0))};
            // A size counts as empty while one of its sides is zero or negative, so a later record
            // can still replace it.
            if (function == Wmf::WindowSize && size.isEmpty())
                size = QSizeF(record.Short(2), record.Short(0));
        });
        return {origin, size};
    }

    static QPolygonF Points(const TByteReader& r, qint64 at, int count)
    {
        QPolygonF points;
        // Stops at the end of the record, so a count that is too large gives fewer points and a
        // negative one gives none. Unlike single arguments, points in a list have x before y.
        for (int i = 0; i < count && at + 4 * i + 4 <= r.Length(); ++i)
            points << QPointF(r.Short(at + 4 * i), r.Short(at + 4 * i + 2));
        return points;
    }

    void Record(TStage& stage, Wmf function, const TByteReader& r)
    {
        auto& now = stage.now;
        // The place counts words. Arguments are reversed, so y stands before x: the words 20, 10
        // are the point x 10, y 20.
        const auto point = [&](int place) { return QPointF(r.Short(2 * place + 2), r.Short(2 * place)); };
        // The lower right corner comes first: the words 40, 30, 20, 10 are the box from 10, 20 to
        // 30, 40.
        const auto box = [&](int place) { return QRectF(point(place + 2), point(place)); };
        // Header, colours and pixels fill the rest of the record in one piece, so no separate
        // pixels are passed.
        const auto picture = [&](int place) {
            return ImageFrom(r.Part(2 * place, r.Length() - 2 * place), {});
        };
        // Here the words are height, width, y and x. Sizes may be negative, which Blit takes as
        // mirrored.
        const auto rect = [&](int place) {
            return QRectF(point(place + 2), QSizeF(r.Short(2 * place + 2), r.Short(2 * place)));
        };
        switch (function) {
        case Wmf::Save:
            stage.Save();
            break;
        case Wmf::Restore:
            stage.Restore(r.Short(0));
            break;
        case Wmf::GroundColor:
            now.ground = ColorFrom(r.Size(0));
            break;
        case Wmf::TextColor:
            now.textcolor = ColorFrom(r.Size(0));
            break;
        case Wmf::GroundMode:
            now.opaque = r.Short(0) == OpaqueGround;
            break;
        case Wmf::PenMode:
            stage.SetMode(r.Short(0));
            break;
        case Wmf::FillRule:
            now.fill = r.Short(0) == WindingFill ? Qt::WindingFill : Qt::OddEvenFill;
            break;
        case Wmf::TextAlign:
            now.align = r.Short(0);
            break;
        case Wmf::WindowOrigin:
            now.windoworigin = point(0);
            break;
        case Wmf::WindowSize:
            now.window = QSizeF(r.Short(2), r.Short(0));
            break;
        case Wmf::MoveTo:
            now.position = point(0);
            break;
        case Wmf::LineTo:
            stage.LineTo(point(0));
            break;
        case Wmf::Polyline:
            stage.Lines(Points(r, 2, r.Short(0)), false);
            break;
        case Wmf::Polygon:
            stage.Lines(Points(r, 2, r.Short(0)), true);
            break;
        case Wmf::Polygons: {
            QPainterPath path;
            // The count is followed by one length for each polygon, then by the points: with two
            // polygons the lengths are at 2 and 4 and the points start at 6. They share one path
            // so that the fill rule can leave holes where they overlap.
            qint64 at = 2 + 2 * qint64(std::max(0, r.Short(0)));
            for (int i = 0; i < r.Short(0); ++i) {
                path.addPolygon(Points(r, at, r.Short(2 + 2 * i)));
                path.closeSubpath();
                // Advances by the announced length even if fewer points were read, so that the
                // next polygon does not start in the wrong place.
                at += 4 * qint64(std::max(0, r.Short(2 + 2 * i)));
            }
            stage.Draw(path);
            break;
        }
        case Wmf::Rectangle:
            stage.Draw(BoxPath(box(0)));
            break;
        case Wmf::Ellipse:
            stage.Draw(EllipsePath(box(0)));
            break;
        case Wmf::RoundRect:
            stage.Draw(RoundPath(box(2), r.Short(2), r.Short(0)));
            break;
        case Wmf::Arc:
            // Reversed order again: the end point is at word 0, the start at word 2.
            stage.Arc(box(4), point(2), point(0), TStage::arOpen);
            break;
        case Wmf::Chord:
            stage.Arc(box(4), point(2), point(0), TStage::arChord);
            break;
        case Wmf::Pie:
            stage.Arc(box(4), point(2), point(0), TStage::arPie);
            break;
        case Wmf::Pixel:
            stage.SetPixel(point(2), ColorFrom(r.Size(0)));
            break;
        case Wmf::ClipRect:
            stage.Clip(box(0));
            break;
        case Wmf::Text: {
            const int length = std::max(0, r.Short(0));
            // The text is padded to whole words and the point follows it: 5 letters take 3 words,
            // so the point is at word 4.
            stage.Text(point(1 + (length + 1) / 2), FromAnsi(r.Part(2, length).toByteArray()), {});
            break;
        }
        case Wmf::SpacedText: {
            const int length = std::max(0, r.Short(4)), options = r.Short(6);
            // The box takes 8 bytes in front of the text and is there if one of the two options is
            // set.
            const int start = options & (FilledBox | ClippedBox) ? 16 : 8;
            if (options & FilledBox)
                stage.FillGround(QRectF(QPointF(r.Short(8), r.Short(10)), QPointF(r.Short(12), r.Short(14))));
            // The file has one width for each byte, so the widths fit only texts without two-byte characters.
            const QByteArray bytes = r.Part(start, length).toByteArray();
            const QString text = FromAnsi(bytes);
            std::vector<double> steps;
            // The widths start at an even offset: a text of 5 bytes from 8 has them at 14.
            const qint64 widths = start + (length + 1) / 2 * 2;
            if (text.size() == bytes.size() && widths + 2 * length <= r.Length())
                for (int i = 0; i < length; ++i)
                    steps.push_back(r.Short(widths + 2 * i));
            stage.Text(point(0), text, steps);
            break;
        }
        case Wmf::NewPen:
            objects.Add(PenOf(r.Short(0), r.Short(2), r.Size(6)));
            break;
        case Wmf::NewBrush:
            objects.Add(BrushOf(r.Short(0), r.Size(2), r.Short(6)));
            break;
        case Wmf::NewFont: {
            const QByteArray name = r.Part(18, std::min<qint64>(32, r.Length() - 18)).toByteArray();
            objects.Add(FaceOf(FromAnsi(name.left(name.indexOf('\0'))), r.Short(0), r.Short(4), r.Short(8),
                               r.Byte(10), r.Byte(11), r.Byte(12)));
            break;
        }
        case Wmf::NewPictureBrush:
            objects.Add(QBrush(picture(2)));
            break;
        case Wmf::NewPalette: // not supported, but these take a number
        case Wmf::NewPatternBrush:
        case Wmf::NewRegion:
            objects.Add(TUnused());
            break;
        case Wmf::Select:
            stage.Select(objects.Get(r.Word(0)));
            break;
        case Wmf::Delete:
            objects.Delete(r.Word(0));
            break;
        case Wmf::FillBox:
            // There is no picture here, so an operation that needs one paints nothing.
            stage.Blit(rect(2), {}, {}, r.Size(0));
            break;
        case Wmf::CopyPicture:
            // This record has one size for both sides, so the source takes that of the target and
            // nothing is stretched by the record itself.
            stage.Blit(rect(4), picture(8), QRectF(point(2), QSizeF(r.Short(10), r.Short(8))), r.Size(0));
            break;
        case Wmf::StretchPicture:
            stage.Blit(rect(6), picture(10), QRectF(point(4), QSizeF(r.Short(6), r.Short(4))), r.Size(0));
            break;
        case Wmf::StretchBitmap:
            // Laid out like StretchPicture but with one more word behind the operation, so the
            // places are higher by one.
            stage.Blit(rect(7), picture(11), QRectF(point(5), QSizeF(r.Short(8), r.Short(6))), r.Size(0));
            break;
        default:
            break;
        }
    }
};

// ---- Enhanced metafiles: 32-bit records

class TEmfPlayer
{
public:
    explicit TEmfPlayer(QByteArrayView file) : all(file)
    {
        // The frame is given in hundredths of a millimetre of the device that the drawing was made for.
        const double sx = all.Int(72) / (100.0 * std::max(1, all.Int(80))),
                     sy = all.Int(76) / (100.0 * std::max(1, all.Int(84)));
        // With 1920 dots on 480 millimetres sx is 0.04, which makes 4 dots per millimetre; a frame
        // of 10000 hundredths is then 400 dots wide. A device of zero millimetres counts as 1.
        dots = QSizeF(sx * 100, sy * 100);
        // The subtraction is done in double because the difference of two corners may not fit in
        // an int.
        frame = QRectF(all.Int(24) * sx, all.Int(28) * sy, (double(all.Int(32)) - all.Int(24)) * sx,
                       (double(all.Int(36)) - all.Int(28)) * sy);
    }

    // No drawing has a device or a frame of negative size.
    TExtent Extent() const
    {
        const bool sound =
            std::ranges::all_of(std::array{72, 76, 80, 84}, [this](int at) { return all.Int(at) >= 0; });
        // 25.4 millimetres are an inch: 4 dots per millimetre give 101.6 dpi.
        return sound && !frame.isEmpty() ? TExtent{frame.size(), dots.width() * 25.4} : TExtent{};
    }

    std::optional<TBitmap> Play(int width, int height, double reduction)
    {
        TStage stage(width, height);
        // Qt applies the later translate first. With a frame that starts at x 100 and a reduction
        // of 0.5, x 140 lands on pixel 20.
        stage.device = QTransform::fromScale(reduction, reduction).translate(-frame.x(), -frame.y());
        // The header is the first record and states its own size at byte 4, so the drawing starts
        // behind it.
        for (qint64 at = all.Size(4);;) {
            const Emf type = Emf(all.Size(at));
            const quint32 size = all.Size(at + 4);
            // The size includes the 8 bytes of type and size. Less would not move past them, and 0
            // would loop forever. A file that breaks off before its end record gives no drawing.
            if (size < 8 || at + size > all.Length())
                return {};
            if (type == Emf::End)
                return stage.Finish();
            // Unlike in the WMF player the reader covers the whole record, so arguments start at
            // offset 8.
            Record(stage, type, TByteReader(all.Part(at, size)));
            at += size;
        }
    }

private:
    TByteReader all;
    TObjects objects;
    QSizeF dots; // per millimetre
    QRectF frame;
    // Set by SetMapMode. Records that change the size of window or view are obeyed only while this
    // is true; the other modes have fixed scales.
    bool stretched = false;

    static QPointF PointAt(const TByteReader& r, qint64 at) { return QPointF(r.Int(at), r.Int(at + 4)); }
    static QRectF BoxAt(const TByteReader& r, qint64 at)
    {
        return QRectF(PointAt(r, at), PointAt(r, at + 8));
    }
    static QPolygonF Points(const TByteReader& r, qint64 at, quint32 count, bool small)
    {
        QPolygonF points;
        // Ends with the record, whatever the count says, so a damaged count cannot make a huge
        // list.
        for (quint32 i = 0; i < count && at + (small ? 4 : 8) <= r.Length(); ++i, at += small ? 4 : 8)
            points << (small ? QPointF(r.Short(at), r.Short(at + 2)) : PointAt(r, at));
        return points;
    }
    static QTransform MatrixAt(const TByteReader& r, qint64 at)
    {
        return QTransform(r.Real(at), r.Real(at + 4), r.Real(at + 8), r.Real(at + 12), r.Real(at + 16),
                          r.Real(at + 20));
    }
    // Reads a picture. At `at` stand offset and length of its header, then offset and length of its pixels.
    static QImage PictureAt(const TByteReader& r, qint64 at, bool alpha = false)
    {
        const auto info = r.Part(r.Size(at), r.Size(at + 4)), bits = r.Part(r.Size(at + 8), r.Size(at + 12));
        // Operations such as a fill may come without a picture. The null image then lets Blit go
        // by the operation alone.
        return info.isEmpty() || bits.isEmpty() ? QImage() : ImageFrom(info, bits, alpha);
    }

    void SetMapMode(TStage::TState& now, int mode)
    {
        stretched = mode == 7 || mode == 8;
        constexpr double units[] = {0, 0, 10, 100, 100 / 25.4, 1000 / 25.4, 1440 / 25.4}; // per millimetre
        // Drops the scale of the mode before. Modes 7 and 8 stay at one to one until their size
        // records arrive.
        now.window = now.view = {1, 1};
        if (mode >= 2 && mode <= 6) {
            // Window and view together hold one millimetre, and the minus makes y grow upwards. In
            // mode 2, with 4 dots per millimetre, x 50 lands 50 * 4 / 10 = 20 dots to the right
            // and y 50 lands 20 dots up.
            now.window = QSizeF(units[mode], -units[mode]);
            now.view = dots;
        }
    }

    void Poly(TStage& stage, const TByteReader& r, bool small, bool closed)
    {
        const quint32 parts = r.Size(24);
        // The lengths of the parts start at byte 32 and the points follow: for two parts they
        // begin at 40.
        qint64 at = 32 + 4 * qint64(parts);
        QPainterPath path;
        // The check of the offset ends the loop soon when the number of parts is far too large for
        // the record.
        for (quint32 i = 0; i < parts && at <= r.Length(); ++i) {
            const quint32 count = r.Size(32 + 4 * qint64(i));
            path.addPolygon(Points(r, at, count, small));
            if (closed)
                path.closeSubpath();
            at += (small ? 4 : 8) * qint64(count);
        }
        stage.Draw(path, closed);
    }

    void Text(TStage& stage, const TByteReader& r, bool wide)
    {
        const quint32 length = r.Size(44), options = r.Size(52);
        // The length counts characters, so wide text takes twice as many bytes.
        const auto bytes = r.Part(r.Size(48), qint64(length) * (wide ? 2 : 1)).toByteArray();
        const QString text =
            wide ? QString::fromUtf16(reinterpret_cast<const char16_t*>(bytes.constData()), bytes.size() / 2)
                 : FromAnsi(bytes);
        if (options & FilledBox)
            stage.FillGround(BoxAt(r, 56));
        std::vector<double> steps;
        const qint64 widths = r.Size(72);
        // An offset of 0 means that there are no widths. They are also skipped if the decoded text
        // has another length than the record states, as with characters of two bytes, because
        // widths and characters would no longer match.
        if (widths > 0 && text.size() == length && widths + 4 * qint64(length) <= r.Length())
            for (quint32 i = 0; i < length; ++i)
                steps.push_back(r.Int(widths + 4 * qint64(i)));
        stage.Text(PointAt(r, 36), text, steps);
    }

    void Record(TStage& stage, Emf type, const TByteReader& r)
    {
        auto& now = stage.now;
        const bool small = type >= Emf::Curves16 && type <= Emf::Polygons16;
        const auto points = [&] { return Points(r, 28, r.Size(24), small); };
        // The current position becomes the first point and the last point the new position. As the
        // position is put in front before last() is called, a record without points leaves it
        // unchanged.
        const auto onward = [&] {
            QPolygonF all = points();
            all.prepend(now.position);
            now.position = all.last();
            return all;
        };
        switch (type) {
        case Emf::Curves:
        case Emf::Curves16:
            stage.Curves(points());
            break;
        case Emf::Polygon:
        case Emf::Polygon16:
            stage.Lines(points(), true);
            break;
        case Emf::Polyline:
        case Emf::Polyline16:
            stage.Lines(points(), false);
            break;
        case Emf::CurvesOnward:
        case Emf::CurvesOnward16:
            stage.Curves(onward());
            break;
        case Emf::LinesOnward:
        case Emf::LinesOnward16:
            stage.Lines(onward(), false);
            break;
        case Emf::Polylines:
        case Emf::Polylines16:
            Poly(stage, r, small, false);
            break;
        case Emf::Polygons:
        case Emf::Polygons16:
            Poly(stage, r, small, true);
            break;
        case Emf::WindowSize:
            if (stretched)
                now.window = QSizeF(r.Int(8), r.Int(12));
            break;
        case Emf::WindowOrigin:
            now.windoworigin = PointAt(r, 8);
            break;
        case Emf::ViewSize:
            if (stretched)
                now.view = QSizeF(r.Int(8), r.Int(12));
            break;
        case Emf::ViewOrigin:
            now.vieworigin = PointAt(r, 8);
            break;
        case Emf::Pixel:
            stage.SetPixel(PointAt(r, 8), ColorFrom(r.Size(16)));
            break;
        case Emf::MapMode:
            SetMapMode(now, r.Int(8));
            break;
        case Emf::GroundMode:
            now.opaque = r.Int(8) == OpaqueGround;
            break;
        case Emf::FillRule:
            now.fill = r.Int(8) == WindingFill ? Qt::WindingFill : Qt::OddEvenFill;
            break;
        case Emf::PenMode:
            stage.SetMode(r.Int(8));
            break;
        case Emf::TextAlign:
            now.align = r.Int(8);
            break;
        case Emf::TextColor:
            now.textcolor = ColorFrom(r.Size(8));
            break;
        case Emf::GroundColor:
            now.ground = ColorFrom(r.Size(8));
            break;
        case Emf::MoveTo:
            now.position = PointAt(r, 8);
            break;
        case Emf::ClipRect:
            stage.Clip(BoxAt(r, 8));
            break;
        case Emf::Save:
            stage.Save();
            break;
        case Emf::Restore:
            stage.Restore(r.Int(8));
            break;
        case Emf::SetWorld:
            now.world = MatrixAt(r, 8);
            break;
        case Emf::ChangeWorld: {
            const QTransform matrix = MatrixAt(r, 8);
            const int how = r.Int(32);
            // Case 2 applies the new matrix before the present world, case 3 after it. For a move
            // by 10 in a world that doubles, 2 shifts by 20 and 3 by 10.
            now.world = how == 1   ? QTransform()
                        : how == 2 ? matrix * now.world
                        : how == 3 ? now.world * matrix
                                   : matrix;
            break;
        }
        case Emf::Select:
            SelectObject(stage, r.Size(8));
            break;
        case Emf::NewPen:
            objects.Put(r.Size(8), PenOf(r.Int(12), r.Int(16), r.Size(24)));
            break;
        case Emf::NewBrush:
            objects.Put(r.Size(8), BrushOf(r.Int(12), r.Size(16), r.Int(20)));
            break;
        case Emf::Delete:
            objects.Delete(r.Size(8));
            break;
        case Emf::Ellipse:
            stage.Draw(EllipsePath(BoxAt(r, 8)));
            break;
        case Emf::Rectangle:
            stage.Draw(BoxPath(BoxAt(r, 8)));
            break;
        case Emf::RoundRect:
            stage.Draw(RoundPath(BoxAt(r, 8), r.Int(24), r.Int(28)));
            break;
        case Emf::Arc:
            stage.Arc(BoxAt(r, 8), PointAt(r, 24), PointAt(r, 32), TStage::arOpen);
            break;
        case Emf::Chord:
            stage.Arc(BoxAt(r, 8), PointAt(r, 24), PointAt(r, 32), TStage::arChord);
            break;
        case Emf::Pie:
            stage.Arc(BoxAt(r, 8), PointAt(r, 24), PointAt(r, 32), TStage::arPie);
            break;
        case Emf::LineTo:
            stage.LineTo(PointAt(r, 8));
            break;
        case Emf::BeginPath:
            stage.BeginPath();
            break;
        case Emf::EndPath:
            stage.EndPath();
            break;
        case Emf::CloseFigure:
            stage.CloseFigure();
            break;
        case Emf::FillPath:
            stage.PaintPath(false, true);
            break;
        case Emf::PaintPath:
            stage.PaintPath(true, true);
            break;
        case Emf::StrokePath:
            stage.PaintPath(true, false);
            break;
        case Emf::ClipPath:
            stage.ClipToPath(r.Int(8));
            break;
        case Emf::ClipRegion: {
            QPainterPath area;
            // Rectangles of 16 bytes start at 48, behind 16 bytes of the record and 32 of the
            // region's own header. The field at 8 counts the region with that header: 64 means two
            // rectangles, at 48 and 64.
            for (qint64 at = 48; at + 16 <= 16 + qint64(r.Size(8)) && at + 16 <= r.Length(); at += 16)
                area.addRect(BoxAt(r, at));
            stage.ClipToPixels(area, r.Int(12));
            break;
        }
        case Emf::CopyPicture:
        case Emf::StretchPicture:
        case Emf::BlendPicture: {
            const QRectF target(PointAt(r, 24), QSizeF(r.Int(32), r.Int(36)));
            // CopyPicture has no source size, and its record may end before byte 100, so the size
            // of the target is used.
            const QSizeF size = type == Emf::CopyPicture ? target.size() : QSizeF(r.Int(100), r.Int(104));
            // For the first two types this is the raster operation. For BlendPicture the third
            // byte is the opacity and the highest tells if pixels have their own: 0x01800000 means
            // that they do, with 128 / 255 on top.
            const quint32 blend = r.Size(40);
            const QRectF source(PointAt(r, 44), size);
            if (type == Emf::BlendPicture)
                stage.Blit(target, PictureAt(r, 84, blend >> 24 == 1), source, CopyOver,
                           (blend >> 16 & 255) / 255.0);
            else
                stage.Blit(target, PictureAt(r, 84), source, blend);
            break;
        }
        case Emf::StretchBitmap:
            stage.Blit(QRectF(PointAt(r, 24), QSizeF(r.Int(72), r.Int(76))), PictureAt(r, 48),
                       QRectF(PointAt(r, 32), QSizeF(r.Int(40), r.Int(44))), r.Size(68));
            break;
        case Emf::NewFont: {
            const QByteArray name = r.Part(40, 64).toByteArray();
            QString family =
                QString::fromUtf16(reinterpret_cast<const char16_t*>(name.constData()), name.size() / 2);
            family.truncate(std::max<qsizetype>(family.indexOf(QChar(0)), 0));
            objects.Put(r.Size(8),
                        FaceOf(family, r.Int(12), r.Int(20), r.Int(28), r.Byte(32), r.Byte(33), r.Byte(34)));
            break;
        }
        case Emf::AnsiText:
            Text(stage, r, false);
            break;
        case Emf::WideText:
            Text(stage, r, true);
            break;
        case Emf::NewStyledPen:
            objects.Put(r.Size(8), PenOf(r.Int(28), r.Int(32), r.Size(40)));
            break;
        default:
            break;
        }
    }

    void SelectObject(TStage& stage, quint32 index)
    {
        // The highest bit tells the predefined objects from those in the file's own table.
        if (!(index & 0x80000000))
            return stage.Select(objects.Get(index));
        // These numbers stand for predefined brushes and pens.
        constexpr quint32 greys[] = {0xFFFFFF, 0xC0C0C0, 0x808080, 0x404040, 0};
        // 0 to 4 are brushes from white to black, 5 paints nothing, 6 to 8 are the white, the
        // black and the invisible pen: 0x80000007 selects the black pen. Other numbers leave the
        // state as it is.
        const quint32 stock = index & 0xFF;
        if (stock < 5)
            stage.now.brush = QBrush(ColorFrom(greys[stock]));
        else if (stock == 5)
            stage.now.brush = QBrush();
        else if (stock == 6 || stock == 7)
            stage.now.pen = QPen(stock == 6 ? Qt::white : Qt::black, 0);
        else if (stock == 8)
            stage.now.pen = QPen(Qt::NoPen);
    }
};

// Works with both players, which share no base class but offer the same Extent and Play.
template <class TPlayer> std::optional<TBitmap> Played(QByteArrayView file, int* dpi)
{
    // The share falls from 1 to 1/4, 1/16 and 1/64, so there are at most four attempts. A quarter
    // of the pixels halves each side.
    constexpr double LargestSide = 0x7FFF, SmallestShare = 1 / 64.0;
    // At most about a square metre on the screen, or one pixel for each byte of a file with a large bitmap.
    const double most = std::max<qint64>(1 << 24, file.size());
    const auto sensible = [&](QSizeF size) {
        const int width = Round(size.width()), height = Round(size.height());
        return width > 0 && height > 0 && width <= LargestSide && height <= LargestSide &&
               double(width) * height <= most;
    };
    const auto [size, owndpi] = TPlayer(file).Extent();
    // A drawing that fits is made at its own size. A larger one is accepted if it would fit at
    // screen resolution, as a printed page does; otherwise its size is taken as nonsense.
    const bool whole = sensible(size);
    if (!whole && !sensible(size * ScreenDpi / owndpi))
        return {};
    // A drawing that takes too much work at this size is reduced further.
    for (double share = 1; share >= SmallestShare; share /= 4) {
        // The strictest of three limits wins. A page of 4960 by 7016 dots at 600 dpi in a small
        // file has 34.8 million; the root of 16.8 / 34.8 is about 0.69, which leaves about 417
        // dpi.
        const double reduction = whole ? 1
                                       : std::min({LargestSide / size.width(), LargestSide / size.height(),
                                                   std::sqrt(most * share / (size.width() * size.height()))});
        // Cutting off the fraction keeps the product within the limit, and the least side of 1
        // keeps a very narrow drawing from having no pixels.
        const auto pixels = [&](double side) {
            return whole ? Round(side) : std::max(1, Trunc(side * reduction));
        };
        try {
            // Made anew for each attempt, so that work done before does not count. The stage
            // charges it through a static call and is not handed the object.
            const TDrawBudget budget(TDrawBudget::Allowed(file.size()));
            // A new player is needed for each attempt, because playing fills its table of objects.
            auto drawing = TPlayer(file).Play(pixels(size.width()), pixels(size.height()), reduction);
            if (dpi && !whole)
                *dpi = Round(owndpi * reduction);
            return drawing;
        } catch (const std::bad_alloc&) {
            // At full size another attempt would be the same again, so it ends without a drawing.
            if (whole)
                break;
        }
    }
    return {};
}
}

bool IsWmf(QByteArrayView file)
{
    const TByteReader bytes(file);
    const int place = bytes.Word(0), version = bytes.Word(4); // place: 1 in memory, 2 on a disk
    // Without the key, three fields must agree: the kind, a header of 9 words, which are 18 bytes,
    // and one of two versions. An EMF file also starts with the word 1, but its header size does
    // not match here.
    return bytes.Size(0) == PlaceableKey ||
           ((place == 1 || place == 2) && 2 * bytes.Word(2) == WmfHeaderSize &&
            (version == 0x100 || version == 0x300));
}

bool IsEmf(QByteArrayView file)
{
    // The type 1 alone would be too weak a sign, so the signature and a header of at least 88
    // bytes are required as well.
    const TByteReader bytes(file);
    return Emf(bytes.Size(0)) == Emf::Header && bytes.Size(40) == EmfSignature &&
           bytes.Size(4) >= EmfHeaderSize;
}

std::optional<TBitmap> ReadMetafile(QByteArrayView file, int* dpi)
{
    // Set first, so that a failure or a drawing in its own size reports 0.
    if (dpi)
        *dpi = 0;
    return IsWmf(file)   ? Played<TWmfPlayer>(file, dpi)
           : IsEmf(file) ? Played<TEmfPlayer>(file, dpi)
                         : std::nullopt;
}
