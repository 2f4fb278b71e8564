#pragma once
// Keeps a whole document for undo: its planes in a file, all else in memory. Nothing is lost or cut.

#include "formats/exchange.h"
#include "formats/plane_file.h"

class TSnapshot
{
public:
    // Writes the planes into the file, which belongs to the caller. False when the disk or the memory is
    // full.
    bool Save(TqzImageVcl& img, const QString& filename);
    // Brings the document back. The open document stays when the file is damaged (false) or memory runs out
    // (std::bad_alloc).
    bool Load(TqzImageVcl& img) const;
    // The same without the planes, and so without memory for them. False, and nothing changes, unless the
    // document still has those that were saved.
    bool LoadFields(TqzImageVcl& img) const;

private:
    using TFields = decltype(ValuesOf(DocumentFields(std::declval<TqzImageVcl&>())));

    TPlaneFile planes;
    std::vector<TqzLayer> layers; // without their planes
    TFields fields;
};
