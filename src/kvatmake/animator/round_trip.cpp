#include "animator/round_trip.h"

#include "animation/pictures.h"
#include "animation/playing.h"
#include "animator/commands.h"
#include "codecs/bmp.h"
#include "codecs/pictures.h"
#include "link/exchange.h"
#include "platform/memory.h"
#include "platform/settings.h"
#include "ui/web.h"

#include <QApplication>
#include <QScopeGuard>

#include <csignal>

namespace kvatmake
{
namespace
{
const QString NoEditor = "未找到《Korvane图像处理系统》。";
const QString EditorHangs = "《Korvane图像处理系统》没有响应";

std::optional<TLinkedWindow> FindKvImageWnd()
{
    return FindLinkedWindow("TForm1", EditorCaptionPart);
}

// The editor stores its path when it runs. One that has never run is expected beside this program.
QString EditorProgram()
{
    const QString told = RegReadStr("Path", "AppEXE", {});
    return QFileInfo(told).isFile() ? told : ProgramPath() + "kvimage";
}

// The new process; 0 on failure.
qint64 StartEditor(QWidget* parent)
{
    if (QFileInfo(EditorProgram()).isFile())
        return StartProgram(parent, EditorProgram());
    ShowError(parent, NoEditor);
    return 0;
}

QString EditFileName()
{
    return GetTempDir() + "IMG_EDIT.bmpt";
}

std::pair<QDateTime, qint64> Stamp()
{
    const QFileInfo file(EditFileName());
    return {file.lastModified(), file.size()};
}

// The editor holds one frame at a time. Other copies of this program take theirs back first.
bool HaveOthersTheirFrame(QWidget* parent)
{
    return !QFile::exists(EditFileName()) ||
           std::ranges::all_of(LinkedWindows(), [parent](const TLinkedWindow& window) {
               if (!window.Caption.contains(MakerCaptionPart) ||
                   window.Process == QCoreApplication::applicationPid())
                   return true;
               if (IsResponding(window))
                   return SendCustomMessage(window, 100, 200) == MessageDone;
               ShowError(parent, "《Korvane动画制作》没有响应。");
               return false;
           });
}
}

TRoundTrip::TRoundTrip(TForm1& main) : main(main)
{
    main.installEventFilter(this);
    Timer1.setSingleShot(true);
    connect(&Timer1, &QTimer::timeout, this, [this] {
        if (state == Starting)
            HandOver();
        else if (this->main.isActiveWindow())
            Fetch(false);
    });
}

// The program may end while the editor cannot give the picture.
TRoundTrip::~TRoundTrip()
{
    if (state != None)
        End();
}

void TRoundTrip::End()
{
    state = None;
    Timer1.stop();
    QFile::remove(EditFileName());
}

void TRoundTrip::EditFrame()
{
    if (state == Starting || state == Asking)
        return;
    const bool back = Recall();
    const auto window = back ? FindKvImageWnd() : std::optional(editor);
    if (back)
        hangs = window && !IsResponding(*window);
    if (hangs)
        return ShowError(&main, EditorHangs + "。");
    // An editor under a dialog takes nothing.
    const bool free =
        back && HaveOthersTheirFrame(&main) && (!window || SendCustomMessage(*window, 101, 1) == MessageDone);
    if (TForm2* const animation = main.ActiveDocument(); animation && free)
        Send(*animation);
    else if (window)
        ActivateWindow(*window);
    else
        StartEditor(&main);
}

void TRoundTrip::Send(TForm2& animation)
{
    const TAmnrcd& frame = animation.Amn.Selected();
    if (!ReplaceFile(EditFileName(), WriteBmp(WithAlpha(OwnPicture(frame)))))
        return ShowError(&main, "保存文件失败！");
    document = &animation;
    index = animation.Amn.Selid;
    serial = frame.nBmp.Serial();
    EditFileDate = Stamp();
    Deliver();
}

// Gives the file to a running editor, or to one that it starts.
void TRoundTrip::Deliver()
{
    editor = FindKvImageWnd().value_or(TLinkedWindow());
    if (editor.Process == 0)
        editor.Process = StartEditor(&main);
    if (editor.Process == 0)
        return End();
    state = Starting;
    deadline.setRemainingTime(60'000);
    HandOver();
}

void TRoundTrip::HandOver()
{
    if (FrameIndex() < 0)
        return End();
    const auto again = qScopeGuard([this] {
        if (state == Starting)
            Timer1.start(200);
    });
    const auto window = FindKvImageWnd();
    const bool idle = window && IsIdle(*window);
    if (idle && SendCustomMessage(*window, 100, 100) == MessageDone) {
        editor = *window;
        ActivateWindow(editor);
        state = Outside;
    } else if (!idle && (deadline.hasExpired() || (!window && kill(pid_t(editor.Process), 0) != 0))) {
        End();
        ShowError(&main, NoEditor);
    }
}

// The user returns when the main window comes to the front. A moment later it must still be there.
bool TRoundTrip::eventFilter(QObject*, QEvent* event)
{
    if (event->type() == QEvent::WindowActivate && state == Outside)
        Timer1.start(300);
    return false;
}

void TRoundTrip::FetchOnReturn()
{
    if (state == Outside && Timer1.isActive())
        Fetch(false);
}

bool TRoundTrip::Recall()
{
    return state == None || (state == Outside && !QApplication::activeModalWidget() && Fetch(true));
}

bool TRoundTrip::MayClose(const TForm2& animation)
{
    if (document != &animation || Recall())
        return true;
    if (state == Starting)
        return !Changed(); // what the user painted is on its way back to the editor
    if (state == Asking)
        return false;
    if (!hangs) {
        ActivateWindow(editor);
        return false;
    }
    main.Activate(*document);
    if (!Confirms(&main, EditorHangs + "，无法取回正在编辑的帧。是否放弃该帧的修改并继续关闭？"))
        return false;
    End();
    return true;
}

// Asks the editor for the picture. False while it keeps that: it is asked again each second that the user is
// here.
bool TRoundTrip::Fetch(bool patient)
{
    // When the frame has been changed or deleted here, the editor keeps its picture.
    if (FrameIndex() < 0) {
        End();
        return true;
    }
    state = Asking;
    Timer1.stop();
    const auto again = qScopeGuard([this] {
        if (state != Asking)
            return;
        state = Outside;
        Timer1.start(1000);
    });
    const bool answers = patient ? IsResponding(editor) : IsIdle(editor);
    // The user may have closed the picture there, and saved it before.
    const bool returned = answers && (SendCustomMessage(editor, 100, 200) == MessageDone ||
                                      SendCustomMessage(editor, 100, 300) == MessageDone);
    const bool keeps = !returned && IsRunning(editor);
    hangs = keeps && !answers;
    if (keeps)
        return false;
    if (Changed() && !TakeBack()) {
        document->docchanged = true; // or the animation could close without a question
        Deliver();
        return false;
    }
    End();
    return true;
}

bool TRoundTrip::TakeBack()
{
    return ChangeAnimation(*document, [this](TAnimation& amn) {
        TAmnrcd& frame = amn.Frames[FrameIndex()];
        TBitmap picture;
        RequireMemory(LoadImageFile(EditFileName(), picture));
        TAmnrcd back = frame;
        StorePicture(back, ShownOf(picture, frame.nTransparent ? frame.KeyColor() : clWhite));
        if (back.nBmp->SameSize(*frame.nBmp) && LooksLike(OwnPicture(back), OwnPicture(frame)))
            return; // the user has only looked at it
        back.nKSFS = GetKSFS(picture);
        frame = std::move(back);
        KeepHiding(document->Amn, amn);
    });
}

bool TRoundTrip::Changed() const
{
    return QFile::exists(EditFileName()) && Stamp() != EditFileDate;
}

// Where the frame that was sent stands now; -1 when it is gone.
int TRoundTrip::FrameIndex() const
{
    if (!document || !std::ranges::count(main.Documents(), document.data()))
        return -1;
    const auto& frames = document->Amn.Frames;
    const auto sent = [this](const TAmnrcd& frame) { return frame.nBmp.Serial() == serial; };
    if (index < int(frames.size()) && sent(frames[index]))
        return index;
    const auto found = std::ranges::find_if(frames, sent);
    return found == frames.end() ? -1 : int(found - frames.begin());
}

// Edit > Edit the frame in the image editor
static void J1Click(TForm1& main)
{
    main.RoundTrip->EditFrame();
}

static const TCommands commands{{"J1Click", J1Click}};
}
