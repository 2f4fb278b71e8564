#include "ui/file_dialog.h"

#include "platform/settings.h"
#include "ui/balloon_tip.h"
#include "ui/controls.h"
#include "ui/file_preview.h"
#include "ui/message.h"
#include "ui/opening_tip.h"
#include "ui/preview_pane.h"

#include <QAbstractItemView>
#include <QCompleter>
#include <QFileInfo>
#include <QFileSystemModel>
#include <QGridLayout>
#include <QHeaderView>
#include <QListView>
#include <QStandardPaths>
#include <QStyledItemDelegate>
#include <QTreeView>

namespace
{
// Shows size, type and date in Chinese. Qt would write them in the system's language.
class TFileDetails : public QStyledItemDelegate
{
public:
    using QStyledItemDelegate::QStyledItemDelegate;

protected:
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override
    {
        constexpr int Size = 1, Type = 2;
        QStyledItemDelegate::initStyleOption(option, index);
        const QFileInfo file(index.data(QFileSystemModel::FilePathRole).toString());
        if (index.column() == Size)
            option->text = file.isDir() ? QString()
                           : file.size() < 1024
                               ? QString("%1 字节").arg(file.size())
                               : QLocale::c()
                                     .formattedDataSize(file.size(), 1, QLocale::DataSizeTraditionalFormat)
                                     .toUpper();
        else if (index.column() == Type)
            option->text = file.isDir() ? "文件夹" : (file.suffix().toUpper() + " 文件").trimmed();
        else
            option->text = file.lastModified().toString("yyyy-MM-dd HH:mm");
    }
};

// The places of the side bar, followed by the user's usual folders.
QList<QUrl> WithUserFolders(QList<QUrl> places)
{
    using P = QStandardPaths;
    for (const auto kind :
         {P::PicturesLocation, P::DesktopLocation, P::DocumentsLocation, P::DownloadLocation}) {
        const QUrl folder = QUrl::fromLocalFile(P::writableLocation(kind));
        if (QFileInfo(folder.toLocalFile()).isDir() && !places.contains(folder))
            places << folder;
    }
    return places;
}

// The list of proposals takes the focus while it is open. With this filter an input method still writes to
// the name field.
class TWritesToName : public QObject
{
public:
    using QObject::QObject;

private:
    bool eventFilter(QObject*, QEvent* event) override
    {
        const bool writes = event->type() == QEvent::InputMethodQuery || event->type() == QEvent::InputMethod;
        if (writes)
            QCoreApplication::sendEvent(parent(), event);
        return writes;
    }
};

// Proposes only what the list of files does not show: the way to a file in another folder.
void ProposePaths(const QFileDialog& dialog)
{
    auto* const name = dialog.findChild<QLineEdit*>("fileNameEdit");
    QCompleter* const proposals = name->completer();
    auto* const writes = new TWritesToName(name);
    const auto propose = [=, files = proposals->model()](const QString& typed) {
        proposals->setModel(typed.contains('/') ? files : nullptr);
        proposals->popup()->installEventFilter(writes); // again, to come before the filter of QCompleter
    };
    propose({});
    if (dialog.acceptMode() == QFileDialog::AcceptOpen)
        QObject::connect(name, &QLineEdit::textEdited, proposals, propose);
}

void Furnish(QFileDialog& dialog)
{
    ProposePaths(dialog);
    dialog.setSidebarUrls(WithUserFolders(dialog.sidebarUrls()));
    auto* details = dialog.findChild<QTreeView*>("treeView");
    for (const int column : {1, 2, 3})
        details->setItemDelegateForColumn(column, new TFileDetails(details));
    auto* header = details->header();
    header->setStretchLastSection(false);
    header->setSectionResizeMode(QHeaderView::ResizeToContents);
    header->setSectionResizeMode(0, QHeaderView::Stretch);
    dialog.findChild<QListView*>("sidebar")->setMinimumWidth(110);
}
}

TFileDialog::TFileDialog(QWidget* parent, const QString& title, const std::vector<TFileType>& filetypes,
                         AcceptMode mode)
    : QFileDialog(parent, title), types(filetypes), pane(new TFrame10(this))
{
    setOption(DontUseNativeDialog); // it has no place for the preview
    name = findChild<QLineEdit*>("fileNameEdit");
    setAcceptMode(mode);
    setFileMode(mode == AcceptSave ? AnyFile : ExistingFile);
    QStringList filters;
    for (const TFileType& type : types)
        filters << type.Filter();
    setNameFilters(filters);
    if (mode == AcceptSave) {
        setDefaultSuffix(types.front().Extensions.front());
        setLabelText(FileType, "保存类型:");
        // Qt puts the new extension in place of whatever follows the last dot.
        auto* const list = findChild<QComboBox*>("fileTypeCombo");
        disconnect(list, &QComboBox::activated, this, nullptr);
        connect(list, &QComboBox::activated, this, [this](int type) {
            const QString folder = NamesFolder() ? name->text() : QString();
            AddExtension();
            selectNameFilter(nameFilters().value(type));
            if (!folder.isEmpty())
                name->setText(folder);
        });
    }

    auto* grid = static_cast<QGridLayout*>(layout());
    grid->addWidget(pane, grid->rowCount(), 0, 1, -1);
    pane->setFixedHeight(140); // further room goes to the files
    pane->ZmCK->setChecked(Setting("Application", "ShowZoomImg", 1) != 0);
    connect(pane->ZmCK, &QCheckBox::toggled, this, [this](bool on) {
        ShowPreview();
        if (acceptMode() == AcceptOpen)
            SetSetting("Application", "ShowZoomImg", on);
    });
    connect(this, &QFileDialog::currentChanged, this, [this](const QString& path) {
        shown = path;
        ShowPreview();
        CloseBalloonTip();
    });
    connect(this, &QFileDialog::filterSelected, this, &TFileDialog::ChooseType);
    connect(this, &QDialog::finished, this, CloseBalloonTip);
    Furnish(*this);
    resize(800, 620);
}

void TFileDialog::SetFileName(const QString& path)
{
    QString file = path;
    if (acceptMode() == AcceptSave) {
        const auto type = std::find_if(types.begin(), types.end(), [&](const TFileType& candidate) {
            return candidate.Extensions.contains(ExtensionOf(path), Qt::CaseInsensitive);
        });
        const TFileType& chosen = type == types.end() ? types.front() : *type;
        selectNameFilter(chosen.Filter());
        setDefaultSuffix(chosen.Extensions.front());
        file = WithExtension(path, chosen.Extensions.front());
    }
    if (path.contains('/') && QFileInfo(path).dir().exists())
        setDirectory(QFileInfo(path).dir());
    selectFile(QFileInfo(file).fileName());
    shown = path;
    ShowPreview();
}

bool TFileDialog::NamesFolder() const
{
    QString path = name->text();
    if (path == "~" || path.startsWith("~/"))
        path.replace(0, 1, QDir::homePath());
    return !path.isEmpty() && QFileInfo(directory().filePath(path)).isDir();
}

// Completes a name that has no extension; what follows the dot in "v1.2" is none. Where several types are
// offered, the name decides what is written, and a picture type that cannot be written is refused later.
void TFileDialog::AddExtension()
{
    const auto known = [extension = QFileInfo(name->text()).suffix().toLower()](const TFileType& type) {
        return type.Extensions.contains(extension, Qt::CaseInsensitive);
    };
    if (name->text().isEmpty() || std::ranges::any_of(types, known) ||
        (types.size() > 1 && known(OpenTypes().front())))
        return;
    name->setText(name->text() + '.' + defaultSuffix());
}

// Select All takes the folders too, and Qt would enter the first of them instead of opening the files.
void TFileDialog::accept()
{
    QItemSelectionModel* const selection = findChild<QTreeView*>("treeView")->selectionModel();
    // Stepping through the proposals chooses them all, and Qt would take the first.
    if (fileMode() != ExistingFiles && selection->selectedRows().size() > 1)
        selection->clearSelection();
    if (acceptMode() == AcceptSave && name->text().contains('"')) // Qt would take only what follows it
        name->setText(name->text().remove('"'));
    const bool typedfolder = NamesFolder();
    if (acceptMode() == AcceptSave && !QFileInfo(FileName()).isDir())
        AddExtension();
    const QModelIndexList rows = selection->selectedRows();
    QItemSelection folders;
    for (const QModelIndex& row : rows)
        if (QFileInfo(row.data(QFileSystemModel::FilePathRole).toString()).isDir())
            folders.select(row, row);
    if (folders.size() < rows.size())
        selection->select(folders, QItemSelectionModel::Deselect | QItemSelectionModel::Rows);
    QFileDialog::accept();
    if (!typedfolder)
        return;
    name->clear(); // else the name that follows would be added to the folder's
    name->completer()->popup()->hide();
}

void TFileDialog::showEvent(QShowEvent* event)
{
    QFileDialog::showEvent(event);
    // The first few times, a hint shows where the format is chosen.
    auto* list = findChild<QComboBox*>("fileTypeCombo");
    if (acceptMode() == AcceptSave && types.size() > 1 && list)
        ShowTipOnOpening("SaveDlg", list, "点击此处的“保存类型”列表可以选择图像保存格式。");
}

void TFileDialog::ShowPreview()
{
    pane->Image1->clear();
    pane->Label1->clear();
    if (!pane->ZmCK->isChecked() || !QFileInfo(shown).isFile())
        return;
    const auto preview = PreviewOf(shown, {240, 110});
    if (!preview)
        return;
    pane->Image1->setPixmap(QPixmap::fromImage(preview->Picture.View()));
    pane->Label1->setText(
        QString("图像尺寸: %1 x %2 像素").arg(preview->Size.width).arg(preview->Size.height));
}

// A name that is typed without an extension gets that of the chosen type.
void TFileDialog::ChooseType(const QString& filter)
{
    CloseBalloonTip();
    const auto type = std::ranges::find(types, filter, &TFileType::Filter);
    if (type == types.end())
        return;
    const QString extension = type->Extensions.front();
    const bool any = acceptMode() == AcceptOpen && (type == types.begin() || extension == "*");
    setDefaultSuffix(any ? QString() : extension);
}

QString ChooseFile(QWidget* parent, const QString& title, const std::vector<TFileType>& types,
                   const QString& start)
{
    TFileDialog dialog(parent, title, types);
    if (!start.isEmpty())
        dialog.SetFileName(start);
    return ShowDialog(dialog) == QDialog::Accepted ? dialog.FileName() : QString();
}

QString ChooseFolder(QWidget* parent, const QString& title, const QString& start)
{
    QFileDialog dialog(parent, title, start);
    dialog.setFileMode(QFileDialog::Directory);
    dialog.setOptions(QFileDialog::ShowDirsOnly | QFileDialog::DontUseNativeDialog);
    Furnish(dialog);
    dialog.resize(800, 480);
    if (ShowDialog(dialog) != QDialog::Accepted)
        return {};
    const QStringList folders = dialog.selectedFiles(); // while a path is typed, its parent is chosen too
    return folders.isEmpty() ? QString() : folders.last();
}

bool MayReplace(QWidget* parent, const QString& path)
{
    return Confirms(parent, QFileInfo(path).fileName() + " 已经存在，要替换它吗？");
}
