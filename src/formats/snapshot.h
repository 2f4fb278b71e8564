#pragma once
// A whole document laid aside for undo: its planes in a file, everything else in memory. Nothing is lost or cut.

#include "formats/exchange.h"

class TSnapshot
{
public:
    // Writes the planes into the file, which the caller owns. False when the disk is full.
    bool Save(TqzImageVcl& img, const QString& filename);
    // Puts the document back. When the file is damaged the open document stays as it is.
    bool Load(TqzImageVcl& img) const;

private:
    // What the file does not say of a plane.
    struct TPlane
    {
        int width, height, bits;
        std::optional<TPalette> palette;
        uint32_t check;
    };
    using TFields = decltype(ValuesOf(DocumentFields(std::declval<TqzImageVcl&>())));

    QString file;
    std::vector<TqzLayer> layers; // without their bitmaps
    std::optional<TFields> fields;
    std::vector<TPlane> planes;
};
