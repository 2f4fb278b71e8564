#include "codecs/gif.h"
#include "codecs/pictures.h"
#include "model/document.h"
#include "platform/memory.h"
#include "platform/palette.h"

#include <QFileInfo>
#include <QScopeGuard>

namespace
{
// Keeps what saving in the picture's own format needs. The first entry of a grey palette may be a colour.
void KeepFormat(TqzImageVcl& img, const TBitmap& bmp)
{
    img.BmpPixelF = bmp.Bits();
    img.bmppal.reset();
    if (bmp.Bits() > 8)
        return;
    const TPalette& palette = bmp.Palette();
    img.bmppal = palette;
    img.bmphd8bit = std::all_of(palette.begin() + 1, palette.end(), [](TColor color) {
        return RedOf(color) == GreenOf(color) && RedOf(color) == BlueOf(color);
    });
}

// Completes a document once it has its only layer. Only memory can be lacking.
void Complete(TqzImageVcl& img, const QString& name)
{
    TqzLayer& layer = img.Layers[0];
    layer.nName = name;
    img.PicWidth = layer.Width();
    img.PicHeight = layer.Height();
    img.ZoomValue = 1;
    img.BitCount = 24;
    RequireMemory(img.RedrawBackBmp() && img.UpdateShowBmp() && img.RefZoom());
}

void WarnOfAnimation(const TqzImageVcl& img)
{
    constexpr int WarningBox = 48;
    if (img.OnCallMessageBox)
        img.OnCallMessageBox(
            QStringLiteral("您打开的GIF文件是包含多幅图片的动画GIF，但您正使用的《Korvane图像处理系统》"
                           "只能读取第一幅图片进行编辑，而且如果打开后进行重新保存，也只能将第一幅图片写入"
                           "文件。\r\n\r\n建议您使用《Korvane动画制作》打开、编辑该动画文件。"),
            WarningBox);
}

// The colour nearest to `wanted` that no visible pixel of the frame has.
TColor KeyColorOf(const TGIFFrame& frame, TColor wanted)
{
    const std::array<bool, 256> used = UsedEntries(frame.Image);
    std::vector<bool> visible(ColorCount);
    for (int i = 0; i < 256; ++i)
        if (used[i] && i != frame.TransparentIndex)
            visible[frame.Image.Palette()[i] & (ColorCount - 1)] = true;
    return UnusedColor(visible, wanted);
}

bool TakeGif(TqzImageVcl& img, TGIFImage picture, const QString& name)
{
    const auto gif = img.gifPal = std::make_shared<const TGIFImage>(std::move(picture));
    img.gifTM = gif->IsTransparent();
    img.gifbkcor = gif->BackgroundColor;
    // The colours that files name for transparent pixels are often glaring, and would fill a JPEG or a print.
    img.backColor = img.gifTM ? KeyColorOf(gif->Frames[0], clWhite) : img.gifbkcor;
    img.BackType = img.gifTM ? 0 : 1;
    RequireMemory(img.AddLayerFromGIF(*gif));
    Complete(img, name);
    // Show the warning last: the window repaints while the message box is open.
    if (gif->Frames.size() > 1)
        WarnOfAnimation(img);
    return true;
}

bool TakeBitmap(TqzImageVcl& img, const TBitmap& bmp, const QString& name)
{
    if (bmp.Empty())
        return false;
    img.backColor = clWhite;
    img.BackType = bmp.Bits() == 32 ? 0 : 2;
    RequireMemory(img.AddLayerFromBitmap(bmp));
    Complete(img, name);
    return true;
}

// Empties the document and builds it from a picture. On failure it stays empty; lack of memory throws.
template <class F> bool Open(TqzImageVcl& img, F build)
{
    img.FreePicLayers();
    auto empty = qScopeGuard([&] { img.FreePicLayers(); });
    const bool done = build();
    if (done)
        empty.dismiss();
    return done;
}
}

bool TqzImageVcl::AssignBitmap(const TBitmap& bmp)
{
    return Open(*this, [&] {
        KeepFormat(*this, bmp);
        return TakeBitmap(*this, bmp, QStringLiteral("背景图层"));
    });
}

bool TqzImageVcl::LoadPicture(const QString& filename)
{
    return Open(*this, [&] {
        const QString name = QFileInfo(filename).fileName();
        jpgjl = 90;
        if (isGiffile(filename)) {
            auto gif = ReadGifFile(filename);
            return gif && TakeGif(*this, std::move(*gif), name);
        }
        auto file = ReadPicture(filename);
        if (!file)
            return false;
        if (file->Dpi > 0 && file->Format != "ico")
            PicDPI = file->Dpi;
        if (file->Format == "bmp")
            KeepFormat(*this, file->Bitmap);
        if (!TakeBitmap(*this, file->Bitmap, name))
            return false;
        if (file->FrameCount > 1 && file->Format != "ico") // an animation of another kind, called a GIF
            WarnOfAnimation(*this);
        return true;
    });
}
