// .kvv: a header of 20 bytes, then for each frame a JPEG picture and, in version 513, a GIF picture with its
// alpha. Each has its length before it. A frame of length 0 repeats the one before.

#include "codecs/bytes.h"
#include "platform/numbers.h"
#include "raster/planes.h"
#include "video/video.h"
#include "video/video_data.h"

namespace kvatmake
{
namespace
{
// OpenVideoFile must have succeeded before a frame is asked for: it sets the rate and builds the
// index of file parts from which GetFrameID decodes.
class TkvZipVideo : public TVideo
{
public:
    explicit TkvZipVideo(const QString& path) : data(path) {}

    bool OpenVideoFile()
    {
        const QByteArray bytes = data.Bytes({0, HeaderSize});
        const TByteReader header(bytes);
        const int nVer = header.Word(2);
        nFps = header.Int(12);
        fis32Bit = nVer == 513;
        // A rate below 1 is refused here because TimeLength is divided by it below.
        if (header.Word(0) != 19286 || (nVer != 256 && nVer != 512 && !fis32Bit) || nFps < 1)
            return false;
        ReadInfos(header.Int(16));
        FrameCount = int(infos.size());
        // 50 frames at 25 a second give 2000 milliseconds.
        TimeLength = Round(double(FrameCount) / nFps * 1000);
        return true;
    }

    bool GetFrameByTime(int time, int& FrameID, TBitmap& bmp) override
    {
        const int ID = HalfUp(time / 1000.0 * nFps);
        // The new number is stored before decoding. At 25 frames a second, time 40 gives frame 1,
        // and a second request for time 40 returns false without decoding.
        return std::exchange(FrameID, ID) != ID && GetFrameID(ID, bmp);
    }

    bool GetFrameID(int ID, TBitmap& bmp) override
    {
        if (infos.empty())
            return false;
        // With 10 frames, ID 12 gives frame 2, or frame 9 when CanNotLoop is set.
        const auto& info = infos[CanNotLoop ? std::min(ID, FrameCount - 1) : ID % FrameCount];
        auto colors = data.Jpeg(info.jpeg);
        if (colors && fis32Bit) {
            const auto alpha = data.Plane(info.mask, SizeOf(*colors), 255);
            // A mask that can't be read fails the whole frame; the colours aren't shown without
            // it.
            colors = alpha ? std::optional(Joined(*colors, *alpha, 1)) : std::nullopt;
        }
        if (colors)
            bmp = std::move(*colors);
        return colors.has_value();
    }

private:
    static constexpr int HeaderSize = 20;
    struct TkvZipVideoPicInfo
    {
        TFilePart jpeg, mask;
    };
    TVideoData data;
    std::vector<TkvZipVideoPicInfo> infos;
    int nFps = 0;
    bool fis32Bit = false;

    // The index ends before the first record that is damaged or passes the end of the file.
    void ReadInfos(int nCount)
    {
        const auto after = [&](qint64 at) {
            // A part starts behind its 4-byte length: a length of 100 at offset 20 gives the part
            // {24, 100}.
            return TFilePart{at + 4, TByteReader(data.Bytes({at, 4})).Size(0)};
        };
        for (qint64 at = HeaderSize; std::ssize(infos) < nCount;) {
            const TFilePart jpeg = after(at);
            TFilePart mask = fis32Bit ? after(jpeg.End()) : TFilePart{jpeg.End(), 0};
            const bool repeats = jpeg.size == 0;
            // A repeat still has its mask's length field in version 513, but no mask bytes are
            // skipped after it.
            if (repeats)
                mask.size = 0;
            // The mask part is the last of its record, so testing it tests the end of the record.
            // A JPEG starts with FF D8.
            if (!data.Holds(mask) || (!repeats && data.Bytes({jpeg.at, 2}) != "\xFF\xD8"))
                break;
            // A repeat copies the parts of the frame before, so each frame can be decoded without
            // going back. A repeat at the very start keeps its own empty parts.
            infos.push_back(repeats && !infos.empty() ? infos.back() : TkvZipVideoPicInfo{jpeg, mask});
            at = mask.End();
        }
    }
};
}

std::unique_ptr<TVideo> OpenKvv(const QString& path)
{
    auto video = std::make_unique<TkvZipVideo>(path);
    // A refused header gives null. A good header without a readable frame gives an open video
    // whose GetFrameID returns false.
    return video->OpenVideoFile() ? std::move(video) : nullptr;
}
}
