// A frame goes to the image editor in a file, and comes back when the user does. The file exists only while
// the frame is awaited. Without it, the editor treats the picture as one that has no name yet.

#include "animation/pictures.h"
#include "animator/commands.h"
#include "codecs/bmp.h"
#include "link/exchange.h"
#include "link/link.h"
#include "platform/settings.h"
#include "ui/web.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QPointer>
#include <QTimer>

namespace kvatmake
{
namespace
{
const QString NoEditor = "未找到《Korvane图像处理系统》。";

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

bool StartEditor(QWidget* parent, const QStringList& arguments = {})
{
    if (QFileInfo(EditorProgram()).isFile())
        return StartProgram(parent, EditorProgram(), arguments);
    ShowError(parent, NoEditor);
    return false;
}

QString ExchangeFile()
{
    return GetTempDir() + "IMG_EDIT.bmpt";
}

// A frame as the editor gets it. There the pen is black at first, and must not draw in the key colour.
TAmnrcd ForEditor(TAmnrcd frame)
{
    if (!frame.nTransparent || frame.KeyColor() != clBlack)
        return frame;
    const TColor key = UnusedColor(*frame.nBmp, clBlack);
    TBitmap picture(frame.nBmp->Width(), frame.nBmp->Height());
    picture.FillColor(key);
    CopyBmpExceptColor(*frame.nBmp, picture, clBlack, 0, 0);
    frame.nBmp = std::move(picture);
    frame.KeepKey(key);
    return frame;
}

class TRoundTrip : public QObject
{
public:
    // Sends the selected frame. It deletes itself when the trip is over.
    explicit TRoundTrip(TForm2& document)
        : QObject(&document.Main), main(document.Main), document(&document), index(document.Amn.Selid),
          serial(document.Amn.Selected().nBmp.Serial())
    {
        setObjectName("RoundTrip");
        connect(&starting, &QTimer::timeout, this, &TRoundTrip::HandOver);
        connect(&Timer1, &QTimer::timeout, this, &TRoundTrip::FetchOnReturn);
        if (!ReplaceFile(EditFileName, WriteBmp(*ForEditor(document.Amn.Selected()).nBmp))) {
            ShowError(&main, "保存文件失败！");
            End();
        } else if (written = Stamp(); FindKvImageWnd()) {
            HandOver();
        } else if (StartEditor(&main)) {
            deadline.setRemainingTime(5000);
            starting.start(100);
        } else {
            End();
        }
    }

    // The program may end while the editor cannot give the picture.
    ~TRoundTrip() override
    {
        if (!objectName().isEmpty())
            QFile::remove(EditFileName);
    }

    // Asks the editor for the picture; only a patient caller waits while the editor is at work. False while
    // an editor runs that does not give it: the trip goes on.
    bool Fetch(bool patient)
    {
        Timer1.stop(); // or it would ask again while this waits for the answer
        // When the frame has been changed or deleted here, the editor keeps its picture.
        if (FrameIndex() < 0) {
            End();
            return true;
        }
        const auto editor = FindKvImageWnd();
        if (editor && !patient && !IsIdle(*editor)) {
            Timer1.start(1000);
            return false;
        }
        // The user may have closed the picture there, and saved it before.
        const bool returned = editor && (SendCustomMessage(*editor, 100, 200) == MessageDone ||
                                         SendCustomMessage(*editor, 100, 300) == MessageDone);
        if (!returned && MarkerExists(EditorMarker) &&
            !(EditByDde && (!editor || (ExecuteMacro(*editor, "CloseGIF") && Changed())))) {
            Timer1.start(1000);
            return false;
        }
        if (Changed())
            Reload();
        End();
        return true;
    }

    // False while the editor starts, and while it is being asked for the picture.
    bool IsWaiting() const { return Timer1.isActive(); }

    bool IsFrameOf(const TForm2& animation) const { return document == &animation; }

    void FetchOnReturn()
    {
        if (!main.isActiveWindow())
            left = true;
        else if (left)
            Fetch(false);
    }

    void End()
    {
        starting.stop();
        Timer1.stop();
        setObjectName({});
        QFile::remove(EditFileName);
        deleteLater();
    }

private:
    std::pair<QDateTime, qint64> Stamp() const
    {
        const QFileInfo file(EditFileName);
        return {file.lastModified(), file.size()};
    }
    bool Changed() const { return QFile::exists(EditFileName) && Stamp() != written; }

    // Gives the file to the editor: by a message, else by a macro, else on its command line.
    void HandOver()
    {
        const auto editor = FindKvImageWnd();
        const bool taken = editor && SendCustomMessage(*editor, 100, 100) == MessageDone;
        if (!taken && !deadline.hasExpired())
            return;
        starting.stop();
        EditByDde = !taken && editor && ExecuteMacro(*editor, "[openfile][" + EditFileName + "]");
        if (taken || EditByDde)
            ActivateWindow(*editor);
        else if (editor || !StartEditor(&main, {EditFileName}))
            return End();
        left = !main.isActiveWindow();
        Timer1.start(1000);
    }

    // Where the frame that was sent stands now; -1 when it is gone.
    int FrameIndex() const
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

    void Reload()
    {
        const int frame = FrameIndex();
        auto picture = LoadPictureFile(EditFileName);
        const auto replace = [&](TAnimation& amn) {
            TAmnrcd edited = ForEditor(amn.Frames[frame]);
            edited.nKSFS = GetKSFS(*picture);
            edited.Edit(std::move(*picture));
            amn.Frames[frame] = std::move(edited);
        };
        if (frame >= 0 && picture)
            ChangeAnimation(*document, replace);
    }

    TForm1& main;
    const QPointer<TForm2> document;
    const int index;
    const uint64_t serial; // of the frame's picture
    const QString EditFileName = ExchangeFile();
    std::pair<QDateTime, qint64> written;
    QTimer starting, Timer1; // wait for the editor's start, and for the user's return
    QDeadlineTimer deadline; // for the start; expired when the editor was running
    bool EditByDde = false;
    bool left = false; // another window has been in front
};

TRoundTrip* TripOf(const TForm1& main)
{
    return static_cast<TRoundTrip*>(main.findChild<QObject*>("RoundTrip"));
}

// The editor holds one frame at a time. Other copies of this program take theirs back first.
bool HaveOthersTheirFrame(const TForm1& main)
{
    return !QFile::exists(ExchangeFile()) ||
           std::ranges::all_of(LinkedWindows(), [&](const TLinkedWindow& window) {
               return window.Caption != main.windowTitle() ||
                      window.Process == QCoreApplication::applicationPid() ||
                      SendCustomMessage(window, 100, 200) == MessageDone;
           });
}

// Edit > Edit the frame in the image editor
void J1Click(TForm1& main)
{
    const TRoundTrip* const earlier = TripOf(main);
    if (earlier && !earlier->IsWaiting())
        return;
    const bool away = !RecallEditedFrame(main) || !HaveOthersTheirFrame(main);
    const auto editor = FindKvImageWnd();
    // Under a dialog the editor takes nothing, and it would give back the earlier frame in place of a second.
    const bool occupied = away || (editor && SendCustomMessage(*editor, 101, 1) != MessageDone);
    if (TForm2* const document = main.ActiveDocument(); document && !occupied) {
        new TRoundTrip(*document);
    } else if (editor) {
        ActivateWindow(*editor);
    } else {
        StartEditor(&main);
    }
}

const TCommands commands{{"J1Click", J1Click}};
}

void FetchEditedFrame(TForm1& main)
{
    if (TRoundTrip* const trip = TripOf(main); trip && trip->IsWaiting())
        trip->FetchOnReturn();
}

void RecallEditedFrame(TForm2& document)
{
    if (const TRoundTrip* const trip = TripOf(document.Main); trip && trip->IsFrameOf(document))
        RecallEditedFrame(document.Main);
}

bool RecallEditedFrame(TForm1& main)
{
    TRoundTrip* const trip = TripOf(main);
    return !trip || (trip->IsWaiting() && !QApplication::activeModalWidget() && trip->Fetch(true));
}
}
