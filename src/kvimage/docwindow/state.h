#pragma once
// What the source files of the document window share.

#include "docwindow/document_window.h"
#include "docwindow/transform.h"
#include "ui/picture_view.h"
#include "ui/ruler.h"

#include <QTimer>

#include <map>
#include <vector>

namespace kvimage
{
struct TForm2::TState
{
    std::unique_ptr<TDocHistory> history;
    bool losingsteps = false; // the user knows that the history folder is full
    TPictureView* view = nullptr;
    TkvRuler *ruler1 = nullptr, *ruler2 = nullptr; // horizontal, vertical
    QTimer SelTimer;                               // lets the outline of the selection march

    // Input: one tool for each code, so that a tool finds its state again.
    std::map<int, std::unique_ptr<TTool>> tools;
    TTool* tool = nullptr; // the last one used
    int toolcode = 0;
    std::unique_ptr<THandles> handles;   // of a transform
    bool overhandle = false;             // the pointer is over a handle
    bool borrowed = false;               // Ctrl was held at the press, which makes this drag a move
    bool pressed = false;                // the tool has the left button
    bool recorded = false;               // the drag or outline in progress has left an undo step
    TPoint pointer;                      // its last position, not snapped
    bool space = false, grabbed = false; // Space is held; the view is being dragged
    QPoint grabpoint;                    // in the viewport
    TPoint grabscroll;
    int wheel = 0;       // eighths of a degree that have not made a notch yet
    bool nudged = false; // arrow keys moved a layer
    bool candel = true;  // Delete is not being held

    bool Engaged() const { return tool && tool->Engaged(pressed); }

    // Guides
    int guide = -1;         // the one that is dragged
    bool overguide = false; // the pointer is over a guide
    QPoint rulerpress;      // in the viewport
    struct TLine
    {
        TPoint from, to; // view coordinates
    };
    std::vector<TLine> smartlines; // what a moved selection or layer has snapped to
};
}
