#pragma once
// The shapes that the option bar offers to the custom-shape selection. The choice is TToolOptions::ShapeFile.

#include <QString>

namespace kvimage
{
class TForm1;

// After a shape was saved into a category ("" for none): lists it anew if it is the one that is shown.
void loadShapelst(TForm1& main, const QString& category);
}
