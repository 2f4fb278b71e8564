#pragma once
// Clear pixels hold colours that nobody sees, mostly white. What mixes neighbouring pixels would bring them
// out, so it works on filled colours: there each clear pixel has the colour of the nearest visible one.

#include "platform/bitmap.h"

// Empty when the colours can be used as they are: nothing is visible, or no 2 x 2 pixels are clear together.
// Single clear pixels are grain and keep their colours, unless `all` are to be filled.
TBitmap Filled(const TBitmap& colors, const TBitmap& alpha, int threads = 1, bool all = false);
// The same for a 32-bit picture, which keeps its alpha.
TBitmap Filled(const TBitmap& picture, bool all = false);

// Gives pixels that are clear and also were so in `former` the colours that they had there. The former planes
// lie at `place`.
void KeepClear(TBitmap& colors, const TBitmap& alpha, const TBitmap& former, const TBitmap& formeralpha,
               TPoint place = {});
// The same for 32-bit pictures of one size.
void KeepClear(TBitmap& picture, const TBitmap& former);

// Runs an operation that mixes neighbours, such as a change of size, on the colours of a layer. `newalpha` is
// what the operation made of their alpha plane. Where that is clear, the result holds the hidden colours, so
// that they can still be brought back.
template <class F>
TBitmap MixedColors(const TBitmap& colors, const TBitmap& alpha, const TBitmap& newalpha, int threads,
                    F&& mix)
{
    const TBitmap filled = Filled(colors, alpha, threads);
    if (filled.Empty())
        return mix(colors);
    TBitmap mixed = mix(filled);
    KeepClear(mixed, newalpha, mix(colors), newalpha);
    return mixed;
}

template <class F> TBitmap MixedColors(const TBitmap& picture, F&& mix)
{
    const TBitmap filled = Filled(picture);
    if (filled.Empty())
        return mix(picture);
    TBitmap mixed = mix(filled);
    KeepClear(mixed, mix(picture));
    return mixed;
}
