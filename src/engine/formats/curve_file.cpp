/*
 * Moves a tone curve between memory and a file of six head bytes and one fixed record. Loading and
 * saving share the record's struct, so its memory layout is the file layout.
 */
#include "formats/curve_file.h"

#include "platform/files.h"

#include <QFile>

namespace
{
constexpr char Head[6] = {3, 'C', 'V', 'E', 0, 1}; // the magic and version 256

struct TCurveRcd
{
    int32_t Count;
    TPoint Points[MaxCurvePoints];
    std::array<uint8_t, 256> Table;
};
// 4 bytes of count, 101 points of 8 bytes and 256 of table make 1068. Padding or another point
// limit would break the format.
static_assert(sizeof(TCurveRcd) == 1068);
}

std::optional<TToneCurve> kvLoadCurveFromFile(const QString& path)
{
    QFile file(path);
    TCurveRcd record{};
    // The count is checked here because it bounds the copy out of Points below.
    if (!OpenToRead(file) || file.read(sizeof Head) != QByteArray(Head, sizeof Head) ||
        file.read(reinterpret_cast<char*>(&record), sizeof record) != sizeof record || record.Count < 2 ||
        record.Count > MaxCurvePoints)
        return {};
    TToneCurve curve;
    curve.Points.assign(record.Points, record.Points + record.Count);
    return curve.Valid() ? std::optional(curve) : std::nullopt;
}

bool kvSaveCurveToFile(const QString& path, const TToneCurve& curve)
{
    if (curve.Points.size() > MaxCurvePoints)
        return false;
    // Slots beyond the count stay zero.
    TCurveRcd record{int32_t(curve.Points.size()), {}, curve.Table()};
    std::ranges::copy(curve.Points, record.Points);
    return ReplaceFile(path, QByteArray(Head, sizeof Head) +
                                 QByteArray(reinterpret_cast<const char*>(&record), sizeof record));
}
