/*
 * Builds menus, menu bars and tool bars from a tab-separated table that the constructor reads
 * once. Filling picks the rows of one menu, makes a QAction from each and goes down into submenus,
 * handing on the needs of the outer ones. A click reaches the run callback with the QAction, whose
 * properties hold its handler, caption and tag. Update goes through the items noted while filling
 * and enables them by their needs, so items made later wait for the next call.
 */
#include "ui/menu_table.h"

#include "ui/icons.h"

#include <QActionGroup>
#include <QFile>
#include <QMenu>
#include <QMenuBar>
#include <QToolBar>
#include <QToolButton>

#include <algorithm>

// Empty both for a missing word and for one without a value: "radio" gives nothing, "radio=2"
// gives "2". A caller that must tell these apart also looks for the bare word.
static QString ValueOf(const QStringList& state, const QString& word)
{
    for (const QString& entry : state)
        if (entry.startsWith(word + '='))
            return entry.mid(word.size() + 1);
    return {};
}

static bool IsNeed(const QString& word)
{
    static const QStringList other{"submenu", "hidden", "check", "checked", "radio", "optional"};
    return !other.contains(word) && !word.contains('=');
}

TMenuTable::TMenuTable(QWidget& owner, const QString& file, std::function<bool(const QString&)> known,
                       std::function<void(QAction&)> run)
    : owner(owner), known(std::move(known)), run(std::move(run))
{
    QFile table(file);
    if (!table.open(QIODevice::ReadOnly))
        qFatal("%s is missing", qPrintable(file));
    // The first line is skipped and makes no item.
    table.readLine();
    while (!table.atEnd()) {
        // Cells are read by index, so a row needs all seven, even when the last are empty. The
        // line break would otherwise stick to the last word of the state.
        const QStringList cells = QString::fromUtf8(table.readLine()).remove('\n').split('\t');
        rows.push_back({cells[0], cells[1], cells[2], cells[3], cells[4], cells[5],
                        cells[6].split(' ', Qt::SkipEmptyParts)});
    }
}

std::vector<TMenuTable::TRow> TMenuTable::RowsOf(const QString& menu) const
{
    std::vector<TRow> found;
    std::copy_if(rows.begin(), rows.end(), std::back_inserter(found),
                 [&](const TRow& row) { return row.Menu == menu; });
    return found;
}

QAction* TMenuTable::MakeItem(const TRow& row, const QStringList& needs)
{
    auto* item = new QAction(Icon(row.Icon), row.Caption, &owner);
    item->setObjectName(row.Name);
    item->setProperty("Handler", row.Handler);
    item->setProperty("Caption", row.Caption);
    item->setProperty("Tag", ValueOf(row.State, "tag").toInt());
    item->setVisible(!row.State.contains("hidden"));
    // Keeps macOS from moving items to the application menu because of their text.
    item->setMenuRole(QAction::NoRole);
    // Separators return before they enter items, so Update never touches them.
    if (row.Caption == "-") {
        item->setText({});
        item->setSeparator(true);
        return item;
    }

    // Qt runs neither of two enabled actions that share a shortcut. So the first item takes it,
    // and later ones only show it as text after a tab.
    if (!row.Shortcut.isEmpty() && !shortcuts.contains(row.Shortcut)) {
        // The table parts alternatives by a comma, which Qt would read as keys pressed one after
        // another; listFromString splits at "; ".
        item->setShortcuts(QKeySequence::listFromString(QString(row.Shortcut).replace(", ", "; ")));
        shortcuts.append(row.Shortcut);
    } else if (!row.Shortcut.isEmpty()) {
        item->setText(row.Caption + '\t' + row.Shortcut);
    }

    const QString group = ValueOf(row.State, "radio");
    if (row.State.contains("radio") || !group.isEmpty()) {
        // Rows of one menu with the same number share a group: radio=2 in a menu named View gives
        // "View.radio2". The owner keeps the group, so later rows find it by this name.
        const QString name = row.Menu + ".radio" + group;
        auto* radio = owner.findChild<QActionGroup*>(name, Qt::FindDirectChildrenOnly);
        if (!radio) {
            radio = new QActionGroup(&owner);
            radio->setObjectName(name);
            // Read only from the row that creates the group, so "optional" has no effect on a
            // later one.
            if (row.State.contains("optional"))
                radio->setExclusionPolicy(QActionGroup::ExclusionPolicy::ExclusiveOptional);
        }
        radio->addAction(item);
        item->setCheckable(true);
    }
    if (row.State.contains("check"))
        item->setCheckable(true);
    item->setChecked(row.State.contains("checked"));

    // An item without a known handler stays out of items, so Update cannot enable it again.
    if (known(row.Handler))
        items.push_back({item, needs});
    else
        item->setEnabled(false);
    QObject::connect(item, &QAction::triggered, &owner, [this, item] { run(*item); });
    return item;
}

static QStringList NeedsOf(const QStringList& state, QStringList outer)
{
    std::copy_if(state.begin(), state.end(), std::back_inserter(outer), IsNeed);
    return outer;
}

// The target is a menu or a menu bar.
template <class T> void TMenuTable::FillRows(T& target, const QString& menu, const QStringList& needs)
{
    for (const TRow& row : RowsOf(menu)) {
        const QStringList all = NeedsOf(row.State, needs);
        if (!row.State.contains("submenu")) {
            QAction* item = MakeItem(row, all);
            target.addAction(item);
            // The first item with a name keeps it here, so the same handler in a second menu does
            // not replace it. Submenus and tool buttons do replace an earlier entry.
            const QString& name = row.Name.isEmpty() ? row.Handler : row.Name;
            if (!name.isEmpty() && !byname.contains(name))
                byname.insert(name, item);
            continue;
        }
        QMenu* inner = target.addMenu(row.Caption);
        QAction* opener = inner->menuAction();
        inner->setObjectName(row.Name);
        opener->setVisible(!row.State.contains("hidden"));
        opener->setProperty("Handler", row.Handler);
        // Entered even without a known handler, since a submenu must still open when its needs are
        // met.
        items.push_back({opener, all});
        menus.insert(row.Name, inner);
        byname.insert(row.Name, opener);
        // Runs the handler each time before the menu shows, so that it can still change the items.
        if (known(row.Handler))
            QObject::connect(inner, &QMenu::aboutToShow, &owner, [this, opener] { run(*opener); });
        FillRows(*inner, row.Name, all);
    }
}

void TMenuTable::Fill(QMenuBar& bar, const QString& menu)
{
    FillRows(bar, menu, {});
}

QMenu* TMenuTable::Menu(const QString& name)
{
    if (QMenu* made = menus.value(name))
        return made;
    auto* menu = new QMenu(&owner);
    menu->setObjectName(name);
    menus.insert(name, menu);
    FillRows(*menu, name, {});
    return menu;
}

void TMenuTable::Fill(QToolBar& bar, const QString& menu)
{
    for (const TRow& row : RowsOf(menu)) {
        QAction* item = MakeItem(row, NeedsOf(row.State, {}));
        item->setStatusTip(item->text());
        // The row itself is in the table, so the search finds at least that. The caption of the
        // menu's item is taken only if its row stands earlier.
        const auto inmenu = std::ranges::find(rows, row.Handler, &TRow::Handler);
        item->setProperty("Caption", inmenu->Caption);
        bar.addAction(item);
        byname.insert(row.Name, item);
        const QString dropdown = ValueOf(row.State, "menu");
        if (auto* button = qobject_cast<QToolButton*>(bar.widgetForAction(item));
            button && !dropdown.isEmpty()) {
            button->setMenu(Menu(dropdown));
            button->setPopupMode(QToolButton::MenuButtonPopup);
        }
    }
}

QAction* TMenuTable::Item(const QString& name) const
{
    return byname.value(name);
}

QAction* TMenuTable::Add(QMenu& menu, const QString& caption, const QString& handler, int tag,
                         QAction* before)
{
    // Such an item has no needs, so the next Update enables it if its handler is known. It is not
    // entered in byname, so Item does not find it.
    QAction* item =
        MakeItem({menu.objectName(), {}, caption, {}, handler, {}, {QString("tag=%1").arg(tag)}}, {});
    menu.insertAction(before, item);
    return item;
}

void TMenuTable::Update(const std::function<bool(const QString& need)>& met)
{
    // Many items share a need, so each need is asked once per call and its answer reused.
    QHash<QString, bool> answers;
    const auto Met = [&](const QString& need) {
        const auto known = answers.find(need);
        return known != answers.end() ? *known : *answers.insert(need, met(need));
    };
    // Items deleted since the last call have left null pointers.
    std::erase_if(items, [](const TItem& item) { return !item.Action; });
    for (const TItem& item : items)
        item.Action->setEnabled(std::all_of(item.Needs.begin(), item.Needs.end(), Met));
}

QString TMenuTable::Handler(const QAction& item)
{
    return item.property("Handler").toString();
}
QString TMenuTable::Caption(const QAction& item)
{
    return item.property("Caption").toString();
}
