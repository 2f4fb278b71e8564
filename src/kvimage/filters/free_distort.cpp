// Effects > Distort > Free distort: the layer on a surface whose control points the user moves.

#include "docwindow/document_window.h"
#include "filters/frame.h"
#include "platform/numbers.h"
#include "raster/planes.h"
#include "raster/resample.h"
#include "transform/bezier_patch.h"

#include <QMouseEvent>
#include <QPainter>

namespace kvimage
{
namespace
{
// Of a fine mesh only every n-th line is drawn: all of them would turn the picture red.
void DrawMesh(QPainter& painter, const TMesh& mesh, QSize size)
{
    constexpr int Gap = 8; // pixels between lines, at least
    // A mesh of n intervals has n + 1 lines, and there must be at least one row of points.
    const int rows = int(mesh.size()) - 1, columns = int(mesh[0].size()) - 1;
    painter.setPen(QColor(255, 0, 0, 30));
    painter.translate(0.001, 0.001); // or a line between two rows of pixels jumps from one to the other
    // The step is 8 * rows / height rounded up. With 100 rows on 300 pixels it is 1 + 799 / 300 =
    // 3, so lines lie about 9 pixels apart; with 30 rows it is 1 and every line is drawn.
    for (int row = 0; row <= rows; row += 1 + (Gap * rows - 1) / size.height())
        painter.drawPolyline(mesh[row].data(), columns + 1);
    for (int column = 0; column <= columns; column += 1 + (Gap * columns - 1) / size.width()) {
        QPolygonF line;
        for (const std::vector<QPointF>& row : mesh)
            line << row[column];
        painter.drawPolyline(line);
    }
}

// The picture in a panel in the middle. The handles may lie anywhere around it.
class TPatchView : public QWidget
{
public:
    TPatchView(QWidget* parent, const TPreviewSession& layer) : QWidget(parent), layer(layer)
    {
        setObjectName("ScrollBox1");
        setMinimumSize(400, 300);
        // Move events must come without a pressed button too, or the cursor could not change over
        // a handle.
        setMouseTracking(true);
    }

    void Changed()
    {
        // A null image has the size 0 x 0, which no panel has, so the next paint event renders
        // anew. Call this after every change of Patch.
        shown = {};
        update();
    }

    TBezierPatch Patch;

private:
    static constexpr int Margin = 32, Handle = 4;

    QRect Panel() const
    {
        const QSize room = size() - QSize(Margin, Margin), full(layer.tmpbmp.Width(), layer.tmpbmp.Height());
        // The picture is never enlarged. A view of 1032 x 632 leaves room for 1000 x 600; a layer
        // of 2000 x 1000 then gets the scale 0.5 and a panel of 1000 x 500 at (16, 66).
        const double scale =
            std::min({1.0, double(room.width()) / full.width(), double(room.height()) / full.height()});
        // At least one pixel, so that a very thin layer still has a panel and mouseReleaseEvent
        // can divide by its sides.
        const int w = std::max(Round(full.width() * scale), 1), h = std::max(Round(full.height() * scale), 1);
        return {(width() - w) / 2, (height() - h) / 2, w, h};
    }

    QPolygon Handles() const
    {
        // The points are fractions of the panel, which keeps them valid when the window is
        // resized: 0.5 in a panel 1000 wide at x 16 is pixel 516. Values below 0 or above 1 lie
        // outside the picture.
        const QRect panel = Panel();
        QPolygon places;
        for (const QPointF point : Patch.Pts)
            places << panel.topLeft() +
                          QPoint(Round(point.x() * panel.width()), Round(point.y() * panel.height()));
        return places;
    }

    // The last of those that overlap, or -1.
    int HandleAt(QPoint place) const
    {
        const QPolygon places = Handles();
        // Searches backwards because paintEvent draws later handles over earlier ones, so the one
        // on top is found first.
        int id = int(places.size()) - 1;
        while (id >= 0 &&
               std::max(std::abs(places[id].x() - place.x()), std::abs(places[id].y() - place.y())) > Handle)
            --id;
        return id;
    }

    bool Render(QSize size)
    {
        const int threads = layer.img.Threads();
        // The reduced layer depends only on the panel's size. Moving a handle therefore bends the
        // same bitmap again without reducing it.
        if (size != QSize(reduced.Width(), reduced.Height())) {
            TBitmap whole = Joined(layer.tmpbmp, layer.tmpbmp1, threads);
            if (size == QSize(whole.Width(), whole.Height()))
                reduced = std::move(whole);
            else if (!ReduceBmpBest32Bit(whole, reduced, size.width(), size.height(), {threads, {}, {}}))
                return false;
        }
        const TMesh mesh = MeshOf(Patch, {size.width(), size.height()}, threads);
        const TBitmap bent = Distorted(reduced, mesh, threads);
        shown = QImage(size, QImage::Format_RGB32);
        shown.fill(Qt::black);
        QPainter painter(&shown);
        // The QImage only refers to the memory of bent, which must live until the drawing is done.
        // Clear parts let the black ground through.
        painter.drawImage(0, 0, QImage(bent.Row(0), bent.Width(), bent.Height(), QImage::Format_ARGB32));
        painter.setClipRect(shown.rect()); // only with a clip does Qt set the pixels of thin lines directly
        DrawMesh(painter, mesh, size);
        return true;
    }

    void paintEvent(QPaintEvent*) override
    {
        const QRect panel = Panel();
        // True after Changed and after a resize of the panel; other paint events reuse the
        // finished image.
        if (shown.size() != panel.size())
            Attempt([&] { return Render(panel.size()); });
        QPainter painter(this);
        painter.setClipRect(rect());
        painter.drawImage(panel.topLeft(), shown);
        const QPolygon places = Handles();
        QList<QLine> polygon;
        // The points lie in rows of Patch.Count. With Count 3, point 4 is joined to 3 and 1, while
        // point 3 starts a row and is joined only to 0.
        for (int id = 0; id < places.size(); ++id) {
            if (id % Patch.Count > 0)
                polygon << QLine(places[id - 1], places[id]);
            if (id >= Patch.Count)
                polygon << QLine(places[id - Patch.Count], places[id]);
        }
        // White dots over a black line stay visible on light and on dark pictures.
        for (const QPen& pen : {QPen(Qt::black), QPen(Qt::white, 1, Qt::DotLine)}) {
            painter.setPen(pen);
            painter.drawLines(polygon);
        }
        for (const QPoint place : places) {
            const QRect square(place - QPoint(Handle, Handle), QSize(2 * Handle, 2 * Handle));
            // A black square of 10 x 10 under a white one of 6 x 6 leaves a border of 2 pixels.
            painter.fillRect(square.adjusted(-1, -1, 1, 1), Qt::black);
            painter.fillRect(square.adjusted(1, 1, -1, -1), Qt::white);
        }
    }

    void mousePressEvent(QMouseEvent* event) override { selid = HandleAt(event->pos()); }
    void mouseMoveEvent(QMouseEvent* event) override
    {
        // While a handle is held the cursor keeps its shape, but the handle itself moves only at
        // the release.
        setCursor(selid >= 0 || HandleAt(event->pos()) >= 0 ? Qt::SizeAllCursor : Qt::ArrowCursor);
    }
    void mouseReleaseEvent(QMouseEvent* event) override
    {
        const int id = std::exchange(selid, -1);
        // The id is from the press; it is checked against the present points before it is used as
        // an index.
        if (id < 0 || id >= std::ssize(Patch.Pts))
            return;
        const QRect panel = Panel();
        const QPointF place = event->pos() - panel.topLeft();
        // The reverse of Handles: pixel 516 less the panel's 16, divided by 1000, is 0.5 again.
        Patch.Pts[id] = {place.x() / panel.width(), place.y() / panel.height()};
        Changed();
    }

    const TPreviewSession& layer;
    TBitmap reduced; // the layer at the panel's size, 32 bits
    QImage shown;    // empty when it is out of date
    int selid = -1;
};

// The view fills the screen below the number of segments and the fineness of the mesh.
class TForm110 : public TFilterDialog
{
public:
    // With pvOnRequest and no call of Preview, the layer stays untouched while the dialog is open;
    // the view draws its own picture. OK therefore always goes through Commit to DoChange.
    explicit TForm110(TPreviewSession& layer)
        : TFilterDialog(layer, "TForm110", "任意扭曲", {.Preview = pvOnRequest, .Scope = scLayer})
    {
        const int width = layer.tmpbmp.Width();
        TSpinEdit* const SpinEdit1 = Spin(this, "SpinEdit1", 1, 100, 2);
        Rows->Add("Label1", "双向分段数:", {SpinEdit1});
        // A width of 600 gives 1, 100 and 30. The lower limit of 1 covers narrow layers, whose
        // quotients would be 0.
        TSliderRow* const TB1 = Rows->Slider("Label3", "双向平滑度:", "TB1", "SpinEdit3",
                                             {1, std::max(width / 6, 1), std::max(width / 20, 1)});
        Body->addWidget(view, 1);
        setWindowFlag(Qt::WindowMaximizeButtonHint);
        setWindowState(Qt::WindowMaximized);

        // Must agree with the starting value 2 of SpinEdit1, since its signal has not been
        // connected yet.
        view->Patch.ReSetPts(2);
        view->Patch.JDV = Steps(width, TB1->Value());
        view->Patch.JDH = Steps(layer.tmpbmp.Height(), std::max(layer.tmpbmp.Height() / 20, 1));
        connect(SpinEdit1, &TSpinEdit::Changed, this, [=, this] {
            // Apply writes the last number into an empty field before DoChange. That number equals
            // Count - 1, so the patch is not reset just before it is used.
            if (SpinEdit1->Empty() || SpinEdit1->Value() == view->Patch.Count - 1)
                return;
            view->Patch.ReSetPts(SpinEdit1->Value());
            view->Changed();
        });
        connect(TB1, &TSliderRow::Changed, this, [=, this] {
            view->Patch.JDV = view->Patch.JDH = Steps(width, TB1->Value());
            view->Changed();
        });
    }

private:
    // Rounds the smoothness to what a whole number of steps allows: 100 and 30 give 100 / 3 = 33.
    // It must lie between 1 and side, or the inner quotient is 0 and the division fails.
    static int Steps(int side, int smoothness) { return side / (side / smoothness); }
    // The points are fractions, so the patch set up on the small panel fits the layer at full
    // size.
    bool DoChange(bool) override { return DistortLayer(layer.img, layer.index, view->Patch); }

    TPatchView* const view = new TPatchView(this, layer);
};

void N461Click(TForm1& main)
{
    // Warping makes the commit run DoChange twice if there are filled colours, so DoChange must
    // leave the patch as it is.
    const TFilter filter = Warping(Reshaping("任意扭曲"));
    TForm2* const document = FilterDocument(main, filter);
    // Panel divides by the layer's width and height, so an empty layer must not reach the dialog.
    if (!document || document->qzImg->CurrentLayer().Data.Empty()) // a file may hold a layer without pixels
        return;
    TPreviewSession layer(*document, filter);
    TForm110(layer).Run();
}

const TCommands commands{{"N461Click", N461Click}};
}
}
