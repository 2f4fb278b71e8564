/*
 * Maps the settings of a text onto record fields whose meaning depends on nUseRTF and nStyle, with
 * a getter and a setter for each setting. RCValue may hold an angle, two spacings or a start with
 * a radius, so both selectors must be set before a setting is written; changing them later makes
 * the same bits read as something else. The places of free letters are spread bytewise over the
 * units behind the text.
 */
#include "text3d/text_settings.h"

#include "platform/numbers.h"
#include "text3d/style_lists.h"

static bool HasLines(const TkvFont& font)
{
    return font.nStyle == tsLines || font.nStyle == tsColumns;
}

// ---- RCValue is the angle of rich text in lines. In plain text it depends on the style.

static bool TurnsByRCValue(const TkvFont& font)
{
    // Plain text needs RCValue for its own style, so its layer angle lies in UnderLineWidth, as it
    // does for rich text in the remaining styles.
    return font.nUseRTF && (HasLines(font) || font.nStyle == tsTurnedLine);
}

int LayerAngle(const TkvFont& font)
{
    return TurnsByRCValue(font) ? font.RCValue : font.UnderLineWidth;
}

void SetLayerAngle(TkvFont& font, int degrees)
{
    (TurnsByRCValue(font) ? font.RCValue : font.UnderLineWidth) = degrees;
}

int StyleAngle(const TkvFont& font)
{
    return font.RCValue;
}

void SetStyleAngle(TkvFont& font, int degrees)
{
    font.RCValue = degrees;
}

// Each half keeps 16 bits. Without the cut to uint16_t a negative low half would flood the high
// one: Packed(-2, 3) is 0x0003FFFE and reads back as -2 and 3.
static int32_t Packed(int low, int high)
{
    return int32_t(uint32_t(high) << 16 | uint16_t(low));
}

TTextSpacing SpacingOf(const TkvFont& font, const TqzGraphic& graphic)
{
    if (font.nUseRTF)
        return {font.TxtSpace, font.LineSpace};
    if (HasLines(font))
        return {int16_t(font.RCValue), int16_t(font.RCValue >> 16)};
    if (font.nStyle == tsCircle || font.nStyle == tsWrapAround)
        return {graphic.pts[0].x, 0};
    return {};
}

void SetSpacing(TkvFont& font, TqzGraphic& graphic, TTextSpacing spacing)
{
    if (font.nUseRTF) {
        font.TxtSpace = spacing.letter;
        font.LineSpace = spacing.line;
        return;
    }
    graphic.pts[0].x = spacing.letter;
    // Other plain styles may keep an angle or the wrap in RCValue, which must survive a change of
    // spacing.
    if (HasLines(font))
        font.RCValue = Packed(spacing.letter, spacing.line);
}

TWrapAround WrapAroundOf(const TkvFont& font)
{
    // The start is read as signed, which brings back negative marks such as FullCircle; the radius
    // is unsigned and reaches 65535.
    return {int16_t(font.RCValue), uint16_t(font.RCValue >> 16), font.nOther != 0};
}

void SetWrapAround(TkvFont& font, const TWrapAround& around)
{
    font.RCValue = Packed(around.start, around.radius);
    font.nOther = around.inside;
}

// ---- The shape record of plain text

constexpr int EdgeMark = 888; // as ptsCount it says that the record holds an edge

TTextEdge EdgeOf(const TkvFont& font, const TqzGraphic& graphic)
{
    if (font.nUseRTF && font.FrameWidth > 0)
        return {.pen = PenStyles[Clamp(font.FrameStyle, 0, std::size(PenStyles) - 1)],
                .width = std::min(font.FrameWidth, 255),
                .fill = FillModes[Clamp(font.FillMode, 0, std::size(FillModes) - 1)]};
    if (!font.nUseRTF && graphic.ptsCount == EdgeMark)
        return {graphic.nPenStyle, graphic.nPenWidth, graphic.nFillMode, graphic.nFillColor,
                graphic.nWidth == 1};
    return {};
}

void SetEdge(TkvFont& font, TqzGraphic& graphic, const TTextEdge& edge)
{
    if (font.nUseRTF) {
        font.FrameStyle = IndexOr(PenStyles, edge.pen, 0);
        font.FillMode = IndexOr(FillModes, edge.fill, 1);
        font.FrameWidth = edge.width;
        return;
    }
    const bool plain = edge.pen == psSolid && edge.fill == bsSolid && !edge.opaque;
    // Without the mark EdgeOf returns the defaults, whatever width and colour the fields below
    // hold.
    graphic.ptsCount = plain ? 0 : EdgeMark;
    graphic.nPenStyle = edge.pen;
    graphic.nPenWidth = uint8_t(edge.width);
    graphic.nFillMode = edge.fill;
    graphic.nFillColor = edge.fillcolor;
    graphic.nWidth = edge.opaque;
}

Ttxt3DSet txt3DSetOf(const TqzGraphic& graphic)
{
    const TPoint* const pts = graphic.pts;
    return {pts[1].x, pts[1].y, pts[2].x, pts[2].y, pts[3].x != 0, pts[3].y != 0};
}

void Settxt3DSet(TqzGraphic& graphic, const Ttxt3DSet& set)
{
    // pts[0] is left alone, since its x can hold the letter spacing.
    graphic.pts[1] = {set.ZV, set.Rx};
    graphic.pts[2] = {set.Ry, set.Rz};
    graphic.pts[3] = {set.UseTex, set.UseLight};
}

// ---- The places of free letters: 32-bit numbers in the text, a byte in each unit, the highest first

TFreeLetter FreeLetter(const TkvFont& font, int number)
{
    // A letter takes 12 units, four each for x, y and angle: the angle of letter 2 starts at unit
    // 600 + 24 + 8 = 632.
    const auto value = [&](int place) {
        uint32_t result = 0;
        for (int i = 0; i < 4; ++i)
            result = result << 8 | (font.nText[FreeLettersAt + 12 * number + 4 * place + i] & 255);
        return int32_t(result);
    };
    return {{value(0), value(1)}, value(2)};
}

void SetFreeLetter(TkvFont& font, int number, const TFreeLetter& letter)
{
    char16_t* unit = font.nText + FreeLettersAt + 12 * number;
    for (const int32_t value : {letter.place.x, letter.place.y, letter.angle})
        for (int shift = 24; shift >= 0; shift -= 8)
            *unit++ = uint32_t(value) >> shift & 255;
}
