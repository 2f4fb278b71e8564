/*
 * A table of files in which the cells themselves are the data. A path is split at its last slash
 * into the first two cells of a new row and joined from them again when the list is read, so
 * changing either text changes the path. Removing and moving start from the sorted numbers of the
 * selected rows.
 */
#include "ui/file_list.h"

#include "ui/file_types.h"
#include "ui/icons.h"

#include <QHeaderView>

QIcon GetFileIcon(const QString& FileName)
{
    const QString extension = ExtensionOf(FileName);
    if (IsLayered(FileName))
        return Icon("kvimage");
    if (extension == "gif")
        return Icon("animation");
    return Icon(extension == "wmf" || extension == "emf" ? "curve" : "photo");
}

TFileList::TFileList(QWidget* parent, const std::vector<TColumn>& columns)
    : QTableWidget(0, int(columns.size()), parent)
{
    setObjectName("LV");
    setSelectionBehavior(SelectRows);
    setEditTriggers(NoEditTriggers);
    setTabKeyNavigation(false);
    setWordWrap(false);
    setTextElideMode(Qt::ElideMiddle);
    setIconSize({16, 16});
    verticalHeader()->hide();
    verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 6);
    horizontalHeader()->setSectionsClickable(false);
    horizontalHeader()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    horizontalHeader()->setStretchLastSection(true);
    for (int i = 0; i < columnCount(); ++i) {
        setHorizontalHeaderItem(i, new QTableWidgetItem(columns[i].Caption));
        setColumnWidth(i, columns[i].Width);
        // The sum lets sizeHint ask for room for all the columns at their first widths.
        widths += columns[i].Width;
    }
}

QSize TFileList::sizeHint() const
{
    return {widths + 2 * frameWidth() + style()->pixelMetric(QStyle::PM_ScrollBarExtent), 220};
}

void TFileList::AddFileToLst(const QString& FileName, const QStringList& more)
{
    // For "D:/a/b.gif" the cut is 5, which gives "b.gif" and "D:/a/". Without a slash it is 0, and
    // the folder stays empty.
    const qsizetype cut = FileName.lastIndexOf('/') + 1;
    const QStringList cells = QStringList{FileName.mid(cut), FileName.left(cut)} + more;
    const int row = rowCount();
    insertRow(row);
    // A column for which no text was given gets an empty cell, as value() returns an empty string
    // past the end.
    for (int i = 0; i < columnCount(); ++i)
        setItem(row, i, new QTableWidgetItem(cells.value(i)));
    item(row, 0)->setIcon(GetFileIcon(FileName));
}

QStringList TFileList::Files() const
{
    QStringList files;
    for (int row = 0; row < rowCount(); ++row)
        files << item(row, 1)->text() + item(row, 0)->text();
    return files;
}

std::vector<int> TFileList::SelectedRows() const
{
    std::vector<int> rows;
    for (const QModelIndex& index : selectionModel()->selectedRows())
        rows.push_back(index.row());
    std::ranges::sort(rows);
    return rows;
}

bool TFileList::RemoveSelected()
{
    const std::vector<int> rows = SelectedRows();
    // From the bottom up, because each removal renumbers the rows below it.
    std::for_each(rows.rbegin(), rows.rend(), [this](int row) { removeRow(row); });
    return !rows.empty();
}

void TFileList::MoveSelected(int step)
{
    const std::vector<int> rows = SelectedRows();
    if (rows.empty() || rows[0] + step < 0 || rows[0] + step >= rowCount())
        return;
    const int from = rows[0], to = from + step;
    for (int i = 0; i < columnCount(); ++i) {
        // takeItem hands the cell over without deleting it, so both rows can be exchanged without
        // copying, icons included.
        QTableWidgetItem* const moved = takeItem(from, i);
        setItem(from, i, takeItem(to, i));
        setItem(to, i, moved);
    }
    using TModel = QItemSelectionModel;
    // Selection belongs to row numbers, not to the cells. With rows 2 and 3 selected and a step of
    // 1, both stay selected; with row 2 alone, the mark must leave row 2 for row 3.
    if (!std::ranges::binary_search(rows, to))
        selectionModel()->select(model()->index(from, 0), TModel::Deselect | TModel::Rows);
    selectionModel()->setCurrentIndex(model()->index(to, 0), TModel::Select | TModel::Rows);
}
