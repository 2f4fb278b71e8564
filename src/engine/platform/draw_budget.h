#pragma once
// A few bytes of a file can ask for hours of drawing. While a reader holds a budget, all drawing on its
// thread is charged to it, and to those of the readers that called it. The unit is one pixel of a smoothed
// text or shape, about 30 ns.

#include <QtGlobal>

#include <new>
#include <utility>

class TDrawBudget
{
public:
    // Large files and large canvases may draw more.
    static constexpr double Allowed(qint64 filesize, qint64 canvaspixels = 0)
    {
        return 32e6 + 64.0 * filesize + 16.0 * canvaspixels;
    }

    explicit TDrawBudget(double allowed) : left(allowed), outer(std::exchange(current, this)) {}
    ~TDrawBudget() { current = outer; }
    Q_DISABLE_COPY_MOVE(TDrawBudget)

    double Left() const { return left; } // below 0 once it did not cover a cost

    // Call it before the drawing. Throws std::bad_alloc when a budget is held and does not cover the cost.
    static void Charge(double cost)
    {
        for (TDrawBudget* budget = current; budget; budget = budget->outer)
            if ((budget->left -= cost) < 0)
                throw std::bad_alloc();
    }

    // Adds to every budget that has covered all costs so far.
    static void Credit(double more)
    {
        for (TDrawBudget* budget = current; budget; budget = budget->outer)
            if (budget->left >= 0)
                budget->left += more;
    }

private:
    static inline thread_local TDrawBudget* current = nullptr;
    double left;
    TDrawBudget* const outer;
};
