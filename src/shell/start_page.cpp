#include "shell/start_page.h"

#include "platform/files.h"
#include "shell/main_window.h"
#include "ui/icons.h"

#include <QAction>
#include <QFileInfo>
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
    document()->setDocumentMargin(32);
    Icon("new"); // the page shows icons of the program
    const QString own = FindFile(ContentRootPath() + "tip.html");
    QFile page(QFileInfo(own).isFile() ? own : ":/shell/start.html");
    page.open(QIODevice::ReadOnly);
    QString text = QString::fromUtf8(page.readAll());
    // A link whose command is disabled is grey text.
    for (const auto& [link, item] : Links)
        if (const QAction* action = main.Item(item); !action || !action->isEnabled())
            text.replace(QRegularExpression(QString("<a href=\"%1\">([^<]*)</a>").arg(link)),
                         "<span style=\"color: #a0a8b0\">\\1</span>");
    document()->setBaseUrl(QUrl::fromLocalFile(ContentRootPath()));
    setHtml(text);
}

void TStartPage::doSetSource(const QUrl& name, QTextDocument::ResourceType type)
{
    const QString address = name.toString().toLower();
    for (const auto& [link, item] : Links)
        if (address.startsWith(link)) {
            main.RunItem(item);
            return;
        }
    if (address.startsWith("http://") || address.startsWith("https://") || address.startsWith("mailto:"))
        OpenWithDesktop(name.toString());
    else
        QTextBrowser::doSetSource(name, type);
}
}
