/*
 * Builds the picture area of a document window and keeps rulers, zoom, selection outline and layer
 * palettes in step with the picture. BuildView must come first, because the other methods reach
 * the view and the rulers through the shared state. From then on scrolling reports back through
 * the Moved signal, which places the rulers again, while the view calls the hooks set here to draw
 * the outline and the tools. Changes to layers end in RefreshAll, which rebuilds the shown bitmap
 * before it repaints.
 */
#include "docwindow/state.h"
#include "layerstyle/layer_style.h"
#include "model/selection.h"
#include "platform/numbers.h"
#include "shell/main_window.h"

#include <QAction>
#include <QCoreApplication>
#include <QGridLayout>
#include <QPainter>
#include <QScopedValueRollback>

namespace kvimage
{
// The rulers are as long as the picture. Each lies in a frame that shows only the part beside the viewport.
constexpr int RulerSize = 17;

static TkvRuler* MakeRuler(QWidget* parent, const char* name, TkvRulerStyle style)
{
    auto* frame = new QWidget(parent);
    auto* ruler = new TkvRuler(frame, style);
    ruler->setObjectName(name);
    ruler->resize(RulerSize, RulerSize);
    ruler->setMouseTracking(true);
    // Only the thickness is fixed; the grid stretches the frame along its other side.
    if (style == kvHorizontal)
        frame->setFixedHeight(RulerSize);
    else
        frame->setFixedWidth(RulerSize);
    return ruler;
}

void TForm2::BuildView()
{
    state->SelTimer.setInterval(250);
    auto* content = new QWidget;
    TState& now = *state;
    now.view = new TPictureView(content);
    now.ruler1 = MakeRuler(content, "kvRuler1", kvHorizontal);
    now.ruler2 = MakeRuler(content, "kvRuler2", kvVertical);
    auto* grid = new QGridLayout(content);
    grid->setContentsMargins({});
    grid->setSpacing(0);
    // The grid holds the frames, not the rulers. A ruler inside a layout would be cut to the
    // length of the viewport and could not be shifted.
    grid->addWidget(now.ruler1->parentWidget(), 0, 1);
    grid->addWidget(now.ruler2->parentWidget(), 1, 0);
    grid->addWidget(now.view, 1, 1);
    setWidget(content);
    // The focus activates a document, so it must not come here by itself when another control loses it.
    setFocusPolicy(Qt::ClickFocus);
    now.view->setFocusPolicy(Qt::ClickFocus);
    ShowRulers(false);
    // The viewport is watched instead of the view, since a scroll area gets its mouse events
    // there.
    for (QWidget* source :
         {now.view->viewport(), static_cast<QWidget*>(now.ruler1), static_cast<QWidget*>(now.ruler2)})
        source->installEventFilter(this);
    now.view->viewport()->setAcceptDrops(true);
    now.view->OnDraw = [this] {
        if (!qzImg->SelRgn.nSeled)
            return;
        const QScopedValueRollback phase(qzImg->SelRgn.nIID); // only the timer lets the outline march
        qzImg->ReDrawSelRgn();
        // The first drawing of a selection starts the timer, so code that selects something has
        // only to repaint. SelTimerTimer stops it again; both report the change to the history
        // commands.
        if (!state->SelTimer.isActive()) {
            state->SelTimer.start();
            Main.RefHistoryEnabled();
        }
    };
    connect(&now.SelTimer, &QTimer::timeout, this, &TForm2::SelTimerTimer);
    now.view->OnPaint = [this](QPainter& painter) {
        DrawCKLines(painter);
        // Whatever mode DrawCKLines leaves behind, the tools begin with ordinary painting.
        painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
        // The handles may themselves be the current tool. They are left out here so that they are
        // painted once, and last, above the rest.
        TTool* const tool = CurrentTool();
        if (tool && tool != state->handles.get())
            tool->Paint(*this, painter);
        if (state->handles)
            state->handles->Paint(*this, painter);
    };
    now.view->SetImage(qzImg.get());
    connect(now.view, &TPictureView::Moved, this, [this] {
        PlaceRulers();
        if (Main.ActiveDocument() == this)
            Main.UpdateZoomRct();
    });
}

TPictureView& TForm2::View() const
{
    return *state->view;
}

void TForm2::ShowRulers(bool on)
{
    state->ruler1->parentWidget()->setVisible(on);
    state->ruler2->parentWidget()->setVisible(on);
}

void TForm2::PlaceRulers()
{
    TState& now = *state;
    const TPoint corner = now.view->Corner();
    now.ruler1->Place(corner.x, qzImg->View.width);
    now.ruler2->Place(corner.y, qzImg->View.height);
    for (TkvRuler* ruler : {now.ruler1, now.ruler2}) {
        // Scrolling moves a ruler without drawing it again; only a new zoom or resolution needs
        // that. The unit is not compared, so FormShow redraws the rulers itself after setting it.
        if (ruler->Zoom == qzImg->ZoomValue && ruler->PixelsPerInch == qzImg->PicDPI)
            continue;
        ruler->Zoom = qzImg->ZoomValue;
        ruler->PixelsPerInch = qzImg->PicDPI;
        ruler->RefDraw1();
    }
}

// Takes the ruler unit from the checked menu item; with none checked the rulers stay hidden.
void TForm2::FormShow()
{
    constexpr struct
    {
        const char* item;
        TkvUnit unit;
    } Units[] = {{"N360", kvPixel}, {"N361", kvCM}, {"N362", kvPercent}};
    bool shown = false;
    for (const auto& [name, unit] : Units) {
        if (!Main.Item(name)->isChecked())
            continue;
        shown = true;
        for (TkvRuler* ruler : {state->ruler1, state->ruler2}) {
            ruler->RulerUnit = unit;
            ruler->RefDraw1();
        }
    }
    ShowRulers(shown);
    // Comes after ShowRulers, as visible rulers take room from the viewport.
    FormResize();
}

void TForm2::FormResize()
{
    state->view->Layout();
    QEvent now(QEvent::LayoutRequest); // updates the scroll bars at once, since callers go on to scroll
    QCoreApplication::sendEvent(state->view, &now);
}

void TForm2::FormPaint()
{
    state->view->Refresh();
}

// Keeps the spot in the middle of the viewport where it is. SpotAt is asked before the zoom
// changes.
void TForm2::ZoomTo(double percent)
{
    ZoomAt(percent, state->view->Middle(), state->view->SpotAt(state->view->Middle()));
}

// Zooms so that `spot`, a fraction of the picture's width and height, comes to lie at `position`
// in the viewport. With a new width of 2000, a spot at 0.25 and a position of 300, it scrolls to
// 500 - 300 = 200 plus the margin.
void TForm2::ZoomAt(double percent, const QPoint& position, const QPointF& spot)
{
    double zoom = percent / 100;
    Main.GetMaxZoomV(zoom);
    Main.SetImgZoom(zoom);
    const int margin = state->view->Scaled(TPictureView::Margin);
    state->view->ScrollTo(Round(qzImg->View.width * spot.x()) + margin - position.x(),
                          Round(qzImg->View.height * spot.y()) + margin - position.y());
}

void TForm2::RefreshAll()
{
    qzImg->UpdateShowBmp();
    state->view->Refresh();
    Main.UpdateZoomBmp();
}

// Cheaper than RefreshAll: it rebuilds only the part in sight and leaves the zoom bitmap of the
// main window as it was.
void TForm2::RefreshVisible()
{
    const TRect seen = qzImg->GetRefRect(); // rounded: a pixel more may be seen in part
    qzImg->UpdateShowBmpRect(
        Intersection({seen.left - 1, seen.top - 1, seen.right + 1, seen.bottom + 1}, CanvasFrame(*qzImg)));
    state->view->Refresh();
}

void TForm2::SelectionChanged()
{
    qzImg->RefRgnPts();
    state->view->Refresh();
}

void TForm2::SelTimerTimer()
{
    if (!qzImg->SelRgn.nSeled) {
        state->SelTimer.stop();
        Main.RefHistoryEnabled();
        return;
    }
    // Large outlines march more slowly: up to 10000 points the interval is 250 ms, with 20000 it
    // is 300 and with 100000 it is 500. The count is a double so that the division keeps its
    // fraction.
    const double points = double(qzImg->SelRgn.nPts.size());
    state->SelTimer.setInterval(250 + (points > 10000 ? Round(points / 100000 * 250) : 0));
    qzImg->ReDrawSelRgn();
    state->view->Update();
}

// The picture is rebuilt once for all layers, then the palette entries one by one. The layer
// information is that of the current layer, even if it is not among those that moved.
void TForm2::LayersMoved(const std::vector<int>& layers)
{
    docchanged = true;
    RefreshAll();
    for (const int layer : layers) {
        Main.updateLayerZoom(layer);
        Main.updateLayerMarkZoom(layer);
    }
    Main.updateLayerInfo(qzImg->CurrID);
}

void TForm2::UpdateLayerChange(int LayerID)
{
    // The style is renewed first, so that the repaint in LayersMoved already shows it.
    RefLayerStyle(*qzImg, LayerID);
    LayersMoved({LayerID});
}
}
