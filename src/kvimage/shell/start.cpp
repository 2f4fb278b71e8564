/*
 * Starts the editor or hands its file to one that is already running, and maintains the desktop
 * entry and file associations. RunEditor() first deals with the "regext" call, which only applies
 * association flags and exits. Otherwise it tries to forward the file while holding a lock, and
 * opens its own link before letting the next process in. The file is opened only when the main
 * window emits Opened, through OpenAtStart().
 */
#include "shell/start.h"

#include "docwindow/document_window.h"
#include "link/exchange.h"
#include "link/link.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "shell/about.h"
#include "shell/main_window.h"
#include "shell/requests.h"
#include "ui/application.h"
#include "ui/icons.h"
#include "ui/long_work.h"
#include "ui/window_manager.h"

#include <QFile>
#include <QLockFile>
#include <QStandardPaths>

namespace kvimage
{
static const QString Title = "Korvane图像处理系统 标准版";
static const TLinkedWindow Editor{"TForm1", EditorCaption, EditorMarker};
// These are the wParam and lParam of the message, which the receiving editor looks up under the
// key "101,2".
constexpr int Mailbox = 101, OpenMailboxFile = 2;

// Quotes a path for the Exec line of a desktop entry. Backslashes are undone twice there, first as
// in any string value and then within the quotes, so $ is written as \\$ and one backslash as
// four. A percent sign is doubled because it would otherwise begin a field code such as %f.
QString QuotedCommand(const QString& program)
{
    QString quoted;
    for (const QChar c : program) {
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

static QString DesktopEntry()
{
    return QStandardPaths::writableLocation(QStandardPaths::ApplicationsLocation) + '/' + DesktopFile;
}

// Writes the entry by which the desktop offers this program for these types, and its icon; without types,
// removes both.
static bool WriteDesktopEntry(const QStringList& types)
{
    const QString icon = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) +
                         "/icons/hicolor/scalable/apps/kvimage.svg";
    const std::pair<QString, QByteArray> files[] = {
        {icon, IconDrawing("kvimage")},
        {DesktopEntry(), ("[Desktop Entry]\nType=Application\nName=" + Title +
                          "\nIcon=kvimage\nExec=" + QuotedCommand(QCoreApplication::applicationFilePath()) +
                          " %f\nMimeType=" + types.join(';') + ";\nCategories=Graphics;\n")
                             .toUtf8()}};
    // Stops at the first failure, so the entry is not written unless its icon was. When removing,
    // a file that does not exist counts as success.
    return std::ranges::all_of(files, [&](const auto& file) {
        const auto& [path, content] = file;
        if (types.isEmpty())
            return QFile::remove(path) || !QFile::exists(path);
        return QDir().mkpath(QFileInfo(path).path()) && ReplaceFile(path, content);
    });
}

// The entries of earlier versions name no icon.
static void RenewDesktopEntry()
{
    const TIni entry(DesktopEntry());
    const auto value = [&](const char* key) { return entry.Value("Desktop Entry", key).value_or(""); };
    if (const QString types = value("MimeType"); !types.isEmpty() && value("Icon").isEmpty())
        WriteDesktopEntry(types.split(';', Qt::SkipEmptyParts));
}

constexpr const char* MimeTypes[] = {"image/bmp", "image/jpeg", "image/gif", "image/png"};
constexpr const char* AddedSection = "Added Associations";

static QString ConfigFolder()
{
    return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation);
}

// Gives one digit per type in the order of MimeTypes: "1010" means that BMP and GIF list this
// program and JPEG and PNG do not.
QString AssociationFlags()
{
    const TIni associations(ConfigFolder() + "/mimeapps.list");
    QString flags;
    for (const char* type : MimeTypes)
        flags +=
            associations.Value(AddedSection, type).value_or("").split(';').contains(DesktopFile) ? '1' : '0';
    return flags;
}

// Takes the same digits. An empty string changes nothing and succeeds, while a shorter one
// switches the remaining types off: "10" keeps only BMP.
bool ApplyAssociationFlags(const QString& flags)
{
    if (flags.isEmpty())
        return true;
    TIni associations(ConfigFolder() + "/mimeapps.list");
    QStringList offered;
    for (int i = 0; i < 4; i++) {
        const QString before = associations.Value(AddedSection, MimeTypes[i]).value_or(QString());
        QStringList programs = before.split(';', Qt::SkipEmptyParts);
        programs.removeAll(DesktopFile);
        if (flags.mid(i, 1) == "1") {
            // Removing the old mention first avoids duplicates, and prepending puts this program
            // ahead of the others: "other.desktop;" becomes "kvimage.desktop;other.desktop;".
            programs.prepend(DesktopFile);
            offered.append(MimeTypes[i]);
        }
        const QString now = programs.isEmpty() ? QString() : programs.join(';') + ';';
        if (now != before)
            associations.SetValue(AddedSection, MimeTypes[i], now);
    }
    return QDir().mkpath(ConfigFolder()) && associations.Save() && WriteDesktopEntry(offered);
}

// Hands the file to an editor that is already running. True when that editor has opened it.
static bool ForwardToRunningEditor(const QString& path)
{
    if (!MarkerExists(Editor.Marker) || !QFile::exists(path))
        return false;
    const auto window = FindLinkedWindow(Editor.Class, EditorCaptionPart);
    // The path is made absolute because the running editor may have a different working directory.
    // If any step fails, the caller carries on and becomes an editor itself.
    if (!window || !WriteMailbox(*window, QFileInfo(path).absoluteFilePath()) ||
        SendCustomMessage(*window, Mailbox, OpenMailboxFile) != MessageDone)
        return false;
    ActivateWindow(*window);
    return true;
}

static void OpenAtStart(TForm1& main, const QString& path)
{
    // cmdln stays empty if opening fails or the file is an exchange file, so the quick help may
    // still appear below.
    if (!path.isEmpty() && main.OpenFile(path) && !IsExchangeFile(path))
        cmdln = path;
    if (cmdln.isEmpty() && Setting("Application", "ShowQickHelp", 1) == 1 &&
        QFile::exists(FindFile(ContentRootPath() + "tips.dat")))
        main.RunItem("N417");
}

int RunEditor(int argc, char** argv)
{
    // Handled before TApplication is created, so this call needs no graphical session. Missing
    // flags read as empty, which ends with exit code 0.
    if (argc > 1 && qstrcmp(argv[1], "regext") == 0) {
        const QCoreApplication application(argc, argv);
        return ApplyAssociationFlags(application.arguments().value(2)) ? 0 : 1;
    }
    TApplication application(argc, argv, Title, "kvimage");
    // Joining the arguments restores a path with spaces that arrived in pieces, such as "my" and
    // "picture.bmp".
    const QString path = TrimmedPath(application.arguments().mid(1).join(' '));

    // A file manager starts the program once for each chosen file. They take turns: the first becomes the
    // editor, the others use its one mailbox.
    QLockFile turn(GetTempDir() + "start.lock");
    // Zero means that a lock does not expire through age, so a slow start keeps its turn.
    turn.setStaleLockTime(0);
    if (!path.isEmpty() && turn.lock() && ForwardToRunningEditor(path))
        return 0;
    TLink link(Editor, {.OnCustomMessage =
                            [&link](int wParam, int lParam) {
                                return OnCustomMessage(MainWindow(), wParam, lParam, link.Mailbox);
                            },
                        .OnMacro = [](const QString& macro) { QZIMAGE_DDEExecuteMacro(MainWindow(), macro); },
                        .OnActivate = [] { ComeToFront(MainWindow()); }});
    // Only now may the next process look for an editor, since the link it needs exists. Without a
    // path the lock was not taken, and unlocking does nothing.
    turn.unlock();
    RenewDesktopEntry();

    TForm31 splash(nullptr);
    splash.show();
    TForm1 main;
    LetWindowsPaint();
    splash.ShowStep("正在初始化...");
    QObject::connect(&main, &TForm1::Loading, &splash, &TForm31::ShowStep);
    QObject::connect(&main, &TForm1::Opened, &main, [&] { OpenAtStart(main, path); });
    CloseAtLogout(main, [&] {
        return std::ranges::any_of(main.Documents(), [](const TForm2* document) {
            // A curve may still be open, or the dialog of a text.
            return document->docchanged || document->Busy() || document->findChild<QDialog*>();
        });
    });
    ShowMaximized(main);
    splash.close();
    return application.exec();
}
}
