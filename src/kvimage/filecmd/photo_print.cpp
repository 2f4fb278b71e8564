// The picture as a file for a photo lab: cut to the proportions of a print and resampled to its pixels.

#include "codecs/bmp.h"
#include "docwindow/document_window.h"
#include "docwindow/rubber_band.h"
#include "filecmd/flat_picture.h"
#include "filecmd/jpeg_dialog.h"
#include "filecmd/new_image.h"
#include "platform/canvas.h"
#include "platform/files.h"
#include "platform/numbers.h"
#include "platform/threads.h"
#include "raster/resample.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "ui/file_dialog.h"
#include "ui/fitted_picture.h"
#include "ui/rows.h"

#include <QMouseEvent>
#include <QProgressBar>
#include <QScopeGuard>

namespace kvimage
{
namespace
{
struct TPhotoSizercd
{
    QString nName;
    double width, height;
    int nunit; // as in TNewImage
};

std::vector<TPhotoSizercd> PhotoPresets()
{
    constexpr int Inches = 2;
    std::vector<TPhotoSizercd> sizes;
    for (const QString& name : PresetNames().filter("照")) {
        const TNewImage preset = *FindPreset(name, {"5", "3.5", Inches, Inches});
        bool wide = false, high = false;
        const TPhotoSizercd size{name, preset.Width.toDouble(&wide), preset.Height.toDouble(&high),
                                 preset.WidthUnit};
        sizes.push_back(wide && high ? size : TPhotoSizercd{name, 5, 3.5, Inches});
    }
    return sizes;
}

int GetPixelvalue(double value, int unit, int dpi)
{
    return unit == 0 ? Round(value) : HalfUp(value * dpi / (unit == 1 ? 2.54 : unit == 3 ? 25.4 : 1));
}

// The size of the print in pixels, portrait or landscape like the picture.
TSize TargetOf(const TPhotoSizercd& size, const TBitmap& img, int dpi)
{
    const int shorter = GetPixelvalue(std::min(size.width, size.height), size.nunit, dpi);
    const int longer = GetPixelvalue(std::max(size.width, size.height), size.nunit, dpi);
    return img.Width() < img.Height() ? TSize{shorter, longer} : TSize{longer, shorter};
}

// The scale at which the picture covers the target.
float CoverScale(const TBitmap& img, TSize target)
{
    return float(std::max(double(target.width) / img.Width(), double(target.height) / img.Height()));
}

// The largest rectangle of the target's proportions, in the middle of the picture.
QRect FrameFor(const TBitmap& img, TSize target)
{
    const double scale = CoverScale(img, target);
    const bool fullwidth = double(target.width) / img.Width() >= double(target.height) / img.Height();
    const int width = fullwidth ? img.Width() : std::min(img.Width(), Round(target.width / scale));
    const int height = fullwidth ? std::min(img.Height(), Round(target.height / scale)) : img.Height();
    return {(img.Width() - width) / 2, (img.Height() - height) / 2, width, height};
}

// The picture scaled to cover the target and cut at the frame's corner. Empty on failure.
TBitmap PrintOf(const TBitmap& img, TSize target, QPoint corner, const TWork& work)
{
    const double across = double(target.width) / img.Width(), down = double(target.height) / img.Height();
    const TSize cover = img.Height() * across >= target.height
                            ? TSize{target.width, Round(img.Height() * across)}
                            : TSize{Round(img.Width() * down), target.height};
    TBitmap scaled;
    if (!ReduceBmpBest(img, scaled, cover.width, cover.height, work) || scaled.Empty())
        return {};
    const double scale = double(cover.width) / img.Width();
    TBitmap print(target.width, target.height);
    TCanvas(print).Draw(-std::min(Round(corner.x() * scale), cover.width - target.width),
                        -std::min(Round(corner.y() * scale), cover.height - target.height), scaled);
    return print;
}

// The picture with a frame that can be dragged over it.
class TCropPreview : public TFittedPicture
{
public:
    using TFittedPicture::TFittedPicture;

    QRect Frame; // pixels of the picture

private:
    void PaintOver(QPainter& painter) override
    {
        const QRect shown(ToView(Frame.topLeft()),
                          ToView(Frame.topLeft() + QPoint(Frame.width(), Frame.height())) - QPoint(1, 1));
        for (const QRect& outside : QRegion(QRect(ToView({}), ShownSize())) - shown)
            painter.fillRect(outside, QColor(0, 0, 0, 110));
        for (const QPen& pen : {ThinPen(Qt::white, psSolid), ThinPen(Qt::black, psDot)}) {
            painter.setPen(pen);
            painter.drawRect(shown.adjusted(0, 0, -1, -1));
        }
    }
    void mousePressEvent(QMouseEvent* event) override
    {
        pressed = event->pos();
        corner = Frame.topLeft();
    }
    void mouseMoveEvent(QMouseEvent* event) override
    {
        const QPoint way = event->pos() - pressed;
        Frame.moveTo(Clamp(corner.x() + Round(way.x() / Scale()), 0, Picture.Width() - Frame.width()),
                     Clamp(corner.y() + Round(way.y() / Scale()), 0, Picture.Height() - Frame.height()));
        update();
    }

    QPoint pressed, corner; // when the drag began
};

// Size, resolution, format and crop of a photo print.
class TForm105 : public TDialog
{
public:
    TForm105(QWidget* parent, const TBitmap& picture)
        : TDialog(parent, "保存为可供高质量冲印使用的图像文件"), img(picture)
    {
        setObjectName("TForm105");
        PB = Named(new TCropPreview(this, img), "PB");
        PB->setCursor(Qt::SizeAllCursor);
        SpinEdit1 = Spin(this, "SpinEdit1", 60, 900, 300);
        CB1 = List(this, "CB1", {});
        CB1->setSizeAdjustPolicy(QComboBox::AdjustToContents);
        for (const TPhotoSizercd& size : sizelst)
            CB1->addItem(size.nName);
        CB1->addItems({"维持现有尺寸", "自定义尺寸..."});
        CB2 = List(this, "CB2", {"JPG/JPEG", "BMP"});
        Label5 = Text(this, "Label5", {});
        Label5->setStyleSheet("color: #c00000; font-weight: bold");
        PB1 = Named(new QProgressBar(this), "PB1");
        PB1->hide();
        Body->addWidget(PB, 1);
        (new TRows(this, Body))
            ->Add("Label1", "图像分辩率:",
                  {SpinEdit1, Text(this, "Label2", "DPI"), Text(this, "Label3", "　图像保存尺寸:"), CB1,
                   Text(this, "Label4", "　图像保存格式:"), CB2});
        Body->addWidget(Label5);
        Buttons->insertWidget(0, PB1);
        Ok->setText("保存(&S)");
        resize(640, 560);

        connect(SpinEdit1, &TSpinEdit::Changed, this, [this] {
            if (SpinEdit1->text().toInt() == SpinEdit1->Value() && SpinEdit1->Value() != oldDPI)
                GetBestSize();
        });
        connect(CB1, &QComboBox::activated, this,
                [this](int index) { Choose(index < CB1->count() - 1 ? index : TypeSize()); });
        GetBestSize();
    }

    void accept() override
    {
        if (Target().width < 1 || Target().height < 1) {
            ShowError(this, "面积为 0 的图像是不存在的，请输入正确的图像宽度和高度。");
            return;
        }
        const bool jpeg = CB2->currentIndex() == 0;
        TFileDialog SDL(this, "另存为",
                        {jpeg ? TFileType{"JPG 图像", {"jpg", "jpeg"}} : TFileType{"BMP 图像", {"bmp"}}},
                        QFileDialog::AcceptSave);
        if (ShowDialog(SDL) != QDialog::Accepted)
            return;
        const std::optional<QByteArray> file = Encoded(jpeg);
        if (!file)
            return;
        if (file->isEmpty() || !ReplaceFile(SDL.FileName(), *file))
            ShowError(this, "保存图像失败！");
        else
            TDialog::accept();
    }

private:
    bool KeepsSize() const { return chosen >= int(sizelst.size()); }
    TSize Target() const
    {
        return KeepsSize() ? TSize{img.Width(), img.Height()}
                           : TargetOf(sizelst[chosen], img, SpinEdit1->Value());
    }

    void GetBestSize()
    {
        oldDPI = SpinEdit1->Value();
        const auto misfit = [this](const TPhotoSizercd& size) {
            return std::abs(1 - CoverScale(img, TargetOf(size, img, oldDPI)));
        };
        Choose(int(std::ranges::min_element(sizelst, {}, misfit) - sizelst.begin()));
        Label5->setText("提示：您的这幅图像最佳冲印尺寸为：" + CB1->currentText() +
                        " ，您也可以根据实际需要自定义尺寸。");
    }

    void Choose(int index)
    {
        CB1->setCurrentIndex(chosen = index);
        PB->Frame = FrameFor(img, Target());
        PB->update();
    }

    // The entry of the new size; after Cancel the one that was chosen before.
    int TypeSize()
    {
        TfrmNew dialog(this, {.Width = QString::number(img.Width()),
                              .Height = QString::number(img.Height()),
                              .DPI = SpinEdit1->Value()});
        dialog.AskSizeOnly();
        if (ShowDialog(dialog) != QDialog::Accepted)
            return chosen;
        const TNewImage typed = dialog.Values();
        const int index = int(sizelst.size());
        sizelst.push_back(
            {dialog.SizeText(), typed.Width.toDouble(), typed.Height.toDouble(), typed.WidthUnit});
        CB1->insertItem(index, dialog.SizeText());
        return index;
    }

    TBitmap Resampled()
    {
        const TBusyCursor busy;
        const auto hide = qScopeGuard([this] { PB1->hide(); });
        const auto progress = [this](int max, int value) {
            PB1->setVisible(value > 0);
            layout()->activate();
            PB1->setMaximum(max);
            PB1->setValue(value);
        };
        return PrintOf(img, Target(), PB->Frame.topLeft(), {MachineThreads(), progress, progress});
    }

    // Nothing when the user cancels, empty on failure.
    std::optional<QByteArray> Encoded(bool jpeg)
    try {
        const TBitmap print = KeepsSize() ? img : Resampled();
        if (print.Empty())
            return QByteArray();
        if (!jpeg)
            return WriteBmp(print, SpinEdit1->Value());
        TForm11 quality(this, print, SpinEdit1->Value(), 100, false);
        if (ShowDialog(quality) != QDialog::Accepted)
            return {};
        return WriteJpeg(print, quality.Options());
    } catch (const std::bad_alloc&) {
        return QByteArray();
    }

    const TBitmap& img;
    std::vector<TPhotoSizercd> sizelst = PhotoPresets();
    int chosen = 0; // the entry of CB1; one past the sizes keeps the picture's own
    int oldDPI = 0; // for which the best size was chosen
    TCropPreview* PB;
    TSpinEdit* SpinEdit1;
    QComboBox *CB1, *CB2;
    QLabel* Label5;
    QProgressBar* PB1;
};

// File > Save for a photo print
void N428Click(TForm1& main)
{
    main.BeforeCommand();
    TForm2* const document = main.ActiveDocument();
    if (!document)
        return;
    const TBitmap picture = [&] {
        const TBusyCursor busy;
        return OnBackground(*document->qzImg);
    }();
    TForm105 dialog(&main, picture);
    ShowDialog(dialog);
}

const TCommands commands{{"N428Click", N428Click}};
}
}
