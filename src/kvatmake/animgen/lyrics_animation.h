#pragma once
// An animation that shows the title and then each line of a song when it is due.

#include "animation/animation.h"
#include "animation/lyrics.h"
#include "animgen/text_renderer.h"

namespace kvatmake
{
// How long the title and each line are shown, in hundredths of a second. The length of the song is in
// milliseconds, or 0 when it is unknown.
std::vector<int> LyricsDelays(const TLRCList& lyrics, int length);

// Cuts a 32-bit picture to its visible pixels and one more on each side; to one pixel when none is visible.
void CutBitmap(TBitmap& bmp);
// Lays a 32-bit picture on a colour, in 24 bits.
void ReDrawBmp(TBitmap& bmp, TColor BkCor);

struct TLyricsGround
{
    TColor BkCor = clWhite;
    bool BKTM = true; // transparent
};
TAnimation LyricsAnimation(const TLRCList& lyrics, int length, const TTextLook& look,
                           const TLyricsGround& ground, const TWork& work = {});
}
