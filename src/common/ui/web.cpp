/*
 * Chooses between the web site, the mail address and the shipped manual, and hands the target to
 * the desktop. OpenManual goes through OpenHelp, which tells web addresses from files under the
 * content root. OpenAddress and StartProgram pass their outcome through Reported, which shows the
 * error and returns the result unchanged.
 */
#include "ui/web.h"

#include "platform/files.h"
#include "platform/settings.h"
#include "ui/message.h"

#include <QDesktopServices>
#include <QProcess>
#include <QRandomGenerator>
#include <QRegularExpression>
#include <QUrl>

std::function<bool(const QString& program)> ProgramAnswer;

QStringList WebHosts()
{
    QStringList hosts;
    for (const QString& entry : RegReadStr("Web", "Hosts", {}).split(';')) {
        const QUrl url(entry.contains("://") ? entry.trimmed() : "https://" + entry.trimmed());
        if (url.scheme() == "https" && !url.host().isEmpty())
            hosts.append("https://" + url.authority());
    }
    return hosts;
}

QString WebMail()
{
    return RegReadStr("Web", "Mail", {}).trimmed();
}

QString WebAddress(const QString& path)
{
    const QStringList hosts = WebHosts();
    if (hosts.isEmpty())
        return {};
    // bounded() excludes its upper end, so the index is valid once the list is known not to be
    // empty.
    return hosts[QRandomGenerator::global()->bounded(hosts.size())] + (path.startsWith('/') ? "" : "/") +
           path;
}

static bool Reported(QWidget* parent, bool opened, const QString& what)
{
    if (!opened)
        ShowError(parent, "无法打开 " + what + "！");
    return opened;
}

void OpenWebPage(QWidget* parent, const QString& path, const QString& withoutHost)
{
    // The page is meaningful only when the path begins with help, which is tested below. A path
    // that is just the folder gives an empty page, which is no file and so leads to index.html.
    const QString help = "/kvimage/help/", page = path.mid(help.size());
    if (const QString address = WebAddress(path); !address.isEmpty())
        OpenAddress(parent, address);
    else if (path.startsWith(help))
        OpenManual(parent, QFileInfo(ContentRootPath() + "Help/" + page).isFile() ? page : "index.html");
    else
        ShowMessage(parent, withoutHost);
}

void OpenMail(QWidget* parent)
{
    if (const QString mail = WebMail(); !mail.isEmpty())
        OpenAddress(parent, "mailto:" + mail);
    else
        ShowMessage(parent, "尚未设置网站地址。");
}

void OpenManual(QWidget* parent, const QString& page)
{
    OpenHelp(parent, "Help/" + page);
}

QString ManualAddress(const QString& address)
{
    static const QRegularExpression compiled("^.*\\.chm(::/)?", QRegularExpression::CaseInsensitiveOption);
    // "x.chm::/a.htm" becomes "Help/a.htm". A bare "x.chm" becomes "Help/", which the next line
    // completes with the first page.
    const QString page = QString(address).replace(compiled, "Help/");
    return page == "Help/" ? "Help/index.html" : page;
}

void OpenHelp(QWidget* parent, const QString& address)
{
    const QString page = ManualAddress(address);
    if (!QUrl(page).scheme().isEmpty()) {
        OpenAddress(parent, page);
        return;
    }
    // The file is looked up without its anchor. The anchor returns below as the URL's fragment,
    // because fromLocalFile would take "#" as part of the file name.
    const QString file = FindFile(ContentRootPath() + page.section('#', 0, 0));
    if (!QFileInfo(file).isFile()) {
        ShowError(parent, "未找到帮助文件！\n\n请到软件主页下载完整的软件安装包重新进行安装。");
        return;
    }
    QUrl url = QUrl::fromLocalFile(file);
    if (page.contains('#'))
        url.setFragment(page.section('#', 1));
    Reported(parent, QDesktopServices::openUrl(url), file);
}

bool OpenAddress(QWidget* parent, const QString& pathOrUrl)
{
    return Reported(parent, OpenWithDesktop(pathOrUrl), pathOrUrl);
}

qint64 StartProgram(QWidget* parent, const QString& program, const QStringList& arguments)
{
    qint64 process = QCoreApplication::applicationPid(); // stands for a program that a test answers for
    const bool started =
        ProgramAnswer ? ProgramAnswer(program) : QProcess::startDetached(program, arguments, {}, &process);
    return Reported(parent, started, program) ? process : 0;
}
