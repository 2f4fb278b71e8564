/*
 * Builds menu items from the effect, filter and plug-in files on disk and runs what they stand
 * for. Each item carries the path of its file, and one shared handler reads it to choose between a
 * custom filter and RunEffect. LoadEffectDllSet removes the items it made earlier and builds them
 * again, both as a start step and after TForm42 has saved a file. TForm42 asks for names, menu
 * text and group, while its caller writes the file's content.
 */
#include "filters/effect_menu.h"

#include "formats/filter_file.h"
#include "platform/file_name.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "ui/content_list.h"

#include <QFileInfo>
#include <QFormLayout>
#include <QMenu>
#include <QMenuBar>

namespace kvimage
{
namespace
{
constexpr const char* FromFile = "FromFile"; // the name of all items and groups that are made here

// The shipped files, then the user's.
QStringList FilesOf(const QString& folder, const QString& mask)
{
    QStringList shipped, own;
    for (const TContentFile& file : ListContent(folder, {mask}))
        (file.Own ? own : shipped) << file.Path;
    // A user's file hides the shipped one of the same name, whatever the letter case: with the
    // user's Blur.eff present, the shipped blur.eff is dropped and the menu shows one item.
    shipped.removeIf([&](const QString& path) {
        return own.contains(UserFolder(folder) + QFileInfo(path).fileName(), Qt::CaseInsensitive);
    });
    return shipped + own;
}

// The submenu with this caption; access keys and letter case do not count.
QMenu* Submenu(const QWidget& menu, const QString& caption)
{
    // Removes an access key in brackets as a whole and any other & alone, so "调整(&A)" matches "调整"
    // and "&Blur" matches "blur". Only the menu's direct entries are searched.
    static const QRegularExpression key(R"(\(&.\)|&)");
    for (const QAction* item : menu.actions())
        if (item->menu() &&
            item->text().remove(key).compare(QString(caption).remove(key), Qt::CaseInsensitive) == 0)
            return item->menu();
    return nullptr;
}

void InsertBeforeLast(QWidget& menu, int count, QAction* item)
{
    // With 10 entries and a count of 3 the item goes before the entry at index 7. In a menu that
    // is too short, value() gives null and the item is appended.
    menu.insertAction(menu.actions().value(menu.actions().size() - count), item);
}

class TMenuBuilder
{
public:
    explicit TMenuBuilder(TForm1& main) : main(main), effects(*main.PopupMenu("mnuEff")) {}

    void AddEffect(const QString& path)
    {
        const auto [item, group] = Described(path, "Effect", "EffectMnuClick");
        // Effects of this group go into the menu N29, before its last four entries. The spelling
        // without & is listed because Submenu would not take it for an access key.
        if (QStringList{"调整", "调整(&A)", "调整(A)"}.contains(group))
            InsertBeforeLast(*main.PopupMenu("N29"), 4, item);
        else
            PlaceEffect(item, group);
    }

    void AddFilter(const QString& path)
    {
        const std::optional<TCustomFilter> filter = ReadFilterFile(path);
        // A file that cannot be read is left out without a message, and the other items still
        // appear.
        if (!filter)
            return;
        const QString dots = filter->AsksOffset && !filter->Caption.endsWith('.') ? "..." : "";
        PlaceEffect(Item(path, filter->Caption + dots, filter->Hint, "EffectMnuClick"), filter->Group);
    }

    void AddPlugIn(const QString& path)
    {
        const auto [item, group] = Described(path, "PlugIn", "PluginMnuClick");
        QMenuBar& bar = *main.menuBar();
        // Without a group the item goes on the menu bar itself; otherwise an existing menu of the
        // bar is tried first.
        if (QWidget* const menu = group.isEmpty() ? static_cast<QWidget*>(&bar) : Submenu(bar, group)) {
            const int index = IniReadInt("PlugIn", "Index", -1, path);
            // An index below the number of entries inserts before that entry. The default -1 and
            // an index equal to the number both give null and so append. Any other index leaves
            // the item out of the menu.
            if (index >= -1 && index <= menu->actions().size())
                menu->insertAction(menu->actions().value(index), item);
            return;
        }
        if (!groups.contains(group))
            bar.addMenu(NewGroup(group));
        groups[group]->addAction(item);
    }

private:
    // A new item, which is in no menu yet.
    QAction* Item(const QString& path, const QString& caption, const QString& hint, const char* handler)
    {
        QAction* const item = Named(main.AddItem("mnuEff", caption, handler), FromFile, hint);
        // AddItem is given the effects menu, so the item is taken out again for the caller to
        // place. Removing an action does not delete it.
        effects.removeAction(item);
        item->setData(path);
        return item;
    }

    // The item of a descriptor, and its group.
    std::pair<QAction*, QString> Described(const QString& path, const char* section, const char* handler)
    {
        // Stands in for a missing caption or hint: Soft.ini appears as "Soft". A missing group
        // stays empty.
        const QString name = QFileInfo(path).completeBaseName();
        return {Item(path, IniReadStr(section, "Caption", name, path),
                     IniReadStr(section, "Hint", name, path), handler),
                IniReadStr(section, "Group", {}, path)};
    }

    QMenu* NewGroup(const QString& caption)
    {
        // The main window must be the parent, because LoadEffectDllSet looks for old groups among
        // its direct children.
        return groups[caption] = Named(new QMenu(caption, &main), FromFile);
    }

    // Places an item or its group before the end of the menu, which is a separator and two commands.
    void PlaceEffect(QAction* item, const QString& group)
    {
        if (group.isEmpty())
            return InsertBeforeLast(effects, 3, item);
        // A new group goes one place higher than a single item: with 10 entries at index 6, not 7.
        // The second lookup then finds old and new groups alike.
        if (!Submenu(effects, group))
            InsertBeforeLast(effects, 4, NewGroup(group)->menuAction());
        Submenu(effects, group)->addAction(item);
    }

    TForm1& main;
    QMenu& effects;
    QHash<QString, QMenu*> groups;
};

// An item that was made from a file
void EffectMnuClick(TForm1& main)
{
    // Every item made here shares this handler, so only the sender tells which file is meant.
    const QString file = CommandSender()->data().toString();
    main.BeforeCommand();
    if (file.endsWith(".eff", Qt::CaseInsensitive))
        RunCustomEffect(main, file);
    else
        RunEffect(&main, file);
}

const TCommands commands{EffectMnuClick, {"EffectMnuClick", "PluginMnuClick"}};
const TStartStep effects{70, "正在调入外部效果扩展...", LoadEffectDllSet};
}

void LoadEffectDllSet(TForm1& main)
{
    // Old items go first, or each rebuild would add them a second time. They are found by the
    // common object name, and as direct children only, so deleting one cannot destroy another in
    // the list.
    qDeleteAll(main.findChildren<QObject*>(FromFile, Qt::FindDirectChildrenOnly));
    TMenuBuilder menus(main);
    for (const QString& path : FilesOf("Effect", "*.ini"))
        menus.AddEffect(path);
    for (const QString& path : FilesOf("Custom", "*.eff"))
        menus.AddFilter(path);
    for (const QString& path : FilesOf("PlugIn", "*.ini"))
        menus.AddPlugIn(path);
}

void RunEffect(QWidget* parent, const QString&)
{
    ShowMessage(parent, "本版本不能运行外部插件。");
}

TForm42::TForm42(QWidget* parent, const TForm1& main, TKind kind)
    : TDialog(parent, "保存自定义滤镜"), kind(kind)
{
    setObjectName("TForm42");
    QStringList groups;
    for (const QAction* item : main.PopupMenu("mnuEff")->actions())
        if (item->menu())
            groups << item->text();
    // Added last, behind the submenus that exist now. It is also the preselected entry when no
    // submenu is called exactly "其它".
    groups << "自定义";
    Edit1 = Edit(this, "Edit1", "自定义");
    Edit2 = Edit(this, "Edit2");
    Edit3 = Edit(this, "Edit3");
    Cb1 =
        List(this, "Cb1", groups, int(groups.contains("其它") ? groups.indexOf("其它") : groups.size() - 1));
    Cb1->setMaxVisibleItems(20);
    Edit4 = Edit(this, "Edit4");
    Ck1 = Check(this, "Ck1", "允许用户自定义偏离值，偏离值标题:");
    Edit5 = Edit(this, "Edit5", "偏离值:");

    const bool filter = kind == Filter;
    const QString place =
        filter ? ".eff （滤镜文件将被保存到Custom目录下）" : ".ini （配置文件将被保存到Effect目录下）";
    auto* const form = new QFormLayout;
    form->addRow(Text(this, "Label1", filter ? "滤镜文件名:" : "配置文件名:"),
                 InRow({Edit1, Text(this, "Label2", place)}));
    form->addRow(Text(this, "Label3", "菜单命令标题:"), Edit2);
    form->addRow(Text(this, "Label4", "菜单命令提示信息:"), Edit3);
    form->addRow(Text(this, "Label5", "菜单命令所属分组:"), InRow({Cb1, Edit4}));
    form->addRow(InRow({Ck1, Edit5}));
    // Rows count from 0, so this is the offset row, which makes sense for filters only.
    form->setRowVisible(4, filter);
    Body->addLayout(form);

    const auto offer = [](QLineEdit* edit, bool on) {
        edit->setEnabled(on);
        if (on)
            edit->setFocus();
    };
    // offer may move the focus, which is why Edit1 gets it at the very end.
    offer(Edit4, OwnGroup());
    offer(Edit5, false);
    connect(Cb1, &QComboBox::currentIndexChanged, this, [=, this] { offer(Edit4, OwnGroup()); });
    connect(Ck1, &QCheckBox::toggled, this, [=, this](bool on) { offer(Edit5, on); });
    Edit1->setFocus(Qt::TabFocusReason);
}

bool TForm42::MayReplace()
{
    const auto exists = [this](const QString& folder) {
        return QFileInfo::exists(FindFile(folder + FileName()));
    };
    // The shipped folder is searched as well, since a user's file of the same name would take the
    // shipped one's place in the menu.
    if (!exists(ShippedFolder(Folder())) && !exists(UserFolder(Folder())))
        return true;
    const QString question = kind == Filter ? "同名的效果文件已存在，是否要替换已存在的文件？"
                                            : "同名的配置文件已存在，是否要替换已存在的文件？";
    return Confirms(this, question);
}

void TForm42::accept()
{
    // The file name is checked first because MayReplace builds a path from it. Each failed check
    // skips TDialog::accept, so the dialog stays open with the input kept. An empty offset caption
    // is no error and gets the default text.
    if (!IsPlainFileName(Edit1->text())) {
        Refuse(Edit1, "请输入正确的文件名。");
    } else if (!MayReplace()) {
        Edit1->setFocus();
    } else if (Caption().trimmed().isEmpty()) {
        Refuse(Edit2, "请输入正确的菜单命令标题。");
    } else {
        if (OffsetCaption().trimmed().isEmpty())
            Edit5->setText("偏离值:");
        TDialog::accept();
    }
}

bool TForm42::Save(TForm1& main, const std::function<bool(const QString&)>& write) const
{
    const QString folder = UserFolder(Folder());
    // The callback runs only when the folder exists or could be made. The menus are rebuilt after
    // a successful write, so the new item appears at once.
    const bool saved = QDir().mkpath(folder) && write(FindFile(folder + FileName()));
    if (saved)
        LoadEffectDllSet(main);
    else
        ShowError(parentWidget(), "保存文件失败！");
    return saved;
}
}
