#pragma once
// The document windows of both programs and their Window menu.

#include <QMdiArea>
#include <QMdiSubWindow>

class TFileWindow : public QMdiSubWindow
{
public:
    // Where the document's file is; empty while it has none.
    const QString& File() const { return file; }
    // The path of the file, or the name of a document without one.
    const QString& Caption() const { return caption; }
    void SetFile(QString path); // by value, since it may be File()
    void SetUnnamed(QString text);

private:
    QString file, caption;
};

// Horizontal: rows of the full width. Vertical: columns.
void TileWindows(QMdiArea& area, Qt::Orientation orientation);
// Lines up the minimised windows along the lower edge.
void ArrangeIcons(QMdiArea& area);
// One item for each window at the end of the menu, in place of those from the last call.
void ListWindows(QMenu& menu, QMdiArea& area);
