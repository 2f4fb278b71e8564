#pragma once
// Menu items find their handlers by the name in menus.tsv, and what they need to be enabled by its last
// column. A command on the active animation reads like this:
//     static void N11Click(TForm2& document)
//     {
//         ChangeAnimation(document, [](TAnimation& amn) { amn.AddBehindSelected(..., 50); });
//     }
//     static const TCommands commands{{"N11Click", OnDocument(N11Click)}};

#include "animator/document_window.h"
#include "animator/main_window.h"
#include "ui/dispatch.h"

class QLineEdit;

namespace kvatmake
{
using TCommands = TRegistry<TForm1, void>;
using TNeeds = TRegistry<TForm1, bool>;

// A handler that does nothing without a document.
TCommands::TFunction OnDocument(std::function<void(TForm2& document)> handler);

const QString Processing = "正在处理...";

// Works under the busy cursor and the status text. An exception ends as an error box and gives false.
bool Perform(TForm1& main, const QString& status, const std::function<void()>& work);

// Performs the work on a copy; meanwhile document.Amn still holds the frames as they were. On success all
// frames that the work did not change play as before (KeepPlaying); it records the snapshot, takes the copy,
// marks the document changed and refreshes all. When the copy is still the same, it only takes the selection.
// On failure nothing has changed.
bool ChangeAnimation(TForm2& document, const std::function<void(TAnimation& amn)>& work,
                     const QString& status = Processing);

// Convert a delay in hundredths to a text in seconds and back; halves go to even. A longer one than MostStop
// is cut to that. Empty if it is no number.
QString DelayText(int delay);
std::optional<int> DelayOf(const QString& seconds);
// The same for the OK button of a dialog, with an error box and the focus on a text that is no number.
std::optional<int> CheckedDelay(QLineEdit& edit);
}
