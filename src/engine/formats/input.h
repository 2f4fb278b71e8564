#pragma once
// Bounds-checked reading of untrusted files.

#include "platform/files.h"

#include <QByteArray>
#include <QFile>

#include <type_traits>

// Thrown for a truncated or invalid file.
struct TBadFile
{
};

inline void Require(bool condition)
{
    if (!condition)
        throw TBadFile();
}

// Runs the reading of a file; false when the file is bad. Lack of memory goes on as std::bad_alloc.
template <class F> bool Undamaged(F&& reading)
{
    try {
        return reading();
    } catch (const TBadFile&) {
        return false;
    }
}

// Runs the reading of a file; false when the file is bad or memory runs out.
template <class F> bool Readable(F&& reading)
{
    try {
        return Undamaged(reading);
    } catch (const std::bad_alloc&) {
        return false;
    }
}

// Resizes without initialising. Fresh memory is slow, so an array that is long enough is reused.
inline void SetLength(QByteArray& bytes, quint64 length)
{
    if (quint64(bytes.capacity()) < length)
        bytes = QByteArray(qsizetype(length), Qt::Uninitialized);
    else
        bytes.resize(qsizetype(length));
}

// Reads exactly the requested bytes or throws TBadFile. It checks the file's size before it allocates.
class TInput
{
public:
    explicit TInput(const QString& filename) : file(filename) { Require(OpenToRead(file)); }

    qint64 Left() const { return file.size() - file.pos(); }
    void Seek(quint64 offset) { Require(offset <= quint64(file.size()) && file.seek(qint64(offset))); }

    void Read(QByteArray& bytes, quint64 length)
    {
        Require(length <= quint64(Left()));
        SetLength(bytes, length);
        Require(file.read(bytes.data(), bytes.size()) == bytes.size());
    }
    QByteArray Read(quint64 length)
    {
        QByteArray bytes;
        Read(bytes, length);
        return bytes;
    }

    template <class T> T Read()
    {
        static_assert(std::is_trivially_copyable_v<T>);
        T value;
        Require(Left() >= qint64(sizeof value) &&
                file.read(reinterpret_cast<char*>(&value), sizeof value) == sizeof value);
        return value;
    }

private:
    QFile file;
};
