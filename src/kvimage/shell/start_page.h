#pragma once

class QWidget;

namespace kvimage
{
class TForm1;

// The editor's start page: its links run commands and open pictures, its title may announce an update.
QWidget* MakeStartPage(QWidget* parent, TForm1& main);
}
