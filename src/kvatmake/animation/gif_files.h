#pragma once
// Animations from and to GIF files, frame by frame as they are stored. What fails throws.

#include "animation/animation.h"
#include "codecs/gif.h"

namespace kvatmake
{
// Opens a file with its loop count. If a frame is damaged, only those before it are kept.
TAnimation OpenAnimation(const QString& filename, const TWork& work = {});

TGIFImage GifOrError(const QString& filename, TTruncated truncated = TTruncated::Refuse,
                     const TWork& work = {});
// Frame 0 is selected; the loop count is not taken.
TAnimation AnimationOf(TGIFImage gif);
// Behind the selected frame, where they play as in their file after KeepPlaying. One that names no delay gets
// `delay`, else that of the frame before it.
void AddGifFrames(TAnimation& amn, TGIFImage gif, std::optional<int> delay = {});

// On failure the old file stays.
void WriteAnimation(const TAnimation& amn, const QString& filename, const TWork& work = {});

// The picture has 8 bits; its entry at (x, y) is the transparent one. Returns the frame's index.
int AddGIFFrame(TGIFImage& gif, TBitmap picture, bool transparent, TDisposalMethod disposal, int delay,
                uint16_t loops, int y, int x);
// For the previews of dialogs: dithered, opaque and endless.
void AddPreviewGifFrame(TGIFImage& gif, const TBitmap& frame, int delay);
}
