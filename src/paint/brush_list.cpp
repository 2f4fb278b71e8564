/*
 * Shows brush styles in a drop-down list and hands the chosen one to the option bar. loadpenstyle
 * reads the current category from the shipped and the user's folder, Add makes an item from the
 * first tip of a file, and Choose copies the file, size and settings of a row into the bar.
 * ShowCategories fills a menu whose entries lead to TakeCategory and so to a new load.
 */
#include "paint/brush_list.h"

#include "paint/brush_style.h"
#include "platform/files.h"
#include "platform/numbers.h"
#include "platform/settings.h"
#include "platform/texts.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "shell/option_bar.h"
#include "ui/controls.h"

#include <QActionGroup>
#include <QCollator>
#include <QFileInfo>
#include <QMenu>
#include <QPainter>

namespace kvimage
{
constexpr int PictureSize = 100;
constexpr int FileRole = Qt::UserRole, SizeRole = Qt::UserRole + 1;

namespace
{
// A caption with numbers in their order, so that 8 comes before 13.
class TStyleItem : public QListWidgetItem
{
public:
    using QListWidgetItem::QListWidgetItem;
    bool operator<(const QListWidgetItem& other) const override
    {
        // Sorting compares many pairs, so the collator is built once and kept.
        static const QCollator collator = [] {
            QCollator order(QLocale(QLocale::Chinese));
            order.setNumericMode(true);
            return order;
        }();
        return collator.compare(text(), other.text()) < 0;
    }
};

// The settings of a style; a later file goes before an earlier one.
class TStyleSettings
{
public:
    explicit TStyleSettings(const QString& file) : name(QFileInfo(file).fileName())
    {
        // The file name with its ending is the section: for a.pen, section a.pen is read from the
        // ini files in the same folder.
        const QString folder = QFileInfo(file).path();
        for (const char* ini : {"/PenBrush.ini", "/PenBrush1.ini", "/PenBrush2.ini"})
            files.emplace_back(folder + ini);
    }
    int First(const char* key, int otherwise) const { return Read(files[0], key, otherwise); }
    int Last(const char* key, int otherwise) const
    {
        // Each file that has the key overrides the value so far: Space 10 in PenBrush.ini and 25
        // in PenBrush2.ini give 25. Without an entry the default comes through.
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
    TBitmap tip = LoadTip(file, clBlack);
    const TStyleSettings settings(file);
    const int width = settings.First("PenWidth", tip.Width()),
              height = settings.First("PenHeight", tip.Height());
    // This QImage only borrows the pixels of tip, so the part returned has to be a copy that
    // outlives it. A sheet 400 wide with PenWidth 100 gives its left 100 columns.
    const QImage image(tip.Row(0), tip.Width(), tip.Height(), qsizetype(tip.Stride()), QImage::Format_ARGB32);
    return image.copy(0, 0, Clamp(width, 1, tip.Width()), Clamp(height, 1, tip.Height()));
}

QPixmap Picture(const QImage& tip, int size)
{
    QPixmap picture(size, size);
    picture.fill(Qt::transparent);
    // A tip is made smaller but not larger: one of 40 x 20 stands at (30, 40) in a picture of 100.
    const bool fits = tip.width() <= size && tip.height() <= size;
    const QImage shown = fits ? tip : tip.scaled(size, size, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    QPainter(&picture).drawImage((size - shown.width()) / 2, (size - shown.height()) / 2, shown);
    return picture;
}
}

TBrushList::TBrushList(TForm1& main) : TDropList(main, "PenLv"), main(main)
{
    setViewMode(IconMode);
    setMovement(Static);
    setResizeMode(Adjust);
    setUniformItemSizes(true);
    setIconSize({PictureSize, PictureSize});
    setGridSize({PictureSize + 16, PictureSize + 28});
    resize(6 * (PictureSize + 16) + 24, 3 * (PictureSize + 28) + 8);
    for (const char* name : {"Image1", "Label16", "Label17"})
        DropsAtPress(*main.OptionBar().Control(name));
}

// Of the shipped styles or of the user's own.
static QString StyleFolder(bool user)
{
    const QString folder = FindFile(RegReadStr("Path", user ? "PenStyle1" : "PenStyle", {}));
    if (!QFileInfo(folder).isDir()) // the content may lie above the program
        return FindFile((user ? UserDataPath() : ContentRootPath()) + "PenStyle/");
    // Callers append a category or a mask directly, so the folder has to end in a slash.
    return folder.endsWith('/') ? folder : folder + '/';
}

void TBrushList::Add(const QString& file, bool user)
{
    try {
        // Read before the item exists, so that a failure adds no half-filled row. The item joins
        // the list through its parent argument, and the list then owns it.
        const QImage tip = FirstTip(file);
        auto* item = new TStyleItem(QIcon(Picture(tip, PictureSize)),
                                    (user ? ">" : "") + QFileInfo(file).completeBaseName(), this);
        item->setData(FileRole, file);
        item->setData(SizeRole, tip.size());
    } catch (const std::exception&) { // a picture that cannot be read is no style
    }
}

void TBrushList::loadpenstyle()
{
    clear();
    for (const bool user : {false, true}) {
        const QString folder = StyleFolder(user) + category;
        for (const char* mask : {"*.pen", "*.bmp"})
            for (const QString& name : GetFileList(folder + mask, QDir::Files | QDir::Hidden))
                Add(folder + name, user);
    }
    // Sorting comes after both folders, so their styles mix, and before Choose, because it changes
    // the rows. With an empty list Choose returns early and the bar keeps its brush.
    sortItems();
    Choose(0);
}

void TBrushList::Choose(int row)
{
    // A row out of range gives null and so an empty file name, which ends the method before style
    // is used again.
    const QListWidgetItem* const style = item(row);
    const QString file = style ? style->data(FileRole).toString() : QString();
    if (!QFileInfo::exists(file))
        return;
    TOptionBar& bar = main.OptionBar();
    const QSize size = style->data(SizeRole).toSize();
    bar.Brush = {file, style->text(), size.width(), size.height()};
    auto* const picture = bar.Control<QLabel>("Image1");
    // Drop reads this row back when it opens the list.
    picture->setProperty("Tag", row);
    try {
        picture->setPixmap(Picture(FirstTip(file), 40));
    } catch (const std::exception&) { // gone since the list was made: the stroke will say so
    }
    bar.Control<QLabel>("Label17")->setText(style->text());

    const TStyleSettings settings(file);
    const auto spin = [&bar](const char* name) { return bar.Control<TSpinEdit>(name); };
    // Space falls back to the value already in the control, width and height to the size of the
    // tip.
    spin("OpnEdit8")->SetValue(settings.Last("Space", spin("OpnEdit8")->Value()));
    spin("opnEdit12")->SetValue(settings.Last("DefWidth", size.width()));
    spin("opnEdit13")->SetValue(settings.Last("DefHeight", size.height()));

    // A step of 15 shows 15度, ticks the box and enables the angle, while 0 unticks and disables
    // them. RevoleOrder 1 changes only the text.
    const int step = settings.First("RevoleSpace", 0);
    auto* const angle = bar.Control<QComboBox>("opnCb8");
    angle->setEditText(settings.First("RevoleOrder", 0) == 1 ? "随机旋转" : QString::number(step) + "度");
    bar.Control<QCheckBox>("opnCk16")->setChecked(step != 0);
    angle->setEnabled(step != 0);
    angle->setProperty("Tag", step);
    hide();
}

void TBrushList::Drop()
{
    const QWidget& picture = *main.OptionBar().Control("Image1");
    if (count() > 0)
        ShowBelow(picture, picture.property("Tag").toInt());
}

void TBrushList::ShowCategories()
{
    QMenu& menu = *main.PopupMenu("PopupMenu7");
    QAction* const common = main.Item("N249");
    // actions() returns a list of its own, so items can be deleted during the loop. The common
    // item stays, and its empty data stands for no category.
    for (QAction* item : menu.actions())
        if (item != common)
            delete item;
    common->setData(QString());
    common->setChecked(category.isEmpty());
    for (const bool user : {false, true})
        for (const QString& name : GetFileList(StyleFolder(user) + "*.*", QDir::Dirs)) {
            QAction* const item = main.AddItem("PopupMenu7", name, "N249Click");
            item->setData(name);
            item->setCheckable(true);
            item->setActionGroup(common->actionGroup());
            item->setChecked(name + '/' == category);
        }
    const QWidget* const button = main.OptionBar().Control("Button3");
    menu.popup(button->mapToGlobal(QPoint(0, button->height())));
}

void TBrushList::TakeCategory(const QString& name)
{
    category = name.isEmpty() ? name : name + '/';
    loadpenstyle();
    // A category without styles falls back to none; the second call has an empty name, so it goes
    // no deeper.
    if (count() == 0 && !name.isEmpty())
        TakeCategory({});
    else
        Drop();
}

static void LoadBrushes(TForm1& main)
{
    auto* const list = new TBrushList(main);
    list->loadpenstyle();
    // loadpenstyle has already chosen row 0; from four styles on the third takes its place.
    if (list->count() > 3)
        list->Choose(2);
}

static TBrushList& Brushes(TForm1& main)
{
    // findChild gives null until LoadBrushes has made the list, so the commands need that step
    // first.
    return *main.findChild<TBrushList*>();
}

static const TStartStep brushes{80, "正在调入画笔样式...", LoadBrushes};
static const TCommands commands{
    {"Button3Click", [](TForm1& main) { Brushes(main).ShowCategories(); }},
    {"N249Click", [](TForm1& main) { Brushes(main).TakeCategory(CommandSender()->data().toString()); }},
};
}
