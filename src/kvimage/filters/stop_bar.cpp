/*
 * Edits a colour gradient as a bar with draggable markers below it. CorPts keeps the markers from
 * left to right with the two fixed ends outermost; Stops turns their positions into lengths, and
 * Load does the reverse. The colour, the percentage and deletion act on selObj, the selected
 * marker. One event filter serves the bar, the label and the markers: it paints the gradient, adds
 * a stop for a click on the label, and hands marker events to MarkerEvent, which selects or moves
 * them.
 */
#include "filters/stop_bar.h"

#include "paint/gradient_list.h"
#include "platform/canvas.h"
#include "platform/numbers.h"
#include "ui/color_swatch.h"
#include "ui/controls.h"

#include <QMouseEvent>
#include <QPainter>

namespace kvimage
{
// At 500 pixels, one percent is 5 pixels. The limit of 52 stops includes both ends, which leaves
// 50 between them.
constexpr int BarWidth = 500, BarHeight = 25, MostStops = 52;
constexpr QSize MarkerSize(11, 17);
// Left edges of markers, whose tips lie 5 pixels further right.
constexpr int FirstLeft = 3, LastLeft = 502, LeastGap = 5;

TPtImage::TPtImage(QWidget* parent, TColor color) : QWidget(parent), FCor(color)
{
    setFixedSize(MarkerSize);
}

void TPtImage::SetSelColor(TColor color)
{
    FCor = color;
    update();
}

void TPtImage::SetPtColor(TColor color)
{
    fPtCor = color;
    update();
}

void TPtImage::paintEvent(QPaintEvent*)
{
    TBitmap picture(width(), height());
    picture.FillColor(ColorOf(palette().color(QPalette::Window)));
    TCanvas canvas(picture);
    const auto lines = [&](TColor color, const std::vector<TPoint>& points) {
        canvas.Pen.Color = color;
        canvas.Polyline(points);
    };
    constexpr TColor Shadow = 0xA0A0A0;
    // The outline comes first because it bounds the flood fill, which starts inside the tip at (5,
    // 5). The tip shows the selection, the square below it the colour of the stop.
    lines(clBlack, {{5, 0}, {10, 6}});
    lines(clBlack, {{5, 0}, {0, 6}, {0, 16}, {10, 16}, {10, 5}});
    lines(Shadow, {{1, 6}, {9, 6}, {4, 0}});
    lines(Shadow, {{9, 8}, {9, 15}, {2, 15}});
    lines(clWhite, {{9, 7}, {1, 7}, {1, 15}});
    canvas.Brush.Color = fPtCor;
    canvas.FloodFill(5, 5);
    canvas.Brush.Color = FCor;
    canvas.FillRect({2, 8, 9, 15});
    QPainter(this).drawImage(0, 0, picture.View());
}

TStopBar::TStopBar(QWidget* parent) : QWidget(parent)
{
    setFixedSize(BarWidth + 16, BarHeight + MarkerSize.height());
    PaintBox1 = Named(new QWidget(this), "PaintBox1");
    PaintBox1->setGeometry(8, 0, BarWidth, BarHeight);
    PaintBox1->installEventFilter(this);
    Label1 = Named(new QLabel(this), "Label1", "点击创建新的颜色");
    Label1->setGeometry(8, BarHeight, BarWidth, MarkerSize.height());
    Label1->setCursor(Qt::PointingHandCursor);
    Label1->installEventFilter(this);
    Shape1 = Named(new QLabel(this), "Shape1");
    Shape1->setStyleSheet("border: 1px dotted palette(window-text)");
    Shape1->resize(MarkerSize);
    Shape1->hide();
    // Insert appends while there are fewer than two markers, so the left end must be made before
    // the right one.
    Mark(Named(Insert(FirstLeft, clBlack), "PtImage3"));
    Named(Insert(LastLeft, clWhite), "PtImage2");
}

TGradient TStopBar::Stops() const
{
    TGradient stops;
    for (qsizetype i = 0; i + 1 < CorPts.size(); ++i) {
        // The right end counts as 503, one more than its real position, so that the lengths add up
        // to 1. With one inner marker at 253, both parts are 250 / 500 = 0.5.
        const int next = i + 2 == CorPts.size() ? FirstLeft + BarWidth : CorPts[i + 1]->x();
        stops.push_back({CorPts[i]->SelColor(), 0, double(next - CorPts[i]->x()) / BarWidth});
    }
    stops.push_back({CorPts.last()->SelColor(), 0, 1});
    return stops;
}

void TStopBar::Load(const TGradient& stops)
{
    // The selection moves to an end first, since the loop below may delete the marker that was
    // selected.
    Mark(CorPts.first());
    while (CorPts.size() > 2)
        delete CorPts.takeAt(1);
    CorPts.first()->SetSelColor(stops.size() < 2 ? clBlack : stops.front().Color);
    CorPts.last()->SetSelColor(stops.size() < 2 ? clWhite : stops.back().Color);
    // Each inner stop lies where the lengths before it end: 0.25 and 0.5 put markers at 128 and
    // 378. Positions stop at LastLeft, and stops beyond the limit are skipped. Spaced is not
    // applied, so loaded markers may be closer than LeastGap.
    for (int k = 1, left = FirstLeft; k + 1 < std::min<int>(stops.size(), MostStops); ++k) {
        const double length = std::clamp(stops[k - 1].Length, 0.0, 1.0) * BarWidth;
        left = std::min(k == 1 ? Round(length + left) : Round(length) + left, LastLeft);
        Insert(left, stops[k].Color);
    }
    Select(CorPts.first());
}

bool TStopBar::IsInner() const
{
    return selObj != CorPts.first() && selObj != CorPts.last();
}

void TStopBar::SetColor(TColor color)
{
    selObj->SetSelColor(color);
    PaintBox1->update();
}

double TStopBar::Percent() const
{
    // The right end is a special case because its position would give only 99.8.
    return selObj == CorPts.last() ? 100 : (selObj->x() - FirstLeft) / 5.0;
}

void TStopBar::SetPercent(double percent)
{
    if (!IsInner())
        return;
    // The reverse of Percent: 50 leads to 253, before the neighbours limit it.
    selObj->move(Spaced(selObj, Round(percent * 5 + FirstLeft)), BarHeight);
    PaintBox1->update();
}

// Expects an inner marker, as the rest of the class relies on both ends. The selection moves away
// before the marker is deleted, so selObj stays valid.
void TStopBar::Delete()
{
    TPtImage* const marker = selObj;
    Mark(CorPts.first());
    CorPts.removeOne(marker);
    delete marker;
    PaintBox1->update();
}

// Keeps CorPts sorted and an inner marker between the ends. A marker at the same position as
// others goes behind them, so stops loaded in order keep it.
TPtImage* TStopBar::Insert(int left, TColor color)
{
    auto* marker = new TPtImage(this, color);
    marker->move(left, BarHeight);
    marker->installEventFilter(this);
    // A child added to a widget that is already visible stays hidden until it is shown.
    marker->show();
    qsizetype place = CorPts.size() < 2 ? CorPts.size() : CorPts.size() - 1;
    while (place > 1 && CorPts[place - 1]->x() > left)
        --place;
    CorPts.insert(place, marker);
    return marker;
}

// Moves the selection without a signal or a repaint of the bar. selObj is null only before the
// first marker is marked.
void TStopBar::Mark(TPtImage* marker)
{
    if (selObj)
        selObj->SetPtColor(clWhite);
    selObj = marker;
    selObj->SetPtColor(clBlack);
}

void TStopBar::Select(TPtImage* marker)
{
    Mark(marker);
    PaintBox1->update();
    emit Selected();
}

// Where an inner marker may go. Between close neighbours one of the two gaps wins; a marker that this would
// push past a neighbour keeps its place.
int TStopBar::Spaced(const TPtImage* marker, int left) const
{
    const qsizetype i = CorPts.indexOf(marker);
    const int previous = CorPts[i - 1]->x(), next = CorPts[i + 1]->x();
    const int least = previous + LeastGap, most = next - LeastGap;
    const bool lastofmany = i > 1 && i + 2 == CorPts.size();
    // With neighbours at 100 and 106 the limits cross, at 105 and 101. The last of several inner
    // markers then goes to 105, any other to 101.
    left = lastofmany ? std::max(std::min(left, most), least) : std::min(std::max(left, least), most);
    return left < previous || left > next ? marker->x() : left;
}

void TStopBar::AddStop(int x)
{
    // The label starts at 8 and a tip lies 5 right of its marker's edge, so adding 3 puts the tip
    // exactly under the click.
    if (CorPts.size() < MostStops)
        Select(Insert(x + FirstLeft, clBlack));
}

void TStopBar::MarkerEvent(TPtImage* marker, const QMouseEvent& event)
{
    const int x = event.position().toPoint().x();
    // The marker itself stays put during a drag and only Shape1 moves, so the distance is measured
    // from where the drag began: grabbed at 4 and now at 24 means 20 to the right.
    const auto dragged = [&] { return QPoint(Spaced(marker, marker->x() + x - lx), BarHeight); };
    if (event.type() == QEvent::MouseButtonPress) {
        // The ends cannot be dragged, and pressing another button during a drag cancels it.
        dn = !dn && marker != CorPts.first() && marker != CorPts.last();
        lx = x;
    } else if (event.type() == QEvent::MouseMove && dn) {
        Shape1->move(dragged());
        Shape1->raise();
        Shape1->show();
    } else if (event.type() == QEvent::MouseButtonRelease) {
        if (std::exchange(dn, false))
            marker->move(dragged());
        Shape1->hide();
        Select(marker);
    } else if (event.type() == QEvent::MouseButtonDblClick) {
        Select(marker);
        emit DoubleClicked();
    }
}

bool TStopBar::eventFilter(QObject* target, QEvent* event)
{
    if (target == PaintBox1 && event->type() == QEvent::Paint) {
        QPainter(PaintBox1).drawPixmap(0, 0, GradientPicture(Stops(), BarWidth, BarHeight));
        return true;
    }
    // Mouse events of the watched widgets stop here; others, such as the paint events of the
    // markers, go on to their target.
    const auto* const mouse = dynamic_cast<QMouseEvent*>(event);
    if (!mouse)
        return false;
    const QPoint point = mouse->position().toPoint();
    if (auto* marker = qobject_cast<TPtImage*>(target))
        MarkerEvent(marker, *mouse);
    else if (target == Label1 && event->type() == QEvent::MouseButtonRelease &&
             Label1->rect().contains(point))
        AddStop(point.x());
    return true;
}
}
