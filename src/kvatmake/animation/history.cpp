/*
 * Stores a whole animation in a binary file, reads it back, and stacks such files for Undo. A file
 * is a header, then for each frame a record of fixed size followed by its picture as a BMP.
 * SaveProject and ReadFrame with LoadProject must agree on every offset. AddHistory notes the
 * serials of the saved pictures, and UnDoHistory hands them to LoadProject, which then reuses
 * pictures instead of decoding them again.
 */
#include "animation/history.h"

#include "codecs/bmp.h"
#include "codecs/bytes.h"

#include <QFile>

#include <map>

namespace kvatmake
{
// The header is four letters and six 32-bit numbers, 4 + 6 * 4 = 28 bytes; a record is nine
// numbers, 36 bytes. Change these sizes together with the lists in SaveProject.
constexpr int HeaderSize = 28, RecordSize = 36, Version = 256, HistoryLimit = 5;

bool SaveProject(const TAnimation& amn, const QString& filename)
try {
    QFile file(filename);
    const auto put = [&](const QByteArray& bytes) { return file.write(bytes) == bytes.size(); };
    QByteArray header("PINA");
    PutNumbers<qint32>(header,
                       {Version, amn.AWidth, amn.AHeight, amn.FrameCnt(), amn.FrameLoopCnt, amn.Selid});
    if (!file.open(QIODevice::WriteOnly) || !put(header))
        return false;
    for (const TAmnrcd& frame : amn.Frames) {
        const QByteArray picture = WriteBmp(*frame.nBmp);
        QByteArray record;
        // The disposal and the palette kind share the second number: ReadFrame finds them in bytes
        // 4 and 5. The picture's size comes last, at offset 32.
        PutNumbers<qint32>(record, {frame.nStop, frame.nDisposal | frame.nPal << 8, frame.nBackColor.x,
                                    frame.nBackColor.y, frame.nTransparent, frame.nLeft, frame.nTop,
                                    frame.nKSFS, picture.size()});
        if (!put(record) || !put(picture))
            return false;
    }
    // QFile buffers what is written, so a full disk may show only here.
    return file.flush();
} catch (const std::bad_alloc&) {
    return false;
}

// Reads the picture only when there is none yet.
static std::optional<TAmnrcd> ReadFrame(QFile& file, std::optional<TFramePicture>& picture)
{
    const QByteArray bytes = file.read(RecordSize);
    const TByteReader record(bytes);
    // The length is tested first, so a short record is not looked into. The enum bytes must be in
    // range before they are cast.
    if (bytes.size() < RecordSize || record.Byte(4) > dmPrevious || record.Byte(5) > palOptimized ||
        record.Size(32) > file.bytesAvailable())
        return {};
    // A known picture is skipped, which leaves the file at the next record. Otherwise the decoded
    // one is stored through the reference, for later frames with the same serial.
    if (picture)
        file.skip(record.Size(32));
    else if (auto read = ReadBmp(file.read(record.Size(32))); read && !read->Empty())
        picture = std::move(*read);
    else
        return {};
    return TAmnrcd{.nStop = record.Int(0),
                   .nDisposal = TDisposalMethod(record.Byte(4)),
                   .nPal = TPaletteKind(record.Byte(5)),
                   .nBackColor = {record.Int(8), record.Int(12)},
                   .nTransparent = record.Byte(16) != 0,
                   .nLeft = record.Int(20),
                   .nTop = record.Int(24),
                   .nKSFS = record.Byte(28) != 0,
                   .nBmp = *picture};
}

bool LoadProject(TAnimation& amn, const QString& filename, const std::vector<uint64_t>& serials)
try {
    QFile file(filename);
    if (!file.open(QIODevice::ReadOnly))
        return false;
    const QByteArray bytes = file.read(HeaderSize);
    const TByteReader header(bytes);
    TAnimation loaded{header.Int(8), header.Int(12), header.Int(20), header.Int(24)};
    const int count = header.Int(16);
    // A selected frame outside the list would make Selected() read past its end.
    if (bytes.size() < HeaderSize || loaded.AWidth < 1 || loaded.AHeight < 1 || count < 0 ||
        (count > 0 && (loaded.Selid < 0 || loaded.Selid >= count)))
        return false;
    std::map<uint64_t, std::optional<TFramePicture>> known;
    for (const TAmnrcd& frame : amn.Frames)
        known[frame.nBmp.Serial()] = frame.nBmp;
    for (std::size_t i = 0; i < std::size_t(count); ++i) {
        std::optional<TFramePicture> unknown;
        // Both choices are lvalues, so ReadFrame fills the map entry itself. With the serials 7,
        // 7, 9 and only 7 still held, just the last picture is decoded. Without a serial, a fresh
        // empty entry forces a read.
        auto frame = ReadFrame(file, i < serials.size() ? known[serials[i]] : unknown);
        if (!frame)
            return false;
        loaded.Frames.push_back(std::move(*frame));
    }
    // The animation is replaced only after every frame was read, so a failure changes nothing.
    amn = std::move(loaded);
    return true;
} catch (const std::bad_alloc&) {
    return false;
}

bool TAnimationHistory::AddHistory(const TAnimation& amn)
{
    TStep step{TTempFile(".tmp", SnapshotPath()), {}};
    if (step.File.Path().isEmpty() || !SaveProject(amn, step.File.Path())) {
        steps.clear();
        return false;
    }
    for (const TAmnrcd& frame : amn.Frames)
        step.Serials.push_back(frame.nBmp.Serial());
    if (steps.size() == HistoryLimit)
        steps.erase(steps.begin());
    steps.push_back(std::move(step));
    return true;
}

bool TAnimationHistory::UnDoHistory(TAnimation& amn)
{
    if (steps.empty() || !LoadProject(amn, steps.back().File.Path(), steps.back().Serials))
        return false;
    // Dropped only after loading worked; a failed Undo keeps its snapshot.
    steps.pop_back();
    return true;
}

QStringList TAnimationHistory::Files() const
{
    QStringList files;
    for (const TStep& step : steps)
        files << step.File.Path();
    return files;
}
}
