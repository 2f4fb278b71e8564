#pragma once

#include <QString>

namespace kvatmake
{
// Measures MP3, WMA and WAV files through the video module. It plays no sound.
class TkvPlayer
{
public:
    bool TryOpen(const QString& filename);   // false also without the module
    int GetLength() const { return length; } // milliseconds; 0 while closed
    void Close() { length = 0; }

private:
    int length = 0;
};
}
