#pragma once

#include <QDesktopServices>
#include <QTextBrowser>

// Stands in for the desktop's browser and file manager, and keeps what they were asked to open.
class TDesktop : public QTextBrowser
{
public:
    TDesktop()
    {
        for (const char* scheme : Schemes)
            QDesktopServices::setUrlHandler(scheme, this, "setSource");
    }
    ~TDesktop() override
    {
        for (const char* scheme : Schemes)
            QDesktopServices::unsetUrlHandler(scheme);
    }

    QStringList Opened;

private:
    void doSetSource(const QUrl& url, QTextDocument::ResourceType) override { Opened << url.toString(); }

    static constexpr const char* Schemes[] = {"file", "http", "https", "mailto", "ssh"};
};
