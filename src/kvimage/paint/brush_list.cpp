/*
 * Fills the brush list of the option bar and passes the chosen style on to it. Each thumbnail is
 * the first cell of a sheet, cut out by the sizes in the ini file, and choosing a row sends the
 * file, spacing, size and rotation to the option bar. A start step creates the list, and later
 * code finds it by its type among the children of the main window.
 */
#include "paint/brush_list.h"

#include "docwindow/tool_codes.h"
#include "paint/brush_style.h"
#include "platform/numbers.h"
#include "platform/settings.h"
#include "platform/texts.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "ui/controls.h"

#include <QFileInfo>

namespace kvimage
{
namespace
{
// The settings of a style, from up to three files. First() reads only the first file; for Last() a later file
// overrides an earlier one.
class TStyleSettings
{
public:
    explicit TStyleSettings(const QString& file) : name(QFileInfo(file).fileName())
    {
        const QString folder = QFileInfo(file).path();
        // The order counts: First() reads files[0], and Last() lets the later names win.
        for (const char* ini : {"/PenBrush.ini", "/PenBrush1.ini", "/PenBrush2.ini"})
            files.emplace_back(folder + ini);
    }
    int First(const char* key, int otherwise) const { return Read(files[0], key, otherwise); }
    int Last(const char* key, int otherwise) const
    {
        // Each result is the fallback for the next file. With Space 100 in the first file, 50 in
        // the second and none in the third, the result is 50.
        for (const TIni& file : files)
            otherwise = Read(file, key, otherwise);
        return otherwise;
    }

private:
    int Read(const TIni& file, const char* key, int otherwise) const
    {
        const auto text = file.Value(name, key);
        return text ? LenientInt(*text) : otherwise;
    }

    QString name;
    std::vector<TIni> files;
};

// The first tip of a sheet.
QImage FirstTip(const QString& file)
{
    const QImage sheet = ImageOf(LoadTip(file, clBlack));
    const TStyleSettings settings(file);
    // The clamp keeps the cell inside the sheet; without an entry the whole sheet is the tip.
    return sheet.copy(0, 0, Clamp(settings.First("PenWidth", sheet.width()), 1, sheet.width()),
                      Clamp(settings.First("PenHeight", sheet.height()), 1, sheet.height()));
}
}

TBrushList::TBrushList(TForm1& main)
    : TCategoryList(main, {.List = "PenLv",
                           .Folder = "PenStyle",
                           .Masks = {"*.pen", "*.bmp"},
                           .Read = FirstTip,
                           .Choice = main.OptionBar().BrushChoice(),
                           .Common = "常用风格"})
{
}

void TBrushList::Take(int row)
{
    TOptionBar& bar = main.OptionBar();
    const QString file = Path(row);
    const QSize size = PictureSize(row);
    bar.Brush = {file, item(row)->text(), size.width(), size.height()};

    const TStyleSettings settings(file);
    // A style without a Space entry keeps the spacing that the brush tool has now.
    bar.SetBrushSpacing(settings.Last("Space", bar.Options(tcBrush).BrushSpacing));
    bar.SetBrushSize({settings.Last("DefWidth", size.width()), settings.Last("DefHeight", size.height())});
    // An order of 1 is the second entry of the export dialog's list, the random angle.
    bar.SetBrushRotation(settings.First("RevoleSpace", 0), settings.First("RevoleOrder", 0) == 1);
}

static void LoadBrushes(TForm1& main)
{
    auto* const list = new TBrushList(main);
    list->Load();
    // Load() has already chosen the first row, which remains the choice in a list of three or
    // fewer.
    if (list->count() > 3)
        list->Choose(2);
}

static const TStartStep brushes{80, "正在调入画笔样式...", LoadBrushes};
static const TCommands commands{
    {"Button3Click", [](TForm1& main) { main.findChild<TBrushList*>()->ShowCategories(); }},
};
}
