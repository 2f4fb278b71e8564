#include "filecmd/gif_dialog.h"

#include "codecs/pictures.h"
#include "model/channels.h"
#include "platform/files.h"
#include "raster/quantize.h"
#include "ui/file_dialog.h"

#include <QFileInfo>
#include <QGuiApplication>
#include <QListWidget>
#include <QMouseEvent>
#include <QScopeGuard>

namespace kvimage
{
constexpr int KeyEntry = 255;

// Every entry is its own grey; the key colour takes the place of white.
static TBitmap InGreys(const TBitmap& picture, std::optional<TColor> key)
{
    TBitmap greys = TBitmap::Raw(picture.Width(), picture.Height(), 8);
    for (int y = 0; y < picture.Height(); ++y)
        for (int x = 0; x < picture.Width(); ++x) {
            const TPixel pixel = picture.Pixel(x, y);
            const int grey = LumaOf(pixel);
            greys.Row(y)[x] = !key ? grey : ColorOf(pixel) == *key ? KeyEntry : std::min(grey, KeyEntry - 1);
        }
    return greys;
}

TGIFImage BuildGif(const TBitmap& picture, const TGifChoice& choice)
{
    const std::optional<TColor> key = choice.Transparent ? std::optional(choice.Key) : std::nullopt;
    const int count = key ? KeyEntry : 256;
    TGIFImage gif;
    gif.Width = picture.Width();
    gif.Height = picture.Height();
    gif.BackgroundColor = choice.Key;
    TGIFFrame frame;
    if (choice.Colors == TGifChoice::Greys) {
        const int grey = (RedOf(choice.Key) + GreenOf(choice.Key) + BlueOf(choice.Key)) / 3;
        gif.BackgroundColor = ColorOf(grey, grey, grey);
        frame.Image = InGreys(picture, key);
    } else {
        TPalette palette = choice.Palette;
        if (choice.Colors == TGifChoice::System)
            palette = TBitmap::SystemPalette();
        else if (choice.Colors == TGifChoice::Optimized && choice.Dither)
            palette = OptimizedPalette(picture, count, key);
        else if (choice.Colors == TGifChoice::Optimized)
            palette = BuildOptimizedPalette(picture);
        frame.Image = ReduceColors(picture, palette, choice.Dither, count, key);
    }
    if (key)
        frame.TransparentIndex = KeyEntry;
    gif.Frames.push_back(std::move(frame));
    return gif;
}

std::optional<TPalette> ReadPalette(const QString& path)
{
    if (ExtensionOf(path) == "gif") {
        const auto gif = ReadGifFile(path);
        if (!gif)
            return {};
        const TGIFFrame& frame = gif->Frames[0];
        TPalette palette = frame.Image.Palette();
        if (frame.TransparentIndex >= 0) // the entry that gives way to a key colour is the one nobody sees
            std::swap(palette[frame.TransparentIndex], palette[KeyEntry]);
        return palette;
    }
    const auto bitmap = LoadPicture(path);
    return bitmap && bitmap->Bits() == 8 ? std::optional(bitmap->Palette()) : std::nullopt;
}

TForm12::TForm12(QWidget* parent, const TBitmap& picture, const QString& file, TColor key, bool transparent)
    : TDialog(parent, "保存 GIF"), IMG(picture)
{
    Image1 = Named(new QLabel(this), "Image1", "点击图像可以选取透明色");
    Image1->setCursor(Qt::CrossCursor);
    Image1->installEventFilter(this);
    QScrollArea* const scroll = Scrolling(Image1, Qt::AlignLeft | Qt::AlignTop);

    LB = Named(new QListWidget(this), "LB");
    LB->addItems({"系统调色板", "灰度调色板", "优化调色板"});
    LB->setCurrentRow(TGifChoice::Optimized);
    LB->setFixedWidth(240);
    const QString folder = ContentRootPath() + "Palette/";
    for (const QString& name : GetFileList(folder + "*.gif"))
        AddPalette(name, folder + name);
    if (ExtensionOf(file) == "gif" && QFileInfo(file).isFile()) {
        AddPalette(file, file);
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

    connect(LB, &QListWidget::currentRowChanged, this, &TForm12::Rebuild);
    connect(load, &QPushButton::clicked, this, &TForm12::LoadPalette);
    connect(Ck, &QCheckBox::toggled, this, &TForm12::Rebuild);
    connect(Ck1, &QCheckBox::toggled, this, &TForm12::Rebuild);
    connect(Corbox, &TColorBox::Chosen, this, [this] {
        if (Ck->isChecked())
            Rebuild();
    });
    Rebuild();
}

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
    if (ReadPalette(path))
        AddPalette(path, path);
    else if (ExtensionOf(path) == "bmp")
        ShowMessage(this, path + " 不是256色位图！", QMessageBox::Critical);
}

void TForm12::Rebuild()
{
    QGuiApplication::setOverrideCursor(Qt::WaitCursor);
    const auto restore = qScopeGuard(QGuiApplication::restoreOverrideCursor);
    TGifChoice choice;
    choice.Colors = TGifChoice::TColors(std::clamp(LB->currentRow(), 0, int(TGifChoice::Given)));
    if (choice.Colors == TGifChoice::Given)
        choice.Palette =
            ReadPalette(LB->currentItem()->data(Qt::UserRole).toString()).value_or(TBitmap::SystemPalette());
    choice.Dither = Ck1->isChecked();
    choice.Transparent = Ck->isChecked();
    choice.Key = Corbox->Selected();
    nGIF = BuildGif(IMG, choice);

    // Clear places show the checkerboard of the document window.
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
        const QPoint at = static_cast<QMouseEvent*>(event)->position().toPoint();
        if (IMG.Box().Contains(at.x(), at.y())) {
            Corbox->SetSelected(ColorOf(IMG.Pixel(at.x(), at.y())));
            if (Ck->isChecked())
                Rebuild();
        }
    }
    return TDialog::eventFilter(target, event);
}
}
