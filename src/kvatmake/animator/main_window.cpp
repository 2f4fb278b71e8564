/*
 * Builds the main window around an MDI area and keeps track of which animation the rest of the
 * window shows. A change of the active document goes through SetActive, which stores the pointer,
 * refreshes the strip, the panel, the status bar and the menus, and then emits DocumentsChanged.
 * NewDocument adds a window to the list and Forget takes it out again. Menu and tool bar items
 * reach their handlers by name, through Dispatch and command tables such as those at the end.
 */
#include "animator/main_window.h"

#include "animation/pictures.h"
#include "animator/commands.h"
#include "animator/frame_panel.h"
#include "animator/frame_strip.h"
#include "animator/round_trip.h"
#include "platform/threads.h"
#include "ui/clipboard.h"
#include "ui/controls.h"
#include "ui/long_work.h"
#include "ui/mdi_windows.h"
#include "ui/status_bar.h"

#include <QClipboard>
#include <QCloseEvent>
#include <QGridLayout>
#include <QMdiArea>
#include <QMenuBar>
#include <QProgressBar>
#include <QToolBar>

namespace kvatmake
{
TForm1::TForm1()
    : Area(new QMdiArea(this)), RoundTrip(std::make_unique<TRoundTrip>(*this)), strip(new TFrameStrip(*this)),
      panel(new TFramePanel(*this, *strip)), qzStb(new TqzStatusBar(this, {200, 180, 400})),
      PBar(Named(new QProgressBar, "PBar"))
{
    setObjectName("Form1");
    setWindowTitle("Korvane动画制作 7.8 简化版 （Korvane图像处理系统 附赠软件）");
    resize(1056, 590);
    Area->setBackground(palette().color(QPalette::Mid));
    setCentralWidget(new QWidget);
    auto* grid = new QGridLayout(centralWidget());
    grid->setContentsMargins({});
    grid->setSpacing(0);
    grid->addWidget(Area, 0, 0, 1, 2);
    grid->addWidget(strip, 1, 0);
    grid->addWidget(panel, 1, 1);
    grid->setRowStretch(0, 1);
    grid->setColumnStretch(0, 1);

    setStatusBar(qzStb);
    // Relies on the order in which the status bar made its labels. SetStatus writes to panels 0
    // and 1, so the last one is free for the progress bar.
    auto* place = new QHBoxLayout(qzStb->findChildren<QLabel*>().last()); // the empty panel
    place->setContentsMargins({});
    place->addWidget(PBar);
    PBar->setTextVisible(false);
    // Ignored sizes let the bar fill its panel instead of demanding room by its own size hint.
    PBar->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    ShowReady();

    MakeMenus();
    // While another program is in front, Qt reports no active window. We keep the last one.
    connect(Area, &QMdiArea::subWindowActivated, this, [this](QMdiSubWindow* window) {
        // Null and windows that are not in the list are passed over, and the cast holds only
        // because of this check.
        if (std::ranges::count(documents, window))
            SetActive(static_cast<TForm2*>(window));
    });
    // Shows the state without a document. It must follow MakeMenus, since UpdateMenus uses the
    // menu table made there.
    SetActive(nullptr);
}

TForm1::~TForm1()
{
    // Cut off first, so that the windows deleted below cannot call SetActive on a main window that
    // is being taken apart.
    Area->disconnect(this);
    active = nullptr;
    delete centralWidget(); // its widgets ask for the active document when they lose the focus
}

void TForm1::MakeMenus()
{
    const auto known = [](const QString& handler) { return TCommands::Find(handler) != nullptr; };
    const auto run = [this](QAction& item) {
        // A command first takes back a frame whose return from the editor is pending, so that it
        // works on the edited picture. An item that merely opens a menu does not.
        if (!item.menu())
            RoundTrip->FetchOnReturn();
        Dispatch(*this, item);
    };
    menus = std::make_unique<TMenuTable>(*this, ":/animator/menus.tsv", known, run);
    menus->Fill(*menuBar(), "MainMenu1");
    auto* tools = addToolBar("工具栏");
    tools->setObjectName("ToolBar1");
    tools->setMovable(false);
    // Keeps the tool bar out of the main window's own context menu, where the user could switch it
    // off.
    tools->toggleViewAction()->setVisible(false);
    menus->Fill(*tools, "ToolBar1");
    for (QToolButton* button : tools->findChildren<QToolButton*>())
        if (button->defaultAction() && button->menu())
            button->setPopupMode(QToolButton::InstantPopup);
    // Queued, so the menus are updated from the event loop and not in the middle of the
    // clipboard's signal.
    connect(QGuiApplication::clipboard(), &QClipboard::dataChanged, this, &TForm1::UpdateMenus,
            Qt::QueuedConnection);
}

// The document joins the list before it gets a window, because the activation handler accepts
// listed windows only. The number of untitled animations only rises, so a closed one does not free
// its name.
TForm2& TForm1::NewDocument(TAnimation amn, const QString& path)
{
    auto* document = new TForm2(*this, std::move(amn));
    if (path.isEmpty())
        document->SetUnnamed("未命名动画 " + QString::number(++UntitledCount));
    else
        document->SetFile(path);
    document->docchanged = path.isEmpty();
    documents.push_back(document);
    Area->addSubWindow(document);
    // Adds room for a scroll bar that is needed, since it would otherwise make the other one necessary.
    const QSize wanted = document->sizeHint();
    const int bar = style()->pixelMetric(QStyle::PM_ScrollBarExtent);
    // With an area of 1000×600, a bar of 16 and a wanted size of 800×700, only the height is too
    // large. The width therefore grows to 816, and the result is cut to 816×600.
    const QSize bars(wanted.height() > Area->height() ? bar : 0, wanted.width() > Area->width() ? bar : 0);
    document->resize((wanted + bars).boundedTo(Area->size()));
    document->show();
    // Qt prefers a free place, even when the buttons and the scroll bar then lie beyond the edge.
    if (!document->isMaximized())
        document->move(std::min(document->x(), std::max(0, Area->width() - document->width())),
                       std::min(document->y(), std::max(0, Area->height() - document->height())));
    Activate(*document);
    return *document;
}

TForm2& NewDocFromBmp(TForm1& main, TBitmap bmp)
{
    TAnimation amn = AnimationOf(In24Bits(std::move(bmp)));
    amn.Selected().nKSFS = true;
    return main.NewDocument(std::move(amn));
}

// Qt need not signal an activation, for instance when the window is active already, so SetActive
// is called here as well. If both happen, the refresh is merely repeated.
void TForm1::Activate(TForm2& document)
{
    Area->setActiveSubWindow(&document);
    SetActive(&document);
}

// When the active document has closed, the most recently opened of the others takes its place, or
// null if none is left. When another one has closed, SetActive still runs with the same pointer,
// to refresh the menus and emit DocumentsChanged.
void TForm1::Forget(TForm2& document)
{
    std::erase(documents, &document);
    if (active == &document && !documents.empty())
        Activate(*documents.back());
    else
        SetActive(active == &document ? nullptr : active);
}

void TForm1::SetActive(TForm2* document)
{
    active = document;
    ShowDocument();
    UpdateMenus();
    emit DocumentsChanged();
}

void TForm1::ShowDocument()
{
    strip->ReSetPbSize();
    strip->Refdraw();
    panel->UpdateInfo();
    SetStatus(1, active ? QString("%1×%2 像素").arg(active->Amn.AWidth).arg(active->Amn.AHeight) : QString());
}

// Qt's own display of a hint would hide the progress bar while a tool button's command works.
bool TForm1::event(QEvent* event)
{
    if (event->type() != QEvent::StatusTip)
        return QMainWindow::event(event);
    qzStb->ShowHint(static_cast<QStatusTipEvent*>(event)->tip());
    return true;
}

void TForm1::closeEvent(QCloseEvent* event)
{
    // All are asked before the first one closes.
    const std::vector<TForm2*> open = documents;
    // One refusal keeps the whole window open with its documents. The loops use a copy of the
    // list, since Forget erases from the original.
    if (!std::ranges::all_of(open, &TForm2::FormCloseQuery))
        return event->ignore();
    for (TForm2* document : open) {
        // The user has already answered for this document, so it must not count as changed when it
        // closes.
        document->docchanged = false;
        document->close();
    }
}

QAction* TForm1::Item(const QString& name) const
{
    return menus->Item(name);
}

// Brings the items up to date before it hands out the menu, so the caller can show it at once.
QMenu* TForm1::PopupMenu(const QString& name)
{
    QMenu* const menu = menus->Menu(name);
    UpdateMenus();
    return menu;
}

void TForm1::UpdateMenus()
{
    menus->Update([this](const QString& need) { return IsMet(*this, need); });
}

void TForm1::SetStatus(int index, const QString& text)
{
    qzStb->SetText(index, text);
}

void TForm1::ShowActivity(const QString& text)
{
    SetStatus(0, text);
    // Painted directly, since the work that follows may keep the event loop from running for a
    // while.
    qzStb->repaint();
}

void TForm1::ShowProgress(int max, int value)
{
    PBar->show();
    PBar->setMaximum(max);
    PBar->setValue(value);
    LetWindowsPaint();
}

void TForm1::ShowReady()
{
    PBar->hide();
    PBar->reset();
    SetStatus(0, "就绪");
}

// The progress callback holds a pointer to this window, which must therefore outlive the work.
TWork TForm1::Work()
{
    return {MachineThreads(), {}, [this](int max, int value) { ShowProgress(max, value); }};
}

// The clipboard's answer can change without any action in this program, which is why the
// constructor's last connection updates the menus on a clipboard change.
static const TNeeds needs{
    {"document", [](TForm1& main) { return main.ActiveDocument() != nullptr; }},
    {"clipboard", [](TForm1&) { return ClipboardHasPicture(); }},
};

// Dispatch enables the items of a menu that opens; nothing more is to do.
static const TCommands openers{
    [](TForm1&) {}, {"F1Click", "E1Click", "A3Click", "E2Click", "P1Click", "N10Click", "ToolButton24Click"}};

static void mnuWindowClick(TForm1& main)
{
    ListWindows(*main.PopupMenu("mnuWindow"), *main.Area);
}

// C1Click concerns the active document only, while C2Click closes the main window and so goes
// through closeEvent.
static const TCommands commands{
    {"C1Click", OnDocument(&TForm2::close)},
    {"C2Click", &TForm1::close},
    {"N18Click", [](TForm1& main) { main.Area->cascadeSubWindows(); }},
    {"H1Click", [](TForm1& main) { TileWindows(*main.Area, Qt::Horizontal); }},
    {"V2Click", [](TForm1& main) { TileWindows(*main.Area, Qt::Vertical); }},
    {"A5Click", [](TForm1& main) { ArrangeIcons(*main.Area); }},
    {"mnuWindowClick", mnuWindowClick},
};
}
