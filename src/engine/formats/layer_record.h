#pragma once
// The head of a layered document and the record before each layer's streams.

#include "model/document.h"
#include "platform/texts.h"

#include <string_view>

enum TThumbnailKind : uint8_t
{
    tkNone,
    tkBmp,
    tkJpeg,
    tkWmf,
    tkEmf,
    tkIcon
};

// The first bytes of every .kvl and .qzl file. A text is its length in one byte, then the text in the old
// encoding.
struct TFileHeader
{
    char magic[3]; // "KVL" or "QZL"
    uint8_t reserved1;
    uint16_t version;
    uint8_t reserved2[2];
    int32_t PicWidth, PicHeight;
    uint8_t BackType, reserved3[3];
    TColor backColor;
    uint8_t LayerCount, CurrID;
    TThumbnailKind thumbkind;
    uint8_t reserved4;
    uint32_t thumboffset, thumblength, layeroffset;
    char title[31], writer[21], company[31], memo[101];
    int32_t PicDPI, CKLineCnt;
    TGuide CKLines[101];
    uint8_t HideCKLines, LockCKLines, reserved5[2];

    bool Is(std::string_view format) const { return format == std::string_view(magic, sizeof magic); }
};
static_assert(sizeof(TFileHeader) == 1044 && offsetof(TFileHeader, title) == 40 &&
              offsetof(TFileHeader, PicDPI) == 224 && offsetof(TFileHeader, HideCKLines) == 1040);

// The header stores the layer count in one byte.
constexpr int MaxStoredLayers = 255;
// The length of a stream has 32 bits, a pixel takes 4 bytes in it.
constexpr int64_t MaxPixels = (1 << 30) - 1024;

template <std::size_t N> QString AnsiOf(const char (&field)[N])
{
    return FromAnsi(QByteArray(field + 1, std::min<int>(uint8_t(field[0]), N - 1)));
}

template <std::size_t N> void SetAnsi(char (&field)[N], const QString& text)
{
    const QByteArray bytes = ToAnsi(text, N - 1);
    field[0] = char(bytes.size());
    std::fill(std::copy(bytes.begin(), bytes.end(), field + 1), field + N, '\0');
}

// What a record says of the streams behind it: the kind that the layer is stored as, and their lengths.
struct TStored
{
    uint8_t nType = lkRaster;
    uint32_t nDataLen = 0, nMarkLen = 0;
    uint32_t nProjection = 0, nInnerProjection = 0, nInnerLight = 0, nOutLight = 0, nInnerBevel = 0;
    uint32_t nDrawFrame = 0, nDesign = 0;
};

// .qzl files use the layout of version 256. Fields that a version lacks are left unchanged. Counts and
// indexes are clamped to their arrays.
void ReadLayerRecord(const QByteArray& record, int version, TqzLayer& layer, TStored& stored);
QByteArray WriteLayerRecord(const TqzLayer& layer, int version, const TStored& stored, int size);

// Convert between the text records of old and new files.
void QzFontToKvFont(const TqzFont& src, TkvFont& dst);
void KvFontToQzFont(const TkvFont& src, TqzFont& dst);
