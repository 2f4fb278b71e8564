#pragma once

#include "animation/animation.h"

#include <QMainWindow>

#include <memory>

class QMdiArea;
class QProgressBar;
class TMenuTable;
class TqzStatusBar;

namespace kvatmake
{
class TForm2;
class TFramePanel;
class TFrameStrip;
class TRoundTrip;

// The main window: menus, tool bar, the animations, the frame strip with its panel, and the status bar.
class TForm1 : public QMainWindow
{
    Q_OBJECT
public:
    TForm1();
    ~TForm1() override;

    TForm2* ActiveDocument() const { return active; } // null without one
    const std::vector<TForm2*>& Documents() const { return documents; }
    // Opens an animation in a window of its own. Without a path it is untitled and counts as changed.
    TForm2& NewDocument(TAnimation amn, const QString& path = {});
    void Activate(TForm2& document);
    void Forget(TForm2& document); // it has closed
    // Fills the strip, the panel and the status bar from the active document.
    void ShowDocument();

    QAction* Item(const QString& name) const; // of a menu or the tool bar
    QMenu* PopupMenu(const QString& name);
    void UpdateMenus(); // enables what the active document allows

    // Panel 0 activity, 1 size of the canvas.
    void SetStatus(int panel, const QString& text);
    void ShowActivity(const QString& text); // painted at once
    void ShowProgress(int max, int value);  // also lets the windows paint
    void ShowReady();                       // also hides the progress bar
    TWork Work();                           // the machine's threads and the progress bar

    QMdiArea* const Area;
    const std::unique_ptr<TRoundTrip> RoundTrip;

signals:
    void DocumentsChanged(); // one has opened, closed or become active

protected:
    bool event(QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    void MakeMenus();
    void SetActive(TForm2* document);

    std::unique_ptr<TMenuTable> menus;
    std::vector<TForm2*> documents;
    TForm2* active = nullptr;
    int UntitledCount = 0;
    TFrameStrip* const strip;
    TFramePanel* const panel;
    TqzStatusBar* const qzStb;
    QProgressBar* const PBar;
};

// An untitled animation of one dithered frame.
TForm2& NewDocFromBmp(TForm1& main, TBitmap bmp);
}
