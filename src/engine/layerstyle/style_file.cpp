/*
 * Stores a layer's opacity, blend mode and effects as a flat run of bytes behind a short header,
 * and reads versions 256 to 259 back. Fields walks the settings in file order and hands each to a
 * TWriting, which appends it, or to a TReading, which checks the bytes left and copies it out.
 * Loading goes from VersionOf to Apply, which fills a TStyle copy, checks it, swaps it into the
 * layer and has FollowAll update the bitmaps. The layer is untouched until the file has been read
 * and checked.
 */
#include "layerstyle/style_file.h"

#include "codecs/bmp.h"
#include "layerstyle/layer_style.h"
#include "platform/files.h"

#include <QFile>

namespace
{
// Files from 257 on hold the gradient and the pattern, from 258 on the stroke's gradient; 259 adds
// the contours to the effect records.
constexpr int Oldest = 256, Newest = 259;

struct THeader
{
    char magic[11]; // a length, then the letters
    uint8_t reserved;
    uint16_t version;
};
// The header is copied as raw memory, so padding would shift the settings behind it: 11 + 1 + 2
// bytes make 14.
static_assert(sizeof(THeader) == 14);
constexpr THeader OwnHeader{{10, 'L', 'a', 'y', 'e', 'r', 'S', 't', 'y', 'l', 'e'}, 0, Newest};

// The part of a layer that a style file holds.
struct TStyle : TLayerStyleSet
{
    // Starts as a copy of the layer, bitmaps included, so that what a file leaves out keeps its
    // value and Follow can keep a bitmap.
    explicit TStyle(const TqzLayer& layer)
        : TLayerStyleSet(layer), Transparency(layer.Transparency), AC(layer.AC)
    {
    }
    double Transparency;
    uint8_t AC;
};

class TReading
{
public:
    TReading(const QByteArray& file, int version) : file(file), version(version) {}

    bool damaged = false; // nothing that was read may be used then

    void operator()(bool& field)
    {
        Take(&field, 1);
        // The byte from the file may be neither 0 nor 1, which is no valid bool, so this comes
        // before anything tests it.
        MakeBool(field);
    }
    template <class T> void operator()(T& field) { Take(&field, sizeof field); }
    template <class T> void Effect(T& settings)
    {
        if (version == Newest)
            return (*this)(settings);
        // Before 259 the record is shorter. The contour points in settings remain those copied
        // from the layer.
        TWithoutContour<T> old{};
        (*this)(old);
        CopyExToEx2(old, settings);
    }
    // Returns false, and switches the effect off, when this version does not have it.
    bool Since(int first, bool& on)
    {
        on = on && version >= first;
        return version >= first;
    }
    void Pattern(const TLayerStyleSet& style, TBitmap& pattern)
    {
        // The length comes from the file, so it is compared with the bytes left before slicing.
        // The position is not moved on afterwards, because the pattern is the last thing read.
        const qsizetype length = style.nDesignAddSet.nBmpLen;
        std::optional<TBitmap> read;
        if (length <= file.size() - at)
            read = ReadBmp(QByteArrayView(file).sliced(at, length));
        damaged |= !read || read->Empty();
        if (damaged)
            return;
        pattern = std::move(*read);
        if (pattern.Bits() != 32)
            pattern.SetBits(24);
    }

private:
    QByteArray file;
    int version;
    qsizetype at = sizeof(THeader);

    void Take(void* field, qsizetype size)
    {
        // Once damaged is set, this and later calls copy nothing, so Fields can run to its end
        // without a check after each field.
        damaged |= size > file.size() - at;
        if (damaged)
            return;
        std::memcpy(field, file.data() + at, size);
        at += size;
    }
};

class TWriting
{
public:
    QByteArray file{reinterpret_cast<const char*>(&OwnHeader), sizeof OwnHeader};

    template <class T> void operator()(const T& field)
    {
        file.append(reinterpret_cast<const char*>(&field), sizeof field);
    }
    template <class T> void Effect(const T& settings) { (*this)(settings); }
    bool Since(int, bool) { return true; }
    void Pattern(const TLayerStyleSet& style, const TBitmap& pattern)
    {
        const QByteArray picture = WriteBmp(pattern);
        TDesignRcd settings = style.nDesignAddSet;
        settings.nBmpLen = uint32_t(picture.size());
        // Fields has just appended this record with the length the layer carried. It is cut off
        // and written again with the real one, so Pattern must directly follow nDesignAddSet.
        file.chop(sizeof settings);
        (*this)(settings);
        file += picture;
    }
};

// The same list of fields reads and writes a file.
template <class Way, class Style> void Fields(Way& field, Style& style)
{
    // The order of these calls is the file format; moving one makes existing files unreadable.
    field(style.Transparency);
    field(style.AC);
    field(style.nNotStyleTm);
    field(style.nProjection);
    field.Effect(style.nProjectionset);
    field(style.nInnerProjection);
    field.Effect(style.nInnerProjectionSet);
    field(style.nInnerLight);
    field.Effect(style.nInnerLightSet);
    field(style.nOutLight);
    field.Effect(style.nOutLightSet);
    field(style.nInnerBevel);
    field.Effect(style.nInnerBevelSet);
    field(style.nDrawFrame);
    field.Effect(style.nDrawFrameSet);
    field(style.nColorAdd);
    field(style.nColorAddSet);
    if (field.Since(257, style.nShadeAdd)) {
        bool satin = style.nBlare; // a copy, so that no file switches it on: nothing draws it
        field(satin);
        field(style.nBlareSet);
        field(style.nShadeAdd);
        field(style.nShadeAddSet);
    }
    // A 257 file has nothing here: its pattern settings directly follow nShadeAddSet.
    if (field.Since(258, style.nShadeFrameAdd)) {
        field(style.nShadeFrameAdd);
        field(style.nShadeFrameSet);
    }
    if (field.Since(257, style.nDesignAdd)) {
        field(style.nDesignAdd);
        field(style.nDesignAddSet);
        if (style.nDesignAdd)
            field.Pattern(style, style.nDesignBmp);
    }
}

bool IsSound(const TLayerStyleSet& style)
{
    // Sizes outside 0 to 1000 are refused, not clamped, even for an effect that is off: an nSize
    // of 1001 in an unused shadow rejects the file.
    const auto counts = [](auto&... settings) {
        return ((settings.nPtsCnt >= 0 && settings.nPtsCnt <= int(std::size(settings.nPts))) && ...) &&
               ((settings.nSize >= 0 && settings.nExtend >= 0) && ...) &&
               ((settings.nSize <= LargestStoredEffect && settings.nExtend <= LargestStoredEffect) && ...);
    };
    const auto stops = [](auto&... settings) {
        return ((settings.nColors.nCount >= 0 &&
                 settings.nColors.nCount <= int(std::size(settings.nColors.Corlst))) &&
                ...);
    };
    return counts(style.nProjectionset, style.nInnerProjectionSet, style.nInnerLightSet, style.nOutLightSet,
                  style.nInnerBevelSet, style.nDrawFrameSet) &&
           stops(style.nShadeAddSet, style.nShadeFrameSet);
}

// Brings the bitmap of one effect up to date after the settings changed.
template <class T>
bool Follow(TqzImageVcl& img, int index, const TLayerStyleSet& before, bool TLayerStyleSet::*on,
            T TLayerStyleSet::*settings, TBitmap TLayerStyleSet::*mask, bool (*rebuild)(TqzImageVcl&, int))
{
    TqzLayer& layer = img.Layers[index];
    if (!(layer.*on)) {
        layer.*mask = {};
        return true;
    }
    const T &now = layer.*settings, &old = before.*settings;
    // Only size and spread decide whether the bitmap is kept. With 5 and 0 before and after it
    // stays; going from 5 to 7 rebuilds it, as does switching the effect on.
    return (before.*on && now.nSize == old.nSize && now.nExtend == old.nExtend) || rebuild(img, index);
}

bool FollowAll(TqzImageVcl& img, int index, const TLayerStyleSet& before)
{
    using T = TLayerStyleSet;
    TqzLayer& layer = img.Layers[index];
    if (!layer.nShadeAdd)
        layer.nShadeAddBmp = {};
    if (!layer.nDesignAdd)
        layer.nDesignBmp = {};
    // Dropped in any case and rebuilt last, since the stroke's own bitmap has to be up to date
    // first. Without a stroke it stays empty.
    layer.nShadeFrameBmp = {};
    const auto follow = [&](auto... effect) { return Follow(img, index, before, effect...); };
    // The chain ends at the first failure, and Apply then swaps the whole old set back, including
    // bitmaps already rebuilt.
    return follow(&T::nProjection, &T::nProjectionset, &T::nProjectionBmp, RefLayerProjection) &&
           follow(&T::nInnerProjection, &T::nInnerProjectionSet, &T::nInnerProjectionBmp,
                  RefLayerInnerProjection) &&
           follow(&T::nInnerLight, &T::nInnerLightSet, &T::nInnerLightBmp, RefLayerInnerLight) &&
           follow(&T::nOutLight, &T::nOutLightSet, &T::nOutLightBmp, RefLayerOutLight) &&
           follow(&T::nInnerBevel, &T::nInnerBevelSet, &T::nInnerBevelBmp, RefLayerInnerBevel) &&
           follow(&T::nDrawFrame, &T::nDrawFrameSet, &T::nDrawFrameBmp, RefLayerDrawFrame) &&
           (!layer.nShadeAdd || RefLayerShade(img, index)) &&
           (!layer.nShadeFrameAdd || !layer.nDrawFrame || RefLayerShadeFramebmp(img, index));
}

// Returns nothing when the bytes are not a style file.
std::optional<int> VersionOf(const QByteArray& file)
{
    THeader header;
    if (file.size() < qsizetype(sizeof header))
        return {};
    std::memcpy(&header, file.data(), sizeof header);
    if (!std::ranges::equal(header.magic, OwnHeader.magic))
        return {};
    return header.version;
}

bool Apply(TqzImageVcl& img, int index, TReading field)
{
    TqzLayer& layer = img.Layers[index];
    TStyle style(layer);
    Fields(field, style);
    if (field.damaged || !IsSound(style))
        return false;
    HoldStyle(style);
    // Swaps only the TLayerStyleSet part. From here style holds the old effects, for comparison
    // and for the way back, while its Transparency and AC are still those of the file.
    std::swap<TLayerStyleSet>(layer, style);
    if (!FollowAll(img, index, style)) {
        std::swap<TLayerStyleSet>(layer, style);
        return false;
    }
    // NaN fails the comparison and so becomes 0; 1.7 becomes 1. An unknown blend mode becomes 0.
    // Both are set last, so that a failed rebuild leaves them alone.
    layer.Transparency = style.Transparency >= 0 ? std::min(style.Transparency, 1.0) : 0;
    layer.AC = style.AC < BlendModeCount ? style.AC : 0;
    return true;
}

bool Load(TqzImageVcl& img, int index, QIODevice& source, int newest)
{
    constexpr int ErrorBox = 16;
    return Attempt([&] {
        const std::optional<int> version = VersionOf(source.peek(sizeof(THeader)));
        if (!version)
            return false;
        // Peeking keeps the stream's position. Everything left is taken, and bytes behind the
        // style are ignored, so other data may follow it.
        if (*version >= Oldest && *version <= newest)
            return Apply(img, index, {source.peek(source.bytesAvailable()), *version});
        if (img.OnCallMessageBox)
            img.OnCallMessageBox(
                "要读取的样式列表文件版本过高，请使用更高版本的《Korvane图像处理系统》进行读取。", ErrorBox);
        return false;
    });
}

bool Load(TqzImageVcl& img, int index, const QString& filename, int newest)
{
    QFile source(filename);
    return OpenToRead(source) && Load(img, index, source, newest);
}

QByteArray StyleOf(const TqzLayer& layer)
{
    TWriting field;
    // This works on the layer itself because it has Transparency and AC under the same names as
    // TStyle.
    Fields(field, layer);
    return field.file;
}
}

QString NullStyle()
{
    return FindFile(ContentRootPath() + "null.style");
}

bool SaveLayerStyle(const TqzImageVcl& img, int index, const QString& filename)
{
    return Attempt([&] { return ReplaceFile(filename, StyleOf(img.Layers[index])); });
}

bool SaveLayerStyleToStream(const TqzImageVcl& img, int index, QIODevice& sm)
{
    return Attempt([&] {
        const qint64 start = sm.pos();
        const QByteArray block = StyleOf(img.Layers[index]);
        const bool written = sm.write(block) == block.size();
        // The seek comes first in the condition, so the position is restored even after a short
        // write.
        return sm.seek(start) && written;
    });
}

bool LoadLayerStyleFromStream(TqzImageVcl& img, int index, QIODevice& sm)
{
    return Load(img, index, sm, Newest);
}

bool LoadLayerStyle(TqzImageVcl& img, int index, const QString& filename)
{
    return Load(img, index, filename, Newest);
}

bool LoadLayerStyle1(TqzImageVcl& img, int index, const QString& filename)
{
    // Since 256 is the only version accepted, a successful load leaves the gradient, the stroke's
    // gradient and the pattern off.
    return Load(img, index, filename, 256);
}

bool LoadLayerStyle2(TqzImageVcl& img, int index, const QString& filename)
{
    return Load(img, index, filename, 257);
}

bool LoadLayerStyle3(TqzImageVcl& img, int index, const QString& filename)
{
    // No version up to 258 has contours, so a successful load switches them off in all six effect
    // records.
    return Load(img, index, filename, 258);
}
