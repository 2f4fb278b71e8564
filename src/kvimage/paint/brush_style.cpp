/*
 * Builds the stampers that brush and eraser paint with. LoadTip turns the picture file into a
 * 32-bit tip, either a single colour with the picture as its alpha or the picture's own colours.
 * BrushStamper then adds the cell size and the random variation from the ini section, while
 * EraserStamper ignores that section. Both set the tip to the size of the option bar as their last
 * step.
 */
#include "paint/brush_style.h"

#include "codecs/bmp.h"
#include "platform/files.h"
#include "platform/numbers.h"
#include "platform/settings.h"
#include "platform/texts.h"
#include "raster/clear_pixels.h"

#include <QFile>
#include <QFileInfo>

namespace kvimage
{
constexpr int MaxTipSize = 10000;

TBitmap LoadTip(const QString& file, TColor color)
{
    QFile source(file);
    std::optional<TBitmap> picture;
    // A file that cannot be opened leaves the optional empty and ends in the same error as an
    // unreadable picture.
    if (OpenToRead(source))
        picture = ReadBmp(source.readAll());
    if (!picture || picture->Empty())
        throw TStyleError("画笔风格的图像无法读取。");
    // Only a picture that is neither 8-bit nor named .pen keeps its colours; a .pen file with
    // colours is reduced to grey below.
    if (picture->Bits() != 8 && !file.endsWith(".pen", Qt::CaseInsensitive)) {
        // This must be asked before SetBits, after which every picture has 32 bits. A source
        // without alpha is made fully opaque.
        const bool opaque = picture->Bits() != 32;
        picture->SetBits(32);
        for (int y = 0; opaque && y < picture->Height(); ++y)
            for (int x = 0; x < picture->Width(); ++x)
                picture->Pixels32(y)[x].a = 255;
        // In another size, or turned, the tip would get an edge of hidden colours.
        TBitmap filled = Filled(*picture);
        // An empty result of Filled means that the picture is used as it is.
        return filled.Empty() ? std::move(*picture) : std::move(filled);
    }
    TBitmap coverage = std::move(*picture);
    if (coverage.Bits() != 8) {
        TBitmap grey(coverage.Width(), coverage.Height(), 8);
        TCanvas(grey).Draw(0, 0, coverage);
        coverage = std::move(grey);
    }
    TBitmap tip = TBitmap::Raw(coverage.Width(), coverage.Height(), 32);
    // Every pixel gets the same colour, and only the alpha differs: a coverage of 128 becomes that
    // colour at about half strength.
    for (int y = 0; y < tip.Height(); ++y)
        for (int x = 0; x < tip.Width(); ++x)
            tip.Pixels32(y)[x] = {BlueOf(color), GreenOf(color), RedOf(color), coverage.Row(y)[x]};
    return tip;
}

static void ReadVariation(const TToolOptions& options, TPenVariation& variation,
                          const std::function<int(const char* key, int otherwise)>& value)
{
    variation.nPenRndBrush = value("RandomPen", 0) != 0;
    variation.nPenRndColor = value("RandomColor", 0) != 0;
    variation.nPenRndX = Clamp(value("RandomX", 0), -MaxTipSize, MaxTipSize);
    variation.nPenRndY = Clamp(value("RandomY", 0), -MaxTipSize, MaxTipSize);
    variation.nPenRndRed = value("RedRnd", 255);
    variation.nPenRndGreen = value("GreenRnd", 255);
    variation.nPenRndBlue = value("BlueRnd", 255);
    // The option bar decides how the tip turns.
    const bool follows = options.BrushAngleText == "智能旋转";
    // When the tip follows the stroke, the step is a fixed 1 and the angle of the option bar is
    // not used.
    variation.nPenRevSpace = follows ? 1 : options.BrushAngle;
    variation.nPenRevOrder = follows                                ? TPenVariation::FromPress
                             : options.BrushAngleText == "随机旋转" ? TPenVariation::AtRandom
                                                                    : TPenVariation::InSteps;
}

TStamper BrushStamper(const TToolOptions& options)
{
    TStamper stamper;
    stamper.Color = options.ForeColor;
    stamper.penbmp = LoadTip(options.BrushFile, options.ForeColor);
    const QFileInfo file(options.BrushFile);
    const TIni ini(file.path() + "/PenBrush.ini");
    const auto value = [&](const char* key, int otherwise) {
        const auto text = ini.Value(file.fileName(), key);
        return text ? LenientInt(*text) : otherwise;
    };
    const auto size = [&](const char* key, int picture) {
        const int cell = value(key, picture);
        // A cell size outside 1 to 10000 counts as missing: PenWidth=0 gives the full width of the
        // picture.
        return cell >= 1 && cell <= MaxTipSize ? cell : picture;
    };
    ReadVariation(options, stamper.Variation, value);
    stamper.nPenWidth = size("PenWidth", stamper.penbmp.Width());
    stamper.nPenHeight = size("PenHeight", stamper.penbmp.Height());
    if (stamper.penbmp.Width() != stamper.nPenWidth || stamper.penbmp.Height() != stamper.nPenHeight) {
        // The whole sheet is put aside before penbmp shrinks to the size of one cell, since the
        // other cells could not be recovered afterwards. A picture that is a single cell leaves
        // nOldPenBmp unset.
        stamper.nOldPenBmp = stamper.penbmp;
        stamper.penbmp.SetSize(stamper.nPenWidth, stamper.nPenHeight);
    }
    stamper.Resize(options.BrushWidth, options.BrushHeight);
    return stamper;
}

TStamper EraserStamper(const TToolOptions& options, TColor color)
{
    TStamper stamper;
    stamper.penbmp = LoadTip(options.BrushFile, color);
    // LoadTip leaves the colours of a coloured picture alone, so the tip is painted over here to
    // erase in one colour.
    stamper.Paint(PixelOf(color));
    stamper.nPenWidth = stamper.penbmp.Width();
    stamper.nPenHeight = stamper.penbmp.Height();
    stamper.Resize(options.BrushWidth, options.BrushHeight);
    return stamper;
}
}
