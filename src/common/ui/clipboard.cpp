#include "ui/clipboard.h"

#include "codecs/metafile.h"
#include "formats/export_bitmaps.h"
#include "ui/mime.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QtEndian>

#include <cstring>

namespace
{
const QString OwnFormat = "qzimage_Bitmap";
const QStringList Metafiles{"image/x-emf", "image/x-wmf"};

// The rows follow from the top, four bytes a pixel.
struct THeader
{
    char Magic[6] = {'Q', 0, 'Z', 0, 'L', 0};
    uint16_t Reserved = 0;
    qint32_le Width{}, Height{};
};
static_assert(sizeof(THeader) == 16);

std::optional<TBitmap> FromOwnFormat(const QByteArray& block)
{
    THeader header;
    if (std::size_t(block.size()) < sizeof header)
        return {};
    std::memcpy(static_cast<void*>(&header), block.data(), sizeof header);
    const int64_t width = header.Width, height = header.Height;
    if (width < 1 || height < 1 || uint64_t(width * height) > (block.size() - sizeof header) / 4)
        return {};
    TBitmap bmp = TBitmap::Raw(width, height, 32);
    std::memcpy(bmp.Row(0), block.data() + sizeof header, 4 * width * height);
    return bmp;
}

const QMimeData& Clipboard()
{
    static const QMimeData nothing;
    const QMimeData* const data = QGuiApplication::clipboard()->mimeData();
    return data ? *data : nothing;
}

struct TOffer
{
    bool Picture, Files;
};

TOffer Offer()
{
    static std::optional<TOffer> known;
    static const auto connection =
        QObject::connect(QGuiApplication::clipboard(), &QClipboard::dataChanged, [] { known.reset(); });
    if (!known) {
        const QMimeData& data = Clipboard();
        const auto has = [&](const QString& format) { return data.hasFormat(format); };
        known = {data.hasImage() || has(OwnFormat) || std::ranges::any_of(Metafiles, has), data.hasUrls()};
    }
    return *known;
}
}

void CopyBmpToClipboard1(TBitmap bmp, TColor backColor)
{
    const THeader header{.Width = qint32_le(bmp.Width()), .Height = qint32_le(bmp.Height())};
    QByteArray block(reinterpret_cast<const char*>(&header), sizeof header);
    block.append(reinterpret_cast<const char*>(bmp.Row(0)), bmp.Stride() * bmp.Height());
    BmpTo24bitEx(bmp, backColor);
    auto data = std::make_unique<QMimeData>();
    data->setImageData(bmp.View().copy());
    data->setData(OwnFormat, block);
    QGuiApplication::clipboard()->setMimeData(data.release());
}

void CopyPlainPicture(const TBitmap& bmp)
{
    if (bmp.Empty())
        QGuiApplication::clipboard()->clear();
    else
        QGuiApplication::clipboard()->setImage(bmp.View().convertToFormat(QImage::Format_RGB32).copy());
}

std::optional<TBitmap> GetBmpFromClipboard1()
{
    const QMimeData& data = Clipboard();
    const bool own = data.hasFormat(OwnFormat);
    const QByteArray block = own ? data.data(OwnFormat) : QByteArray();
    if (block.startsWith(QByteArrayView(THeader().Magic, sizeof THeader::Magic)))
        return FromOwnFormat(block);
    if (const auto image = data.imageData().value<QImage>(); !image.isNull())
        return TBitmap::FromImage(image);
    for (const QString& format : Metafiles)
        if (!own && data.hasFormat(format))
            return ReadMetafile(data.data(format));
    return {};
}

QStringList ClipboardFiles()
{
    return ExistingFiles(Clipboard());
}

bool ClipboardHasPicture()
{
    return Offer().Picture;
}

bool ClipboardHasFiles()
{
    return Offer().Files;
}
