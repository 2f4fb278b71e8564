#pragma once

#include "codecs/gif.h"
#include "ui/color_box.h"
#include "ui/dialog.h"

class QListWidget;

namespace kvimage
{
struct TGifChoice
{
    enum TColors
    {
        System,
        Greys,
        Optimized,
        Given // from a file
    } Colors = Optimized;
    TPalette Palette{};
    bool Dither = true;
    bool Transparent = false; // pixels of the key colour
    TColor Key = clWhite;
    bool ClearsNear = false; // also pixels whose nearest palette colour is the key colour
};
TGIFImage BuildGif(const TBitmap& picture, const TGifChoice& choice);
// The palette colour that a pixel gets, before any pixel is made transparent.
TColor PaletteColor(const TBitmap& picture, const TGifChoice& choice, TPixel pixel);

// Reads the palette of a GIF file or an 8-bit BMP file.
std::optional<TPalette> ReadPalette(const QString& path);

// Palette, dithering and transparent colour of a GIF picture, with a preview.
class TForm12 : public TDialog
{
    Q_OBJECT
public:
    // The picture must outlive the dialog. The file's own palette is offered when it is a GIF file.
    TForm12(QWidget* parent, const TBitmap& picture, const QString& file, TColor key, bool transparent);

    const TGIFImage& Gif() const { return nGIF; }
    bool Transparent() const { return Ck->isChecked(); }

protected:
    bool eventFilter(QObject* target, QEvent* event) override;

private:
    void AddPalette(const QString& title, const QString& path);
    void LoadPalette();
    TGifChoice Choice() const;
    void KeyChosen();
    void Rebuild();

    const TBitmap& IMG;
    TGIFImage nGIF;
    bool keychosen = false; // by the user: an opened GIF that is only saved gets no new holes
    QListWidget* LB;
    QCheckBox *Ck, *Ck1;
    TColorBox* Corbox;
    QLabel* Image1;
};
}
