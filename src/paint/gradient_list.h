#pragma once
// The gradients to choose from: the shipped Colors.ini, then the user's own.

#include "platform/colors.h"
#include "ui/registry.h"

#include <QPixmap>

#include <optional>
#include <vector>

namespace kvimage
{
class TForm1;

using TGradient = std::vector<TColorListRcd>;

std::vector<TGradient> ReadGradients(const QString& file);
std::vector<TGradient> StoredGradients();
QPixmap GradientPicture(const TGradient& stops, int width, int height);

// Fills the list of the option bar, also after a gradient was added.
void LoadJbColors(TForm1& main);
// An option: a list with a button of its own drops down in place of that of the box.
void UseColorLV(TForm1& main);

// The gradient editor adds itself here as "TForm17". It answers -1 after adding a gradient to the user's
// file, else the section there that holds the same one already; nothing when it was cancelled.
using TGradientEditor = TRegistry<TForm1, std::optional<int>>;
}
