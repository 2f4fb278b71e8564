#pragma once
// How the programs of one user talk to each other. Each main window listens on its own local socket in the
// private temporary folder; a file beside the socket describes the window to the other programs.

#include <QLocalServer>
#include <QString>

#include <functional>
#include <optional>
#include <vector>

struct TLinkedWindow
{
    QString Class, Caption;
    QString Marker; // MarkerExists() finds it as long as the process runs
    qint64 Process = 0;
};

// What a window does when it is asked. Unknown messages answer 0, unknown macros do nothing.
struct TLinkHandlers
{
    std::function<int(int wParam, int lParam)> OnCustomMessage;
    std::function<void(const QString& macro)> OnMacro;
    std::function<void()> OnActivate;
};

// The receiving side: one for each program, made with its main window.
class TLink : public QObject
{
public:
    TLink(const TLinkedWindow& window, const TLinkHandlers& handlers, QObject* parent = nullptr);
    ~TLink() override;

    QString Mailbox; // the text that a sender leaves before its message, or reads after it

private:
    QLocalServer server;
    TLinkedWindow own;
    TLinkHandlers handlers;

    void Publish() const;
    void Serve();
    QString Answer(const QStringList& request);
};

// The main windows of all running programs; the one that changed its caption last comes first.
std::vector<TLinkedWindow> LinkedWindows();
// The window of another program that has this class and this text in its caption.
std::optional<TLinkedWindow> FindLinkedWindow(const QString& Class, const QString& captionPart);
bool MarkerExists(const QString& marker);
bool IsRunning(const TLinkedWindow& window);
// False while the other program is at work: whatever else it is asked, it answers only at the end.
bool IsIdle(const TLinkedWindow& window);
// False when the other program hangs: it gives no answer for some seconds. The functions below would wait for
// it without end.
bool IsResponding(const TLinkedWindow& window);

// These wait for the other program's answer, and return 0, an empty text or false when it cannot be reached.
// Meanwhile windows paint and timers run; the user's input waits.
int SendCustomMessage(const TLinkedWindow& window, int wParam, int lParam);
QString ReadMailbox(const TLinkedWindow& window);
bool WriteMailbox(const TLinkedWindow& window, const QString& text);
bool ExecuteMacro(const TLinkedWindow& window, const QString& macro);
bool ActivateWindow(const TLinkedWindow& window);
