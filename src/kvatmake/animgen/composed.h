#pragma once
// Frames that are painted on as they show, and then stored whole.

#include "animation/animation.h"

namespace kvatmake
{
// Frame `index` of the animation with `picture`, a painted-on GetDHBitmap of it, at (0, 0). Its key colour is
// the one that the canvas was filled with. It stays transparent only if its start frame is and the picture
// holds that colour, and then it erases itself, so that nothing leaves a trail. Pass the animation as it was
// before the command.
TAmnrcd Repainted(const TAnimation& amn, int index, TBitmap picture);
}
