/*
 * Lists the style files found on disk and offers to save the current style as another one. Each
 * row carries its file path as user data, and picking a row emits Chosen with that path and does
 * nothing more. Fill rebuilds the rows at construction and after a save. Save leaves the writing
 * to the callback it was given, and emits Saved only once that has succeeded.
 */
#include "styledialog/style_list.h"

#include "layerstyle/style_file.h"
#include "platform/file_name.h"
#include "platform/files.h"
#include "ui/ask_text.h"
#include "ui/content_list.h"
#include "ui/controls.h"
#include "ui/message.h"

#include <QListWidget>
#include <QVBoxLayout>

namespace kvimage
{
TStyleList::TStyleList(QWidget* parent, std::function<bool(const QString&)> save)
    : QWidget(parent), save(std::move(save)), list(Named(new QListWidget(this), "Styles"))
{
    QPushButton* const button = Button(this, "SaveStyle", "保存样式...");
    auto* const column = new QVBoxLayout(this);
    column->addWidget(list);
    column->addWidget(button, 0, Qt::AlignLeft);
    Fill();
    connect(button, &QPushButton::clicked, this, &TStyleList::Save);
    connect(list, &QListWidget::itemSelectionChanged, this, [this] {
        if (const QListWidgetItem* item = list->selectedItems().value(0))
            emit Chosen(item->data(Qt::UserRole).toString());
    });
}

void TStyleList::Deselect()
{
    // The selection handler then finds no item, so this emits no Chosen.
    list->clearSelection();
}

void TStyleList::Fill(const QString& chosen)
{
    // Clearing and selecting both change the selection; without the blocker, the refill after a
    // save would emit Chosen.
    const QSignalBlocker silent(list);
    list->clear();
    const auto add = [&](const QString& caption, const QString& file) {
        auto* const item = new QListWidgetItem(caption, list);
        item->setData(Qt::UserRole, file);
        if (file == chosen)
            list->setCurrentItem(item);
    };
    add("无样式", NullStyle());
    for (const TContentFile& file : ListContent("LayerStyle", {"*.style"}))
        add(file.Title(), file.Path);
}

void TStyleList::Save()
{
    const std::optional<QString> typed = AskText(this, "保存样式", "请输入样式名称：");
    if (!typed)
        return;
    const QString name = typed->trimmed();
    if (!IsPlainFileName(name)) {
        ShowError(this, "请输入正确的文件名。");
        return;
    }
    const QString folder = UserFolder("LayerStyle"), file = FindFile(folder + name + ".style");
    if (QFileInfo::exists(file) && !Confirms(this, "名称为 " + name + " 的样式已存在，是否要替换？"))
        return;
    // The folder must exist before the callback writes into it; mkpath also succeeds when it
    // already does.
    if (!QDir().mkpath(folder) || !save(file)) {
        ShowError(this, "保存图层样式失败！");
        return;
    }
    Fill(file);
    emit Saved();
}
}
