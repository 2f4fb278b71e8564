/*
 * Starts the program in one of three ways. With regext as the first argument it only changes file
 * associations and ends. Otherwise the arguments form one path, which goes to an editor that runs
 * already, if that one accepts it. Failing this, RunEditor opens its own window, listens through a
 * TLink for paths from later starts and opens the given file shortly after the window shows.
 */
#include "shell/start.h"

#include "link/link.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "shell/main_window.h"
#include "ui/application.h"

#include <QFile>
#include <QStandardPaths>
#include <QTimer>

namespace kvimage
{
static const QString Title = "Korvane图像处理系统 标准版";
static const TLinkedWindow Editor{"TForm1", "Korvane图像处理系统 7.",
                                  "korvanesoft image manage system is run", 0};
constexpr int Mailbox = 101, OpenMailboxFile = 2, Done = 100;

QString QuotedCommand(const QString& program)
{
    QString quoted;
    for (const QChar c : program) {
        // The text is unescaped twice, as a string of the entry and as a quoted argument, so a
        // backslash is written as four and a dollar sign gets two backslashes before it. A percent
        // sign is doubled, since a single one starts a field code such as %f.
        if (c == '%')
            quoted += '%';
        else if (c == '\\')
            quoted += "\\\\\\";
        else if (c == '"' || c == '`' || c == '$')
            quoted += "\\\\";
        quoted += c;
    }
    return '"' + quoted + '"';
}

constexpr const char* DesktopFile = "kvimage.desktop";

static bool WriteDesktopEntry()
{
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::ApplicationsLocation);
    const QString entry = "[Desktop Entry]\nType=Application\nName=" + Title +
                          "\nExec=" + QuotedCommand(QCoreApplication::applicationFilePath()) +
                          " %f\nMimeType=image/bmp;image/jpeg;image/gif;image/png;\nCategories=Graphics;\n";
    return QDir().mkpath(folder) && ReplaceFile(folder + '/' + DesktopFile, entry.toUtf8());
}

bool ApplyAssociationFlags(const QString& flags)
{
    if (flags.isEmpty())
        return true;
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation);
    TIni associations(folder + "/mimeapps.list");
    const char* const types[] = {"image/bmp", "image/jpeg", "image/gif", "image/png"};
    for (int i = 0; i < 4; i++) {
        const QString before = associations.Value("Added Associations", types[i]).value_or(QString());
        QStringList programs = before.split(';', Qt::SkipEmptyParts);
        // Removing first avoids a second entry and moves the program to the front: with flag 1,
        // "a.desktop;" becomes "kvimage.desktop;a.desktop;". A sign missing at the end of flags
        // counts as taking the offer back.
        programs.removeAll(DesktopFile);
        if (flags.mid(i, 1) == "1")
            programs.prepend(DesktopFile);
        const QString now = programs.isEmpty() ? QString() : programs.join(';') + ';';
        if (now != before)
            associations.SetValue("Added Associations", types[i], now);
    }
    return QDir().mkpath(folder) && associations.Save() && (!flags.contains('1') || WriteDesktopEntry());
}

// True when an editor that runs already has opened the file.
static bool ForwardToRunningEditor(const QString& path)
{
    if (!MarkerExists(Editor.Marker) || !QFile::exists(path))
        return false;
    const auto window = FindLinkedWindow(Editor.Class, Editor.Caption);
    // The path is made absolute because the other process may have another working folder. A
    // failed step returns false, and this process then opens the file itself.
    if (!window || !WriteMailbox(*window, QFileInfo(path).absoluteFilePath()) ||
        SendCustomMessage(*window, Mailbox, OpenMailboxFile) != Done)
        return false;
    ActivateWindow(*window);
    return true;
}

int RunEditor(int argc, char** argv)
{
    if (argc > 1 && qstrcmp(argv[1], "regext") == 0) {
        const QCoreApplication application(argc, argv);
        return ApplyAssociationFlags(application.arguments().value(2)) ? 0 : 1;
    }
    TApplication application(argc, argv, Title, "kvimage");
    const QString path = application.arguments().mid(1).join(' ').trimmed();
    if (!path.isEmpty() && ForwardToRunningEditor(path))
        return 0;

    TForm1 main;
    TLinkHandlers handlers;
    // The link is built from the handlers, yet one of them reads the link; the pointer is set as
    // soon as the link exists.
    TLink* receiver = nullptr;
    handlers.OnCustomMessage = [&](int wParam, int lParam) {
        // With a modal dialog open the answer is 0, so the sender opens the file in a window of
        // its own.
        const bool busy = QApplication::activeModalWidget();
        return wParam == Mailbox && lParam == OpenMailboxFile && !busy && main.OpenFile(receiver->Mailbox)
                   ? Done
                   : 0;
    };
    handlers.OnActivate = [&] {
        main.raise();
        main.activateWindow();
    };
    TLinkedWindow own = Editor;
    own.Caption = main.windowTitle();
    TLink link(own, handlers);
    receiver = &link;

    main.showMaximized();
    // The picture is fitted into the window, which the desktop has yet to enlarge.
    if (!path.isEmpty())
        QTimer::singleShot(100, &main, [&] { main.OpenFile(path); });
    return application.exec();
}
}
