/*
 * Resizes the listed files by a percentage or to a given size and writes the results to a folder
 * of their own. For each row that Run hands over, Resize loads the picture, asks NewSize for the
 * target and resamples. It then either centres the result on a coloured ground or, for a BMP with
 * few colours, returns it to the depth and palette of the source. The options in the window are
 * read anew for each file.
 */
#include "batch/batch_dialog.h"
#include "codecs/pictures.h"
#include "platform/memory.h"
#include "platform/numbers.h"
#include "raster/clear_pixels.h"
#include "raster/fitted.h"
#include "raster/resample.h"
#include "ui/color_box.h"

namespace kvimage
{
namespace
{
// Turns a 24-bit picture into the bit depth and the palette that the source had.
TBitmap InFormatOf(TBitmap picture, int bits, TPalette palette)
{
    if (bits > 8) {
        picture.SetBits(bits);
        return picture;
    }
    // Entries beyond the depth repeat entry 0. A pixel that is matched to one of them can thus be
    // set to index 0 below without changing its colour.
    std::fill(palette.begin() + (1 << bits), palette.end(), palette[0]);
    picture.SetPalette(palette);
    picture.SetBits(8);
    TBitmap packed(picture.Width(), picture.Height(), bits);
    // The pixels are joined in with OR, so the bytes have to start at 0.
    packed.Fill(0);
    packed.SetPalette(palette);
    for (int y = 0; y < packed.Height(); ++y)
        for (int x = 0; x < packed.Width(); ++x) {
            const int index = picture.Row(y)[x] < 1 << bits ? picture.Row(y)[x] : 0;
            // The leftmost pixel takes the highest bits. At 4 bits, pixel 2 goes into the upper
            // half of byte 1 and pixel 3, with a shift of 0, into the lower half. At 8 bits each
            // pixel has its own byte.
            packed.Row(y)[x * bits / 8] |= index << (8 - bits - x * bits % 8);
        }
    return packed;
}

TBitmap OnBackground(TBitmap picture, TSize size, TColor color)
{
    BmpTo24bitEx(picture, color);
    TBitmap ground = TBitmap::Raw(size.width, size.height);
    // Fills the whole bitmap first, since the picture may cover just a part: 800 × 533 in a box of
    // 800 × 600 starts at row 33.
    ground.FillColor(color);
    TCanvas(ground).Draw((size.width - picture.Width()) / 2, (size.height - picture.Height()) / 2, picture);
    return ground;
}

// Enlarges or reduces the listed files, by a percentage or to a size.
class TForm101 : public TBatchDialog
{
public:
    explicit TForm101(TForm1& main)
        : TBatchDialog(main, {.Name = "TForm101",
                              .Caption = "批量放大或缩小",
                              .Files = "要缩放的图片文件列表:",
                              .Start = "开始缩放(&B)",
                              .StartIsButton2 = true})
    {
        Rows->Add({RB1, SpinEdit1, new QLabel("%")});
        Rows->Add(
            {Rb2, new QLabel("宽度:"), SpinEdit2, new QLabel("高度:"), SpinEdit3, Ck, CheckBox2, ColorBox1});
        Rows->Add("Label6", "图像分辩率:", {SpinEdit4, new QLabel("DPI")});
        TB1 = Rows->Slider("Label7", "JPEG 压缩质量:", "TB1", "SpinEdit5", {1, 100, 90});
        Rows->Add({CheckBox1});
        // Keeps a long file name in this label from widening the dialog.
        Label5->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
        Body->addWidget(Label5);
        ColorBox1->SetSelected(clWhite);
        // Without the kept ratio the picture fills the box and leaves no room for a background, so
        // that option is cleared and disabled.
        connect(Ck, &QCheckBox::toggled, this, [this](bool on) {
            CheckBox2->setEnabled(on);
            CheckBox2->setChecked(on && CheckBox2->isChecked());
        });
        // What the user sets chooses its option.
        connect(SpinEdit1, &TSpinEdit::Changed, RB1, [this] { RB1->setChecked(true); });
        for (TSpinEdit* side : {SpinEdit2, SpinEdit3})
            connect(side, &TSpinEdit::Changed, Rb2, [this] { Rb2->setChecked(true); });
        // `clicked` comes from the user alone. With `toggled`, the clearing above would choose
        // this option too.
        connect(CheckBox2, &QCheckBox::clicked, Rb2, [this] { Rb2->setChecked(true); });
    }

private:
    TSize Box() const { return {SpinEdit2->Value(), SpinEdit3->Value()}; }

    TSize NewSize(const TBitmap& picture) const
    {
        // 640 × 480 at 50 % gives 320 × 240. A side of 1 at 10 % would round to 0 and is kept at
        // 1.
        const auto scaled = [this](double side) {
            return std::max(1, Round(side * SpinEdit1->Value() / 100));
        };
        if (RB1->isChecked())
            return {scaled(picture.Width()), scaled(picture.Height())};
        return Ck->isChecked() ? Fitted(SizeOf(picture), Box()) : Box();
    }

    bool Resize(const TBatchRow& row) const
    {
        Label5->setText("正在缩放文件 " + QFileInfo(row.Source).fileName() + " ...");
        // Painted at once, because the work that follows holds up the event loop.
        Label5->repaint();
        std::optional<TPhoto> photo = LoadPhoto(row.Source);
        if (!photo)
            return false;
        TBitmap& picture = photo->Picture;
        // Depth and palette are noted before the resized picture replaces the one they belong to.
        const int bits = picture.Bits();
        const TPalette palette = picture.Palette();
        const TSize size = NewSize(picture);
        const auto resized = [&](const TBitmap& source) {
            TBitmap target;
            RequireMemory((bits == 32 ? ReduceBmpBest32Bit : ReduceBmpBest)(source, target, size.width,
                                                                            size.height, work));
            return target;
        };
        picture = bits == 32 ? MixedColors(picture, resized) : resized(picture);
        // The background makes the picture 24-bit in the size of the box, so the old palette is
        // restored only without it, and only for BMP files.
        if (!RB1->isChecked() && CheckBox2->isChecked())
            picture = OnBackground(std::move(picture), Box(), ColorBox1->Selected());
        else if (bits < 24 && ExtensionOf(row.Source) == "bmp")
            picture = InFormatOf(std::move(picture), bits, palette);
        return WriteResult(
            row.Output, std::move(picture),
            {.Quality = TB1->Value(), .Dpi = SpinEdit4->Value(), .Subsampling = !CheckBox1->isChecked()},
            "bmp");
    }

    void Start() override
    {
        const auto resize = [this](const TBatchRow& row) {
            // Sets the label back however Resize ends, by an early return or an exception too.
            const auto ready = qScopeGuard([this] { Label5->setText("就绪"); });
            return Resize(row);
        };
        Run({.Folder = "缩放后的图像文件", .Work = resize, .AsksFirst = true},
            "文件缩放已完成。缩放后的文件存放在源文件所在文件夹下的“缩放后的图像文件”文件夹下。",
            "文件 %1 已存在，是否要替换掉已存在的文件？");
    }

    QRadioButton* const RB1 = Radio(this, "RB1", "按比例缩放:", true);
    QRadioButton* const Rb2 = Radio(this, "Rb2", "缩放到指定尺寸:");
    TSpinEdit* const SpinEdit1 = Spin(this, "SpinEdit1", 1, 1000, 50);
    TSpinEdit* const SpinEdit2 = Spin(this, "SpinEdit2", 1, 9999, 800);
    TSpinEdit* const SpinEdit3 = Spin(this, "SpinEdit3", 1, 9999, 600);
    TSpinEdit* const SpinEdit4 = Spin(this, "SpinEdit4", 1, 3000, 96);
    QCheckBox* const Ck = Check(this, "Ck", "保持宽高比例", true);
    QCheckBox* const CheckBox2 = Check(this, "CheckBox2", "添加背景:");
    TColorBox* const ColorBox1 = Named(new TColorBox(this, true), "ColorBox1");
    QCheckBox* const CheckBox1 = SharpJpegBox(false);
    // Set in the constructor, where the row is made.
    TSliderRow* TB1;
    QLabel* const Label5 = Text(this, "Label5", "就绪");
    // Handed to the resampling, so that the second bar follows the rows of the current picture.
    const TWork work = AddRowProgress();
};

// File > Batch > Enlarge or reduce
const TCommands commands{{"N423Click", OpenBatchDialog<TForm101>}};
}
}
