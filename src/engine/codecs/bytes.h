#pragma once
// Little-endian numbers in the bytes of a file.

#include <QByteArray>
#include <QtEndian>

#include <initializer_list>

// Reads numbers by their offset; an offset out of bounds reads as 0.
class TByteReader
{
public:
    TByteReader(QByteArrayView bytes) : data(bytes) {}

    int Byte(qint64 at) const { return Get<quint8>(at); }
    int Word(qint64 at) const { return Get<quint16>(at); }
    int Short(qint64 at) const { return Get<qint16>(at); }
    int Int(qint64 at) const { return Get<qint32>(at); }
    quint32 Size(qint64 at) const { return Get<quint32>(at); }
    float Real(qint64 at) const { return Get<float>(at); }

    qint64 Length() const { return data.size(); }
    // Returns an empty view unless the whole range is in bounds.
    QByteArrayView Part(qint64 at, qint64 length) const
    {
        return Holds(at, length) ? data.sliced(at, length) : QByteArrayView();
    }

private:
    QByteArrayView data;

    bool Holds(qint64 at, qint64 length) const { return at >= 0 && length >= 0 && at + length <= Length(); }
    template <class T> T Get(qint64 at) const
    {
        return Holds(at, sizeof(T)) ? qFromLittleEndian<T>(data.data() + at) : T(0);
    }
};

// Appends each number in the size of T.
template <class T> void PutNumbers(QByteArray& out, std::initializer_list<qint64> numbers)
{
    for (const qint64 number : numbers) {
        const T stored = qToLittleEndian(static_cast<T>(number));
        out.append(reinterpret_cast<const char*>(&stored), sizeof stored);
    }
}
