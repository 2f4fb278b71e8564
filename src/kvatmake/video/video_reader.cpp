/*
 * Picks a decoder by the file's extension and hands out its frames, limited in size. A request
 * passes through Deliver, which fetches into a bitmap of its own, shrinks it with Limited and only
 * then replaces the caller's picture. The number of the last frame is kept in fOldFrameID, which
 * both kinds of request update and OpenFile resets.
 */
#include "video/video_reader.h"

#include "model/document.h"
#include "platform/canvas.h"
#include "platform/numbers.h"
#include "ui/file_types.h"

#include <QFileInfo>

namespace kvatmake
{
namespace
{
std::unique_ptr<TVideo> Open(const QString& path)
{
    static const QStringList common{"mpg", "mpeg", "avi", "flv", "vob", "rm",  "rmvb", "wmv",  "asf",
                                    "dat", "3gp",  "mp4", "mov", "f4v", "mkv", "m2t",  "m2ts", "mts"};
    if (!QFileInfo(path).isFile()) // a pipe would block the program
        return nullptr;
    const QString extension = ExtensionOf(path);
    if (extension == "kvv")
        return OpenKvv(path);
    if (extension == "kvrtv")
        return OpenKvRtv(path);
    if (extension == "gif")
        return OpenGif(path);
    return common.contains(extension) ? OpenByModule(path) : nullptr;
}

TBitmap Limited(TBitmap frame)
{
    constexpr double largest = 4096;
    // A frame of 8192 x 2160 has factor 2 and becomes 4096 x 1080. The lower bound of 1 keeps a
    // very thin frame from losing a side altogether.
    const double factor = std::max(frame.Width(), frame.Height()) / largest;
    if (factor <= 1)
        return frame;
    TBitmap small(std::max(1, Round(frame.Width() / factor)), std::max(1, Round(frame.Height() / factor)),
                  frame.Bits());
    StretchPlain(small, small.Box(), frame, frame.Box());
    return small;
}

template <class F> bool Deliver(TBitmap& bmp, F fetch)
{
    return Attempt([&] {
        TBitmap frame;
        if (!fetch(frame))
            return false;
        bmp = Limited(std::move(frame));
        return true;
    });
}
}

bool TkvVideoReader::OpenFile(const QString& filename)
{
    CloseFile();
    // No frame has number -1, so the first request by time isn't taken for a repeat.
    fOldFrameID = -1;
    return Attempt([&] { return (video = Open(filename)) != nullptr; });
}

bool TkvVideoReader::GetFrameByTime(int nTime, TBitmap& bmp)
{
    return video && nTime >= 0 &&
           Deliver(bmp, [&](TBitmap& frame) { return video->GetFrameByTime(nTime, fOldFrameID, frame); });
}

bool TkvVideoReader::GetFrameID(int ID, TBitmap& bmp)
{
    if (!video || ID < 0 || !Deliver(bmp, [&](TBitmap& frame) { return video->GetFrameID(ID, frame); }))
        return false;
    // Set only after success, so a later request by time that falls on this frame counts as a
    // repeat.
    fOldFrameID = ID;
    return true;
}

// Applies to the video that is open now; a file opened later needs the call again.
void TkvVideoReader::SetCanNotLoop(bool Value)
{
    if (video)
        video->CanNotLoop = Value;
}
}
