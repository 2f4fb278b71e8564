/*
 * Turns a picture into a GIF of one frame with at most 256 colours, and lets the user tune it in a
 * dialog. A change of palette, dithering or transparency ends in Rebuild, which collects the
 * controls with Choice, encodes with BuildGif and draws the result into the preview. The result
 * stays in nGIF, so what is shown is also what the caller gets. A click on the preview takes a new
 * key colour from the source picture and rebuilds in the same way if transparency is on.
 */
#include "filecmd/gif_dialog.h"

#include "codecs/pictures.h"
#include "model/channels.h"
#include "platform/files.h"
#include "platform/palette.h"
#include "raster/quantize.h"
#include "ui/file_dialog.h"

#include <QGuiApplication>
#include <QListWidget>
#include <QMouseEvent>
#include <QScopeGuard>

#include <span>

namespace kvimage
{
// The last palette entry is set aside for transparent pixels, which leaves entries 0 to 254 for
// visible ones.
constexpr int KeyEntry = 255;

// Each palette entry is the grey of its number; the key colour takes the place of white.
static TBitmap InGreys(const TBitmap& picture, std::optional<TColor> key, bool clearsnear)
{
    TBitmap greys = TBitmap::Raw(picture.Width(), picture.Height(), 8);
    for (int y = 0; y < picture.Height(); ++y)
        for (int x = 0; x < picture.Width(); ++x) {
            const TPixel pixel = picture.Pixel(x, y);
            const int grey = LumaOf(pixel);
            // With clearsnear the comparison is by grey value, so another colour that has the same
            // grey as the key becomes transparent too.
            const bool clear =
                key && (ColorOf(pixel) == *key || (clearsnear && grey == LumaOf(PixelOf(*key))));
            // Visible pixels must stay off entry 255 while there is a key: a white pixel of grey
            // 255 is stored as 254. Without a key it keeps 255.
            greys.Row(y)[x] = clear ? KeyEntry : key ? std::min(grey, KeyEntry - 1) : grey;
        }
    return greys;
}

// The palette for a picture in colour. An optimised palette leaves out the key colour.
static TPalette PaletteOf(const TBitmap& picture, const TGifChoice& choice, int count = 256,
                          std::optional<TColor> key = {})
{
    // Greys never gets here, because both callers deal with it first; it would fall through to the
    // optimised palette.
    if (choice.Colors == TGifChoice::System)
        return TBitmap::SystemPalette();
    if (choice.Colors == TGifChoice::Given)
        return choice.Palette;
    // Only the dithering branch heeds count and key. The other palettes come back with all their
    // entries, which is why BuildGif hands count and key to ReduceColors as well.
    return choice.Dither ? OptimizedPalette(picture, count, key) : BuildOptimizedPalette(picture);
}

// Gives the key colour to each pixel that no colour of the palette suits better.
static TBitmap WithKey(const TBitmap& picture, const TPalette& palette, TColor key)
{
    TNearestEntries nearest(palette, 256);
    TBitmap keyed = picture;
    for (int y = 0; y < keyed.Height(); ++y)
        for (TPixel& pixel : std::span(keyed.Pixels(y), keyed.Width())) {
            const TColor color = ColorOf(pixel);
            // A tie goes to the key colour. If the palette itself contains the key, a pixel
            // closest to that entry has equal distances and is therefore cleared.
            if (nearest.Distance(key, color) <= nearest.Distance(palette[nearest(color)], color))
                pixel = PixelOf(key);
        }
    return keyed;
}

// Works with all 256 entries and without a key, so the answer does not depend on which colour is
// transparent at the moment.
TColor PaletteColor(const TBitmap& picture, const TGifChoice& choice, TPixel pixel)
{
    const int grey = LumaOf(pixel);
    if (choice.Colors == TGifChoice::Greys)
        return ColorOf(grey, grey, grey);
    const TPalette palette = PaletteOf(picture, choice);
    return palette[NearestEntry(palette, 256, ColorOf(pixel))];
}

TGIFImage BuildGif(const TBitmap& picture, const TGifChoice& choice)
{
    const std::optional<TColor> key = choice.Transparent ? std::optional(choice.Key) : std::nullopt;
    // Counts the entries open to visible pixels: 255 with a key, since number 255 is taken,
    // otherwise 256.
    const int count = key ? KeyEntry : 256;
    TGIFImage gif;
    gif.Width = picture.Width();
    gif.Height = picture.Height();
    gif.BackgroundColor = choice.Key;
    TGIFFrame frame;
    if (choice.Colors == TGifChoice::Greys) {
        // The background has to be a grey like the rest of the palette, so the channels are
        // averaged: 255, 128 and 0 give 383 / 3 = 127.
        const int grey = (RedOf(choice.Key) + GreenOf(choice.Key) + BlueOf(choice.Key)) / 3;
        gif.BackgroundColor = ColorOf(grey, grey, grey);
        frame.Image = InGreys(picture, key, choice.ClearsNear);
    } else if (key && choice.ClearsNear) {
        // Two palettes are needed. The first, made without a key, decides which pixels are near
        // enough to the key; the second is made from the picture after those pixels have changed,
        // so they need no visible colours any more.
        const TBitmap keyed = WithKey(picture, PaletteOf(picture, choice), *key);
        TPalette palette = PaletteOf(keyed, choice, count, key);
        // Suppose the key is at entry 7 and a blue at 255: entry 7 becomes that blue, which would
        // otherwise be lost when the last entry goes to the key.
        std::ranges::replace(palette, *key, TColor(palette[KeyEntry])); // the key colour gets this entry
        frame.Image = ReduceColors(keyed, palette, choice.Dither, count, key);
    } else {
        const TPalette palette = PaletteOf(picture, choice, count, key);
        frame.Image = ReduceColors(picture, palette, choice.Dither, count, key);
    }
    if (key)
        frame.TransparentIndex = KeyEntry;
    gif.Frames.push_back(std::move(frame));
    return gif;
}

// The extension decides how the file is read. The result is empty when the file can't be read, or
// when a picture other than a GIF does not have 8 bits.
std::optional<TPalette> ReadPalette(const QString& path)
{
    if (ExtensionOf(path) == "gif") {
        const auto gif = ReadGifFile(path);
        if (!gif)
            return {};
        const TGIFFrame& frame = gif->Frames[0];
        TPalette palette = frame.Image.Palette();
        // A key colour will replace the last entry: let that be the one nobody sees.
        if (frame.TransparentIndex >= 0)
            std::swap(palette[frame.TransparentIndex], palette[KeyEntry]);
        return palette;
    }
    const auto bitmap = LoadPicture(path);
    return bitmap && bitmap->Bits() == 8 ? std::optional(bitmap->Palette()) : std::nullopt;
}

// Whether the palette has all colours of the picture, apart from the key colour.
static bool HasColors(const TPalette& palette, const TBitmap& picture, TColor key)
{
    // One flag for each possible colour makes the test a single lookup per pixel. The mask keeps
    // an index inside the table when a palette value has higher bits set.
    std::vector<bool> known(ColorCount);
    // Pixels of the key colour need no visible entry, so the key counts as known from the start.
    known[key & (ColorCount - 1)] = true;
    for (const TColor color : palette)
        known[color & (ColorCount - 1)] = true;
    for (int y = 0; y < picture.Height(); ++y)
        for (int x = 0; x < picture.Width(); ++x)
            if (!known[ColorOf(picture.Pixel(x, y))])
                return false;
    return true;
}

TForm12::TForm12(QWidget* parent, const TBitmap& picture, const QString& file, TColor key, bool transparent)
    : TDialog(parent, "保存 GIF"), IMG(picture)
{
    Image1 = Named(new QLabel(this), "Image1", "点击图像可以选取透明色");
    Image1->setCursor(Qt::CrossCursor);
    Image1->installEventFilter(this);
    QScrollArea* const scroll = Scrolling(Image1, Qt::AlignLeft | Qt::AlignTop);

    // The first three rows follow the order of TGifChoice::TColors, since Choice turns the row
    // number into that type. Rows from 3 on are palette files.
    LB = Named(new QListWidget(this), "LB");
    LB->addItems({"系统调色板", "灰度调色板", "优化调色板"});
    LB->setCurrentRow(TGifChoice::Optimized);
    LB->setFixedWidth(240);
    const QString folder = ContentRootPath() + "Palette/";
    for (const QString& name : GetFileList(folder + "*.gif"))
        AddPalette(name, folder + name);
    if (const auto own = ExtensionOf(file) == "gif" ? ReadPalette(file) : std::nullopt) {
        AddPalette(file, file);
        // The row just added is the last one. It is chosen only if it can show the picture without
        // loss.
        if (HasColors(*own, picture, key)) // new colours would turn into old ones
            LB->setCurrentRow(LB->count() - 1);
    }
    QPushButton* const load = Button(this, "Button1", "载入调色板");
    Ck = Check(this, "Ck", "透明 透明色:", transparent);
    Corbox = Named(new TColorBox(this), "Corbox");
    Corbox->SetSelected(key);
    Ck1 = Check(this, "Ck1", "扩散仿色（适用于高色彩的复杂图像）", true);

    auto* side = new QVBoxLayout;
    side->addWidget(LB, 1);
    side->addWidget(load);
    side->addSpacing(8);
    side->addWidget(Ck);
    side->addWidget(Corbox);
    side->addWidget(Ck1);
    auto* row = new QHBoxLayout;
    row->addLayout(side);
    row->addWidget(scroll, 1);
    Body->addLayout(row, 1);
    resize(820, 560);

    // Connected after the controls have their first values, so that filling them does not encode
    // the picture several times. The one call at the end makes the first GIF.
    connect(LB, &QListWidget::currentRowChanged, this, &TForm12::Rebuild);
    connect(load, &QPushButton::clicked, this, &TForm12::LoadPalette);
    connect(Ck, &QCheckBox::toggled, this, &TForm12::KeyChosen);
    connect(Ck1, &QCheckBox::toggled, this, &TForm12::Rebuild);
    connect(Corbox, &TColorBox::Chosen, this, [this] {
        if (Ck->isChecked())
            KeyChosen();
    });
    Rebuild();
}

// Only the path is kept with the row; Choice reads the palette from the file whenever it needs it.
// The list owns the item.
void TForm12::AddPalette(const QString& title, const QString& path)
{
    auto* item = new QListWidgetItem(title, LB);
    item->setData(Qt::UserRole, path);
    item->setToolTip(title);
}

void TForm12::LoadPalette()
{
    const QString path = ChooseFile(this, "载入调色板", {{"位图和GIF", {"bmp", "gif"}}});
    if (path.isEmpty())
        return;
    // The palette is read here just to test the file. The new row is added but not selected.
    if (ReadPalette(path))
        AddPalette(path, path);
    else if (ExtensionOf(path) == "bmp")
        ShowError(this, path + " 不是256色位图！");
}

TGifChoice TForm12::Choice() const
{
    TGifChoice choice;
    // Row 5 is clamped to 3, a given palette, and -1, when no row is current, to the system
    // palette.
    choice.Colors = TGifChoice::TColors(std::clamp(LB->currentRow(), 0, int(TGifChoice::Given)));
    if (choice.Colors == TGifChoice::Given)
        choice.Palette =
            ReadPalette(LB->currentItem()->data(Qt::UserRole).toString()).value_or(TBitmap::SystemPalette());
    choice.Dither = Ck1->isChecked();
    choice.Transparent = Ck->isChecked();
    choice.Key = Corbox->Selected();
    choice.ClearsNear = keychosen;
    return choice;
}

// Also runs when the transparency box is toggled. The flag is never reset, so from then on near
// colours are cleared in every rebuild.
void TForm12::KeyChosen()
{
    keychosen = true;
    Rebuild();
}

void TForm12::Rebuild()
{
    QGuiApplication::setOverrideCursor(Qt::WaitCursor);
    // The guard brings the cursor back even if encoding throws.
    const auto restore = qScopeGuard(QGuiApplication::restoreOverrideCursor);
    nGIF = BuildGif(IMG, Choice());

    // Transparent pixels show the checkerboard of the document window.
    TBitmap shown(IMG.Width(), IMG.Height());
    for (int y = 0; y < shown.Height(); ++y)
        for (int x = 0; x < shown.Width(); ++x)
            if (!((x ^ y) & 16))
                shown.Pixels(y)[x] = {192, 192, 192};
    nGIF.Draw(shown, 0, 0);
    Image1->setPixmap(QPixmap::fromImage(shown.View()));
}

bool TForm12::eventFilter(QObject* target, QEvent* event)
{
    if (target == Image1 && event->type() == QEvent::MouseButtonPress) {
        // The label lies at the top left of its scroll area, so a position in it is also a pixel
        // of the picture. The box test drops clicks beside the picture.
        const QPoint at = static_cast<QMouseEvent*>(event)->position().toPoint();
        const TGIFFrame& frame = nGIF.Frames[0];
        // A transparent pixel already has the chosen colour.
        if (IMG.Box().Contains(at.x(), at.y()) && frame.Image.Row(at.y())[at.x()] != frame.TransparentIndex) {
            // Takes the source pixel rather than the one in the frame, because dithering may have
            // given that one a different palette colour.
            Corbox->SetSelected(PaletteColor(IMG, Choice(), IMG.Pixel(at.x(), at.y())));
            if (Ck->isChecked())
                KeyChosen();
        }
    }
    return TDialog::eventFilter(target, event);
}
}
