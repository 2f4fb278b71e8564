#include "animation/animation.h"
#include "animation/pictures.h"
#include "platform/canvas.h"

#include <algorithm>
#include <bit>
#include <span>

namespace kvatmake
{
namespace
{
TBitmap Alone(const TAmnrcd& frame, TSize canvas)
{
    TBitmap bmp = TBitmap::Raw(canvas.width, canvas.height);
    if (Intersection(frame.Box(), bmp.Box()) != bmp.Box())
        bmp.FillColor(frame.KeyColor());
    TCanvas(bmp).Draw(frame.nLeft, frame.nTop, *frame.nBmp);
    return bmp;
}

void LayOver(TBitmap& bmp, const TAmnrcd& frame)
{
    if (frame.nTransparent)
        CopyBmpExceptColor(*frame.nBmp, bmp, frame.KeyColor(), frame.nLeft, frame.nTop);
    else
        TCanvas(bmp).Draw(frame.nLeft, frame.nTop, *frame.nBmp);
}

// Frames drawn over each other. It goes on from its last picture when the frames in that are still the same.
class TPile
{
public:
    const TBitmap& Of(std::span<const TAmnrcd> frames, TSize canvas)
    {
        if (drawn.empty() || drawn.size() > frames.size() || SizeOf(picture) != canvas ||
            !std::ranges::equal(drawn, frames.first(drawn.size()), {}, {}, LookOf)) {
            drawn.clear();
            picture = Alone(frames[0], canvas);
            drawn.push_back(LookOf(frames[0]));
        }
        drawn.reserve(std::bit_ceil(frames.size())); // nothing fails between drawing a frame and listing it
        for (const TAmnrcd& frame : frames.subspan(drawn.size())) {
            LayOver(picture, frame);
            drawn.push_back(LookOf(frame));
        }
        return picture;
    }

private:
    using TLook = std::tuple<uint64_t, int, int, bool, TPoint>;
    static TLook LookOf(const TAmnrcd& frame)
    {
        return {frame.nBmp.Serial(), frame.nLeft, frame.nTop, frame.nTransparent, frame.nBackColor};
    }

    std::vector<TLook> drawn;
    TBitmap picture;
};
}

int StartFrameOf(const TAnimation& amn, int index)
{
    if (amn.Frames[index].nDisposal == dmNoDisposal)
        return 0;
    while (index > 0 && amn.Frames[index].nDisposal == dmNone)
        --index;
    return index;
}

TBitmap GetDHBitmap(const TAnimation& amn, int index)
{
    const TAmnrcd& frame = amn.Frames[index];
    const int start = StartFrameOf(amn, index);
    if (start == index)
        return Alone(frame, amn.Size());
    // The two disposals that keep earlier frames start at different ones, so each has a pile of its own.
    thread_local TPile piles[2];
    TBitmap bmp = piles[frame.nDisposal].Of(std::span(amn.Frames).subspan(start, index - start), amn.Size());
    LayOver(bmp, frame);
    return bmp;
}
}
