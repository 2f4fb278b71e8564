// The program's side of the module over the video libraries.

#include "platform/files.h"
#include "video/module.h"
#include "video/music_player.h"
#include "video/video.h"

#include <QLibrary>

namespace kvatmake
{
namespace
{
// Null when the module or one of its libraries is missing. Once loaded, it stays.
template <class F> F* EntryPoint(const char* name)
{
    // The lookup is by plain name, so the module must export its functions without C++ name
    // mangling. The cast checks nothing: F has to match the exported function.
    return reinterpret_cast<F*>(QLibrary::resolve(ProgramPath() + "kvVR8.so", name));
}

// Copies the facts once at the start, then passes each request to the module's file and copies the
// pixels it gets into a bitmap of the program's own.
class TModuleVideo : public TVideo
{
public:
    explicit TModuleVideo(std::unique_ptr<TVideoFile> opened) : file(std::move(opened))
    {
        const TVideoFacts facts = file->Facts();
        TimeLength = facts.TimeLength;
        AudioTimeLength = facts.AudioTimeLength;
        FrameCount = facts.FrameCount;
        Rotate = facts.Rotate;
        Aspect = {facts.AspectX, facts.AspectY};
    }

    bool GetFrameByTime(int time, int& FrameID, TBitmap& bmp) override
    {
        // CanNotLoop can be changed between two requests, so it is handed on before each one.
        file->MpgSetLoop(CanNotLoop);
        return Take(file->GetFrameByTime(time, FrameID), bmp);
    }

    bool GetFrameID(int ID, TBitmap& bmp) override
    {
        file->MpgSetLoop(CanNotLoop);
        return Take(file->GetFrameID(ID), bmp);
    }

private:
    const std::unique_ptr<TVideoFile> file;

    // Without a picture the caller's bitmap stays untouched.
    static bool Take(const std::optional<TVideoPicture>& picture, TBitmap& bmp)
    {
        if (!picture)
            return false;
        bmp = TBitmap::Raw(picture->width, picture->height);
        // Rows are copied singly because the module's stride may differ from RowBytes. With a
        // stride of 2048, row 3 starts at offset 6144; the wide type keeps that product from
        // overflowing an int.
        for (int y = 0; y < bmp.Height(); ++y)
            std::copy_n(picture->pixels + std::ptrdiff_t(y) * picture->stride, bmp.RowBytes(), bmp.Row(y));
        return true;
    }
};
}

bool HasVideoModule()
{
    return EntryPoint<decltype(AddVideoFile)>("AddVideoFile") != nullptr;
}

std::unique_ptr<TVideo> OpenByModule(const QString& path)
{
    const auto add = EntryPoint<decltype(AddVideoFile)>("AddVideoFile");
    std::unique_ptr<TVideoFile> file(add ? add(QFile::encodeName(path)) : nullptr);
    return file ? std::make_unique<TModuleVideo>(std::move(file)) : nullptr;
}

bool TkvPlayer::TryOpen(const QString& filename)
{
    const auto measure = EntryPoint<decltype(GetMusicLength)>("GetMusicLength");
    // A missing module and a path that isn't a regular file both give length 0, and so a refusal.
    length = measure && QFileInfo(filename).isFile() ? measure(QFile::encodeName(filename)) : 0;
    return length > 0;
}
}
