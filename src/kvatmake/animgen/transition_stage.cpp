/*
 * Draws on the Work picture of a stage by copying or stretching boxes, with regions broken down
 * into copies one pixel high.
 */
#include "animgen/transition_stage.h"

TStage::TStage(const TBitmap& base, const TBitmap& over, int p)
    : Base(base), Over(over), Work(base), p(p), W(base.Width()), H(base.Height()), X(Share(W, p)),
      Y(Share(H, p))
{
}

void TStage::Copy(const TBitmap& picture, const TRect& from, const TRect& to)
{
    const int dx = to.left - from.left, dy = to.top - from.top;
    // Moving the bounds of Work back by the offset clips both ends at once: a copy from 0 to -10
    // starts at x = 10.
    const TRect box = Intersection(Intersection(from, picture.Box()), Work.Box().Moved(-dx, -dy));
    for (int y = box.top; y < box.bottom; ++y)
        std::copy_n(picture.Pixels(y) + box.left, box.Width(), Work.Pixels(y + dy) + box.left + dx);
}

void TStage::Show(const TRegion& region)
{
    for (const TSpan& span : region)
        Show({span.left, span.y, span.right, span.y + 1});
}

void TStage::Stretch(const TBitmap& picture, const TRect& from, const TRect& to)
{
    const TRect inside = Intersection(from, picture.Box());
    if (!inside.Empty() && !to.Empty())
        StretchPlain(Work, to, picture, inside);
}
