/*
 * Builds a new animation from a list of picture files. Adding files also proposes a canvas size in
 * the two fields; accept then reads the files again in the order of the list and turns each into
 * one frame, or several for a GIF. The animation grows in a local variable and becomes a document
 * at the end, so frames made before an error are not lost. Size, placement and transparency are
 * read from the controls while the frames are made.
 */
#include "animation/gif_files.h"
#include "animation/pictures.h"
#include "animation/playing.h"
#include "animator/dialog_parts.h"
#include "animator/file_commands.h"
#include "codecs/pictures.h"
#include "platform/numbers.h"
#include "platform/threads.h"
#include "raster/fitted.h"
#include "ui/file_dialog.h"
#include "ui/file_list.h"

namespace kvatmake
{
namespace
{
// Added pictures do not make the canvas larger than 800 x 800.
TSize Limited(TSize size)
{
    constexpr int Most = 800;
    // The second test sees the size already reduced by the first, so the proportions stay: 1000 x
    // 2000 becomes 800 x 1600 and then 400 x 800.
    if (size.width > Most)
        size = {Most, Round(size.height / (double(size.width) / Most))};
    if (size.height > Most)
        size = {Round(size.width / (double(size.height) / Most)), Most};
    return size;
}

// A list of pictures, and how each becomes a frame.
class TForm6 : public TDialog
{
public:
    explicit TForm6(TForm1& main) : TDialog(&main, "将多幅图片文件制作成动画"), main(main)
    {
        setObjectName("TForm6");
        Named(Ok, "Button5")->setText("生成动画(&M)");
        Named(Cancel, "Button6")->setText("关闭窗口(&C)");
        LayOut();
        connect(Button1, &QPushButton::clicked, this, &TForm6::Button1Click);
        connect(Button2, &QPushButton::clicked, this, [this] {
            if (!LV->RemoveSelected())
                ShowError(this, "请首先选中要移除的图片文件。");
        });
        connect(Button3, &QPushButton::clicked, this, [this] { LV->MoveSelected(-1); });
        connect(Button4, &QPushButton::clicked, this, [this] { LV->MoveSelected(1); });
        // Ticking one box clears the other, but unlike radio buttons both may be off. Clearing
        // sends a signal too, which the test ignores, so the two do not call each other without
        // end.
        for (const auto& [box, other] : {std::pair(CheckBox1, CheckBox2), std::pair(CheckBox2, CheckBox1)})
            connect(box, &QCheckBox::toggled, other, [other](bool on) {
                if (on)
                    other->setChecked(false);
            });
    }

    // When a file fails, the frames made so far open all the same and the dialog stays.
    void accept() override
    {
        const QStringList files = LV->Files();
        if (files.isEmpty())
            return ShowError(this, "请首先在列表中添加图片。");
        const std::optional<int> delay = CheckedDelay(*Edit1);
        if (!delay)
            return;
        const QString status = "正在生成动画...";
        // Declared outside the work below, so it keeps the frames already made when a later file
        // throws.
        TAnimation amn{Canvas().width, Canvas().height};
        const bool whole = Perform(main, status, [&] {
            for (int i = 0; i < files.size(); ++i) {
                main.ShowProgress(int(files.size()), i + 1);
                if (isGiffile(files[i]))
                    AddGif(amn, files[i], *delay);
                else if (TBitmap picture; LoadImageFile(files[i], picture) && !picture.Empty())
                    AddPicture(amn, picture, *delay);
            }
            // Without this a list in which no file gave a frame would count as a success and close
            // the dialog.
            if (amn.Frames.empty())
                throw TAnimationError("载入图片出错！");
        });
        const auto open = [&] {
            KeepPlaying({}, amn, main.Work());
            main.NewDocument(std::move(amn));
        };
        // With no frames nothing is opened. With some, the document opens even if a file failed,
        // but the dialog closes only when both steps succeeded. The test for frames comes first,
        // as open moves the animation away.
        if ((amn.Frames.empty() || Perform(main, status, open)) && whole)
            TDialog::accept();
    }

private:
    void LayOut()
    {
        auto* options = new QGridLayout;
        options->addWidget(new QLabel("动画宽度:"), 0, 0);
        options->addLayout(Sentence({SpinEdit1, new QLabel("像素")}), 0, 1);
        options->addWidget(new QLabel("动画高度:"), 1, 0);
        options->addLayout(Sentence({SpinEdit2, new QLabel("像素")}), 1, 1);
        options->addWidget(new QLabel("每幅图片停留时间:"), 2, 0);
        options->addLayout(Sentence({Edit1, new QLabel("秒")}), 2, 1);
        options->addWidget(Ck1, 0, 2);
        options->addLayout(Sentence({CheckBox1, CheckBox2}), 1, 2);
        options->addLayout(Sentence({new QLabel("图片对齐:"), ComboBox1}), 2, 2);
        Edit1->setFixedWidth(SpinEdit1->sizeHint().width());
        Body->addWidget(LV, 1);
        Body->addLayout(Sentence({Button1, Button2, Button3, Button4}));
        Body->addSpacing(6);
        Body->addLayout(options);
        Button1->setFocus();
    }

    TSize Canvas() const { return {SpinEdit1->Value(), SpinEdit2->Value()}; }

    void Button1Click()
    {
        TFileDialog Opd(
            this, "打开",
            {{"所有支持的格式", {"gif", "jpg", "jpeg", "bmp", "ico", "emf", "wmf", "png", "tif", "tiff"}}});
        Opd.setFileMode(QFileDialog::ExistingFiles);
        if (ShowDialog(Opd) != QDialog::Accepted)
            return;
        const TBusyCursor busy;
        for (const QString& path : Opd.selectedFiles())
            AddFileToList(path);
    }

    void AddFileToList(const QString& filename)
    {
        // A file that gives no picture does not enter the list.
        const auto picture = LoadPictureFile(filename);
        if (!picture)
            return;
        const auto [width, height] = SizeOf(*picture);
        // Must be read before the file is added: for the first one the sizes in the fields do not
        // count, and the canvas becomes that of the picture. Later files only widen it: 300 x 200
        // and a picture of 500 x 100 give 500 x 200.
        const TSize least = LV->rowCount() == 0 ? TSize() : Canvas();
        const TSize canvas = Limited({std::max(least.width, width), std::max(least.height, height)});
        LV->AddFileToLst(filename, {QString("%1 X %2").arg(width).arg(height)});
        SpinEdit1->SetValue(canvas.width);
        SpinEdit2->SetValue(canvas.height);
    }

    // The first file brings its own canvas.
    static void AddGif(TAnimation& amn, const QString& path, int delay)
    {
        if (!amn.Frames.empty()) {
            TGIFImage gif = GifOrError(path);
            // The last frame is selected first, so that the new frames follow those already there.
            amn.Selid = amn.FrameCnt() - 1;
            AddGifFrames(amn, std::move(gif), delay);
        } else if (auto gif = ReadGifFile(path)) {
            // This replaces the whole animation, so neither the size in the fields nor the delay
            // of the dialog is used for a GIF that comes first.
            amn = AnimationOf(std::move(*gif));
        }
    }

    // The first picture is also enlarged, and always dithered. A transparent one without alpha is clear where
    // it has the colour of its corner.
    void AddPicture(TAnimation& amn, const TBitmap& picture, int delay) const
    {
        // Must be read before AddBmp below, after which the animation is no longer empty.
        const bool first = amn.Frames.empty();
        const TSize size = SizeOf(picture), canvas = amn.Size();
        // The start is the picture on white. With transparency wanted and 32 bits per pixel, the
        // version with its clear parts takes its place.
        TAnimation still = AnimationOf(OnWhite(picture));
        if (Ck1->isChecked() && picture.Bits() == 32)
            StorePicture(still.Selected(), ShownOf(picture));
        // On a 200 x 150 canvas a first picture of 100 x 50 differs, so stretching makes it 200 x
        // 150. As a later picture it does not exceed the canvas and keeps its size. With both
        // boxes off nothing is resized.
        if ((first ? size != canvas : Exceeds(size, canvas)) &&
            (CheckBox1->isChecked() || CheckBox2->isChecked())) {
            const TSize fitted = CheckBox1->isChecked() ? Fitted(size, canvas) : canvas;
            still.ReSetAmnSize(fitted.width, fitted.height, true, {MachineThreads(), {}, {}});
        }
        TAmnrcd& frame = amn.AddBmp(*still.Selected().nBmp, delay, Ck1->isChecked());
        // AddBmp gets just the bitmap and a flag, so a key found above must be handed over
        // separately.
        if (still.Selected().nTransparent)
            frame.nBackColor = still.Selected().nBackColor;
        // The list has one item more than there are placements. Its index equals their number, so
        // the remainder is 0 and it acts like the first item.
        frame.MoveTo(
            Placed(ComboBox1->currentIndex() % PlacementNames().size(), SizeOf(*frame.nBmp), canvas));
        // Turns dithering on for the first frame and leaves the others as AddBmp made them.
        frame.nKSFS |= first;
        frame.Alone = true;
    }

    TForm1& main;
    TFileList* const LV = new TFileList(this, {{"文件名", 150}, {"所在文件夹", 260}, {"图片尺寸", 120}});
    // The controls are made before the body of the constructor runs, so LayOut and the connections
    // can use them.
    QPushButton* const Button1 = Button(this, "Button1", "添加图片(&A)");
    QPushButton* const Button2 = Button(this, "Button2", "移除图片(&R)");
    QPushButton* const Button3 = Button(this, "Button3", "上移图片(&U)");
    QPushButton* const Button4 = Button(this, "Button4", "下移图片(&D)");
    TSpinEdit* const SpinEdit1 = Spin(this, "SpinEdit1", 1, 10000, 200);
    TSpinEdit* const SpinEdit2 = Spin(this, "SpinEdit2", 1, 10000, 150);
    QLineEdit* const Edit1 = DelayEdit(this, "0.5");
    QCheckBox* const Ck1 = Check(this, "Ck1", "背景透明");
    QCheckBox* const CheckBox1 = Check(this, "CheckBox1", "等比例缩放较大图片", true);
    QCheckBox* const CheckBox2 = Check(this, "CheckBox2", "拉伸缩放较大图片");
    QComboBox* const ComboBox1 = List(this, "ComboBox1", PlacementNames() << "正中央");
};
}

// File > Make an animation from pictures
static void PicturesToAnimationClick(TForm1& main)
{
    TForm6 dialog(main);
    ShowDialog(dialog);
}

static const TCommands commands{{"PicturesToAnimationClick", PicturesToAnimationClick}};
}
