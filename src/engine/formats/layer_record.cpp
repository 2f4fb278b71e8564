/*
 * Turns the record before a layer's streams into a TqzLayer and a TStored, and back. LayerFields
 * and StyleFields list the fields in file order, and each step moves the position of a TReading or
 * TWriting, so the order of the calls is the layout itself: a field added or moved shifts what
 * follows in both directions. The version decides which fields take part. Reading afterwards
 * limits values that serve as indexes or flags, while writing stores the layer as it stands. Old
 * text records pass through TqzFont on the way.
 */
#include "formats/layer_record.h"

#include "formats/input.h"
#include "layerstyle/layer_style.h"
#include "layerstyle/style_file.h"
#include "model/adjustments.h"
#include "model/places.h"
#include "platform/numbers.h"

#include <cstring>

namespace
{
// The upper half of a stored group number. Group 5 is stored as 0x58580005; a value with another
// upper half is read as group 0.
constexpr uint32_t GroupMark = 0x58580000;
constexpr int NameUnits = 32, OldNameBytes = 16;

// Two ways through one record: the same list of fields reads and writes it.
class TReading
{
public:
    // Keeps a view and no copy, so the record has to outlive the reader.
    explicit TReading(const QByteArray& record) : bytes(record) {}

    template <class T> void operator()(T& field) { Take(&field, sizeof field); }
    // A byte of the file may be neither 0 nor 1, which a bool must not hold, so it passes through
    // MakeBool before it is tested.
    void operator()(bool& field)
    {
        Take(&field, 1);
        MakeBool(field);
    }
    void Skip(int count) { at += count; }

    void Name(QString& name)
    {
        char16_t units[NameUnits];
        (*this)(units);
        name = TextOf(units);
    }
    void OldName(QString& name)
    {
        char field[1 + OldNameBytes];
        (*this)(field);
        name = AnsiOf(field);
    }
    void OldFont(TkvFont& font)
    {
        TqzFont old;
        (*this)(old);
        QzFontToKvFont(old, font);
    }
    void Group(int& group)
    {
        uint32_t value;
        (*this)(value);
        group = (value & 0xFFFF0000) == GroupMark ? value & 0xFFFF : 0;
    }
    template <class T> void Effect(T& settings, bool, uint32_t& length)
    {
        (*this)(settings);
        length = settings.nBmpLen;
    }
    template <class T> void OldEffect(T& settings, uint32_t& length)
    {
        TWithoutContour<T> old;
        (*this)(old);
        CopyExToEx2(old, settings);
        length = settings.nBmpLen;
    }

private:
    QByteArrayView bytes;
    qsizetype at = 0;

    void Take(void* field, qsizetype size)
    {
        Require(at + size <= bytes.size());
        std::memcpy(field, bytes.data() + at, size);
        at += size;
    }
};

class TWriting
{
public:
    // The zeros stay wherever a field is skipped, so gaps are written as zeros.
    explicit TWriting(int size) : bytes(size, '\0') {}
    QByteArray bytes;

    template <class T> void operator()(const T& field) { Put(&field, sizeof field); }
    void Skip(int count) { at += count; }

    void Name(const QString& name)
    {
        char16_t units[NameUnits + 1];
        SetText(units, name);
        Put(units, NameUnits * sizeof(char16_t));
    }
    void OldName(const QString& name)
    {
        char field[1 + OldNameBytes];
        SetAnsi(field, name);
        (*this)(field);
    }
    void OldFont(const TkvFont& font)
    {
        TqzFont old;
        KvFontToQzFont(font, old);
        (*this)(old);
    }
    void Group(int group) { (*this)(uint32_t(group & 0xFFFF) | GroupMark); }
    // Takes the settings by value, because the length belongs in the record and not in the layer.
    // When the effect is off, nBmpLen keeps what the settings held.
    template <class T> void Effect(T settings, bool on, uint32_t length)
    {
        if (on)
            settings.nBmpLen = length;
        (*this)(settings);
    }

private:
    qsizetype at = 0;

    void Put(const void* field, qsizetype size)
    {
        // Checked in debug builds only, so the caller's size has to cover the whole layout of the
        // version.
        Q_ASSERT(at + size <= bytes.size());
        std::memcpy(bytes.data() + at, field, size);
        at += size;
    }
};

// The switches come first and the settings follow in the same order. Layer and Stored are const
// types when writing, which lets one list serve both ways.
template <class Way, class Layer, class Stored>
void StyleFields(Way& field, Layer& layer, int version, Stored& stored)
{
    if (version == 257) {
        field.Skip(4);
    } else {
        field(layer.nState);
        field.Skip(4);
    }
    field(layer.nProjection);
    field(layer.nInnerProjection);
    field(layer.nOutLight);
    field(layer.nInnerLight);
    field(layer.nInnerBevel);
    field.Skip(2);
    field(layer.nColorAdd);
    if (version == 257) {
        field.Skip(2);
        field(layer.nDrawFrame);
        field.Skip(1);
    } else {
        field(layer.nShadeAdd);
        field(layer.nDesignAdd);
        field(layer.nDrawFrame);
        field(layer.nShadeFrameAdd);
        // The new switch uses up one byte of the gap, which shrinks from 3 to 2 below.
        if (version >= 263)
            field(layer.nUseGuangZe);
        field.Skip(version >= 263 ? 2 : 3);
    }

    const auto effect = [&](auto& settings, bool on, auto& length) {
        // TWriting has no OldEffect, so the branch has to vanish at compile time; a plain if would
        // not compile.
        if constexpr (std::is_same_v<Way, TReading>) // nobody writes them any more
            if (version <= 258)
                return field.OldEffect(settings, length);
        field.Effect(settings, on, length);
    };
    effect(layer.nProjectionset, layer.nProjection, stored.nProjection);
    effect(layer.nInnerProjectionSet, layer.nInnerProjection, stored.nInnerProjection);
    effect(layer.nOutLightSet, layer.nOutLight, stored.nOutLight);
    effect(layer.nInnerLightSet, layer.nInnerLight, stored.nInnerLight);
    effect(layer.nInnerBevelSet, layer.nInnerBevel, stored.nInnerBevel);
    field.Skip(version == 257 ? 112 : 48);
    field(layer.nColorAddSet);
    if (version == 257) {
        field.Skip(104);
    } else {
        field.Skip(version == 258 ? 4 : 0);
        field(layer.nShadeAddSet);
        field.Effect(layer.nDesignAddSet, layer.nDesignAdd, stored.nDesign);
    }
    effect(layer.nDrawFrameSet, layer.nDrawFrame, stored.nDrawFrame);
    if (version == 258)
        field.Skip(4);
    if (version >= 258)
        field(layer.nShadeFrameSet);
    if (version >= 263)
        field(layer.nGuangZeSet);
    field.Skip(4);
    field(layer.nNotStyleTm);
    if (version >= 260) {
        field.Skip(3);
        field.Group(layer.nLayerGroup);
    }
}

// stored.nType goes into the record instead of layer.nType, so a caller can store a layer as
// another kind. Version 256 ends with the lengths; the styles begin with 257 and nRiLiInfo with
// 263.
template <class Way, class Layer, class Stored>
void LayerFields(Way& field, Layer& layer, int version, Stored& stored)
{
    const bool old = version < 263;
    if (old)
        field.OldName(layer.nName);
    else
        field.Name(layer.nName);
    field(stored.nType);
    // Brings lx to a multiple of 4: 17 bytes of name, 1 of type and 2 skipped make 20 in old
    // records; 64, 1 and 3 make 68 in new ones.
    field.Skip(old ? 2 : 3);
    field(layer.lx);
    field(layer.ly);
    field.Skip(4);
    field(layer.Transparency);
    field(layer.AC);
    field.Skip(3);
    if (old)
        field.OldFont(layer.nFont);
    else
        field(layer.nFont);
    field(layer.nGraphic);
    field(layer.nShow);
    field(layer.UseMark);
    field.Skip(2);
    field(stored.nDataLen);
    field(stored.nMarkLen);
    if (!old)
        field(layer.nRiLiInfo);
    if (version >= 257)
        StyleFields(field, layer, version, stored);
}

// Limits a text's record to valid values. A curves layer keeps its tables in the same bytes.
void HoldText(TkvFont& font)
{
    for (uint8_t& slot : font.nTextFontID)
        slot = slot <= 64 ? slot : 0;
    MakeBool(font.BackIsTM, font.UseBack, font.UseUnderLine, font.n3DJinShu, font.n3DLight, font.SameSpace,
             font.nUseRTF);
}

// Needs layer.nType set already, since nFont is held to text values for text layers alone.
void HoldToArrays(TqzLayer& layer)
{
    if (layer.AC >= BlendModeCount)
        layer.AC = 0;
    if (layer.nType == lkText)
        HoldText(layer.nFont);
    HoldStyle(layer);
    MakeBool(layer.nRiLiInfo.nShowNL, layer.nRiLiInfo.nShowJQ, layer.nRiLiInfo.nShowJJR);
}
}

void ReadLayerRecord(const QByteArray& record, int version, TqzLayer& layer, TStored& stored)
{
    TReading field(record);
    LayerFields(field, layer, version, stored);
    layer.nType = stored.nType;
    layer.lx = HeldPlace(layer.lx);
    layer.ly = HeldPlace(layer.ly);
    // A NaN fails the comparison and becomes 0 as well; 1.5 becomes 1 and -0.2 becomes 0.
    layer.Transparency = layer.Transparency >= 0 ? std::min(layer.Transparency, 1.0) : 0;
    HoldToArrays(layer);
    if (layer.nType == lkCurve && version < 263) // the old text record has no room for curves
        SetCurvesSet(layer, {});
}

QByteArray WriteLayerRecord(const TqzLayer& layer, int version, const TStored& stored, int size)
{
    TWriting field(size);
    LayerFields(field, layer, version, stored);
    return field.bytes;
}

void QzFontToKvFont(const TqzFont& src, TkvFont& dst)
{
    dst = {};
    // A text that fills its array has no closing zero, so strnlen stops at the array's end.
    SetText(dst.nText, FromAnsi(QByteArray(src.nText, strnlen(src.nText, sizeof src.nText))));
    SetText(dst.FontName,
            FromAnsi(QByteArray(src.FontName, std::min<int>(src.FontNameLength, sizeof src.FontName))));
    dst.FontColor = src.FontColor;
    dst.FontSize = src.FontSize;
    dst.RCValue = src.RCValue;
    dst.nStyle = src.nStyle;
    dst.nOptimize = src.nOptimize;
    dst.FontStyle = (IsSet(src.FontBold) ? fsBold : 0) | (IsSet(src.FontItalic) ? fsItalic : 0) |
                    (IsSet(src.FontUnderLine) ? fsUnderline : 0) |
                    (IsSet(src.FontStrikeOut) ? fsStrikeOut : 0);
}

void KvFontToQzFont(const TkvFont& src, TqzFont& dst)
{
    dst = {};
    // One byte stays free for the closing zero. FontName below needs none, because its length is
    // stored beside it.
    const QByteArray text = ToAnsi(TextOf(src.nText), sizeof dst.nText - 1);
    std::copy(text.begin(), text.end(), dst.nText);
    const QByteArray name = ToAnsi(TextOf(src.FontName), sizeof dst.FontName);
    std::copy(name.begin(), name.end(), dst.FontName);
    dst.FontNameLength = uint8_t(name.size());
    dst.FontColor = src.FontColor;
    dst.FontSize = src.FontSize;
    dst.RCValue = src.RCValue;
    dst.nStyle = src.nStyle;
    dst.nOptimize = src.nOptimize;
    dst.FontBold = src.FontStyle & fsBold;
    dst.FontItalic = src.FontStyle & fsItalic;
    dst.FontUnderLine = src.FontStyle & fsUnderline;
    dst.FontStrikeOut = src.FontStyle & fsStrikeOut;
}
