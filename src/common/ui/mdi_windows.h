#pragma once
// The Window menu of both programs.

#include <QMdiArea>

// Horizontal: rows of the full width. Vertical: columns.
void TileWindows(QMdiArea& area, Qt::Orientation orientation);
// Minimised windows stand along the lower edge.
void ArrangeIcons(QMdiArea& area);
// One item for each window at the end of the menu, in place of those from the last call.
void ListWindows(QMenu& menu, QMdiArea& area);
