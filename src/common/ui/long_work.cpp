#include "ui/long_work.h"

#include <QCoreApplication>
#include <QEvent>

namespace
{
// Holds back all events but painting. None is lost: due timers and waiting sockets report again, and a drag
// asks again at its next movement.
class TOnlyPainting : public QObject
{
    bool eventFilter(QObject* target, QEvent* event) override
    {
        switch (event->type()) {
        case QEvent::Timer:
            return !target->isWindowType(); // some platforms paint by a timer of the window
        case QEvent::DragEnter:
        case QEvent::DragMove:
        case QEvent::Drop:
            event->ignore();
            return true;
        case QEvent::SockAct:
            return true;
        default:
            return false;
        }
    }
};
}

void LetWindowsPaint()
{
    TOnlyPainting filter;
    qApp->installEventFilter(&filter);
    QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
}
