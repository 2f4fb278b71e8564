/*
 * Runs tables of expected results against operations on a document, with all pictures made from
 * short descriptions instead of image files. CheckTable reads the rows through ClaimRows and
 * RowsOf, builds a TScene from each row's arguments and input, runs the row's operation on it and
 * compares every expected key with what Value returns. The scene is the shared state: operations
 * find their arguments, options and source pictures in it and can leave answers there. Pictures
 * are compared by Fingerprint, a size and a checksum, so their description and the arithmetic in
 * PictureOf must stay exactly as they are for the tables to hold.
 */
#include "support/golden.h"

#include "platform/numbers.h"
#include "support/test_data.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QRegularExpression>

#include <cstring>

namespace
{
// Splits at a separator outside parentheses.
QStringList Split(const QString& text, const QString& separator)
{
    // Split("N(3,2,1),5", ",") gives "N(3,2,1)" and "5". Two separators in a row give an empty
    // part, which callers that split at spaces skip, and an empty text gives one empty part.
    QStringList parts;
    int depth = 0;
    qsizetype start = 0;
    for (qsizetype i = 0; i < text.size(); ++i) {
        depth += text[i] == '(' ? 1 : text[i] == ')' ? -1 : 0;
        if (depth == 0 && text.mid(i, separator.size()) == separator) {
            parts << text.mid(start, i - start);
            start = i + separator.size();
            // One less than the start of the next part, because the loop adds one.
            i = start - 1;
        }
    }
    return parts << text.mid(start);
}

// "name(a,b)" in its name and arguments.
std::pair<QString, QStringList> Call(const QString& text)
{
    // A text without a parenthesis is all name. The last character is dropped unread as the
    // closing parenthesis: "at(3,4)" has 7 characters and the parenthesis at 2, so the 3
    // characters "3,4" remain.
    const auto open = text.indexOf('(');
    if (open < 0)
        return {text, {}};
    const QString inner = text.mid(open + 1, text.size() - open - 2);
    return {text.left(open), inner.isEmpty() ? QStringList() : Split(inner, ",")};
}

// Each letter here has its branch in PictureOf. A new kind of picture needs both, or a scene takes
// its description for a call and files it under options.
bool IsPicture(const QString& word)
{
    static const QRegularExpression pattern("^[PNGFCAHBD]\\(");
    return pattern.match(word).hasMatch();
}

// Keeps the low eight bits: 280 becomes 24 and -10 becomes 246. Clamp255 would cut off such values
// instead.
uint8_t Wrapped(int value)
{
    return static_cast<uint8_t>(value & 255);
}

// Works on a copy with 32 bits. The alpha plane must be at least as large as the colours, since
// their size drives the loop.
TBitmap WithAlpha(const TPlanes& planes)
{
    TBitmap bitmap = planes.colors;
    bitmap.SetBits(32);
    for (int y = 0; y < bitmap.Height(); ++y)
        for (int x = 0; x < bitmap.Width(); ++x)
            bitmap.Pixels32(y)[x].a = planes.alpha.Row(y)[x];
    return bitmap;
}

// Takes the numbers in pairs; an odd one at the end is dropped, so 1,2,3 gives the single point
// 1,2.
std::vector<TPoint> PointsOf(const QStringList& numbers)
{
    std::vector<TPoint> points;
    for (qsizetype i = 0; i + 1 < numbers.size(); i += 2)
        points.push_back({numbers[i].toInt(), numbers[i + 1].toInt()});
    return points;
}

// Writes the form that TScene::Points reads, as in 1,2;3,4. No points give an empty text.
QString PointsText(const std::vector<TPoint>& points)
{
    QStringList texts;
    for (const TPoint& point : points)
        texts << QString("%1,%2").arg(point.x).arg(point.y);
    return texts.join(';');
}

TBitmap Plane(int width, int height, uint8_t value)
{
    TBitmap plane(width, height, 8);
    plane.Fill(value);
    return plane;
}
}

// The first two arguments are width and height, the meaning of the others depends on the letter.
// Alpha starts at 255, and the kinds G, C and A leave it so.
TPlanes PictureOf(const QString& description)
{
    const auto [kind, arguments] = Call(description);
    // A missing argument counts as 0. The reference args is there because C++17 does not let a
    // lambda capture a structured binding by its name.
    const auto number = [&, &args = arguments](int i) { return args.value(i).toInt(); };
    const int w = number(0), h = number(1);
    TPlanes planes{TBitmap(w, h, 24), Plane(w, h, 255)};
    // Goes row by row from left to right. The kinds N and H depend on this order, because each
    // pixel moves their generator on.
    const auto each = [&](auto pixel) {
        for (int y = 0; y < h; ++y)
            for (int x = 0; x < w; ++x)
                pixel(x, y, planes.colors.Pixels(y)[x], planes.alpha.Row(y)[x]);
    };
    // The steps differ per component and wrap around, so shifted or swapped pixels show. At x = 2,
    // y = 0 the first component is 280, stored as 24; at x = 13 alpha is -5, stored as 251.
    const auto striped = [](int x, int y, TPixel& p, uint8_t& a) {
        p = {Wrapped(90 * x + 17 * y + 100), Wrapped(5 * x + 53 * y + 20), Wrapped(37 * x + 11 * y)};
        a = Wrapped(255 - 20 * x - 10 * y);
    };
    if (kind == "P") {
        each(striped);
    } else if (kind == "N" || kind == "H") {
        // Alpha has its own generator one seed further on, so the alpha values do not depend on
        // how many steps the colours take.
        uint32_t state = number(2), alphastate = state + 1;
        const auto step = [half = kind == "H"](uint32_t& s) {
            // Unsigned overflow is the modulo of this generator. From seed 1 the state becomes
            // 1015568748, whose top byte is 60; kind H turns that into 0, as it is below 128.
            s = s * 1664525u + 1013904223u;
            const uint8_t value = s >> 24;
            return half ? uint8_t(value >= 128 ? 255 : 0) : value;
        };
        each([&](int, int, TPixel& p, uint8_t& a) {
            // One statement per component fixes the order of the steps; changing it would change
            // every checksum of such a picture.
            p.b = step(state);
            p.g = step(state);
            p.r = step(state);
            a = step(alphastate);
        });
    } else if (kind == "G") {
        // Gradients from 0 in the top left corner to 255 in the bottom right. Width and height
        // must be at least 2, as the divisors are w - 1 and h - 1.
        each([&](int x, int y, TPixel& p, uint8_t&) {
            p = {Wrapped(255 * (x + y) / (w + h - 2)), Wrapped(255 * y / (h - 1)),
                 Wrapped(255 * x / (w - 1))};
        });
    } else if (kind == "F") {
        // The third argument is the colour and the fourth is alpha, which is 0 when left out.
        planes.colors.FillColor(TScene::ColorFrom(arguments[2]));
        planes.alpha.Fill(Wrapped(number(3)));
    } else if (kind == "C") {
        // Repeats the listed colours in reading order, across the ends of rows. With width 3 and
        // two colours, the first pixel of the second row has index 3 and gets the second colour.
        // At least one colour must be given.
        each([&, &args = arguments](int x, int y, TPixel& p, uint8_t&) {
            p = PixelOf(TScene::ColorFrom(args[2 + (y * w + x) % (args.size() - 2)]));
        });
    } else if (kind == "A") {
        // Counts upwards from the third argument, one per pixel, with the low byte in the first
        // component: 255 is stored as 255, 0, 0 and 256 as 0, 1, 0.
        each([&](int x, int y, TPixel& p, uint8_t&) {
            const int color = number(2) + y * w + x;
            p = {Wrapped(color), Wrapped(color >> 8), Wrapped(color >> 16)};
        });
    } else if (kind == "B") {
        // The arguments are the left and top edge, then the width and height of the box: 2,3,4,5
        // runs from 2,3 to 6,8.
        const TRect box{number(2), number(3), number(2) + number(4), number(3) + number(5)};
        each([&](int x, int y, TPixel& p, uint8_t& a) {
            a = box.Contains(x, y) ? 255 : 0;
            p = {a, a, a};
        });
    } else if (kind == "D") {
        each([&](int x, int y, TPixel& p, uint8_t& a) {
            striped(x, y, p, a);
            // Distances from the centre are doubled to stay whole numbers, and 64 bits wide
            // because the products grow with the fourth power of the size. Alpha is 255 around the
            // middle and falls to 0 at the ellipse that touches the edges. With 101 by 101 pixels
            // the centre gives 510, clamped to 255, the pixel at 100,50 gives 510 - 499 = 11, and
            // a corner gives -489, clamped to 0.
            const int64_t dx = 2 * x + 1 - w, dy = 2 * y + 1 - h, ww = int64_t(w) * w, hh = int64_t(h) * h;
            a = Clamp255(int(510 - 510 * (dx * dx * hh + dy * dy * ww) / (ww * hh)));
        });
    } else {
        // The test fails but goes on, with a picture of the requested size.
        ADD_FAILURE() << "unknown picture " << description.toStdString();
    }
    return planes;
}

// The name before the parenthesis is ignored; the two terms are factor and offset. With -1,255 the
// table is inverted, and with 2,10 entry 200 is 410, stored as 154.
std::array<uint8_t, 256> TableOf(const QString& description)
{
    const QStringList terms = Call(description).second;
    std::array<uint8_t, 256> table;
    for (int i = 0; i < 256; ++i)
        table[i] = Wrapped(terms[0].toInt() * i + terms[1].toInt());
    return table;
}

// Eight capital hex digits with leading zeros, from zlib's CRC-32. No bytes at all give 00000000.
QString CrcText(const void* bytes, std::size_t size)
{
    return QString("%1").arg(crc32(0, static_cast<const Bytef*>(bytes), size), 8, 16, QChar('0')).toUpper();
}

QString Fingerprint(const TBitmap& bitmap)
{
    uLong crc = 0;
    // Sums each row on its own and only the bytes that its pixels use, so whatever follows a row
    // in memory has no influence.
    for (int y = 0; y < bitmap.Height(); ++y)
        crc = crc32(crc, bitmap.Row(y), bitmap.Width() * bitmap.Bits() / 8);
    // The capitals are meant for the hex digits, so the x of the size is turned back. An empty
    // bitmap reads 0x0:00000000.
    return QString("%1x%2:%3")
        .arg(bitmap.Width())
        .arg(bitmap.Height())
        .arg(crc, 8, 16, QChar('0'))
        .toUpper()
        .replace('X', 'x');
}

// Skips the first character without looking at it, then reads six hex digits: #F0C080 gives 240,
// 192 and 128. A text that is no number gives black.
TColor TScene::ColorFrom(const QString& text)
{
    const int value = text.mid(1).toInt(nullptr, 16);
    return ColorOf(value >> 16 & 255, value >> 8 & 255, value & 255);
}

// The argument must have four numbers with commas between them, because the parts are read without
// a check of their count.
TRect TScene::Rect(int place) const
{
    const auto parts = Text(place).split(',');
    return {parts[0].toInt(), parts[1].toInt(), parts[2].toInt(), parts[3].toInt()};
}

std::vector<TPoint> TScene::Points(int place) const
{
    return PointsOf(Text(place).split(QRegularExpression("[,;]")));
}

// A stop is a colour and a position, as in #FF0000:0.5. Without a colon the position is 0.
std::vector<TColorListRcd> TScene::Stops(int place) const
{
    std::vector<TColorListRcd> stops;
    for (const QString& part : Text(place).split(QRegularExpression("[,;]")))
        stops.push_back({ColorFrom(part.section(':', 0, 0)), 0, part.section(':', 1).toDouble()});
    return stops;
}

// img refers to the document in owner, so owner must be declared before it in the class: members
// are initialised in the order of their declaration.
TScene::TScene(const QString& args, const QString& input, const TOperations& operations)
    : owner(std::make_unique<TqzImageVcl>()), img(*owner)
{
    // Only the text after the first "=" is kept, so operations find arguments by place and their
    // order in the table matters.
    for (const QString& pair : Split(args, " "))
        if (!pair.isEmpty())
            arguments << pair.section('=', 1);
    // These inputs leave the document as its constructor made it, and src and src8 get no
    // defaults.
    if (input.isEmpty() || input == "-" || input == "new")
        return;

    bool canvas = false;
    TBitmap srcalpha;
    std::function<void()> later; // a selection built or a picture exchanged after the layer stands
    // Layers stand from the bottom up with " | " between them, and the words of a layer take
    // effect from left to right, apart from its picture.
    const auto layerwords = Split(input, " | ");
    for (int i = 0; i < layerwords.size(); ++i) {
        TqzLayer& layer = img.Layers[i];
        const auto words = Split(layerwords[i], " ");
        // The picture first: at() and fields may stand before it.
        for (const QString& word : words) {
            if (IsPicture(word)) {
                const TPlanes planes = PictureOf(word);
                layer.Data = planes.colors;
                layer.mark8 = planes.alpha;
                img.LayerCount = i + 1;
            }
        }
        TSelRgn& sel = img.SelRgn;
        for (const QString& word : words) {
            if (IsPicture(word) || word.isEmpty())
                continue;
            const auto equals = word.indexOf('=');
            const auto paren = word.indexOf('(');
            // An "=" before any parenthesis makes the word a field, as in mask=P(3,3). Otherwise
            // it is a call, as in at(3,4), even with an "=" inside the parentheses.
            if (equals < 0 || (paren >= 0 && paren < equals)) {
                const auto [name, list] = Call(word);
                const auto n = [&, &l = list](int k) { return l.value(k).toInt(); };
                if (name == "at") {
                    layer.lx = n(0);
                    layer.ly = n(1);
                } else if (name == "sel" || name == "selfull" || name == "selnoise") {
                    sel.Lx = n(0);
                    sel.Ly = n(1);
                    // The type is read from the end because selnoise has a seed before it:
                    // sel(x,y,w,h,type), but selnoise(x,y,w,h,seed,type).
                    sel.nType = list.last().toInt();
                    sel.nSeled = true;
                    if (name == "selnoise") {
                        sel.nRgn = PictureOf(QString("N(%1,%2,%3)").arg(n(2)).arg(n(3)).arg(n(4))).alpha;
                    } else {
                        // selfull keeps the 255 everywhere, since the loop ends at once for it.
                        // sel overwrites it with diagonal steps from 0 to 255: where x + y is 4
                        // the value is 204, where it is 6 it is 0 again.
                        sel.nRgn = Plane(n(2), n(3), 255);
                        for (int y = 0; name == "sel" && y < n(3); ++y)
                            for (int x = 0; x < n(2); ++x)
                                sel.nRgn.Row(y)[x] = 51 * ((x + y) % 6);
                    }
                } else if (name == "shape") {
                    // Sets the type and the points alone; nSeled and the region stay as they are.
                    sel.nType = n(0);
                    sel.nRgnPts = PointsOf(list.mid(1));
                } else {
                    // Unknown calls and, further down, unknown fields are kept for the operation
                    // to read, so a misspelt word is not reported here.
                    options[name] = list.join(',');
                }
                continue;
            }
            const QString key = word.left(equals), value = word.mid(equals + 1);
            const bool on = value == "true" || value == "1";
            const int number = value.toInt();
            if (key == "canvas") {
                img.PicWidth = value.section('x', 0, 0).toInt();
                img.PicHeight = value.section('x', 1).toInt();
                // Without this word the canvas takes the size of the bottom layer after the loop.
                canvas = true;
            } else if (key == "back") {
                img.BackType = value != "transparent";
                if (img.BackType)
                    img.backColor = ColorFrom(value);
            } else if (key == "current") {
                img.CurrID = number;
            } else if (key == "zoom") {
                img.ZoomValue = value.toDouble();
            } else if (key == "phase") {
                sel.nIID = number;
            } else if (key == "ThreadCount") {
                img.CanUseThread = number > 1;
                img.ThreadCount = number;
            } else if (key == "corner") {
                sel.nX1 = value.section(',', 0, 0).toInt();
                sel.nY1 = value.section(',', 1).toInt();
            } else if (key == "selmask") {
                // Replaces only the pixels of the region. Position and type stay as earlier words
                // set them.
                sel.nRgn = PictureOf(value).alpha;
                sel.nSeled = true;
            } else if (key == "opacity") {
                layer.Transparency = value.toDouble();
            } else if (key == "mode") {
                layer.AC = number;
            } else if (key == "kind") {
                layer.nType = number;
                // Lets a layer without a picture count too. The maximum keeps a larger count that
                // is already there.
                img.LayerCount = std::max(img.LayerCount, i + 1);
            } else if (key == "mask") {
                layer.Mark = PictureOf(value).colors;
                layer.UseMark = true;
            } else if (key == "alpha") {
                // A plain number fills a plane of the layer's size, which is known by now because
                // pictures are read first.
                layer.mark8 = IsPicture(value) ? PictureOf(value).alpha
                                               : Plane(layer.Data.Width(), layer.Data.Height(), number);
            } else if (key == "name") {
                // A space would end the word, so names are written with underscores.
                layer.nName = QString(value).replace('_', ' ');
            } else if (key == "names") {
                const auto names = value.split(',');
                for (int k = 0; k < names.size(); ++k)
                    img.Layers[k].nName = QString(names[k]).replace('_', ' ');
                // The number of names becomes the number of layers, even when it is smaller than
                // before.
                img.LayerCount = names.size();
            } else if (key == "TheLastLayerID") {
                img.TheLastLayerID = number;
            } else if (key == "state") {
                layer.nState = number;
            } else if (key == "link") {
                layer.nLayerGroup = number;
            } else if (key == "visible" || key == "nShow") {
                layer.nShow = on;
            } else if (key == "nAngle") {
                layer.nGraphic.nAngle = number;
            } else if (key == "nWidth") {
                layer.nGraphic.nWidth = number;
            } else if (key == "nHeight") {
                layer.nGraphic.nHeight = number;
            } else if (key == "nFillColor") {
                layer.nGraphic.nFillColor = number;
            } else if (key == "nColor") {
                layer.nGraphic.nColor = number;
            } else if (key == "nPenWidth") {
                layer.nGraphic.nPenWidth = number;
            } else if (key == "ptsCount") {
                layer.nGraphic.ptsCount = number;
            } else if (key == "pts") {
                const auto points = PointsOf(value.split(QRegularExpression("[,;]")));
                // Copies at most 11 points; with fewer, the remaining entries keep their values.
                std::copy_n(points.begin(), std::min<std::size_t>(points.size(), 11), layer.nGraphic.pts);
            } else if (key == "nStyle") {
                layer.nFont.nStyle = number;
            } else if (key.startsWith("curve")) {
                const auto curve = TableOf(value);
                // Each curve starts 500 entries after the one before and fills 256 of them: curve2
                // goes to 1000 up to 1255.
                std::copy(curve.begin(), curve.end(), layer.nFont.nTextFontID + 500 * key.mid(5).toInt());
            } else if (key == "src" || key == "src24") {
                const TPlanes planes = PictureOf(value);
                // The alpha plane is set aside as well, as the fallback for src8 in a scene
                // without layers.
                src = planes.colors;
                srcalpha = planes.alpha;
            } else if (key == "src32") {
                src = WithAlpha(PictureOf(value));
            } else if (key == "src8") {
                src8 = PictureOf(value).alpha;
            } else if (key == "dst" || key == "dst24") {
                dst = PictureOf(value).colors;
            } else if (key == "dst8") {
                dst = PictureOf(value).alpha;
            } else if (key == "dst32") {
                dst = WithAlpha(PictureOf(value));
            } else if (key == "msk") {
                msk = PictureOf(value).colors;
            } else if (key == "now") {
                // Unlike a bare picture, this one takes effect at its place among the words, so a
                // set= before it still works on the old picture.
                const TPlanes planes = PictureOf(value);
                layer.Data = planes.colors;
                layer.mark8 = planes.alpha;
            } else if (key == "set") {
                // Runs an operation of the table as preparation, on the document as far as it is
                // built: a canvas size taken from the bottom layer and CanDraw are set only after
                // the loop.
                const auto [name, list] = Call(value);
                const auto found = operations.find(name);
                if (found == operations.end()) {
                    ADD_FAILURE() << "unknown operation in set= " << name.toStdString();
                    continue;
                }
                // The operation reads its arguments by place like any other, so it gets its own
                // list and the row's arguments come back afterwards.
                const QStringList own = std::exchange(arguments, list);
                // Stays set after the loop, so the operation under test works on the layer of the
                // last set= too.
                index = i;
                found->second.run(*this);
                arguments = own;
                // Otherwise an answer of the preparation could pass for one of the operation under
                // test, as Value looks there first.
                answers.clear();
            } else {
                options[key] = value;
            }
        }
    }
    if (!canvas && img.LayerCount > 0) {
        img.PicWidth = img.Layers[0].Data.Width();
        img.PicHeight = img.Layers[0].Data.Height();
    }
    img.CanDraw = img.LayerCount > 0;
    // Operations that need a source picture get the one of the layer at index when the input names
    // none.
    if (src.Empty())
        src = img.Layers[index].Data;
    if (src8.Empty())
        src8 = img.LayerCount > 0 ? TBitmap(img.Layers[index].mark8) : srcalpha;
}

// An unknown key gives an empty text. CheckTable skips expectations without a value, so a misspelt
// key with a value fails there.
QString TScene::LayerValue(int number, const QString& key) const
{
    const TqzLayer& layer = img.Layers[number];
    const auto text = [](double value) { return QString::number(value, 'g', 15); };
    if (key == "data")
        return Fingerprint(layer.Data);
    if (key == "alpha")
        return Fingerprint(layer.mark8);
    if (key == "mask")
        return layer.UseMark ? Fingerprint(layer.Mark) : "none";
    if (key == "pos")
        return QString("%1,%2").arg(layer.lx).arg(layer.ly);
    if (key == "opacity")
        return text(layer.Transparency);
    if (key == "mode")
        return QString::number(layer.AC);
    if (key == "kind")
        return QString::number(layer.nType);
    if (key == "state")
        return QString::number(layer.nState);
    if (key == "link" || key == "group")
        return QString::number(layer.nLayerGroup);
    if (key == "visible")
        return layer.nShow ? "true" : "false";
    // Back to the spelling of name= in the input: "Layer 1" reads Layer_1.
    if (key == "name")
        return Escaped(layer.nName).replace("%20", "_");
    if (key == "merged") {
        TBitmap merged = WithAlpha({layer.Data, layer.mark8});
        for (int y = 0; y < merged.Height(); ++y)
            for (int x = 0; x < merged.Width(); ++x)
                if (merged.Pixels32(y)[x].a == 0)
                    merged.Pixels32(y)[x] = {};
        return Fingerprint(merged);
    }
    return {};
}

// The order of the lookups decides: an answer left by the operation hides everything else, then
// come keys such as L1.name, then those of the document, and what is left goes to the layer at
// index.
QString TScene::Value(const QString& key) const
{
    if (answers.contains(key))
        return answers[key];
    static const QRegularExpression layered("^L(\\d+)\\.(.+)$");
    if (const auto match = layered.match(key); match.hasMatch())
        return LayerValue(match.captured(1).toInt(), match.captured(2));
    const TSelRgn& sel = img.SelRgn;
    if (key == "show")
        return Fingerprint(img.ShowBmp);
    if (key == "dst" || key == "dst32")
        return Fingerprint(dst);
    if (key == "backdrop" || key == "BackBmp")
        return Fingerprint(img.BackBmp);
    if (key == "canvas")
        return QString("%1x%2").arg(img.PicWidth).arg(img.PicHeight);
    if (key == "layers" || key == "count")
        return QString::number(img.LayerCount);
    if (key == "current")
        return QString::number(img.CurrID);
    if (key == "ThreadCount")
        return QString::number(img.ThreadCount);
    if (key == "TheLastLayerID")
        return QString::number(img.TheLastLayerID);
    if (key == "phase")
        return QString::number(sel.nIID);
    // Reads "none" only when nothing is selected and the region is empty too. Otherwise the size
    // from the fingerprint goes before the type and its checksum to the end, as in -3,7,21x13,
    // then the type, a colon and eight digits.
    if (key == "sel")
        return !sel.nSeled && sel.nRgn.Empty() ? "none"
                                               : QString("%1,%2,%3,%4:%5")
                                                     .arg(sel.Lx)
                                                     .arg(sel.Ly)
                                                     .arg(Fingerprint(sel.nRgn).section(':', 0, 0))
                                                     .arg(sel.nType)
                                                     .arg(Fingerprint(sel.nRgn).section(':', 1));
    if (key == "selected")
        return sel.nSeled ? "true" : "false";
    if (key == "points" || key == "selpts")
        return PointsText(sel.nRgnPts);
    if (key == "selcorner")
        return QString("%1,%2").arg(sel.nX1).arg(sel.nY1);
    if (key == "outline")
        return QString("%1:%2")
            .arg(sel.nPts.size())
            .arg(CrcText(sel.nPts.data(), sel.nPts.size() * sizeof(TPoint)));
    if (key == "guides") {
        QStringList texts;
        for (const TGuide& guide : img.CKLines)
            texts << QString("%1%2").arg(guide.Kind ? "v" : "h").arg(guide.Pos);
        return texts.join(',');
    }
    return LayerValue(index, key);
}

std::vector<TTableRow> RowsOf(const QString& table)
{
    const QStringList lines = LinesOf(TestData(table));
    std::vector<TTableRow> rows;
    // A table without this header yields no rows, which ClaimRows then reports as a failure. Cells
    // missing at the end of a line are empty texts.
    if (lines.value(0).startsWith("case\toperation\t"))
        for (const QString& line : lines.mid(1)) {
            const QStringList cells = line.split('\t');
            rows.push_back({cells[0], cells.value(1), cells.value(2), cells.value(3), cells.value(4)});
        }
    return rows;
}

// Drops the rows whose operation the caller does not run. None left is a failure, so a misspelt
// table or operation cannot pass unnoticed.
std::vector<TTableRow> ClaimRows(const QString& table, const std::function<bool(const QString&)>& runs)
{
    std::vector<TTableRow> rows = RowsOf(table);
    std::erase_if(rows, [&](const TTableRow& row) { return !runs(row.Operation); });
    EXPECT_FALSE(rows.empty()) << "No row of " << table.toStdString() << " has one of these operations";
    QStringList claims;
    for (const TTableRow& row : rows)
        claims << table + ' ' + row.Operation;
    // With TABLE_CLAIMS set, each row that is left adds a line with its table and operation to a
    // file named after the test program. The file is opened for appending, because every call in a
    // program adds to it.
    if (const QString folder = qEnvironmentVariable("TABLE_CLAIMS"); !folder.isEmpty()) {
        QDir().mkpath(folder);
        QFile file(QString("%1/%2.claims").arg(folder, QCoreApplication::applicationName()));
        EXPECT_TRUE(file.open(QIODevice::Append) && file.write((claims.join('\n') + '\n').toUtf8()) > 0);
    }
    return rows;
}

void CheckTable(const QString& table, const TOperations& operations)
{
    for (const TTableRow& row :
         ClaimRows(table, [&](const QString& name) { return operations.contains(name); })) {
        SCOPED_TRACE(row.Case.toStdString());
        // A new scene for each row, so nothing that one operation changes reaches the next.
        TScene scene(row.Arguments, row.Input, operations);
        // An index left by a set= in the input takes precedence, unless it is 0.
        if (scene.index == 0) // an index= argument names the layer
            for (const QString& pair : row.Arguments.split(' '))
                if (pair.startsWith("index="))
                    scene.index = pair.mid(6).toInt();
        operations.at(row.Operation).run(scene);
        QString prefix; // after the document each layer, from the bottom up
        int layer = 0;
        // The first "|" switches to the keys of L0, the second to L1. In "layers=2 | name=a |
        // name=b" the last part is looked up as L1.name.
        for (const QString& expected : row.Expect.split(' ')) {
            if (expected == "|")
                prefix = QString("L%1.").arg(layer++);
            const QString key = prefix + expected.section('=', 0, 0), value = expected.section('=', 1);
            if (value.isEmpty())
                continue;
            EXPECT_EQ(scene.Value(key).toStdString(), value.toStdString())
                << row.Operation.toStdString() << " " << key.toStdString();
        }
    }
}

// The percent sign must go first, or it would be escaped again in the codes of the others: "a b"
// would end as a%2520b instead of a%20b. Spaces and bars are replaced because they separate words
// and layers in the tables.
QString Escaped(QString text)
{
    return text.replace("%", "%25").replace(" ", "%20").replace("|", "%7C");
}
