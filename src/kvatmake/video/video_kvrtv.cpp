// .kvrtv: videos that are computed while they play. "RTVO" starts a slideshow, "RTVT" a scrolling text.

#include "codecs/bmp.h"
#include "codecs/bytes.h"
#include "platform/canvas.h"
#include "platform/numbers.h"
#include "raster/planes.h"
#include "video/video.h"
#include "video/video_data.h"

#include <climits>

namespace kvatmake
{
namespace
{
// The bitmap must already have 32 bits.
void FillAlpha(TBitmap& bmp, uint8_t alpha)
{
    for (int y = 0; y < bmp.Height(); ++y)
        for (int x = 0; x < bmp.Width(); ++x)
            bmp.Pixels32(y)[x].a = alpha;
}

// What both kinds have in common. They are drawn at 25 frames a second.
class TkvRealTimeVideo : public TVideo
{
public:
    // The order matters: Read may copy OutBmp and draw a picture of this size, and FrameCount
    // needs the TimeLength that Read sets.
    bool OpenVideo(const TByteReader& header)
    {
        size = {header.Int(6), header.Int(10)};
        const auto fits = [](int side) { return side >= 1 && side <= 16384; };
        if (!fits(size.width) || !fits(size.height))
            return false;
        OutBmp = TBitmap(size.width, size.height, 32);
        if (!Read(header))
            return false;
        FrameCount = Round(TimeLength / 1000.0 * Fps);
        return true;
    }

    // Unlike other videos, this gives true even if the same picture shows again, as FrameID is
    // only written here, not compared. Time 1000 gives frame 25.
    bool GetFrameByTime(int time, int& FrameID, TBitmap& bmp) override
    {
        if (!Render(time))
            return false;
        FrameID = Round(time / 1000.0 * Fps);
        bmp = OutBmp;
        return true;
    }

    // Frame 10 is drawn for 400 milliseconds. The number written back goes into the local
    // parameter and is dropped.
    bool GetFrameID(int ID, TBitmap& bmp) override { return GetFrameByTime(Round(ID / Fps * 1000), ID, bmp); }

protected:
    TSize size;
    TBitmap OutBmp;

    virtual bool Read(const TByteReader& header) = 0;
    virtual bool Render(int ntime) = 0; // into OutBmp

private:
    static constexpr double Fps = 25;
};

// Each picture dissolves in through its mask for EffTM and then stands for ShowTM.
class TSlideshow : public TkvRealTimeVideo
{
public:
    static constexpr int HeaderSize = 26;

    explicit TSlideshow(const QString& path) : data(path) {}

private:
    struct TkvRTVideoPicInfo
    {
        TFilePart jpeg, mask, alpha;
    };
    TVideoData data;
    std::vector<TkvRTVideoPicInfo> picinfos;
    int ShowTM = 0, EffTM = 0;
    TBitmap srcbmp, dstbmp, MaskBmp; // the incoming picture, the outgoing one, the mask of the incoming one
    // The numbers of the pictures in `srcbmp` and `dstbmp`, and the time drawn last. For DstPicID,
    // -1 stands for what comes before the first picture.
    int CurrPicID = -1, DstPicID = -1, CurrTime = 0;
    // Set by GetPic once the last picture has been loaded, and never cleared.
    bool islooped = false;

    bool Read(const TByteReader& header) override
    {
        ShowTM = header.Int(14);
        EffTM = header.Int(18);
        const int PicCount = header.Int(22);
        // Worked out in 64 bits so that a total beyond the range of int can be refused. Five
        // pictures with 1000 to dissolve and 3000 to stand last 20000.
        const qint64 length = (qint64(EffTM) + ShowTM) * PicCount;
        if (ShowTM < 0 || EffTM < 0 || PicCount < 1 || length < 1 || length > INT_MAX)
            return false;
        TimeLength = int(length);
        for (qint64 at = HeaderSize; std::ssize(picinfos) < PicCount;) {
            const QByteArray bytes = data.Bytes({at, 16});
            const TByteReader entry(bytes);
            // An entry of 16 bytes gives an offset and three sizes. The parts lie in the order
            // JPEG, mask, alpha, but the size of the alpha part is stored before that of the mask.
            const TFilePart jpeg{entry.Int(0) + 16LL, entry.Int(4)}, mask{jpeg.End(), entry.Int(12)},
                alpha{mask.End(), entry.Int(8)};
            if (bytes.isEmpty() || !data.Holds(jpeg) || !data.Holds(mask) || !data.Holds(alpha))
                return false;
            picinfos.push_back({jpeg, mask, alpha});
            // The next entry follows this one's parts: from 26, with sizes of 1000, 200 and 0, it
            // is at 1242.
            at += 16 + alpha.End() - jpeg.at;
        }
        srcbmp = dstbmp = OutBmp;
        // Loading the first picture now makes a damaged one fail at opening rather than during
        // play.
        return LoadIncoming(0);
    }

    bool GetPic(int id, TBitmap& dst)
    {
        const TkvRTVideoPicInfo& info = picinfos[id];
        islooped |= &info == &picinfos.back();
        const auto colors = data.Jpeg(info.jpeg);
        const auto alpha =
            info.alpha.size > 0 ? data.Plane(info.alpha, size, 0) : TBitmap(size.width, size.height, 8);
        if (!colors || !alpha)
            return false;
        // The colours are drawn at 24 bits, then joined with the alpha plane into the four bytes a
        // pixel that DoEffect reads.
        dst.SetBits(24);
        TCanvas(dst).Draw(0, 0, *colors);
        dst = Joined(dst, *alpha, 1);
        return true;
    }

    bool LoadIncoming(int id)
    {
        if (id == CurrPicID)
            return true;
        auto mask = data.Plane(picinfos[id].mask, size, 0);
        if (!mask || !GetPic(id, srcbmp))
            return false;
        MaskBmp = std::move(*mask);
        // Set only after both the mask and the picture have loaded, so a failed load is tried
        // again at the next request.
        CurrPicID = id;
        return true;
    }

    // Before the first picture comes the last one, or transparency until the show has been played through.
    bool LoadOutgoing(int id)
    {
        if (id == DstPicID)
            return true;
        if (id < 0 && !islooped)
            FillAlpha(dstbmp, 0);
        else if (!GetPic(id < 0 ? int(picinfos.size()) - 1 : id, dstbmp))
            return false;
        DstPicID = id;
        return true;
    }

    // Pixels with higher mask values change first.
    void DoEffect(float pt)
    {
        // The shift runs from -255 to 255, so at the start every weight is 0 and at the end every
        // weight is 255, whatever the mask. Halfway it is 0 and the mask values themselves are the
        // weights.
        const int shift = Round(pt * 510.0 - 255);
        const auto share = [](int value, int weight) { return (value * weight + 127) / 255; };
        for (int y = 0; y < size.height; ++y) {
            const uint8_t *const mask = MaskBmp.Row(y), *const in = srcbmp.Row(y), *const out = dstbmp.Row(y);
            uint8_t* const mixed = OutBmp.Row(y);
            for (int i = 0; i < 4 * size.width; ++i) {
                const int weight = Clamp255(mask[i / 4] + shift);
                // With weight 200, an incoming 100 and an outgoing 50 give 78 + 11 = 89. The two
                // shares add up to at most 255, so the byte cannot overflow. Alpha is mixed like
                // the colours.
                mixed[i] = share(in[i], weight) + share(out[i], 255 - weight);
            }
        }
    }

    bool Render(int ntime) override
    {
        // A time this close to the last one keeps the picture in OutBmp. Successive frames are 40
        // milliseconds apart and so are drawn anew.
        if (std::abs(ntime - CurrTime) < 30)
            return true;
        // With three pictures, 1000 to dissolve and 3000 to stand, time 8500 is picture 2 half
        // dissolved in, and 9500 is picture 2 standing. Read has made sure that neither divisor is
        // zero.
        const auto [id, elapsed] = std::div(ntime % TimeLength, EffTM + ShowTM);
        if (elapsed < EffTM) {
            if (!LoadOutgoing(id - 1) || !LoadIncoming(id))
                return false;
            // EffTM cannot be zero here, since `elapsed` is below it and, for times from 0 on, not
            // negative.
            DoEffect(float(double(elapsed) / EffTM));
        } else {
            if (!LoadIncoming(id))
                return false;
            // The standing picture is the outgoing one of the next dissolve. Keeping it now saves
            // LoadOutgoing from decoding it a second time.
            if (std::exchange(DstPicID, id) != id)
                dstbmp = srcbmp;
            OutBmp = srcbmp;
        }
        // Reached only when drawing succeeded, so a failed time is not mistaken for one already
        // drawn.
        CurrTime = ntime;
        return true;
    }
};

// A picture of a text crosses the frame; a pause follows.
class TTextVideo : public TkvRealTimeVideo
{
public:
    static constexpr int HeaderSize = 4236;

    // Data that is no readable bitmap leaves `text` empty, which Read refuses.
    explicit TTextVideo(QByteArrayView bmpdata) : text(ReadBmp(bmpdata).value_or(TBitmap())) {}

private:
    enum TDirection
    {
        Leftward,
        Rightward,
        Upward,
        Downward
    };
    TBitmap text;
    int gdfx = Leftward;
    int way = 0; // of one pass in pixels, with the pause

    bool Read(const TByteReader& header) override
    {
        gdfx = header.Word(14);
        const int gdfps = header.Int(16), hidetm = header.Int(20);
        if (header.Word(4) != 256 || gdfps < 1 || hidetm < 0 || text.Empty())
            return false;
        // A text without alpha becomes opaque; one that has 32 bits keeps its own alpha.
        if (text.Bits() != 32) {
            text.SetBits(32);
            FillAlpha(text, 255);
        }
        // The text starts just outside one edge and ends just outside the opposite one, so it
        // travels its own extent as well as the frame's.
        const int crossing = gdfx < Upward ? size.width + text.Width() : size.height + text.Height();
        // The pause is turned into pixels of further travel at `gdfps` pixels a second. A frame
        // 400 wide, a text 200 wide, speed 100 and a pause of 1000 make 700 pixels, or 7000
        // milliseconds.
        way = Trunc(crossing + std::floor(hidetm / 1000.0 * gdfps));
        // An unknown direction keeps TimeLength at 0, and Render then leaves the frame as it is.
        if (gdfx <= Downward)
            TimeLength = Round(double(way) / gdfps * 1000);
        return true;
    }

    bool Render(int ntime) override
    {
        if (TimeLength == 0)
            return true;
        const float part = float(double(ntime % TimeLength) / TimeLength);
        // In that example, time 3500 gives position 350, so a leftward text stands at x = 50.
        // Beyond 600, it is out of sight until the pass starts over.
        const int pos = HalfUp(way * double(part));
        const int x = gdfx == Leftward    ? size.width - pos
                      : gdfx == Rightward ? pos - text.Width()
                                          : (size.width - text.Width()) / 2;
        const int y = gdfx == Upward     ? size.height - pos
                      : gdfx == Downward ? pos - text.Height()
                                         : (size.height - text.Height()) / 2;
        // The frame is cleared each time, or the text would leave a trail.
        OutBmp.Fill(0);
        const TRect shown = Intersection(text.Box().Moved(x, y), OutBmp.Box());
        // Subtracting `x` and `y` turns frame coordinates into those of the text, whose outer
        // parts are cut off at the edges.
        for (int row = shown.top; row < shown.bottom; ++row)
            std::copy_n(text.Pixels32(row - y) + (shown.left - x), shown.Width(),
                        OutBmp.Pixels32(row) + shown.left);
        return true;
    }
};
}

std::unique_ptr<TVideo> OpenKvRtv(const QString& path)
{
    TVideoData data(path);
    // A file shorter than this gives no bytes, matches neither signature and ends as null.
    QByteArray header = data.Bytes({0, TSlideshow::HeaderSize});
    std::unique_ptr<TkvRealTimeVideo> video;
    if (header.startsWith("RTVO")) {
        // The slideshow opens the file itself, because it reads pictures during play, when `data`
        // is gone.
        video = std::make_unique<TSlideshow>(path);
    } else if (header.startsWith("RTVT")) {
        // A text has a longer header, which is read again in full; the bitmap follows it, with its
        // size at byte 24.
        header = data.Bytes({0, TTextVideo::HeaderSize});
        video =
            std::make_unique<TTextVideo>(data.Bytes({TTextVideo::HeaderSize, TByteReader(header).Int(24)}));
    }
    return video && video->OpenVideo(TByteReader(header)) ? std::move(video) : nullptr;
}
}
