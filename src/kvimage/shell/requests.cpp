/*
 * Answers requests from other programs by looking them up in two registries, one for numbered
 * messages and one for text macros. A handler runs only when the editor is not busy; the static
 * tables at the end add the rows for the window itself.
 */
#include "shell/requests.h"

#include "shell/main_window.h"
#include "ui/application.h"
#include "ui/dispatch.h"

#include <QApplication>
#include <QRegularExpression>

namespace kvimage
{
bool IsEditorBusy()
{
    return CommandSender() || QApplication::overrideCursor() || QApplication::activeModalWidget() ||
           TRefuseRequests::count > 0;
}

int OnCustomMessage(TForm1& main, int wParam, int lParam, QString& mailbox)
{
    const auto* const handler = TMessages::Find(QString("%1,%2").arg(wParam).arg(lParam));
    TMessage message{main, mailbox};
    return handler && !IsEditorBusy() && (*handler)(message) ? MessageDone : 0;
}

void QZIMAGE_DDEExecuteMacro(TForm1& main, const QString& text)
{
    const QString line = text.section(QRegularExpression("[\r\n]"), 0, 0);
    // For "[openfile](a.bmp)" the tag is 10 characters long and the parameter is the 5 characters
    // from position 11, "a.bmp". Without a tag the whole line is looked up as it stands.
    const qsizetype tag = line.indexOf(']') + 1;
    const auto* const handler = TMacros::Find(tag > 0 ? line.left(tag).toLower() : line);
    TMacro macro{main, line.mid(tag + 1, line.size() - tag - 2)};
    if (handler && !IsEditorBusy())
        (*handler)(macro);
}

// This message asks for the handle of the mailbox. There is only one, so any number but 0 serves.
static const TMessages messages{{"101,1", [](TMessage&) { return true; }}};

static const TMacros macros{
    {"Window|Minimize", [](TMacro& macro) { macro.Main.showMinimized(); }},
    {"Window|Restore", [](TMacro& macro) { ComeToFront(macro.Main); }},
    {"Edit|Paste", [](TMacro& macro) { macro.Main.RunItem("P2"); }},
    {"Edit|Copy", [](TMacro& macro) { macro.Main.RunItem("C3"); }},
    {"Exit", [](TMacro& macro) { macro.Main.close(); }},
};
}
