/*
 * Keeps a menu of recently used files in step with a list in the settings. A start step fills the
 * menu from the settings; from then on the menu items carry the paths in their data. Each addition
 * reads the paths back from the menu, moves the new one to the front, cuts the list to its limit,
 * shows it and stores it. A click on an item opens the path it carries.
 */
#include "filecmd/recent_files.h"

#include "link/exchange.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "shell/commands.h"
#include "shell/main_window.h"

#include <QAction>
#include <QFileInfo>
#include <QMenu>

namespace kvimage
{
constexpr int MostFiles = 10;
static const QString Section = "FileList";

static QString Prefix(int index)
{
    return '&' + QString::number(index) + ". ";
}

// The menu holds the list while the program runs.
static QStringList Files(TForm1& main)
{
    QStringList files;
    for (const QAction* item : main.PopupMenu("N195")->actions())
        files << item->data().toString();
    return files;
}

static void ShowFiles(TForm1& main, const QStringList& files)
{
    QMenu& menu = *main.PopupMenu("N195");
    while (menu.actions().size() < files.size())
        main.AddItem("N195", {}, "FileHistoryClick");
    for (int i = 0; i < files.size(); ++i) {
        menu.actions()[i]->setData(files[i]);
        // A single & in a menu text marks the access key, so those inside a path are doubled.
        menu.actions()[i]->setText(Prefix(i) + QString(files[i]).replace('&', "&&"));
    }
}

static void LoadFileHistory(TForm1& main)
{
    QStringList files;
    const int count = std::min(Setting(Section, "Count", 0), MostFiles);
    // The stored text starts with the menu prefix, so "&0. /a/b.png" loses four characters and
    // gives "/a/b.png".
    for (int i = 0; i < count; ++i)
        files << RegReadStr(Section, QString::number(i), Prefix(i)).mid(Prefix(i).size());
    ShowFiles(main, files);
}

void AddFileHistory(TForm1& main, const QString& filename)
{
    const QString path = TrimmedPath(filename);
    if (!QFileInfo(path).isFile() || HasExchangeName(path))
        return;
    QStringList files = Files(main);
    if (files.value(0) == path)
        return;
    // Drops the older entry even if it differs in case, so the path moves up instead of appearing
    // twice.
    files.removeIf([&](const QString& file) { return file.compare(path, Qt::CaseInsensitive) == 0; });
    files.prepend(path);
    files = files.mid(0, MostFiles);
    ShowFiles(main, files);
    QMap<QString, QString> values{{"Count", QString::number(files.size())}};
    for (int i = 0; i < files.size(); ++i)
        values[QString::number(i)] = Prefix(i) + files[i];
    try {
        RegWriteValues(Section, values);
    } catch (const TSettingsError& error) {
        qWarning("%s", error.what()); // the file itself is open or saved
    }
}

// File > Recent files > a file
static void FileHistoryClick(TForm1& main)
{
    main.OpenFile(CommandSender()->data().toString());
}

static const TCommands commands{{"FileHistoryClick", FileHistoryClick}};
static const TStartStep files{60, "正在调入最近使用的文件...", LoadFileHistory};
}
