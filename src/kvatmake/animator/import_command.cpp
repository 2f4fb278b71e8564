/*
 * Adds a picture or the frames of a GIF to the active document. A GIF goes straight into the
 * change of the animation. A picture is loaded first, and if it is larger than the canvas, a
 * dialog asks how to fit it. The document is changed after that, so an error in loading or a
 * cancelled dialog leaves it as it was.
 */
#include "animation/gif_files.h"
#include "animation/pictures.h"
#include "animator/dialog_parts.h"
#include "animator/file_commands.h"
#include "codecs/pictures.h"
#include "platform/threads.h"
#include "raster/fitted.h"
#include "ui/file_dialog.h"

namespace kvatmake
{
namespace
{
// What to do with a picture that is larger than the canvas.
class TForm24 : public TDialog
{
public:
    explicit TForm24(QWidget* parent) : TDialog(parent, "您要添加的图片大小超出动画画面大小")
    {
        setObjectName("TForm24");
        Body->addWidget(new QLabel("您要添加的图片大小超出动画画面大小，请选择处理方式:"));
        Body->addWidget(RadioButton1);
        Body->addWidget(RadioButton2);
        Body->addLayout(Sentence({RadioButton3, ComboBox1}));
        RadioButton1->setFocus();
    }

    // The size that the picture gets; nothing when it keeps its own.
    std::optional<TSize> NewSize(TSize picture, TSize canvas) const
    {
        // A picture of 400 x 200 on a canvas of 200 x 200 becomes 200 x 100 in proportion, or 200
        // x 200 when stretched.
        if (RadioButton3->isChecked())
            return {};
        return RadioButton1->isChecked() ? Fitted(picture, canvas) : canvas;
    }
    int Placement() const { return ComboBox1->currentIndex(); }

private:
    QRadioButton* const RadioButton1 =
        Radio(this, "RadioButton1", "将图片等比例缩放到动画画面范围内（可维持图片内容不变形）", true);
    QRadioButton* const RadioButton2 =
        Radio(this, "RadioButton2", "将图片拉伸铺满动画画面（图片内容可能会变形）");
    QRadioButton* const RadioButton3 = Radio(this, "RadioButton3", "保持原图片大小，将其放到动画画面的:");
    QComboBox* const ComboBox1 = List(this, "ComboBox1", PlacementNames());
};
}

static void ImportPicture(TForm2& document, const QString& path)
{
    TShown picture;
    if (!Perform(document.Main, "正在载入图片...", [&] { picture = PictureOrError(path); }))
        return;
    const TSize size = SizeOf(picture.Colors), canvas = document.Amn.Size();
    const bool large = Exceeds(size, canvas);
    // The dialog is made for a small picture too, but not shown; its answers are then ignored
    // because large is false.
    TForm24 dialog(&document.Main);
    if (large && ShowDialog(dialog) != QDialog::Accepted)
        return;
    ChangeAnimation(document, [&](TAnimation& amn) {
        if (const auto fitted = dialog.NewSize(size, canvas); large && fitted)
            picture = Resampled(picture, *fitted, MachineThreads());
        // The new frame takes the delay of the selected one. The picture is moved away here, so
        // the placement below takes the size from the frame.
        TAmnrcd& frame = AddBehindSelected(amn, std::move(picture), amn.Selected().nStop);
        frame.Alone = true;
        // The place chosen in the list also applies after resizing, whichever option is ticked.
        if (large)
            frame.MoveTo(Placed(dialog.Placement(), SizeOf(*frame.nBmp), canvas));
    });
}

// File > Import an animation or a picture
static void F4Click(TForm2& document)
{
    const QString path =
        ChooseFile(&document.Main, "打开",
                   {{"所有支持的格式", {"bmp", "jpg", "jpeg", "gif", "wmf", "emf", "png", "tif", "tiff"}}});
    // A cancelled dialog gives an empty path, which passes both tests without effect.
    if (isGiffile(path))
        ChangeAnimation(
            document, [&](TAnimation& amn) { AddGifFrames(amn, GifOrError(path)); }, "正在载入动画...");
    else if (!path.isEmpty())
        ImportPicture(document, path);
}

static const TCommands commands{{"F4Click", OnDocument(F4Click)}};
}
