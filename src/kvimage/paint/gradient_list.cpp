/*
 * Fills combo boxes with gradients and keeps them in step with the stored ones. Each stored entry
 * carries its gradient as item data, so the choice is read from the box itself. Lists set up by
 * MakeGradientList are marked with a property, by which LoadJbColors finds and refills them. At
 * the start the option bar's box is set up this way, and its choice is passed on to the bar's
 * Gradient. An optional drop-down list can take the place of the box's popup, but the box still
 * holds the choice.
 */
#include "paint/gradient_list.h"

#include "paint/drop_list.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "raster/gradients.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "shell/option_bar.h"
#include "ui/controls.h"

#include <QApplication>

namespace kvimage
{
constexpr const char* FollowsFile = "GradientList"; // a property of the lists

QPixmap GradientPicture(const TGradient& stops, int width, int height)
{
    TBitmap picture(width, height);
    TCanvas canvas(picture);
    DrawGradientH(stops, canvas, 0, 0, width, height);
    return QPixmap::fromImage(picture.View());
}

std::optional<TGradient> ChosenGradient(const QComboBox& list)
{
    // Also covers the index -1 of a list without a choice.
    if (list.currentIndex() < FirstStoredEntry)
        return std::nullopt;
    return list.currentData().value<TGradient>();
}

int GradientEntry(const QComboBox& list, const TGradient& gradient)
{
    // Of equal gradients the first entry is found.
    for (int entry = FirstStoredEntry; entry < list.count(); ++entry)
        if (SameGradient(list.itemData(entry).value<TGradient>(), gradient))
            return entry;
    return -1;
}

void AddGradientEntry(QComboBox& list, const TGradient& gradient)
{
    // Uses the list's icon size, which therefore has to be set before.
    const QPixmap picture = GradientPicture(gradient, list.iconSize().width(), list.iconSize().height());
    QIcon icon(picture);
    icon.addPixmap(picture, QIcon::Selected); // else the highlight tints it
    list.addItem(icon, {}, QVariant::fromValue(gradient));
}

void FillGradientList(QComboBox& list)
{
    constexpr QSize Picture(160, 14);
    // Read before clear, which would lose it.
    const std::optional<TGradient> chosen = ChosenGradient(list);
    list.clear();
    list.setIconSize(Picture);
    list.setMaxVisibleItems(20);
    list.addItems({"新建渐变色...", "背景色与前景色渐变"});
    for (const TGradient& gradient : StoredGradients())
        AddGradientEntry(list, gradient);
    // A gradient that is gone gives -1, and the larger of -1 and 1 is entry 1.
    list.setCurrentIndex(std::max(chosen ? GradientEntry(list, *chosen) : -1, ToolboxGradientEntry));
}

void LoadJbColors()
{
    for (QWidget* widget : QApplication::allWidgets())
        if (auto* list = qobject_cast<QComboBox*>(widget); list && list->property(FollowsFile).toBool())
            FillGradientList(*list);
}

static void ChooseFromEditor(TForm1& main, QComboBox& list)
{
    const auto* const editor = TGradientEditor::Find("TForm17");
    const std::optional<int> section = editor ? (*editor)(main) : std::nullopt;
    // The file may have grown, so the lists are filled before an entry is picked by its position.
    LoadJbColors();
    // A new gradient is the last entry. The user's sections count from 1 and follow the shipped
    // gradients: with 10 shipped, section 3 is entry 2 + 10 + 3 - 1 = 14.
    list.setCurrentIndex(!section         ? ToolboxGradientEntry
                         : *section == -1 ? list.count() - 1
                                          : FirstStoredEntry + int(ShippedGradients().size()) + *section - 1);
}

void MakeGradientList(TForm1& main, QComboBox& list, const std::function<void()>& chosen)
{
    list.setProperty(FollowsFile, true);
    FillGradientList(list);
    // With no stored gradient there are two entries, and this chooses entry 1.
    list.setCurrentIndex(std::min(FirstStoredEntry, list.count() - 1));
    QObject::connect(&list, &QComboBox::activated, &list, [&main, &list, chosen](int entry) {
        // The editor comes first, so chosen already finds the final entry.
        if (entry == NewGradientEntry)
            ChooseFromEditor(main, list);
        if (chosen)
            chosen();
    });
}

namespace
{
class TColorList : public TDropList
{
public:
    explicit TColorList(TForm1& main) : TDropList(main, "ColorLV"), box(main.OptionBar().GradientBox())
    {
        setIconSize(box.iconSize());
        DropsAtPress(box);
        box.setFocusPolicy(Qt::NoFocus);
    }

    void Drop() override
    {
        clear();
        // Rows must keep the order of the box's entries, because Choose uses the row as an entry.
        // Filling at each drop picks up changes to the box.
        addItems({box.itemText(0), "背景色和前景色渐变"});
        for (int i = FirstStoredEntry; i < box.count(); ++i)
            new QListWidgetItem(box.itemIcon(i), {}, this);
        resize(box.width() + 16, 300);
        ShowBelow(box, box.currentIndex());
    }

    void Choose(int row) override
    {
        // Hidden first, since row 0 goes on to open the editor.
        hide();
        box.setCurrentIndex(row);
        // Setting the index does not emit this signal, on which the handler of MakeGradientList
        // depends.
        emit box.activated(row);
    }

private:
    QComboBox& box;
};
}

void UseColorLV(TForm1& main)
{
    // Owned by the main window, where it is found again by its name "ColorLV".
    new TColorList(main);
    main.OptionBar().ShowGradientButton(true);
}

bool UsesColorLV(const TForm1& main)
{
    return main.findChild<TDropList*>("ColorLV");
}

static void MakeList(TForm1& main)
{
    QComboBox& list = main.OptionBar().GradientBox();
    // Connected before the list is filled, so the first choice already reaches the option bar.
    // Entries 0 and 1 leave Gradient without a value.
    QObject::connect(&list, &QComboBox::currentIndexChanged, &list,
                     [&main, &list] { main.OptionBar().Gradient = ChosenGradient(list); });
    MakeGradientList(main, list);
    main.OptionBar().ShowGradientButton(false);
    if (IniReadInt("Application", "UseColorLV", 0, ProgramPath() + "qzimage.ini") == 1)
        UseColorLV(main);
}

static const TStartStep gradients{50, "正在调入渐变色设置...", MakeList};
static const TCommands commands{
    {"Button1Click", [](TForm1& main) { main.findChild<TDropList*>("ColorLV")->Drop(); }}};
}
