#pragma once
// A brush style: a picture of a tip or a sheet of them, and its section in PenBrush.ini beside it.

#include "docwindow/tool_options.h"
#include "paint/stamping.h"

#include <stdexcept>

namespace kvimage
{
// The picture as a tip of this colour: grey pictures are coverage, others keep their colours and their alpha.
// Throws TStyleError when the file cannot be read.
TBitmap LoadTip(const QString& file, TColor color);

struct TStyleError : std::runtime_error
{
    using std::runtime_error::runtime_error;
};

// The chosen style in the size of the option bar.
TStamper BrushStamper(const TToolOptions& options);
// The same for the eraser: the whole picture is one tip, which paints in this colour alone.
TStamper EraserStamper(const TToolOptions& options, TColor color);
}
