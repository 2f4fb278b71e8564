/*
 * Lets the user edit the program's settings in a dialog and stores them once it is accepted. An
 * Option() call ties a control to a stored value: it loads the value and adds to `options` a
 * function that reads the control back. accept() keeps the dialog open while a checked field is
 * unreadable; Save() relies on those checks, writes the collected values and applies some of them
 * at once. Guides, history folder and file associations bypass the list and have their own steps
 * in Save(). O2Click() runs the dialog, saves and repaints the open documents.
 */
#include "docwindow/document_window.h"
#include "docwindow/guide_options.h"
#include "platform/files.h"
#include "platform/numbers.h"
#include "platform/settings.h"
#include "platform/texts.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "shell/start.h"
#include "ui/balloon_tip.h"
#include "ui/color_box.h"
#include "ui/dialog.h"
#include "ui/file_dialog.h"
#include "ui/rows.h"

#include <QTabWidget>
#include <QTemporaryFile>
#include <QToolBar>
#include <QTreeWidget>

namespace kvimage
{
namespace
{
constexpr const char* Application = "Application";

// Tests by doing: creates the folder with its parents and opens a temporary file in it, which goes
// away with the temporary object. The path must end in a slash, as HistoryFolder() makes it, or
// the file would land beside the folder. A folder created here stays, even if the dialog is
// cancelled later.
bool IsWritableFolder(const QString& path)
{
    return QDir::isAbsolutePath(path) && QDir().mkpath(path) && QTemporaryFile(path + "XXXXXX").open();
}

// The options, on four pages. Nothing is stored before Save.
class TForm57 : public TDialog
{
public:
    explicit TForm57(TForm1& main) : TDialog(&main, "选项"), main(main)
    {
        setObjectName("TForm57");
        Body->addWidget(pages);
        AddGeneral(Page("TabSheet1", "常规"));
        AddGuides(Page("TabSheet4", "参考线、对齐"));
        AddAssociations(Page("TabSheet3", "设置文件关联"));
        AddToolBar(Page("TabSheet2", "自定义快捷工具栏"));
    }

    void accept() override
    {
        // The field may be on a page that is not in front, so the page that holds it is brought up
        // first.
        const auto refuse = [this](const QString& text, QWidget* field) {
            for (int i = 0; i < pages->count(); ++i)
                if (pages->widget(i)->isAncestorOf(field))
                    pages->setCurrentIndex(i);
            Refuse(field, text);
        };
        for (TSpinEdit* field : findChildren<TSpinEdit*>())
            if (field->Empty())
                return refuse("请输入正确的数值。", field);
        // LevelOption() dereferences the number of these two fields without a test, so they must
        // be readable before Save(). Edit4 needs no check, because its reader falls back to the
        // stored step.
        for (QLineEdit* edit : {Edit1, Edit2})
            if (!NumberIn(edit))
                return refuse("请输入正确的数值。", edit);
        if (!HistoryFolder().isEmpty() && !IsWritableFolder(HistoryFolder()))
            return refuse("无法写入历史记录文件夹，请选择其它文件夹。", Edit3);
        TDialog::accept();
    }

    // Throws TSettingsError when the settings cannot be written.
    void Save()
    {
        // Grouped so that each section is written with a single RegWriteValues() call.
        std::map<QString, QMap<QString, QString>> sections;
        for (const TOption& option : options)
            sections[option.Section][option.Name] = QString::number(option.Value());
        for (const auto& [section, values] : sections)
            RegWriteValues(section, values);
        if (HistoryFolder().isEmpty())
            RegDelValue("Path", "HistoryPath");
        else
            RegWriteStr("Path", "HistoryPath", HistoryFolder());

        // Read back from the settings, so it must come after the writing above.
        ToolTipHidden = Setting(Application, "HideToolTip", 0) != 0;
        // Row i of ListView1 belongs to buttons[i], as AddToolBar() fills the list in that order.
        for (int i = 0; i < buttons.size(); ++i)
            buttons[i]->setVisible(IsTicked(ListView1, i));
        TGuideOptions& guides = GuideOptions();
        guides.Color = ColorBox1->Selected();
        guides.Style = ComboBox2->currentIndex();
        guides.AIColor = ColorBox2->Selected();
        guides.AIStyle = ComboBox3->currentIndex();
        guides.Distance = SpinEdit5->Value();
        guides.Save();

        // One character per file type in the order of the list: ticks at the first and third of
        // four rows give "1010".
        QString flags;
        for (int i = 0; i < ListView2->topLevelItemCount(); ++i)
            flags += IsTicked(ListView2, i) ? '1' : '0';
        // Applied only after a tick has changed, so that saving other options leaves the
        // associations alone. A failure is reported, but the settings stored above remain.
        if (RegExtChanged && !ApplyAssociationFlags(flags))
            ShowError(&main, "设置文件关联失败！");
    }

private:
    // A number of the settings, and how to read it from its control.
    struct TOption
    {
        QString Section, Name;
        // Called in Save(), so the controls it refers to must still exist then.
        std::function<int()> Value;
    };

    // Adds an option that Save() stores. Returns its stored value, or `otherwise` without one.
    int Option(const char* section, const QString& name, int otherwise, std::function<int()> value)
    {
        options.push_back({section, name, std::move(value)});
        return Setting(section, name, otherwise);
    }
    TSpinEdit* Option(const char* section, const char* name, TSpinEdit* spin)
    {
        // The start value of the field doubles as the default when nothing is stored.
        spin->SetValue(Option(section, name, spin->Value(), [spin] { return spin->Value(); }));
        return spin;
    }
    // The first item stands for the number `first`.
    QComboBox* Option(const char* name, QComboBox* list, int first = 0)
    {
        const auto value = [list, first] { return list->currentIndex() + first; };
        // A stored number outside the list is clamped to its ends. For the thread list, with 16
        // items and `first` = 1, a stored 40 becomes 16 and selects index 15.
        list->setCurrentIndex(
            Clamp(Option(Application, name, value(), value), first, first + list->count() - 1) - first);
        return list;
    }
    // A tick stands for the number `ticked`, 0 or 1.
    QCheckBox* Option(const char* name, QCheckBox* box, int ticked = 1)
    {
        // With `ticked` = 0 the meaning is reversed: a ticked box stores 0 and an empty one 1 - 0
        // = 1.
        const auto value = [box, ticked] { return box->isChecked() ? ticked : 1 - ticked; };
        box->setChecked(Option(Application, name, value(), value) == ticked);
        return box;
    }
    // A percentage that is stored in tenths.
    QLineEdit* LevelOption(const char* name, QLineEdit* edit)
    {
        // The default 20 appears as "2.0". Further digits are cut off when saving: 2.55 is stored
        // as 25.
        const int tenths = Option("Option", name, 20, [edit] { return Trunc(*NumberIn(edit) * 10); });
        edit->setText(QString::number(tenths / 10.0, 'f', 1));
        edit->setFixedWidth(56);
        return edit;
    }

    QVBoxLayout* Page(const char* name, const char* caption)
    {
        auto* page = Named(new QWidget(pages), name);
        pages->addTab(page, caption);
        return new QVBoxLayout(page);
    }

    void AddGeneral(QVBoxLayout* page)
    {
        const QString plain = "普通缩放（速度最快，质量最差）", good = "优化缩放（速度慢，质量高）",
                      best = "高级优化缩放（速度最慢，质量高，边缘清晰）", smooth = "Windows 提供的平滑缩放";
        const auto Words = [this](const char* text) { return new QLabel(text, this); };
        auto* rows = new TRows(page->parentWidget(), page);
        rows->Add(Words("最高可撤消的历史记录数:"),
                  {Option(Application, "MaxHistoryCount", Spin(this, "SpinEdit1", 1, 10000, 20))});
        rows->Add(Words("“调整选区”命令调整的选区”点”最高数量:"),
                  {Option("Option", "MaxSelPoint", Spin(this, "SpinEdit2", 0, 10000, 100))});
        Edit1 = LevelOption("AutoLevelsLow", NumberEdit(this, "Edit1"));
        Edit2 = LevelOption("AutoLevelsHigh", NumberEdit(this, "Edit2"));
        rows->Add(Words("自动调整色阶的命令，最暗推进:"), {Edit1, Words("%，最亮推进:"), Edit2, Words("%")});
        rows->Add(Words("面积及边长 缩小 到指定比例菜单命令所用方法:"),
                  {Option("SmallZoom", List(this, "Cb1", {plain, good, best, smooth}, 2))});
        rows->Add(Words("面积及边长 放大 到指定倍数菜单命令所用方法:"),
                  {Option("BigZoom", List(this, "Cb2", {plain, good, best, smooth}, 2))});
        // The items stand in another order here than in the two lists above, so the same number
        // means another method: `best` is 3 here and 2 there.
        rows->Add(Words("打印图像时所采用的缩放方法:"),
                  {Option("PrintStretch", List(this, "Cb3", {plain, smooth, good, best}, 3))});
        rows->Add(Words("可在拖动图层时实时显示图像的最大显示区域："),
                  {Option(Application, "MaxMoveAreaValue", Spin(this, "SpinEdit4", 1, 99999999, 1000000)),
                   Words("像素")});

        QLineEdit* const step = NumberEdit(this, "Edit4");
        step->setFixedWidth(56);
        // Unlike the levels, this value is rounded, so 7.5 is stored as 75. If the text is not a
        // number, the stored step is written again, or 50 without one.
        const auto tenths = [step] {
            return NumberIn(step) ? Round(*NumberIn(step) * 10) : Setting(Application, "MouseZoomStep", 50);
        };
        step->setText(NumberText(Option(Application, "MouseZoomStep", 50, tenths) / 10.0, 1));
        rows->Add(Words("滚轮缩放间隔:"), {step, Words("%")});

        QStringList counts;
        for (int i = 1; i <= 16; ++i)
            counts << QString("%1 个线程").arg(i);
        // Index 1 with `first` = 1 makes two threads the default.
        auto* threads = InRow({Option("UseThread", Check(this, "CheckBox4", "使用多线程,线程数量:", true)),
                               Option("ThreadCount", List(this, "ComboBox1", counts, 1), 1)});
        // For display only: the box is disabled and no setting is read or stored for it.
        QCheckBox* const sse =
            Named(Check(this, {}, "启用SSE"), "CheckBox3", "软件会自动使用处理器的加速指令。");
        sse->setEnabled(false);
        threads->addSpacing(24);
        threads->addWidget(sse);
        threads->addStretch();
        page->addWidget(
            Option("UseMouseWheelZoom",
                   Check(this, "CheckBox5", "鼠标滚轮缩放 (不选此项，按住Shift键也可用鼠标滚轮缩放)")));
        page->addWidget(Option("UseHighZoom", Check(this, "CheckBox6", "平滑视图缩放", true)));
        // The setting says the opposite of the caption, hence the 0 for a tick. The same holds for
        // the next box.
        page->addWidget(Option("HideToolTip", Check(this, "Ck1", "显示提示信息", true), 0));
        page->addWidget(
            Option("NotOnlyAcceptPic", Check(this, "CheckBox8", "文件传输工具只接收图片文件", true), 0));
        page->addLayout(threads);

        Edit3 = Edit(this, "Edit3", RegReadStr("Path", "HistoryPath", DefaultHistoryPath()));
        QPushButton* const browse = Button(this, "BitBtn3", "浏览(&B)");
        page->addLayout(InRow({Words("历史记录文件夹:"), Edit3, browse}));
        connect(browse, &QPushButton::clicked, this, [this] {
            const QString folder = ChooseFolder(this, "请选持保存历史记录的文件夹", Edit3->text());
            if (!folder.isEmpty())
                Edit3->setText(folder);
        });
    }

    // These fields are not registered with Option(). They show what GuideOptions() holds, and
    // Save() writes them back to it, so a cancelled dialog changes nothing there.
    void AddGuides(QVBoxLayout* page)
    {
        const TGuideOptions& guides = GuideOptions();
        const QStringList styles{"实线", "点划线", "点线"};
        ColorBox1 = Named(new TColorBox(this, true), "ColorBox1");
        ColorBox1->SetSelected(guides.Color);
        ComboBox2 = List(this, "ComboBox2", styles, Clamp(guides.Style, 0, 2));
        ColorBox2 = Named(new TColorBox(this, true), "ColorBox2");
        ColorBox2->SetSelected(guides.AIColor);
        ComboBox3 = List(this, "ComboBox3", styles, Clamp(guides.AIStyle, 0, 2));
        SpinEdit5 = Spin(this, "SpinEdit5", 0, 1000, guides.Distance);
        auto* rows = new TRows(page->parentWidget(), page);
        rows->Add({}, "参考线颜色:", {ColorBox1});
        rows->Add({}, "参考线线型:", {ComboBox2});
        rows->Add({}, "智能参考线颜色:", {ColorBox2});
        rows->Add({}, "智能参考线线型:", {ComboBox3});
        rows->Add({}, "对齐距离:", {SpinEdit5, new QLabel("像素", this)});
        page->addStretch();
    }

    QTreeWidget* TickList(QVBoxLayout* page, const char* name, const QStringList& columns)
    {
        auto* list = Named(new QTreeWidget(this), name);
        list->setHeaderLabels(columns);
        list->setRootIsDecorated(false);
        list->setAlternatingRowColors(true);
        page->addWidget(list);
        return list;
    }
    static QTreeWidgetItem* AddRow(QTreeWidget* list, const QStringList& cells, bool ticked)
    {
        auto* row = new QTreeWidgetItem(list, cells);
        row->setCheckState(0, ticked ? Qt::Checked : Qt::Unchecked);
        return row;
    }
    static bool IsTicked(const QTreeWidget* list, int row)
    {
        return list->topLevelItem(row)->checkState(0) == Qt::Checked;
    }

    void AddAssociations(QVBoxLayout* page)
    {
        page->addWidget(new QLabel(
            "设置关联后，在资源管理器中，选中图片文件，点击鼠标右键可选择使用Korvane图像处理系统打开。",
            this));
        ListView2 = TickList(page, "ListView2", {"文件类型", "扩展名"});
        ListView2->setColumnWidth(0, 280);
        const QStringList types[] = {{"BMP 位图文件", ".bmp"},
                                     {"JPG 图像文件", ".jpg;.jpeg"},
                                     {"GIF 图像文件", ".gif"},
                                     {"PNG 图像文件", ".png"}};
        const QString flags = AssociationFlags();
        // The loop follows the flags, so `types` must have an entry for each of them, in the same
        // order.
        for (int i = 0; i < flags.size(); ++i)
            AddRow(ListView2, types[i], flags[i] == '1');
        // Connected after the rows are filled, because setting their ticks sends itemChanged too
        // and would count as a change by the user.
        connect(ListView2, &QTreeWidget::itemChanged, this, [this] { RegExtChanged = true; });
    }

    void AddToolBar(QVBoxLayout* page)
    {
        ListView1 = TickList(page, "ListView1", {"按钮名称（选中按钮名称前的复选框会显示相应按钮）"});
        for (int i = 0; i < buttons.size(); ++i) {
            const QAction& button = *buttons[i];
            AddRow(ListView1, {button.isSeparator() ? "分隔符" : button.statusTip()}, button.isVisible())
                ->setIcon(0, button.icon());
            // The setting is named after the place of the button in the tool bar, separators
            // included. A button inserted in the middle would take over the stored state of the
            // one that stood there.
            options.push_back(
                {"ToolBar", QString("Button%1").arg(i), [this, i] { return IsTicked(ListView1, i); }});
        }
    }

    // Empty for the default, which is not stored: the temporary folder may be another one at the next start.
    QString HistoryFolder() const
    {
        // Brings the text into one form for the comparison below and for IsWritableFolder():
        // "D:\kv" becomes "D:/kv/".
        const QString text = Edit3->text().trimmed().replace('\\', '/');
        const QString folder = text.isEmpty() || text.endsWith('/') ? text : text + '/';
        return folder == DefaultHistoryPath() ? QString() : folder;
    }

    TForm1& main;
    // Initialized before the constructor body runs, which needs the actions for AddToolBar(), and
    // after `main`, which it reads. The main window must already have its tool bar.
    const QList<QAction*> buttons = main.findChild<QToolBar*>("ToolBar1")->actions();
    QTabWidget* const pages = new QTabWidget(this);
    std::vector<TOption> options;
    QLineEdit *Edit1, *Edit2, *Edit3;
    TColorBox *ColorBox1, *ColorBox2;
    QComboBox *ComboBox2, *ComboBox3;
    TSpinEdit* SpinEdit5;
    QTreeWidget *ListView1, *ListView2;
    bool RegExtChanged = false;
};

// Tools > Options
void O2Click(TForm1& main)
{
    TForm57 dialog(main);
    if (ShowDialog(dialog) != QDialog::Accepted)
        return;
    // The dialog is closed but still exists, so its controls can be read. If Save() throws, the
    // documents are not repainted.
    dialog.Save();
    for (TForm2* document : main.Documents()) {
        document->RefCPUSIMD();
        document->FormPaint();
    }
}

const TCommands commands{{"O2Click", O2Click}};
}
}
