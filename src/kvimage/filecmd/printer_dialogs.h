#pragma once
// The two dialogs in which the user chooses the printer and its paper.

class QString;
class QWidget;

namespace kvimage
{
// Printer, paper and direction, before the page is laid out.
void SetUpPrinter(QWidget* parent);
// The last dialog before a job, with the number of copies. `selection` offers to print only the selection.
// Returns false when the user cancels.
bool ConfirmPrinting(QWidget* parent, const QString& title, bool selection);
}
