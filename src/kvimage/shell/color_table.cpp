/*
 * Builds a palette of three tabs: a colour grid with a colour box, buttons for adjustment layers,
 * and a list of styles. The grid and the colour box both set the foreground colour, but only a
 * choice in the box is put into CustomCors here. The grid reads that array through a pointer, so a
 * change needs just a repaint. The buttons are tied to menu items, while a style is applied to the
 * selected layers as one command that can be undone.
 */
#include "shell/color_table.h"

#include "docwindow/document_window.h"
#include "layerstyle/style_file.h"
#include "platform/files.h"
#include "platform/numbers.h"
#include "shell/commands.h"
#include "shell/layers_palette.h"
#include "shell/main_window.h"
#include "shell/toolbox.h"
#include "ui/color_box.h"
#include "ui/color_swatch.h"
#include "ui/content_list.h"
#include "ui/controls.h"
#include "ui/icons.h"

#include <QFile>
#include <QGridLayout>
#include <QListWidget>
#include <QMouseEvent>
#include <QPainter>
#include <QTabWidget>
#include <QVBoxLayout>
#include <QtEndian>

namespace kvimage
{
constexpr int Columns = ChartColumns, Rows = ChartRows;
// The file is the bare array of colours without a header, so its size is the only check on it.
constexpr int FileSize = sizeof(TCustomColors);

// The grid of colours. A click takes the colour of the pixel, lines included.
class TColorGrid : public QWidget
{
public:
    // Keeps the pointer and copies nothing: the array must stay in place as long as the grid
    // paints.
    TColorGrid(QWidget* parent, const TColor* colors, std::function<void(TColor)> picked)
        : QWidget(parent), colors(colors), picked(std::move(picked))
    {
        setCursor(Qt::CrossCursor);
        setMinimumHeight(42);
    }

protected:
    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        const double a = double(width()) / Columns, c = double(height()) / Rows;
        for (int i = 0; i < Columns; i++)
            for (int j = 0; j < Rows; j++) {
                // Both edges are rounded from the exact position, so neighbours meet without a gap
                // or an overlap. At a cell width of 10.4, cell 1 runs from 10 to 21 and cell 2
                // starts at 21.
                const int left = Round(a * i), top = Round(c * j);
                const QRect cell(left, top, Round(a * i + a) - left, Round(c * j + c) - top);
                painter.fillRect(cell, QColorOf(colors[Columns * j + i]));
                painter.fillRect(cell.left(), cell.top(), cell.width(), 1, Qt::black);
                painter.fillRect(cell.left(), cell.top(), 1, cell.height(), Qt::black);
            }
        // Each cell draws its left and top line only; this closes the grid at the right and the
        // bottom.
        painter.drawRect(0, 0, width() - 1, height() - 1);
    }
    void mousePressEvent(QMouseEvent* event) override
    {
        const QPoint at = event->position().toPoint();
        // Renders the one pixel again and reads it, so no cell has to be worked out from the
        // position.
        if (rect().contains(at))
            picked(::ColorOf(grab(QRect(at, QSize(1, 1))).toImage().pixelColor(0, 0)));
    }

private:
    const TColor* colors;
    std::function<void(TColor)> picked;
};

TCor::TCor(TForm1& main) : TPaletteWindow(&main, "TCor", "颜色表", Qt::RightDockWidgetArea), main(main)
{
    // Works before the tabs exist, because it fills the array and touches no widget.
    LoadCustomColor();

    auto* pages = Named(new QTabWidget(this), "PageControl1");
    pages->setDocumentMode(true);
    pages->addTab(MakeColors(), "常用颜色");
    pages->addTab(MakeAdjustments(), "调整图层");
    pages->addTab(MakeStyles(), "图层样式");
    SetContent(pages);
}

QWidget* TCor::MakeColors()
{
    auto* page = new QWidget(this);
    auto* column = new QVBoxLayout(page);
    column->setContentsMargins(2, 3, 2, 2);
    column->setSpacing(3);
    PaintBox1 = Named(new TColorGrid(page, CustomCors.data(),
                                     [this](TColor color) {
                                         Select(color);
                                         main.Tools().SetForeColor(color);
                                     }),
                      "PaintBox1");
    ColorBox1 = Named(new TColorBox(page, true), "ColorBox1");
    column->addWidget(PaintBox1, 1);
    column->addWidget(ColorBox1);
    connect(ColorBox1, &TColorBox::Chosen, this, [this] {
        main.Tools().SetForeColor(ColorBox1->Selected());
        AddCustomColor(ColorBox1->Selected());
    });
    return page;
}

// Each button runs a command of the menu "新建调整图层".
QWidget* TCor::MakeAdjustments()
{
    static const struct
    {
        const char *Name, *Hint, *Icon, *Item;
    } rows[] = {
        {"Image3", "反色", "adjust-101", "N482"},        {"Image4", "灰度", "adjust-102", "N491"},
        {"Image5", "亮度/对比度", "adjust-103", "N483"}, {"Image2", "高质量饱和度", "adjust-104", "N484"},
        {"Image6", "三原色", "adjust-105", "N490"},      {"Image7", "色阶", "adjust-106", "N485"},
        {"Image8", "曲线", "adjust-107", "N486"},        {"Image9", "色相/饱和度", "adjust-108", "N487"},
    };
    auto* page = new QWidget(this);
    auto* grid = new QGridLayout(page);
    grid->setContentsMargins(4, 2, 4, 2);
    grid->setVerticalSpacing(4);
    int place = 0;
    for (const auto& row : rows) {
        auto* button = IconButton(page, row.Name, row.Hint, Icon(row.Icon), {32, 24});
        main.Attach(button, row.Item);
        // Four buttons to a row: the sixth, with place 5, lands in row 1, column 1.
        grid->addWidget(button, place / 4, place % 4);
        place++;
    }
    // The empty third row takes the spare height and keeps the buttons at the top.
    grid->setRowStretch(2, 1);
    return page;
}

QWidget* TCor::MakeStyles()
{
    ListBox1 = Named(new QListWidget(this), "ListBox1");
    ListBox1->setFrameShape(QFrame::NoFrame);
    // Needs ListBox1, so it comes after its creation.
    UpdateStyleFileList();
    connect(ListBox1, &QListWidget::itemClicked, this, [this] { ApplyStyle(ListBox1->currentRow()); });
    return ListBox1;
}

// Moves a colour to the front, or inserts it there, and keeps the number of entries. With A B C D,
// adding C gives C A B D, and adding E gives E A B C.
void TCor::AddCustomColor(TColor value)
{
    const auto last = CustomCors.begin() + Columns * Rows - 1;
    // The search stops before the last entry and returns it when nothing is found. A colour that
    // stands last is therefore moved to the front correctly too.
    auto found = std::find(CustomCors.begin(), last, value); // the last one is dropped for a new colour
    // Shifts the entries before `found` by one place and overwrites it. It must go backward
    // because the ranges overlap.
    std::move_backward(CustomCors.begin(), found, found + 1);
    CustomCors[0] = value;
    PaintBox1->update();
}

void TCor::Select(TColor color)
{
    ColorBox1->SetSelected(color);
}

// Prefers the user's own file to the shipped one. A file that cannot be read or has the wrong size
// leaves the colours as they were.
void TCor::LoadCustomColor()
{
    const QString shipped = FindFile(ContentRootPath() + "CustomColors.dat");
    if (!QFile::exists(shipped))
        return;
    const QString own = UserDataPath() + "CustomColors.dat";
    QFile file(QFile::exists(own) ? own : shipped);
    if (!file.open(QIODevice::ReadOnly) || file.size() != FileSize)
        return;
    const QByteArray bytes = file.readAll();
    // Checked again after reading, as a failed read can return fewer bytes; the conversion below
    // takes the full count without looking.
    if (bytes.size() == FileSize)
        qFromLittleEndian<TColor>(bytes.data(), CustomCors.size(), CustomCors.data());
}

void TCor::SaveCustomColor() const
{
    // Stored in little-endian order, so the file does not depend on the machine's byte order.
    QByteArray bytes(FileSize, 0);
    qToLittleEndian<TColor>(CustomCors.data(), CustomCors.size(), bytes.data());
    ReplaceFile(UserDataPath() + "CustomColors.dat", bytes);
}

// Layer styles: the shipped ones, and the user's own with ">" before the name. The first item applies a style
// that switches every effect off.

void TCor::UpdateStyleFileList()
{
    ListBox1->clear();
    // The item enters the list through its parent argument. It carries the path as data, since the
    // caption does not lead back to the file.
    const auto add = [this](const QString& caption, const QString& file) {
        (new QListWidgetItem(caption, ListBox1))->setData(Qt::UserRole, file);
    };
    add("无样式（清除所有样式）", NullStyle());
    for (const TContentFile& file : ListContent("LayerStyle", {"*.style"}))
        add(file.Title(), file.Path);
}

void TCor::ApplyStyle(int row)
{
    TForm2* document = main.ActiveDocument();
    if (!document || row < 0)
        return;
    const QString file = ListBox1->item(row)->data(Qt::UserRole).toString();
    // The file may have gone since the list was filled.
    if (!QFile::exists(file))
        return;
    const std::vector<int> layers = main.LayersPalette().SelectedLayers();
    RunCommand(main, {.Changes = chStyles, .Failure = "载入样式失败！"}, [&](TForm2& changed) {
        // The undo step is recorded before the first layer changes. all_of stops at the first
        // style that fails to load, and the false result makes RunCommand undo the layers already
        // done.
        changed.AddMulLayerStyleChangeHistory("设置图层样式", layers);
        return std::ranges::all_of(layers,
                                   [&](int layer) { return LoadLayerStyle(*changed.qzImg, layer, file); });
    });
}
}
