/*
 * Keeps the path and title of a document window in step, tiles or lines up the windows of an area,
 * and lists them in a menu. Tiling takes the windows that are neither minimised nor hidden, lining
 * up takes the minimised ones. Titles escape Qt's mark "[*]", and the menu undoes this.
 */
#include "ui/mdi_windows.h"

#include <QMenu>

void TFileWindow::SetFile(QString path)
{
    // This empties file, so the path is stored only afterwards.
    SetUnnamed(path);
    file = std::move(path);
}

void TFileWindow::SetUnnamed(QString text)
{
    file.clear();
    caption = std::move(text);
    setWindowTitle(QString(caption).replace("[*]", "[*][*]"));
}

void TileWindows(QMdiArea& area, Qt::Orientation orientation)
{
    QList<QMdiSubWindow*> windows = area.subWindowList();
    windows.removeIf([](QMdiSubWindow* window) { return window->isMinimized() || window->isHidden(); });
    const bool rows = orientation == Qt::Horizontal;
    const int count = int(windows.size());
    const QSize space = area.viewport()->size();
    for (int i = 0; i < count; i++) {
        // Both edges come from the same formula, so rounding leaves no gap: 100 pixels for 3
        // windows give the edges 0, 33, 66 and 100.
        const int from = (rows ? space.height() : space.width()) * i / count;
        const int to = (rows ? space.height() : space.width()) * (i + 1) / count;
        windows[i]->showNormal();
        windows[i]->setGeometry(rows ? QRect(0, from, space.width(), to - from)
                                     : QRect(from, 0, to - from, space.height()));
    }
}

void ArrangeIcons(QMdiArea& area)
{
    const QSize space = area.viewport()->size();
    int x = 0, y = space.height();
    for (QMdiSubWindow* window : area.subWindowList()) {
        if (!window->isMinimized())
            continue;
        if (x > 0 && x + window->width() > space.width()) {
            x = 0;
            y -= window->height();
        }
        window->move(x, y - window->height());
        x += window->width();
    }
}

void ListWindows(QMenu& menu, QMdiArea& area)
{
    // Items made below carry data; those without it stay.
    for (QAction* item : menu.actions())
        if (item->data().isValid())
            delete item;
    for (QMdiSubWindow* window : area.subWindowList()) {
        QAction* item = menu.addAction(window->windowTitle().replace("[*][*]", "[*]").replace('&', "&&"));
        item->setData(true);
        item->setCheckable(true);
        item->setChecked(window == area.currentSubWindow());
        // With the window as context, the connection ends when the window is destroyed.
        QObject::connect(item, &QAction::triggered, window,
                         [&area, window] { area.setActiveSubWindow(window); });
    }
}
