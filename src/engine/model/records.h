/*
 * Fixes the byte layout of text, shape, calendar and layer effect settings. Fields have set
 * widths, and the assertions at the end pin sizes and offsets, so a changed type or order stops
 * the build instead of shifting stored data. Text goes through TextOf and SetText, which respect
 * the length of the field, and flags go through MakeBool before other code tests them. Counts and
 * indexes arrive as they were stored and need a range check before use.
 */
#pragma once
// The records that layered documents and style files store as they stand in memory. Every gap is a named
// field, so that a copy keeps each byte.

#include "platform/canvas.h"
#include "platform/colors.h"
#include "platform/geometry.h"

#include <QString>

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <type_traits>

// A fixed text field: UTF-16, ended by a zero when shorter.
template <std::size_t N> QString TextOf(const char16_t (&field)[N])
{
    // Without a zero, std::find returns field + N, so a full field yields N units and nothing
    // behind it is read.
    return QString::fromUtf16(field, std::find(field, field + N, u'\0') - field);
}

// Cut to N - 1 units, never inside a character; the rest of the field is cleared.
template <std::size_t N> void SetText(char16_t (&field)[N], const QString& text)
{
    // One unit stays free for the closing zero: a field of 52 takes at most 51.
    qsizetype length = std::min<qsizetype>(text.size(), N - 1);
    // A cut between the halves of a surrogate pair would leave a lone first half, so that half
    // goes too and 50 units remain of 51. Text that fits is not touched.
    if (length > 0 && length < text.size() && text[length - 1].isHighSurrogate())
        --length;
    // copy_n returns the end of the copied text, and the fill starts there. No remains of a longer
    // earlier text get into the file.
    std::fill(std::copy_n(text.utf16(), length, field), field + N, u'\0');
}

// A bool read from a file can hold any byte; these normalise it.
inline bool IsSet(const bool& field)
{
    // Testing a bool whose byte is neither 0 nor 1 is undefined behaviour, so the byte is copied
    // out and compared as a number: 5 counts as true.
    uint8_t value;
    std::memcpy(&value, &field, 1);
    return value != 0;
}

// Rewrites each field in place as a proper 0 or 1. Call it on a record just read, before any of
// its flags is tested or copied as a bool.
template <class... T> void MakeBool(T&... fields)
{
    ((fields = IsSet(fields)), ...);
}

struct TkvFontInfo
{
    // 52 units take 104 bytes; colour and size follow, which puts FontStyle at 112.
    char16_t FontName[52];
    TColor FontColor;
    int32_t FontSize;
    uint8_t FontStyle; // TFontStyles together
    uint8_t reserved[3];
};

// The text of a text layer, with a font slot for each character.
struct TkvFont
{
    char16_t nText[2001];
    // Runs parallel to nText: entry i belongs to unit i. The two arrays end at byte 6003, and
    // reserved1 brings Fnts to a multiple of four.
    uint8_t nTextFontID[2001];
    uint8_t reserved1;
    // An entry of nTextFontID can be as high as 255, but there are 64 slots, so check it before
    // using it as an index.
    TkvFontInfo Fnts[64];
    char16_t FontName[52];
    TColor FontColor;
    int32_t FontSize;
    uint8_t FontStyle;
    uint8_t reserved2[3];
    int32_t RCValue;
    int16_t nStyle;
    uint8_t nOptimize;
    uint8_t reserved3;
    int32_t TxtSpace, LineSpace, LineAlign, FrameStyle, FillMode, FrameWidth;
    bool BackIsTM, UseBack;
    uint8_t reserved4[2];
    TColor BackColor;
    int32_t BackAlphaValue, BackSpace, BackFrameWidth;
    TColor BackFrameColor;
    int32_t BackFrameStyle;
    bool UseUnderLine;
    uint8_t reserved5[3];
    int32_t UnderLineWidth;
    TColor UnderLineColor;
    int32_t UnderLineStyle, Radius, n3DDepth;
    bool n3DJinShu, n3DLight;
    uint8_t reserved6[2];
    int32_t n3DRx, n3DRy, n3DRz, nMaxWidth;
    bool SameSpace, nUseRTF;
    uint8_t nOther, reserved7;
};

// The text of older documents, in the old 8-bit encoding.
struct TqzFont
{
    char nText[2001];
    // Can say up to 255, while FontName holds 100 bytes.
    uint8_t FontNameLength;
    char FontName[100];
    uint8_t reserved[2];
    TColor FontColor;
    int32_t FontSize;
    bool FontBold, FontItalic, FontUnderLine, FontStrikeOut;
    int32_t RCValue;
    int16_t nStyle;
    uint8_t nOptimize, nOther;
};

// The shape of a line or rounded-rectangle layer; the parameters of an adjustment layer.
struct TqzGraphic
{
    TBrushStyle nFillMode;
    uint8_t reserved1[3];
    TColor nFillColor, nColor;
    int32_t nAngle;
    uint8_t nPenWidth;
    uint8_t reserved2[3];
    int32_t nWidth, nHeight;
    TPenStyle nPenStyle;
    uint8_t reserved3[3];
    TPoint pts[11];
    // Hold this to 0 to 11 before it bounds a loop over pts.
    int32_t ptsCount;
};

// The settings of a calendar.
struct TRiLiRcd
{
    // Day 2 is 1 January 1900. The double gives the whole record an alignment of eight.
    double nDate; // days since 30 December 1899
    int32_t nType, nAlign;
    bool nShowNL, nShowJQ, nShowJJR;
    uint8_t reserved1;
    TkvFontInfo nWeekFont, nGongLiFont, nNongLiFont;
    TColor nSatColor, nSunColor, nJieQiColor;
    uint8_t WeekName1[20], WeekName2[20], WeekName3[20], WeekName4[20], WeekName5[20], WeekName6[20],
        WeekName7[20];
    int32_t WeekDateSpace, nDateHSpace, nDateVSpace;
    // The fields end at 532; these four bytes reach 536, the next multiple of eight, which the
    // compiler would otherwise pad without a name.
    uint8_t reserved2[4];
};

// Drop shadow and inner shadow.
struct TProjectionRcdEx2
{
    uint8_t nMode, reserved1[3];
    TColor nColor;
    uint8_t nTransparency, reserved2[3];
    int32_t nAngle, nSpace, nExtend, nSize;
    bool nFullLight;
    uint8_t reserved3[3];
    int32_t nLx, nLy;
    uint32_t nBmpLen;
    bool nUseCurve;
    uint8_t reserved4[3];
    int32_t nPtsCnt;
    // Starts at 52, and 51 points of 8 bytes end at 460, where nRGBV begins. Its 260 bytes are a
    // multiple of four, so no gap follows.
    TPoint nPts[51];
    uint8_t nRGBV[260];
    uint32_t nother, nOther1;
};

using TGuangZeRcd = TProjectionRcdEx2;

// Outer and inner glow.
struct TLightRcdEx2
{
    uint8_t nMode, reserved1[3];
    TColor nColor;
    uint8_t nTransparency, nMottle, nMeans, reserved2;
    int32_t nExtend, nSize;
    uint8_t nBound, nTingle, reserved3[2];
    int32_t nLx, nLy;
    uint32_t nBmpLen;
    bool nUseCurve;
    uint8_t reserved4[3];
    int32_t nPtsCnt;
    TPoint nPts[51];
    uint8_t nRGBV[260];
    uint32_t nOther, nOther1;
};

// Bevel and emboss. Here and in TDrawFrameRcdEx2 nBmpLen comes after the curve data, while the
// shadow and glow records hold it before nUseCurve, so code cannot read them all through one
// common layout.
struct TBevelAndEmbossRcdEx2
{
    uint8_t nStyle, nMeans, nDepth, nAspect;
    int32_t nSize, nIntenerate, nAngle, nHeight;
    bool nFullLight;
    uint8_t nHighMode, nHighTransparentcy, reserved1;
    TColor nHighColor;
    uint8_t nDarkMode, nDarkTransparentcy, reserved2[2];
    TColor nDarkColor;
    int32_t nExtend, nLx, nLy, nLx1, nLy1;
    bool nUseCurve;
    uint8_t reserved3[3];
    int32_t nPtsCnt;
    TPoint nPts[51];
    uint8_t nRGBV[260];
    uint32_t nBmpLen, nOther;
};

// Stroke.
struct TDrawFrameRcdEx2
{
    uint8_t nMode, reserved1[3];
    int32_t nSize, nExtend;
    uint8_t nTransparency, nFillStyle, reserved2[2];
    TColor nColor;
    int32_t nLx, nLy;
    bool nUseCurve;
    uint8_t reserved3[3];
    int32_t nPtsCnt;
    TPoint nPts[51];
    uint8_t nRGBV[260];
    uint32_t nBmpLen, nOther;
};

// Satin. It is stored but never drawn.
struct TBlareRcdEx
{
    uint8_t nMode, nTransparency, reserved1[2];
    int32_t nAngle, nSpace, nSize;
    bool nReColor;
    uint8_t reserved2[3];
    uint32_t nBmpLen;
    int32_t nlx, nly, nlx1, nly1;
    uint32_t nOther, nOther1;
};

// Colour overlay. The reserved bytes keep nColor and nOther on multiples of four.
struct TColorAddRcd
{
    uint8_t nMode, reserved1[3];
    TColor nColor;
    uint8_t nTransparency, reserved2[3];
    uint32_t nOther;
};

// Pattern overlay.
struct TDesignRcd
{
    uint8_t nMode, nTransparency, reserved[2];
    uint32_t nBmpLen;
};

// The colours of a gradient. The header fills 16 bytes, and 51 entries of 16 bytes bring the
// record to 832.
struct TColorListRcdEx
{
    int32_t nCount;
    bool nRe;
    uint8_t reserved1[3];
    int32_t nAngle;
    uint8_t reserved2[4];
    TColorListRcd Corlst[51];
};

// Gradient overlay, gradient of a stroke.
struct TShadeAddRcdEx1
{
    uint8_t nMode, nStyle, nTransparency, reserved;
    uint32_t nBmpLen;
    TColorListRcdEx nColors;
};

// The sums below rest on these three sizes, so they are checked first.
static_assert(sizeof(bool) == 1 && sizeof(TPoint) == 8 && sizeof(TColorListRcd) == 16);
static_assert(sizeof(TkvFontInfo) == 116 && offsetof(TkvFontInfo, FontStyle) == 112);
// For example, Fnts at 6004 plus 64 slots of 116 bytes gives 13428; the font name, colour, size
// and style with its filler add 116 more, which puts RCValue at 13544.
static_assert(sizeof(TkvFont) == 13652 && offsetof(TkvFont, nTextFontID) == 4002 &&
              offsetof(TkvFont, Fnts) == 6004 && offsetof(TkvFont, RCValue) == 13544 &&
              offsetof(TkvFont, BackIsTM) == 13576 && offsetof(TkvFont, Radius) == 13620 &&
              offsetof(TkvFont, nMaxWidth) == 13644 && offsetof(TkvFont, nOther) == 13650);
static_assert(sizeof(TqzFont) == 2124 && offsetof(TqzFont, FontColor) == 2104 &&
              offsetof(TqzFont, nOther) == 2123);
static_assert(sizeof(TqzGraphic) == 124 && offsetof(TqzGraphic, nPenWidth) == 16 &&
              offsetof(TqzGraphic, pts) == 32 && offsetof(TqzGraphic, ptsCount) == 120);
static_assert(sizeof(TRiLiRcd) == 536 && offsetof(TRiLiRcd, nWeekFont) == 20 &&
              offsetof(TRiLiRcd, WeekName1) == 380 && offsetof(TRiLiRcd, nDateVSpace) == 528);
static_assert(sizeof(TProjectionRcdEx2) == 728 && offsetof(TProjectionRcdEx2, nBmpLen) == 40 &&
              offsetof(TProjectionRcdEx2, nRGBV) == 460);
static_assert(sizeof(TLightRcdEx2) == 720 && offsetof(TLightRcdEx2, nBmpLen) == 32 &&
              offsetof(TLightRcdEx2, nRGBV) == 452);
static_assert(sizeof(TBevelAndEmbossRcdEx2) == 740 && offsetof(TBevelAndEmbossRcdEx2, nHighColor) == 24 &&
              offsetof(TBevelAndEmbossRcdEx2, nRGBV) == 472);
static_assert(sizeof(TDrawFrameRcdEx2) == 712 && offsetof(TDrawFrameRcdEx2, nColor) == 16 &&
              offsetof(TDrawFrameRcdEx2, nRGBV) == 444);
static_assert(sizeof(TBlareRcdEx) == 48 && sizeof(TColorAddRcd) == 16 && sizeof(TDesignRcd) == 8);
static_assert(sizeof(TColorListRcdEx) == 832 && sizeof(TShadeAddRcdEx1) == 840);
// Such records may be copied as raw bytes. A member such as a QString would break that, and stops
// the build here.
static_assert(std::is_trivially_copyable_v<TkvFont> && std::is_trivially_copyable_v<TRiLiRcd>);
