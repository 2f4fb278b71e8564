/*
 * Shows tip.html as a page whose links run menu items. The constructor greys out links with
 * disabled items before it loads the text. A followed link comes to doSetSource, which looks the
 * address up in Links and runs the item found; otherwise it opens a local address in the page and
 * hands others to the desktop.
 */
#include "shell/start_page.h"

#include "platform/files.h"
#include "shell/main_window.h"
#include "ui/icons.h"

#include <QAction>
#include <QFile>
#include <QRegularExpression>

namespace kvimage
{
static constexpr std::pair<const char*, const char*> Links[] = {
    {"kvimage:update", "ToolButton19"},
    {"kvalbum:quickhelp", "N417"},
    {"kvimage:open", "O1"},
    {"kvimage:new", "N1"},
    {"kvimage:templet", "M2"},
    {"kvimage:scrshot", "N140"},
    {"kvimage:animation", "N247"},
    {"kvimage:phone", "ToolButton5"},
};

TStartPage::TStartPage(QWidget* parent, TForm1& main) : QTextBrowser(parent), main(main)
{
    setObjectName("PanelWeb");
    setFrameShape(QFrame::NoFrame);
    setFixedSize(640, 360);
    setAcceptDrops(false); // files go to the main window
    document()->setDocumentMargin(44);
    Icon("new"); // the page shows icons of the program
    // A page that cannot be opened leaves the text empty.
    QFile page(FindFile(ContentRootPath() + "tip.html"));
    QString text = page.open(QIODevice::ReadOnly) ? QString::fromUtf8(page.readAll()) : QString();
    // A link whose command is disabled is grey text.
    for (const auto& [link, item] : Links)
        if (!main.Item(item)->isEnabled())
            text.replace(QRegularExpression(QString("<a href=\"%1\">([^<]*)</a>").arg(link)),
                         "<span class=\"grey\">\\1</span>");
    // Set before the text, so that relative addresses in it resolve against the content folder.
    document()->setBaseUrl(QUrl::fromLocalFile(ContentRootPath()));
    setHtml(text);
}

void TStartPage::doSetSource(const QUrl& name, QTextDocument::ResourceType type)
{
    // Lower case serves only the comparison; the desktop gets the address as written.
    const QString address = name.toString().toLower();
    for (const auto& [link, item] : Links)
        if (address.startsWith(link)) {
            main.RunItem(item);
            return;
        }
    if (name.isRelative() || name.isLocalFile())
        QTextBrowser::doSetSource(name, type);
    else
        OpenWithDesktop(name.toString());
}
}
