/*
 * Fills the option bar's list of custom shapes. ShapePicture turns each file into the picture
 * shown for it, and choosing a row puts that row's path into ShapeFile. The start step creates the
 * list, which has to happen before the button command or loadShapelst runs, since both reach it
 * through a lookup by name that is dereferenced unchecked.
 */
#include "paint/shape_list.h"

#include "paint/category_list.h"
#include "platform/canvas.h"
#include "raster/masks.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "ui/content_picture.h"

namespace kvimage
{
// Shapes are stored white on black and shown black on white.
static QImage ShapePicture(const QString& path)
{
    std::optional<TBitmap> picture = ReadContentBitmap(path);
    if (!picture)
        return {};
    // Only 8-bit pictures are inverted; other depths are shown in their own colours.
    if (picture->Bits() != 8)
        return ImageOf(*picture);
    TBitmap grey(picture->Width(), picture->Height(), 8);
    TCanvas(grey).Draw(0, 0, *picture);
    InvertBmp8Bit(grey);
    return ImageOf(grey);
}

namespace
{
class TShapeList : public TCategoryList
{
public:
    explicit TShapeList(TForm1& main)
        : TCategoryList(main, {.List = "SellstView",
                               .Folder = "Shape",
                               .Masks = {"*.bmp", "*.rex"},
                               .Read = ShapePicture,
                               .Choice = main.OptionBar().ShapeChoice(),
                               .Common = "常用形状"})
    {
    }

private:
    void Take(int row) override { main.OptionBar().ShapeFile = Path(row); }
};
}

static TCategoryList& Shapes(TForm1& main)
{
    return *main.findChild<TCategoryList*>("SellstView");
}

void loadShapelst(TForm1& main, const QString& category)
{
    if (Shapes(main).Category() == category)
        Shapes(main).Load();
}

// The list is found as a child of the main window, which therefore also deletes it.
static const TStartStep shapes{81, "正在调入画笔样式...",
                               [](TForm1& main) { (new TShapeList(main))->Load(); }};
static const TCommands commands{{"Button4Click", [](TForm1& main) { Shapes(main).ShowCategories(); }}};
}
