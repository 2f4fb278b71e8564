#pragma once
// Menus find their handlers by name. Each folder adds its own:
//     static const TCommands commands{{"N30Click", N30Click}, {"N31Click", N31Click}};
// with void N30Click(TForm1& main). An item without a handler is disabled. A submenu's handler runs when it
// opens.

#include "ui/dispatch.h"

namespace kvimage
{
class TForm1;
class TForm2;

using TCommands = TRegistry<TForm1, void>;
using THandler = TCommands::TFunction;

// Null when nobody has added the name.
const THandler* FindCommand(const QString& name);

void RunHandler(TForm1& main, QAction& item); // after its help tip, when one is due

// What an item needs to be enabled, by the words in the last column of menus.tsv:
//     static const TNeeds needs{{"undo", [](TForm1& main) { return ...; }}};
using TNeeds = TRegistry<TForm1, bool>;

// What a folder loads once, when the main window is first shown, in the order of the numbers. The text is for
// the user: static const TStartStep brushes{40, "正在调入画笔样式...", LoadBrushes};
struct TStartStep
{
    TStartStep(int order, const char* text, THandler load);
};
void RunStartSteps(TForm1& main, const std::function<void(const QString& text)>& show);

// What changes pixels asks first: an adjustment layer has none, which the user is told.
bool CanSetLayerEff(TForm1& main, int LayerID);

// What every command that changes a document shares: takes the active document once, records the undo step,
// sets the busy cursor and the status text, runs the work and refreshes. Cursor, status and flags come back
// on every way out. Does nothing without a document. The work answers whether it changed something.
struct TCommandRun
{
    QString Status = QStringLiteral("正在处理图像...");
    std::function<void(TForm2& document)> Record = {}; // the undo step, before the change
    bool Refresh = true;                               // the current layer, see TForm2::UpdateLayerChange
};
bool RunCommand(TForm1& main, const TCommandRun& run, const std::function<bool(TForm2& document)>& work);
}
