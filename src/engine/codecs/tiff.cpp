#include "codecs/tiff.h"

#include "codecs/exif.h"

#include <QtEndian>

bool CorrectTiff(QByteArrayView file, int page, QImage& image)
{
    enum
    {
        SeparatePlanes = 2,
        BlackIsZero = 1,
        Rgb = 2,
        Associated = 1
    };
    const std::vector<TExifItem> items = ReadTiffPage(file, page);
    const auto value = [&](TExifId id, int otherwise) {
        const auto item = std::ranges::find(items, id, &TExifItem::Id);
        return item != items.end() && item->Value.size() >= 2 ? qFromLittleEndian<quint16>(item->Value.data())
                                                              : otherwise;
    };
    const int samples = value(exSamplesPerPixel, 1), colors = value(exPhotometric, 0);
    const bool deep = value(exBitsPerSample, 1) > 8;
    if (samples > 1 && value(exPlanarConfiguration, 1) == SeparatePlanes && (deep || colors <= BlackIsZero))
        return false;
    const int alpha = value(exExtraSamples, 0);
    if (alpha == 0 || colors == Rgb)
        return true;
    // The alpha of grey pixels stands in the byte that this format leaves unused.
    const bool premultiplied = alpha == Associated;
    return !deep && samples == 2 && (!premultiplied || colors == BlackIsZero) &&
           image.format() == QImage::Format_RGB32 &&
           image.reinterpretAsFormat(premultiplied ? QImage::Format_ARGB32_Premultiplied
                                                   : QImage::Format_ARGB32);
}
