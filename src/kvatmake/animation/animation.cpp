/*
 * Holds the frames of an animation and inserts, deletes and resizes them. The adding methods meet
 * in InsertBmp, which checks the room and selects the new frame. A frame's transparent colour is
 * kept as a point in its picture, so whoever replaces the picture reads KeyColor first and calls
 * KeepKey afterwards. Resizing builds a second animation and swaps it in at the end.
 */
#include "animation/animation.h"

#include "animation/pictures.h"
#include "animation/playing.h"
#include "platform/canvas.h"
#include "platform/memory.h"
#include "platform/numbers.h"

#include <atomic>

namespace kvatmake
{
TFramePicture::TFramePicture(TBitmap picture) : bitmap(std::make_shared<const TBitmap>(std::move(picture)))
{
    static std::atomic<uint64_t> count;
    // Each new picture gets a number of its own and copies keep it, so equal numbers mean the same
    // pixels. The counter is atomic, so threads making pictures at once get different numbers.
    serial = ++count;
}

bool operator==(const TFramePicture& a, const TFramePicture& b)
{
    // The number settles the cheap case; only pictures of equal size have their pixels compared.
    return a.serial == b.serial || (a->SameSize(*b) && LooksLike({In24Bits(*a)}, {In24Bits(*b)}));
}

TColor TAmnrcd::KeyColor() const
{
    const auto [x, y] = nBackColor;
    // A point outside the picture counts as black.
    return nBmp->Box().Contains(x, y) ? nBmp->Color(x, y) : clBlack;
}

void TAmnrcd::KeepKey(TColor key)
{
    if (!nTransparent)
        return;
    const TPoint found = FindCor(*nBmp, key);
    // If the new picture no longer has the colour, the frame stops being transparent and
    // nBackColor keeps its old point.
    nTransparent = found.x >= 0;
    if (nTransparent)
        nBackColor = found;
}

static void RequirePixels(double pixels)
{
    // Three bytes a pixel may use half the limit: 100 frames of 1000 by 1000 need 300 million
    // bytes, so the limit must be at least 600 million. Doubles keep large products from
    // overflowing.
    if (3 * pixels > MostBitmapBytes() / 2) // the rest is for working on them
        throw std::bad_alloc();
    if (pixels > 0)
        RequireFree(3 * pixels);
}

void RequireRoom(double frames, TSize size)
{
    RequirePixels(frames * size.width * size.height);
    if (frames > MostFrames)
        throw TAnimationError(QString("动画不能超过 %1 帧。").arg(MostFrames));
}

TAmnrcd& TAnimation::InsertBmp(TBitmap bmp, int Sp, int index, bool ntm)
{
    RequireRoom(FrameCnt() + 1);
    // Asked before bmp is moved into the frame.
    const bool dither = GetKSFS(bmp);
    Frames.insert(Frames.begin() + index,
                  TAmnrcd{.nStop = Sp, .nTransparent = ntm, .nKSFS = dither, .nBmp = std::move(bmp)});
    Selid = index;
    return Selected();
}

TAmnrcd& TAnimation::AddBmp(TBitmap bmp, int Sp, bool ntm)
{
    return InsertBmp(std::move(bmp), Sp, FrameCnt(), ntm);
}

TAmnrcd& TAnimation::AddBehindSelected(TBitmap bmp, int Sp, bool ntm)
{
    // Without a selection Selid is -1, which gives position 0.
    return InsertBmp(std::move(bmp), Sp, std::min(Selid + 1, FrameCnt()), ntm);
}

void TAnimation::DelBmp(int Index)
{
    Frames.erase(Frames.begin() + Index);
    // The following frame is selected, or the new last one: deleting frame 4 of 0 to 4 selects 3.
    // Deleting the only frame leaves -1.
    Selid = std::min(Index, FrameCnt() - 1);
}

static TBitmap Stretched(const TBitmap& src, TSize size)
{
    TBitmap dst(size.width, size.height);
    StretchPlain(dst, dst.Box(), src, src.Box());
    return dst;
}

void TAnimation::ReSetAmnSize(int NewWidth, int NewHeight, bool useHighZoom, const TWork& work)
{
    if (Size() == TSize{NewWidth, NewHeight})
        return;
    const double sx = double(NewWidth) / AWidth, sy = double(NewHeight) / AHeight;
    const auto scaled = [&](const TBitmap& bmp) { return bmp.Width() * sx * bmp.Height() * sy; };
    double pixels = 0;
    // The whole need is estimated before any work starts.
    for (const TAmnrcd& frame : Frames)
        pixels += scaled(*frame.nBmp);
    RequirePixels(pixels);
    TAnimation resized{NewWidth, NewHeight, FrameLoopCnt, Selid};
    TPlayer player;
    for (int i = 0; i < FrameCnt(); ++i) {
        TAmnrcd frame = Frames[i];
        // Such a frame shows pixels of earlier ones, so it is first completed from the played
        // picture and then scaled by itself.
        if (player.BuildsOnOthers(*this, i)) {
            frame = Whole(frame, player.Play(*this, i));
            // The estimate counted the frame at its old size, so only the difference is added.
            RequirePixels(pixels += scaled(*frame.nBmp) - scaled(*Frames[i].nBmp));
        }
        const TSize size{std::max(1, Round(frame.nBmp->Width() * sx)),
                         std::max(1, Round(frame.nBmp->Height() * sy))};
        // Read before the picture changes, because the point belongs to the old size.
        const TColor key = frame.KeyColor();
        if (useHighZoom) {
            StorePicture(frame, Resampled(OwnPicture(frame), size, work.Threads));
        } else {
            frame.nBmp = Stretched(*frame.nBmp, size);
            frame.KeepKey(key);
        }
        frame.MoveTo({RoundPlace(frame.nLeft * sx), RoundPlace(frame.nTop * sy)});
        frame.Alone = true;
        resized.Frames.push_back(std::move(frame));
        if (work.OnProgress)
            work.OnProgress(FrameCnt(), i + 1);
    }
    KeepPlaying({}, resized, work);
    *this = std::move(resized);
}

int RoundPlace(double place)
{
    // Limited before rounding, so that a huge place still fits into an int.
    return Round(std::clamp(place, -999'999'999.0, 999'999'999.0));
}

TAnimation AnimationOf(TBitmap bmp)
{
    TAnimation amn{bmp.Width(), bmp.Height()};
    amn.AddBmp(std::move(bmp), TAmnrcd().nStop);
    return amn;
}
}
