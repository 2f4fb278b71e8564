/*
 * Shows one animation in a window and handles its changes, undo steps, colour picking and closing.
 * Changes to the animation end in Changed or Select, which go through Refresh to redraw the
 * picture and, for the active document, the main window. Mouse and paint events of the picture
 * arrive through an event filter. Closing asks the round trip first and then the user, and the
 * main window forgets the document only when both agree.
 */
#include "animator/document_window.h"

#include "animation/pictures.h"
#include "animation/playing.h"
#include "animator/commands.h"
#include "animator/file_commands.h"
#include "animator/main_window.h"
#include "animator/round_trip.h"
#include "ui/controls.h"
#include "ui/message.h"

#include <QCloseEvent>
#include <QMenu>
#include <QPainter>
#include <QScrollArea>

namespace kvatmake
{
TForm2::TForm2(TForm1& main, TAnimation amn)
    : Main(main), Amn(std::move(amn)), Panel1(Named(new QWidget, "Panel1")),
      Image2(Named(new QWidget(Panel1), "Image2"))
{
    setObjectName("TForm2");
    setAttribute(Qt::WA_DeleteOnClose);
    auto* view = new QScrollArea;
    view->setFrameShape(QFrame::NoFrame);
    view->setBackgroundRole(QPalette::Dark);
    view->setAlignment(Qt::AlignCenter);
    view->setWidget(Panel1);
    Panel1->setBackgroundRole(QPalette::Window);
    setWidget(view);
    // Getting the focus activates a document, so Qt must not pass it on from a hidden or disabled control.
    setFocusPolicy(Qt::ClickFocus);
    view->setFocusPolicy(Qt::ClickFocus);
    // Image2 is a plain QWidget, so its painting and its mouse events are handled in eventFilter.
    Image2->installEventFilter(this);
    ShowBmp();
}

// As large as the canvas, but wide enough for a caption.
QSize TForm2::sizeHint() const
{
    return Panel1->size().expandedTo({240, 60}).grownBy(contentsMargins());
}

// Image2 covers just the selected frame's box, so it is placed anew whenever the selection or the
// frame changes.
void TForm2::ShowBmp()
{
    const TRect box = Amn.Selected().Box();
    Panel1->resize(Amn.AWidth, Amn.AHeight);
    Image2->setGeometry(box.left, box.top, box.Width(), box.Height());
    Image2->update();
}

void TForm2::Refresh()
{
    ShowBmp();
    if (Main.ActiveDocument() == this)
        Main.ShowDocument();
}

void TForm2::Changed()
{
    docchanged = true;
    Refresh();
}

void TForm2::Select(int id)
{
    Amn.Selid = id;
    Refresh();
}

// The message comes once for a full disk, and waits for the end of the command.
void TForm2::AddHistory()
{
    const bool lost = !History.AddHistory(Amn);
    // exchange stores the new state and gives the former one, so the message comes only when
    // recording goes from working to failing. Two failures, a success and another failure give two
    // messages.
    if (!std::exchange(losingsteps, lost) && lost)
        QTimer::singleShot(0, this, [this] {
            ShowMessage(&Main, "无法保存操作记录，请检查磁盘空间。", QMessageBox::Warning);
        });
}

bool TForm2::UnDoHistory()
{
    if (!History.UnDoHistory(Amn))
        return false;
    Changed();
    return true;
}

void TForm2::ArmColorPick()
{
    picking = true;
    Image2->setCursor(Qt::CrossCursor);
}

bool TForm2::eventFilter(QObject* watched, QEvent* event)
{
    if (watched != Image2)
        return TFileWindow::eventFilter(watched, event);
    if (event->type() == QEvent::Paint) {
        QPainter(Image2).drawImage(0, 0, Amn.Selected().nBmp->View());
    } else if (event->type() == QEvent::MouseButtonPress && picking) {
        // The picture is drawn unscaled at 0, 0, so the click position in Image2 is also the pixel
        // position in the frame.
        const QPoint at = static_cast<QMouseEvent*>(event)->pos();
        // The mode ends before the change runs, so one click picks one point even if the change
        // fails.
        picking = false;
        Image2->unsetCursor();
        ChangeAnimation(*this, [&](TAnimation& amn) {
            amn.Selected().nBackColor = {at.x(), at.y()};
            amn.Selected().nTransparent = true;
            KeepHiding(Amn, amn);
        });
    } else if (event->type() == QEvent::MouseButtonRelease &&
               static_cast<QMouseEvent*>(event)->button() == Qt::RightButton) {
        Main.PopupMenu("FrameMenu")->popup(QCursor::pos());
    } else {
        // After a press that was not accepted, the release would go to the parent.
        return event->type() == QEvent::MouseButtonPress || event->type() == QEvent::ContextMenu;
    }
    return true;
}

bool TForm2::FormCloseQuery()
{
    // The round trip can refuse first, before the user is asked anything.
    if (!Main.RoundTrip->MayClose(*this))
        return false;
    if (!docchanged)
        return true;
    Main.Activate(*this);
    const int answer = ShowMessage(&Main, "是否保存对 " + Caption() + " 的修改？", QMessageBox::Question,
                                   QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel);
    // No closes without saving, and Cancel or a dismissed box keeps the window. After Yes the
    // result of Save decides, so a cancelled file dialog or a failed write keeps it open too.
    if (answer != QMessageBox::Yes)
        return answer == QMessageBox::No;
    return Save(*this);
}

void TForm2::closeEvent(QCloseEvent* event)
{
    if (!FormCloseQuery())
        return event->ignore();
    TFileWindow::closeEvent(event);
    // With WA_DeleteOnClose Qt deletes the window later, so the reference is still valid here.
    Main.Forget(*this);
}

void AddNewFrame(TForm2& document, TBitmap bmp)
{
    // back() relies on the rule that an animation in a window has at least one frame.
    document.Amn.AddBmp(In24Bits(std::move(bmp)), document.Amn.Frames.back().nStop);
    document.Changed();
}

void updateFrameBmp(TForm2& document, int FrameID, TBitmap bmp)
{
    TAnimation& amn = document.Amn;
    // In an animation of five frames, -2 gives index 4. Any other index outside the frames is
    // ignored, and the document stays unmarked.
    const int id = FrameID == -1 ? amn.Selid : FrameID == -2 ? amn.FrameCnt() - 1 : FrameID;
    if (id < 0 || id >= amn.FrameCnt())
        return;
    amn.Frames[id].nBmp = In24Bits(std::move(bmp));
    amn.Selid = id;
    document.Changed();
}
}
