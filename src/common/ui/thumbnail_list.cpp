/*
 * Turns content files into rows of an icon list. Fill reads and scales the pictures on several
 * threads, then builds the icons and rows on the calling thread in the order of the files. Each of
 * these rows carries its file's path and the picture's original size under two item roles, which
 * Path and PictureSize read back. The icon and grid sizes set in the constructor govern the
 * scaling, the rows and SizeFor.
 */
#include "ui/thumbnail_list.h"

#include "platform/threads.h"

#include <QPainter>
#include <QScrollBar>

constexpr int PathRole = Qt::UserRole, SizeRole = Qt::UserRole + 1;

static QImage Centred(const QImage& picture, int side, const QColor& ground)
{
    QImage square(side, side, QImage::Format_ARGB32_Premultiplied);
    square.fill(ground);
    // The temporary painter ends with this statement, before the image is returned. On a side of
    // 64, a picture of 64 by 32 is drawn at (0, 16).
    QPainter(&square).drawImage((side - picture.width()) / 2, (side - picture.height()) / 2, picture);
    return square;
}

QImage FittedThumbnail(const QImage& picture, int side)
{
    // Small pictures are not enlarged: for a side of 64, one of 20 by 10 keeps its size, while 128
    // by 64 becomes 64 by 32.
    const bool fits = picture.width() <= side && picture.height() <= side;
    return Centred(fits ? picture : picture.scaled(side, side, Qt::KeepAspectRatio, Qt::SmoothTransformation),
                   side, Qt::transparent);
}

QImage StretchedThumbnail(const QImage& picture, int side)
{
    return Centred(picture.scaled(side, side, Qt::IgnoreAspectRatio, Qt::SmoothTransformation), side,
                   Qt::white);
}

TThumbnailList::TThumbnailList(QWidget* parent, const QString& name, int side) : QListWidget(parent)
{
    setObjectName(name);
    if (side == 0)
        return;
    setViewMode(IconMode);
    setMovement(Static);
    setResizeMode(Adjust);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setIconSize({side, side});
    // The width has a lower limit that leaves room for the caption: a side of 32 gives 56 + 16 =
    // 72, a side of 64 gives 80.
    setGridSize({std::max(side, 56) + 16, side + fontMetrics().height() + 10});
}

void TThumbnailList::Fill(const std::vector<TContentFile>& files, const TThumbnailStyle& style)
{
    struct TRow
    {
        QImage Thumbnail;
        QSize Size;
    };
    std::vector<TRow> rows(files.size());
    const int side = iconSize().width();
    // The rows exist beforehand and each index writes only its own, so the threads need no lock.
    // They handle QImage only, because pixmaps belong to the GUI thread. A null picture or an
    // exception leaves the row's thumbnail null, and the loop below skips it.
    RunStrips(int(files.size()), 1, MachineThreads(), [&](int first, int last) {
        for (int i = first; i < last; i++)
            try {
                if (const QImage picture = style.Read(files[i].Path); !picture.isNull())
                    rows[i] = {style.Thumbnail(picture, side), picture.size()};
            } catch (const std::exception&) { // the file is left out
            }
    });
    clear();
    for (size_t i = 0; i < files.size(); i++) {
        if (rows[i].Thumbnail.isNull())
            continue;
        QIcon icon(QPixmap::fromImage(rows[i].Thumbnail));
        icon.addPixmap(QPixmap::fromImage(rows[i].Thumbnail), QIcon::Selected); // keeps its true colours
        QListWidgetItem* const row = AddRow(icon, (files[i].*style.Caption)());
        row->setData(PathRole, files[i].Path);
        row->setData(SizeRole, rows[i].Size);
    }
}

QListWidgetItem* TThumbnailList::AddRow(const QIcon& picture, const QString& caption)
{
    auto* const row = new QListWidgetItem(picture, caption, this);
    row->setSizeHint(gridSize() - QSize(2, 2));
    return row;
}

int TThumbnailList::SelectedRow() const
{
    return selectedItems().isEmpty() ? -1 : row(selectedItems()[0]);
}

QString TThumbnailList::Path(int row) const
{
    return item(row) ? item(row)->data(PathRole).toString() : QString();
}

QSize TThumbnailList::PictureSize(int row) const
{
    return item(row) ? item(row)->data(SizeRole).toSize() : QSize();
}

QSize TThumbnailList::SizeFor(int columns, int rows) const
{
    // The width counts the vertical scroll bar whether it is visible or not, so its appearance
    // does not cost a column.
    const int edge = 2 * frameWidth() + 6;
    return {columns * gridSize().width() + verticalScrollBar()->sizeHint().width() + edge,
            rows * gridSize().height() + edge};
}
