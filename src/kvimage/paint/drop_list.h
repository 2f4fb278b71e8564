#pragma once

#include "ui/thumbnail_list.h"

namespace kvimage
{
// A list of pictures that drops down from the option bar. A choice, Escape or a press beside it hides it.
class TDropList : public TThumbnailList
{
    Q_OBJECT
public:
    TDropList(QWidget& parent, const char* name, int side = 0);

    virtual void Drop() = 0;
    virtual void Choose(int row) = 0;

protected:
    void DropsAtPress(QWidget& control);
    void ShowBelow(const QWidget& control, int row);

    bool event(QEvent* event) override;
    bool eventFilter(QObject* target, QEvent* event) override;

private:
    QObjectList openers;
};
}
