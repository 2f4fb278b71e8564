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

void RunHandler(TForm1& main, QAction& item); // shows the item's help tip first, when one is due

// Conditions that enable items, named by the words in the last column of menus.tsv:
//     static const TNeeds needs{{"undo", [](TForm1& main) { return ...; }}};
using TNeeds = TRegistry<TForm1, bool>;

// Start-up work. It runs in the order of the numbers when the main window is first shown, with the text on
// the splash screen: static const TStartStep brushes{40, "正在调入画笔样式...", LoadBrushes};
struct TStartStep
{
    TStartStep(int order, const char* text, THandler load);
};
void RunStartSteps(TForm1& main, const std::function<void(const QString& text)>& show);

// Call it before changing pixels. Shows a message and returns false for an adjustment layer.
bool CanSetLayerEff(TForm1& main, int LayerID);

// What a command changes, and so what is refreshed after it. Combine them with |.
enum TChanged : unsigned
{
    chPixels = 1,    // the current layer's pixels, alpha, mask, place or style; its effects are rebuilt
    chStack = 2,     // which layers exist, their order or names, or several layers; no effects are rebuilt
    chSelection = 4, // the selection
    chCanvas = 8,    // the size or the resolution; includes chStack and chSelection
    chStyles = 16    // the styles of any layers, with their effects; the selected layers stay
};
// Recomposes, repaints and updates the palettes. It leaves the changed mark alone, so previews can use it.
void ShowChanges(TForm2& document, unsigned changes);

struct TCommandRun
{
    unsigned Changes = chPixels;
    QString Failure = QStringLiteral("处理图像失败！"); // shown when the work returns false; may be empty
    QString Status = QStringLiteral("正在处理图像...");
};

// The work throws this to fail with another message than the command's. Without a text it is a cancellation.
struct TCommandFailed
{
    QString Message = {};
};

// Runs a change of the active document as a transaction: BeforeCommand, busy cursor and status text, the
// work, the changed mark and the refresh. The work records its undo steps, each before its change (an added
// layer after it):
//     RunCommand(main, {.Changes = chCanvas, .Failure = "缩放图像失败！"}, [&](TForm2& document) {
//         document.AddFileChangeHistory("图像尺寸");
//         return document.qzImg->ZoomImage(width, height, method);
//     });
// When the work returns false or throws, all its steps are undone and forgotten, redo stays possible and the
// message is shown ("内存不足" for std::bad_alloc). Returns whether it succeeded; false without a document.
bool RunCommand(TForm1& main, const TCommandRun& run, const std::function<bool(TForm2& document)>& work);

// For a command that checks or asks before it runs: BeforeCommand, then the active document or null.
TForm2* CommandDocument(TForm1& main);
}
