#include "ui/balloon_tip.h"

#include "platform/settings.h"

#include <QApplication>
#include <QBitmap>
#include <QFrame>
#include <QLabel>
#include <QListView>
#include <QMdiArea>
#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>
#include <QPointer>
#include <QProgressBar>
#include <QScreen>
#include <QScrollArea>
#include <QStyle>
#include <QTimer>
#include <QVBoxLayout>
#include <QWindow>

bool ToolTipHidden = false;

namespace
{
constexpr int ArrowHeight = 18;

// A rounded box with an arrow at its upper or lower edge.
class TBalloon : public QWidget
{
public:
    TBalloon(QWidget* parent, const QString& title, const QString& text)
        : QWidget(parent, Qt::ToolTip | Qt::FramelessWindowHint)
    {
        setAttribute(Qt::WA_ShowWithoutActivating);
        setAttribute(Qt::WA_DeleteOnClose);
        setAttribute(Qt::WA_TranslucentBackground); // some compositors pass over the mask
        parent->installEventFilter(this);
        auto* layout = new QVBoxLayout(this);
        layout->setContentsMargins(12, 10 + ArrowHeight, 12, 10 + ArrowHeight);
        auto* heading = new QLabel(title, this);
        QFont bold = font();
        bold.setBold(true);
        heading->setFont(bold);
        layout->addWidget(heading);
        layout->addWidget(new QLabel(text, this));
        QPalette colors = palette();
        colors.setColor(QPalette::WindowText, QColor(0x33, 0x3B, 0x44));
        setPalette(colors);
    }

    std::function<void()> Place; // calls PointAt

    // Places the box so that it covers nothing in `free`, or else only something late in that list. The arrow
    // then may point at the control's edge instead of the target.
    void PointAt(QPoint target, const QRect& control, const QRect& screen, const QList<QRect>& free)
    {
        adjustSize();
        struct TPlace
        {
            QPoint tip;
            int left;
            bool below;
        };
        std::vector<TPlace> places;
        const auto add = [&](QPoint tip, int left) {
            for (const bool under : {true, false})
                places.push_back({tip, left, under});
        };
        const auto addlevel = [&](QPoint tip) {
            for (const int before : {24, width() / 2, width() - 24})
                add(tip, std::clamp(tip.x() - before, screen.left(),
                                    std::max(screen.left(), screen.right() + 1 - width())));
        };
        addlevel(target);
        // A target beside its control is something else, such as a menu above the tool bar.
        if (control.contains(target)) {
            add({control.right() + 1, target.y()}, control.right() + 1);
            add({control.left() - 1, target.y()}, control.left() - width());
            addlevel({target.x(), control.bottom()});
            addlevel({target.x(), control.top()});
            for (int x = control.left(); x < control.right(); x += 40) {
                addlevel({x, control.bottom()});
                addlevel({x, control.top()});
            }
        }
        const auto covered = [&](const TPlace& place) {
            const int top = place.tip.y() + (place.below ? ArrowHeight : ArrowHeight - height());
            const QRect box(place.left, top, width(), height() - 2 * ArrowHeight);
            const auto meets = [&](const QRect& kept) { return !(kept & box).isEmpty(); };
            return screen.contains(box) ? std::ranges::find_if(free, meets) - free.begin() : -1;
        };
        const TPlace& place = *std::ranges::max_element(places, {}, covered);
        below = place.below;
        arrow = place.tip.x() - place.left;
        move(place.left, below ? place.tip.y() : place.tip.y() - height());
        // Unlike transparency, a mask works without a compositor.
        QBitmap shape(size());
        shape.clear();
        QPainter painter(&shape);
        painter.setBrush(Qt::color1);
        painter.drawPath(Outline(0));
        painter.end();
        setMask(shape);
    }

protected:
    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setClipRegion(mask());
        painter.fillRect(rect(), QColor(0xB9, 0xA8, 0x62)); // what stays of it is the outline
        painter.setPen(Qt::NoPen);
        painter.setBrush(QColor(0xFF, 0xFB, 0xE6));
        painter.drawPath(Outline(1));
    }
    // The rest of the click goes to the window below by itself.
    void mousePressEvent(QMouseEvent* event) override
    {
        close();
        const QPointF point = event->globalPosition();
        QWindow* const window = QGuiApplication::topLevelAt(point.toPoint());
        if (!window)
            return;
        const QPointF place = window->mapFromGlobal(point);
        QMouseEvent press(QEvent::MouseButtonPress, place, place, point, event->button(), event->buttons(),
                          event->modifiers());
        QCoreApplication::sendEvent(window, &press);
    }
    // Closes the hint when a dialog or another program comes up; it would float above them. Some desktops
    // move a new window after its hint is shown.
    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::WindowDeactivate || event->type() == QEvent::WindowBlocked)
            close();
        else if (event->type() == QEvent::Move)
            Place();
        return false;
    }

private:
    QPainterPath Outline(double inset) const
    {
        const double top = ArrowHeight + inset, bottom = height() - ArrowHeight - inset;
        const double edge = below ? top : bottom, end = below ? 2 * inset : height() - 2 * inset;
        const double foot = std::clamp<double>(arrow, 8, width() - 24);
        QPainterPath box, tip;
        box.addRoundedRect(QRectF(QPointF(inset, top), QPointF(width() - inset, bottom)), 4, 4);
        tip.addPolygon(QPolygonF{
            {foot + inset, edge}, {arrow + inset, end}, {foot + 14 - inset, edge}, {foot + inset, edge}});
        return box.united(tip);
    }

    int arrow = 0;
    bool below = true;
};

QPointer<TBalloon> balloon;
}

// mapToGlobal is wrong for a moment while a desktop puts its frame around a new window.
static QRect OnScreen(const QWidget& widget, const QRect& part)
{
    const QWidget& window = *widget.window();
    return part.translated(window.geometry().topLeft() + widget.mapTo(&window, QPoint()));
}

// False for texts, for the space between controls and for what is disabled.
static bool CanBeClicked(const QWidget& widget)
{
    const QMetaObject* const kind = widget.metaObject();
    if (!widget.isEnabled() || kind == &QWidget::staticMetaObject || kind == &QFrame::staticMetaObject ||
        qobject_cast<const QLabel*>(&widget) || qobject_cast<const QProgressBar*>(&widget) ||
        qobject_cast<const QScrollArea*>(&widget) || qobject_cast<const QMdiArea*>(&widget))
        return false;
    const auto shown = [](const QWidget* part) { return part->isVisible(); };
    return widget.focusPolicy() & Qt::ClickFocus ||
           std::ranges::none_of(widget.findChildren<QWidget*>(Qt::FindDirectChildrenOnly), shown);
}

// What a hint must not cover: its control, then everything that can be clicked, the smallest first.
static QList<QRect> KeptFree(const QWidget& target)
{
    const QWidget& window = *target.window();
    const QRect frame = window.frameGeometry();
    QList<QRect> free{{frame.topLeft(), QPoint(frame.right(), window.geometry().top() - 1)}}; // the title
    for (const QWidget* widget : window.findChildren<QWidget*>())
        if (widget->window() == &window && CanBeClicked(*widget))
            free << OnScreen(*widget, widget->visibleRegion().boundingRect());
    const QWidget* const around = target.parentWidget();
    if (const auto* list = around ? around->findChild<QListView*>({}, Qt::FindDirectChildrenOnly) : nullptr) {
        const int row = list->visualRect(list->model()->index(0, 0)).height();
        free << OnScreen(*list->viewport(), {0, 0, list->viewport()->width(), row});
    }
    std::ranges::sort(free, {}, [](const QRect& area) { return area.width() * area.height(); });
    free.prepend(OnScreen(target, target.rect()));
    return free;
}

void ShowBalloonTip(QWidget* target, const QString& title, const QString& text, int dx, int dy)
{
    CloseBalloonTip();
    if (ToolTipHidden || !target->isVisible() || target->window()->isMinimized())
        return;
    balloon = new TBalloon(target->window(), title, text);
    balloon->Place = [=, hint = balloon.data(), target = QPointer(target)] {
        if (!target)
            return;
        // The options of a tool can be wider than the window.
        const QRect window = target->window()->geometry(), control = OnScreen(*target, target->rect());
        QPoint point = control.center() + QPoint(dx, dy);
        point.setX(std::clamp(point.x(), window.left(), window.right()));
        QRect screen = target->screen()->availableGeometry();
        // Beside a dialog lies the main window, beside that other programs.
        const QRect column = screen & QRect(window.left(), screen.top(), window.width(), screen.height());
        if (target->window()->windowType() == Qt::Window && column.width() >= hint->sizeHint().width())
            screen = column;
        hint->PointAt(point, control & window, screen, KeptFree(*target));
    };
    balloon->Place();
    balloon->show();
}

void CloseBalloonTip()
{
    if (balloon)
        balloon->close();
    balloon = nullptr;
}

void FlashWindowFrame(QWidget* target)
{
    static QPointer<QFrame> frame;
    delete frame;
    if (ToolTipHidden)
        return;
    QWidget* window = target->window();
    frame = new QFrame(window);
    frame->setAttribute(Qt::WA_TransparentForMouseEvents);
    frame->setStyleSheet("border: 2px solid #E08A2C; background: transparent");
    frame->setGeometry(QRect(target->mapTo(window, QPoint()), target->size()));
    auto* timer = new QTimer(frame);
    QObject::connect(timer, &QTimer::timeout, frame, [band = frame.data(), count = 0]() mutable {
        band->setVisible(count % 2 == 0);
        if (++count == 6)
            band->deleteLater();
    });
    timer->start(500);
}

bool IsDue(const QString& counter, int times)
{
    const int shown = Setting("ToolTip", counter, 0);
    return shown < times && SetSetting("ToolTip", counter, shown + 1);
}

bool ShowBalloonIfDue(const QString& counter, QWidget* target, const QString& text, int dx, int dy)
{
    // A balloon would lie over the program to which the user has gone.
    if (ToolTipHidden || !QApplication::activeWindow() || !IsDue(counter))
        return false;
    ShowBalloonTip(target, "提示信息", text, dx, dy);
    return true;
}
