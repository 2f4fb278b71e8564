#include "ui/balloon_tip.h"

#include "platform/settings.h"

#include <QBitmap>
#include <QFrame>
#include <QLabel>
#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>
#include <QPointer>
#include <QScreen>
#include <QStyle>
#include <QTimer>
#include <QVBoxLayout>

bool ToolTipHidden = false;

namespace
{
constexpr int ArrowHeight = 18; // past the control that it points into

// A rounded box with an arrow at its upper or lower edge.
class TBalloon : public QWidget
{
public:
    TBalloon(QWidget* parent, const QString& title, const QString& text)
        : QWidget(parent, Qt::ToolTip | Qt::FramelessWindowHint)
    {
        setAttribute(Qt::WA_ShowWithoutActivating);
        setAttribute(Qt::WA_DeleteOnClose);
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

    void PointAt(QPoint target, const QRect& screen)
    {
        adjustSize();
        below = target.y() + height() <= screen.bottom();
        const int left =
            std::clamp(target.x() - 24, screen.left(), std::max(screen.left(), screen.right() - width()));
        arrow = target.x() - left;
        move(left, below ? target.y() : target.y() - height());
        // A mask needs no compositor.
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
        painter.fillRect(rect(), QColor(0xB9, 0xA8, 0x62)); // what the mask lets through is the outline
        painter.setPen(Qt::NoPen);
        painter.setBrush(QColor(0xFF, 0xFB, 0xE6));
        painter.drawPath(Outline(1));
    }
    void mousePressEvent(QMouseEvent*) override { close(); }
    // It would float above dialogs and other programs.
    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::WindowDeactivate || event->type() == QEvent::WindowBlocked)
            close();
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

void ShowBalloonTip(QWidget* target, const QString& title, const QString& text, int dx, int dy)
{
    CloseBalloonTip();
    if (ToolTipHidden || !target->isVisible() || target->window()->isMinimized())
        return;
    balloon = new TBalloon(target->window(), title, text);
    balloon->PointAt(target->mapToGlobal(target->rect().center()) + QPoint(dx, dy),
                     target->screen()->availableGeometry());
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
    if (ToolTipHidden || !IsDue(counter))
        return false;
    ShowBalloonTip(target, "提示信息", text, dx, dy);
    return true;
}
