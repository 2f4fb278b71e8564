#pragma once

#include <QTextBrowser>

#include <functional>
#include <vector>

class QNetworkAccessManager;

// The page in the middle of its parent while no document is open. It comes with the program or from a host
// in the setting Web\Hosts, and runs no scripts. Links to other pages open in the desktop's browser.
class TStartPage : public QTextBrowser
{
    Q_OBJECT
public:
    struct TCommandLink
    {
        QString Address;           // in lower case, such as "kvimage:new"
        std::function<void()> Run; // without it the link is grey text
        bool Anywhere = false;     // also counts in the middle of an address
    };
    TStartPage(QWidget* parent, std::vector<TCommandLink> links);

    // Shows the first of the shipped pages that exists, then the path from the first host that answers.
    void Load(const QStringList& pages, const QString& path);

signals:
    void Titled(const QString& title); // a page has been shown
    void FileChosen(const QString& path);

protected:
    void doSetSource(const QUrl& name, QTextDocument::ResourceType type) override;
    QVariant loadResource(int type, const QUrl& name) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    bool eventFilter(QObject* target, QEvent* event) override;

private:
    void ShowPage(const QUrl& url, QString html);
    void Fetch(QStringList hosts, const QString& path);
    void Get(const QUrl& url, const std::function<void(const QByteArray& content)>& done); // empty on failure

    const std::vector<TCommandLink> links;
    QNetworkAccessManager* network = nullptr;
    QUrl shown;
};
