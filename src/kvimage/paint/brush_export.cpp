/*
 * Turns the picture of the active document into a brush style on disk. The menu command takes a
 * bitmap from the document and moves it into the dialog, which proposes a cell size, draws the
 * cell grid over the picture and collects the settings. On acceptance the sheet is written first
 * and its section in PenBrush.ini second. When both succeed, the dialog closes and the brush list
 * reads its folder again.
 */
#include "paint/brush_export.h"

#include "codecs/bmp.h"
#include "docwindow/document_window.h"
#include "docwindow/rubber_band.h"
#include "paint/brush_list.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "ui/content_list.h"
#include "ui/file_dialog.h"

namespace kvimage
{
static int ProposedSide(int side)
{
    // Up to 900 the side is split into as few cells as keep each at 150 pixels or less: 400 gives
    // (400 + 149) / 150 = 3 cells of 133. Above 900 it is a tenth, so 950 gives 95. The max keeps
    // the divisor from being 0 when the side is 0.
    return side > 900 ? side / 10 : side / std::max(1, (side + 149) / 150);
}

TSize ProposedCell(int width, int height)
{
    const auto [small, big] = std::minmax(width, height);
    // A strip of squares is recognised by its shape: 64 by 256 gives cells of 64 by 64. A square
    // picture fails the factor of two and goes on to the general rule.
    if (small > 0 && big >= 2 * small && big % small == 0)
        return {small, small};
    return {ProposedSide(width), ProposedSide(height)};
}

bool HasAlpha(const TBitmap& picture)
{
    // Each comparison adds 0 or 1. Up to 36 pixels with an alpha below 128 still count as an
    // opaque picture, 37 do not.
    int clear = 0;
    for (int y = 0; y < picture.Height(); ++y)
        for (int x = 0; x < picture.Width(); ++x)
            clear += picture.Pixels32(y)[x].a < 128;
    return clear > 36;
}

bool SaveBrushSheet(const TBitmap& picture, bool grey, const QString& file)
{
    // The colour sheet goes out as it is. For the grey one the brightness is stored in 8 bits,
    // which LoadTip takes as the alpha of the tip: the brighter a pixel, the more strongly it
    // paints.
    if (!grey)
        return ReplaceFile(file, WriteBmp(picture));
    TBitmap sheet = TBitmap::Raw(picture.Width(), picture.Height(), 8);
    for (int y = 0; y < sheet.Height(); ++y)
        for (int x = 0; x < sheet.Width(); ++x)
            sheet.Row(y)[x] = LumaOf(WithoutAlpha(picture.Pixels32(y)[x]));
    return ReplaceFile(file, WriteBmp(sheet));
}

TForm90::TForm90(QWidget* parent, TBitmap picture)
    : TDialog(parent, "输出画笔风格"), tmpbmp(std::move(picture))
{
    Image1 = Text(this, "Image1", {});
    Body->addWidget(Scrolling(Image1), 1);
    const auto row = [this](std::initializer_list<QWidget*> controls) {
        QHBoxLayout* const line = InRow(controls);
        line->addStretch();
        Body->addLayout(line);
    };
    const auto text = [this](const char* caption) { return new QLabel(caption, this); };

    const TSize cell = ProposedCell(tmpbmp.Width(), tmpbmp.Height());
    SpinEdit1 = Spin(this, "SpinEdit1", 1, 10000, cell.width);
    SpinEdit2 = Spin(this, "SpinEdit2", 1, 10000, cell.height);
    Label6 = Text(this, "Label6", {});
    row({text("画笔宽度:"), SpinEdit1, text("像素  画笔高度:"), SpinEdit2, text("像素"), Label6});
    Ck1 = Check(this, "Ck1", "画笔位置随机偏移，水平偏移:");
    SpinEdit3 = Spin(this, "SpinEdit3", 0, 0, 0);
    SpinEdit4 = Spin(this, "SpinEdit4", 0, 0, 0);
    row({Ck1, SpinEdit3, text("像素，垂直偏移:"), SpinEdit4, text("像素")});
    Ck2 = Check(this, "Ck2", "随机选用画笔形状", true);
    row({Ck2});
    Ck3 = Check(this, "Ck3", "随机产生画笔颜色，红色值浮动范围:");
    SpinEdit5 = Spin(this, "SpinEdit5", 0, 256, 256);
    SpinEdit6 = Spin(this, "SpinEdit6", 0, 256, 256);
    SpinEdit7 = Spin(this, "SpinEdit7", 0, 256, 256);
    row({Ck3, SpinEdit5, text("绿色值浮动范围:"), SpinEdit6, text("蓝色值浮动范围:"), SpinEdit7});
    Ck4 = Check(this, "Ck4", "旋转画笔，旋转角度:");
    Cb1 = List(this, "Cb1", {"按间隔度数累加", "随机产生角度"}, 1);
    SpinEdit8 = Spin(this, "SpinEdit8", -360, 360, 15);
    row({Ck4, Cb1, text("间隔度数:"), SpinEdit8});
    SpinEdit9 = Spin(this, "SpinEdit9", 0, 1000, 100);
    row({text("画笔间隔:"), SpinEdit9, text("% 画笔宽，0 代表自由间隔")});
    // An opaque picture starts as a grey brush that takes the foreground colour; one with
    // transparency starts with its own colours. The box also decides the file type in accept().
    Ck5 = Check(this, "Ck5", "使用前景色作为画笔颜色", !HasAlpha(tmpbmp));
    Ck5->setStyleSheet("font-weight: bold");
    row({Ck5});
    Ok->setText("确定(&T)");
    for (TSpinEdit* size : {SpinEdit1, SpinEdit2})
        connect(size, &TSpinEdit::Changed, this, &TForm90::ShowCells);
    // The size fields got their first values before they were connected, so the first grid and the
    // first count need a call of their own.
    ShowCells();
    resize(720, 640);
}

void TForm90::ShowCells()
{
    // While a field is empty during typing, the last grid and count stay on view.
    if (SpinEdit1->Empty() || SpinEdit2->Empty())
        return;
    // A step of 0 would keep the loops below from ending and would divide by 0 in the count.
    const int width = std::max(1, SpinEdit1->Value()), height = std::max(1, SpinEdit2->Value());
    // The image wraps the memory of tmpbmp without copying it, which is why the stride is passed.
    // The lines are drawn on the pixmap, so they never get into the sheet that is saved.
    const QImage image(tmpbmp.Row(0), tmpbmp.Width(), tmpbmp.Height(), qsizetype(tmpbmp.Stride()),
                       QImage::Format_ARGB32);
    QPixmap picture = QPixmap::fromImage(image);
    QPainter painter(&picture);
    DrawDotted(painter, [&] {
        for (int x = 0; x < image.width(); x += width)
            painter.drawLine(x, 0, x, image.height());
        for (int y = 0; y < image.height(); y += height)
            painter.drawLine(0, y, image.width(), y);
    });
    painter.end();
    Image1->setPixmap(picture);
    // Only whole cells count: 400 by 300 pixels in cells of 133 by 150 make 3 * 2 = 6 shapes, and
    // the last column of one pixel is ignored.
    Label6->setText(QString("此时，同一画笔风格中将有 %1 个不同的画笔形状")
                        .arg((image.width() / width) * (image.height() / height)));
}

bool TForm90::SaveSettings(const QString& file) const
{
    const QFileInfo sheet(file);
    TIni ini(sheet.path() + "/PenBrush.ini");
    // The offsets and the rotation step are stored as 0 when their box is off, so a reader needs
    // no extra flag for them.
    const std::pair<const char*, int> settings[] = {
        {"Space", SpinEdit9->Value()},
        {"PenWidth", SpinEdit1->Value()},
        {"PenHeight", SpinEdit2->Value()},
        {"RandomX", Ck1->isChecked() ? SpinEdit3->Value() : 0},
        {"RandomY", Ck1->isChecked() ? SpinEdit4->Value() : 0},
        {"RandomPen", Ck2->isChecked()},
        {"RandomColor", Ck3->isChecked()},
        {"RedRnd", SpinEdit5->Value()},
        {"GreenRnd", SpinEdit6->Value()},
        {"BlueRnd", SpinEdit7->Value()},
        {"RevoleSpace", Ck4->isChecked() ? SpinEdit8->Value() : 0},
        {"RevoleOrder", Cb1->currentIndex()},
    };
    // All styles of a folder share one ini file; the section is the file name with its extension.
    for (const auto& [key, value] : settings)
        ini.SetValue(sheet.fileName(), key, QString::number(value));
    return ini.Save();
}

void TForm90::accept()
{
    const bool grey = Ck5->isChecked();
    // The extension matters later: LoadTip treats every .pen file as coverage and keeps the
    // colours of a .bmp that is not 8-bit.
    const TFileType type = grey ? TFileType{"画笔风格", {"pen"}} : TFileType{"彩色画笔风格", {"bmp"}};
    const QString folder = UserFolder("PenStyle");
    QDir().mkpath(folder);
    TFileDialog dialog(this, windowTitle(), {type}, QFileDialog::AcceptSave);
    dialog.setDirectory(folder);
    // Cancelling the file dialog returns to this dialog with its settings intact.
    if (ShowDialog(dialog) != Accepted)
        return;
    const QString file = grey ? dialog.FileName() : WithExtension(dialog.FileName(), "bmp");
    // The file dialog has asked only about the name that was typed.
    if (file != dialog.FileName() && QFileInfo::exists(file) && !MayReplace(this, file))
        return;
    // The settings are written only after the sheet has been saved. If either step fails, the
    // dialog stays open for another attempt.
    if (SaveBrushSheet(tmpbmp, grey, file) && SaveSettings(file))
        TDialog::accept();
    else
        ShowError(this, "保存画笔风格失败！");
}

// Tools > Export as brush style
static void N398Click(TForm1& main)
{
    main.BeforeCommand();
    TBitmap picture;
    TForm2* const document = main.ActiveDocument();
    if (!document || !document->qzImg->OutBitmap(picture, false))
        return;
    TForm90 dialog(&main, std::move(picture));
    // List() keeps the current brush chosen; the new style only appears among the rows.
    if (ShowDialog(dialog) == QDialog::Accepted)
        main.findChild<TBrushList*>()->List();
}

static const TCommands commands{{"N398Click", N398Click}};
}
