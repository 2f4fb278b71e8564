/*
 * Drives a window with random but repeatable input until a step count, a time limit or a test
 * failure ends the run. Next opens each step; Poke, PickItem, Key and Gesture then turn dice rolls
 * into clicks, texts and mouse moves. Note writes what happens into a ring of recent lines and
 * rearms an alarm, and Guarded runs actions and catches what they throw. Dialogs and message boxes
 * come back through hooks that the constructor installs and the destructor replaces. A limit in
 * operator new turns huge requests into bad_alloc, and signal handlers print the ring and a replay
 * line after a crash or hang.
 */
#include "support/monkey.h"

#include "platform/clock.h"
#include "platform/files.h"
#include "platform/program_path.h"
#include "platform/random.h"
#include "support/test_data.h"
#include "ui/menu_table.h"
#include "ui/message.h"
#include "ui/web.h"

#include <QAbstractEventDispatcher>
#include <QAbstractSpinBox>
#include <QPlainTextEdit>
#include <QPrintDialog>
#include <QPrinter>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QTest>
#include <QThread>
#include <QWindow>
#include <gmock/gmock.h>

#include <csignal>
#include <filesystem>

#include <execinfo.h>
#include <unistd.h>

// ---- Memory: huge values must fail at once, also on a large machine.

static void* Allocate(std::size_t size, std::size_t alignment)
{
    void* block = nullptr;
    // The limit is tested first, so a huge request never reaches the system. Both failures end in
    // the same bad_alloc, which Guarded notes before the run goes on.
    if (size > TMonkey::MostBytes || posix_memalign(&block, alignment, size) != 0)
        throw std::bad_alloc();
    return block;
}

// clang-format off
void* operator new(std::size_t size) { return Allocate(size, 16); }
void* operator new[](std::size_t size) { return Allocate(size, 16); }
// posix_memalign refuses alignments below the size of a pointer, so small ones are raised: 4
// becomes 16, while 64 stays 64.
void* operator new(std::size_t size, std::align_val_t to) { return Allocate(size, std::max<std::size_t>(16, std::size_t(to))); }
// A nothrow form must tell failure by null, which malloc does by itself; an exception leaving a
// noexcept function would end the program.
void* operator new(std::size_t size, const std::nothrow_t&) noexcept { return malloc(size); }
void* operator new[](std::size_t size, const std::nothrow_t&) noexcept { return malloc(size); }
// Blocks from posix_memalign and from malloc both go back through free, whatever their alignment,
// so all forms of delete can share it.
void operator delete(void* block) noexcept { free(block); }
void operator delete[](void* block) noexcept { free(block); }
void operator delete(void* block, std::size_t) noexcept { free(block); }
void operator delete[](void* block, std::size_t) noexcept { free(block); }
void operator delete(void* block, std::align_val_t) noexcept { free(block); }
void operator delete(void* block, std::size_t, std::align_val_t) noexcept { free(block); }
// clang-format on

// ---- The report

// A sanitizer's finding ends in the signal handler below.
extern "C" const char* __asan_default_options()
{
    return "abort_on_error=1";
}
extern "C" const char* __ubsan_default_options()
{
    return "abort_on_error=1:print_stacktrace=1";
}
// Weak, so its address is null in a build without a sanitizer. Die and the constructor test that
// address to learn which kind of build is running.
extern "C" [[gnu::weak]] void __sanitizer_print_stack_trace();

// An exception that passes through Qt leaves events behind, which are then no finding.
static bool Thrown = false;
// The leak checker asks this at exit and skips its check on a nonzero answer. Guarded sets the
// flag at the first exception it tolerates, and nothing here clears it.
extern "C" int __lsan_is_turned_off()
{
    return Thrown;
}

namespace
{
constexpr int HangSeconds = 240; // of one action, on a busy machine under the sanitizers
// The longest interval of a timer that Wait lets through; longer ones stay held back even then.
constexpr int WaitMs = 500;

// Plain arrays, which a signal handler may read.
char Replay[100];
char Lines[80][200];
unsigned LineCount = 0;

// Uses write and no stream or allocation, because Die calls it from a signal handler, where the
// heap may be locked or damaged.
void Print(const char* text)
{
    [[maybe_unused]] const auto written = write(STDERR_FILENO, text, strlen(text));
}

void Report()
{
    Print("The last steps:\n");
    // LineCount modulo 80 is the next slot to be overwritten and so the oldest line. After 83
    // notes the output starts at slot 3 and ends with slot 2, the newest. Slots not yet used are
    // empty strings and print nothing.
    for (unsigned i = 0; i < std::size(Lines); ++i)
        Print(Lines[(LineCount + i) % std::size(Lines)]);
    Print(Replay);
}

void Die(int signal)
{
    Print(signal == SIGALRM ? "The program hangs.\n" : "The program has crashed.\n");
    void* calls[40];
    // A sanitizer that aborts has printed its own stack already, so under one SIGABRT adds no
    // second trace.
    if (!__sanitizer_print_stack_trace)
        backtrace_symbols_fd(calls, backtrace(calls, int(std::size(calls))), STDERR_FILENO);
    else if (signal != SIGABRT)
        __sanitizer_print_stack_trace();
    Report();
    // Leaves without static destructors or exit handlers, which could crash or hang again in a
    // broken process.
    _exit(1);
}

// The user may delete shipped masks and presets, which other tests and the next run need: it gets a copy.
class TOwnContent : public testing::Environment
{
    // Runs inside RUN_ALL_TESTS, before the first test. By then main has pointed HOME at a
    // temporary directory, so the copy lands there.
    void SetUp() override
    {
        const QString copy = QDir::homePath() + "/program/";
        QDir().mkpath(copy);
        for (const QFileInfo& entry :
             QDir(ProgramPath()).entryInfoList(QDir::AllEntries | QDir::NoDotAndDotDot)) {
            // Executables are only linked, which saves copying them. The test for a file matters
            // because directories carry the executable bit too.
            if (entry.isFile() && entry.isExecutable())
                QFile::link(entry.filePath(), copy + entry.fileName());
            else
                std::filesystem::copy(entry.filesystemFilePath(),
                                      QFile(copy + entry.fileName()).filesystemFileName(),
                                      std::filesystem::copy_options::recursive);
        }
        // Set last, so that the loop above still reads from the original place.
        FixedProgramPath = copy;
    }
};
// Registered during static initialisation, before main runs. The test framework takes ownership,
// so nothing deletes it here.
const auto* const OwnContent = testing::AddGlobalTestEnvironment(new TOwnContent);

// A variable that is set but holds no number counts as 0, not as the default. RANDOM_HANG=0 thus
// switches the alarm off, since alarm(0) cancels it.
int Variable(const char* name, int otherwise)
{
    return qEnvironmentVariableIsSet(name) ? qEnvironmentVariableIntValue(name) : otherwise;
}

// An object without a name of its own is described by its nearest named ancestor and the classes
// below it: an unnamed QLineEdit in "Edit1" becomes "Edit1/QLineEdit". Names that start with qt_
// are Qt's internal ones and count as none.
QString NameOf(const QObject& object)
{
    const QString name = object.objectName();
    if (object.inherits("TPictureView"))
        return "View";
    return name.isEmpty() || name.startsWith("qt_")
               ? (object.parent() ? NameOf(*object.parent()) + '/' : "") + object.metaObject()->className()
               : name;
}

// A control, or a widget without children that may draw itself and take the mouse.
bool IsControl(const QWidget& widget)
{
    // The line edit inside a spin box is left out because Use reaches it through the spin box. An
    // empty visible region means hidden or wholly covered, where no mouse could get.
    if (qobject_cast<const QAbstractSpinBox*>(widget.parent()) || widget.visibleRegion().isEmpty())
        return false;
    if (const auto* label = qobject_cast<const QLabel*>(&widget))
        return !label->pixmap().isNull() || label->text().contains("<a ") ||
               label->testAttribute(Qt::WA_SetCursor);
    return widget.focusPolicy() != Qt::NoFocus || !widget.findChild<QWidget*>();
}

// Each item with the submenus that lead to it.
using TPath = QList<QPointer<QAction>>;
// Only leaves are listed: an item A with the submenu B, C gives the paths A-B and A-C. The
// pointers are guarded because a handler that refills a menu may delete its actions.
void ListItems(const QWidget& menu, const TPath& path, QList<TPath>& items)
{
    for (QAction* item : menu.actions()) {
        if (item->isSeparator() || !item->isVisible() || !item->isEnabled())
            continue;
        if (item->menu() && !item->menu()->isEmpty())
            ListItems(*item->menu(), path + TPath{item}, items);
        else
            items << path + TPath{item};
    }
}

// The default button stands for OK. Null when the dialog shows none; Answer then just tries other
// controls again.
QPushButton* OkOf(const QDialog& dialog)
{
    for (QPushButton* button : dialog.findChildren<QPushButton*>())
        if (button->isDefault() && button->isVisible() && button->window() == &dialog)
            return button;
    return nullptr;
}
}

TMonkey::TMonkey(QWidget& window, uint32_t seed, int count)
    : window(window), steps(Variable("RANDOM_STEPS", count))
{
    // The environment wins over the arguments, so a printed replay line can be used without a
    // rebuild. The same seed goes to the program's own random numbers, and its tick count is
    // frozen, since either could change the course of a run.
    seed = Variable("RANDOM_SEED", int(seed));
    dice.seed(seed);
    SeedRandom(seed);
    FixedTickCount = 0;
    snprintf(Replay, sizeof Replay, "To replay: RANDOM_SEED=%u RANDOM_STEPS=%d\n", seed, steps);
    // A time limit replaces the step limit. The replay line still works, because Next writes the
    // number of steps really begun into it.
    if (const int seconds = Variable("RANDOM_SECONDS", 0)) {
        steps = INT_MAX;
        end.setRemainingTime(seconds * 1000LL);
    }
    for (const int signal : {SIGALRM, SIGABRT, SIGILL})
        std::signal(signal, Die);
    // Under a sanitizer these signals are left to its own handler, which reports more than Die
    // could.
    if (!__sanitizer_print_stack_trace)
        for (const int signal : {SIGSEGV, SIGBUS, SIGFPE})
            std::signal(signal, Die);
    // Messages of Qt are dropped unless RANDOM_LOG is set, but a fatal one is printed, as Qt
    // aborts right after it and Die then reports the steps.
    qInstallMessageHandler([](QtMsgType type, const QMessageLogContext&, const QString& text) {
        if (type == QtFatalMsg || qEnvironmentVariableIsSet("RANDOM_LOG"))
            Print(qPrintable(text + '\n'));
    });

    QDir::setCurrent(Folder()); // where a typed name leads
    for (const QString name : {"a.png", "b.jpg", "c.bmp", "d.png", "e.jpg", "f.png"}) {
        // f.png is a single pixel and d.png is partly transparent, so that loading also meets
        // these cases.
        const bool dot = name == "f.png";
        QImage picture(dot ? 1 : 8 + Below(150), dot ? 1 : 8 + Below(120), QImage::Format_ARGB32);
        for (int y = 0; y < picture.height(); ++y)
            for (int x = 0; x < picture.width(); ++x)
                picture.setPixel(x, y, qRgba(x * 3, y * 5, x * y, name == "d.png" ? x * 4 : 255));
        picture.save(Folder() + name);
    }

    ProgramAnswer = [this](const QString& program) { return Note("program " + program), true; };
    DialogAnswer = [this](QDialog& dialog) { return Answer(dialog); };
    MessageAnswer = [this](const QString& text) {
        using B = QMessageBox;
        // Repeated entries act as weights: Yes fills four of the eight places, No and Cancel one
        // each.
        const int answer = OneOf({B::Yes, B::Yes, B::Yes, B::Yes, B::Ok, B::Ok, B::No, B::Cancel});
        Note("message " + text.simplified().left(30) + QString(" -> %1").arg(answer, 0, 16));
        return answer;
    };
    qApp->installEventFilter(this);
    // The timer gets through the event filter only while a loop deeper than the expected one runs.
    // The connection is queued because Qt does not fire a timer again while its event is still
    // being handled; ServeLoop may itself open another loop that needs the next tick.
    connect(&nested, &QTimer::timeout, this, &TMonkey::ServeLoop, Qt::QueuedConnection);
    nested.start(10);
}

TMonkey::~TMonkey()
{
    // Stops the alarm first, so that whatever follows the run is not taken for a hang.
    alarm(0);
    if (testing::Test::HasFailure())
        Report();
    QString summary = QString("%1 steps reached").arg(step);
    for (const auto& [word, notes] : reached) {
        summary += QString(" %1:%2").arg(word).arg(notes.size());
        if (qEnvironmentVariableIsSet("RANDOM_LOG"))
            for (const auto& [note, count] : notes)
                Print(qPrintable(QString("reached %1 %2 x%3\n").arg(word, note).arg(count)));
    }
    Print(qPrintable(summary + '\n'));
    // The installed hooks hold a pointer to this object. Their replacements need none and decline
    // whatever still opens afterwards.
    MessageAnswer = [](const QString&) { return int(QMessageBox::No); };
    DialogAnswer = [](QDialog&) { return int(QDialog::Rejected); };
    ProgramAnswer = nullptr;
    FixedTickCount.reset();
    QDir::setCurrent(QDir::tempPath());
}

bool TMonkey::Next()
{
    if (step >= steps || end.hasExpired() || testing::Test::HasFailure())
        return false;
    // Overwrites the number after the last "=", so the line names the step in progress: a run
    // planned for 500 steps that dies in step 37 prints RANDOM_STEPS=37.
    char* const count = strrchr(Replay, '=') + 1;
    snprintf(count, std::end(Replay) - count, "%d\n", ++step);
    window.activateWindow(); // there is no window manager to do it
    // Objects given to deleteLater wait for a return to an event loop, which a test body may not
    // have; asking for this event type deletes them now, between two steps.
    Guarded([] { QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete); });
    return true;
}

void TMonkey::Note(const QString& what)
{
    // Each note starts the time afresh, so the limit holds for the gap between two notes and not
    // for the whole run.
    alarm(Variable("RANDOM_HANG", HangSeconds));
    char* const line = Lines[LineCount++ % std::size(Lines)];
    snprintf(line, sizeof Lines[0], "%6d %*s%.150s\n", step, 2 * depth, "", qPrintable(what));
    if (qEnvironmentVariableIsSet("RANDOM_LOG"))
        Print(line);
    // Counts by the first word and then the second: "click Button1 OK" adds one to Button1 under
    // "click". Callers therefore put the kind of action first and the name of its target next.
    ++reached[what.section(' ', 0, 0)][what.section(' ', 1, 1)];
    if (OnNote)
        OnNote(what);
}

// Counts the different second words noted under this word, not how often they came.
int TMonkey::Reached(const QString& word) const
{
    return reached.contains(word) ? int(reached.at(word).size()) : 0;
}

void TMonkey::AddSamples(const QString& testdata)
{
    // QFile::copy does not overwrite, so a sample that shares its name with a file already in the
    // folder is left out.
    for (const QFileInfo& file : QDir(TestData(testdata)).entryInfoList(QDir::Files))
        QFile::copy(file.filePath(), Folder() + file.fileName());
}

// ---- Events

// The clock must not decide what a run does: a timer with a delay is held back until Wait.
bool TMonkey::eventFilter(QObject* target, QEvent* event)
{
    // Loops deeper than the expected level, such as that of a menu, keep their timers; otherwise
    // they might never end.
    if (event->type() != QEvent::Timer || thread()->loopLevel() > level)
        return false;
    // A tick held back is not lost, since a QTimer stops itself only when it handles the event. A
    // 300 ms timer is held until Wait, one of 0 ms passes at once, and one of 2000 ms stays held
    // in both cases. The helper timer is held too, as no deeper loop needs serving here.
    for (const auto& timer : QAbstractEventDispatcher::instance()->registeredTimers(target))
        if (timer.timerId == static_cast<QTimerEvent*>(event)->timerId())
            return target == &nested || timer.interval > (waiting ? WaitMs : 0);
    return false;
}

void TMonkey::Wait()
{
    Do("wait", [this] {
        QThread::msleep(WaitMs * 11 / 10); // coarse timers may be late
        // Applies to this one round of events; the round that Guarded adds afterwards holds timers
        // back again.
        const QScopedValueRollback due(waiting, true);
        QCoreApplication::processEvents();
    });
}

// The programs show these two kinds of exceptions in a message box and go on.
void TMonkey::Guarded(const std::function<void()>& action)
{
    // The action and the events it left behind get a try block each, so pending events are still
    // handled after the action has thrown. Exceptions of other standard kinds fail the test, which
    // makes Next end the run.
    for (const auto& part : {action, {[] { QCoreApplication::processEvents(); }}}) {
        try {
            part();
        } catch (const std::bad_alloc&) {
            Thrown = true;
            Note("thrown bad_alloc");
        } catch (const std::runtime_error& error) {
            Thrown = true;
            Note(QString("thrown ") + error.what());
        } catch (const std::exception& error) {
            ADD_FAILURE() << "Exception: " << error.what();
        }
    }
}

void TMonkey::Do(const QString& what, const std::function<void()>& action)
{
    // Noted before it runs, so that after a crash the last line names the guilty action. The
    // frozen clock then moves by a drawn amount, independent of how fast the machine is.
    Note(what);
    *FixedTickCount += OneOf({20, 150, 2000});
    Guarded(action);
    ServePopups();
}

// Some of Qt's menus and boxes wait in an event loop of their own.
void TMonkey::ServeLoop()
{
    if (thread()->loopLevel() <= level)
        return;
    // Makes the running loop the expected one for the time of the call: its timers are held back
    // and this function is not entered again for it, while a still deeper loop is served in turn.
    const QScopedValueRollback inside(level, thread()->loopLevel());
    if (QApplication::activePopupWidget())
        ServePopups();
    else if (auto* box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget()))
        box->done(QMessageBox::Cancel);
}

void TMonkey::ServePopups()
{
    const QPointer popup = QApplication::activePopupWidget();
    if (!popup)
        return;
    const QScopedValueRollback inside(depth, depth + 1);
    // A popup that contains an item view, such as the list of a combo box, is poked like a window
    // and not treated as a menu.
    const bool menu = qobject_cast<QMenu*>(popup) && !popup->findChild<QAbstractItemView*>();
    // Poke may open further popups, which lead back here through Do; the depth limit ends that
    // recursion.
    if (!menu && depth < 6)
        Poke(*popup);
    // Every open popup is closed before an item is triggered, as a real click would do, so that a
    // dialog opened by the item does not meet a menu that still grabs the mouse.
    while (QWidget* open = QApplication::activePopupWidget())
        open->hide();
    if (menu && popup && Chance(85))
        PickItem(*popup);
}

Qt::KeyboardModifiers TMonkey::Modifiers()
{
    Qt::KeyboardModifiers shift;
    for (const auto key : {Qt::ShiftModifier, Qt::ControlModifier, Qt::AltModifier})
        shift.setFlag(key, Chance(12));
    return shift;
}

void TMonkey::PickItem(QWidget& menu)
{
    QList<TPath> items;
    ListItems(menu, {}, items);
    if (items.isEmpty())
        return;
    // Drawn before the test against Avoided, so an avoided item uses up the turn and no other is
    // drawn.
    const TPath path = OneOf(items);
    const QString handler = TMenuTable::Handler(*path.last());
    if (Avoided.contains(handler))
        return;
    // The handler's name comes second in the note, so Reached("item") counts different handlers
    // even when captions change.
    Do("item " + (handler.isEmpty() ? NameOf(menu) : handler) + ' ' + path.last()->text(), [&] {
        for (const auto& item : path) { // opening a submenu may change its items
            if (!item || !item->isEnabled() || !item->isVisible())
                return;
            if (item->menu())
                emit item->menu()->aboutToShow();
            else
                item->trigger();
        }
    });
}

void TMonkey::Key(QWidget& widget, Qt::Key key, Qt::KeyboardModifiers shift)
{
    // Sent to the window, which passes it to whatever has the focus; callers set the focus first.
    // A window never shown has no handle yet and gets nothing.
    if (QWindow* const target = widget.window()->windowHandle())
        Do("key " + QKeySequence(shift | key).toString(), [&] { QTest::keyClick(target, key, shift); });
}

// The events take the way of real ones, through the window.
void TMonkey::Gesture(QWidget& widget, const QRect& area)
{
    // Guarded, because a press may close the window; the remaining events of the gesture are then
    // skipped.
    const QPointer target = widget.window()->windowHandle();
    const QPoint origin = widget.mapTo(widget.window(), QPoint());
    const QString name = NameOf(widget);
    const auto inside = [&] { return area.topLeft() + QPoint{Below(area.width()), Below(area.height())}; };
    QPoint at = inside();
    Qt::KeyboardModifiers shift = Modifiers();
    const auto send = [&](const char* word, QTest::MouseAction action, Qt::MouseButton button) {
        if (!target)
            return;
        // Lets QKeySequence spell the modifiers and cuts off "Space": Ctrl gives "Ctrl+Space" and
        // so "Ctrl+", while no modifier leaves an empty text.
        Note(QString("%1 %2 %3,%4 button %5 ").arg(word, name).arg(at.x()).arg(at.y()).arg(button) +
             QKeySequence(shift | Qt::Key_Space).toString().chopped(5));
        const QPoint point = origin + at; // QTest takes (0, 0) for the middle
        Guarded(
            [&] { QTest::mouseEvent(action, target, button, shift, point.isNull() ? QPoint(1, 0) : point); });
    };
    *FixedTickCount += OneOf({20, 150, 2000, 2000});
    send("move", QTest::MouseMove, Qt::NoButton);
    // One roll decides the whole gesture: below 5 the wheel, below 15 a double click, 15 to 20 the
    // right button, 21 the middle one, the rest the left. From 45 on the press becomes a drag of
    // one to four moves.
    const int kind = Below(100);
    if (kind < 5 && target) {
        const int turn = OneOf({-1200, -120, -15, 120, 1200});
        Do(QString("wheel %1 %2").arg(name).arg(turn), [&] {
            QWheelEvent wheel(origin + at, target->mapToGlobal(origin + at), {}, {0, turn}, {}, shift,
                              Qt::NoScrollPhase, false);
            QCoreApplication::sendEvent(target, &wheel);
        });
    } else if (kind < 15) {
        send("double", QTest::MouseDClick, Qt::LeftButton);
    } else {
        const Qt::MouseButton button = kind < 21   ? Qt::RightButton
                                       : kind < 22 ? Qt::MiddleButton
                                                   : Qt::LeftButton;
        send("press", QTest::MousePress, button);
        for (int moves = kind < 45 ? 0 : 1 + Below(4); moves > 0; --moves) {
            // A drag may jump up to 800 pixels away, also out of the widget, or tremble by up to
            // 2, besides landing anywhere inside.
            at = Chance(10)   ? at + QPoint{Below(1601) - 800, Below(1601) - 800}
                 : Chance(20) ? at + QPoint{Below(5) - 2, Below(5) - 2}
                              : inside();
            if (Chance(10))
                shift = Modifiers();
            send("move", QTest::MouseMove, Qt::NoButton);
            if (OnDrag && depth == 0 && !QApplication::activePopupWidget())
                OnDrag();
        }
        send("release", QTest::MouseRelease, button);
    }
    // The events above went through Guarded and not Do, so popups they opened are still waiting.
    ServePopups();
}

// ---- Controls

int TMonkey::AnyNumber(int low, int high)
{
    // Computed in 64 bits, since the full range of int has a span of 4294967295. For -5 to 10 the
    // span is 15, and the remainder by 16 gives 0 to 15, hence -5 to 10 with both ends. A share of
    // the draws takes an end or the value nearest to 0.
    const qint64 span = qint64(high) - low;
    return Chance(30) ? OneOf({low, high, std::clamp(0, low, high)}) : int(low + dice() % (span + 1));
}

// No text names a folder outside the run's own.
QString TMonkey::AnyText()
{
    if (Chance(55))
        return QString::number(Below(OneOf({4, 20, 100, 400})));
    if (Chance(4))
        return QString("很长的文字 long ").repeated(OneOf({30, 400}));
    // Many entries sit at limits or defeat a parser: 2147483648 is one more than a 32-bit int
    // holds, and "nan" and "1e308" are valid as floating point but not as integers.
    return OneOf({"",
                  "",
                  "",
                  "0",
                  "-1",
                  "-",
                  "-77",
                  "0.001",
                  "2.5",
                  ".",
                  "3000",
                  "32768",
                  "99999",
                  "999999999",
                  "-999999999",
                  "2147483648",
                  "99999999999999999999999",
                  "1e308",
                  "nan",
                  " ",
                  "abc",
                  "可爱的图像",
                  "第一行\n\nline 3",
                  "%1 & <b>\"[=]",
                  "😀"});
}

void TMonkey::Poke(QWidget& parent)
{
    QList<QWidget*> controls = parent.findChildren<QWidget*>() << &parent;
    controls.removeIf([&](const QWidget* control) {
        const auto* button = qobject_cast<const QPushButton*>(control);
        // The default button and those whose caption starts with the word for cancel are kept out,
        // so that a dialog is not closed by a stray click; Answer decides when to press OK or give
        // up.
        const bool closes = button && (button->isDefault() || button->text().startsWith("取消"));
        return !control->isVisible() || !control->isEnabled() || control->window() != parent.window() ||
               closes || !IsControl(*control) || Avoided.contains(control->objectName());
    });
    if (!controls.isEmpty())
        Use(*OneOf(controls));
}

void TMonkey::Use(QWidget& control)
{
    const QString name = NameOf(control);
    const auto change = [&](const char* word, const QString& value, const std::function<void()>& action) {
        // Taking the focus runs the handlers of the control that loses it, and these may delete
        // this control, so it is checked again before the action.
        Do(QString("%1 %2 %3").arg(word, name, value.simplified().left(30)), [&, alive = QPointer(&control)] {
            if (control.focusPolicy() & Qt::ClickFocus)
                control.setFocus();
            if (alive)
                action();
        });
    };
    auto* const spin = qobject_cast<QAbstractSpinBox*>(&control);
    auto* const edit = spin ? spin->findChild<QLineEdit*>() : qobject_cast<QLineEdit*>(&control);
    auto* const slider = qobject_cast<QAbstractSlider*>(&control);
    auto* const list = qobject_cast<QComboBox*>(&control);
    auto* const memo = qobject_cast<QPlainTextEdit*>(&control);
    auto* const rich = qobject_cast<QTextEdit*>(&control);
    auto* const area = qobject_cast<QAbstractScrollArea*>(&control);

    if (spin && Chance(15)) {
        const int by = OneOf({-10, -1, 1, 10});
        change("step", QString::number(by), [&] { spin->stepBy(by); });
    } else if (edit && !edit->isReadOnly()) {
        const QString text = AnyText();
        // No Enter in a dialog, where it would press the default button and bypass the choice that
        // Answer makes.
        const bool enter = Chance(30) && !qobject_cast<QDialog*>(control.window());
        change("type", text, [&] {
            edit->selectAll();
            edit->insert(text); // asks the validator
            if (enter)
                QTest::keyClick(&control, Qt::Key_Return);
        });
    } else if ((memo && !memo->isReadOnly()) || (rich && !rich->isReadOnly())) {
        const QString text = AnyText();
        change("type", text, [&] { memo ? memo->setPlainText(text) : rich->setPlainText(text); });
    } else if (slider && Chance(70)) {
        const int value = AnyNumber(slider->minimum(), slider->maximum());
        change("slide", QString::number(value), [&] { slider->setValue(value); });
    } else if (list && list->count() > 0) {
        const int index = Below(list->count());
        if (list->model()->flags(list->model()->index(index, 0)) & Qt::ItemIsEnabled)
            change("choose", QString::number(index), [&] {
                // Setting the index does not send the activated signals, which Qt keeps for a
                // choice by the user, so they are sent by hand.
                list->setCurrentIndex(index);
                emit list->activated(index);
                emit list->textActivated(list->itemText(index));
            });
    } else if (auto* button = qobject_cast<QAbstractButton*>(&control); button && Chance(90)) {
        change("click", button->text(), [&] { button->click(); });
    } else if (!edit && control.focusPolicy() & Qt::ClickFocus && Chance(15)) {
        control.setFocus();
        Key(control, OneOf({Qt::Key_Left, Qt::Key_Right, Qt::Key_Up, Qt::Key_Down, Qt::Key_Home, Qt::Key_End,
                            Qt::Key_Delete, Qt::Key_Space}));
    } else if (!edit) {
        // A scroll area takes the mouse in its viewport. The points are drawn from the box around
        // the visible part, so a scrolled or clipped widget is not aimed at where nothing of it
        // shows.
        QWidget& surface = area ? *area->viewport() : control;
        Gesture(surface, surface.visibleRegion().boundingRect());
    }
}

// ---- Dialogs

// Chance alone seldom gives several fields a bad value at once.
void TMonkey::FillExtremes(QWidget& parent)
{
    // One text goes into every field that is not skipped, so several bad values meet in the same
    // dialog. The fields are held by guarded pointers, as filling one may delete another.
    const QString text = OneOf({"", "0", "1", "-999999999", "9999", "999999999", "999999999"});
    const QList<QLineEdit*> found = parent.findChildren<QLineEdit*>();
    for (const auto& edit : QList<QPointer<QLineEdit>>(found.begin(), found.end())) {
        if (!edit || !edit->isVisible() || !edit->isEnabled() || edit->isReadOnly() || Chance(25))
            continue;
        Do("extreme " + NameOf(*edit) + ' ' + text, [&] {
            edit->setFocus();
            edit->selectAll();
            edit->insert(text);
        });
    }
}

int TMonkey::Answer(QDialog& dialog)
{
    const QScopedValueRollback inside(depth, depth + 1);
    // A dialog may be opened by a timer during Wait; its own timers are held back again until it
    // waits itself.
    const QScopedValueRollback held(waiting, false);
    if (auto* files = qobject_cast<QFileDialog*>(&dialog))
        return ChooseFiles(*files);
    if (auto* print = qobject_cast<QPrintDialog*>(&dialog)) {
        Note("print");
        print->printer()->setOutputFileName(Folder() + "printed.pdf");
        // The bool serves as the dialog's result: 1 is Accepted and 0 is Rejected.
        return Chance(80);
    }
    const QString name =
        dialog.objectName().isEmpty() ? dialog.windowTitle().remove(' ') : dialog.objectName();
    if (dialog.testAttribute(Qt::WA_DeleteOnClose)) { // not before its result is read
        dialog.setAttribute(Qt::WA_DeleteOnClose, false);
        // Calls itself once with the attribute cleared, so the second call passes this branch. The
        // guard deletes the dialog later, after the result has been returned.
        const auto drop = qScopeGuard([&] { dialog.deleteLater(); });
        return Answer(dialog);
    }
    const QPointer before = QApplication::activeWindow();
    Do("dialog " + name, [&] {
        // Clears a result left from an earlier showing, which would otherwise count as accepted if
        // the dialog is merely hidden now.
        dialog.setResult(QDialog::Rejected);
        dialog.setModal(true);
        dialog.show();
        dialog.activateWindow();
    });
    // OK may refuse the values, or lead to the next page.
    const int size = int(dialog.findChildren<QWidget*>().size());
    for (int tries = 0; tries < 5 && depth < 6 && dialog.isVisible(); ++tries) {
        // Larger dialogs get more pokes: 40 widgets allow 0 to 12, and beyond 100 the bound stays
        // at 27. Visibility is tested each time because a poke may close the dialog.
        for (int n = Below(3 + std::min(size / 4, 25)); n > 0 && dialog.isVisible(); --n)
            Poke(dialog);
        if (dialog.isVisible() && Chance(15))
            FillExtremes(dialog);
        if (dialog.isVisible() && Chance(3))
            Wait();
        if (!dialog.isVisible() || Chance(15))
            break;
        if (QPushButton* const ok = OkOf(dialog))
            Do("ok " + name, [&] { ok->click(); });
    }
    if (dialog.isVisible())
        Do("cancel " + name, [&] { Chance(50) ? dialog.reject() : void(dialog.close()); });
    // The dialog may have refused to close; hiding it ensures that it does not stay above the
    // window to which the run returns.
    dialog.hide();
    if (before)
        before->activateWindow();
    if (dialog.result() != QDialog::Rejected)
        Note("accepted " + name);
    return dialog.result();
}

int TMonkey::ChooseFiles(QFileDialog& dialog)
{
    if (Chance(10))
        return QDialog::Rejected;
    dialog.setDirectory(Folder());
    if (dialog.fileMode() == QFileDialog::Directory) {
        Note("folder");
        dialog.selectFile(folder.path());
        return QDialog::Accepted;
    }
    QStringList names;
    if (dialog.acceptMode() == QFileDialog::AcceptSave) {
        const QString filter = OneOf(dialog.nameFilters());
        dialog.selectNameFilter(filter);
        // Sent by hand, and before the default suffix is read below, as a handler of this signal
        // may change that suffix.
        emit dialog.filterSelected(filter);
        names << QString("saved%1.").arg(Below(3)) + dialog.defaultSuffix();
    } else {
        // Takes the masks from the last pair of brackets: "Pictures (*.png *.bmp)" gives "*.png"
        // and "*.bmp". The files are sorted by name, so that the same roll picks the same file in
        // a replay.
        const QString masks = dialog.selectedNameFilter().section('(', -1).remove(')');
        QStringList files = QDir(Folder()).entryList(masks.split(' '), QDir::Files, QDir::Name);
        // Falls back to every file when no name fits the filter, and at times without need, so the
        // program also meets files of a type it did not ask for.
        if (files.isEmpty() || Chance(8))
            files = QDir(Folder()).entryList(QDir::Files, QDir::Name);
        for (int n = dialog.fileMode() == QFileDialog::ExistingFiles ? 1 + Below(3) : 1; n > 0; --n)
            names << OneOf(files);
    }
    Note("file " + names.join(' '));
    // Writes into the name field of Qt's own dialog, which reads several names in the form "a.png"
    // "b.jpg", each in quotes.
    dialog.findChild<QLineEdit*>("fileNameEdit")
        ->setText(names.size() == 1 ? names[0] : '"' + names.join("\" \"") + '"');
    return QDialog::Accepted;
}
