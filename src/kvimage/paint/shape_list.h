#pragma once
// The shapes that the option bar offers to the custom-shape selection. The choice is TToolOptions::ShapeFile.

#include <QString>

namespace kvimage
{
class TForm1;

// Call it after saving a shape into a category ("" for none): a list that shows this category is reloaded.
void loadShapelst(TForm1& main, const QString& category);
}
