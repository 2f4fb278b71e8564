/*
 * Draws attention to a widget with a balloon that points at it or with a blinking frame around it.
 * One balloon and one frame exist at a time: a new call first removes the previous one, even when
 * ToolTipHidden then keeps the new one from appearing.
 */
#include "ui/balloon_tip.h"

#include <QGuiApplication>
#include <QLabel>
#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>
#include <QPointer>
#include <QRubberBand>
#include <QScreen>
#include <QStyle>
#include <QTimer>
#include <QVBoxLayout>

bool ToolTipHidden = false;

namespace
{
constexpr int ArrowHeight = 12;

// A rounded box with an arrow at its upper or lower edge.
class TBalloon : public QWidget
{
public:
    TBalloon(QWidget* parent, const QString& title, const QString& text)
        : QWidget(parent, Qt::ToolTip | Qt::FramelessWindowHint)
    {
        setAttribute(Qt::WA_TranslucentBackground);
        setAttribute(Qt::WA_ShowWithoutActivating);
        setAttribute(Qt::WA_DeleteOnClose);
        auto* layout = new QVBoxLayout(this);
        // Room for the arrow is kept at both edges, because its side is known only in PointAt.
        layout->setContentsMargins(12, 10 + ArrowHeight, 12, 10 + ArrowHeight);
        auto* heading = new QLabel(title, this);
        QFont bold = font();
        bold.setBold(true);
        heading->setFont(bold);
        auto* body = new QLabel(text, this);
        body->setTextFormat(Qt::PlainText);
        layout->addWidget(heading);
        layout->addWidget(body);
        QPalette colors = palette();
        colors.setColor(QPalette::WindowText, QColor(0x33, 0x3B, 0x44));
        setPalette(colors);
    }

    // Call before showing: it fixes size, place and arrow side. On a screen from 0 to 1919, a
    // balloon 200 wide for x = 1910 would start at 1886, is held at 1719, and gets its arrow at
    // 191.
    void PointAt(QPoint target, const QRect& screen)
    {
        adjustSize();
        below = target.y() + height() <= screen.bottom();
        // The inner maximum keeps the upper bound from falling below the lower one, which
        // std::clamp requires.
        const int left =
            std::clamp(target.x() - 24, screen.left(), std::max(screen.left(), screen.right() - width()));
        arrow = target.x() - left;
        move(left, below ? target.y() : target.y() - height());
    }

protected:
    void paintEvent(QPaintEvent*) override
    {
        QPainterPath box, tip;
        box.addRoundedRect(QRectF(rect()).adjusted(0.5, ArrowHeight + 0.5, -0.5, -ArrowHeight - 0.5), 5, 5);
        const double edge = below ? ArrowHeight + 1 : height() - ArrowHeight - 1, end = below ? 0 : height();
        // The foot stays clear of the rounded corners while the point still meets the target, so
        // the arrow leans near an edge: 191 of 200 gives a foot at 180.
        const double foot = std::clamp<double>(arrow, 10, width() - 20);
        tip.addPolygon(QPolygonF{{foot, edge}, {double(arrow), end}, {foot + 11, edge}, {foot, edge}});
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(QColor(0xB9, 0xA8, 0x62));
        painter.setBrush(QColor(0xFF, 0xFB, 0xE6));
        painter.drawPath(box.united(tip));
    }
    void mousePressEvent(QMouseEvent*) override { close(); }

private:
    int arrow = 0;
    bool below = true;
};

// A click closes and so deletes the balloon; the pointer then turns null by itself.
QPointer<TBalloon> balloon;
}

void ShowBalloonTip(QWidget* target, const QString& title, const QString& text, int dx, int dy)
{
    CloseBalloonTip();
    if (ToolTipHidden || !target->isVisible())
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
    static QPointer<QRubberBand> frame;
    delete frame;
    if (ToolTipHidden)
        return;
    QWidget* window = target->window();
    frame = new QRubberBand(QRubberBand::Rectangle, window);
    frame->setGeometry(QRect(target->mapTo(window, QPoint()), target->size()));
    auto* timer = new QTimer(frame);
    // Ticks 1, 3 and 5 show the frame, 2, 4 and 6 hide it, so it is gone after three seconds.
    // Deletion is deferred because the timer now running belongs to the frame.
    QObject::connect(timer, &QTimer::timeout, frame, [band = frame.data(), count = 0]() mutable {
        band->setVisible(count % 2 == 0);
        if (++count == 6)
            band->deleteLater();
    });
    timer->start(500);
}
