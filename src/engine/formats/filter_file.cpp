/*
 * Maps a custom filter onto a fixed block of bytes: the matrix as a memory image at the start,
 * then a switch byte and four texts at set places. Reading and writing walk the same field table,
 * so a text's place and room are stated once.
 */
#include "formats/filter_file.h"

#include "platform/files.h"
#include "platform/texts.h"

#include <QFile>

#include <cstring>

namespace
{
constexpr int FileSize = 344, MatrixPadding = 203, OffsetSwitch = 216;

// A length byte, then room for the text.
struct TField
{
    QString TCustomFilter::*Text;
    int Place, Room;
};
// Each place follows from the one before: 217 + 1 length byte + 20 = 238, then 259, then 259 + 1 +
// 60 = 320. The last text ends at 341, inside the 344 bytes.
constexpr TField Fields[] = {{&TCustomFilter::OffsetCaption, 217, 20},
                             {&TCustomFilter::Caption, 238, 20},
                             {&TCustomFilter::Hint, 259, 60},
                             {&TCustomFilter::Group, 320, 20}};
}

void MarkUsedRows(TMatrixRcd& matrix)
{
    // Fewer than seven zeros among a row's seven weights means that at least one counts.
    for (int row = 0; row < 7; ++row)
        matrix.nLineScan[row] = std::ranges::count(std::span(matrix.nValue).subspan(7 * row, 7), 0) < 7;
}

std::optional<TCustomFilter> ReadFilterFile(const QString& path)
{
    QFile file(path);
    const QByteArray bytes = OpenToRead(file) ? file.read(FileSize) : QByteArray();
    if (bytes.size() < FileSize)
        return std::nullopt;
    TCustomFilter filter;
    std::memcpy(&filter.Matrix, bytes.data(), sizeof filter.Matrix);
    if (filter.Matrix.nDivValue == 0)
        filter.Matrix.nDivValue = 1;
    filter.AsksOffset = bytes[OffsetSwitch] != 0;
    // The length byte is taken as unsigned and cut to the room, so a stored 200 in a 20-byte field
    // reads 20 bytes and not the next field.
    for (const auto& [text, place, room] : Fields)
        filter.*text = FromAnsi(bytes.mid(place + 1, std::min<int>(uint8_t(bytes[place]), room)));
    return filter;
}

bool WriteFilterFile(const QString& path, const TCustomFilter& filter)
{
    QByteArray bytes(FileSize, 0);
    std::memcpy(bytes.data(), &filter.Matrix, sizeof filter.Matrix);
    // Clears what the struct copy brought into this byte, so that it does not vary between saves.
    bytes[MatrixPadding] = 0;
    bytes[OffsetSwitch] = filter.AsksOffset;
    for (const auto& [text, place, room] : Fields) {
        const QByteArray ansi = ToAnsi(filter.*text, room);
        bytes[place] = char(ansi.size());
        // Replaces as many bytes as it inserts, which keeps the later places and the file size
        // fixed.
        bytes.replace(place + 1, ansi.size(), ansi);
    }
    return ReplaceFile(path, bytes);
}
