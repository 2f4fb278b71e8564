#pragma once
// Text on the picture of a frame, plain or with a layer style. Failures throw std::bad_alloc.

#include "model/document.h"
#include "platform/canvas.h"

namespace kvatmake
{
struct TTextLook
{
    TFont Font;
    bool Smooth = true;
    QString StyleFile = {}; // a missing file counts as none
};

// The size of a text whose lines end at "\n".
TSize MeasureText(const QString& txt, const TFont& font);
// (x, y) is the top left of the text, ntm its opacity from 0 to 1. The picture has 24 bits.
void DrawGoodTextToCanvas(int x, int y, const QString& txt, const TTextLook& look, float ntm,
                          TBitmap& DstBmp);

// A document of two layers: a picture and a text with its style.
class TStyledText
{
public:
    explicit TStyledText(const TBitmap& background);

    // Without a style file, the text keeps the effects it had.
    void SetText(const QString& txt, const TTextLook& look);
    TSize Size() const { return {Layer().Width(), Layer().Height()}; }
    TPoint Position() const { return {Layer().lx, Layer().ly}; }
    void MoveTo(TPoint place);
    void Center();

    TBitmap Flattened();                  // 24 bits
    TBitmap Over(const TBitmap& picture); // the same on another background of that size
    TBitmap Alone();                      // 32 bits, without the background

    const std::unique_ptr<TqzImageVcl> qzImg;

private:
    const TqzLayer& Layer() const { return qzImg->Layers[1]; }
};
}
