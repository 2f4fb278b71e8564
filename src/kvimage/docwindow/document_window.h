#pragma once

#include "codecs/exif.h"
#include "docwindow/tool.h"
#include "formats/layer_parts.h"
#include "model/document.h"
#include "ui/mdi_windows.h"

#include <memory>

class QAbstractItemView;
class QPainter;
class TPictureView;
class TkvRuler;

namespace kvimage
{
class TForm1;
class TDocHistory;

// A document window: one layered picture with its rulers, its tools and its undo history.
class TForm2 : public TFileWindow
{
    Q_OBJECT
public:
    explicit TForm2(TForm1& main);
    ~TForm2() override;

    TForm1& Main;
    const std::unique_ptr<TqzImageVcl> qzImg;
    int DocID = 0;
    bool docchanged = false;          // unsaved changes
    std::vector<TExifItem> ExifItems; // the camera data of the JPEG file that was opened
    bool KnowsClear = false;          // it was opened from an icon or a GIF, so what is opaque stays so

    // view.cpp: what the window shows
    TPictureView& View() const;
    void FormShow();             // rulers by the unit chosen in the main window
    void FormActivate();         // palettes, swatches and menus follow this document
    void ShowGuideItems();       // the ticks of hidden and locked guides
    void FormResize();           // after every change of size, zoom or rulers
    void ZoomTo(double percent); // the middle of the view stays
    // Brings a spot of the picture to a point of the viewport.
    void ZoomAt(double percent, const QPoint& position, const QPointF& spot);
    void FormPaint();      // repaints composite, guides and handles
    void RefCPUSIMD();     // threads and smooth zooming from the settings
    bool FormCloseQuery(); // asks about unsaved changes; false keeps the window open

    // Call it after changing a layer's pixels. Rebuilds effects, composite, view and palettes; sets
    // docchanged.
    void UpdateLayerChange(int LayerID);
    // The same for layers that moved: their effects stay.
    void LayersMoved(const std::vector<int>& layers);
    // Recompose and repaint everything, or only the visible part while something is moving.
    void RefreshAll();
    void RefreshVisible();
    // Call it after changing the selection. Rebuilds the marching ants.
    void SelectionChanged();

    // input.cpp, keys.cpp: events to tools
    int ToolCode() const;
    void SetToolCode(int code);
    TTool* CurrentTool() const; // null without one
    bool Busy() const;          // a drag or an open outline is in progress
    // Call it before another tool or a command. False when this has dropped a drag or an outline that had
    // left no undo step.
    bool FinishTool();
    void FormKeyDown(int key, Qt::KeyboardModifiers shift);
    void FormKeyUp(int key, Qt::KeyboardModifiers shift);
    void qzImgDblClick(); // completes an open outline

    // guides.cpp: positions that snap, to what the guide settings say. To edges and layers a pointer snaps
    // only with Ctrl, a moved selection or layer only without it. A pointer and the centre of a handle are in
    // view coordinates, the place of a selection or a layer in those of the picture.
    void ApplyCKLine(int& x, int& y, Qt::KeyboardModifiers Shift);
    void ApplyCKLineSel(int& x, int& y, Qt::KeyboardModifiers Shift);
    void ApplyCKLineLayer(int& x, int& y, Qt::KeyboardModifiers Shift);
    void ApplyMV(int& x, int& y) const;

    // transform.cpp: handles around the selection or the layer
    void clearmvsh();                       // ends the transform
    void ReSetSelrgn(bool content = false); // handles for the selection, or for the selected pixels too
    void ReSetLayerSizeV();                 // handles for the layers that move together
    std::vector<int> GetLayerIDS() const;   // the current layer first

    // The undo history. Each recorder is called before the change.
    TDocHistory& History() const;
    void UnDoHistory();
    void ReDoHistory();
    // Keeps the layer's place and kind and these parts, e.g. lpColors | lpAlpha. The area is in the layer's
    // coordinates; an empty one stands for the whole layer.
    void AddLayerChangeHistory(const QString& name, int layer, unsigned parts, const QRegion& area = {});
    void AddLayerStyleChangeHistory(const QString& nName, int nLayerID);
    void AddMulLayerStyleChangeHistory(const QString& nName, const std::vector<int>& nLayerIDS);
    void AddLayerMoveHistory(const QString& nName, int nLayerID, bool UseGroup);
    void AddLayerGroupMoveHistory(const QString& nName, const std::vector<int>& nLayerIDS);
    void AddLayerGroupDataChangeHistory(const QString& nName, const std::vector<int>& nLayerIDS);
    void AddLayerSwapHistory(const QString& nName, int nLayerID1, int nLayerID2, int nCurrID);
    void AddLayerTypeChangeHistory(const QString& nName, int nLayerID);
    void AddLayerNameChangeHistory(const QString& nName, int nLayerID);
    void AddLayerAcModeChangeHistory(const QString& nName, int nLayerID);
    void AddLayerTMChangeHistory(const QString& nName, int nLayerID);
    void AddLayerMaskChangeHistory(const QString& name, int layer, const QRegion& area = {});
    void AddLayerAddMaskHistory(const QString& nName, int nLayerID);
    void AddLayerDelMaskHistory(const QString& nName, int nLayerID);
    void AddFileChangeHistory(const QString& nName); // the whole document
    void AddLayerAddHistory(const QString& nName, int nLayerID);
    void AddLayerDelHistory(const QString& nName, int nLayerID);
    void AddLayerAddMulHistory(const QString& nName, const std::vector<int>& nLayerIDS);
    void AddLayerDelMulHistory(const QString& nName, const std::vector<int>& nLayerIDS);
    void AddSelRgnChangeHistory(const QString& nName);
    void AddSelrgnMoveHistory(const QString& nName);
    void AddCanvasChangeHistory(const QString& nName);

    struct TState; // state.h
    const std::unique_ptr<TState> state;

protected:
    void showEvent(QShowEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    bool eventFilter(QObject* target, QEvent* event) override;

private:
    void PlaceLayer(int left, int top);                     // the current one
    void DropFiles(const QStringList& files, TPoint point); // view coordinates
    void DropPicture(QAbstractItemView& list, TPoint point);

    // view.cpp
    void BuildView();
    void ShowRulers(bool on);
    void PlaceRulers();
    void SelTimerTimer();

    // input.cpp; positions in the viewport
    bool ViewEvent(QEvent* event);
    void MouseEvent(const QMouseEvent& event, const QPoint& position);
    void qzImgMouseDown(const QPoint& position, Qt::MouseButton button, Qt::KeyboardModifiers shift);
    void qzImgMouseMove(const QPoint& position, Qt::KeyboardModifiers shift);
    void qzImgMouseUp(const QPoint& position, Qt::KeyboardModifiers shift);
    void RunTool(void (TTool::*step)(TForm2&, const TToolEvent&), TPoint point, Qt::KeyboardModifiers shift,
                 Qt::MouseButton button);
    void ShowPopup(const QPoint& position);
    void ScrollAtEdge(const QPoint& position);
    void FindHandle(TPoint point); // view coordinates

    // guides.cpp; points in view coordinates
    bool RulerEvent(TkvRuler& ruler, QEvent* event);
    void SnapPointer(int& x, int& y, bool edges, bool guides) const;
    int GuideAt(TPoint point) const; // its index; -1 without one
    void DragGuide(int index, TPoint point, Qt::KeyboardModifiers shift);
    void DrawCKLines(QPainter& painter) const;
};
}
