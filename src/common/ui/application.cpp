/*
 * Sets up the look and behaviour shared through TApplication, then supplies two window helpers.
 * Construction runs in a fixed order: a check for a desktop, Qt's own start under a temporarily
 * changed environment, then title, icon, style, palette, font, style sheet and translation. From
 * then on events pass through notify, where an exception becomes a message box instead of reaching
 * Qt. CloseAtLogout uses ComeToFront so that the question about unsaved work is seen before the
 * session ends.
 */
#include "ui/application.h"

#include "ui/flat_style.h"
#include "ui/icons.h"
#include "ui/message.h"
#include "ui/window_manager.h"

#include <QLibraryInfo>
#include <QSessionManager>
#include <QTimer>
#include <QTranslator>
#include <QWidget>

#include <cstdio>
#include <cstdlib>

static QPalette Colors()
{
    // The constructor derives the remaining roles from this one colour, which also becomes the
    // window colour. The calls below replace those that should differ.
    QPalette colors(QColor(0xF1, 0xF3, 0xF5));
    colors.setColor(QPalette::WindowText, QColor(0x2B, 0x33, 0x3B));
    colors.setColor(QPalette::Text, QColor(0x2B, 0x33, 0x3B));
    colors.setColor(QPalette::ButtonText, QColor(0x2B, 0x33, 0x3B));
    colors.setColor(QPalette::Base, Qt::white);
    colors.setColor(QPalette::Button, QColor(0xF5, 0xF7, 0xF9));
    colors.setColor(QPalette::Mid, QColor(0xC3, 0xCA, 0xD1));
    colors.setColor(QPalette::Highlight, QColor(0x2F, 0x80, 0xD0));
    colors.setColor(QPalette::HighlightedText, Qt::white);
    colors.setColor(QPalette::ToolTipBase, QColor(0xFF, 0xFB, 0xE6));
    colors.setColor(QPalette::ToolTipText, QColor(0x33, 0x3B, 0x44));
    colors.setColor(QPalette::Link, QColor(0x1F, 0x6F, 0xC4));
    // setColor without a group writes to all groups, so the Disabled entries must come after the
    // general ones or be overwritten. A disabled field takes the window colour, #F1F3F5, instead
    // of white.
    colors.setColor(QPalette::Disabled, QPalette::Base, colors.color(QPalette::Window));
    for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
        colors.setColor(QPalette::Disabled, role, QColor(0x9A, 0xA3, 0xAC));
    return colors;
}

// Compact, so that everything fits on a screen of 1366 x 768.
static const char* const Style = R"(
QToolBar { border: 0; border-bottom: 1px solid #D5DAE0; padding: 1px 4px; spacing: 1px; }
QDialogButtonBox { dialogbuttonbox-buttons-have-icons: 0; button-layout: 0; }
QDialog QProgressBar { max-height: 6px; border: 0; border-radius: 3px; background: #DCE1E6; color: transparent; }
QDialog QProgressBar::chunk { border-radius: 3px; background: #2F80D0; }
QMenuBar { background: #F1F3F5; }
QDockWidget QTabBar::tab { padding: 3px 6px; border: 0; border-bottom: 2px solid transparent; }
QDockWidget QTabBar::tab:selected { border-bottom-color: #2F80D0; }
QDockWidget QTabBar::tab:hover { background: #E3E8EC; }
QDockWidget QTabWidget::pane { border: 0; }
QWidget#PaletteTitle { background: #E3E7EB; }
QWidget#Panel16 { background: #F1F3F5; border: solid #B5BEC7; border-width: 0 1px 1px 0; }
QWidget#Panel20 { background: #FFFFFF; border: 1px solid #B5BEC7; border-radius: 3px; }
QStatusBar { border-top: 1px solid #D5DAE0; }
QStatusBar::item { border: 0; }
)";

namespace
{
// The environment in which Qt starts. Programs started from here see the user's own again.
class TStartEnvironment
{
public:
    // The platform is chosen here only if the user has not chosen one and an X display exists. Qt
    // tries the names in the order of the list, so Wayland is used only when xcb fails to start.
    TStartEnvironment()
    {
        // Wayland lets no program place or raise its windows or capture the screen.
        if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM") && !qEnvironmentVariableIsEmpty("DISPLAY"))
            Set("QT_QPA_PLATFORM", "xcb;wayland");
        // On GTK desktops Enter would press the focused control instead of OK, on KDE menus would be larger.
        Set("XDG_CURRENT_DESKTOP", "none");
        Set("QT_QPA_PLATFORMTHEME", "");
    }
    ~TStartEnvironment()
    {
        // A variable that was not set is removed again, since an empty one is not the same to a
        // program that merely tests for its presence.
        for (const auto& [name, value] : before)
            value.isNull() ? qunsetenv(name) : qputenv(name, value);
    }
    Q_DISABLE_COPY_MOVE(TStartEnvironment)
    int& For(int& argc) const { return argc; }

private:
    void Set(const char* name, const char* value)
    {
        // The old value must be saved before it is overwritten. Each name is set once at most, so
        // the order of restoring does not matter.
        before.emplace_back(name, qgetenv(name));
        qputenv(name, value);
    }
    std::vector<std::pair<const char*, QByteArray>> before; // null for a variable that was not set
};
}

// Without a desktop, Qt would abort and advise to install the program anew.
static int& RequireDesktop(int& argc)
{
    // QT_QPA_PLATFORM counts too: a user who names a platform such as offscreen needs no display.
    if (qEnvironmentVariableIsEmpty("DISPLAY") && qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY") &&
        qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM")) {
        std::fputs("需要在图形桌面中运行。\n", stderr);
        std::exit(1);
    }
    // The same reference goes on to QApplication, which requires argc to stay valid for as long as
    // it lives. A copy would not do.
    return argc;
}

QString TApplication::Title;

// The temporary TStartEnvironment lives until the base class initialiser is complete. The changed
// variables are therefore in force while QApplication starts and restored before the body below
// runs.
TApplication::TApplication(int& argc, char** argv, const QString& title, const QString& name)
    : QApplication(TStartEnvironment().For(RequireDesktop(argc)), argv)
{
    Title = title;
    setApplicationName(name);
    QLocale::setDefault(QLocale(QLocale::Chinese, QLocale::China));
    setWindowIcon(Icon(name));
    setStyle(new TFlatStyle);
    setPalette(Colors());
    QFont font("Noto Sans CJK SC");
    // A size in pixels does not grow with the desktop's font resolution, so the text keeps its
    // proportion to the pixel measures in Style.
    font.setPixelSize(12);
    setFont(font);
    setStyleSheet(Style);

    // The application owns the translator. If the file cannot be loaded, Qt's own texts stay
    // untranslated and the program runs on.
    auto* texts = new QTranslator(this);
    if (texts->load("qtbase_zh_CN", QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        installTranslator(texts);
}

bool TApplication::notify(QObject* receiver, QEvent* event)
{
    // std::bad_alloc derives from std::exception, so its handler has to come first. Only a
    // repeating timer is stopped there, because a single shot does not fire again by itself.
    try {
        return QApplication::notify(receiver, event);
    } catch (const std::bad_alloc&) {
        // One that plays a video would bring the message back as soon as it is closed.
        if (auto* const timer = qobject_cast<QTimer*>(receiver); timer && !timer->isSingleShot())
            timer->stop();
        ShowMessage(activeWindow(), "内存不足，操作没有完成。", QMessageBox::Warning);
    } catch (const std::exception& error) {
        ShowMessage(activeWindow(), QString::fromUtf8(error.what()), QMessageBox::Warning);
    }
    event->ignore(); // or a window would close though it could not ask about unsaved changes
    return false;
}

void CloseAtLogout(QWidget& main, const std::function<bool()>& unsaved)
{
    // With the window as context the connection ends when the window is destroyed, so the captured
    // reference cannot outlive it. The callback is copied into the lambda.
    QObject::connect(qApp, &QGuiApplication::commitDataRequest, &main,
                     [&main, unsaved](QSessionManager& session) {
                         // Returning without cancel lets the logout go on, either because nothing
                         // is unsaved or because the session manager permits no questions.
                         // Permission must be obtained before any dialog is shown.
                         if (!unsaved() || !session.allowsInteraction())
                             return;
                         ComeToFront(main);
                         // While a dialog is open, close is not even tried. Otherwise close
                         // returns false if the window refuses, and both cases cancel the logout.
                         // On success, release tells the session manager that the interaction is
                         // over.
                         if (QApplication::activeModalWidget() || !main.close())
                             session.cancel();
                         else
                             session.release();
                     });
}

void ComeToFront(QWidget& window)
{
    // Only the minimised bit is cleared, so a window that was maximised before comes back
    // maximised.
    window.setWindowState(window.windowState() & ~Qt::WindowMinimized);
    window.raise();
    window.activateWindow();
    AskForFocus(window);
}
