#pragma once
// Content files as a list of small pictures:
//     auto* list = new TThumbnailList(this, "ListView1", 64);
//     list->Fill(ListContent("Texture", {"*.bmp"}, TContentOf::Program));
//     const QString file = list->Path(list->currentRow());

#include "ui/content_list.h"
#include "ui/content_picture.h"

#include <QListWidget>

#include <functional>

// Centred on a transparent square; a larger picture is reduced to fit.
QImage FittedThumbnail(const QImage& picture, int side);
// Stretched over the whole square, on white.
QImage StretchedThumbnail(const QImage& picture, int side);

struct TThumbnailStyle
{
    std::function<QImage(const QString& path)> Read = ReadContentPicture; // runs on several threads
    QImage (*Thumbnail)(const QImage& picture, int side) = FittedThumbnail;
    QString (TContentFile::*Caption)() const = &TContentFile::Name;
};

class TThumbnailList : public QListWidget
{
    Q_OBJECT
public:
    // The side of a thumbnail in pixels; 0 leaves a plain list.
    TThumbnailList(QWidget* parent, const QString& name, int side);

    // Replaces all rows. A file whose picture is null, or whose reader throws, gets no row.
    void Fill(const std::vector<TContentFile>& files, const TThumbnailStyle& style = {});
    QListWidgetItem* AddRow(const QIcon& picture, const QString& caption); // one that stands for no file
    int SelectedRow() const;                                               // -1 without one
    QString Path(int row) const;                // empty without such a row, or when it stands for no file
    QSize PictureSize(int row) const;           // before it was reduced
    QSize SizeFor(int columns, int rows) const; // of a list that shows so many thumbnails
};
