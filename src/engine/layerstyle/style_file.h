#pragma once
// Style files: the opacity and blend mode of a layer with all its effects.

#include "model/document.h"

#include <cstddef>
#include <cstring>

class QIODevice;

// The records of older files, which had no contour.
template <class T> struct TWithoutContour
{
    std::byte upToContour[offsetof(T, nUseCurve)];
    std::byte last[8];
};
using TProjectionRcdEx = TWithoutContour<TProjectionRcdEx2>;
using TLightRcdEx = TWithoutContour<TLightRcdEx2>;
using TBevelAndEmbossRcdEx = TWithoutContour<TBevelAndEmbossRcdEx2>;
using TDrawFrameRcdEx = TWithoutContour<TDrawFrameRcdEx2>;
static_assert(sizeof(TProjectionRcdEx) == 52 && sizeof(TLightRcdEx) == 44);
static_assert(sizeof(TBevelAndEmbossRcdEx) == 64 && sizeof(TDrawFrameRcdEx) == 36);

// The contour is switched off; its points and table stay as they are in dst.
template <class T> void CopyExToEx2(const TWithoutContour<T>& src, T& dst)
{
    std::memcpy(static_cast<void*>(&dst), src.upToContour, sizeof src.upToContour);
    std::memcpy(reinterpret_cast<std::byte*>(&dst + 1) - sizeof src.last, src.last, sizeof src.last);
    dst.nUseCurve = false;
}
constexpr auto CopyProjectionExtoEx2 = CopyExToEx2<TProjectionRcdEx2>;
constexpr auto CopyLightRcdExToEx2 = CopyExToEx2<TLightRcdEx2>;
constexpr auto CopyBevelAndEmbossRcdExToEx2 = CopyExToEx2<TBevelAndEmbossRcdEx2>;
constexpr auto CopyDrawFrameRcdExToEx2 = CopyExToEx2<TDrawFrameRcdEx2>;

// The shipped style that switches every effect off.
QString NullStyle();

bool SaveLayerStyle(const TqzImageVcl& img, int index, const QString& filename);

// The same for a stream; the stream's position does not change.
bool SaveLayerStyleToStream(const TqzImageVcl& img, int index, QIODevice& sm);
bool LoadLayerStyleFromStream(TqzImageVcl& img, int index, QIODevice& sm);

// Any version. A newer one is reported through OnCallMessageBox. On failure the layer is as before.
bool LoadLayerStyle(TqzImageVcl& img, int index, const QString& filename);
// Up to version 256, 257 and 258.
bool LoadLayerStyle1(TqzImageVcl& img, int index, const QString& filename);
bool LoadLayerStyle2(TqzImageVcl& img, int index, const QString& filename);
bool LoadLayerStyle3(TqzImageVcl& img, int index, const QString& filename);
