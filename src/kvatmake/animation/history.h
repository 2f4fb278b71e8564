#pragma once
// Undo: snapshots of the whole animation in temporary files. There is no redo.

#include "animation/animation.h"
#include "platform/files.h"

namespace kvatmake
{
bool SaveProject(const TAnimation& amn, const QString& filename);
// Returns false, with nothing changed, for a damaged file. `serials` are those of the saved pictures: with
// them no picture is read twice, and none that the animation still holds.
bool LoadProject(TAnimation& amn, const QString& filename, const std::vector<uint64_t>& serials = {});

class TAnimationHistory
{
public:
    // Keeps the last five snapshots. On failure all are dropped, since Undo must not skip a command.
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
