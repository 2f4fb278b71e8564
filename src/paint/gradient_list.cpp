/*
 * Reads gradients from two ini files and offers them in a combo box of the option bar. The index
 * in that box is what ties everything together: two fixed items, then the shipped gradients, then
 * the user's. A change of index puts the item's gradient into the option bar, while an item picked
 * by hand also goes to ItemChosen, which opens the editor for the first one. The optional
 * drop-down list copies its items from the box and hands each choice back to it.
 */
#include "paint/gradient_list.h"

#include "paint/drop_list.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "platform/texts.h"
#include "raster/gradients.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "shell/option_bar.h"
#include "ui/controls.h"

#include <QFileInfo>
#include <QStandardItemModel>

namespace kvimage
{
constexpr int Fixed = 2; // items before the stored gradients

static QString UserFile()
{
    return UserDataPath() + "Colors.ini";
}

// The folders are tried in the order listed and the first that holds the file wins; the path is
// empty when none does.
static QString ShippedFile()
{
    for (const char* folder : {"", "../../", "../"})
        if (const QString file = ProgramPath() + folder + "Colors.ini"; QFile::exists(file))
            return file;
    return {};
}

std::vector<TGradient> ReadGradients(const QString& file)
{
    const TIni ini(file);
    const auto number = [&](const QString& section, const QString& key) {
        return LenientInt(ini.Value(section, key).value_or(QString()));
    };
    // A file that counts more gradients and stops than it has bytes is damaged.
    qint64 room = QFileInfo(file).size();
    // All counts of a file draw on the same room, so that many sections can't claim too much
    // together. 500 bytes and 10 gradients leave 490 for the stops. Once room is below zero every
    // further count is 0, and the whole file is given up at the end.
    const auto count = [&](const QString& section) {
        const int entries = std::max(0, number(section, "Count"));
        room -= entries;
        return room < 0 ? 0 : entries;
    };
    std::vector<TGradient> gradients(count("Application"));
    for (std::size_t i = 0; i < gradients.size(); ++i) {
        // Sections and stops are numbered from 1 in the file, from 0 in the vectors.
        const QString section = QString::number(i + 1);
        gradients[i].resize(count(section));
        for (std::size_t k = 0; k < gradients[i].size(); ++k) {
            const QString stop = QString::number(k + 1);
            // Lengths are stored in ten-thousandths: 2500 becomes 0.25.
            gradients[i][k] = {number(section, "Color" + stop), 0,
                               number(section, "Length" + stop) / 10000.0};
        }
    }
    return room < 0 ? std::vector<TGradient>() : gradients;
}

// ItemChosen counts on this order: shipped ones first, the user's behind them.
std::vector<TGradient> StoredGradients()
{
    std::vector<TGradient> all = ReadGradients(ShippedFile());
    const std::vector<TGradient> own = ReadGradients(UserFile());
    all.insert(all.end(), own.begin(), own.end());
    return all;
}

QPixmap GradientPicture(const TGradient& stops, int width, int height)
{
    TBitmap picture(width, height);
    TCanvas canvas(picture);
    DrawGradientH(stops, canvas, 0, 0, width, height);
    return QPixmap::fromImage(picture.View());
}

static QComboBox* GradientList(TForm1& main)
{
    return main.OptionBar().Control<QComboBox>("OpnCB5");
}

void LoadJbColors(TForm1& main)
{
    const std::vector<TGradient> gradients = StoredGradients();
    QComboBox* const list = GradientList(main);
    list->clear();
    list->addItems({"新建渐变色...", "背景色与前景色渐变"});
    for (const TGradient& gradient : gradients)
        list->addItem(QIcon(GradientPicture(gradient, list->iconSize().width(), list->iconSize().height())),
                      {}, QVariant::fromValue(gradient));
    // Goes through the handler of MakeList, which sets or clears the gradient of the option bar.
    list->setCurrentIndex(gradients.empty() ? -1 : Fixed);
    qobject_cast<QStandardItemModel*>(list->model())->item(0)->setEnabled(TGradientEditor::Find("TForm17"));
}

static void ItemChosen(TForm1& main, int index)
{
    if (index != 0)
        return;
    const auto* const editor = TGradientEditor::Find("TForm17");
    const std::optional<int> section = editor ? (*editor)(main) : std::nullopt;
    QComboBox* const list = GradientList(main);
    if (section)
        LoadJbColors(main);
    // Cancelled, or without an editor, it falls back to the item of the two colours. A new
    // gradient is the last of the reloaded list. Sections count from 1, so with 12 shipped
    // gradients section 3 is item 12 + 3 + 1 = 16, that is two fixed items, twelve shipped and two
    // of the user's before it.
    list->setCurrentIndex(!section         ? 1
                          : *section == -1 ? list->count() - 1
                                           : int(ReadGradients(ShippedFile()).size()) + *section + 1);
}

namespace
{
class TColorList : public TDropList
{
public:
    explicit TColorList(TForm1& main) : TDropList(main, "ColorLV"), main(main), box(*GradientList(main))
    {
        setIconSize(box.iconSize());
        DropsAtPress(box);
        box.setFocusPolicy(Qt::NoFocus);
    }

    void Drop() override
    {
        clear();
        addItems({box.itemText(0), "背景色和前景色渐变"});
        // The editor's item is disabled here too when it is so in the box.
        item(0)->setFlags(box.model()->index(0, 0).flags());
        for (int i = Fixed; i < box.count(); ++i)
            new QListWidgetItem(box.itemIcon(i), {}, this);
        resize(box.width() + 16, 300);
        ShowBelow(box, box.currentIndex());
    }

    void Choose(int row) override
    {
        hide();
        box.setCurrentIndex(row);
        // Setting the index by code doesn't emit activated, so the box won't call this itself.
        ItemChosen(main, row);
    }

private:
    TForm1& main;
    QComboBox& box;
};
}

void UseColorLV(TForm1& main)
{
    new TColorList(main);
    main.OptionBar().Control("Button1")->show();
}

static void MakeList(TForm1& main)
{
    QComboBox* const list = GradientList(main);
    list->setIconSize({160, 14});
    // Connected before LoadJbColors below, so that the first choice already reaches the option
    // bar. Items before Fixed hold no gradient and leave it reset.
    QObject::connect(list, &QComboBox::currentIndexChanged, list, [&main, list](int index) {
        main.OptionBar().Gradient.reset();
        if (index >= Fixed)
            main.OptionBar().Gradient = list->itemData(index).value<TGradient>();
    });
    QObject::connect(list, &QComboBox::activated, list, [&main](int index) { ItemChosen(main, index); });
    main.OptionBar().Control("Button1")->hide();
    LoadJbColors(main);
    if (IniReadInt("Application", "UseColorLV", 0, ProgramPath() + "qzimage.ini") == 1)
        UseColorLV(main);
}

static const TStartStep gradients{50, "正在调入渐变色设置...", MakeList};
// The list is found by its name. The button stays hidden until UseColorLV has made the list.
static const TCommands commands{
    {"Button1Click", [](TForm1& main) { main.findChild<TDropList*>("ColorLV")->Drop(); }}};
}
