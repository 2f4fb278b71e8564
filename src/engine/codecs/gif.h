#pragma once
// GIF files, and the reduction of pictures to 256 colours.

#include "platform/bitmap.h"
#include "raster/work.h"

#include <QByteArray>

#include <optional>
#include <vector>

// One picture of a GIF as it is stored: its own rectangle, not composed with the pictures before it.
struct TGIFFrame
{
    TBitmap Image = {}; // 8-bit, with the frame's colours
    int Left = 0, Top = 0;
    int Delay = 0;    // hundredths of a second; written up to 655.35 s
    int Disposal = 0; // 0 to 3
    int TransparentIndex = -1;
    bool Interlaced = false;
    bool HasControl = false; // the file gives delay, disposal and transparency for this frame
};

class TGIFImage
{
public:
    int Width = 0, Height = 0; // the screen that the frames lie on
    TColor BackgroundColor = clWhite;
    int LoopCount = -1; // 0 endless, -1 played once
    std::vector<TGIFFrame> Frames;

    // Whether any frame has a transparent colour.
    bool IsTransparent() const;
    // Draws a frame onto a 24-bit bitmap and skips its transparent pixels.
    void Draw(TBitmap& target, int x, int y, std::size_t frame = 0) const;
};

// How to read a file with a damaged frame: refuse it, or keep the frames before the damaged one.
enum class TTruncated
{
    Refuse,
    KeepFrames
};
// Returns nothing for an invalid file; lack of memory throws std::bad_alloc. A file may end without an end
// mark.
std::optional<TGIFImage> ReadGif(QByteArrayView file, TTruncated truncated = TTruncated::Refuse,
                                 const TWork& work = {});
// Returns no bytes when there is no frame, one is larger than the format allows, or ReadGif would refuse the
// screen as too large for so few bytes.
QByteArray WriteGif(const TGIFImage& gif);
// The same with frames that PackFrame has packed; the image's own are not used.
QByteArray WriteGif(const TGIFImage& gif, const std::vector<QByteArray>& packed);
QByteArray PackFrame(const TGIFFrame& frame);

// A palette for the picture: its own colours when it has no more than `count`, else the best mean colours.
// The rest of the entries is black. A key colour is left out.
TPalette OptimizedPalette(const TBitmap& picture, int count = 256, std::optional<TColor> key = {});

// The picture in 8 bits, each pixel with the nearest of the first `count` colours; `dither` spreads the error
// (Floyd and Steinberg). Pixels of the key colour, and only they, take the entry `count`, which becomes the
// key colour; no error passes through them.
TBitmap ReduceColors(const TBitmap& picture, const TPalette& palette, bool dither, int count = 256,
                     std::optional<TColor> key = {});
