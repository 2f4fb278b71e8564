/*
 * Turns key presses in a document window into tool choices, color changes, layer nudges and
 * scrolling with Space. FormKeyDown acts on the press and leaves flags in the window's state;
 * FormKeyUp reads and resets them. Space comes first because it must also work during a gesture,
 * when the mouse handlers read its flag to drag the view.
 */
#include "docwindow/state.h"
#include "shell/main_window.h"
#include "shell/toolbox.h"

namespace kvimage
{
namespace
{
// A letter chooses the tool of its group that was chosen last, with Shift the next one.
struct TLetter
{
    int key;
    std::vector<int> tools;
    // Holds a position in tools, not a tool code. Null for a letter with a single tool.
    uint8_t TTools::*last = nullptr;
};
}

static void ChooseTool(TForm1& main, int key, bool next)
{
    static const TLetter Letters[] = {
        {Qt::Key_B, {21}},
        {Qt::Key_E, {15}},
        {Qt::Key_G, {17, 22, 23, 24, 27}, &TTools::GradientIndex},
        {Qt::Key_I, {18}},
        {Qt::Key_J, {39}},
        {Qt::Key_K, {16}},
        {Qt::Key_L, {5, 6, 29}, &TTools::LassoIndex},
        {Qt::Key_M, {1, 2, 3, 28}, &TTools::SelShapeIndex},
        {Qt::Key_N, {8, 9, 31, 10, 11, 12, 13}, &TTools::DrawShapeIndex},
        {Qt::Key_O, {25, 26}, &TTools::LightIndex},
        {Qt::Key_P, {32}},
        {Qt::Key_S, {19}},
        {Qt::Key_T, {14}},
        {Qt::Key_U, {37}},
        {Qt::Key_V, {4}},
        {Qt::Key_W, {7}},
        {Qt::Key_Z, {33}},
    };
    TTools& tools = main.Tools();
    for (const TLetter& letter : Letters) {
        if (letter.key != key)
            continue;
        const std::size_t count = letter.tools.size();
        // With Shift, next adds 1 and wraps: for G, position 4 of 5 gives 0.
        std::size_t index = letter.last ? (tools.*letter.last + next) % count : 0;
        // Skips tools that HasTool rejects. At most count - 1 steps, so it ends even when none is
        // available.
        for (std::size_t i = 1; i < count && !HasTool(letter.tools[index]); ++i)
            index = (index + 1) % count;
        if (!HasTool(letter.tools[index]))
            return;
        if (letter.last)
            tools.*letter.last = uint8_t(index);
        main.SetToolCode(letter.tools[index]);
    }
    if (key == Qt::Key_X)
        tools.SwapColors();
    if (key == Qt::Key_D) {
        tools.SetForeColor(clBlack);
        tools.SetBackColor(clWhite);
    }
}

static TPoint ArrowWay(int key)
{
    switch (key) {
    case Qt::Key_Left:
        return {-1, 0};
    case Qt::Key_Right:
        return {1, 0};
    case Qt::Key_Up:
        return {0, -1};
    case Qt::Key_Down:
        return {0, 1};
    default:
        return {};
    }
}

void TForm2::FormKeyDown(int key, Qt::KeyboardModifiers shift)
{
    if (key == Qt::Key_Space) {
        state->space = true;
        return;
    }
    if (Busy() && (key == Qt::Key_Backspace || key == Qt::Key_Delete)) {
        state->tool->RemovePoint(*this);
        state->view->Update();
        return;
    }
    if (state->Engaged())
        return;
    if (!(shift & (Qt::ControlModifier | Qt::AltModifier)))
        ChooseTool(Main, key, shift & Qt::ShiftModifier);
    // A press that gets here clears candel, so Delete runs the item again only after FormKeyUp has
    // set it.
    if (std::exchange(state->candel, false) && key == Qt::Key_Delete)
        Main.RunItem("D2");
    const TPoint way = ArrowWay(key);
    if (ToolCode() != tcMove || way == TPoint{})
        return;
    clearmvsh();
    const TqzLayer& layer = qzImg->CurrentLayer();
    qzImg->MoveLayer(qzImg->CurrID, layer.lx + way.x, layer.ly + way.y, Main.ToolOptions().MoveLinked);
    // The layer moves at once, but LayersMoved waits for FormKeyUp, which finds nudged set.
    docchanged = state->nudged = true;
    RefreshVisible();
}

void TForm2::FormKeyUp(int, Qt::KeyboardModifiers)
{
    state->candel = true;
    // A drag already under way keeps its cursor and goes on until the mouse button is released.
    if (std::exchange(state->space, false) && !state->grabbed)
        state->view->viewport()->unsetCursor();
    if (std::exchange(state->nudged, false))
        LayersMoved(GetLayerIDS());
}
}
