// The editor of the descriptors of effect plug-ins: which function of which library, with which arguments.

#include "filters/effect_menu.h"
#include "formats/library_exports.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "ui/content_list.h"
#include "ui/file_dialog.h"

#include <QFormLayout>
#include <QHeaderView>
#include <QTableWidget>

namespace kvimage
{
namespace
{
// ---- The kinds of arguments

enum TUse
{
    // Single bits, so that one kind can fit several places. A grid is given a mask and offers the
    // kinds whose Uses share a bit with it.
    AsArgument = 1,
    AsMember = 2,
    AsResult = 4,
    AsInput = AsArgument | AsMember,
    Anywhere = AsInput | AsResult
};

// One entry of the type lists: its caption, its spelling in a descriptor, and the places where it
// may stand.
struct TKind
{
    const char* Caption;
    const char* Code; // one that ends with ":" is followed by the value; an empty one means the value alone
    int Uses;
};

// The position in this table identifies a kind: the lists carry it as item data, new rows start
// with 0, and the constants below point to it. Inserting or moving an entry shifts them all, so
// the constants must be changed along with the table.
constexpr TKind Kinds[] = {
    {"当前图层位图句柄(32位)", "ImageHandle", AsInput},
    {"当前图层位图句柄(24位)", "Image24BitHandle", AsInput},
    {"选区位图句柄(8位灰度)", "SelRgnHandle", AsInput},
    {"当前图层位图设备场景(24位)", "BmpHdc", AsInput},
    {"整幅图像画布宽度", "ImageWidth", AsInput},
    {"整幅图像画布高度", "ImageHeight", AsInput},
    {"整幅图像现有图像总量", "LayerCount", AsInput},
    {"当前图层序号", "CurrLayerID", AsInput},
    {"软件窗口句柄", "FormHandle", AsInput},
    {"刷新图像数据的函数地址", "EffectProc", AsArgument},
    {"添加一幅位图为新图层的函数1地址", "AddBitmapProc", AsArgument},
    {"添加一幅位图为新图层的函数2地址", "AddBitmapProc2", AsArgument},
    {"为当前图层添加蒙板的函数地址", "AddMaskProc", AsArgument},
    {"获取指定图层蒙板位图句柄函数地址", "GetMaskBitmapProc", AsArgument},
    {"无返回值", "", AsResult},
    {"返回用户是否确定执行效果插件", "", AsResult},
    {"字符串类型(String)", "qzString:", Anywhere},
    {"8位无符号数字(Byte)", "qzByte:", Anywhere},
    {"8位有符号数字(Shortint)", "qzShortint:", Anywhere},
    {"16位无符号数字(Word)", "qzWord:", Anywhere},
    {"16位有符号数字(Smallint)", "qzSmallint:", Anywhere},
    {"32位无符号数字(Dword)", "qzDword:", Anywhere},
    {"32位有符号数字(Integer)", "qzInteger:", Anywhere},
    {"64位有符号数字(Int64)", "qzInt64:", Anywhere},
    {"双精度符点型(Double)", "qzReal:", Anywhere},
    {"数组", "", AsArgument | AsResult},
    {"结构体", "", AsArgument | AsResult},
};
// Indices in that table.
constexpr int WindowHandle = 8, Confirmation = 15, Array = 25, Structure = 26;

// Rows of a title, a list of kinds and a value.
class TKindGrid : public QTableWidget
{
public:
    // The lists offer the kinds with one of the uses. `allow` hears of each choice and may refuse it.
    TKindGrid(QWidget* parent, const QStringList& header, int uses,
              std::function<bool(int row, int kind)> allow)
        : QTableWidget(0, 3, parent), uses(uses), allow(std::move(allow))
    {
        setObjectName("Sg");
        setHorizontalHeaderLabels(header);
        setSelectionMode(NoSelection);
        setTabKeyNavigation(false);
        setMinimumSize(570, 220);
        verticalHeader()->hide();
        horizontalHeader()->setStretchLastSection(true);
    }

    // Adds a row at any position, moving the rows from there on down. The kind must be one that
    // the list offers, otherwise the list shows no selection.
    void Insert(int row, const QString& title, int kind)
    {
        insertRow(row);
        setItem(row, 0, new QTableWidgetItem(title));
        item(row, 0)->setFlags(Qt::ItemIsEnabled);
        QComboBox* const Cb1 = List(this, "Cb1", {});
        // The item data is the index in Kinds, because a filtered list has positions of its own:
        // among the members, qzString: is at position 9 but has index 16.
        for (int k = 0; k < std::ssize(Kinds); ++k)
            if (Kinds[k].Uses & uses)
                Cb1->addItem(Kinds[k].Caption, k);
        Cb1->setMaxVisibleItems(Cb1->count());
        setCellWidget(row, 1, Cb1);
        setCellWidget(row, 2, new QLineEdit);
        Value(row).setFrame(false);
        setColumnWidth(1, Cb1->sizeHint().width());
        SetKind(row, kind);
        scrollToItem(item(row, 0));
        // The signal activated comes only from the user, so setting the list in SetKind does not
        // call allow again. The title item is captured instead of the row number, since rows move:
        // the result starts in row 0 and is in row 1 after one argument is added.
        connect(Cb1, &QComboBox::activated, this, [this, Cb1, first = item(row, 0)] {
            const int chosen = Cb1->currentData().toInt();
            // The list already shows the new choice here, while Kind still gives the old one.
            // After a refusal SetKind therefore puts the list back.
            SetKind(first->row(), allow(first->row(), chosen) ? chosen : Kind(first->row()));
        });
    }

    // The accepted kind is kept in the title cell, apart from the list, which can briefly show a
    // choice that is about to be refused.
    int Kind(int row) const { return item(row, 0)->data(Qt::UserRole).toInt(); }
    void SetKind(int row, int kind)
    {
        item(row, 0)->setData(Qt::UserRole, kind);
        auto* const list = static_cast<QComboBox*>(cellWidget(row, 1));
        list->setCurrentIndex(list->findData(kind));
    }
    QLineEdit& Value(int row) const { return *static_cast<QLineEdit*>(cellWidget(row, 2)); }

    // The text of one row in a descriptor. With the value 5, qzInteger: gives "qzInteger:5";
    // ImageHandle gives just its code, whatever the value says; a structure gives the value alone,
    // which by then holds the encoded members.
    QString Encoding(int row) const
    {
        const QString code = Kinds[Kind(row)].Code;
        return code.isEmpty() || code.endsWith(':') ? code + Value(row).text() : code;
    }

private:
    const int uses;
    const std::function<bool(int, int)> allow;
};

// The dialog is the context of the connection, so the click handler, which may capture the dialog,
// is dropped together with it.
template <class F> QPushButton* ActionButton(QDialog* parent, const char* name, const char* caption, F click)
{
    QPushButton* const button = Button(parent, name, caption);
    QObject::connect(button, &QPushButton::clicked, parent, click);
    return button;
}

// The members of a structure or of an array.
class TForm48 : public TDialog
{
public:
    TForm48(QWidget* parent, bool array) : TDialog(parent, "编辑结构体")
    {
        setObjectName("TForm48");
        // In an array one choice goes to every row, as its members share a kind. The flag is
        // captured by copy because the handler runs long after the constructor has returned.
        Sg = new TKindGrid(this, {"成员序号", "变量类型", "值"}, AsMember, [=, this](int, int kind) {
            for (int row = 0; array && row < Sg->rowCount(); ++row)
                Sg->SetKind(row, kind);
            return true;
        });
        // A further member of an array takes the kind of the first row, which keeps the kinds
        // equal; otherwise a member starts with kind 0.
        const auto add = [=, this] {
            const int row = Sg->rowCount();
            Sg->Insert(row, "成员 " + QString::number(row + 1), array && row > 0 ? Sg->Kind(0) : 0);
        };
        // At least one row stays, so Encoding has a member to write and Kind(0) in the handler
        // above has a row to read.
        const auto remove = [this] { Sg->setRowCount(std::max(Sg->rowCount() - 1, 1)); };
        QLabel* const Label1 = Text(this, "Label1", "对于数组，所有成员变量的类都必须是相同的");
        Label1->setVisible(array);
        QHBoxLayout* const top = InRow({Label1, ActionButton(this, "Button1", "添加成员变量(&A)", add),
                                        ActionButton(this, "Button2", "移除成员变量(&D)", remove)});
        top->insertStretch(1);
        Body->addLayout(top);
        Body->addWidget(Sg);
        add();
    }

    // The count, an @ and the members separated by bars. Two integers 1 and 2 give
    // "qzStruct:2@qzInteger:1|qzInteger:2". Arrays are written in the same way.
    QString Encoding() const
    {
        QStringList members;
        for (int row = 0; row < Sg->rowCount(); ++row)
            members << Sg->Encoding(row);
        return "qzStruct:" + QString::number(members.size()) + '@' + members.join('|');
    }

private:
    TKindGrid* Sg;
};

// ---- The path of the library

const QString SystemPrefix = "<%SystemPath%>";

// The order matters: LibraryFile takes the first match, so a library in the user's folder wins
// over a shipped one with the same relative path.
QStringList EffectFolders()
{
    return {UserFolder("Effect"), ShippedFolder("Effect")};
}

// The path in the form that a descriptor stores.
QString StoredPath(const QString& path)
{
    // A library below an effect folder is stored relative to it, with backslashes; LibraryFile
    // turns them back and tries the same folders.
    for (const QString& folder : EffectFolders())
        if (path.startsWith(folder))
            return path.mid(folder.size()).replace('/', '\\');
    // A file right beside the program is stored as a step up from its Effect folder. This relies
    // on LibraryFile also trying that folder, where the two dots lead back to the program.
    if (const QFileInfo file(path); file.path() + '/' == ProgramPath())
        return "..\\" + file.fileName();
    // A system library gets a prefix in place of the system folder, and any other path stays
    // absolute.
    return path.startsWith(GetSystemDir()) ? SystemPrefix + path.mid(GetSystemDir().size()) : path;
}

// The file that a stored path means; empty when there is no such file.
QString LibraryFile(QString stored)
{
    // The prefix must be expanded before the search, since it stands for an absolute path. Its
    // case does not matter here, though StoredPath writes it in one spelling.
    if (stored.startsWith(SystemPrefix, Qt::CaseInsensitive))
        stored.replace(0, SystemPrefix.size(), GetSystemDir());
    stored.replace('\\', '/');
    // QDir::filePath returns an absolute path unchanged, so this loop serves both relative and
    // absolute paths. An empty text leads to the folder itself, which is not a file, and so gives
    // an empty result.
    for (const QString& folder : EffectFolders() + QStringList(ProgramPath() + "Effect/"))
        if (const QString path = QDir::cleanPath(QDir(folder).filePath(stored)); QFileInfo(path).isFile())
            return path;
    return {};
}

// The library, the function, and a grid of its arguments and its result.
class TForm47 : public TDialog
{
public:
    explicit TForm47(TForm1& main) : TDialog(&main, "添加效果插件"), main(main)
    {
        setObjectName("TForm47");
        Cancel->setObjectName("BitBtn3");
        Ok->setObjectName("BitBtn2");
        Edit1 = Edit(this, "Edit1");
        QPushButton* const BitBtn1 = ActionButton(this, "BitBtn1", "浏览(&B)", [this] { Browse(); });
        Edit2 = Edit(this, "Edit2");
        auto* const form = new QFormLayout;
        form->addRow(Text(this, "Label1", "要调用的DLL文件:"), InRow({Edit1, BitBtn1}));
        form->addRow(Text(this, "Label3", "要调用的函数名:"), Edit2);
        form->addRow(QString(), Text(this, "Label4", "注意大小写。在编写DLL函数时，请使用Stdcall调用约定"));

        // Arguments() is also the row of the result, so a new argument goes in just above it and
        // the result stays last. The check in remove keeps the result row from being taken away.
        const auto add = [this] { Sg->Insert(Arguments(), "参数 " + QString::number(Arguments() + 1), 0); };
        const auto remove = [this] {
            if (Arguments() > 0)
                Sg->removeRow(Arguments() - 1);
        };
        QHBoxLayout* const buttons =
            InRow({Text(this, "Label2", "DLL参数设置:"),
                   ActionButton(this, "Button3", "测试插件(&T)", [this] { TestRun(); }),
                   ActionButton(this, "Button1", "添加参数(&A)", add),
                   ActionButton(this, "Button2", "删除参数(&D)", remove)});
        buttons->insertStretch(1);
        // Arguments and result share one grid, so its lists offer every kind, and Choose decides
        // which of them fit the row.
        Sg = new TKindGrid(this, {"参数序号", "参数类型", "参数值"}, Anywhere,
                           [this](int row, int kind) { return Choose(row, kind); });
        Sg->Insert(0, "函数返回值", Confirmation);
        Body->addLayout(form);
        Body->addLayout(buttons);
        Body->addWidget(Sg);
        Edit1->setFocus();
    }

    // Asks for the caption, hint and group, then checks the library and saves. If one of these
    // steps fails or is cancelled, this dialog stays open with its entries.
    void accept() override
    {
        if (!item)
            item = new TForm42(this, main, TForm42::Descriptor);
        // Runs inside Save, which supplies the path. The entries are read from item at that
        // moment, after the user has confirmed them.
        const auto write = [this](const QString& path) {
            return SavePluginToFile(item->Caption(), item->Hint(), item->Group(), path);
        };
        if (ShowDialog(*item) == Accepted && CheckLibrary() && item->Save(main, write))
            TDialog::accept();
    }

private:
    int Arguments() const { return Sg->rowCount() - 1; } // the last row is the result

    // The grid's allow function. It counts on Refuse giving false after its message, which makes
    // the grid return to the old kind.
    bool Choose(int row, int kind)
    {
        const QString caption = Kinds[kind].Caption;
        if (row == Arguments())
            return Kinds[kind].Uses & AsResult || Refuse(Sg, "对于整个函数的返回值，不能设置为：" + caption);
        if (!(Kinds[kind].Uses & AsArgument))
            return Refuse(Sg, "对于函数参数，不能设置为：" + caption);
        if (kind != Array && kind != Structure)
            return true;
        // The members are asked for at the moment of choice. Cancelling refuses the choice, so the
        // old kind and value both stay; OK puts the encoded members into the value cell.
        TForm48 members(this, kind == Array);
        if (ShowDialog(members) != Accepted)
            return false;
        Sg->Value(row).setText(members.Encoding());
        return true;
    }

    void Browse()
    {
        const QString file = ChooseFile(this, "要调用的DLL文件",
                                        {{"32位PE文件", {"dll", "ocx", "exe"}}, {"共享库", {"so", "so.*"}}});
        if (!file.isEmpty())
            Edit1->setText(StoredPath(file));
    }

    // Goes from the file to the name to the exported function, so that a message points at the
    // first thing to correct. Both accept and TestRun call it before writing, because on success
    // it also rewrites Edit1 in the stored form that the descriptor takes over.
    bool CheckLibrary()
    {
        const QString file = LibraryFile(Edit1->text()), name = Edit2->text();
        if (file.isEmpty())
            return Refuse(Edit1, "请输入正确的DLL文件位置！");
        if (name.trimmed().isEmpty())
            return Refuse(Edit2, "请输入正确函数名！");
        const TExport function = FindExportInFile(file, name.toUtf8());
        if (function == TExport::NoLibrary)
            return Refuse(Edit1, Edit1->text() + " 不能被作为DLL来进行调用，请重新指定DLL文件位置！");
        if (function == TExport::Missing)
            return Refuse(Edit2, "获取函数名为 " + name + " 的函数地址失败，请重新输入正确的函数名！");
        Edit1->setText(StoredPath(file));
        return true;
    }

    bool SavePluginToFile(const QString& NName, const QString& nHint, const QString& NGroup,
                          const QString& filename) const
    {
        // Write into a new file first, so that no key of an older descriptor stays.
        const TTempFile draft(".ini", {});
        TIni ini(draft.Path());
        const auto put = [&](const QString& key, const QString& value) {
            ini.SetValue("Effect", key, value);
        };
        put("Dll", Edit1->text());
        put("ProcName", Edit2->text());
        put("ParamCount", QString::number(Arguments()));
        // The keys count from 1: row 0 becomes Param1. The result row is left out here and gets
        // its own key below.
        for (int row = 0; row < Arguments(); ++row)
            put("Param" + QString::number(row + 1), Sg->Encoding(row));
        // Of the result's kind, only whether it is the user's confirmation reaches the descriptor.
        put("Result", Sg->Kind(Arguments()) == Confirmation ? "Apply" : "0");
        put("Caption", NName);
        put("Hint", nHint);
        put("Group", NGroup);
        QFile written(draft.Path());
        // The order of the conditions is the order of work: a draft must exist, be saved and be
        // readable before the target is replaced. A failure before that leaves an existing
        // descriptor untouched.
        return !draft.Path().isEmpty() && ini.Save() && written.open(QIODevice::ReadOnly) &&
               ReplaceFile(filename, written.readAll());
    }

    // Runs the function from a temporary descriptor, so nothing has to be added to the menu first.
    // The file lasts until this method returns.
    void TestRun()
    {
        if (!CheckLibrary())
            return;
        const TTempFile test(".ini", {});
        if (!SavePluginToFile("测试效果", "测试效果", "测试效果", test.Path())) {
            ShowError(this, "保存文件失败！");
            return;
        }
        // The test passes 0 in place of the window handle. If FormHandle is in the second row,
        // Param2 becomes "qzdword:0" and the other parameters keep their numbers.
        for (int row = 0; row < Arguments(); ++row)
            if (Sg->Kind(row) == WindowHandle)
                IniWriteStr("Effect", "Param" + QString::number(row + 1), "qzdword:0", test.Path());
        RunEffect(this, test.Path());
    }

    TForm1& main;
    TForm42* item = nullptr; // keeps its entries for another attempt
    QLineEdit *Edit1, *Edit2;
    TKindGrid* Sg;
};

// Effects > Add effect plug-in
void N219Click(TForm1& main)
{
    TForm47 dialog(main);
    ShowDialog(dialog);
}

const TCommands commands{{"N219Click", N219Click}};
}
}
