#pragma once

namespace kvimage
{
class TForm1;

// Opens TForm14 on the current layer. There is no undo step.
void EditLayerProperties(TForm1& main);
}
