#pragma once
// What templates and the picture lists lay on a document: a centred picture, a photo frame, a mask picture.
// Each leaves the document as it was when it fails.

#include "model/document.h"

// A new top layer in the middle of the selection, else of the canvas. `mskbmp`, unless it is empty, becomes
// its alpha plane; an empty name leaves the default one. The selection stays.
bool AddCentredLayer(TqzImageVcl& img, const TBitmap& srcbmp, const TBitmap& mskbmp,
                     const QString& layername);

// The frame layer that a frame over the current layer would replace: the one above it, or itself. Else -1.
int PhotoFrameLayer(const TqzImageVcl& img);

// A template resamples its frames fast, and mixes a container without alpha like an opaque picture. The
// palette resamples in high quality and links a new frame to its photo.
enum TFrameSource
{
    fsTemplate,
    fsPalette
};
// Fits a picture file over the current layer, as a frame layer that becomes the current one. A picture of a
// kind without transparency gets the blend mode that lets the photo through black.
bool FitPhotoFrame(TqzImageVcl& img, const QString& filename, TFrameSource source);

// A picture file or a container as it goes into SetMarkBmp.
std::optional<TBitmap> ReadMaskPicture(const QString& filename);

// The smallest number from 1 on that links no layers yet.
int UnusedLayerGroup(const TqzImageVcl& img);
