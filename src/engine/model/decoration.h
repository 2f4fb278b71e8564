#pragma once
// What templates and the picture lists lay on a document: a centred picture, a photo frame, a mask picture.
// Each leaves the document as it was when it fails.

#include "model/document.h"

// A new top layer in the middle of the selection, else of the canvas. `mskbmp`, unless it is empty, becomes
// its alpha plane; an empty name leaves the default one. The selection stays.
bool AddCentredLayer(TqzImageVcl& img, const TBitmap& srcbmp, const TBitmap& mskbmp,
                     const QString& layername);

// The photo frame that a new one for the current layer would replace: the layer above, or the current layer
// itself. Returns -1 when neither is a photo frame.
int PhotoFrameLayer(const TqzImageVcl& img);

// Who adds a photo frame. Templates resample it fast and treat a .rex file without alpha as opaque. The
// palette of frames resamples in high quality and links a new frame to its photo.
enum TFrameSource
{
    fsTemplate,
    fsPalette
};
// Fits a picture file over the current layer, as a frame layer that becomes the current one. A picture of a
// kind without transparency gets the blend mode in which the photo shows through its black parts.
bool FitPhotoFrame(TqzImageVcl& img, const QString& filename, TFrameSource source);

// Reads a picture file or a .rex file for SetMarkBmp.
std::optional<TBitmap> ReadMaskPicture(const QString& filename);

// The smallest number from 1 on that links no layers yet.
int UnusedLayerGroup(const TqzImageVcl& img);
