// New documents from templates.

#include "calendar/calendar_panel.h"
#include "filecmd/documents.h"
#include "formats/layered_files.h"
#include "formats/templet.h"
#include "formats/thumbnail.h"
#include "raster/fitted.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "shell/requests.h"
#include "ui/file_dialog.h"
#include "ui/formatted_text.h"
#include "ui/load_source.h"
#include "ui/opening_tip.h"
#include "ui/thumbnail_list.h"

#include <QTreeWidget>

namespace kvimage
{
namespace
{
constexpr QSize SampleSize{150, 72}; // of a chosen picture

// A template without a preview is listed all the same.
QImage PreviewOfTemplet(const QString& path)
{
    QImage picture;
    // A layered document carries its own small picture, while the head of a template supplies the
    // preview to be read. If neither gives a picture, a grey square takes its place.
    if (!IsLayered(path))
        picture = ReadContentPicture(ReadTempletHead(path).Preview);
    else if (const auto preview = ReadqzlZoom(path))
        picture = ImageOf(preview->Picture);
    if (picture.isNull()) {
        picture = QImage(TempletPreviewSide, TempletPreviewSide, QImage::Format_RGB32);
        picture.fill(Qt::lightGray);
    }
    return picture;
}

// The files of a category and of those up to `depth` levels below it.
std::vector<TContentFile> TempletsIn(const QString& folder, int depth)
{
    std::vector<TContentFile> files = ListContent(folder, {"*.templet", "*.kvl"});
    // Files of the folder itself come first, then those of its subfolders in order. Each level
    // passes on depth - 1, and at 0 the search ends.
    if (depth > 0)
        for (const QString& category : ListCategories(folder))
            std::ranges::move(TempletsIn(folder + '/' + category, depth - 1), std::back_inserter(files));
    return files;
}

// The template browser: categories, templates, and what the chosen one asks for.
class TForm78 : public TDialog
{
public:
    // The signals are connected before FillTree, because selecting the first tree entry there
    // fills the list and loads `head`. The picture and the tip come after that, since the tip
    // depends on the head of the chosen template.
    TForm78(TForm1& main, const QString& img1ph) : TDialog(&main, "模板"), main(main)
    {
        setObjectName("TForm78");
        auto* const sides = new QHBoxLayout;
        sides->addWidget(tree);
        sides->addWidget(list, 1);
        sides->addLayout(MakeChoices());
        Body->addLayout(sides);
        tree->setHeaderHidden(true);
        tree->setFixedWidth(150);
        list->setMinimumSize(list->SizeFor(4, 3));

        connect(tree, &QTreeWidget::currentItemChanged, this, [this](QTreeWidgetItem* item) {
            const QString folder = item->data(0, Qt::UserRole).toString();
            // The slashes in the path tell how deep the entry lies: "Templet" has none and
            // searches two levels down, "Templet/A" one level, "Templet/A/B" only itself.
            list->Fill(TempletsIn(folder, 2 - int(folder.count('/'))),
                       {PreviewOfTemplet, FittedThumbnail, &TContentFile::Title});
            list->setCurrentRow(0);
            // Called directly because row 0 may already be current, or the category may be empty,
            // and then no row signal arrives.
            ShowChoices();
        });
        connect(list, &QListWidget::currentRowChanged, this, &TForm78::ShowChoices);
        connect(list, &QListWidget::itemDoubleClicked, this, &TForm78::accept);
        FillTree();
        SetPicture(0, img1ph);
        if (img1ph.isEmpty() && head.Buttons[0].Visible)
            ShowTipOnOpening("TempletPicture", buttons[0], "请点击这里选择要放入模板的图像。");
    }

    // Also reached by a double click in the list, so it tests for a chosen template itself and
    // does not rely on the state of the OK button.
    void accept() override
    {
        const QString path = list->Path(list->currentRow());
        if (path.isEmpty())
            return;
        // Stops at the first slot that the template needs and that has no picture, and puts the
        // focus on its button.
        for (int i = 0; i < TempletSlots; ++i)
            if (head.Buttons[i].Needed && input.Pictures[i].Empty()) {
                ShowMessage(this, "请先设置图像。");
                buttons[i]->setFocus();
                return;
            }
        // Create returns a message or nothing. After a failure the browser stays open with the
        // pictures still set, so another template can be tried.
        if (const auto failure = Create(path))
            ShowError(this, *failure);
        else
            TDialog::accept();
    }

private:
    QLayout* MakeChoices()
    {
        auto* const column = new QVBoxLayout;
        // Controls for all slots are made once; ShowChoices then shows or hides them for each
        // template.
        for (int i = 0; i < TempletSlots; ++i) {
            buttons[i] = Button(this, "Button" + QString::number(i + 1), {});
            samples[i] = Text(this, "Image" + QString::number(i + 1), "未设置");
            samples[i]->setFixedSize(SampleSize);
            samples[i]->setAlignment(Qt::AlignCenter);
            samples[i]->setFrameShape(QFrame::StyledPanel);
            column->addWidget(buttons[i]);
            column->addWidget(samples[i]);
            // A cancelled file dialog yields an empty name, which SetPicture ignores, so the slot
            // keeps its picture.
            connect(buttons[i], &QPushButton::clicked, this,
                    [this, i] { SetPicture(i, ChooseFile(this, "打开图像文件", OpenTypes(), lastFile)); });
        }
        QLabel* const update = Formatted(this, "Label2", "<a href=\"update\">在线升级软件</a>");
        connect(update, &QLabel::linkActivated, this, [this] { main.RunItem("N235"); });
        column->addWidget(dateCaption);
        column->addWidget(date);
        column->addStretch();
        column->addWidget(update);
        // Keeps the column as wide as a sample even when a template hides all of its buttons.
        column->addStrut(SampleSize.width());
        return column;
    }

    void FillTree()
    {
        // The parent may be the tree or an item, hence `auto`. The folder is stored with the item,
        // and the selection handler reads it from there.
        const auto add = [](auto* parent, const QString& caption, const QString& folder) {
            auto* const item = new QTreeWidgetItem(parent, QStringList{caption});
            item->setData(0, Qt::UserRole, folder);
            return item;
        };
        QTreeWidgetItem* const all = add(tree, "全部模板", "Templet");
        for (const QString& category : ListCategories("Templet")) {
            const QString folder = "Templet/" + category;
            QTreeWidgetItem* const item = add(tree, category, folder);
            for (const QString& below : ListCategories(folder))
                add(item, below, folder + '/' + below);
        }
        tree->expandAll();
        // Comes last because it starts the first fill of the template list through
        // currentItemChanged.
        tree->setCurrentItem(all);
    }

    void ShowChoices()
    {
        const QString path = list->Path(list->currentRow());
        // A layered document has no template head, so it gets a default one, as does an empty
        // selection. accept and Create read this member later, so it has to follow each change of
        // the selection.
        head = path.isEmpty() || IsLayered(path) ? TTempletHead() : ReadTempletHead(path);
        for (int i = 0; i < TempletSlots; ++i) {
            const TTempletHead::TButton& button = head.Buttons[i];
            buttons[i]->setText(button.Caption.isEmpty() ? "设置图像" : button.Caption);
            buttons[i]->setVisible(button.Visible);
            samples[i]->setVisible(button.Visible);
        }
        dateCaption->setVisible(head.DateControl);
        date->setVisible(head.DateControl);
        Ok->setEnabled(!path.isEmpty());
    }

    void SetPicture(int slot, const QString& file)
    {
        if (file.isEmpty())
            return;
        // The slot is written as the last step, so a failed load leaves its former picture and
        // sample in place. The busy cursor lives inside the lambda and is gone before the error
        // message appears.
        const bool read = Attempt([&] {
            const TBusyCursor busy;
            auto picture = LoadSource(file);
            if (!picture)
                return false;
            // Four pixels less than the label each way, 146 x 68, leave room for its frame.
            const TBitmap sample = FittedOnWhite(*picture, {SampleSize.width() - 4, SampleSize.height() - 4});
            samples[slot]->setPixmap(QPixmap::fromImage(ImageOf(sample)));
            samples[slot]->setToolTip(file);
            input.Pictures[slot] = std::move(*picture);
            return true;
        });
        if (read)
            lastFile = file;
        else
            ShowError(this, "打开文件 " + file + " 出错！");
    }

    // Returns the message when it fails.
    std::optional<QString> Create(const QString& path)
    {
        // If the template has no date control, a date chosen earlier for another template is
        // ignored and today is used.
        input.Date = head.DateControl ? chosenDate : QDate::currentDate();
        std::optional<QString> failure;
        const bool made = MakeDesign(main, [&](TqzImageVcl& img) {
            if (IsLayered(path))
                return LoadkvlFile(img, path);
            failure = BuildTemplet(img, path, input, TAlmanac());
            return !failure;
        });
        // Three outcomes: success returns the empty `failure`; a message from BuildTemplet is
        // passed on; a failure without one, such as a layered file that does not load, gets the
        // general text.
        return made ? failure : failure.value_or("模板文件已损坏！");
    }

    TForm1& main;
    // Pictures belong to slot numbers, not to a template, and stay set while the user looks
    // through others.
    TTempletInput input;
    QString lastFile; // the next picture is likely to lie beside it
    // Starts with today, as the date field does, because the field reports only changes.
    QDate chosenDate = QDate::currentDate();
    TTempletHead head;
    QTreeWidget* const tree = Named(new QTreeWidget(this), "TreeView1");
    TThumbnailList* const list = new TThumbnailList(this, "ListView1", TempletPreviewSide);
    std::array<QPushButton*, TempletSlots> buttons{};
    std::array<QLabel*, TempletSlots> samples{};
    QLabel* const dateCaption = Text(this, "Label1", "日历日期:");
    QWidget* const date = DateField(this, [this](QDate day) { chosenDate = day; });
};

void Browse(TForm1& main, const QString& picture)
{
    main.BeforeCommand();
    TForm78 browser(main, picture);
    ShowDialog(browser);
}

// File > New from template
void M2Click(TForm1& main)
{
    Browse(main, {});
}

const TCommands commands{{"M2Click", M2Click}};
// The macro passes its parameter as the picture for the first slot; the menu command passes an
// empty name and so leaves that slot unset.
const TMacros macros{{"[templet]", [](TMacro& macro) { Browse(macro.Main, macro.Parameter); }}};
}
}
