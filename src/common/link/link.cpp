/*
 * Lets the running programs of one user call each other over local sockets. TLink listens on a
 * socket named after its process id and leaves a record file beside it; LinkedWindows() reads
 * these records and clears away those of ended programs. A request is a list of strings: Ask()
 * sends it, Serve() receives it at the other end and Answer() carries it out, and "done" comes
 * back with a text. Ask() handles events while it waits, so two programs can ask each other at the
 * same time.
 */
#include "link/link.h"

#include "platform/files.h"

#include <QCoreApplication>
#include <QDataStream>
#include <QDeadlineTimer>
#include <QFile>
#include <QLocalSocket>
#include <QPointer>
#include <QScopeGuard>
#include <QTimer>

#include <sys/socket.h>
#include <unistd.h>

namespace
{
QString Folder()
{
    const QString folder = GetTempDir() + "link/";
    QDir().mkpath(folder);
    return folder;
}

QString SocketOf(qint64 process)
{
    return Folder() + QString::number(process);
}

QString RecordOf(qint64 process)
{
    return SocketOf(process) + ".window";
}

// The kernel fills in the credentials, so they do not depend on what the peer sends. If they
// cannot be read, the peer counts as another user.
bool IsSameUser(const QLocalSocket& socket)
{
    ucred peer{};
    socklen_t size = sizeof peer;
    return getsockopt(int(socket.socketDescriptor()), SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 &&
           peer.uid == getuid();
}

// The answer starts with "done"; empty when the other program cannot be reached, or not within so many
// milliseconds.
QStringList Ask(const TLinkedWindow& window, const QStringList& request, int patience = -1)
{
    // -1 sets no deadline for the answer, though connecting is still given up after one second.
    const QDeadlineTimer deadline(patience);
    QLocalSocket socket;
    socket.connectToServer(SocketOf(window.Process));
    if (!socket.waitForConnected(patience < 0 ? 1000 : patience))
        return {};
    QDataStream stream(&socket);
    stream << request;
    QStringList answer;
    for (;;) {
        // An answer may arrive in pieces. A failed commit puts the bytes back, and the next turn
        // reads from the start.
        stream.startTransaction();
        stream >> answer;
        if (stream.commitTransaction())
            return answer;
        // Tested after the read, so that an answer already received counts even if the other side
        // has hung up.
        if (socket.state() != QLocalSocket::ConnectedState || deadline.hasExpired())
            return {};
        // Serve the other program meanwhile: it may itself wait for this one, for example for the clipboard.
        if (!socket.waitForReadyRead(10))
            QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    }
}
}

TLink::TLink(const TLinkedWindow& window, const TLinkHandlers& todo, QObject* parent)
    : QObject(parent), own(window), handlers(todo)
{
    own.Process = QCoreApplication::applicationPid();
    // A crashed program with the same process id may have left its socket file, which would make
    // listen() fail.
    QLocalServer::removeServer(SocketOf(own.Process));
    server.setSocketOptions(QLocalServer::UserAccessOption);
    connect(&server, &QLocalServer::newConnection, this, &TLink::Serve);
    // Published only once the socket listens, since LinkedWindows() deletes the record of a window
    // whose socket refuses.
    if (server.listen(SocketOf(own.Process)))
        Publish();
}

TLink::~TLink()
{
    QFile::remove(RecordOf(own.Process));
}

void TLink::Publish() const
{
    ReplaceFile(RecordOf(own.Process), [this](QIODevice& file) {
        QDataStream stream(&file);
        stream << own.Class << own.Caption << own.Marker;
        return stream.status() == QDataStream::Ok;
    });
}

void TLink::Serve()
{
    // One signal can stand for several waiting connections.
    while (QPointer<QLocalSocket> socket = server.nextPendingConnection()) {
        connect(socket, &QLocalSocket::disconnected, socket, &QObject::deleteLater);
        if (!IsSameUser(*socket)) {
            socket->abort();
            continue;
        }
        const auto read = [this, socket] {
            QDataStream stream(socket);
            QStringList request;
            stream.startTransaction();
            stream >> request;
            // The rest of the request brings another readyRead, which starts the timer again.
            if (!stream.commitTransaction())
                return;
            // The sender waits until the connection closes, so close it even when the work throws.
            const auto hangup = qScopeGuard([&] {
                if (socket)
                    socket->disconnectFromServer();
            });
            const QString answer = Answer(request);
            // The sender may have left while Answer() ran, and the socket with it.
            if (socket) {
                stream << QStringList{"done", answer};
                socket->flush(); // at once: the request may have closed the program
            }
        };
        // A timer starts the answer, because long work holds timers back. It is deleted with the socket when
        // the sender leaves meanwhile.
        auto* const later = new QTimer(socket);
        later->setSingleShot(true);
        connect(later, &QTimer::timeout, this, read);
        connect(socket, &QLocalSocket::readyRead, later, qOverload<>(&QTimer::start));
    }
}

// Missing parts of a request read as empty text, or as 0 where a number is wanted. An empty result
// still reaches the sender as an answer, because "done" stands before it.
QString TLink::Answer(const QStringList& request)
{
    const QString kind = request.value(0), text = request.value(1);
    if (kind == "message" && handlers.OnCustomMessage)
        return QString::number(handlers.OnCustomMessage(text.toInt(), request.value(2).toInt()));
    if (kind == "macro" && handlers.OnMacro)
        handlers.OnMacro(text);
    if (kind == "activate" && handlers.OnActivate)
        handlers.OnActivate();
    if (kind == "write")
        Mailbox = text;
    return kind == "read" ? Mailbox : QString();
}

std::vector<TLinkedWindow> LinkedWindows()
{
    std::vector<TLinkedWindow> windows;
    // Newest record first. The name, such as 1234.window, supplies the process id.
    for (const QString& name : QDir(Folder()).entryList({"*.window"}, QDir::Files, QDir::Time)) {
        TLinkedWindow window;
        window.Process = name.section('.', 0, 0).toLongLong();
        if (!IsRunning(window)) {
            QFile::remove(Folder() + name);
            QFile::remove(SocketOf(window.Process));
            continue;
        }
        QFile file(Folder() + name);
        if (!file.open(QIODevice::ReadOnly))
            continue;
        QDataStream stream(&file);
        stream >> window.Class >> window.Caption >> window.Marker;
        windows.push_back(window);
    }
    return windows;
}

std::optional<TLinkedWindow> FindLinkedWindow(const QString& Class, const QString& captionPart)
{
    for (const TLinkedWindow& window : LinkedWindows())
        if (window.Class == Class && window.Caption.contains(captionPart) &&
            window.Process != QCoreApplication::applicationPid())
            return window;
    return {};
}

// Counts the calling program's own window too, unlike FindLinkedWindow().
bool MarkerExists(const QString& marker)
{
    for (const TLinkedWindow& window : LinkedWindows())
        if (window.Marker == marker)
            return true;
    return false;
}

// The connection is refused only when the program has ended; a busy one accepts it later.
bool IsRunning(const TLinkedWindow& window)
{
    // A local connection is refused at once, so nothing waits here. No request is sent, and the
    // connection closes again on return.
    QLocalSocket socket;
    socket.connectToServer(SocketOf(window.Process));
    return socket.state() != QLocalSocket::UnconnectedState;
}

// Reading the mailbox changes nothing at the other end, so it serves as a probe; even an empty
// mailbox answers with "done".
bool IsIdle(const TLinkedWindow& window)
{
    return !Ask(window, {"read"}, 200).isEmpty();
}

bool IsResponding(const TLinkedWindow& window)
{
    return !Ask(window, {"read"}, 5000).isEmpty();
}

// 0 can be the handler's own result or mean that no answer came.
int SendCustomMessage(const TLinkedWindow& window, int wParam, int lParam)
{
    return Ask(window, {"message", QString::number(wParam), QString::number(lParam)}).value(1).toInt();
}

QString ReadMailbox(const TLinkedWindow& window)
{
    return Ask(window, {"read"}).value(1);
}

bool WriteMailbox(const TLinkedWindow& window, const QString& text)
{
    return !Ask(window, {"write", text}).isEmpty();
}

// True means that the request was answered, even when the other side has no handler for macros.
bool ExecuteMacro(const TLinkedWindow& window, const QString& macro)
{
    return !Ask(window, {"macro", macro}).isEmpty();
}

bool ActivateWindow(const TLinkedWindow& window)
{
    return !Ask(window, {"activate"}).isEmpty();
}
