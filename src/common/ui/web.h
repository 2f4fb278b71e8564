#pragma once
// Opens web pages, mail and other programs. Each function tells the user when it fails.
// The web site is the setting Web\Hosts (separated by ";"), the mail address Web\Mail; both are empty as
// shipped.

#include <QStringList>

#include <functional>

class QWidget;

// Each as "https://host", without the entries that name another scheme.
QStringList WebHosts();
QString WebMail();
// A path such as "/kvalbum/" on one of the hosts, chosen at random; empty without a host.
QString WebAddress(const QString& path);

// Opens WebAddress(path). Without a host, a path under "/kvimage/help/" opens that page of the manual, or
// its first, and any other shows the text.
void OpenWebPage(QWidget* parent, const QString& path, const QString& withoutHost = "尚未设置网站地址。");
void OpenMail(QWidget* parent);
// A page of the folder Help, with or without an anchor: "kvatmake.htm", "index.html#brush".
void OpenManual(QWidget* parent, const QString& page = "index.html");
// The address of a page in the compiled help file becomes that of the manual's page; any other stays.
QString ManualAddress(const QString& address);
// What a tip or a tutorial points to: a web address, or a shipped file such as "Help/index.html#brush".
void OpenHelp(QWidget* parent, const QString& address);
// A file, a folder or an http, https or mailto address.
bool OpenAddress(QWidget* parent, const QString& pathOrUrl);
// The new process; 0 on failure.
qint64 StartProgram(QWidget* parent, const QString& program, const QStringList& arguments = {});

// Tests set this to answer instead of starting the program.
extern std::function<bool(const QString& program)> ProgramAnswer;
