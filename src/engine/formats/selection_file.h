#pragma once
// The selection as a .sel file, and as the same bytes within a layered document.

#include "model/document.h"

// False without a selection; nothing is written then.
bool SaveSelRgn(const TqzImageVcl& img, const QString& filename);
bool SaveSelRgnToStream(const TqzImageVcl& img, QByteArray& OutMM);

// A shape is built anew on the current layer, where it lay on the canvas. Its edges are smooth if those of
// the old selection were. The caller renews the outline. On failure the old selection stays.
bool LoadSaveSelrgn(TqzImageVcl& img, const QString& filename);
bool LoadSaveSelrgnFromStream(TqzImageVcl& img, const QByteArray& SrcMM);
// The same with edges as they were saved, for layered documents.
bool LoadSelectionAsSaved(TqzImageVcl& img, const QByteArray& SrcMM);
