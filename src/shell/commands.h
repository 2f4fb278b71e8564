#pragma once
// Menus find their handlers by name. Each folder adds its own:
//     static const TCommands commands{{"N30Click", N30Click}, {"N31Click", N31Click}};
// with void N30Click(TForm1& main). An item without a handler is disabled.

#include <QString>

#include <functional>
#include <initializer_list>
#include <utility>

class QAction;

namespace kvimage
{
class TForm1;
class TForm2;

using THandler = std::function<void(TForm1& main)>;

struct TCommands
{
    TCommands(std::initializer_list<std::pair<const char*, THandler>> rows);
};

// Null when nobody has added the name.
const THandler* FindCommand(const QString& name);

// The menu item or tool button whose handler is running: its objectName, caption, Tag (property "Tag") and check.
// Null outside a command.
QAction* CommandSender();

// What every command that changes a document shares: takes the active document once, records the undo step, sets
// the busy cursor and the status text, runs the work and refreshes. Cursor, status and flags come back on every
// way out. Does nothing without a document. The work answers whether it changed something.
struct TCommandRun
{
    QString Status = QStringLiteral("正在处理图像...");
    std::function<void(TForm2& document)> Record; // the undo step, before the change
    bool Refresh = true;                          // the current layer, see TForm2::UpdateLayerChange
};
bool RunCommand(TForm1& main, const TCommandRun& run, const std::function<bool(TForm2& document)>& work);
}
