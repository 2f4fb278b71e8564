#pragma once
// Undo: snapshots of the whole animation in temporary files. There is no redo.

#include "animation/animation.h"
#include "platform/files.h"

namespace kvatmake
{
bool SaveProject(const TAnimation& amn, const QString& filename);
// A damaged file gives false and changes nothing. With the serials that the saved pictures had, none is read
// twice, and none that the animation still holds.
bool LoadProject(TAnimation& amn, const QString& filename, const std::vector<uint64_t>& serials = {});

class TAnimationHistory
{
public:
    // The oldest of five snapshots makes room. On failure all go, since Undo must not skip a command.
    bool AddHistory(const TAnimation& amn);
    bool UnDoHistory(TAnimation& amn);
    QStringList Files() const; // oldest first

private:
    struct TStep
    {
        TTempFile File;
        std::vector<uint64_t> Serials; // of its pictures
    };
    std::vector<TStep> steps;
};
}
