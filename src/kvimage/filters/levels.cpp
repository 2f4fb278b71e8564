// The levels dialog and automatic levels.

#include "adjust/adjust.h"
#include "filters/adjustment_layers.h"
#include "filters/frame.h"
#include "filters/histogram.h"
#include "model/adjustments.h"
#include "platform/numbers.h"
#include "platform/settings.h"

#include <QMouseEvent>
#include <QPainter>

namespace kvimage
{
namespace
{
// Lays out the three sets of five as one long argument list: black, middle, white, output black
// and output white for red, then for green, then for blue. A flag in channels is false for a
// colour that is to stay as it is.
bool SetLevels(TqzImageVcl& img, int index, const TBitmap& source, const TChannelLevels& levels,
               bool selected, std::array<bool, 3> channels = {true, true, true})
{
    const auto& [r, g, b] = levels;
    return (selected ? SetLayerZFTWithSelrgn1 : SetLayerZFT1)(
        img, index, r[0], r[1], r[2], r[3], r[4], g[0], g[1], g[2], g[3], g[4], b[0], b[1], b[2], b[3], b[4],
        channels[0], channels[1], channels[2], source);
}

// A triangle under a scale. It is dragged between two levels and gives its edit the new one at the release.
class TMarker : public QWidget
{
public:
    static constexpr int Half = 4;

    TMarker(QWidget* parent, const QString& name, const QColor& color, TSpinEdit* edit)
        : QWidget(parent), color(color), edit(edit)
    {
        setObjectName(name);
        setFixedSize(2 * Half + 1, 12);
        setCursor(Qt::SizeHorCursor);
        connect(edit, &TSpinEdit::Changed, this, &TMarker::Follow);
        Follow();
    }

    // The marker's x within the scale is its level. Its tip lies Half to the right of x, which
    // equals the margin of the scale, so level 0 points at the first pixel of the bar and level
    // 255 at the last.
    int Level() const { return x(); }
    std::function<std::pair<int, int>()> Limits;

private:
    void Follow()
    {
        if (!edit->Empty())
            move(edit->Value(), 4);
    }
    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setBrush(color);
        painter.drawPolygon(QPolygonF{{Half + 0.5, 0.5}, {2 * Half + 0.5, 11.5}, {0.5, 11.5}});
    }
    void mousePressEvent(QMouseEvent* event) override
    {
        grip = event->pos().x();
        edit->setFocus();
    }
    void mouseMoveEvent(QMouseEvent* event) override
    {
        // The event's position is relative to the marker, which itself moves. At level 100,
        // gripped at 3 and now pulled to 10, it goes to 107. Clamp255 is needed on top of the
        // limits: with black at 255, white would get the range 256 to 255.
        const auto [low, high] = Limits();
        move(Clamp255(Clamp(Level() + event->pos().x() - grip, low, high)), y());
    }
    void mouseReleaseEvent(QMouseEvent*) override
    {
        // The edit is told only at the release, so a whole drag sets it once. Follow then puts the
        // marker at the value that the edit really holds.
        edit->SetValue(Level());
        Follow();
    }

    const QColor color;
    TSpinEdit* const edit;
    int grip = 0;
};

// The levels 0 to 255 between two margins for the markers. A press sets the edit that has the focus.
class TScale : public QWidget
{
public:
    TScale(QWidget* parent, const QString& name, const QList<TSpinEdit*>& edits)
        : QWidget(parent), edits(edits)
    {
        setObjectName(name);
        setFixedSize(256 + 2 * TMarker::Half, 17);
    }

private:
    void paintEvent(QPaintEvent*) override
    {
        QPainter(this).fillRect(TMarker::Half, 1, 256, 3, palette().color(QPalette::Mid));
    }
    void mousePressEvent(QMouseEvent* event) override
    {
        // With the focus elsewhere indexOf gives -1, and value() falls back to the first edit of
        // this scale. A press at x 104 sets level 100, the margin being 4.
        TSpinEdit* const edit = edits.value(edits.indexOf(window()->focusWidget()), edits.first());
        edit->setFocus();
        edit->SetValue(event->pos().x() - TMarker::Half);
    }

    const QList<TSpinEdit*> edits;
};

// The histogram with input black, middle and white below it, and output black and white.
class TForm56 : public TFilterDialog
{
public:
    explicit TForm56(TPreviewSession& layer) : TFilterDialog(layer, "TForm56", "色阶 (直方图调整）")
    {
        MakeControls();
        // Load must come before ShowChannel, which reads the chosen channel, the levels and the
        // picture below that Load sets.
        if (layer.IsAdjustment())
            Load(LevelsSetOf(layer.Layer()));
        ShowChannel();
        for (const TLevel level : {lvBlack, lvMiddle, lvWhite, lvOutBlack, lvOutWhite})
            connect(edits[level], &TSpinEdit::Changed, this, [=, this] { Typed(level); });
        connect(Cb1, &QComboBox::currentIndexChanged, this, [this] {
            // A change of channel drops the common levels, while the three single channels keep
            // theirs.
            all = NeutralLevels;
            ShowChannel();
        });
        AddButton("BitBtn3", "重置(&R)", [this] {
            all = NeutralLevels;
            each.fill(NeutralLevels);
            ShowLevels();
        });
    }

private:
    void MakeControls()
    {
        Cb1 = List(this, "Cb1", {"RGB  （显示的是亮度直方图）", "红色通道", "绿色通道", "蓝色通道"});
        for (const TLevel level : {lvBlack, lvMiddle, lvWhite, lvOutBlack, lvOutWhite}) {
            // Black starts at 0, the middle at 1 and white at 2, which leaves room for the ones
            // before them. The output edits both go down to 0.
            const int lowest = level <= lvWhite ? level : 0;
            edits << Spin(this, QString("SpinEdit%1").arg(level + 1), lowest, 255, NeutralLevels[level]);
        }
        auto* const input = new TScale(this, "Image2", edits.first(3));
        auto* const output = new TScale(this, "Image3", edits.last(2));
        auto* const Bk1 = new TMarker(input, "Bk1", Qt::black, edits[lvBlack]);
        auto* const Wl1 = new TMarker(input, "Wl1", Qt::white, edits[lvWhite]);
        auto* const HD1 = new TMarker(input, "HD1", Qt::gray, edits[lvMiddle]);
        auto* const Bk2 = new TMarker(output, "Bk2", Qt::black, edits[lvOutBlack]);
        auto* const Wl2 = new TMarker(output, "Wl2", Qt::white, edits[lvOutWhite]);
        // The limits read the neighbours' places at the time of the drag. The middle may touch
        // black or white, but those two stay at least one level apart. This holds for dragging
        // alone: typed values can cross, and MeasureMiddle allows for that.
        HD1->Limits = [=] { return std::pair(Bk1->Level(), Wl1->Level()); };
        for (const auto& [dark, light] : {std::pair(Bk1, Wl1), std::pair(Bk2, Wl2)}) {
            dark->Limits = [light] { return std::pair(0, light->Level() - 1); };
            light->Limits = [dark] { return std::pair(dark->Level() + 1, 255); };
        }

        const auto addChart = [this](QLabel* picture, TScale* scale) {
            auto* chart = new QWidget(this);
            auto* column = new QVBoxLayout(chart);
            column->setContentsMargins({});
            column->setSpacing(0);
            column->addWidget(picture, 0, Qt::AlignHCenter);
            column->addWidget(scale);
            Rows->Add({}, {}, {chart});
        };
        Rows->Add("Label1", "通道:", {Cb1});
        addChart(Image1, input);
        Rows->Add("Label2", "输入色阶:", {edits[lvBlack], edits[lvMiddle], edits[lvWhite]});
        addChart(Image6, output);
        Rows->Add("Label3", "输出色阶:", {edits[lvOutBlack], edits[lvOutWhite]});
        ScopeLabel->setText("应用范围:");
        Rb2->setText("当前图层选定的区域");
    }

    TLevels& Shown() { return Cb1->currentIndex() == 0 ? all : each[Cb1->currentIndex() - 1]; }

    void ShowChannel()
    {
        const int channel = Cb1->currentIndex();
        TZFTRcd zft;
        // The chart counts the pixels that the levels start from, not the result, so it needs no
        // redrawing when a level changes.
        GetBmpSelrgnZft(layer.img, layer.IsAdjustment() ? below : layer.tmpbmp, channel, zft);
        Image1->setPixmap(HistogramChart(zft, channel));
        Image6->setPixmap(ChannelRamp(channel));
        ShowLevels();
    }

    void ShowLevels()
    {
        Together([this] {
            // Typed ignores the edits while they are filled, or a new black could shift the middle
            // before white is in. Each value is read back, so that the stored level is the one its
            // edit holds.
            const QScopedValueRollback quiet(CanNotCalc, true);
            for (const TLevel level : {lvBlack, lvMiddle, lvWhite, lvOutBlack, lvOutWhite}) {
                edits[level]->SetValue(Shown()[level]);
                Shown()[level] = edits[level]->Value();
            }
            MeasureMiddle();
        });
    }

    // The middle keeps its relative place when black or white moves.
    void Typed(TLevel level)
    {
        if (CanNotCalc || edits[level]->Empty())
            return;
        TLevels& now = Shown();
        now[level] = edits[level]->Value();
        if (level == lvMiddle)
            MeasureMiddle();
        else if (level == lvBlack || level == lvWhite)
            edits[lvMiddle]->SetValue(Round(now[lvBlack] + (now[lvWhite] - now[lvBlack]) * bhvbl));
    }

    void MeasureMiddle()
    {
        // Black 0, middle 128 and white 255 give 0.502. If black then becomes 55, Typed sets the
        // middle to 55 + 200 * 0.502, rounded to 155. With white at or below black the last place
        // is kept, which also avoids a division by zero.
        if (const TLevels& now = Shown(); now[lvWhite] > now[lvBlack])
            bhvbl = double(now[lvMiddle] - now[lvBlack]) / (now[lvWhite] - now[lvBlack]);
    }

    bool DoChange(bool selected) override
    {
        // The RGB entry applies the common levels to all three colours. Any other entry applies
        // all three single sets, also those of the channels not shown, and leaves the common one
        // out.
        return SetLevels(layer.img, layer.index, layer.tmpbmp,
                         Cb1->currentIndex() == 0 ? TChannelLevels{all, all, all} : each, selected);
    }

    void Load(const TLevelsSet& stored)
    {
        below = layer.PictureBelow();
        Cb1->setCurrentIndex(stored.Channel);
        all = stored.All;
        each = stored.Each;
        // Only the shown set passes through the edits, so the single channels are brought into 0
        // to 255 here: a stored 300 becomes 44.
        for (TLevels& levels : each)
            for (int& level : levels)
                level &= 255;
    }

    void Store(TqzLayer& settings) override { SetLevelsSet(settings, {Cb1->currentIndex(), all, each}); }

    QComboBox* Cb1;
    QList<TSpinEdit*> edits;
    QLabel *const Image1 = Text(this, "Image1", {}), *const Image6 = Text(this, "Image6", {});
    TLevels all = NeutralLevels;
    TChannelLevels each{NeutralLevels, NeutralLevels, NeutralLevels};
    double bhvbl = 128 / 255.0; // the middle's place between black (0) and white (1)
    bool CanNotCalc = false;    // the edits are being loaded
    TBitmap below;
};

// Black and white cut off a share of the pixels at either end, which the settings give in thousandths.
TLevels AutomaticLevels(const TqzImageVcl& img, int index, int channel)
{
    TZFTRcd zft;
    GetBmpSelrgnZft(img, img.Layers[index].Data, channel, zft);
    const auto limit = [&](const char* setting, int start, int step) {
        // With the default of 20 and 10000 counted pixels, the cut is 200. If levels 0 and 1 hold
        // 150 and 80, the sum reaches 230 at level 1, which becomes black; white is found likewise
        // from 255 down. With nothing counted the cut is 0, and the start is returned at once.
        const int cut = Round(zft.AllCnt * (Setting("Option", setting, 20) / 1000.0));
        for (int level = start, sum = 0; level >= 0 && level <= 255; level += step)
            if ((sum += zft.Cnt[level]) >= cut)
                return level;
        return start;
    };
    const int black = limit("AutoLevelsLow", 0, 1), white = limit("AutoLevelsHigh", 255, -1);
    // The middle is halfway by integer division: black 10 and white 245 give 127.
    return {black, black + (white - black) / 2, white, 0, 255};
}

// A flat channel has nothing to spread and stays as it is.
bool Spread(TqzImageVcl& img, int index, const TChannelLevels& levels)
{
    // If all pixels have level 90, black and white are both 90 and the channel is left out. Large
    // cuts can even put black above white, which is left out too.
    const auto wide = [&](int channel) { return levels[channel][lvWhite] > levels[channel][lvBlack]; };
    return SetLevels(img, index, img.Layers[index].Data, levels, img.SelRgn.nSeled,
                     {wide(0), wide(1), wide(2)});
}

bool SpreadLuminance(TqzImageVcl& img, int index)
{
    // One set of limits from the grey histogram serves all three colours, so they are stretched
    // alike. SpreadChannels measures each colour by itself and can shift the balance between them.
    const TLevels all = AutomaticLevels(img, index, 0);
    return Spread(img, index, {all, all, all});
}

bool SpreadChannels(TqzImageVcl& img, int index)
{
    return Spread(
        img, index,
        {AutomaticLevels(img, index, 1), AutomaticLevels(img, index, 2), AutomaticLevels(img, index, 3)});
}

// Adjust > Levels
void N269Click(TForm1& main)
{
    RunFilter<TForm56>(main, {.Step = "色阶", .TextLayer = TextLayerToAdjustRGB});
}

const TCommands commands{{"N269Click", N269Click},
                         // Adjust > Auto Levels by Luminance, by Channel
                         {"N270Click", DirectFilter({"色阶"}, SpreadLuminance)},
                         {"N271Click", DirectFilter({"色阶"}, SpreadChannels)}};
}

bool ResetZFTLayer(TForm2& document)
{
    return RunAdjustment<TForm56>(document);
}
}
