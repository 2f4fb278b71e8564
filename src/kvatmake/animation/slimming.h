#pragma once
// Frames that hold only what has changed, and the way back.

#include "animation/animation.h"

namespace kvatmake
{
// Cuts each opaque frame after the first down to what differs from the picture before it. One that does not
// differ is joined with the frame before, up to MostStop. False when none was cut.
bool SlimFrames(TAnimation& amn, const TWork& work = {});
// Each frame becomes the whole picture that it shows, opaque and at (0, 0).
void RedrawFrames(TAnimation& amn, const TWork& work = {});
}
