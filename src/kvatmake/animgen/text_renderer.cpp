/*
 * Draws text onto a picture in one of two ways, chosen by whether the style file exists. Plain
 * text becomes an 8-bit coverage mask painted by Qt, through which the font colour is blended into
 * the picture. Styled text goes through TStyledText, which keeps the picture as layer 0 and the
 * text as layer 1 and flattens them. Layer 1 is created by the first SetText, so that call must
 * come before moving, centring or measuring the text.
 */
#include "animgen/text_renderer.h"

#include "animation/pictures.h"
#include "layerstyle/layer_style.h"
#include "layerstyle/style_file.h"
#include "platform/fonts.h"
#include "platform/memory.h"
#include "platform/numbers.h"
#include "raster/masks.h"
#include "text3d/text_layers.h"

#include <QFileInfo>
#include <QFontMetricsF>
#include <QPainter>
#include <QScopedValueRollback>

namespace kvatmake
{
namespace
{
// The lines of a text in a font of any size. Qt's metrics overflow for huge fonts, so those are scaled.
class TTextBlock
{
public:
    TTextBlock(const QString& txt, const TFont& font) : lines(txt.split('\n')), qt(FontOf(font))
    {
        // The split leaves an empty last line after a final line break. Without it "a\n" counts as
        // one line and "a\n\n" as two.
        if (txt.endsWith('\n'))
            lines.removeLast();
        // Qt works with at most 1024 pixels and `scale` makes up the rest: a font of 4096 pixels
        // is measured at 1024 with a scale of 4.
        const int pixels = std::min(qt.pixelSize(), 1024);
        scale = double(qt.pixelSize()) / pixels;
        qt.setPixelSize(pixels);
        const QFontMetricsF metrics(qt);
        ascent = Round(metrics.ascent());
        lineHeight = Round(metrics.height());
        double widest = 0;
        for (const QString& line : lines)
            widest = std::max(widest, metrics.horizontalAdvance(line));
        Size = {Round(widest * scale), Round(lineHeight * scale * lines.size())};
    }

    // An 8-bit mask of a part of the block: 255 is covered, 0 is not.
    TBitmap Coverage(const TRect& part) const
    {
        QImage paper(part.Width(), part.Height(), QImage::Format_Alpha8);
        RequireMemory(!paper.isNull());
        paper.fill(0);
        QFont sharp = qt;
        // The mask is painted hard-edged because DrawPlain does the smoothing, by painting at four
        // times the size and reducing.
        sharp.setStyleStrategy(QFont::NoAntialias);
        QPainter painter(&paper);
        painter.setRenderHint(QPainter::TextAntialiasing, false);
        painter.setFont(sharp);
        // The shift must come before the scaling, since `part` is in pixels of the full size. The
        // other way round, it would be multiplied by `scale`.
        painter.translate(-part.left, -part.top);
        painter.scale(scale, scale);
        for (int i = 0; i < lines.size(); ++i)
            painter.drawText(0, i * lineHeight + ascent, lines[i]);
        painter.end();
        TBitmap mask = TBitmap::Raw(part.Width(), part.Height(), 8);
        // Copied row by row because QImage pads its rows to a multiple of four bytes.
        for (int y = 0; y < mask.Height(); ++y)
            std::copy_n(paper.constScanLine(y), mask.Width(), mask.Row(y));
        return mask;
    }

    TSize Size;

private:
    QStringList lines;
    QFont qt;
    double scale;
    int ascent, lineHeight;
};

void DrawPlain(int x, int y, const QString& txt, const TTextLook& look, float ntm, TBitmap& picture)
{
    const int fine = look.Smooth ? 4 : 1;
    TFont font = look.Font;
    font.Size *= fine;
    const TTextBlock block(txt, font);
    const int overhang = font.Size / 2; // the last letter may reach out of the block
    const TRect whole{0, 0, (block.Size.width + overhang) / fine, block.Size.height / fine};
    // The picture's box is moved into the coordinates of the text, so only the visible part is
    // painted. At x = -30 the part starts at column 30 of the text, which lands on column 0 of the
    // picture.
    const TRect part = Intersection(whole, picture.Box().Moved(-x, -y));
    if (part.Empty())
        return;
    TBitmap mask = block.Coverage({part.left * fine, part.top * fine, part.right * fine, part.bottom * fine});
    if (look.Smooth)
        BoxReduce8x4(mask);
    const TPixel ink = PixelOf(font.Color);
    for (int row = 0; row < mask.Height(); ++row) {
        TPixel* const pixels = picture.Pixels(y + part.top + row) + (x + part.left);
        for (int column = 0; column < mask.Width(); ++column) {
            const double v = mask.Row(row)[column] / 255.0 * ntm;
            const auto mixed = [v](int ground, int text) {
                return uint8_t(Round(ground * (1 - v) + v * text));
            };
            // Pixels outside the letters are left untouched. At v = 0.5, a ground of 100 under an
            // ink of 200 becomes 150.
            if (TPixel& p = pixels[column]; v > 0)
                p = {mixed(p.b, ink.b), mixed(p.g, ink.g), mixed(p.r, ink.r)};
        }
    }
}

void DrawStyled(int x, int y, const QString& txt, const TTextLook& look, float ntm, TBitmap& picture)
{
    TStyledText text(picture);
    text.SetText(txt, look);
    text.MoveTo({x, y});
    TqzImageVcl& img = *text.qzImg;
    if (ntm != 1) {
        // Some effects ignore the layer's opacity. They fade under a copy of the picture laid over the text.
        const bool covered = img.Layers[1].nNotStyleTm;
        RequireMemory(!covered || img.AddLayerFromBitmap(picture));
        // The last layer is the copy of the picture if one was added, otherwise the text. At ntm =
        // 0.3 the copy gets 0.7, the text 0.3.
        img.SetLayerTransparency(img.LayerCount - 1, covered ? 1.0 - ntm : ntm);
    }
    picture = text.Flattened();
}
}

TSize MeasureText(const QString& txt, const TFont& font)
{
    return TTextBlock(txt, font).Size;
}

void DrawGoodTextToCanvas(int x, int y, const QString& txt, const TTextLook& look, float ntm, TBitmap& DstBmp)
{
    // A size of 0 is how the motions ask for an empty frame.
    if (look.Font.Size > 0 && !txt.trimmed().isEmpty())
        (QFileInfo(look.StyleFile).isFile() ? DrawStyled : DrawPlain)(x, y, txt, look, ntm, DstBmp);
}

TStyledText::TStyledText(const TBitmap& background) : qzImg(std::make_unique<TqzImageVcl>())
{
    // For a small picture, starting threads takes longer than they save.
    if (int64_t(background.Width()) * background.Height() > 500'000)
        qzImg->UseMachineThreads();
    RequireMemory(qzImg->AssignBitmap(background));
}

void TStyledText::SetText(const QString& txt, const TTextLook& look)
{
    // The global SetText needs its `::` below, because the member of the same name hides it.
    TkvFont record{};
    ::SetText(record.nText, txt);
    ::SetText(record.FontName, look.Font.Name);
    record.FontColor = look.Font.Color;
    record.FontSize = look.Font.Size;
    record.FontStyle = look.Font.Style;
    record.nOptimize = look.Smooth ? 3 : 0;
    // With only the picture there, the text layer is created. Later calls replace its record and
    // redraw it, which keeps its place in the document.
    const bool first = qzImg->LayerCount < 2;
    if (first) {
        RequireMemory(CreateTextLayer(*qzImg, 0, 0, record));
    } else {
        qzImg->Layers[1].nFont = record;
        RequireMemory(ReDrawTextLayer(*qzImg, 1));
    }
    if (QFileInfo(look.StyleFile).isFile())
        LoadLayerStyle(*qzImg, 1, look.StyleFile);
    // Loading keeps the bitmaps of effects that have the same size, though the text is another.
    RequireMemory(first || RefLayerStyle(*qzImg, 1));
}

void TStyledText::MoveTo(TPoint place)
{
    qzImg->Layers[1].lx = place.x;
    qzImg->Layers[1].ly = place.y;
}

void TStyledText::Center()
{
    // A text larger than the picture gets a negative position and sticks out on both sides: (300 -
    // 400) / 2 = -50.
    MoveTo({(qzImg->PicWidth - Size().width) / 2, (qzImg->PicHeight - Size().height) / 2});
}

TBitmap TStyledText::Flattened()
{
    TBitmap flat;
    RequireMemory(qzImg->OutBitmap(flat, true));
    return In24Bits(std::move(flat));
}

TBitmap TStyledText::Over(const TBitmap& picture)
{
    // The new picture stays in layer 0, so later calls of Flattened show it too.
    RequireMemory(qzImg->SetLayerImage(0, picture));
    return Flattened();
}

TBitmap TStyledText::Alone()
{
    // Both settings return to their old values when the function ends, also when RequireMemory
    // throws.
    const QScopedValueRollback hidden(qzImg->Layers[0].nShow, false);
    const QScopedValueRollback clear(qzImg->BackType, uint8_t(0));
    TBitmap flat;
    RequireMemory(qzImg->OutBitmap(flat, false));
    return flat;
}
}
