#pragma once
// The list of files that a dialog works through. A file may be listed several times.

#include <QTableWidget>

// One of our own icons, by the file's type; it serves any size.
QIcon GetFileIcon(const QString& FileName);

class TFileList : public QTableWidget
{
public:
    struct TColumn
    {
        QString Caption;
        int Width;
    };
    // Its object name is LV. The first two columns show the file's name and its folder.
    explicit TFileList(QWidget* parent,
                       const std::vector<TColumn>& columns = {{"文件名", 180}, {"所在文件夹", 360}});

    // `more` fills the further columns.
    void AddFileToLst(const QString& FileName, const QStringList& more = {});
    QStringList Files() const; // full paths, from the top
    // False when no row is selected.
    bool RemoveSelected();
    void RemoveAll() { setRowCount(0); }
    // The first selected row changes places with the one above (-1) or below (1).
    void MoveSelected(int step);

    QSize sizeHint() const override;

private:
    std::vector<int> SelectedRows() const;

    int widths = 0;
};
