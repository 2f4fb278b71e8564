#pragma once
// A user who does things at random, for the runs of both programs. While it lives it answers every message
// box, dialog and pop-up. Files stay in its folder, the shipped content is a copy, printing makes a PDF file,
// no other program starts, and a block of more than MostBytes counts as lack of memory. It changes settings,
// so it needs a process of its own. A failure, a crash or a hang prints the seed and the last steps. The same
// seed gives the same run.
//
//     RANDOM_SEED, RANDOM_STEPS  replace the test's own
//     RANDOM_SECONDS             runs for so long, however many steps that takes
//     RANDOM_HANG                the seconds after which one action counts as a hang
//     RANDOM_LOG                 prints each step, and at the end all that was reached

#include "support/desktop.h"

#include <QDeadlineTimer>
#include <QTemporaryDir>
#include <QTimer>

#include <functional>
#include <map>
#include <random>

class QDialog;
class QFileDialog;
class QMenu;

class TMonkey : public QObject
{
public:
    static constexpr std::size_t MostBytes = 16 << 20;

    TMonkey(QWidget& window, uint32_t seed, int steps);
    ~TMonkey() override;

    // while (monkey.Next()) { one step }. False at the end, and once the test has failed.
    bool Next();

    int Below(int n) { return n < 1 ? 0 : int(dice() % unsigned(n)); }
    bool Chance(int percent) { return Below(100) < percent; }
    template <class T> auto OneOf(const T& list) { return *std::next(list.begin(), Below(int(list.size()))); }
    template <class T> T OneOf(std::initializer_list<T> list)
    {
        return list.begin()[Below(int(list.size()))];
    }
    Qt::KeyboardModifiers Modifiers(); // mostly none

    // Each of these notes what it does, serves the pop-ups that open and lets waiting events through.
    void Do(const QString& what, const std::function<void()>& action);
    void PickItem(QWidget& menu);       // of a menu, a menu bar or a tool bar, with their submenus
    void Poke(QWidget& parent);         // one visible control in it gets a value or a gesture
    void FillExtremes(QWidget& parent); // most of its fields get the same empty or huge value
    // A click, double click, drag or turn of the wheel that starts in this area of the widget.
    void Gesture(QWidget& widget, const QRect& area);
    void Key(QWidget& widget, Qt::Key key, Qt::KeyboardModifiers shift = {}); // goes to its window's focus
    void Wait(); // timers of up to half a second fire once; otherwise only those without a delay do

    // File dialogs choose among the files here. It starts with a few pictures.
    QString Folder() const { return folder.path() + '/'; }
    void AddSamples(const QString& testdata); // the files of a folder in tests/data/

    // Handlers of menu items, and names of controls, that are left alone.
    QStringList Avoided;
    // Called in the middle of a drag in the main window.
    std::function<void()> OnDrag;
    // Hears each note before its action: "item N30Click", "dialog TForm18", "accepted TForm18".
    std::function<void(const QString& what)> OnNote;
    void Note(const QString& what);
    // How many different notes began with this word.
    int Reached(const QString& word) const;

private:
    bool eventFilter(QObject* target, QEvent* event) override;
    void Guarded(const std::function<void()>& action);
    void ServeLoop();
    void ServePopups();
    void Use(QWidget& control);
    QString AnyText();
    int AnyNumber(int low, int high);
    int Answer(QDialog& dialog);
    int ChooseFiles(QFileDialog& dialog);

    QWidget& window;
    std::mt19937 dice;
    int steps, step = 0;
    int depth = 0; // of dialogs and pop-ups
    int level = 0; // of the event loop in which it acts
    bool waiting = false;
    QDeadlineTimer end{QDeadlineTimer::Forever};
    QTemporaryDir folder;
    TDesktop desktop;
    QTimer nested; // for ServeLoop
    std::map<QString, std::map<QString, int>> reached;
};
