#pragma once

#include "docwindow/history.h"

namespace kvimage
{
class TForm2;

// Makes the undo steps that are recorded while it lives all or nothing. Without Commit they are undone and
// forgotten; the redo steps, the oldest steps and the changed mark are then as before. Transactions may nest.
// Commands get one from RunCommand.
class TTransaction
{
public:
    explicit TTransaction(TForm2& document);
    ~TTransaction();
    Q_DISABLE_COPY_MOVE(TTransaction)

    void Commit();

private:
    TForm2& document;
    const bool changed;
    std::optional<TDocHistory::TSavepoint> open;
};
}
