/*
 * Draws the count of pixels at each of 256 levels and lets the user read it off with the mouse.
 * The dialog doesn't know where its pixels come from: its caller passes a function that fills a
 * TZFTRcd for a channel, either from the whole shown picture or from the selected part of the
 * current layer. A change of channel counts again and redraws the chart and the ramp. Mouse events
 * on the chart arrive through an event filter and only read the counts already held.
 */
#include "filters/histogram.h"

#include "adjust/adjust.h"
#include "docwindow/document_window.h"
#include "platform/numbers.h"
#include "shell/main_window.h"
#include "ui/dialog.h"

#include <QMouseEvent>
#include <QRubberBand>

#include <numeric>

namespace kvimage
{
QPixmap HistogramChart(const TZFTRcd& zft, int channel)
{
    TBitmap chart(256, 127);
    DrawZft(chart, zft, channel);
    return QPixmap::fromImage(chart.View().copy());
}

QPixmap ChannelRamp(int channel)
{
    QImage ramp(256, 1, QImage::Format_RGB32);
    for (int level = 0; level < 256; ++level) {
        // Channel 0 feeds the level to all three parts and gives a grey; a colour channel feeds
        // only its own. Channel 2 at level 200 gives (0, 200, 0).
        const auto part = [&](int own) { return channel == 0 || channel == own ? level : 0; };
        ramp.setPixel(level, 0, qRgb(part(1), part(2), part(3)));
    }
    return QPixmap::fromImage(ramp.scaled(256, 15));
}

namespace
{
// The histogram of one channel, with the count of the level or the range under the pointer.
class TForm4 : public TDialog
{
public:
    using TCount = std::function<void(int channel, TZFTRcd& zft)>;

    TForm4(QWidget* parent, const TCount& count) : TDialog(parent, "查看直方图")
    {
        setObjectName("TForm4");
        QComboBox* const CB1 = List(this, "CB1", {"灰度", "红", "绿", "蓝"});
        QLabel *const Image2 = Text(this, "Image2", {}), *const Label2 = Text(this, "Label2", {});
        Body->addLayout(InRow({Text(this, "Label1", "通道:"), CB1}));
        CB1->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
        for (QLabel* part : {Image1, Image2, Label2, Label3, Label4})
            Body->addWidget(part);
        Cancel->hide();
        layout()->setSizeConstraint(QLayout::SetFixedSize);

        Image1->setFixedSize(256, 127);
        Image1->setCursor(Qt::CrossCursor);
        // Without tracking, moves arrive only while a button is held, and the level under a
        // hovering pointer couldn't be shown.
        Image1->setMouseTracking(true);
        Image1->installEventFilter(this);
        const auto show = [=, this](int channel) {
            count(channel, zft);
            Image1->setPixmap(HistogramChart(zft, channel));
            Image2->setPixmap(ChannelRamp(channel));
            Label2->setText(QString("像素总量: %1").arg(zft.AllCnt));
        };
        connect(CB1, &QComboBox::currentIndexChanged, this, show);
        // The list already stands at entry 0, so no signal would draw the first chart.
        show(0);
        CB1->setFocus();
    }

private:
    bool eventFilter(QObject* watched, QEvent* event) override
    {
        const auto* const mouse = dynamic_cast<QMouseEvent*>(event);
        if (watched != Image1 || !mouse)
            return TDialog::eventFilter(watched, event);
        // During a drag the pointer can leave the picture, while the counts are read for levels 0
        // to 255 only.
        const int level = Clamp255(mouse->pos().x());
        // A press anchors the range and shows Shape1. A release hides it, but the labels keep the
        // last range until the pointer moves again.
        if (event->type() != QEvent::MouseMove) {
            lx = level;
            Shape1->setVisible(event->type() != QEvent::MouseButtonRelease);
        }
        if (event->type() != QEvent::MouseButtonRelease)
            ShowLevels(Shape1->isVisible() ? lx : level, level);
        return true;
    }

    void ShowLevels(int from, int to)
    {
        // A drag may run either way: from 40 to 25 covers 25..40, sixteen levels. The end of the
        // sum is exclusive, hence high + 1 below.
        const auto [low, high] = std::minmax(from, to);
        Shape1->setGeometry(low, 0, high - low + 1, Image1->height());
        Label3->setText(Shape1->isVisible() ? QString("色阶: %1..%2").arg(low).arg(high)
                                            : QString("色阶: %1").arg(low));
        Label4->setText(QString("数量: %1").arg(std::accumulate(&zft.Cnt[low], &zft.Cnt[high + 1], 0)));
    }

    QLabel* const Image1 = Text(this, "Image1", {});
    QLabel* const Label3 = Text(this, "Label3", "色阶:");
    QLabel* const Label4 = Text(this, "Label4", "数量:");
    QRubberBand* const Shape1 = Named(new QRubberBand(QRubberBand::Rectangle, Image1), "Shape1");
    TZFTRcd zft;
    int lx = 0; // the level where the drag began
};
}

void ShowPictureHistogram(TForm2& document)
{
    TForm4 dialog(&document.Main,
                  [&](int channel, TZFTRcd& zft) { GetBmpZft(document.qzImg->ShowBmp, channel, zft); });
    ShowDialog(dialog);
}

void ShowLayerHistogram(TForm2& document)
{
    const TqzImageVcl& img = *document.qzImg;
    const TqzLayer& layer = img.CurrentLayer();
    TForm4 dialog(&document.Main, [&](int channel, TZFTRcd& zft) {
        // For an adjustment layer nothing is counted, and zft stays as it was constructed.
        if (!layer.IsAdjustment())
            GetBmpSelrgnZft(img, layer.Data, channel, zft);
    });
    ShowDialog(dialog);
}
}
