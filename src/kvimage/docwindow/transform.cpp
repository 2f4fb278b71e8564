/*
 * Lets the user drag handles over the picture and decides which layers a move takes along. Press
 * picks a handle, Move turns the pointer into a target in picture coordinates, and Release hands
 * it to Drop of the derived class; Paint shows a preview meanwhile. Handle places are in picture
 * coordinates, but hits and drawing use view coordinates, so the squares keep their size at any
 * zoom. The document window owns one set of handles at a time, and SetHandles is where it is
 * replaced.
 */
#include "docwindow/transform.h"

#include "docwindow/rubber_band.h"
#include "docwindow/state.h"
#include "platform/numbers.h"
#include "shell/layers_palette.h"
#include "shell/main_window.h"
#include "ui/cursors.h"

namespace kvimage
{
std::vector<THandle> TFrame::Handles() const
{
    constexpr Qt::CursorShape Cursors[] = {Qt::SizeFDiagCursor, Qt::SizeVerCursor, Qt::SizeBDiagCursor,
                                           Qt::SizeHorCursor};
    const int x[] = {from.x, from.x + (to.x - from.x) / 2, to.x};
    const int y[] = {from.y, from.y + (to.y - from.y) / 2, to.y};
    std::vector<THandle> handles;
    // The cursors repeat after four, so handles i and i + 4, which lie opposite each other, share
    // one.
    for (const auto& [column, row] : HandleSides)
        handles.push_back({{x[column], y[row]}, Cursors[handles.size() % 4]});
    return handles;
}

TFrame TFrame::With(int handle, TPoint at) const
{
    // Column 0 moves the left side, 2 the right one, and 1 neither; rows work alike. Nothing is
    // sorted: dragging the left side of 10 to 20 to 25 gives from 25 and to 20.
    const auto [column, row] = HandleSides[handle];
    return {{column == 0 ? at.x : from.x, row == 0 ? at.y : from.y},
            {column == 2 ? at.x : to.x, row == 2 ? at.y : to.y}};
}

static int HandleSize(const TForm2& document)
{
    return document.View().Scaled(8);
}

// In view coordinates.
static TPoint CenterOf(const TForm2& document, const THandle& handle)
{
    const QPoint place = InView(*document.qzImg, handle.place);
    // A turning handle stands diagonally beside its place, so that it does not cover a resizing
    // handle there.
    const int beside = handle.turns ? HandleSize(document) + 1 : 0;
    return {place.x() + beside, place.y() + beside};
}

static QRect SquareOf(const TForm2& document, const THandle& handle)
{
    const TPoint center = CenterOf(document, handle);
    const int size = HandleSize(document);
    return {center.x - size / 2, center.y - size / 2, size, size};
}

int THandles::At(const TForm2& document, TPoint point)
{
    Follow(document);
    // Backwards, because Paint draws the last handle on top, and where two overlap the visible one
    // should be hit.
    for (int i = int(handles.size()) - 1; i >= 0; --i)
        if (SquareOf(document, handles[i]).contains(point.x, point.y))
            return i;
    return -1;
}

void THandles::Press(TForm2& document, const TToolEvent& event)
{
    press = event.Exact;
    dragged = At(document, press);
    moved = false;
    if (dragged < 0)
        return;
    const TPoint center = CenterOf(document, handles[dragged]);
    // Where in the square it was grabbed, so that the handle does not jump: pressed at 103 with
    // the centre at 100, a pointer at 153 means 150.
    grab = {press.x - center.x, press.y - center.y};
    target = handles[dragged].place;
}

void THandles::Move(TForm2& document, const TToolEvent& event)
{
    if (dragged < 0) {
        if (const int over = At(document, event.Exact); over >= 0)
            document.View().viewport()->setCursor(handles[over].turns ? NamedCursor(crRotate)
                                                                      : handles[over].cursor);
        return;
    }
    const TqzImageVcl& img = *document.qzImg;
    // Stays true once set, so a drag that returns to its start still counts.
    moved = moved || event.Exact != press;
    TPoint center{event.Exact.x - grab.x, event.Exact.y - grab.y};
    document.ApplyMV(center.x, center.y);
    // Even handles are the corners. With Shift, y follows from x along the diagonal: in a box from
    // 0,0 to 100,50 the slope is 0.5, so handle 4 dragged to x 140 gets y 70. Corners 2 and 6 lie
    // on the other diagonal, hence the minus. A box without width has slope 0 and keeps y.
    if (box && dragged % 2 == 0 && event.Shift & Qt::ShiftModifier) {
        const TPoint start = CenterOf(document, handles[dragged]), low = CenterOf(document, handles[0]),
                     high = CenterOf(document, handles[4]);
        const double slope = high.x == low.x ? 0 : double(high.y - low.y) / (high.x - low.x);
        center.y = Round(start.y + (center.x - start.x) * (dragged % 4 == 0 ? slope : -slope));
    }
    target = {img.GetRealX(center.x), img.GetRealY(center.y)};
}

void THandles::Release(TForm2& document, const TToolEvent& event)
{
    if (dragged < 0)
        return;
    // Takes in the last position and Shift state. A plain click never reaches Drop, and `dragged`
    // is reset only afterwards because Drop needs it.
    Move(document, event);
    if (moved)
        Drop(document);
    dragged = -1;
}

void THandles::Paint(TForm2& document, QPainter& painter)
{
    Follow(document);
    if (dragged >= 0 && moved) {
        UseInvertingPen(painter);
        Preview(document, painter);
    }
    // The preview's pen inverts what is below; the handles need their own colours.
    painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
    for (const THandle& handle : handles) {
        // Qt outlines a rectangle one pixel beyond its width and height, so this makes the drawn
        // square match the one that At tests.
        const QRect square = SquareOf(document, handle).adjusted(0, 0, -1, -1);
        painter.setPen(handle.turns ? Qt::red : Qt::black);
        painter.setBrush(handle.turns ? Qt::yellow : Qt::white);
        if (handle.turns)
            painter.drawEllipse(square);
        else
            painter.drawRect(square);
    }
}

static void SetHandles(TForm2& document, std::unique_ptr<THandles> handles)
{
    TForm2::TState& now = *document.state;
    // `tool` may point at the handles about to be destroyed. It is cleared first, and -1 matches
    // no tool code.
    if (now.handles && now.tool == now.handles.get()) {
        now.tool = nullptr;
        now.toolcode = -1;
    }
    now.overhandle = false;
    now.handles = std::move(handles);
    now.view->Update();
}

void TForm2::clearmvsh()
{
    SetHandles(*this, nullptr);
}

void TForm2::ReSetSelrgn(bool content)
{
    SetHandles(*this, qzImg->SelRgn.nSeled ? SelectionHandles(*this, content) : nullptr);
}

void TForm2::ReSetLayerSizeV()
{
    if (!state->handles) // they follow the layer
        SetHandles(*this, LayerHandles());
}

std::vector<int> LayersWithCurrent(const TForm2& document, bool linked, bool selected)
{
    const TqzImageVcl& img = *document.qzImg;
    std::vector<int> layers{img.CurrID};
    // Keeps each layer once, with the current one in front.
    const auto add = [&](int layer) {
        if (std::find(layers.begin(), layers.end(), layer) == layers.end())
            layers.push_back(layer);
    };
    const int group = img.CurrentLayer().nLayerGroup;
    // Group 0 means that the layer is linked to none.
    if (linked && group > 0)
        for (int i = 0; i < img.LayerCount; ++i)
            if (img.Layers[i].nLayerGroup == group)
                add(i);
    const std::vector<int> chosen = document.Main.LayersPalette().SelectedLayers();
    // The palette shows the active document, so its choice says nothing about another one.
    if (selected && document.Main.ActiveDocument() == &document && chosen.size() > 1)
        for (const int layer : chosen)
            if (layer < img.LayerCount)
                add(layer);
    return layers;
}

std::vector<int> TForm2::GetLayerIDS() const
{
    const TToolOptions options = Main.ToolOptions();
    return LayersWithCurrent(*this, options.MoveLinked, options.MoveSelected);
}
}
