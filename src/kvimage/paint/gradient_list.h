#pragma once
// Lists of the gradients to choose from. Entry 0 is "新建渐变色...", entry 1 runs from the background to the
// foreground colour, and the stored gradients follow.

#include "formats/gradient_file.h"
#include "ui/registry.h"

#include <QPixmap>

class QComboBox;

namespace kvimage
{
class TForm1;

constexpr int NewGradientEntry = 0, ToolboxGradientEntry = 1, FirstStoredEntry = 2;

QPixmap GradientPicture(const TGradient& stops, int width, int height);

// Makes a drop-down list a list of gradients, with the first stored one chosen. Entry 0 opens the editor;
// then the gradient made there is chosen, or entry 1. `chosen` runs after every choice of the user.
void MakeGradientList(TForm1& main, QComboBox& list, const std::function<void()>& chosen = {});
// Fills in the entries only. The chosen gradient stays chosen, or entry 1 when it is gone.
void FillGradientList(QComboBox& list);
// Adds a last entry, which stays until the list is filled again.
void AddGradientEntry(QComboBox& list, const TGradient& gradient);
// The chosen stored gradient; none for entries 0 and 1.
std::optional<TGradient> ChosenGradient(const QComboBox& list);
// The entry of a stored gradient, else -1.
int GradientEntry(const QComboBox& list, const TGradient& gradient);

// Fills all such lists again, after the user's file has changed.
void LoadJbColors();
// An option of qzimage.ini: the option bar's gradients drop down as a list with a button of its own.
void UseColorLV(TForm1& main);
bool UsesColorLV(const TForm1& main);

// The gradient editor adds itself here as "TForm17". It returns -1 after adding a gradient to the user's
// file, else the section there that holds the same one already; nothing when it was cancelled.
using TGradientEditor = TRegistry<TForm1, std::optional<int>>;
}
