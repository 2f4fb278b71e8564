/*
 * Shows the current layer's mask in a small tool window, scaled into a label of fixed size.
 * ShowFor positions and shows the window, then calls FormShow to draw the mask. FormShow takes the
 * document from the main window, not from ShowFor, so the document passed in has to be the active
 * one. When the current layer has no mask in use, drawing closes the window instead.
 */
#include "shell/mask_thumbnail.h"

#include "docwindow/document_window.h"
#include "platform/numbers.h"
#include "shell/main_window.h"
#include "ui/controls.h"
#include "ui/formatted_text.h"

#include <QVBoxLayout>

namespace kvimage
{
constexpr int Width = 249, Height = 105;

TForm29::TForm29(TForm1& main) : QDialog(&main, Qt::Tool), main(main)
{
    setObjectName("TForm29");
    setWindowTitle("蒙板缩略图");
    // Keeps the keyboard focus where it was when the window appears beside the picture.
    setAttribute(Qt::WA_ShowWithoutActivating);
    auto* column = new QVBoxLayout(this);
    column->setSizeConstraint(QLayout::SetFixedSize);
    Image1 = Named(new QLabel(this), "Image1");
    Image1->setFixedSize(Width, Height);
    Image1->setAlignment(Qt::AlignCenter);
    column->addWidget(Image1, 0, Qt::AlignHCenter);
    column->addWidget(Formatted(this, "Label1", "<b style='color:#C8241B'>提醒:</b>"));
    column->addWidget(
        new QLabel("当看到该窗口时，表示您正在编辑图层\n蒙板，在该窗口被打开的情况下，使用绘图工具\n"
                   "进行绘图时，所有操作都将被应用到图层蒙板中。\n关闭该窗口可以恢复对图层图像的编辑。",
                   this));
}

void TForm29::ShowFor(TForm2* document)
{
    if (!document) {
        close();
        return;
    }
    // The size has to be settled first, because width() places the left edge: the window ends 12
    // pixels inside the right edge of the central area and 12 below its top.
    adjustSize();
    const QRect area = main.centralWidget()->geometry();
    move(main.mapToGlobal(area.topRight()) - QPoint(width() + 12, -12));
    show();
    FormShow();
}

void TForm29::FormShow()
{
    TForm2* document = main.ActiveDocument();
    if (!document)
        return;
    const TqzLayer& layer = document->qzImg->CurrentLayer();
    if (!layer.UseMark || layer.Mark.Empty()) {
        close();
        return;
    }
    // The larger ratio decides which side fills the label. A mask of 1000 x 500 gives about 4.02
    // across and 4.76 down, so the height becomes 105 and the width 210. The lower bound of 1
    // keeps a very long, thin mask from being scaled to nothing.
    const double across = double(layer.Mark.Width()) / Width, down = double(layer.Mark.Height()) / Height;
    const QSize size = across > down ? QSize(Width, std::max(1, Round(layer.Mark.Height() / across)))
                                     : QSize(std::max(1, Round(layer.Mark.Width() / down)), Height);
    Image1->setPixmap(QPixmap::fromImage(layer.Mark.View().scaled(size)));
    DocID = document->DocID;
}
}
