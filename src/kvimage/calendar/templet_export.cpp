// Exports the active document as a template.

#include "calendar/calendar_panel.h"
#include "docwindow/document_window.h"
#include "formats/templet.h"
#include "platform/file_name.h"
#include "platform/files.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "ui/content_list.h"
#include "ui/web.h"

#include <QTreeWidget>

namespace kvimage
{
namespace
{
// These words mark a layer as a picture, even one whose name also contains 日历.
const QStringList PhotoWords{"图像", "图片", "相片", "照片"};

bool HasAny(const QString& name, const QStringList& words)
{
    return std::ranges::any_of(words, [&](const QString& word) { return name.contains(word); });
}

// The entry that a slot's list starts with, by the names of the layers in it.
int FirstChoice(const QStringList& names, int slot)
{
    // Slot 0 uses an empty string, which every name contains, so it accepts names without a
    // number. Slot 1 looks for "2", slot 2 for "3".
    const QString digit = slot == 0 ? "" : QString::number(slot + 1);
    QList<int> marked, likely;
    for (int i = 0; i < names.size(); ++i) {
        if (names[i].contains("自定义" + digit))
            marked << i;
        if (HasAny(names[i], PhotoWords + QStringList{"用户"}) && names[i].contains(digit))
            likely << i;
    }
    const int last = int(names.size()) - 1;
    // An explicit 自定义 in a name outranks the picture words. Slot 1 takes the last such layer where
    // the others take the first.
    if (!marked.isEmpty())
        return slot == 1 ? marked.last() : marked.first();
    // For layers 背景, 照片, 照片2, slot 0 finds entries 1 and 2 and takes 1, and slot 1 finds entry 2.
    // Slot 2 finds no "3" and falls back to min(1, 2) = 1. Without layers the result is -1, no
    // selection.
    return likely.value(0, slot == 1 ? last : std::min(1, last));
}

// A list of folders whose last entry stands for a typed name.
struct TCategory
{
    QComboBox* list;
    QLineEdit* edit;

    // The entry for a typed name is recognised by its position alone, so Fill has to append it
    // last.
    bool Typed() const { return list->currentIndex() == list->count() - 1; }
    QString Name() const { return Typed() ? edit->text() : list->currentText(); }
    void Fill(const QStringList& names) const
    {
        list->clear();
        list->addItems(names + QStringList{"自定义名称"});
    }
};

QStringList FoldersIn(const QString& folder)
{
    // The pattern is joined directly to the name, so `folder` must end with a slash.
    return GetFileList(folder + "*", QDir::Dirs | QDir::NoDotAndDotDot);
}

// Exports a template: its calendars, the layers for the user's pictures, its category and name.
class TForm109 : public TDialog
{
public:
    TForm109(QWidget* parent, const TForm2& document) : TDialog(parent, "输出模板"), img(*document.qzImg)
    {
        setObjectName("TForm109");
        QPushButton* const help = Button(this, "BitBtn3", "帮助(&H)");
        Buttons->insertWidget(0, help);
        connect(help, &QPushButton::clicked, this, [this] { OpenManual(this, "maketemplet.htm"); });

        QList<int> candidates;
        // Sorts the raster layers into calendars and candidates for the user's pictures; other
        // kinds of layer are left out of both.
        for (int i = 0; i < img.LayerCount; ++i) {
            const TqzLayer& layer = img.Layers[i];
            if (layer.nType != lkRaster)
                continue;
            if (layer.nName.contains("日历") && !HasAny(layer.nName, PhotoWords))
                calendars.push_back(CalendarOf(i));
            else
                candidates << i;
        }
        // `calendars` must be complete by now: the rows are matched to it by index, and the
        // editors keep references into it, which growing the vector would break.
        MakeCalendarRows();
        MakeSlots(candidates);
        MakeNames();
        Edit5->setText(QFileInfo(document.Caption()).completeBaseName());
    }

    void accept() override
    {
        // Category names are checked only if typed; those from the list are existing folders.
        // HasName brings up the message itself, so a plain return is enough.
        if ((major.Typed() && !HasName(major.edit, "请输入模板所属大类名称！")) ||
            (minor.Typed() && !HasName(minor.edit, "请输入模板所属小类名称！")) ||
            !HasName(Edit5, "请输入模板名称！"))
            return;
        const QString folder = TempletPath + major.Name() + '/' + minor.Name(), name = Edit5->text();
        if (QFileInfo::exists(folder + '/' + name + ".templet") &&
            !Confirms(this, "在指定的分类下已经有同名的模板存在，您是否要替换掉已存在的模板？"))
            return;
        if (!Export(folder, name)) {
            ShowError(this, "导出模板失败！");
            return;
        }
        ShowMessage(this, "模板已成功导出。");
        TDialog::accept();
    }

private:
    struct TSlotRow
    {
        QCheckBox* on;
        QComboBox* layer;
        QLineEdit* caption;
        QCheckBox *cut, *alpha;
    };

    QString Caption(int layer) const { return QString("图层%1:").arg(layer + 1) + img.Layers[layer].nName; }

    // A date of 0 means that the layer carries no calendar settings.
    static bool HasOwnSettings(const TqzLayer& layer) { return layer.nRiLiInfo.nDate != 0; }

    // Built again, a calendar looks as it does now. One of several months keeps its month.
    TTempletCalendar CalendarOf(int index) const
    {
        const TqzLayer& layer = img.Layers[index];
        // Without settings of its own, the layer is described by those stored last and follows the
        // current month.
        if (!HasOwnSettings(layer))
            return {index, "当月", StoredCalendar()};
        const TRiLiRcd& own = layer.nRiLiInfo;
        const int month = DateOf(own).month();
        // Looks for another calendar layer set to a different month. Twelve layers from January to
        // December each keep their month, the first as 当年第1月, while two layers both set to May
        // become 当月. The year plays no part.
        const bool several = std::any_of(img.Layers, img.Layers + img.LayerCount, [&](const TqzLayer& other) {
            return HasOwnSettings(other) && DateOf(other.nRiLiInfo).month() != month;
        });
        // The type is tested first, so a week calendar follows the current week even beside
        // calendars of several months.
        return {index,
                own.nType == csWeek ? "当前星期"
                : several           ? QString("当年第%1月").arg(month)
                                    : "当月",
                own};
    }

    void MakeCalendarRows()
    {
        ListView1->setHeaderLabels({"日历层", "日历日期", "日历设置"});
        ListView1->setRootIsDecorated(false);
        ListView1->setStyleSheet("QTreeView::item { height: 26px; }");
        for (int column = 0; const int width : {160, 160, 180})
            ListView1->setColumnWidth(column++, width);
        const TAlmanac almanac;
        for (const TTempletCalendar& calendar : calendars) {
            const TqzLayer& layer = img.Layers[calendar.Layer];
            // Layers without own settings start ticked. Those with settings do so only if
            // LooksAsSet agrees, since exporting replaces the picture by a calendar drawn from the
            // settings.
            const bool own = HasOwnSettings(layer);
            (new QTreeWidgetItem(ListView1, {Caption(calendar.Layer), calendar.Date,
                                             own ? "日历层现在的设置" : "最后一次插入日历层时的设置"}))
                ->setCheckState(0, own && !LooksAsSet(layer, almanac) ? Qt::Unchecked : Qt::Checked);
        }
        CheckBox1->setChecked(!calendars.empty());
        // Do not use currentItemChanged: a click on an editor emits it, and the editor would be removed.
        connect(ListView1, &QTreeWidget::itemSelectionChanged, this, [this] {
            // Editors are first taken off each row and then put on the selected one, so at most
            // one row carries them.
            for (int i = 0; i < ListView1->topLevelItemCount(); ++i) {
                QTreeWidgetItem* const row = ListView1->topLevelItem(i);
                for (const int column : {1, 2})
                    ListView1->removeItemWidget(row, column);
                if (row->isSelected())
                    ShowEditors(row);
            }
        });
        Body->addLayout(InRow({CheckBox1, CheckBox2}));
        Body->addWidget(ListView1);
    }

    // The date list and the button lie over the selected row.
    void ShowEditors(QTreeWidgetItem* row)
    {
        // The slots below keep this reference beyond the call. It stays valid because `calendars`
        // is not changed in size after the constructor has filled it.
        TTempletCalendar& calendar = calendars[ListView1->indexOfTopLevelItem(row)];
        QComboBox* const dates =
            List(this, "ComboBox3", TempletDates(), int(TempletDates().indexOf(calendar.Date)));
        // Connected after the list received its starting value, so only a later choice changes the
        // date and ticks the row.
        connect(dates, &QComboBox::currentTextChanged, this, [row, &calendar](const QString& date) {
            row->setText(1, calendar.Date = date);
            row->setCheckState(0, Qt::Checked);
        });
        QPushButton* const redefine = Button(this, "Button1", "重新定义日历设置");
        redefine->setAutoDefault(false); // TDialog does this only for buttons that exist when it opens
        connect(redefine, &QPushButton::clicked, this, [this, row, &calendar] {
            TForm77 dialog(this, clWhite);
            if (ShowDialog(dialog) != QDialog::Accepted)
                return;
            // Only this calendar is redefined in the template. Accepting the dialog also stores
            // the settings as the general ones, since TForm77 does so itself.
            calendar.Settings = dialog.Panel->Calendar();
            row->setText(2, "已重新定义");
            row->setCheckState(0, Qt::Checked);
        });
        ListView1->setItemWidget(row, 1, dates);
        ListView1->setItemWidget(row, 2, redefine);
    }

    void MakeSlots(const QList<int>& candidates)
    {
        constexpr const char* numbers[] = {"1", "2", "6"}; // in the names of list and field
        QStringList names;
        for (const int layer : candidates)
            names << img.Layers[layer].nName;
        for (int i = 0; i < TempletSlots; ++i) {
            const auto check = [this](int number, const QString& caption) {
                return Check(this, "CheckBox" + QString::number(number), caption);
            };
            // The control numbers follow from i: slot 0 has CheckBox3, 6 and 7, slot 1 has
            // CheckBox4, 8 and 9, slot 2 has CheckBox5, 10 and 11.
            const TSlotRow& row = rows[i] = {
                check(3 + i, "用户自定义图像层:"), List(this, QString("ComboBox") + numbers[i], {}),
                Edit(this, QString("Edit") + numbers[i], "设置图像" + (i ? QString::number(i + 1) : "")),
                check(6 + 2 * i, "比例裁剪"), check(7 + 2 * i, "应用Alpha通道")};
            // The layer index goes along as item data, because positions differ once layers are
            // skipped: with candidates 0, 2 and 5, entry 1 is layer 2. Export reads this data, not
            // the position.
            for (const int layer : candidates)
                row.layer->addItem(Caption(layer), layer);
            // FirstChoice returns a position in `names`, which was built in the same order as the
            // list entries.
            row.layer->setCurrentIndex(FirstChoice(names, i));
            row.layer->setFixedWidth(170);
            row.caption->setMinimumWidth(100);
            Body->addLayout(
                InRow({row.on, row.layer, Text(this, {}, "按钮标题:"), row.caption, row.cut, row.alpha}));
        }
        // Only the first slot is switched on here, and only if the name of its suggested layer
        // speaks of a user's picture.
        rows[0].on->setChecked(HasAny(rows[0].layer->currentText(), {"自定义", "用户"}));
    }

    void MakeNames()
    {
        auto* const grid = new QGridLayout;
        const std::initializer_list<QWidget*> cells{
            Text(this, {}, "模板所属大分类:"), major.list, Text(this, {}, "自定义大类名称:"), major.edit,
            Text(this, {}, "模板所属小分类:"), minor.list, Text(this, {}, "自定义小类名称:"), minor.edit,
            Text(this, {}, "模板名称:"),       Edit5};
        // Four cells make a row: cell 5, the list of minor categories, lands in row 1, column 1,
        // and cell 9, the template name, in row 2, column 1.
        for (int i = 0; QWidget * cell : cells) {
            grid->addWidget(cell, i / 4, i % 4);
            ++i;
        }
        Body->addSpacing(8);
        Body->addLayout(grid);
        // The folders of the minor list depend on the major name. If that is not a plain file
        // name, no folder is searched and only the entry for a typed name remains.
        const auto fillMinor = [this] {
            minor.Fill(IsPlainFileName(major.Name()) ? FoldersIn(TempletPath + major.Name() + '/')
                                                     : QStringList());
        };
        // Connected before the major list is filled, so that its first selection also fills the
        // minor list.
        connect(major.list, &QComboBox::currentIndexChanged, this, fillMinor);
        major.Fill(FoldersIn(TempletPath));
    }

    bool HasName(QLineEdit* edit, const QString& whenBlank)
    {
        // Spaces alone count as blank and get the caller's message; other unusable names get the
        // general one.
        return IsPlainFileName(edit->text()) ||
               Refuse(edit, edit->text().trimmed().isEmpty() ? whenBlank : "请输入正确的文件名。");
    }

    bool Export(const QString& folder, const QString& name) const
    {
        const TBusyCursor busy;
        TTempletRoles roles;
        // CheckBox1 is part of the loop condition: unticked, it leaves out all calendars whatever
        // the rows say. DateControl is set within the loop, so a template without a calendar does
        // not ask for a date because of CheckBox2.
        for (int i = 0; CheckBox1->isChecked() && i < int(calendars.size()); ++i)
            if (ListView1->topLevelItem(i)->checkState(0) == Qt::Checked) {
                roles.DateControl = CheckBox2->isChecked();
                roles.Calendars.push_back(calendars[i]);
            }
        // Each row yields a slot at the same position, even when unused. Layer -1 marks it as off,
        // which also covers a ticked row whose list is empty.
        std::ranges::transform(rows, roles.Slots.begin(), [](const TSlotRow& row) {
            const bool on = row.on->isChecked() && row.layer->currentIndex() >= 0;
            return TTempletSlot{on ? row.layer->currentData().toInt() : -1, row.caption->text(),
                                row.cut->isChecked(), row.alpha->isChecked()};
        });
        return WriteTemplet(img, roles, folder, name);
    }

    // A reference to the open document, not a copy: it has to outlive the dialog, and Export
    // writes its layers as they are at that time.
    const TqzImageVcl& img;
    // Names are appended without a separator, so the path has to end with one. Declared before the
    // lists, which the constructor fills from it.
    const QString TempletPath = UserFolder("Templet");
    std::vector<TTempletCalendar> calendars; // one for each row of ListView1
    std::array<TSlotRow, TempletSlots> rows{};
    QCheckBox* const CheckBox1 = Check(this, "CheckBox1", "模板中包含日历信息");
    QCheckBox* const CheckBox2 = Check(this, "CheckBox2", "允许用户自定义日历日期", true);
    QTreeWidget* const ListView1 = Named(new QTreeWidget(this), "ListView1");
    const TCategory major{List(this, "ComboBox4", {}), Edit(this, "Edit3")};
    const TCategory minor{List(this, "ComboBox5", {}), Edit(this, "Edit4")};
    QLineEdit* const Edit5 = Edit(this, "Edit5");
};

// File > Export as template, Tools > Export as template
void N438Click(TForm1& main)
{
    // Without a document there is nothing to refer to, and TForm109 takes a reference, so the null
    // case ends here with a message.
    TForm2* const document = CommandDocument(main);
    if (!document) {
        ShowError(&main, "请首先新建或打开一幅图像。");
        return;
    }
    TForm109 dialog(&main, *document);
    ShowDialog(dialog);
}

const TCommands commands{{"N438Click", N438Click}};
}
}
