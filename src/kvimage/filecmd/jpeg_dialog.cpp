/*
 * Shows a picture as JPEG would store it: each change of quality or sharpness encodes it in
 * memory, decodes those bytes again and displays them with their size. DoChange does this work,
 * first when the dialog appears and then on each signal of the controls. The caller takes the
 * settings from Options and KeepExif. Small helpers keep the last quality in the settings and
 * format file sizes.
 */
#include "filecmd/jpeg_dialog.h"

#include "platform/settings.h"
#include "platform/texts.h"
#include "shell/main_window.h"
#include "shell/tips.h"
#include "ui/balloon_tip.h"
#include "ui/opening_tip.h"

#include <QGuiApplication>
#include <QScopeGuard>
#include <QScreen>

namespace kvimage
{
int LastQuality(const QString& setting)
{
    // A stored 250 becomes 100 and a stored 0 becomes 1; without a setting the quality is 90.
    return std::clamp(Setting("Application", setting, 90), 1, 100);
}

void KeepQuality(const QString& setting, int quality)
{
    try {
        RegWriteInt("Application", setting, quality);
    } catch (const TSettingsError& error) {
        qWarning("%s", error.what()); // no reason not to save the picture
    }
}

QString GetKB(qint64 Value)
{
    // The integer division cuts off before the decimal point is set: 1100 bytes give 11000 / 1024
    // = 10, shown as 1.
    return NumberText(double(Value * 10 / 1024) / 10);
}

TForm11::TForm11(QWidget* parent, const TBitmap& picture, int dpi, int quality, bool exif)
    : TDialog(parent, "保存 JPEG 图像"), Img(picture), DPI(dpi)
{
    Image1 = Text(this, "Image1", {});
    Body->addWidget(Scrolling(Image1), 1);

    TB = new TSliderRow(this, "Label1", {}, "TB", "SpinEdit1", {1, 100, quality});
    Label1 = TB->Label;
    QLabel* const hint = Text(this, "Label2", "图像质量越高，文件体积越大。");
    hint->setStyleSheet("color: #c00000");
    CheckBox1 = Check(this, "CheckBox1", "生成边缘较清晰的高质量 JPEG 图像，但同时文件体积会增大", true);
    CheckBox2 = Check(this, "CheckBox2", "保存EXIF信息", exif);
    // Without camera data to keep, the box is unchecked and can't be checked by the user.
    CheckBox2->setEnabled(exif);
    auto* row = new QHBoxLayout;
    row->addWidget(TB->Track, 1);
    row->addWidget(TB->Field);
    row->addWidget(hint);
    Body->addWidget(Label1);
    Body->addLayout(row);
    Body->addWidget(CheckBox1, 0, Qt::AlignLeft);
    Body->addWidget(CheckBox2, 0, Qt::AlignLeft);

    connect(TB, &TSliderRow::Changed, this, [this] {
        DoChange();
        CloseBalloonTip();
    });
    connect(CheckBox1, &QCheckBox::toggled, this, [this] {
        DoChange();
        CloseBalloonTip();
    });
    connect(this, &QDialog::finished, this, [] { CloseBalloonTip(); });
    const QSize screen = QGuiApplication::primaryScreen()->availableSize();
    // Leaves a margin on the screen but never goes below 640 by 480: an available area of 1920 by
    // 1040 gives 1720 by 880.
    resize(std::max(640, screen.width() - 200), std::max(480, screen.height() - 160));
}

TJpegOptions TForm11::Options() const
{
    // The box promises sharp edges, so its sense is inverted here: checked means no colour
    // subsampling.
    return {.Quality = TB->Value(), .Dpi = DPI, .Subsampling = !CheckBox1->isChecked()};
}

void TForm11::showEvent(QShowEvent* event)
{
    TDialog::showEvent(event);
    // The constructor leaves the preview empty; it is first filled here.
    DoChange();
    ShowTipOnOpening("SaveJpeg", CheckBox1,
                     "★选中“生成边缘较清晰的高质量 JPEG 图像”选项，\r\n"
                     "可以生成边缘较清晰的高质量图像，但同时文件体\r\n"
                     "积会大大增加。\r\n"
                     "★如果取消该选项，文件体积会大大减小，\r\n"
                     "但图形边缘会变得模糊，比如文字边缘会变模糊。\r\n"
                     "您可以根据实际需要，决定是不是要选中该选项。");
}

void TForm11::mousePressEvent(QMouseEvent*)
{
    CloseBalloonTip();
}

void TForm11::DoChange()
{
    // A large picture is encoded only when the slider is released.
    constexpr qint64 Large = 480000;
    // A picture of 800 by 600 has exactly 480000 pixels and still follows the slider; a larger one
    // keeps the old preview during the drag. The product is taken in 64 bits so that big
    // dimensions can't overflow.
    if (TB->Track->isSliderDown() && qint64(Img.Width()) * Img.Height() > Large)
        return;
    QGuiApplication::setOverrideCursor(Qt::WaitCursor);
    const auto restore = qScopeGuard(QGuiApplication::restoreOverrideCursor);
    const QByteArray file = WriteJpeg(Img, Options());
    Label1->setText(QString("压缩质量(文件体积 %1 KB):").arg(GetKB(file.size())));
    // If the bytes can't be decoded, the previous preview stays, though the size is already the
    // new one.
    if (const auto decoded = ReadJpeg(file))
        Image1->setPixmap(QPixmap::fromImage(decoded->Bitmap.View()));
}
}
