#include "ui/clipboard.h"

#include "codecs/metafile.h"
#include "codecs/pictures.h"
#include "formats/export_bitmaps.h"
#include "platform/clock.h"
#include "ui/mime.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QtEndian>

#include <cstring>

namespace
{
const QString OwnFormat = "qzimage_Bitmap", Note = "qzimage_Note", QtImage = "application/x-qt-image",
              Png = "image/png", Files = "text/uri-list";
const QStringList Metafiles{"image/x-emf", "image/x-wmf"};

// The head of our own format. The rows follow from top to bottom, with four bytes for each pixel.
struct THeader
{
    char Magic[6] = {'Q', 0, 'Z', 0, 'L', 0};
    uint16_t Reserved = 0;
    qint32_le Width{}, Height{};
};
static_assert(sizeof(THeader) == 16);

QByteArray InOwnFormat(const TBitmap& bmp)
{
    const THeader header{.Width = qint32_le(bmp.Width()), .Height = qint32_le(bmp.Height())};
    const qsizetype pixels = bmp.Stride() * bmp.Height();
    QByteArray block(sizeof header + pixels, Qt::Uninitialized);
    std::memcpy(block.data(), &header, sizeof header);
    std::memcpy(block.data() + sizeof header, bmp.Row(0), pixels);
    return block;
}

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

// A copied picture. It is converted to a format only when a program asks for that format.
class TCopiedPicture : public QMimeData
{
public:
    // A background colour means that the picture has alpha and is offered in our own format too.
    explicit TCopiedPicture(TBitmap bmp, std::optional<TColor> backcolor = {}, TBitmap flat = {})
        : bmp(std::move(bmp)), backcolor(backcolor), flat(std::move(flat))
    {
    }

    QStringList formats() const override
    {
        return (backcolor ? QStringList{OwnFormat, QtImage, Png} : QStringList{QtImage, Png}) +
               QMimeData::formats();
    }

protected:
    QVariant retrieveData(const QString& format, QMetaType type) const override
    try {
        if (format == OwnFormat)
            return backcolor ? InOwnFormat(bmp) : QVariant();
        if (format == Png || (format == QtImage && type.id() == QMetaType::QByteArray))
            return png.isEmpty() ? png = WritePng(Flat()) : png;
        return format == QtImage ? Flat().View().copy() : QMimeData::retrieveData(format, type);
    } catch (const std::bad_alloc&) {
        return {};
    }

private:
    TBitmap Flat() const
    {
        if (!flat.Empty())
            return flat;
        TBitmap laid = bmp;
        if (backcolor)
            BmpTo24bitEx(laid, *backcolor);
        return laid;
    }

    const TBitmap bmp;
    const std::optional<TColor> backcolor;
    const TBitmap flat; // for other programs, if it is known
    mutable QByteArray png;
};

const QMimeData& Clipboard()
{
    static const QMimeData nothing;
    const QMimeData* const data = QGuiApplication::clipboard()->mimeData();
    return data ? *data : nothing;
}

// Whether the clipboard offers a format. Its owner is asked only once after each change: a program that hangs
// keeps us waiting for seconds each time.
bool Offers(const QString& format)
{
    static std::optional<QStringList> known;
    static int64_t asked;
    static const auto change =
        QObject::connect(QGuiApplication::clipboard(), &QClipboard::dataChanged, [] { known.reset(); });
    // One that gave no answer gets another chance when the user comes back to us, but not all the time.
    static const auto back =
        QObject::connect(qGuiApp, &QGuiApplication::applicationStateChanged, [](auto state) {
            constexpr int Pause = 10'000;
            if (state == Qt::ApplicationActive && known && known->isEmpty() && TickCount() - asked >= Pause)
                emit QGuiApplication::clipboard()->dataChanged();
        });
    if (!known) {
        known = Clipboard().formats();
        asked = TickCount();
    }
    return known->contains(format);
}

// The plain picture. A PNG of another program is checked like a file.
std::optional<TBitmap> PlainPicture(const QMimeData& data)
{
    if (Offers(Png) && !dynamic_cast<const TCopiedPicture*>(&data))
        return PictureFrom(data.data(Png));
    const auto image = Offers(QtImage) ? data.imageData().value<QImage>() : QImage();
    return image.isNull() ? std::nullopt : std::optional(TBitmap::FromImage(image));
}
}

void CopyBmpToClipboard1(TBitmap bmp, TColor backColor, TBitmap flat)
{
    QGuiApplication::clipboard()->setMimeData(new TCopiedPicture(std::move(bmp), backColor, std::move(flat)));
}

void CopyPlainPicture(const TBitmap& bmp, const QByteArray& note)
{
    if (bmp.Empty())
        return QGuiApplication::clipboard()->clear();
    auto* const data = new TCopiedPicture(bmp);
    if (!note.isEmpty())
        data->setData(Note, note);
    QGuiApplication::clipboard()->setMimeData(data);
}

std::optional<TBitmap> GetBmpFromClipboard1()
{
    const QMimeData& data = Clipboard();
    const bool own = Offers(OwnFormat);
    const QByteArray block = own ? data.data(OwnFormat) : QByteArray();
    if (block.startsWith(QByteArrayView(THeader().Magic, sizeof THeader::Magic)))
        return FromOwnFormat(block);
    if (auto picture = PlainPicture(data))
        return picture;
    for (const QString& format : Metafiles)
        if (!own && Offers(format))
            return ReadMetafile(data.data(format));
    return {};
}

QByteArray NoteOnClipboard()
{
    return Offers(Note) ? Clipboard().data(Note) : QByteArray();
}

QStringList ClipboardFiles()
{
    return Offers(Files) ? ExistingFiles(Clipboard()) : QStringList();
}

bool ClipboardHasPicture()
{
    return Offers(QtImage) || Offers(OwnFormat) || std::ranges::any_of(Metafiles, Offers);
}

bool ClipboardHasFiles()
{
    return Offers(Files);
}
