#pragma once
// What the module over the video libraries offers. kvatmake loads it at first use and works without it.
// Times are milliseconds from the start of the stream.

#include <cstdint>
#include <optional>

// Rows of blue, green, red, which stay valid until the next request.
struct TVideoPicture
{
    const uint8_t* pixels;
    int width, height, stride;
};

struct TVideoFacts
{
    int TimeLength = 0, AudioTimeLength = 0, FrameCount = 0;
    int Rotate = 0; // degrees, clockwise. The module makes a half turn itself.
    int AspectX = 1, AspectY = 1;
};

class TVideoFile
{
public:
    virtual ~TVideoFile() = default;

    virtual TVideoFacts Facts() const = 0;
    // The last frame that starts at or before the time. Nothing when the caller has it already: FrameID is
    // the number of the caller's frame and is updated.
    virtual std::optional<TVideoPicture> GetFrameByTime(int time, int& FrameID) = 0;
    virtual std::optional<TVideoPicture> GetFrameID(int ID) = 0;
    // Requests beyond the end get the last frame instead of starting over.
    virtual void MpgSetLoop(bool CanNotLoop) = 0;
};

extern "C" {
// Null when the file holds no video that can be decoded. The caller deletes it.
TVideoFile* AddVideoFile(const char* path);
// 0 when the file holds no sound.
int GetMusicLength(const char* path);
}
