/*
 * Sets up language, font and icon once, then passes each event through notify, where a standard
 * exception thrown by a handler ends in a message box.
 */
#include "ui/application.h"

#include "ui/icons.h"
#include "ui/message.h"

#include <QFont>
#include <QLibraryInfo>
#include <QLocale>
#include <QTranslator>

TApplication::TApplication(int& argc, char** argv, const QString& title, const QString& icon)
    : QApplication(argc, argv)
{
    setApplicationName(title);
    QLocale::setDefault(QLocale(QLocale::Chinese, QLocale::China));
    auto* texts = new QTranslator(this); // of the standard buttons and dialogs
    if (texts->load("qtbase_zh_CN", QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        installTranslator(texts);
    setFont(QFont("Noto Sans CJK SC", 9));
    setWindowIcon(Icon(icon));
}

bool TApplication::notify(QObject* receiver, QEvent* event)
{
    try {
        // Running out of memory is caught first, since std::bad_alloc is itself a std::exception
        // and would otherwise show its own text.
        return QApplication::notify(receiver, event);
    } catch (const std::bad_alloc&) {
        ShowMessage(activeWindow(), "内存不足。", QMessageBox::Critical);
    } catch (const std::exception& error) {
        ShowMessage(activeWindow(), QString::fromUtf8(error.what()), QMessageBox::Critical);
    }
    // The event that failed counts as handled.
    return true;
}
