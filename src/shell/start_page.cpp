#include "shell/start_page.h"

#include "platform/files.h"
#include "shell/main_window.h"
#include "ui/icons.h"

#include <QFileInfo>

namespace kvimage
{
TStartPage::TStartPage(QWidget* parent, TForm1& main) : QTextBrowser(parent), main(main)
{
    setObjectName("PanelWeb");
    setFrameShape(QFrame::NoFrame);
    setFixedSize(640, 360);
    document()->setDocumentMargin(32);
    Icon("new"); // the page shows icons of the program
    const QString own = FindFile(ContentRootPath() + "tip.html");
    setSource(QFileInfo(own).isFile() ? QUrl::fromLocalFile(own) : QUrl("qrc:/shell/start.html"));
}

void TStartPage::doSetSource(const QUrl& name, QTextDocument::ResourceType type)
{
    static constexpr std::pair<const char*, const char*> links[] = {
        {"kvimage:update", "ToolButton19"},
        {"kvalbum:quickhelp", "N417"},
        {"kvimage:open", "O1"},
        {"kvimage:new", "N1"},
        {"kvimage:templet", "M2"},
        {"kvimage:scrshot", "N140"},
        {"kvimage:animation", "N247"},
        {"kvimage:phone", "ToolButton5"},
    };
    const QString address = name.toString().toLower();
    for (const auto& [link, item] : links)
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
