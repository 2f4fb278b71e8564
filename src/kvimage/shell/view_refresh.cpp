/*
 * Keeps the navigator and the status bar in step with the active document. UpdateZoomBmp rebuilds
 * the thumbnail and then calls UpdateZoomRct, which places the frame by that thumbnail's size;
 * ScrAddXY goes the other way, from thumbnail pixels to a scroll position. HasPicture guards the
 * steps that need a composite.
 */
#include "docwindow/document_window.h"
#include "platform/canvas.h"
#include "platform/numbers.h"
#include "platform/texts.h"
#include "shell/navigator.h"
#include "shell/state.h"
#include "ui/picture_view.h"

namespace kvimage
{
static bool HasPicture(const TForm2* document)
{
    return document && !document->qzImg->ShowBmp.Empty();
}

void TForm1::UpdateZoomBmp()
{
    TForm2* const document = ActiveDocument();
    if (!HasPicture(document) || !state->navigator->isVisible())
        return;
    const TBitmap& composite = document->qzImg->ShowBmp;
    const QSize box = state->navigator->Image1->size();
    // The larger ratio decides, so the thumbnail fits the box and keeps its proportions. A 2000 x
    // 1000 picture in a 200 x 150 box gives 10 and 6.67, hence 200 x 100. The lower bound of 1
    // keeps a very slim picture from losing a side.
    const double across = double(composite.Width()) / box.width(),
                 down = double(composite.Height()) / box.height();
    TBitmap small = across > down ? TBitmap(box.width(), std::max(1, Round(composite.Height() / across)))
                                  : TBitmap(std::max(1, Round(composite.Width() / down)), box.height());
    StretchHalfTone(small, small.Box(), composite, composite.Box());
    // small ends with this method, so the navigator gets a copy.
    state->navigator->Image1->SetPicture(small.View().copy());
    UpdateZoomRct();
    updateLayerInfo(document->qzImg->CurrID);
}

void TForm1::UpdateZoomRct()
{
    TForm2* const document = ActiveDocument();
    if (!document || !state->navigator->isVisible())
        return;
    const TqzImageVcl& img = *document->qzImg;
    // Written ahead of the picture check, so the zoom is also shown for a document whose composite
    // is empty.
    state->navigator->WriteZoom(img.ZoomValue);
    const QSize picture = state->navigator->Image1->PictureSize();
    if (!HasPicture(document) || picture.isEmpty())
        return;
    // Picture pixels per thumbnail pixel, one factor for both directions. With 2000 over 200 it is
    // 10, so a visible part from 500 with width 800 gets a frame from 50 with width 80.
    const double b = double(img.PicWidth) / picture.width();
    const TRect seen = img.GetRefRect();
    state->navigator->Image1->SetFrame(
        {Round(seen.left / b), Round(seen.top / b), Round(seen.Width() / b), Round(seen.Height() / b)});
}

void TForm1::ScrAddXY(int x, int y)
{
    TForm2* const document = ActiveDocument();
    const int width = state->navigator->Image1->PictureSize().width();
    if (!HasPicture(document) || width == 0)
        return;
    // x and y are a movement in thumbnail pixels. With a view width of 4000 over a thumbnail of
    // 200, a movement of 3 scrolls by 60.
    const double b = double(document->qzImg->View.width) / width;
    const TPoint now = document->View().Position();
    document->View().ScrollTo(now.x + Round(x * b), now.y + Round(y * b));
}

void TForm1::SetImgZoom(double Value)
{
    TForm2* const document = ActiveDocument();
    if (!HasPicture(document))
        return;
    SetStatus(0, "正在缩放视图...");
    document->qzImg->ZoomValue = Value;
    if (!document->qzImg->RefZoom())
        state->navigator->SetZoom(100);
    document->qzImg->RefRgnPts();
    document->FormResize();
    UpdateZoomRct();
    SetStatus(0, "就绪");
}

// Lowers v while a selection exists, so that the zoomed picture stays within MostPixels; a v of 1
// or less is left as it is. For 4000 x 3000 pixels and v = 2.5 the root is 2, less 0.5 is 1.5,
// rounded down 1, and with the fraction back 1.5.
void TForm1::GetMaxZoomV(double& v) const
{
    const TForm2* const document = ActiveDocument();
    if (!document || !document->qzImg->SelRgn.nSeled)
        return;
    const double pixels = double(document->qzImg->PicWidth) * document->qzImg->PicHeight;
    constexpr double MostPixels = 48'000'000;
    // The zoom comes down in whole steps, so it keeps its fraction.
    double whole;
    const double fraction = std::modf(v, &whole);
    if (v > 1 && pixels * v * v > MostPixels)
        v = std::max(1.0, std::floor(std::sqrt(MostPixels / pixels) - fraction) + fraction);
}

void TForm1::updateInfo(const TForm2& document, int x, int y)
{
    if (!HasPicture(&document))
        return;
    const TqzImageVcl& img = *document.qzImg;
    // At least 1, because the centimetres are divided by it: 300 pixels at 300 dpi are 2.54 cm.
    const int X = img.GetRealX(x), Y = img.GetRealY(y), dpi = std::max(1, img.PicDPI);
    const TColor color = img.ShowBmp.Box().Contains(X, Y) ? img.ShowBmp.Color(X, Y) : clWhite;
    state->navigator->WritePointer(X, Y, dpi, color);
    SetStatus(0, QString("x:%1 px , y:%2 px (x:%3 cm , y:%4 cm)")
                     .arg(X)
                     .arg(Y)
                     .arg(NumberText(X * 2.54 / dpi, 2), NumberText(Y * 2.54 / dpi, 2)));
}
}
