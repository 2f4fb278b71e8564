#pragma once

#include <QMainWindow>

#include <memory>

class QMdiArea;
class TMenuTable;
class TqzStatusBar;

namespace kvatmake
{
// The main window: menus, tool bar, status bar and the animations between them.
class TForm1 : public QMainWindow
{
    Q_OBJECT
public:
    TForm1();
    ~TForm1() override;

    QAction* Item(const QString& name) const; // of a menu or the tool bar
    void UpdateMenus();                       // enables what the active document allows

    // Panel 0 activity, 1 size of the canvas.
    void SetStatus(int panel, const QString& text);
    void ShowActivity(const QString& text); // is painted at once and lets no event through
    void ShowReady();

    QMdiArea* const Area;

private:
    std::unique_ptr<TMenuTable> menus;
    TqzStatusBar* const qzStb;
};
}
