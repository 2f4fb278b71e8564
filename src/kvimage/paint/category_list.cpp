/*
 * Drops down the files of one category and keeps the chosen one on show in the option bar. Load()
 * lists and chooses the first row, whereas List() only refreshes and finds the chosen file again
 * by its path. Choose() updates the sample and caption, then passes the row to Take() of the
 * derived class. A category picked in the menu comes back through a command, which finds the list
 * by its object name.
 */
#include "paint/category_list.h"

#include "shell/commands.h"
#include "shell/main_window.h"

#include <QFileInfo>
#include <QLabel>
#include <QMenu>

namespace kvimage
{
// The base class is initialised before setup, so given.List is read before given is moved from.
TCategoryList::TCategoryList(TForm1& main, TSetup given)
    : TDropList(main, given.List, 100), main(main), setup(std::move(given))
{
    resize(SizeFor(6, 3));
    for (QLabel* label : {setup.Choice.Sample, setup.Choice.Label, setup.Choice.Caption})
        DropsAtPress(*label);
}

void TCategoryList::Load()
{
    List();
    Choose(0);
}

void TCategoryList::List()
{
    // The path must be taken before Fill replaces the rows, because a new or deleted file shifts
    // the row numbers.
    const QString file = Path(chosen);
    Fill(ListContent(setup.Folder + ('/' + category), setup.Masks),
         {.Read = setup.Read, .Caption = &TContentFile::Title});
    for (int row = 0; row < count(); ++row)
        if (Path(row) == file)
            chosen = row;
}

void TCategoryList::Choose(int row)
{
    // If the file has gone, the choice, the option bar and the open list stay as they are.
    if (!QFileInfo::exists(Path(row)))
        return;
    chosen = row;
    QImage sample = item(row)->icon().pixmap(iconSize(), 1).toImage();
    // The icon may be larger than the picture. Only the centred part of the picture's size is cut
    // out, so that the empty margin is not scaled into the sample.
    QRect picture({}, PictureSize(row).boundedTo(sample.size()));
    picture.moveCenter(sample.rect().center()); // a small picture is shown at its true size
    setup.Choice.Sample->setPixmap(QPixmap::fromImage(FittedThumbnail(sample.copy(picture), 40)));
    setup.Choice.Caption->setText(item(row)->text());
    Take(row);
    hide();
}

void TCategoryList::Drop()
{
    if (count() > 0)
        ShowBelow(*setup.Choice.Sample, chosen);
}

// All lists share one menu, which belongs to the list that showed it last.
void TCategoryList::ShowCategories()
{
    QMenu& menu = *main.PopupMenu("PopupMenu7");
    QAction* const common = main.Item("N249");
    // actions() returns a list of its own, so deleting items inside the loop does not disturb it.
    // The fixed item stays for reuse.
    for (QAction* item : menu.actions())
        if (item != common)
            delete item;
    menu.setProperty("List", objectName());
    common->setText(setup.Common);
    common->setData(QString());
    common->setChecked(category.isEmpty());
    for (const QString& name : ListCategories(setup.Folder)) {
        // A single & would mark a shortcut key in the caption. The unchanged name travels in the
        // item's data, from which N249Click reads it.
        QAction* const item = main.AddItem("PopupMenu7", QString(name).replace('&', "&&"), "N249Click");
        item->setData(name);
        item->setCheckable(true);
        item->setActionGroup(common->actionGroup());
        item->setChecked(name == category);
    }
    const QWidget& button = *setup.Choice.Button;
    menu.popup(button.mapToGlobal(QPoint(0, button.height())));
}

void TCategoryList::TakeCategory(const QString& name)
{
    category = name;
    Load();
    // An empty category falls back to the files outside all categories. The second call has an
    // empty name, so the recursion ends there.
    if (count() == 0 && !name.isEmpty())
        TakeCategory({});
    else
        Drop();
}

// An item of the category menu
static void N249Click(TForm1& main)
{
    const QString name = main.PopupMenu("PopupMenu7")->property("List").toString();
    if (auto* const list = main.findChild<TCategoryList*>(name))
        list->TakeCategory(CommandSender()->data().toString());
}

static const TCommands commands{{"N249Click", N249Click}};
}
