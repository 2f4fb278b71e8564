#pragma once
// Bitmaps laid aside in a file, each exactly as it is.

#include "platform/bitmap.h"

#include <QString>

#include <optional>
#include <vector>

class TPlaneFile
{
public:
    // Bitmaps without pixels need no file.
    static bool HoldsNothing(const std::vector<TBitmap*>& bitmaps);
    // Writes into the file, which belongs to the caller. False when it cannot take them.
    bool Save(const std::vector<TBitmap*>& bitmaps, const QString& filename, int threads);
    // Throws TBadFile when the file is not as it was written.
    std::vector<TBitmap> Load(int threads) const;

private:
    struct TPlane
    {
        int width, height, bits;
        std::optional<TPalette> palette;
        uint32_t check;
    };
    QString file;
    std::vector<TPlane> planes;
};
