// The dialogs that mix, convert or reduce the channels.

#include "adjust/adjust.h"
#include "adjust/grey.h"
#include "codecs/gif.h"
#include "codecs/pictures.h"
#include "filters/frame.h"
#include "ui/content_list.h"

#include <QGroupBox>

namespace kvimage
{
namespace
{
// The channel mixer: each output channel, or grey, as a sum of the source channels and a constant.
class TForm73 : public TFilterDialog
{
public:
    explicit TForm73(TPreviewSession& layer)
        : TFilterDialog(layer, "TForm73", "通道混合器", {pvLive, scSelection, 460'000})
    {
        Rows->Add("Label1", "输出通道:", {Cb1});
        auto* const GroupBox1 = Named(new QGroupBox("源通道", this), "GroupBox1");
        Body->addWidget(GroupBox1);
        auto* const terms = new TRows(GroupBox1);
        terms->setVerticalSpacing(0);
        const char* const captions[][2] = {
            {"Label2", "红色:"}, {"Label4", "绿色:"}, {"Label6", "蓝色:"}, {"Label11", "常数:"}};
        for (int i = 0; i < 4; ++i) {
            if (i > 0)
                terms->Add({}, "+", {})->setAlignment(Qt::AlignCenter);
            sliders[i] = terms->Slider(captions[i][0], captions[i][1], QString("Tb%1").arg(i + 1),
                                       QString("SpinEdit%1").arg(i + 1), {-200, 200, oldv[0][i], 0, "%"});
            // Each change goes into the row of the output on show, so switching outputs loses no
            // setting and DoChange can read all four rows. i is captured by value, since the
            // handler runs after the loop is over.
            connect(sliders[i], &TSliderRow::Changed, this,
                    [=, this] { oldv[Cb1->currentIndex()][i] = sliders[i]->Value(); });
        }
        // Connected only after the loop, because Cb1Click touches all four sliders.
        connect(Cb1, &QComboBox::currentIndexChanged, this, &TForm73::Cb1Click);
        AddButton("BitBtn3", "重置(&R)", [this] {
            Together([this] {
                // oldv is reset before the index changes, as that change runs Cb1Click, which
                // loads from it. The direct call is needed too: setCurrentIndex(0) signals nothing
                // if red is already chosen. Cb1Click calls Together itself, so the calls nest.
                oldv = Defaults;
                Cb1->setCurrentIndex(0);
                Cb1Click();
            });
        });
    }

private:
    // For the outputs red, green, blue and grey: the percentages of red, green, blue and the constant.
    using TMix = std::array<std::array<int, 4>, 4>;
    // Red, green and blue each start as themselves. The grey weights add up to 30 + 59 + 11 = 100,
    // so a pixel with three equal channels keeps its level.
    static constexpr TMix Defaults{{{100, 0, 0, 0}, {0, 100, 0, 0}, {0, 0, 100, 0}, {30, 59, 11, 0}}};

    // Loads the sliders from the chosen output's row. The combo box already has its new index when
    // it signals, so a slider's handler writes each value back into the row it came from.
    void Cb1Click()
    {
        Together([this] {
            for (int i = 0; i < 4; ++i)
                sliders[i]->SetValue(oldv[Cb1->currentIndex()][i]);
        });
    }

    bool DoChange(bool selected) override
    {
        const auto& [r, g, b, grey] = oldv;
        // Entry 3, grey, decides the mode as well as the row on show: only its four numbers count.
        // On the other entries all three colour rows are used, whichever is showing, and the grey
        // row is ignored.
        if (Cb1->currentIndex() == 3)
            return (selected ? TongDaoHunheToGrayWithSelrgn : TongDaoHunheToGray)(
                layer.img, layer.index, grey[0], grey[1], grey[2], grey[3], layer.tmpbmp);
        return (selected ? TongDaoHunheWithSelrgn : TongDaoHunhe)(layer.img, layer.index, r[0], r[1], r[2],
                                                                  r[3], g[0], g[1], g[2], g[3], b[0], b[1],
                                                                  b[2], b[3], layer.tmpbmp);
    }

    QComboBox* const Cb1 = List(this, "Cb1", {"红色", "绿色", "蓝色", "灰度"});
    TSliderRow* sliders[4];
    TMix oldv = Defaults;
};

// Eight rules for turning the layer grey.
class TForm119 : public TFilterDialog
{
public:
    explicit TForm119(TPreviewSession& layer)
        : TFilterDialog(layer, "TForm119", "灰度化", {.PreviewAtStart = true})
    {
        // In the order of TGreyRule, each with the number in its name.
        const std::pair<int, const char*> choices[] = {{5, "加权平均值"}, {1, "最大值"}, {2, "中间值"},
                                                       {3, "最小值"},     {4, "平均值"}, {6, "红色值"},
                                                       {7, "绿色值"},     {8, "蓝色值"}};
        auto* const grid = new QGridLayout;
        // The position in choices becomes the button's id and, in DoChange, the TGreyRule; number
        // only names the widget. So the first entry is rule 0 but RadioButton5, and reordering the
        // list would change what the buttons do. Rule 5 lands in row 5 / 4 = 1, column 5 % 4 = 1.
        for (int rule = 0; const auto& [number, caption] : choices) {
            rules.addButton(Radio(this, QString("RadioButton%1").arg(number), caption, rule == 0), rule);
            grid->addWidget(rules.button(rule), rule / 4, rule % 4);
            ++rule;
        }
        Body->addLayout(grid);
        Body->addSpacing(8);
    }

private:
    bool DoChange(bool selected) override
    {
        return (selected ? DoHuiDuHuaSel : DoHuiDuhua)(layer.img, layer.index, TGreyRule(rules.checkedId()));
    }

    QButtonGroup rules;
};

// One level: the threshold between black and white, or that of an exposure effect.
class TForm22 : public TFilterDialog
{
public:
    using TChange = bool (*)(TqzImageVcl&, int index, uint8_t level);
    // whole and twin have the same type, so swapping them compiles and would apply the change to
    // the wrong area.
    TForm22(TPreviewSession& layer, const QString& caption, TChange whole, TChange twin)
        : TFilterDialog(layer, "TForm22", caption,
                        {.Preview = pvLive, .Scope = scSelection, .PreviewAtStart = true}),
          whole(whole), twin(twin)
    {
        // The labels belong to the black and white command only, which is recognised by its
        // function pointer; a wrapper passed in its place would lose them.
        if (whole == LayerRGBtoBK) {
            Rows->Add({Text(this, "Label2", "大于或等于中间值的像素将被转为白色")});
            Rows->Add({Text(this, "Label3", "小于中间值的像素将被转为黑色")});
        }
    }

private:
    bool DoChange(bool selected) override
    {
        return (selected ? twin : whole)(layer.img, layer.index, TB->Value());
    }

    const TChange whole, twin;
    TSliderRow* const TB = Rows->Slider("Label1", "中间值:", "TB", "SpinEdit1", {0, 255, 128});
};

// The group "通道" with a check box each for red, green and blue.
class TChannelChecks : public QGroupBox
{
public:
    TChannelChecks(QWidget* parent, const QString& suffix) : QGroupBox("通道", parent)
    {
        auto* const row = new QHBoxLayout(this);
        for (const QString color : {"红", "绿", "蓝"}) {
            boxes << Check(this, QString("Ck%1").arg(boxes.size() + 1), color + suffix, true);
            row->addWidget(boxes.last());
        }
    }
    // 0 is red, 1 green, 2 blue; other indexes are out of range.
    bool On(int channel) const { return boxes[channel]->isChecked(); }

private:
    QList<QCheckBox*> boxes;
};

// The channels to invert.
class TForm23 : public TFilterDialog
{
public:
    explicit TForm23(TPreviewSession& layer)
        : TFilterDialog(layer, "TForm23", "反色", {pvOnRequest, scSelection})
    {
        channels->setMinimumWidth(256);
        Body->addWidget(channels);
    }

private:
    bool DoChange(bool selected) override
    {
        return (selected ? LayerToNotRGBWithSelRgn : LayerToNotRGB)(layer.img, layer.index, channels->On(0),
                                                                    channels->On(1), channels->On(2));
    }

    TChannelChecks* const channels = new TChannelChecks(this, {});
};

// Posterize: how many bits the chosen channels keep.
class TForm25 : public TFilterDialog
{
public:
    explicit TForm25(TPreviewSession& layer)
        : TFilterDialog(layer, "TForm25", "招贴画效果", {pvOnRequest, scSelection})
    {
        auto* const box = new QGroupBox("重新取样", this);
        auto* const grid = new QGridLayout(box);
        for (int n = 1; n <= 7; ++n) {
            // The id is the number of bits itself, which DoChange passes on; 4 is checked at the
            // start. The buttons wrap after four: n = 5 gives row 1, column 0.
            bits.addButton(
                Radio(box, QString(n <= 4 ? "RB%1" : "Rb%1").arg(n), QString("%1 位").arg(n), n == 4), n);
            grid->addWidget(bits.button(n), (n - 1) / 4, (n - 1) % 4);
        }
        channels = new TChannelChecks(this, "色");
        Body->addWidget(box);
        Body->addWidget(channels);
    }

private:
    bool DoChange(bool selected) override
    {
        return (selected ? LayerZhaoTieHuaWithSelRgn : LayerZhaoTieHua)(
            layer.img, layer.index, bits.checkedId(), channels->On(0), channels->On(1), channels->On(2));
    }

    QButtonGroup bits;
    TChannelChecks* channels;
};

// The layer in 256 colours, whose table can be exchanged for that of a palette file, index for index.
class TForm93 : public TFilterDialog
{
public:
    explicit TForm93(TPreviewSession& layer)
        : TFilterDialog(layer, "TForm93", "应用256色颜色表", {.Scope = scLayer})
    {
        const TBusyCursor busy;
        own = OptimizedPalette(layer.tmpbmp);
        // The pixels are reduced once. After this only the colour table of indexed changes, so
        // each choice starts from the same indexes, and own is kept to go back to.
        indexed = ReduceColors(layer.tmpbmp, own, true);
        for (const TContentFile& file : ListContent("Palette", {"*.bmp"}, TContentOf::Program))
            Cb->addItem(file.Title(), file.Path);
        Rows->Add("Label1", "颜色表:", {Cb});
        Rows->Add({}, {}, {Pb});
        AddButton("BitBtn3", "存储(&S)...", [] {})->setEnabled(false);
        connect(Cb, &QComboBox::currentIndexChanged, this, &TForm93::CbClick);
        // The first entry is current before the connection exists, so the table has to be drawn by
        // a direct call.
        CbClick();
    }

private:
    void CbClick()
    {
        // Entry 0 is the layer's own table. The other entries carry a file path as their data; if
        // the picture can't be read or has more than 8 bits, the present table stays.
        if (Cb->currentIndex() == 0)
            indexed.SetPalette(own);
        else if (const auto file = ReadPicture(Cb->currentData().toString());
                 file && file->Bitmap.Bits() <= 8)
            indexed.SetPalette(file->Bitmap.Palette());
        // One pixel per colour: index 37 goes to column 5, row 2. Enlarging to 256 by 256 makes
        // each a square of 16, with hard edges because scaled() doesn't smooth by default.
        QImage grid(16, 16, QImage::Format_RGB32);
        for (int i = 0; i < 256; ++i)
            grid.setPixelColor(i % 16, i / 16, QColorOf(indexed.Palette()[i]));
        Pb->setPixmap(QPixmap::fromImage(grid.scaled(256, 256)));
    }

    bool DoChange(bool) override
    {
        // Works on a copy, so indexed keeps its indexes and table for the next choice. The copy is
        // turned into 24 bits and replaces the layer's bitmap outright; the flag for a selection
        // is ignored, matching the scope scLayer.
        TBitmap pixels = indexed;
        pixels.SetBits(24);
        layer.Layer().Data = std::move(pixels);
        return true;
    }

    QComboBox* const Cb = List(this, "Cb", {"自定"});
    QLabel* const Pb = Text(this, "Pb", {});
    TPalette own;
    TBitmap indexed;
};

// Adjust > Channel Mixer
void N345Click(TForm1& main)
{
    RunFilter<TForm73>(main, {.Step = "通道混合",
                              .TextLayer = "当前图层为文字层，必须将其转换为光栅图层后才可以调整它的通道。"});
}

// Effects > Colour Conversion > Enhanced Greyscale
void N471Click(TForm1& main)
{
    RunFilter<TForm119>(main, {.Step = "灰度化", .TextLayer = TextLayerToAdjust});
}

// Effects > Colour Conversion > Black and White
void N161Click(TForm1& main)
{
    // The arguments after the filter go to TForm22 behind the layer: caption, whole, twin.
    RunFilter<TForm22>(main, {"颜色转换"}, "转换为单色", LayerRGBtoBK, LayerRGBToBkWithSelRgn);
}

// Effects > Artistic > Exposure
void N169Click(TForm1& main)
{
    RunFilter<TForm22>(main, {"爆光"}, "爆光", LayerBaoGuang, LayerBaoGuangWithSelRgn);
}

// Effects > Stylize > Overexposure
void N170Click(TForm1& main)
{
    RunFilter<TForm22>(main, {"爆光过度"}, "爆光过度", LayerBaoGuangGuodu, LayerBaoGuangGuoduWithSelRgn);
}

// Effects > Colour Conversion > Invert; Effects > Artistic > Negative
void N165Click(TForm1& main)
{
    RunFilter<TForm23>(main, {"反色"});
}

// Effects > Artistic > Posterize
void N192Click(TForm1& main)
{
    RunFilter<TForm25>(main, {"招贴画"});
}

// Effects > Colour Conversion > Apply 256-Colour Table (hidden)
void N2561Click(TForm1& main)
{
    RunFilter<TForm93>(main, {"应用256色颜色表"});
}

// The handlers are local to this file and are reached through this table, so a new one needs an
// entry here.
const TCommands commands{{"N345Click", N345Click}, {"N471Click", N471Click},  {"N161Click", N161Click},
                         {"N169Click", N169Click}, {"N170Click", N170Click},  {"N165Click", N165Click},
                         {"N192Click", N192Click}, {"N2561Click", N2561Click}};
}
}
