#pragma once
// An animation without a window: its frames, and how each looks when it plays. Copies share the pictures, so
// they are cheap. What fails throws std::bad_alloc or TAnimationError.

#include "platform/bitmap.h"
#include "raster/work.h"

#include <QString>

#include <stdexcept>
#include <vector>

namespace kvatmake
{
// An error whose text is shown to the user.
struct TAnimationError : std::runtime_error
{
    explicit TAnimationError(const QString& text) : std::runtime_error(text.toStdString()) {}
};

// A picture of any depth that never changes. Assign a TBitmap to replace it.
class TFramePicture
{
public:
    TFramePicture(TBitmap picture = {});

    const TBitmap& operator*() const { return *bitmap; }
    const TBitmap* operator->() const { return bitmap.get(); }
    uint64_t Serial() const { return serial; } // only its copies have the same
    // Whether the pixels have the same colours, in any depth.
    friend bool operator==(const TFramePicture& a, const TFramePicture& b);

private:
    std::shared_ptr<const TBitmap> bitmap;
    uint64_t serial;
};

enum TDisposalMethod : uint8_t
{
    dmNone,
    dmNoDisposal,
    dmBackground,
    dmPrevious
};

enum TPaletteKind : uint8_t
{
    palSystem,
    palGrey,
    palOptimized
};

// Hundredths of a second; a GIF file holds no longer delay.
constexpr int MostStop = 0xFFFF;

// One frame.
struct TAmnrcd
{
    int nStop = 50; // hundredths of a second
    TDisposalMethod nDisposal = dmBackground;
    TPaletteKind nPal = palOptimized;
    TPoint nBackColor = {}; // the sample point: the pixel of nBmp that has the key colour
    bool nTransparent = false;
    int nLeft = 0, nTop = 0;
    bool nKSFS = false; // dithered when it is saved
    TFramePicture nBmp = {};
    // Only while a command works: no earlier frame may show in this one. See KeepPlaying.
    bool Alone = false;

    friend bool operator==(const TAmnrcd&, const TAmnrcd&) = default;

    TColor KeyColor() const;                                     // black for a point outside the picture
    TRect Box() const { return nBmp->Box().Moved(nLeft, nTop); } // on the canvas
    void MoveTo(TPoint place) { nLeft = place.x, nTop = place.y; }
    // A transparent frame's sample point goes to a pixel of this colour; without one the frame turns opaque.
    void KeepKey(TColor key);
};

struct TAnimation
{
    int AWidth = 0, AHeight = 0; // the canvas
    int FrameLoopCnt = 0;        // 0 is endless; -1, as in a file without a count: played once
    int Selid = 0;
    std::vector<TAmnrcd> Frames = {};

    TSize Size() const { return {AWidth, AHeight}; }
    int FrameCnt() const { return int(Frames.size()); }
    TAmnrcd& Selected() { return Frames[Selid]; }
    const TAmnrcd& Selected() const { return Frames[Selid]; }

    // Each selects the new frame and returns it. Sp is its delay, ntm its transparency.
    TAmnrcd& AddBmp(TBitmap bmp, int Sp, bool ntm = false);
    TAmnrcd& InsertBmp(TBitmap bmp, int Sp, int index, bool ntm = false);
    TAmnrcd& AddBehindSelected(TBitmap bmp, int Sp, bool ntm = false);
    // Deletes a frame. Selects the one that takes its place, or the last.
    void DelBmp(int Index);
    // Scales the canvas and all frames, or nothing.
    void ReSetAmnSize(int NewWidth, int NewHeight, bool useHighZoom, const TWork& work = {});
};

// The frame strip can show no more than this. Tests may lower it.
inline int MostFrames = 200'000;
// Call it before long work. Throws when there would be too many frames, or too many pixels for the memory.
void RequireRoom(double frames, TSize size = {});
// Rounds a scaled place. It stays within the nine digits that a user can type, so that a size can be added.
int RoundPlace(double place);

// One frame with the delay 50 on a canvas of its size.
TAnimation AnimationOf(TBitmap bmp);

// The frame as it plays, in 24 bits and the size of the canvas. Clear pixels have the key colour of the
// earliest frame that still shows; TPlayer (playing.h) tells which they are.
TBitmap GetDHBitmap(const TAnimation& amn, int index);
}
