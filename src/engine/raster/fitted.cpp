/*
 * Scales a picture to fit a box: the side with the larger ratio fills it, and the other is divided
 * by the same ratio.
 */
#include "raster/fitted.h"

#include "codecs/pictures.h"
#include "platform/canvas.h"
#include "platform/numbers.h"

TSize Fitted(TSize picture, TSize box)
{
    // 400 x 100 in a box of 100 x 100 gives the ratios 4 and 1, hence 100 x 25.
    const double across = double(picture.width) / box.width, down = double(picture.height) / box.height;
    return across > down ? TSize{box.width, std::max(1, Round(picture.height / across))}
                         : TSize{std::max(1, Round(picture.width / down)), box.height};
}

TBitmap FittedOnWhite(TBitmap picture, TSize box)
{
    const TSize size = Fitted(SizeOf(picture), box);
    // Taken before the picture is moved away below.
    const TRect whole = picture.Box();
    TBitmap fitted(size.width, size.height);
    StretchHalfTone(fitted, fitted.Box(), OnWhite(std::move(picture)), whole);
    return fitted;
}
