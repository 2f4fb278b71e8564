#pragma once

#include "docwindow/tool_options.h"
#include "platform/bitmap.h"

#include <QMainWindow>

#include <functional>
#include <memory>

class QAbstractButton;
class QMenu;

namespace kvimage
{
class TForm2;
class TForm29;
class TTools;
class THistory;
class TOpn;
class TCor;
class TOptionBar;

// Other programs find the editor's window by the start of this caption.
constexpr const char* EditorCaption = "Korvane图像处理系统 7.8 标准版";

// The main window: menus, tool bar, option bar, palettes and the documents between them.
class TForm1 : public QMainWindow
{
    Q_OBJECT
public:
    TForm1();
    ~TForm1() override;

    // documents.cpp
    TForm2* ActiveDocument() const; // null without one
    std::vector<TForm2*> Documents() const;
    TForm2* NewDocument(); // an empty window; the caller fills its model and shows it

    // The palettes.
    TTools& Tools() const; // toolbox with the two colours
    THistory& LayersPalette() const;
    TOpn& Navigator() const;
    TCor& ColorTable() const;
    TForm29& MaskThumbnail() const; // while it is visible, tools paint on the mask
    TOptionBar& OptionBar() const;

    int ToolCode() const;
    void SetToolCode(int code); // as a click on the tool's button
    TToolOptions ToolOptions() const;

    // status.cpp: panel 0 activity, 1 picture size, 2 hints and times
    void SetStatus(int panel, const QString& text);
    // These two paint at once and handle no other event, which could change the document during the work.
    void ShowActivity(const QString& text);
    void ShowProgress(int max, int value); // value 0 hides the bar
    void ShowReady();                      // after the work: "就绪" and no bar

    // The item of a menu or the tool bar by its name.
    QAction* Item(const QString& name) const;
    void RunItem(const QString& name);           // as a click
    QMenu* PopupMenu(const QString& name) const; // a pop-up menu or a submenu of the menu bar
    // An item made at run time, at the end of a menu or before another one.
    QAction* AddItem(const QString& menu, const QString& caption, const QString& handler, int tag = 0,
                     QAction* before = nullptr);
    void Attach(QAbstractButton* button,
                const QString& item); // the button runs the item and is disabled with it
    void BeforeCommand();             // ends an unfinished outline and a transform

    // These refresh parts of the window after the active document has changed.
    void UpdateZoomBmp();                // navigator picture
    void UpdateZoomRct();                // its frame and the zoom
    void UpdateLayerList();              // the whole layers palette
    void updateLayerZoom(int index);     // one thumbnail
    void updateLayerMarkZoom(int index); // one mask thumbnail
    void updateLayerInfo(int index);     // blend mode, opacity, position
    // Shows the colour and the position under the pointer, which is over this document. View coordinates.
    void updateInfo(const TForm2& document, int x, int y);
    void RefHistoryEnabled(); // undo and redo
    void UpdateMenus();       // enables what the document allows

    // view_refresh.cpp
    void SetImgZoom(double Value);
    void GetMaxZoomV(double& v) const;
    void ScrAddXY(int x, int y); // scrolls the document by pixels of the navigator

    // layer_services.cpp: for the palette and the menu, without an undo step
    void SetLayerACStyle(int index, uint8_t value);
    void SetLayerAlphaValue(int index, double Value);
    void SetLayerVisible(int index, bool value);
    // With an undo step.
    void SetLayerXY(int X, int Y);
    void kvReSetLayerIndex(int src, int dst);

    // These add and remove layers of the active document; see commands/. Removing records no undo step.
    bool InsertLayerFromBitmap(int index, const TBitmap& Srcbmp, const QString& nLayerName, bool nAddHistory);
    bool AddFileLayer(const QString& path);
    void RemoveLayerAL(int index);

    // Opens a file as a new document; used by dialogs, drops, the command line and other programs.
    bool OpenFile(const QString& path);
    // Several at once. Returns whether all were opened.
    bool OpenFiles(const QStringList& paths);
    // Hands over one file after the other. Those for which that throws std::bad_alloc share one message at
    // the end; false then.
    bool WithEach(const QStringList& paths, const std::function<void(const QString& path)>& take);
    // The outcome of a save, for the question when a window closes.
    enum TSaved
    {
        Written,
        Cancelled,
        Failed
    };
    TSaved SaveDocument(TForm2& document);

signals:
    void Loading(const QString& step); // while the window is first shown
    void Opened();                     // it is on the screen in its final size

protected:
    bool event(QEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;
    bool eventFilter(QObject* target, QEvent* event) override;

private:
    void MakeBars();
    void MakePalettes();
    void Redock(); // puts each palette back into its own place
    void FirstShow();
    void SaveSettings();
    void ArrangeColumn(); // the layers take what navigator and colours leave
    bool ForwardKey(QKeyEvent& event);

    struct TState;
    const std::unique_ptr<TState> state;
};

// The open main window; one for each process.
TForm1& MainWindow();
}
