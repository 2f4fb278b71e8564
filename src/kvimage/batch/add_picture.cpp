// The batches that lay another picture over each file: a logo or a frame.

#include "batch/batch_dialog.h"
#include "model/decoration.h"
#include "ui/file_dialog.h"
#include "ui/load_source.h"
#include "ui/thumbnail_list.h"

namespace kvimage
{
namespace
{
// Puts a logo at one of nine positions of the listed files.
class TForm103 : public TBatchDialog
{
public:
    // The member initialisers below have already made the controls when this body runs, since the
    // base class is built first and they need it as their parent. The body only lays them out and
    // connects them.
    explicit TForm103(TForm1& main)
        : TBatchDialog(main, {.Name = "TForm103",
                              .Caption = "批量添加图标（标志Logo）",
                              .Files = "要添加文字的图片文件列表:",
                              .Start = "开始添加图标(&B)"})
    {
        // Read-only, so that the path changes only through ChooseLogo, together with the loaded
        // logo.
        Edit1->setReadOnly(true);
        Body->addLayout(InRow({Text(this, "Label2", "要添加的图标（Logo）:"), Edit1, BitBtn1}));
        QScrollArea* const shown = Scrolling(Image1);
        shown->setFixedHeight(120);
        Body->addWidget(shown);
        auto* const rows = new TRows(this, Body);
        rows->Add({new QLabel("图标位置:"), Cb2, new QLabel("  图标距离图像边的最小距离:"), SpinEdit2,
                   new QLabel("像素    不透明度:"), SpinEdit1, new QLabel("%")});
        rows->Add({CheckBox1});
        connect(BitBtn1, &QPushButton::clicked, this, &TForm103::ChooseLogo);
    }

private:
    void ChooseLogo()
    {
        const QString path = ChooseFile(this, "打开", OpenTypes());
        if (path.isEmpty())
            return;
        Edit1->setText(path);
        // A file that can't be read leaves an empty logo. That clears the picture shown here, and
        // Start then refuses to run.
        logo = LoadSource(path).value_or(TBitmap());
        Image1->setPixmap(logo.Empty() ? QPixmap() : QPixmap::fromImage(ImageOf(logo)));
    }

    bool AddLogo(TqzImageVcl& img) const
    {
        // The logo has to become layer 1, directly above the photo, because the two calls below
        // address it by that number.
        if (!img.AddLayerFromBitmap(logo))
            return false;
        // For a photo of 800 x 600, a logo of 100 x 50, the bottom right position and a distance
        // of 10, the logo's corner lands at 690, 540.
        const TPoint place =
            PlaceAt(Cb2->currentIndex(), {img.PicWidth, img.PicHeight}, SizeOf(logo), SpinEdit2->Value());
        img.MoveLayer(1, place.x, place.y, false);
        // The box holds 1 to 100 per cent, which becomes 0.01 to 1.
        img.SetLayerTransparency(1, SpinEdit1->Value() / 100.0);
        return true;
    }

    void Start() override
    {
        // The rows use the logo already in memory, yet its file must also still exist when the
        // batch starts.
        if (logo.Empty() || !QFile::exists(Edit1->text())) {
            Refuse(BitBtn1, "请首先设置正确的图标文件位置！");
            return;
        }
        const auto work = [this](const TBatchRow& row) {
            // A ticked box asks for sharp edges, so it turns the colour subsampling of the JPEG
            // off.
            return DrawOnSource(row, {.Subsampling = !CheckBox1->isChecked()},
                                [this](TqzImageVcl& img) { return AddLogo(img); });
        };
        Run({.Folder = "加入图标后的图像", .Work = work},
            "图标已添加完成，添加文字后的图像存放在源文件所在文件夹下的“加入图标后的图像”文件夹下。");
    }

    TBitmap logo;
    QLineEdit* const Edit1 = Edit(this, "Edit1");
    QPushButton* const BitBtn1 = Button(this, "BitBtn1", "浏览");
    QLabel* const Image1 = Text(this, "Image1", {});
    // Position 8 is the top right corner in PositionNames.
    QComboBox* const Cb2 = List(this, "Cb2", PositionNames(), 8);
    TSpinEdit* const SpinEdit2 = Spin(this, "SpinEdit2", -1000, 1000, 10);
    TSpinEdit* const SpinEdit1 = Spin(this, "SpinEdit1", 1, 100, 100);
    QCheckBox* const CheckBox1 = SharpJpegBox(true);
};

// Stretches one of the shipped frames over the listed files.
class TForm113 : public TBatchDialog
{
public:
    explicit TForm113(TForm1& main)
        : TBatchDialog(main, {.Name = "TForm113",
                              .Caption = "批量为图像添加相框",
                              .Files = "要添加文字的图片文件列表:",
                              .Start = "开始添加相框(&B)"})
    {
        auto* const ListBox1 = Named(new QListWidget(this), "ListBox1");
        // The first entry stands for the Frame folder itself, the others for its subfolders.
        ListBox1->addItems(QStringList{"常用边框"} + ListCategories("Frame", TContentOf::Program));
        ListBox1->setFixedSize(130, 170);
        LV2->setFixedHeight(170);
        LV2->setGridSize(LV2->gridSize() + QSize(24, 0)); // for the whole file names
        Rows->Add({Text(this, "Label2", "选择边框分类")});
        Body->addLayout(InRow({ListBox1, LV2}));
        Body->addWidget(CheckBox1);
        connect(ListBox1, &QListWidget::currentRowChanged, this, [=, this](int row) {
            // The entry's text is used as the folder name, so it can't be reworded for display.
            // Row 0, and -1 for no row, lead to the Frame folder.
            const QString folder = row > 0 ? "Frame/" + ListBox1->item(row)->text() : "Frame";
            LV2->Fill(ListContent(folder, {"*.bmp", "*.jpg", "*.gif", "*.wmf", "*.emf", "*.png", "*.rex"},
                                  TContentOf::Program),
                      {.Thumbnail = StretchedThumbnail});
        });
        // Comes after the connection, because this change of row is what fills LV2 for the first
        // time.
        ListBox1->setCurrentRow(0);
    }

private:
    void Start() override
    {
        // The selection is tested first, since a list can have a current row while nothing is
        // selected.
        const QString frame = LV2->selectedItems().isEmpty() ? QString() : LV2->Path(LV2->currentRow());
        if (LV->rowCount() == 0 || frame.isEmpty()) {
            // When both the files and the frame are missing, the message is about the files.
            ShowError(this, LV->rowCount() == 0 ? "请首先将要加添相框的图片文件添加到文件列表中！"
                                                : "请首先选中要添加的相框！");
            return;
        }
        // Capturing by reference is possible because Run returns only after the last row, while
        // `frame` still exists.
        const auto work = [&](const TBatchRow& row) {
            const auto add = [&](TqzImageVcl& img) {
                const bool added = FitPhotoFrame(img, frame, fsPalette);
                if (!added)
                    ShowError(this, "为文件 " + row.Source + " 添加相框失败！");
                // A frame that doesn't fit is reported at once by file name. The false result also
                // marks the row as failed, so the file appears again in the report at the end.
                return added;
            };
            // The last argument keeps the result from being reduced to 24 bits, even when the
            // photo has no alpha.
            return DrawOnSource(row, {.Subsampling = !CheckBox1->isChecked()}, add, true);
        };
        Run({.Folder = "加入相框后的图像", .Work = work},
            "相框已添加完成，添加相框后的图像存放在源文件所在文件夹下的“加入相框后的图像”文件夹下。");
    }

    // The frames to choose from; LV, from the base class, lists the photos.
    TThumbnailList* const LV2 = new TThumbnailList(this, "LV2", 32);
    QCheckBox* const CheckBox1 = SharpJpegBox(true);
};

const TCommands commands{
    {"Logo1Click", OpenBatchDialog<TForm103>}, // File > Batch > Add a logo
    {"N463Click", OpenBatchDialog<TForm113>},  // File > Batch > Add frames
};
}
}
