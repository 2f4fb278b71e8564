#pragma once

#include "raster/work.h"

// Reports the progress of a single-threaded routine by rows, and hides the progress bar at the end.
class TRowProgress
{
public:
    // Reports every `step` rows. `done` is added to the row's number.
    TRowProgress(const TWork& owner, bool wanted, int rowcount, int step = 1, int done = 1)
        : work(owner), on(wanted && owner.Threads < 2), rows(rowcount), step(step), done(done)
    {
        if (on && work.OnShowProgressBox)
            work.OnShowProgressBox(rows, 1);
    }
    ~TRowProgress()
    {
        if (on && work.OnShowProgressBox)
            work.OnShowProgressBox(rows, 0);
    }
    TRowProgress(const TRowProgress&) = delete;

    void Row(int y) const
    {
        if (on && work.OnProgress && y % step == 0)
            work.OnProgress(rows, y + done);
    }

private:
    const TWork& work;
    const bool on;
    const int rows, step, done;
};
