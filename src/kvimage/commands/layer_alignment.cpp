// The Layer menu: align and trim. An adjustment layer always covers the canvas, so both leave it alone.

#include "docwindow/document_window.h"
#include "model/selection.h"
#include "shell/commands.h"
#include "shell/main_window.h"

namespace kvimage
{
namespace
{
// The values are indices into the array in Aligned, so the order of both must agree.
enum TAlign
{
    Stay,
    Start,
    Middle,
    End
};
enum TReference
{
    Below, // the canvas for the bottom layer
    Canvas
};
}

// Runs the change as a command on the current layer. The change has no result to return, so the
// command is reported as successful each time.
static void ChangeLayer(TForm1& main, unsigned changes,
                        const std::function<void(TForm2&, TqzImageVcl&)>& change)
{
    TForm2* const document = CommandDocument(main);
    if (!document || document->qzImg->CurrentLayer().IsAdjustment())
        return;
    RunCommand(main, {.Changes = changes}, [&](TForm2&) {
        change(*document, *document->qzImg);
        return true;
    });
}

// Works on one axis. With a size of 40 in a room of 100 that starts at 10, Start gives 10, Middle
// 40 and End 70. A layer larger than the room sticks out: with a size of 140, Middle gives -10 and
// End -30.
static int Aligned(TAlign align, int place, int size, int start, int room)
{
    const int places[] = {place, start, start + (room - size) / 2, start + room - size};
    return places[align];
}

// Layer > Align to the layer below, Align to the canvas
static THandler Align(TReference reference, TAlign across, TAlign down)
{
    // The choices are captured by value, because the handler stays in the table long after Align
    // has returned.
    return [=](TForm1& main) {
        ChangeLayer(main, chStack, [&](TForm2& document, TqzImageVcl& img) {
            const TRect to =
                reference == Below && img.CurrID > 0 ? LayerFrame(img, img.CurrID - 1) : CanvasFrame(img);
            // Recorded before lx and ly change, while the layer is still in its old place.
            document.AddLayerMoveHistory("移动图层", img.CurrID, false);
            TqzLayer& layer = img.CurrentLayer();
            layer.lx = Aligned(across, layer.lx, layer.Width(), to.left, to.Width());
            layer.ly = Aligned(down, layer.ly, layer.Height(), to.top, to.Height());
        });
    };
}

// Layer > Trim to the visible pixels
static void N523Click(TForm1& main)
{
    ChangeLayer(main, chPixels, [](TForm2& document, TqzImageVcl& img) {
        // The step names colours, alpha and mask, and is recorded before CutLayer runs.
        document.AddLayerChangeHistory("裁剪图层", img.CurrID, lpColors | lpAlpha | lpMask);
        img.CutLayer(img.CurrID);
    });
}

// Stay on one axis leaves that coordinate alone. Only N466Click and N468Click move a layer on
// both.
static const TCommands commands{
    {"N51Click", Align(Below, Start, Stay)},
    {"N75Click", Align(Canvas, Start, Stay)},
    {"N53Click", Align(Below, Middle, Stay)},
    {"N76Click", Align(Canvas, Middle, Stay)},
    {"N52Click", Align(Below, End, Stay)},
    {"N77Click", Align(Canvas, End, Stay)},
    {"N55Click", Align(Below, Stay, Start)},
    {"N79Click", Align(Canvas, Stay, Start)},
    {"N57Click", Align(Below, Stay, Middle)},
    {"N80Click", Align(Canvas, Stay, Middle)},
    {"N56Click", Align(Below, Stay, End)},
    {"N81Click", Align(Canvas, Stay, End)},
    {"N466Click", Align(Below, Middle, Middle)},
    {"N468Click", Align(Canvas, Middle, Middle)},
    {"N523Click", N523Click},
};
}
