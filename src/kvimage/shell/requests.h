#pragma once
// What other programs ask of the editor through link/link.h. Each folder adds its own rows:
//     static const TMessages messages{{"101,2", OpenMailboxFile}}; // wParam and lParam
//     static const TMacros macros{{"CloseGIF", CloseGIF}, {"[openfile]", OpenFile}}; // tags in lower case

#include "link/exchange.h"
#include "ui/registry.h"

namespace kvimage
{
class TForm1;

struct TMessage
{
    TForm1& Main;
    QString& Mailbox;
};
using TMessages = TRegistry<TMessage, bool>; // true when it is done

struct TMacro
{
    TForm1& Main;
    QString Parameter; // of a tagged macro, without its brackets
};
using TMacros = TRegistry<TMacro, void>;

// 0 for a message that is unknown, has failed or is refused.
int OnCustomMessage(TForm1& main, int wParam, int lParam, QString& mailbox);
void QZIMAGE_DDEExecuteMacro(TForm1& main, const QString& macro);

// A command is at work, a modal dialog is open or a TRefuseRequests lives. Messages then answer 0 and macros
// are dropped, since they could take a document away from under the work.
bool IsEditorBusy();

// Refuses requests as long as it lives. It is a member of dialogs that are not modal but need their document.
class TRefuseRequests
{
public:
    TRefuseRequests() { ++count; }
    ~TRefuseRequests() { --count; }
    Q_DISABLE_COPY_MOVE(TRefuseRequests)

private:
    static inline int count = 0;
    friend bool IsEditorBusy();
};

// The file that the command line has opened; the first "[openfile]" for it opens nothing.
inline QString cmdln;
}
