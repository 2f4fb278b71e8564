#include "codecs/tiff.h"

#include "codecs/exif.h"

#include <QtEndian>

bool CorrectTiff(QByteArrayView file, int page, QImage& image)
{
    enum
    {
        SeparatePlanes = 2,
        Rgb = 2
    };
    const std::vector<TExifItem> items = ReadTiffPage(file, page);
    const auto value = [&](TExifId id, int otherwise) {
        const auto item = std::ranges::find(items, id, &TExifItem::Id);
        return item != items.end() && item->Value.size() >= 2 ? qFromLittleEndian<quint16>(item->Value.data())
                                                              : otherwise;
    };
    const bool deep = value(exBitsPerSample, 1) > 8;
    if (deep && value(exSamplesPerPixel, 1) > 1 && value(exPlanarConfiguration, 1) == SeparatePlanes)
        return false;
    if (value(exExtraSamples, 0) == 0 || value(exPhotometric, 0) == Rgb)
        return true;
    // The alpha of grey pixels stands in the byte that this format leaves unused.
    return !deep && image.format() == QImage::Format_RGB32 &&
           image.reinterpretAsFormat(QImage::Format_ARGB32);
}
