/*
 * Shows the start page as a card centred in its parent, first from a local file and then, if a web
 * host answers, from the network. Load starts both, and each page goes through ShowPage, which
 * records its address in `shown`. Pictures and links are later resolved against that address, so
 * it decides what loadResource may fetch and where doSetSource leads. Links that match a command
 * run it instead of opening an address.
 */
#include "ui/start_page.h"

#include "platform/files.h"
#include "platform/texts.h"
#include "ui/icons.h"
#include "ui/web.h"

#include <QAbstractTextDocumentLayout>
#include <QDate>
#include <QMouseEvent>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QRegularExpression>
#include <QScrollBar>

constexpr QSize Card(640, 360);
constexpr int CardMargin = 44;

static QString HostOf(const QUrl& url)
{
    return url.scheme() + "://" + url.authority();
}

TStartPage::TStartPage(QWidget* parent, std::vector<TCommandLink> commands)
    : QTextBrowser(parent), links(std::move(commands))
{
    setObjectName("PanelWeb");
    setFrameShape(QFrame::NoFrame);
    setFixedSize(Card);
    setAcceptDrops(false); // files go to the main window
    document()->setDocumentMargin(CardMargin);
    Icon("new"); // the page shows icons of the program
    // The parent's Resize events reach eventFilter, which sets the size and place of the card.
    parent->installEventFilter(this);
}

void TStartPage::Load(const QStringList& pages, const QString& path)
{
    // The first page that can be opened is shown at once, so there is something to see while the
    // hosts are tried, or if none answers.
    for (const QString& page : pages)
        if (QFile file(FindFile(ContentRootPath() + page)); file.open(QIODevice::ReadOnly)) {
            ShowPage(QUrl::fromLocalFile(file.fileName()), DecodeText(file.readAll()));
            break;
        }
    Fetch(WebHosts(), path + "?ver=7.8&dt=" + QDate::currentDate().toString("yyyyMMdd"));
}

void TStartPage::ShowPage(const QUrl& url, QString html)
{
    // A command without a function cannot be carried out here, so its link becomes plain grey text
    // with the same caption.
    for (const TCommandLink& link : links)
        if (!link.Run)
            html.replace(QRegularExpression(QString("<a href=\"%1\">([^<]*)</a>").arg(link.Address)),
                         "<span class=\"grey\">\\1</span>");
    // This must come before setHtml, because laying out the page calls loadResource, which relies
    // on it.
    shown = url;
    document()->setBaseUrl(url);
    setHtml(html);
    emit Titled(documentTitle());
}

void TStartPage::Fetch(QStringList hosts, const QString& path)
{
    if (hosts.isEmpty())
        return;
    // The host is taken off the list before the lambda copies it, so a failure goes on with the
    // remaining ones. When the list is empty, the page already shown stays.
    const QUrl url(hosts.takeFirst() + path);
    Get(url, [=, this](const QByteArray& page) {
        if (page.isEmpty())
            Fetch(hosts, path);
        else
            ShowPage(url, DecodeText(page));
    });
}

void TStartPage::Get(const QUrl& url, const std::function<void(const QByteArray&)>& done)
{
    constexpr int TimeoutMs = 5000;
    if (!network)
        network = new QNetworkAccessManager(this);
    QNetworkRequest request(url);
    // A timeout ends the reply with an error, which `done` receives as empty content, just like
    // any other failure.
    request.setTransferTimeout(TimeoutMs);
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::SameOriginRedirectPolicy);
    QNetworkReply* const reply = network->get(request);
    // With `this` as the context, the callback is not run once the page has been destroyed.
    connect(reply, &QNetworkReply::finished, this, [reply, done] {
        reply->deleteLater();
        done(reply->error() == QNetworkReply::NoError ? reply->readAll() : QByteArray());
    });
}

// A fetched page takes its pictures from its own host only.
QVariant TStartPage::loadResource(int type, const QUrl& name)
{
    if (shown.isLocalFile() && name.scheme() == "qrc") // Qt would enlarge an icon from its small size
        return QIcon(':' + name.path()).pixmap({40, 40}, devicePixelRatio());
    if (shown.isLocalFile())
        return QTextBrowser::loadResource(type, name);
    // The picture arrives later than the layout needs it, so a transparent pixel is returned for
    // now. The lambda then stores the real content under the requested name and has the document
    // laid out again. A picture from another host keeps the blank.
    if (const QUrl url = shown.resolved(name); HostOf(url) == HostOf(shown))
        Get(url, [=, this](const QByteArray& content) {
            if (content.isEmpty())
                return;
            document()->addResource(type, name, content);
            document()->markContentsDirty(0, document()->characterCount());
        });
    QImage blank(1, 1, QImage::Format_ARGB32); // without a picture Qt would look for a local file
    blank.fill(Qt::transparent);
    return blank;
}

void TStartPage::doSetSource(const QUrl& name, QTextDocument::ResourceType)
{
    const QString address = name.toString().toLower();
    // The first match wins. The address was put into lower case, so a command's own address has to
    // be in lower case to match. A command without a function still ends the search, and the click
    // does nothing.
    for (const TCommandLink& link : links)
        if (link.Anywhere ? address.contains(link.Address) : address.startsWith(link.Address)) {
            if (link.Run)
                link.Run();
            return;
        }
    QUrl url = shown.resolved(name);
    if (address.startsWith('#'))
        return scrollToAnchor(name.fragment());
    // A local file that is no web page, such as a picture, is reported through FileChosen; local
    // "htm" and "html" files go on to OpenAddress.
    if (url.isLocalFile() && !QFileInfo(url.path()).suffix().startsWith("htm", Qt::CaseInsensitive)) {
        emit FileChosen(url.toLocalFile());
        return;
    }
    // The first host may not have answered: use the one that this page came from.
    if (!shown.isLocalFile() && HostOf(url) == WebHosts().value(0))
        url.setAuthority(shown.authority());
    OpenAddress(this, url.isLocalFile() ? url.toLocalFile() : url.toString(QUrl::FullyEncoded));
}

// One beside the text goes to the area around the page.
void TStartPage::mouseDoubleClickEvent(QMouseEvent* event)
{
    // The event counts from the visible corner, but hitTest expects a place in the document, so
    // the scrolled distance is added.
    const QPointF place =
        event->position() + QPointF(horizontalScrollBar()->value(), verticalScrollBar()->value());
    if (document()->documentLayout()->hitTest(place, Qt::ExactHit) < 0)
        event->ignore();
    else
        QTextBrowser::mouseDoubleClickEvent(event);
}

bool TStartPage::eventFilter(QObject* target, QEvent* event)
{
    if (target == parent() && event->type() == QEvent::Resize) {
        // The card shrinks with a small parent but never grows beyond its full size.
        setFixedSize(Card.boundedTo(parentWidget()->size()));
        // In a low window the text keeps its room.
        document()->setDocumentMargin(std::max(8, CardMargin - (Card.height() - height()) / 2));
        const QSize space = parentWidget()->size() - size();
        move(space.width() / 2, space.height() / 2);
    }
    return QTextBrowser::eventFilter(target, event);
}
