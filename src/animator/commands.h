#pragma once
// Menu items find their handlers by the name in menus.tsv, and what they need to be enabled by its last
// column.
//     static const TCommands commands{{"N1Click", N1Click}};      void N1Click(TForm1& main)
//     static const TNeeds needs{{"document", HasDocument}};       bool HasDocument(TForm1& main)

#include "ui/dispatch.h"

namespace kvatmake
{
class TForm1;
using TCommands = TRegistry<TForm1, void>;
using TNeeds = TRegistry<TForm1, bool>;
}
