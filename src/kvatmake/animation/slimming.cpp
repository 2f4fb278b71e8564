#include "animation/slimming.h"

#include "animation/pictures.h"

#include <algorithm>
#include <climits>
#include <cstring>

namespace kvatmake
{
// In the order in which they are tried.
constexpr TColor KeyColors[] = {ColorOf(0, 0, 0),       ColorOf(255, 255, 255), ColorOf(255, 0, 0),
                                ColorOf(0, 255, 0),     ColorOf(0, 0, 255),     ColorOf(255, 255, 0),
                                ColorOf(255, 0, 255),   ColorOf(0, 255, 255),   ColorOf(128, 128, 128),
                                ColorOf(128, 128, 0),   ColorOf(128, 0, 128),   ColorOf(0, 128, 128),
                                ColorOf(192, 0, 0),     ColorOf(0, 192, 0),     ColorOf(0, 0, 192),
                                ColorOf(192, 192, 0),   ColorOf(192, 0, 192),   ColorOf(0, 192, 192),
                                ColorOf(192, 192, 192), ColorOf(192, 128, 128), ColorOf(128, 0, 192)};

// The bounds of the pixels in which two 24-bit pictures of one size differ.
static TRect GetDiffRect(const TBitmap& A, const TBitmap& B)
{
    TRect bounds;
    for (int y = 0; y < A.Height(); ++y) {
        const TPixel *a = A.Pixels(y), *b = B.Pixels(y);
        if (std::memcmp(a, b, A.RowBytes()) == 0)
            continue;
        int left = 0, right = A.Width();
        while (a[left] == b[left])
            ++left;
        while (a[right - 1] == b[right - 1])
            --right;
        bounds = United(bounds, {left, y, right, y + 1});
    }
    return bounds;
}

// Paints the pixels of C that equal those of P with a key colour that C lacks. Returns the first of them.
static std::optional<TPoint> FillUnchangedWithKeyColor(const TBitmap& P, TBitmap& C)
{
    const auto key = std::ranges::find_if(KeyColors, [&](TColor color) { return FindCor(C, color).x < 0; });
    if (key == std::end(KeyColors))
        return {};
    std::optional<TPoint> first;
    for (int y = 0; y < C.Height(); ++y) {
        const TPixel* const before = P.Pixels(y);
        TPixel* const now = C.Pixels(y);
        for (int x = 0; x < C.Width(); ++x) {
            if (now[x] != before[x])
                continue;
            now[x] = PixelOf(*key);
            if (!first)
                first = TPoint{x, y};
        }
    }
    return first;
}

bool SlimFrames(TAnimation& amn, const TWork& work)
{
    bool cropped = false;
    const int rounds = amn.FrameCnt() - 1;
    for (int i = 1, round = 1; round <= rounds; ++round) {
        if (work.OnProgress)
            work.OnProgress(rounds, round);
        TAmnrcd &before = amn.Frames[i - 1], &frame = amn.Frames[i];
        if (frame.nTransparent) {
            ++i;
            continue;
        }
        const TBitmap P = GetDHBitmap(amn, i - 1);
        TBitmap C = GetDHBitmap(amn, i);
        TRect box = GetDiffRect(C, P);
        if (box.Empty()) {
            before.nStop = int(std::min<int64_t>(int64_t(before.nStop) + frame.nStop, INT_MAX));
            amn.DelBmp(i);
            continue;
        }
        amn.Frames[0].nDisposal = dmNone;
        if (before.nDisposal >= dmBackground) {
            box = C.Box(); // a player erases the frame before, so nothing can show through
        } else {
            C = Cropped(C, box);
            if (const auto clear = FillUnchangedWithKeyColor(Cropped(P, box), C)) {
                frame.nBackColor = *clear;
                frame.nTransparent = true;
            }
        }
        frame.nDisposal = before.nDisposal == dmNoDisposal ? dmNoDisposal : dmNone;
        frame.MoveTo({box.left, box.top});
        frame.nBmp = std::move(C);
        cropped = true;
        ++i;
    }
    return cropped;
}

void RedrawFrames(TAnimation& amn, const TWork& work)
{
    RequireRoom(amn.FrameCnt(), amn.Size());
    for (int i = 0; i < amn.FrameCnt(); ++i) {
        TAmnrcd& frame = amn.Frames[i];
        frame.nBmp = GetDHBitmap(amn, i);
        frame.MoveTo({0, 0});
        frame.nTransparent = false;
        if (work.OnProgress)
            work.OnProgress(amn.FrameCnt(), i + 1);
    }
}
}
