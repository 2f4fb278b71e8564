/*
 * Paints the zoomed picture into the view's bitmap and converts coordinates between view and
 * picture. RefZoom has to run after a change of zoom or picture size: it keeps the zoom above
 * zero, which the divisions here rely on, and with AutoSize fits the view to the picture.
 */
#include "model/document.h"

#include "model/places.h"
#include "platform/canvas.h"
#include "platform/numbers.h"

void TqzImageVcl::RefDraw()
{
    if (!CanDraw)
        return;
    const TRect picture{0, 0, Round(PicWidth * ZoomValue), Round(PicHeight * ZoomValue)};
    // The bitmap holds the section of the zoomed picture that starts at View.origin, so it is
    // shifted into the picture's coordinates to be intersected.
    const TRect visible = View.bitmap.Box().Moved(View.origin.x, View.origin.y);
    const TRect clip = Intersection(Intersection(View.clip, visible), picture);
    if (clip.Empty())
        return;
    // The part is cut from a stretch of the whole picture, so that parts painted one by one fit together.
    TBitmap part = TBitmap::Raw(clip.Width(), clip.Height());
    const auto stretch = HighZoom && ZoomValue != 1 ? StretchHalfTone : StretchPlain;
    // The target box may start at negative coordinates: with clip.left 300 the picture begins 300
    // columns left of `part`.
    stretch(part, picture.Moved(-clip.left, -clip.top), ShowBmp, ShowBmp.Box());
    for (int y = 0; y < part.Height(); ++y)
        std::copy_n(part.Pixels(y), part.Width(),
                    View.bitmap.Pixels(clip.top + y - View.origin.y) + clip.left - View.origin.x);
}

bool TqzImageVcl::RefZoom()
{
    ZoomValue = std::max(ZoomValue, 0.005);
    if (AutoSize) {
        View.width = Round(PicWidth * ZoomValue);
        View.height = Round(PicHeight * ZoomValue);
    }
    return true;
}

TRect TqzImageVcl::GetRefRect() const
{
    const TRect& clip = View.clip;
    if (ZoomValue == 1)
        return clip;
    const auto real = [&](int value, int limit) { return Clamp(Round(value / ZoomValue), 0, limit); };
    return {real(clip.left, PicWidth), real(clip.top, PicHeight), real(clip.right, PicWidth),
            real(clip.bottom, PicHeight)};
}

static int Real(int value, double zoom)
{
    return zoom == 1 ? value : HalfUp(value / zoom);
}

static int Zoomed(int value, double zoom)
{
    // The product is limited while still a double, since converting one beyond the range of int is
    // undefined.
    return zoom == 1 ? value : HalfUp(std::clamp<double>(value * zoom, -2 * MaxPlace, 2 * MaxPlace));
}

int TqzImageVcl::GetRealX(int Value) const
{
    return Real(Value, ZoomValue);
}

int TqzImageVcl::GetRealY(int Value) const
{
    return Real(Value, ZoomValue);
}

int TqzImageVcl::GetZoomX(int Value) const
{
    return Zoomed(Value, ZoomValue);
}

int TqzImageVcl::GetZoomY(int Value) const
{
    return Zoomed(Value, ZoomValue);
}
