/*
 * Creates the document windows in the MDI area and lists them; the area holds the list, and a
 * closed window deletes itself.
 */
#include "docwindow/document_window.h"
#include "shell/layers_palette.h"
#include "shell/navigator.h"
#include "shell/state.h"

#include <QMdiArea>

namespace kvimage
{
TForm2* TForm1::ActiveDocument() const
{
    // The area may not exist yet. The cast relies on its holding TForm2 windows alone.
    return state->area ? static_cast<TForm2*>(state->area->currentSubWindow()) : nullptr;
}

std::vector<TForm2*> TForm1::Documents() const
{
    std::vector<TForm2*> documents;
    for (QMdiSubWindow* window : state->area->subWindowList())
        documents.push_back(static_cast<TForm2*>(window));
    return documents;
}

TForm2* TForm1::NewDocument()
{
    auto* document = new TForm2(*this);
    document->DocID = ++state->documentcount;
    document->setAttribute(Qt::WA_DeleteOnClose);
    state->area->addSubWindow(document);
    // When destroyed is sent, the TForm2 part is already gone, so the pointer serves only as a
    // key.
    connect(document, &QObject::destroyed, this, [this, document] {
        state->layers->Forget(document);
        state->update.start();
    });
    state->update.start();
    return document;
}
}
