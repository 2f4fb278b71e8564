/*
 * Adds pictures, texts and photo frames to the active document and sets layer masks from files.
 * Text goes through AddLayer; the others run as a RunCommand body, which receives the document and
 * reports success by its result. Existing state is recorded in the history before it changes,
 * whereas a new layer is recorded after it has been added. The table at the end offers the file
 * based actions to the picture lists.
 */
#include "commands/decorate.h"

#include "commands/layer_commands.h"
#include "docwindow/document_window.h"
#include "filecmd/add_layers.h"
#include "model/selection.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "shell/picture_tab.h"
#include "text3d/text_layers.h"

#include <QFileInfo>

namespace kvimage
{
bool kvAddBitmapToImage(TForm1& main, const TBitmap& srcbmp, const TBitmap& mskbmp, const QString& layername)
{
    return RunCommand(main, {.Changes = chStack | chSelection, .Failure = "添加图层失败！"},
                      [&](TForm2& document) {
                          TqzImageVcl& img = *document.qzImg;
                          // The selection is recorded while it is still active, and it is dropped
                          // only after AddCentredLayer, which needs it to find the middle.
                          if (img.SelRgn.nSeled)
                              document.AddSelRgnChangeHistory("调整选区");
                          if (!AddCentredLayer(img, srcbmp, mskbmp, layername))
                              return false;
                          img.SelRgn.nSeled = false;
                          document.AddLayerAddHistory("添加图层", img.CurrID);
                          return true;
                      });
}

bool kvCreateTextLayer(TForm1& main, int x, int y, const TkvFont& txtft)
{
    return AddLayer(main, [&](TqzImageVcl& img) { return CreateTextLayer(img, x, y, txtft); });
}

bool kvAddFrametoLayer(TForm1& main, const QString& filename, TFrameSource source)
{
    if (!QFileInfo::exists(filename))
        return false;
    return RunCommand(
        main, {.Changes = chPixels | chStack, .Status = "正在添加边框图层..."}, [&](TForm2& document) {
            TqzImageVcl& img = *document.qzImg;
            // A negative result means that there is no frame layer yet. The difference decides
            // between an update, recorded beforehand, and a new layer, recorded afterwards.
            const int former = PhotoFrameLayer(img);
            if (former >= 0)
                document.AddLayerChangeHistory("更新边框", former, lpColors | lpAlpha | lpMask | lpMixing);
            // The message depends on the case, so it is thrown here and not given as a fixed
            // Failure text.
            if (!FitPhotoFrame(img, filename, source))
                throw TCommandFailed{former >= 0 ? "更新边框出错！" : "添加边框出错！"};
            if (former < 0)
                document.AddLayerAddHistory("添加图层", img.CurrID);
            return true;
        });
}

bool qzSetLayerMaskFile(TForm1& main, const QString& filename)
{
    if (!QFileInfo::exists(filename))
        return false;
    return RunCommand(main, {.Failure = "载入图像失败！", .Status = "正在设置图层蒙板..."},
                      [&](TForm2& document) {
                          // Read first, so that an unreadable file ends the command before the
                          // layer or its history is touched.
                          const std::optional<TBitmap> picture = ReadMaskPicture(filename);
                          if (!picture)
                              return false;
                          TqzImageVcl& img = *document.qzImg;
                          TqzLayer& layer = img.CurrentLayer();
                          if (!layer.UseMark) { // adding the mask is a step of its own
                              document.AddLayerMaskChangeHistory("添加蒙板", img.CurrID);
                              const TRect frame = LayerFrame(img, img.CurrID);
                              layer.Mark = TBitmap(frame.Width(), frame.Height());
                              layer.UseMark = true;
                          }
                          // A layer without a mask gets two entries, one before the new mask is
                          // made and this one before the picture goes into it. A layer that
                          // already has a mask gets just this one.
                          document.AddLayerMaskChangeHistory("添加蒙板", img.CurrID);
                          return img.SetMarkBmp(img.CurrID, *picture);
                      });
}

// Frames picked from a list pass fsPalette in place of the default fsTemplate. The results are
// dropped, as these callbacks return nothing.
static const TPictureUses uses{
    {"Mask", [](TListedPicture& chosen) { qzSetLayerMaskFile(chosen.Main, chosen.Path); }},
    {"Frame", [](TListedPicture& chosen) { kvAddFrametoLayer(chosen.Main, chosen.Path, fsPalette); }},
    {"Image", [](TListedPicture& chosen) { qzaddimagefromfile(chosen.Main, chosen.Path); }},
};
}
