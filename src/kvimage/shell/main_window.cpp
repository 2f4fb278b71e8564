/*
 * Builds the main window and ties its bars, palettes and document area together. The constructor
 * creates the parts, the first show restores settings and runs the start steps, and closing asks
 * about the documents before it stores the settings. UpdateMenus brings the items in line with the
 * active document; many events only start the `update` timer, so that a burst of them ends in one
 * pass. Size changes and docked palettes lead to ArrangeColumn, which divides the height of the
 * palette column.
 */
#include "docwindow/document_window.h"
#include "docwindow/tool_codes.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "shell/color_table.h"
#include "shell/commands.h"
#include "shell/layers_palette.h"
#include "shell/mask_thumbnail.h"
#include "shell/navigator.h"
#include "shell/option_bar.h"
#include "shell/start_page.h"
#include "shell/state.h"
#include "shell/toolbox.h"
#include "text3d/text_layers.h"
#include "ui/balloon_tip.h"
#include "ui/controls.h"
#include "ui/icons.h"
#include "ui/mime.h"
#include "ui/status_bar.h"

#include <QApplication>
#include <QCloseEvent>
#include <QFileInfo>
#include <QMdiArea>
#include <QMenu>
#include <QMenuBar>
#include <QMimeData>
#include <QProgressBar>
#include <QScreen>
#include <QThread>
#include <QToolBar>

namespace kvimage
{
constexpr int NavigatorHeight = 175, ColorsHeight = 135;
constexpr int LowScreen = 600; // below it the column has no room for the layers

// Set at the start of the constructor and cleared at the end of the destructor. MainWindow() may
// be called only between the two.
static TForm1* mainwindow = nullptr;

TForm1& MainWindow()
{
    return *mainwindow;
}

TForm1::TState::TState(TForm1& main)
    : menus(main, ":/shell/menus.tsv", FindCommand, [&main](QAction& item) { RunHandler(main, item); })
{
    // No interval is set, so the timer fires once when control returns to the event loop. Several
    // starts within one event lead to a single UpdateMenus.
    update.setSingleShot(true);
    connect(&update, &QTimer::timeout, &main, &TForm1::UpdateMenus);
}

// Stores settings about this computer and this installation, for documents and for other programs.
static void PublishSettings()
{
    const auto Keep = [](const char* section, const char* name, const QString& value) {
        // Writes only a value that differs from the stored one, so an ordinary start leaves the
        // settings untouched.
        if (RegReadStr(section, name, {}) != value)
            RegWriteStr(section, name, value);
    };
    const int processors = QThread::idealThreadCount();
    if (processors > 1)
        Keep("Application", "ThreadCount", QString::number(processors));
    else
        Keep("Application", "UseThread", "0");
    // Where other programs find this one and its content.
    Keep("Path", "AppEXE", QCoreApplication::applicationFilePath());
    for (const char* folder : {"Effect", "Custom", "PlugIn", "PenStyle", "Mask", "Image"})
        Keep("Path", folder, ProgramPath() + folder + '/');
}

TForm1::TForm1() : state(new TState(*this))
{
    mainwindow = this;
    TrimTextLayer = true;
    setObjectName("TForm1");
    setWindowTitle(EditorCaption);
    setAcceptDrops(true);
    ToolTipHidden = Setting("Application", "HideToolTip", 0) != 0;

    setDockOptions({}); // palettes stand above each other, never on tabs

    state->area = new QMdiArea(this);
    state->area->setBackground(palette().color(QPalette::Mid));
    state->area->setActivationOrder(QMdiArea::ActivationHistoryOrder);
    setCentralWidget(state->area);
    // The window is null when no document is active any more; then only the menus need an update.
    // The cast requires that the area holds nothing but TForm2 windows.
    connect(state->area, &QMdiArea::subWindowActivated, this, [this](QMdiSubWindow* window) {
        if (window)
            static_cast<TForm2*>(window)->FormActivate();
        state->update.start();
    });

    MakeBars();
    MakePalettes();
    state->start = MakeStartPage(state->area->viewport(), *this);
    // Needs the navigator, the layers palette and the start page, so it comes after they are made.
    // The event filter below also uses parts created above.
    UpdateMenus();
    qApp->installEventFilter(this);
    resize(1280, 760);
}

TForm1::~TForm1()
{
    // Taken out first, so that the events sent while the documents are deleted no longer reach
    // eventFilter.
    qApp->removeEventFilter(this);
    // Documents refer to the palettes, also closed ones that still wait to be deleted.
    qDeleteAll(state->area->findChildren<QMdiSubWindow*>());
    // Cleared last, so that MainWindow() still works while the documents are deleted.
    mainwindow = nullptr;
}

void TForm1::MakeBars()
{
    state->menus.Fill(*menuBar(), "MainMenu1");
    // A popup menu can open before the timer has fired, so its items are updated right before it
    // appears.
    for (const char* name : {"PopupMenu1", "PopupMenu2", "PopupMenu3", "PopupMenu4", "PopupMenu5",
                             "PopupMenu6", "PopupMenu7", "PopupMenu9"})
        connect(PopupMenu(name), &QMenu::aboutToShow, this, &TForm1::UpdateMenus);

    const auto AddBar = [this](const char* name, const char* caption) {
        auto* bar = Named(new QToolBar(caption, this), name);
        bar->setMovable(false);
        bar->setContextMenuPolicy(Qt::PreventContextMenu);
        addToolBar(bar);
        return bar;
    };
    state->ToolBar1 = AddBar("ToolBar1", "工具栏");
    state->ToolBar1->setIconSize({22, 22});
    state->menus.Fill(*state->ToolBar1, "ToolBar1");
    // The settings name the buttons by position, counted from 0: Button3 is the fourth action of
    // the bar. A new action in the middle would shift the stored choices.
    const QList<QAction*> buttons = state->ToolBar1->actions();
    for (int i = 0; i < buttons.size(); i++)
        buttons[i]->setVisible(Setting("ToolBar", QString("Button%1").arg(i), buttons[i]->isVisible()) != 0);
    for (const char* name : {"ToolButton14", "ToolButton4", "ToolButton30"})
        Item(name)->setVisible(false); // scanner and camera, whatever the user chose in the last run

    addToolBarBreak();
    state->options = new TOptionBar(*this);
    AddBar("OptionBar", "工具选项")->addWidget(state->options);

    state->Ads = Named(new TqzStatusBar(this, {300, 180, 300}), "Ads");
    setStatusBar(state->Ads);
    state->ProBar1 = Named(new QProgressBar(state->Ads), "ProBar1");
    state->ProBar1->setFixedSize(227, 14);
    state->ProBar1->setTextVisible(false);
    state->ProBar1->hide();
    state->Ads->addPermanentWidget(state->ProBar1);
    SetStatus(0, "就绪");
}

static void FloatInCorner(TPaletteWindow& palette, int width)
{
    // On a screen of 1920 x 1080 at the origin, a palette 200 wide is placed at x = 1920 - 200 - 6
    // = 1714 and y = 1080 - 300 - 30 = 750.
    constexpr int Height = 300, Right = 6, Below = 30;
    const QRect screen = palette.screen()->geometry();
    palette.setFloating(true);
    palette.setGeometry(screen.x() + screen.width() - width - Right,
                        screen.y() + screen.height() - Height - Below, width, Height);
    palette.show();
}

void TForm1::MakePalettes()
{
    state->tools = new TTools(*this);
    state->navigator = new TOpn(*this);
    state->colors = new TCor(*this);
    state->layers = new THistory(*this);
    state->mask = new TForm29(*this);
    // The palettes are found as children of this window, so a new one needs only to be created
    // with it as parent to be docked and connected here.
    for (TPaletteWindow* palette : findChildren<TPaletteWindow*>()) {
        addDockWidget(palette->Column, palette);
        // Both reactions below wait for the event loop, so that Qt has finished its own docking or
        // showing before the column is laid out again.
        connect(palette, &QDockWidget::topLevelChanged, this, [this](bool floating) {
            if (!floating)
                QTimer::singleShot(0, this, &TForm1::Redock);
        });
        connect(palette, &TPaletteWindow::Shown, this, [=, this] {
            if (!palette->isFloating())
                QTimer::singleShot(0, this, &TForm1::ArrangeColumn);
        });
    }
    connect(state->navigator, &TPaletteWindow::Shown, this, &TForm1::UpdateZoomBmp);
    // On a low screen the layers palette starts hidden. It appears floating in the corner, as wide
    // as the navigator, once the window has been painted for the first time.
    if (screen()->size().height() < LowScreen) {
        state->layers->hide();
        connect(this, &TForm1::Opened, this,
                [this] { FloatInCorner(*state->layers, state->navigator->width()); });
    }

    // The items of the view menu follow the palettes.
    const auto Follow = [this](TPaletteWindow* palette, QStringList items) {
        // Hiding a palette unchecks all its items, since each stands for a page of the same
        // palette. The list is returned for the lookup by page number below.
        connect(palette, &TPaletteWindow::Hidden, this, [=, this] {
            for (const QString& item : items)
                Item(item)->setChecked(false);
        });
        return items;
    };
    Follow(state->tools, {"N18"});
    Follow(state->colors, {"N14"});
    // The position in each list is the page number, so the order must match the tabs: page 1 of
    // the layers palette checks M1.
    const QStringList pages = Follow(state->navigator, {"V2", "I2", "N126"});
    const QStringList lists = Follow(state->layers, {"L1", "M1", "P3"});
    connect(state->navigator, &TOpn::PageChanged, this,
            [=, this](int page) { Item(pages[page])->setChecked(true); });
    connect(state->layers, &THistory::PageChanged, this,
            [=, this](int page) { Item(lists[page])->setChecked(true); });
}

// Puts the docked palettes back in a fixed order, wherever the user dropped one: addDockWidget
// appends to the column, so adding them in turn gives navigator, colors, layers. Floating palettes
// are left alone.
void TForm1::Redock()
{
    for (TPaletteWindow* palette :
         std::initializer_list<TPaletteWindow*>{state->navigator, state->colors, state->layers})
        if (!palette->isFloating())
            addDockWidget(palette->Column, palette);
    ArrangeColumn();
}

void TForm1::ArrangeColumn()
{
    // The layers get what the other two leave: with an area 700 high, 700 - 175 - 135 = 390. For
    // an area of 310 or less the result would not be positive, which resizeDocks does not accept,
    // hence the lower limit of 1.
    const int rest = state->area->height() - NavigatorHeight - ColorsHeight;
    resizeDocks({state->navigator, state->colors, state->layers},
                {NavigatorHeight, ColorsHeight, std::max(1, rest)}, Qt::Vertical);
}

TTools& TForm1::Tools() const
{
    return *state->tools;
}
THistory& TForm1::LayersPalette() const
{
    return *state->layers;
}
TOpn& TForm1::Navigator() const
{
    return *state->navigator;
}
TCor& TForm1::ColorTable() const
{
    return *state->colors;
}
TForm29& TForm1::MaskThumbnail() const
{
    return *state->mask;
}
TOptionBar& TForm1::OptionBar() const
{
    return *state->options;
}

int TForm1::ToolCode() const
{
    return state->tools->ToolCode();
}
void TForm1::SetToolCode(int code)
{
    state->tools->SetToolCode(code);
}

TToolOptions TForm1::ToolOptions() const
{
    // The option bar supplies the settings of the current tool; the two colors belong to the
    // toolbox and are filled in here.
    TToolOptions options = state->options->Options(ToolCode());
    options.ForeColor = state->tools->ForeColor();
    options.BackColor = state->tools->BackColor();
    return options;
}

QAction* TForm1::Item(const QString& name) const
{
    return state->menus.Item(name);
}
QMenu* TForm1::PopupMenu(const QString& name) const
{
    return state->menus.Menu(name);
}

void TForm1::RunItem(const QString& name)
{
    if (QAction* item = Item(name)) {
        // An update may still be waiting in the timer. Without this call the item could be
        // triggered in an outdated state.
        UpdateMenus();
        item->trigger();
    }
}

QAction* TForm1::AddItem(const QString& menu, const QString& caption, const QString& handler, int tag,
                         QAction* before)
{
    return state->menus.Add(*PopupMenu(menu), caption, handler, tag, before);
}

void TForm1::Attach(QAbstractButton* button, const QString& item)
{
    // The signal reports only later changes, so the present state is copied first. The item must
    // exist.
    button->setEnabled(Item(item)->isEnabled());
    connect(Item(item), &QAction::enabledChanged, button, &QWidget::setEnabled);
    connect(button, &QAbstractButton::clicked, this, [this, item] { RunItem(item); });
}

// Ends what a tool has begun in the active document before a command works on it. If the transform
// tool is still chosen after that, the move tool replaces it.
void TForm1::BeforeCommand()
{
    TForm2* const document = ActiveDocument();
    if (!document)
        return;
    document->FinishTool();
    document->clearmvsh();
    if (ToolCode() == tcTransform)
        SetToolCode(tcMove);
}

void TForm1::UpdateMenus()
{
    // This pass makes a waiting one superfluous.
    state->update.stop();
    const TForm2* const document = ActiveDocument();
    state->menus.Update([this](const QString& need) { return IsMet(*this, need); });
    state->navigator->EnableControls(document);
    if (!document) {
        state->layers->Clear();
        // Otherwise the address of a closed document would remain, and a new document at the same
        // address would pass for the one already listed.
        state->listed = nullptr;
        SetStatus(1, {});
    }
    state->start->setVisible(!document);
}

void TForm1::RefHistoryEnabled()
{
    state->update.start();
}

bool TForm1::event(QEvent* event)
{
    if (event->type() == QEvent::StatusTip) {
        state->Ads->ShowHint(static_cast<QStatusTipEvent*>(event)->tip());
        // The event ends here, so QMainWindow does not also show the hint in its own way.
        return true;
    }
    // True for the first paint only. Opened is emitted from the event loop, after that paint has
    // been handled.
    if (event->type() == QEvent::Paint && !std::exchange(state->painted, true))
        QTimer::singleShot(0, this, &TForm1::Opened);
    return QMainWindow::event(event);
}

void TForm1::showEvent(QShowEvent* event)
{
    QMainWindow::showEvent(event);
    // Show events also arrive later, for example when a minimized window is restored, but the
    // first-time work must run once.
    if (!std::exchange(state->shown, true))
        FirstShow();
}

// Menu items that hold a setting while the window is open; SaveSettings stores it.
static const std::pair<const char*, const char*> CheckSettings[] = {
    {"PixelRuler", "N360"}, {"CMRuler", "N361"}, {"PercentRuler", "N362"}};

void TForm1::FirstShow()
{
    resizeDocks({state->navigator}, {state->navigator->minimumWidth()}, Qt::Horizontal);
    ArrangeColumn();
    state->tools->SetForeColor(Setting("Application", "ForeColor", clBlack));
    state->tools->SetBackColor(Setting("Application", "BackColor", clWhite));
    state->colors->Select(state->tools->ForeColor());
    for (const auto& [setting, item] : CheckSettings)
        Item(item)->setChecked(Setting("Application", setting, 0) != 0);
    // Settings that cannot be written must not stop the start, so the error is only logged.
    try {
        PublishSettings();
    } catch (const TSettingsError& error) {
        qWarning("%s", error.what()); // the editor works without them
    }

    // Comes last, when the colors and the checked items are already restored. The progress texts
    // go out through the Loading signal.
    RunStartSteps(*this, [this](const QString& text) { emit Loading(text); });
}

// Can throw TSettingsError, which closeEvent catches.
void TForm1::SaveSettings()
{
    RegWriteInt("Application", "ForeColor", state->tools->ForeColor());
    RegWriteInt("Application", "BackColor", state->tools->BackColor());
    for (const auto& [setting, item] : CheckSettings)
        RegWriteInt("Application", setting, Item(item)->isChecked());
    state->colors->SaveCustomColor();
}

void TForm1::closeEvent(QCloseEvent* event)
{
    // Ask about all documents before the first one closes.
    const std::vector<TForm2*> documents = Documents();
    // Hidden documents are not asked about. A single refusal cancels the closing while all
    // documents are still open.
    for (TForm2* document : documents)
        if (!document->isHidden() && !document->FormCloseQuery()) {
            event->ignore();
            return;
        }
    // The questions have been answered by now, so the mark is cleared before the windows close and
    // changes are not asked about a second time.
    for (TForm2* document : documents)
        document->docchanged = false;
    state->area->closeAllSubWindows();
    CloseBalloonTip();
    try {
        SaveSettings();
    } catch (const TSettingsError& error) {
        qWarning("%s", error.what()); // no reason to stay open
    }
    QMainWindow::closeEvent(event);
}

void TForm1::resizeEvent(QResizeEvent* event)
{
    // The base class comes first, so that ArrangeColumn works after its handling of the new size.
    QMainWindow::resizeEvent(event);
    ArrangeColumn();
    state->options->HideSelectionSize();
}

void TForm1::dragEnterEvent(QDragEnterEvent* event)
{
    // Accepts any drag with URLs; which of them are existing files is sorted out at the drop.
    if (event->mimeData()->hasUrls())
        event->acceptProposedAction();
}

void TForm1::dropEvent(QDropEvent* event)
{
    OpenFiles(ExistingFiles(*event->mimeData()));
}
}
