/*
 * Shows pictures from a folder as a thumbnail list, from which they can be applied, dragged, added
 * and deleted. The member kind selects the folder, the captions and the thumbnail style, and
 * categories remembers the chosen subfolder for each kind. Whatever changes either of them must
 * call Fill() afterwards, since the list is rebuilt only there. A category button switches the
 * kind, refills the list and opens the category menu; a double click goes to UseSelected(), which
 * passes the path to the command registered for the folder.
 */
#include "shell/picture_tab.h"

#include "platform/files.h"
#include "shell/main_window.h"
#include "ui/balloon_tip.h"
#include "ui/controls.h"
#include "ui/dispatch.h"
#include "ui/file_dialog.h"
#include "ui/icons.h"
#include "ui/message.h"
#include "ui/thumbnail_list.h"

#include <QActionGroup>
#include <QMenu>
#include <QPainter>
#include <QVBoxLayout>

namespace kvimage
{
constexpr int ThumbnailSide = 56, TipCount = 6;

// What sets one kind of picture apart. The kinds are told apart by address: they serve as keys in
// categories, and buttons and tabs keep references to them. They must therefore remain static
// objects and not be copied.
struct TPictureTab::TKind
{
    const char* Folder;
    QStringList Extensions; // of files that can be added; the list also shows .rex files
    QImage (*Thumbnail)(const QImage& picture, int side);
    const char *Button, *Caption, *Icon;
    const char *Common, *More, *Add, *Delete; // captions of menu items and of the last row
    // These stay null for ImageKind. ShowTip() reads them through first, which is MaskKind or
    // FrameKind in the two tabs that can be created.
    const char *Counter = nullptr, *Tip = nullptr;
};

// The outline sets a white frame or mask off from the list.
static QImage OutlinedThumbnail(const QImage& picture, int side)
{
    QImage thumbnail = StretchedThumbnail(picture, side);
    QPainter painter(&thumbnail);
    painter.setPen(QColor(0, 0, 0, 70));
    painter.drawRect(0, 0, side - 1, side - 1);
    painter.end();
    return thumbnail;
}

// Scales up as well as down until the longer side fills the thumbnail: with a side of 56, a
// picture of 28 x 14 becomes 56 x 28.
static QImage FilledThumbnail(const QImage& picture, int side)
{
    return FittedThumbnail(picture.scaled(side, side, Qt::KeepAspectRatio, Qt::SmoothTransformation), side);
}

const TPictureTab::TKind TPictureTab::MaskKind{
    .Folder = "Mask",
    .Extensions = {"bmp", "jpg", "jpeg", "wmf", "emf", "gif", "png"},
    .Thumbnail = OutlinedThumbnail,
    .Button = "SpeedButton8",
    .Caption = "分类",
    .Icon = "open",
    .Common = "常用蒙板图片",
    .More = "更多蒙板...",
    .Add = "添加其它蒙板到列表中...",
    .Delete = "删除选中的蒙板",
    .Counter = "MaskToolTip",
    .Tip = "点击此按钮可查看更多的蒙板",
};
const TPictureTab::TKind TPictureTab::FrameKind{
    .Folder = "Frame",
    .Extensions = {"bmp", "jpg", "jpeg", "wmf", "emf", "gif", "png"},
    .Thumbnail = OutlinedThumbnail,
    .Button = "SpeedButton5",
    .Caption = "边框",
    .Icon = "photo",
    .Common = "常用边框",
    .More = "更多边框...",
    .Add = "添加其它边框到列表中...",
    .Delete = "删除列表中选中的边框",
    .Counter = "FrameToolTip",
    .Tip = "点击此按钮可查看更多的边框",
};
// This copies the extensions of FrameKind, so it has to be defined after it: objects in one source
// file are initialised in the order of their definitions.
const TPictureTab::TKind TPictureTab::ImageKind{
    .Folder = "Image",
    .Extensions = FrameKind.Extensions,
    .Thumbnail = FilledThumbnail,
    .Button = "SpeedButton6",
    .Caption = "小图片",
    .Icon = "add-picture",
    .Common = "常用小图片",
    .More = "更多图片...",
    .Add = "添加其它图片到列表中...",
    .Delete = "删除列表中选中的图片",
};

namespace
{
// A list with rows that can be dragged onto a document. They always stay in the list.
class TPictureList : public TThumbnailList
{
public:
    TPictureList(QWidget* parent, const char* name) : TThumbnailList(parent, name, ThumbnailSide)
    {
        setGridSize({92, gridSize().height()}); // two columns with room for the file names
        setDragDropMode(DragOnly);
        setContextMenuPolicy(Qt::CustomContextMenu);
    }

protected:
    // After a move, the Qt view would remove the dragged row itself, so only copying is offered.
    Qt::DropActions supportedDropActions() const override { return Qt::CopyAction; }
};
}

// The tab keeps references to main and first, so both must outlive it. The button row is created
// empty here; the two factory functions fill it.
TPictureTab::TPictureTab(TForm1& main, QWidget* parent, const char* listname, const char* hint,
                         const TKind& first)
    : QWidget(parent), main(main), first(first), kind(&first),
      list(Named(new TPictureList(this, listname), listname, hint)), buttons(new QHBoxLayout)
{
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(3, 4, 3, 2);
    column->setSpacing(3);
    column->addLayout(buttons);
    column->addWidget(list, 1);
    list->setMinimumHeight(34);
    connect(list, &QListView::doubleClicked, this, &TPictureTab::UseSelected);
    connect(list, &QListView::pressed, this, CloseBalloonTip);
    connect(list, &QWidget::customContextMenuRequested, this, &TPictureTab::ShowListMenu);
}

TPictureTab* TPictureTab::Masks(TForm1& main, QWidget* parent)
{
    auto* const tab = new TPictureTab(main, parent, "Lv1", "双击蒙板图片可以应用到当前图层中", MaskKind);
    tab->AddCategoryButton(MaskKind, "显示指定文件夹下的蒙板列表");
    QToolButton* const apply = tab->AddButton("SpeedButton7", "应用", "将选定的蒙板应用到当前图层", "mask");
    connect(apply, &QToolButton::clicked, tab, [tab] {
        if (tab->list->SelectedRow() < 0)
            ShowError(tab, "请首先选择要使用的蒙板图片。");
        else
            tab->UseSelected();
    });
    return tab;
}

TPictureTab* TPictureTab::FramesAndPictures(TForm1& main, QWidget* parent)
{
    auto* const tab = new TPictureTab(main, parent, "Lv2", "双击图片可将其添加到图像中", FrameKind);
    QToolButton* const frames = tab->AddCategoryButton(FrameKind, "显示边框列表");
    // Both buttons share one parent, so auto-exclusion unchecks one when the other is checked. The
    // pressed button thus shows which kind the list holds.
    for (QToolButton* button : {frames, tab->AddCategoryButton(ImageKind, "显示小图片列表")}) {
        button->setCheckable(true);
        button->setAutoExclusive(true);
    }
    frames->setChecked(true);
    return tab;
}

QToolButton* TPictureTab::AddButton(const char* name, const QString& caption, const char* hint,
                                    const char* icon)
{
    QToolButton* const button = IconButton(this, name, hint, Icon(icon));
    button->setText(caption);
    button->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    button->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    buttons->addWidget(button);
    return button;
}

QToolButton* TPictureTab::AddCategoryButton(const TKind& shown, const char* hint)
{
    QToolButton* const button = AddButton(shown.Button, shown.Caption + QString(" ▾"), hint, shown.Icon);
    // The kind is set first because Fill() and ShowCategories() both read it. Capturing shown by
    // reference is possible because it refers to a static kind, not to a local object.
    connect(button, &QToolButton::clicked, this, [this, button, &shown] {
        kind = &shown;
        Fill();
        ShowCategories(*button);
    });
    return button;
}

// The pictures are read when they are first needed, which keeps the program's start short.
void TPictureTab::showEvent(QShowEvent*)
{
    // Fill() appends a row even when the folder has no pictures, so a count of zero means that the
    // list has not been filled yet.
    if (list->count() == 0)
        Fill();
}

void TPictureTab::mousePressEvent(QMouseEvent*)
{
    CloseBalloonTip();
}

void TPictureTab::ShowTip()
{
    // IsDue() comes last, so it is asked only when the balloon could otherwise appear. Fewer than
    // two shipped categories give the user nothing to discover behind the button.
    if (ToolTipHidden || ListCategories(first.Folder, TContentOf::Program).size() < 2 ||
        !IsDue(first.Counter, TipCount))
        return;
    // Brings the layout up to date first, since the balloon is placed by the button's position and
    // width.
    layout()->activate();
    auto* const button = findChild<QWidget*>(first.Button);
    ShowBalloonTip(button, "提示信息", first.Tip, 6 - button->width() / 2);
    FlashWindowFrame(button);
}

QString TPictureTab::Folder() const
{
    // The parentheses matter: without them, '/' would be added to the char pointer as a number. An
    // empty category gives "Mask/", a category named "Sky" gives "Mask/Sky".
    return kind->Folder + ('/' + categories.value(kind));
}

void TPictureTab::Fill()
{
    const TBusyCursor busy;
    QStringList masks{"*.rex"};
    for (const QString& extension : kind->Extensions)
        masks << "*." + extension;
    list->Fill(ListContent(Folder(), masks), {.Thumbnail = kind->Thumbnail});
    // This row must stay the last one, because UseSelected() recognises it by its position,
    // count() - 1.
    list->AddRow(Icon("open"), kind->More);
}

static QMenu* NewPopup(QWidget* parent)
{
    auto* const menu = new QMenu(parent);
    // popup() returns at once while the menu is still open, so the caller cannot delete it. The
    // menu does so itself when it closes.
    menu->setAttribute(Qt::WA_DeleteOnClose);
    return menu;
}

void TPictureTab::ShowCategories(const QWidget& button)
{
    QMenu* const menu = NewPopup(this);
    auto* const group = new QActionGroup(menu);
    // The empty name comes first and stands for the kind's own folder, outside the categories.
    for (const QString& name : QStringList{QString()} + ListCategories(kind->Folder)) {
        // A single ampersand would mark a keyboard shortcut in the menu, so it is doubled for
        // display; the action keeps the unchanged name for the folder.
        const QString caption = name.isEmpty() ? kind->Common : QString(name).replace('&', "&&");
        QAction* const item = group->addAction(menu->addAction(caption, this, [this, name] {
            categories[kind] = name;
            Fill();
        }));
        item->setCheckable(true);
        item->setChecked(name == categories.value(kind));
    }
    CloseBalloonTip();
    menu->popup(button.mapToGlobal(QPoint(0, button.height())));
}

void TPictureTab::ShowListMenu(const QPoint& position)
{
    QMenu* const menu = NewPopup(this);
    menu->addAction(kind->Add, this, &TPictureTab::AddPicture);
    // DeleteSelected() takes a selected row with a file for granted. Disabling the item for rows
    // without a path is what ensures this.
    menu->addAction(kind->Delete, this, &TPictureTab::DeleteSelected)
        ->setEnabled(!list->Path(list->SelectedRow()).isEmpty());
    menu->popup(list->viewport()->mapToGlobal(position));
}

QString TPictureTab::AskForFile()
{
    return ChooseFile(&main, "打开", {{"所有支持的格式", kind->Extensions}});
}

// Does nothing without a selection, a registered command or an open document. These are checked
// before the file dialog can open, so the user is not asked for a file in vain.
void TPictureTab::UseSelected()
{
    CloseBalloonTip();
    const int row = list->SelectedRow();
    const auto* const use = TPictureUses::Find(kind->Folder);
    if (row < 0 || !use || !main.ActiveDocument())
        return;
    // The last row has no picture of its own and asks for a file instead; cancelling leaves the
    // path empty and ends the command before BeforeCommand().
    TListedPicture chosen{main, row == list->count() - 1 ? AskForFile() : list->Path(row)};
    if (chosen.Path.isEmpty())
        return;
    main.BeforeCommand();
    (*use)(chosen);
    main.UpdateMenus();
}

// Copies a chosen file into the user's folder for the current kind and category. A file of the
// same name there is replaced only if the user agrees.
void TPictureTab::AddPicture()
{
    QFile source(AskForFile());
    if (source.fileName().isEmpty())
        return;
    const QString folder = UserFolder(Folder()), name = QFileInfo(source).fileName();
    if (QFileInfo::exists(folder + name) && !MayReplace(this, name))
        return;
    // A short write makes this false, so an incomplete copy is reported as a failure. It runs
    // last, after the picture has proved readable, the source is open and the folder exists.
    const auto copy = [&source](QIODevice& target) {
        return target.write(source.readAll()) == source.size();
    };
    // A picture that cannot be read would never get a row from which to delete it.
    if (ReadContentPicture(source.fileName()).isNull() || !source.open(QIODevice::ReadOnly) ||
        !QDir().mkpath(folder) || !ReplaceFile(folder + name, copy))
        ShowError(this, "添加图片失败！");
    Fill();
}

void TPictureTab::DeleteSelected()
{
    const int row = list->SelectedRow();
    if (!Confirms(this, "确定要删除 " + list->item(row)->text() + " 吗？"))
        return;
    if (!QFile::remove(list->Path(row)))
        ShowError(this, "删除文件失败！");
    Fill();
}
}
