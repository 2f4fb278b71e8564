#pragma once
// Undo: snapshots of the whole animation in temporary files. There is no redo.

#include "animation/animation.h"

#include <QStringList>

namespace kvatmake
{
bool SaveProject(const TAnimation& amn, const QString& filename);
// A damaged file gives false and changes nothing. With the serials that the saved pictures had, none is read
// twice, and none that the animation still holds.
bool LoadProject(TAnimation& amn, const QString& filename, const std::vector<uint64_t>& serials = {});

// Creates "~tmp" + number + ext in the temporary folder; empty when it cannot.
QString MakeTempFileName(const QString& ext);
// Deletes the snapshots of all documents.
void DeleteTempFileList();

class TAnimationHistory
{
public:
    TAnimationHistory() = default;
    ~TAnimationHistory();
    Q_DISABLE_COPY_MOVE(TAnimationHistory)

    // The oldest of five snapshots makes room. On failure the history is as before.
    bool AddHistory(const TAnimation& amn);
    bool UnDoHistory(TAnimation& amn);
    const QStringList& Files() const { return HistoryLst; } // oldest first

private:
    QStringList HistoryLst;
    QList<std::vector<uint64_t>> serials; // of the pictures in each file
};
}
