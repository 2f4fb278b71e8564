/*
 * Converts positions and sizes between the picture and its zoomed view. RefZoom lifts ZoomValue to
 * at least 0.005, which keeps the divisions here away from zero, and with AutoSize it derives the
 * view's size from the picture's.
 */
#include "model/document.h"

#include "platform/numbers.h"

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
    // At zoom 4 a clip edge at 100 falls on picture pixel 25; the clamp keeps edges within the
    // picture.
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
    return zoom == 1 ? value : HalfUp(value * zoom);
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
