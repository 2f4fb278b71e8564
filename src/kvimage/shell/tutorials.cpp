/*
 * Opens one small window that lists the tutorials found in tips.dat and sends each click on to the
 * browser. The command handler holds the window in a static QPointer: closing deletes the window
 * and so clears the pointer, and the next call builds a new one. A list item carries its address
 * as its tool tip, and the hover and click handlers both read it from there.
 */
#include "formats/tutorials.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "ui/controls.h"
#include "ui/formatted_text.h"
#include "ui/icons.h"
#include "ui/status_bar.h"
#include "ui/web.h"

#include <QListWidget>
#include <QVBoxLayout>

namespace kvimage
{
namespace
{
// The list of tutorials. It has no owner, so that it stands in the task bar by itself.
class TForm97 : public QWidget
{
public:
    TForm97() : QWidget(nullptr, Qt::Window | Qt::WindowStaysOnTopHint)
    {
        setObjectName("TForm97");
        setWindowTitle("软件教程");
        setAttribute(Qt::WA_DeleteOnClose);
        // Qt leaves this window out when it decides whether the last window has closed, so it
        // cannot keep the program running.
        setAttribute(Qt::WA_QuitOnClose, false);
        setStyleSheet(
            "#Panel1 { background: white; border-bottom: 1px solid #D5DAE0 }"
            "QListWidget { font-size: 14px; color: #1f6fc4 }"
            "QListWidget::item { padding: 6px 8px; border-bottom: 1px solid #E8ECEF }"
            "QListWidget::item:hover, QListWidget::item:selected { background: #E6F0FA; color: #1f6fc4 }");
        addAction({}, Qt::Key_Escape, this, &QWidget::close);

        auto* head = Named(new QWidget(this), "Panel1");
        QLabel* const picture = Text(head, "Image1", {});
        picture->setPixmap(Icon("kvimage").pixmap(32));
        QLabel* const more =
            Formatted(head, "Label1", "<a href='more' style='color: #1f6fc4'>查看更多教程>>></a>");
        auto* row = new QHBoxLayout(head);
        row->addWidget(picture);
        row->addWidget(Formatted(head, {}, "<b style='font-size: 16px'>软件教程</b>"), 1);
        row->addWidget(more);

        auto* list = Named(new QListWidget(this), "ListView1");
        list->setFrameShape(QFrame::NoFrame);
        // itemEntered feeds the status bar, and without mouse tracking it would come only while a
        // button is held.
        list->setMouseTracking(true);
        list->viewport()->setCursor(Qt::PointingHandCursor);
        // If the file cannot be opened, the list stays empty and the window still appears. The
        // count is read before the new item joins the list, hence the + 1.
        if (QFile file(FindFile(ContentRootPath() + "tips.dat")); file.open(QIODevice::ReadOnly))
            for (const auto& [title, address] : ReadTutorials(file.readAll()))
                (new QListWidgetItem(Icon("help"), QString::number(list->count() + 1) + ". " + title, list))
                    ->setToolTip(address);

        auto* bar = Named(new TqzStatusBar(this, {200}), "qzstb");
        QCheckBox* const always =
            Check(bar, "Ck1", "每次启动软件时显示教程", Setting("Application", "ShowQickHelp", 1) == 1);
        bar->addPermanentWidget(always);

        auto* column = new QVBoxLayout(this);
        column->setContentsMargins({});
        column->setSpacing(0);
        column->addWidget(head);
        column->addWidget(list, 1);
        column->addWidget(bar);
        // Polishing applies the style sheet first, so that the measured row includes its padding.
        // Ten rows of 34 pixels make the list ask for 340, and the window takes its opening height
        // from that.
        list->ensurePolished();
        list->setMinimumHeight(list->sizeHintForRow(0) * list->count());
        resize(460, sizeHint().height());
        list->setMinimumHeight(0); // a smaller window scrolls

        connect(always, &QCheckBox::toggled, [](bool on) { SetSetting("Application", "ShowQickHelp", on); });
        connect(list, &QListWidget::itemEntered, this,
                [bar](const QListWidgetItem* item) { bar->SetText(0, item->toolTip()); });
        // The window stays on top, so it makes way for the browser.
        connect(list, &QListWidget::itemClicked, this, [this](const QListWidgetItem* item) {
            showMinimized();
            OpenHelp(&MainWindow(), item->toolTip());
        });
        connect(more, &QLabel::linkActivated, this, [this] {
            showMinimized();
            OpenWebPage(&MainWindow(), "/kvimage/help/");
        });
    }

protected:
    // Minimises the window when a modal dialog opens: it would cover the dialog and could not be closed.
    bool event(QEvent* event) override
    {
        if (event->type() == QEvent::WindowBlocked && isVisible())
            showMinimized();
        return QWidget::event(event);
    }
};

// Help > Tutorials
void N417Click(TForm1& main)
{
    static QPointer<QWidget> window;
    if (!window) {
        window = new TForm97;
        window->move(main.geometry().center() - window->rect().center());
        // The window has no parent, so the main window would not delete it. As the window is also
        // the context, the connection ends with it if it is closed first.
        QObject::connect(&main, &QObject::destroyed, window, [] { delete window; });
    }
    // This also brings back a window that a click or a modal dialog has minimised.
    window->showNormal();
    window->raise();
    window->activateWindow();
}

const TCommands commands{{"N417Click", N417Click}};
}
}
