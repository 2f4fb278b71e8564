#pragma once
// Keeps bitmaps in a file, exactly as they are.

#include "platform/bitmap.h"

#include <QString>

#include <optional>
#include <vector>

class TPlaneFile
{
public:
    // Bitmaps without pixels need no file.
    static bool HoldsNothing(const std::vector<TBitmap*>& bitmaps);
    // Writes into the file, which belongs to the caller. Returns false when the file cannot be written.
    bool Save(const std::vector<TBitmap*>& bitmaps, const QString& filename, int threads);
    // Whether these bitmaps have the size, the palette and the checksum of those that were written.
    bool Holds(const std::vector<TBitmap*>& bitmaps, int threads) const;
    // Throws TBadFile when the file is not as it was written.
    std::vector<TBitmap> Load(int threads) const;

private:
    struct TPlane
    {
        int width, height, bits;
        std::optional<TPalette> palette;
        uint32_t check;
        friend bool operator==(const TPlane&, const TPlane&) = default;
    };
    static std::vector<TPlane> Described(const std::vector<TBitmap*>& bitmaps, int threads);

    QString file;
    std::vector<TPlane> planes;
};
