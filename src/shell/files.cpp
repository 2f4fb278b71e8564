/*
 * Gives TForm1::RemoveLayerAL an empty body: a call changes nothing, whatever the number.
 */
#include "shell/main_window.h"

namespace kvimage
{
void TForm1::RemoveLayerAL(int) {}
}
