#pragma once

#include <QByteArray>

#include <functional>
#include <optional>

namespace kvimage
{
class TForm1;

struct TCameraFrame
{
    QByteArray Bytes;
    bool Jpeg = false;                     // else YUYV: four bytes for two pixels
    int Width = 0, Height = 0, Stride = 0; // of YUYV; the stride in bytes
};

// Returns the next frame, or nothing while there is none. Throws std::runtime_error when the camera is gone.
using TCamera = std::function<std::optional<TCameraFrame>()>;

// Shows the live picture; each shot becomes a document.
void ShowCamera(TForm1& main, const TCamera& camera);
}
