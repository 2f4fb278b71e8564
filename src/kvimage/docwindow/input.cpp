#include "docwindow/state.h"
#include "docwindow/transaction.h"
#include "platform/settings.h"
#include "platform/texts.h"
#include "shell/main_window.h"
#include "shell/option_bar.h"
#include "ui/balloon_tip.h"
#include "ui/menu_table.h"
#include "ui/message.h"
#include "ui/mime.h"

#include <QAbstractItemView>
#include <QGuiApplication>
#include <QMdiArea>
#include <QMenu>
#include <QMimeData>
#include <QMouseEvent>
#include <QScrollBar>

#include <utility>

namespace kvimage
{
int TForm2::ToolCode() const
{
    return state->borrowed ? tcMove : Main.ToolCode();
}

void TForm2::SetToolCode(int code)
{
    state->borrowed = false;
    Main.SetToolCode(code);
}

bool TForm2::Busy() const
{
    return state->tool && state->tool->Busy();
}

TTool* TForm2::CurrentTool() const
{
    TState& now = *state;
    if (!Busy() && now.overhandle) {
        now.tool = now.handles.get();
        now.toolcode = -1;
    } else if (!Busy() && now.toolcode != ToolCode()) {
        now.toolcode = ToolCode();
        const auto [slot, added] = now.tools.try_emplace(now.toolcode);
        if (added)
            slot->second = MakeTool(now.toolcode);
        now.tool = slot->second.get();
        now.view->viewport()->unsetCursor();
    }
    return now.tool;
}

bool TForm2::FinishTool()
{
    state->guide = -1;
    state->view->Update(); // removes the outline, even when painting it fails
    if (!Busy())
        return true;
    TTransaction transaction(*this);
    state->tool->Finish(*this); // a curve or a warp is painted now
    transaction.Commit();
    return state->recorded;
}

// Handles take the pointer before the tool does.
void TForm2::FindHandle(TPoint point)
{
    if (!Busy())
        state->overhandle = state->handles && state->handles->At(*this, point) >= 0;
}

// A tool whose step threw may be half prepared. A new one takes its place.
static void DropGesture(TForm2& document)
{
    TForm2::TState& now = *document.state;
    Attempt([&] {
        document.FinishTool();
        return true;
    });
    document.clearmvsh();
    now.tool = nullptr;
    now.tools.erase(std::exchange(now.toolcode, -1));
    now.pressed = now.borrowed = false;
    Attempt([&] {
        document.RefreshAll(); // strokes are drawn on the composite before they reach the layer
        return true;
    });
}

// Runs a step of the current tool with the snapped point.
void TForm2::RunTool(void (TTool::*step)(TForm2&, const TToolEvent&), TPoint point,
                     Qt::KeyboardModifiers shift, Qt::MouseButton button)
{
    TTool* const tool = CurrentTool();
    if (!tool)
        return;
    TToolOptions options = Main.ToolOptions();
    options.ToolCode = state->toolcode;
    TPoint snapped = point;
    ApplyCKLine(snapped.x, snapped.y, shift);
    const bool was = tool->Busy();
    if (!was)
        state->recorded = false;
    try {
        std::optional<TTransaction> transaction;
        if (button != Qt::NoButton)
            transaction.emplace(*this);
        (tool->*step)(*this, {snapped.x, snapped.y, point, shift, button, options});
        if (transaction)
            transaction->Commit();
    } catch (const std::bad_alloc&) {
        if (!was && button == Qt::NoButton) // the pointer only hovers
            return;
        DropGesture(*this);
        ShowError(this, "内存不足，操作没有完成。");
        return;
    } catch (...) {
        DropGesture(*this);
        throw;
    }
    if (was || tool->Busy() || button != Qt::NoButton)
        state->view->Update();
}

// With Ctrl a press adds to the selection or inserts a point into its outline. Otherwise it moves something.
static bool AddsWithCtrl(const TForm2& document)
{
    return document.qzImg->SelRgn.nSeled && (AddsByCtrl(document.ToolCode()) || HasSelPoints(document));
}

void TForm2::qzImgMouseDown(const QPoint& position, Qt::MouseButton button, Qt::KeyboardModifiers shift)
{
    TState& now = *state;
    const TPoint point = now.view->ViewPoint(position);
    Main.OptionBar().HideSelectionSize();
    CloseBalloonTip();
    if (now.space) {
        now.grabbed = true;
        now.grabpoint = position;
        now.grabscroll = now.view->Position();
        now.view->viewport()->setCursor(Qt::ClosedHandCursor);
        return;
    }
    if (button == Qt::MiddleButton) {
        ZoomTo(100);
        return;
    }
    // Another tool was chosen while an outline was open.
    if (now.toolcode != ToolCode())
        FinishTool();
    if (button != Qt::LeftButton) {
        if (button != Qt::RightButton || now.pressed)
            return;
        if (now.tool && now.tool->RightClick(*this, point))
            now.view->Update();
        else
            ShowPopup(position);
        return;
    }
    FindHandle(point);
    now.guide = Busy() || now.overhandle ? -1 : GuideAt(point);
    if (now.guide >= 0)
        return;
    // Ctrl lends the move tool, unless it adds to the selection.
    const bool adds = qzImg->SelRgn.nSeled && AddsByCtrl(ToolCode()) && !HasSelPoints(*this);
    now.borrowed = !Busy() && !now.overhandle && !adds && ToolCode() != tcMove && shift & Qt::ControlModifier;
    now.pressed = true;
    now.smartlines.clear();
    TPoint snapped = point;
    ApplyCKLine(snapped.x, snapped.y, shift);
    const TPoint press{qzImg->GetRealX(snapped.x), qzImg->GetRealY(snapped.y)};
    RunTool(&TTool::Press, point, shift, button);
    for (const auto hear : TPressWatcher::All)
        hear(*this, press, shift);
}

// Shows the commands that complete an open outline, or else those for editing.
void TForm2::ShowPopup(const QPoint& position)
{
    const int code = state->toolcode;
    const bool selection = code == tcPolygonLasso || code == tcCurveSelection;
    const bool outline = Busy() && (selection || code == tcCurve || code == tcPolygon);
    const QHash<QString, bool> shown{{"N380Click", selection},
                                     {"N382Click", code == tcCurve},
                                     {"N383Click", code == tcPolygon},
                                     {"N263Click", qzImg->SelRgn.nSeled}};
    QMenu& menu = *Main.PopupMenu(outline ? "PopupMenu9" : "PopupMenu5");
    for (QAction* item : menu.actions())
        item->setVisible(shown.value(TMenuTable::Handler(*item), true));
    Main.UpdateMenus();
    menu.popup(state->view->viewport()->mapToGlobal(position / state->view->Scale()));
}

void TForm2::qzImgMouseMove(const QPoint& position, Qt::KeyboardModifiers shift)
{
    TState& now = *state;
    if (now.grabbed) {
        const QPoint way = now.grabpoint - position;
        now.view->ScrollTo(now.grabscroll.x + way.x(), now.grabscroll.y + way.y());
        return;
    }
    if (now.space) {
        now.view->viewport()->setCursor(Qt::OpenHandCursor);
        return;
    }
    if (Busy() && !now.overhandle)
        ScrollAtEdge(position);
    const TPoint point = now.pointer = now.view->ViewPoint(position);
    Main.updateInfo(*this, point.x, point.y);
    now.ruler1->SetPosition(point.x);
    now.ruler2->SetPosition(point.y);
    if (now.guide >= 0) {
        DragGuide(now.guide, point, shift);
        return;
    }
    if (std::exchange(now.overguide, false))
        now.view->viewport()->unsetCursor();
    FindHandle(point);
    // The pointer shows a plus sign only where Ctrl adds.
    const bool ctrl = Busy() || AddsWithCtrl(*this);
    RunTool(&TTool::Move, point, ctrl ? shift : shift & ~Qt::ControlModifier, Qt::NoButton);
    if (const int guide = Busy() || now.overhandle ? -1 : GuideAt(point); guide >= 0) {
        now.overguide = true;
        now.view->viewport()->setCursor(qzImg->CKLines[guide].Kind == 0 ? Qt::SplitVCursor
                                                                        : Qt::SplitHCursor);
    }
}

void TForm2::qzImgMouseUp(const QPoint& position, Qt::KeyboardModifiers shift)
{
    TState& now = *state;
    if (std::exchange(now.grabbed, false)) {
        now.view->viewport()->setCursor(Qt::OpenHandCursor);
        return;
    }
    now.guide = -1;
    if (!std::exchange(now.pressed, false))
        return;
    const TPoint point = now.view->ViewPoint(position);
    // A click beside the handles ends the transform, except that of layers, which goes on while they move.
    // Ctrl may have inserted a point, whose handle stays.
    const bool keeps = shift & Qt::ControlModifier && !AddsByCtrl(ToolCode());
    if (!keeps && !now.overhandle && ToolCode() != tcTransform)
        clearmvsh();
    RunTool(&TTool::Release, point, shift, Qt::LeftButton);
    // Ctrl has borrowed the move tool. If Ctrl is released first, the move tool stays chosen.
    if (!Busy() && std::exchange(now.borrowed, false) && !(shift & Qt::ControlModifier))
        SetToolCode(tcMove);
}

// Scrolls for the wheel and for drags at the edge. They never scroll back the very last pixel.
static void ScrollBy(TPictureView& view, int dx, int dy)
{
    const auto moved = [](int position, int way) {
        return way < 0 && position <= 1 ? position : position + way;
    };
    view.ScrollTo(moved(view.Position().x, dx), moved(view.Position().y, dy));
}

// Scrolls when a drag comes within 18 pixels of the edge.
void TForm2::ScrollAtEdge(const QPoint& position)
{
    const int Edge = state->view->Scaled(18);
    const auto way = [=](int at, int length) {
        return at + Edge > length ? at + Edge - length : std::min(0, at - Edge);
    };
    const QSize client = state->view->ClientSize();
    ScrollBy(*state->view, way(position.x(), client.width()), way(position.y(), client.height()));
}

void TForm2::qzImgDblClick()
{
    if (ToolCode() == tcTransform) {
        clearmvsh();
        SetToolCode(tcMove);
        return;
    }
    RunTool(&TTool::DoubleClick, state->pointer, QGuiApplication::keyboardModifiers(), Qt::LeftButton);
}

// Each notch scrolls by 5 pixels; with a key or button held, or when the settings say so, it zooms around the
// pointer. Only the active document zooms. A wheel that is tilted scrolls sideways. A touchpad sends
// fractions of a notch, and may give the distance in pixels.
void TForm2::wheelEvent(QWheelEvent* event)
{
    constexpr int Notch = 120;
    TPictureView& view = *state->view;
    const QPoint position = view.PixelAt(view.viewport()->mapFromGlobal(event->globalPosition()));
    const int turn = event->angleDelta().y() ? event->angleDelta().y() : event->angleDelta().x();
    // With Alt, Qt reports a turn as a tilt.
    const bool tilted = event->angleDelta().y() == 0 && turn != 0 && !(event->modifiers() & Qt::AltModifier);
    const bool modified = event->modifiers() || event->buttons();
    const bool zooms =
        (modified || Setting("Application", "UseMouseWheelZoom", 0)) && !state->Engaged() && !tilted;
    // Some drivers also give pixels for the whole notches of a wheel.
    if (!zooms && !event->pixelDelta().isNull() && (turn == 0 || turn % Notch != 0)) {
        ScrollBy(view, -view.Scaled(event->pixelDelta().x()), -view.Scaled(event->pixelDelta().y()));
        return;
    }
    const int notches = (state->wheel += turn) / Notch;
    state->wheel %= Notch;
    if (notches == 0 || (zooms && Main.ActiveDocument() != this))
        return;
    if (zooms) {
        const double step = 1 + Setting("Application", "MouseZoomStep", 50) / 1000.0;
        double percent = qzImg->ZoomValue * 100;
        for (int i = 0; i < std::abs(notches); ++i)
            percent = StrictReal(NumberText(notches > 0 ? percent * step : percent / step, 1));
        ZoomAt(percent, position, view.SpotAt(position));
        return;
    }
    const int way = view.Scaled(-5 * notches);
    const bool low = position.y() / view.Scale() > view.height() - 20 - view.viewport()->height() * 0.1;
    const bool sideways = tilted || (low && view.horizontalScrollBar()->isVisible());
    ScrollBy(view, sideways ? way : 0, sideways ? 0 : way);
}

bool TForm2::eventFilter(QObject* target, QEvent* event)
{
    if (target == state->view->viewport())
        return ViewEvent(event);
    if (target == state->ruler1 || target == state->ruler2)
        return RulerEvent(static_cast<TkvRuler&>(*target), event);
    return TFileWindow::eventFilter(target, event);
}

void TForm2::MouseEvent(const QMouseEvent& event, const QPoint& position)
{
    switch (event.type()) {
    case QEvent::MouseButtonDblClick:
        if (event.button() == Qt::LeftButton && !state->overhandle)
            qzImgDblClick();
        [[fallthrough]];
    case QEvent::MouseButtonPress:
        qzImgMouseDown(position, event.button(), event.modifiers());
        break;
    case QEvent::MouseMove:
        // A message box may have taken the release.
        if (state->pressed && !Busy() && !(event.buttons() & Qt::LeftButton))
            qzImgMouseUp(position, event.modifiers());
        qzImgMouseMove(position, event.modifiers());
        break;
    default:
        if (event.button() == Qt::LeftButton || state->grabbed)
            qzImgMouseUp(position, event.modifiers());
    }
}

// The list of masks or pictures that a drag comes from, or null.
static QAbstractItemView* PictureList(const QDropEvent& drag)
{
    auto* list = qobject_cast<QAbstractItemView*>(drag.source());
    return list && (list->objectName() == "Lv1" || list->objectName() == "Lv2") ? list : nullptr;
}

bool TForm2::ViewEvent(QEvent* event)
{
    switch (event->type()) {
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseButtonPress:
    case QEvent::MouseMove:
    case QEvent::MouseButtonRelease: {
        const auto& mouse = static_cast<QMouseEvent&>(*event);
        MouseEvent(mouse, state->view->PixelAt(mouse.position()));
        return true;
    }
    case QEvent::Wheel:
        wheelEvent(static_cast<QWheelEvent*>(event));
        return true;
    case QEvent::WindowDeactivate: // the release of Space goes to another window
        state->space = false;
        return false;
    case QEvent::DragEnter:
    case QEvent::DragMove: {
        auto& drag = static_cast<QDropEvent&>(*event);
        drag.setAccepted(drag.mimeData()->hasUrls() || PictureList(drag));
        return true;
    }
    case QEvent::Drop: {
        auto& drop = static_cast<QDropEvent&>(*event);
        const TPoint point = state->view->ViewPoint(state->view->PixelAt(drop.position()));
        drop.acceptProposedAction();
        mdiArea()->setActiveSubWindow(this); // commands work on the active document
        if (QAbstractItemView* list = PictureList(drop)) {
            DropPicture(*list, point);
            return true;
        }
        DropFiles(ExistingFiles(*drop.mimeData()), point);
        return true;
    }
    default:
        return false;
    }
}
}
