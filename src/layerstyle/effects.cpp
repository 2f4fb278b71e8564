#include "layerstyle/effects.h"

void DrawEffectsBelow(const TqzImageVcl&, int, TBitmap&, const TRect&) {}
void DrawEffectsAbove(const TqzImageVcl&, int, TBitmap&, const TRect&) {}
