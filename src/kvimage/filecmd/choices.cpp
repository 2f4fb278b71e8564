/*
 * Builds the dialogs that ask how to open, save, reduce or shrink a picture, and hands back the
 * answers as plain values. Radio buttons carry an index as their id in a button group, so the
 * checked id leads straight to a colour depth or to a row of the format table. For a file with
 * several pictures, the first one is read at once, thumbnails are shown, and another is read only
 * when the user picks it. A missing choice counts as the first depth or picture, but the save
 * format has to be chosen.
 */
#include "filecmd/choices.h"

#include "platform/canvas.h"
#include "raster/fitted.h"

#include <QButtonGroup>
#include <QListWidget>

namespace kvimage
{
TForm9::TForm9(QWidget* parent, const QString& caption, TDepth depth)
    : TDialog(parent, caption), choices(new QButtonGroup(this))
{
    // The captions follow the order of TDepth, because the loop uses the depth as array index and
    // as button id.
    const char* const captions[] = {"1位", "4位", "8位", "8位灰度", "16位", "24位", "32位"};
    for (int i = Bits1; i <= Bits32; ++i) {
        choices->addButton(Radio(this, QString("Rb%1").arg(i + 1), captions[i], i == depth), i);
        Body->addWidget(choices->button(i));
    }
    Body->addStrut(240);
    choices->button(depth)->setFocus();
}

TDepth TForm9::Depth() const
{
    // checkedId() is -1 when nothing is checked; that becomes 0, the first depth.
    return TDepth(std::max(choices->checkedId(), 0));
}

void TForm9::Enable(const std::array<bool, 6>& depths)
{
    for (int i = Bits1; i <= Bits32; ++i) {
        // Seven buttons share six flags. 8 bits and 8 bits grey both read flag 2 and the later
        // ones move down by one: 16 bits (id 4) reads flag 3, 32 bits (id 6) reads flag 5.
        const bool on = depths[i > Bits8 ? i - 1 : i];
        choices->button(i)->setEnabled(on);
        // The group is exclusive, so each enabled button takes the check from the one before it.
        // With no flag set the old check stays.
        if (on)
            choices->button(i)->setChecked(true);
    }
}

TForm107::TForm107(QWidget* parent) : TDialog(parent, "请选择打开图像的方式")
{
    Body->addWidget(Text(this, "Label1", "请选择打开图像的方式:"));
    Body->addWidget(Radio(this, "RadioButton1", "在新的编辑窗口中打开", true));
    Body->addWidget(RadioButton2 = Radio(this, "RadioButton2", "将打开的图像粘贴到当前图像中"));
    Body->addStrut(300); // the caption fits
}

static const struct
{
    const char *Extension, *Caption, *Note;
} Formats[] = {
    {"kvl", "保存为Korvane多图层图像（*.kvl）[相当于工程文件]", "KVL格式只有Korvane软件可以打开。"},
    {"jpg", "保存为 JPG、JPEG 格式 (*.jpg;*.jpeg) [网络上最通用的静态图像格式]",
     "适合照片。文件小，但画质略有损失，不保留图层和透明背景。"},
    {"gif", "保存为 GIF 格式 (*.gif) [网络上最通用的低色彩图像格式，最多只支持256色]",
     "适合图标和简单的图形。可以指定一种透明色，不保留图层。"},
    {"png", "保存为 PNG 格式 (*.png) [高质量、高压缩、支持背景透明的图像格式]",
     "画质没有损失，保留透明和半透明的部分，不保留图层。"},
    {"bmp", "保存为 BMP 格式 (*.bmp) [Windows 位图文件，不支持压缩，文件体积大]",
     "可以选择 1 位到 32 位的颜色深度，不保留图层。"},
    {"", "保存为其它格式 (WMF、EMF、ICO等格式)",
     "您可以在稍后弹出的“另存为”窗口中的“保存类型”列表中选择其它格式进行保存。"},
};

TForm108::TForm108(QWidget* parent) : TDialog(parent, "保存图像"), choices(new QButtonGroup(this))
{
    for (const auto& format : Formats) {
        // The loop variable has to stay a reference: its distance from the start of the table is
        // the index, which Extension() later uses to find the row again.
        const int i = int(&format - Formats);
        choices->addButton(Radio(this, QString("RadioButton%1").arg(i + 1), format.Caption), i);
        Body->addWidget(choices->button(i));
        QLabel* const note = Text(this, QString("Label%1").arg(i + 1), format.Note);
        note->setIndent(24);
        note->setStyleSheet("color: #66707A");
        note->setContentsMargins(0, 0, 0, 6);
        Body->addWidget(note);
    }
}

QString TForm108::Extension() const
{
    return choices->checkedId() < 0 ? QString() : Formats[choices->checkedId()].Extension;
}

void TForm108::accept()
{
    // The dialog stays open until a format is checked, so after OK an empty Extension() can only
    // mean the other formats.
    if (choices->checkedId() < 0)
        ShowMessage(this, "请选择您要保存的图像格式。", QMessageBox::Warning);
    else
        TDialog::accept();
}

constexpr int CellSide = 128;

// The picture, fitted into a white square.
static QPixmap Cell(const TBitmap& picture)
{
    TBitmap cell(CellSide, CellSide);
    if (!picture.Empty()) {
        const TBitmap fitted = FittedOnWhite(picture, {CellSide, CellSide});
        // Centres the fitted picture: one of 128 x 64 goes to (0, 32).
        TCanvas(cell).Draw((CellSide - fitted.Width()) / 2, (CellSide - fitted.Height()) / 2, fitted);
    }
    return QPixmap::fromImage(cell.View());
}

TForm114::TForm114(QWidget* parent, const QString& path, int count) : TDialog(parent, "选择要打开的图像")
{
    Body->addWidget(Text(this, "Label1", "您要打开的文件中包含多幅图像，请选择要打开的图像："));
    ListView1 = Named(new QListWidget(this), "ListView1");
    ListView1->setViewMode(QListView::IconMode);
    ListView1->setMovement(QListView::Static);
    ListView1->setResizeMode(QListView::Adjust);
    ListView1->setIconSize({CellSide, CellSide});
    ListView1->setSpacing(8);
    ReadPictures(path, count, [this](const TBitmap& picture) {
        // The item joins the list through its parent argument, so count() gives the number of
        // earlier pictures and the captions start at 1.
        const QString caption = QString("图像 %1").arg(ListView1->count() + 1);
        new QListWidgetItem(Cell(picture), caption, ListView1);
    });
    ListView1->setCurrentRow(0);
    ListView1->setFocus();
    Body->addWidget(ListView1, 1);
    connect(ListView1, &QListWidget::itemDoubleClicked, this, &QDialog::accept);
    resize(640, 460);
}

int TForm114::Picture() const
{
    // The row serves as the index of the picture in the file, counted from 0; an empty list has
    // row -1 and gives 0.
    return std::max(ListView1->currentRow(), 0);
}

std::optional<TChosenPicture> ReadChosenPicture(QWidget* parent, const QString& path)
{
    auto file = ReadPicture(path);
    if (!file)
        return {};
    if (file->FrameCount < 2)
        return TChosenPicture{std::move(*file), 0};
    TForm114 dialog(parent, path, file->FrameCount);
    // Cancel gives 0, the picture that has already been read, so only a later one costs a second
    // read.
    const int picture = ShowDialog(dialog) == QDialog::Accepted ? dialog.Picture() : 0;
    if (picture > 0)
        file = ReadPicture(path, picture);
    // The index turns into a number from 1: the third picture has index 2 and Number 3. Nothing is
    // returned when the second read failed.
    return file ? std::optional(TChosenPicture{std::move(*file), picture + 1}) : std::nullopt;
}

TFormZoomToDocWH::TFormZoomToDocWH(QWidget* parent, TSize picture, TSize canvas)
    : TDialog(parent, "是否根据当前画布大小，缩小刚才添加的图片")
{
    Body->addWidget(Text(this, "Label1",
                         QString("要添加的图片尺寸: %1 X %2 像素").arg(picture.width).arg(picture.height)));
    Body->addWidget(
        Text(this, "Label2", QString("当前图像画布尺寸：%1 X %2 像素").arg(canvas.width).arg(canvas.height)));
    QLabel* const question = Text(this, "Label3",
                                  "要添加的图片尺寸大于当前画布大小，将无法完整的显示出整张图片，您是否要根据"
                                  "当前画布尺寸缩小要添加的图片？");
    question->setWordWrap(true);
    Body->addWidget(question);
    // Yes and No are the usual OK and Cancel, so an accepted dialog means that the picture is to
    // be shrunk.
    Ok->setText("是(&Y)");
    Cancel->setText("否(&N)");
    Body->addStrut(440);
}
}
