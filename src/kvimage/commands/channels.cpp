// Exports the red, green, blue and alpha channels of a layer as pictures, and imports them from pictures.

#include "codecs/bmp.h"
#include "codecs/pictures.h"
#include "commands/mask_commands.h"
#include "docwindow/document_window.h"
#include "filecmd/add_layers.h"
#include "raster/fitted.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "ui/clipboard.h"
#include "ui/dialog.h"
#include "ui/file_dialog.h"

#include <QButtonGroup>
#include <QGroupBox>

namespace kvimage
{
namespace
{
// Channels 0 to 2 are red, green and blue.
constexpr int Alpha = 3;
// Indexed by channel 0 to 2. Alpha has no entry here, so code that takes any channel must branch
// on Alpha before it uses this table.
constexpr uint8_t TPixel::*Members[] = {&TPixel::r, &TPixel::g, &TPixel::b};
const QString ChannelNames[] = {"红色", "绿色", "蓝色", "Alpha"};
const QString BitmapType = "Windows 位图";

// Gives one colour channel as an 8 bit plane of the same size. The channel must be 0 to 2, as it
// goes straight into Members.
TBitmap ChannelOf(const TBitmap& colors, int channel)
{
    TBitmap plane = TBitmap::Raw(colors.Width(), colors.Height(), 8);
    for (int y = 0; y < plane.Height(); ++y)
        for (int x = 0; x < plane.Width(); ++x)
            plane.Row(y)[x] = colors.Pixel(x, y).*Members[channel];
    return plane;
}

// Alpha is stored apart from the colours, in mark8, and is returned as a copy; the other channels
// are picked out of Data.
TBitmap ChannelOf(const TqzLayer& layer, int channel)
{
    return channel == Alpha ? TBitmap(layer.mark8) : ChannelOf(layer.Data, channel);
}

// Copies a plane into a channel. The top left corners meet; what lies outside either of them is left out.
void PutChannel(TBitmap& colors, int channel, const TBitmap& plane)
{
    // A plane of 60 x 200 put into a layer of 100 x 80 changes the 60 x 80 pixels they share. An
    // empty plane shares nothing, so the channel keeps its values.
    const TRect both = Intersection(colors.Box(), plane.Box());
    // For Alpha the target is itself a plane with one byte per pixel. The conditional evaluates
    // just the chosen side, so Members is not read with index 3.
    for (int y = 0; y < both.bottom; ++y)
        for (int x = 0; x < both.right; ++x)
            (channel == Alpha ? colors.Row(y)[x] : colors.Pixels(y)[x].*Members[channel]) = plane.Row(y)[x];
}

QGroupBox* Group(QWidget* parent, const QString& title, std::initializer_list<QWidget*> controls)
{
    auto* const box = new QGroupBox(title, parent);
    // The layout makes the box the parent of its controls. Radio buttons exclude their siblings,
    // so this is what keeps the buttons of two groups from unchecking one another.
    box->setLayout(InRow(controls));
    return box;
}

// ---- Out

// Shows the four channels side by side, and asks where the checked ones go.
class TForm51 : public TDialog
{
public:
    TForm51(QWidget* parent, const TqzLayer& layer) : TDialog(parent, "输出通道"), layer(layer)
    {
        setObjectName("TForm51");
        Body->addWidget(
            Text(this, "Label1", "请选择您要输出的通道(在要输出的通道前的框内打√号，可以选中多个通道):"));
        auto* const grid = new QGridLayout;
        for (int c = 0; c <= Alpha; ++c) {
            checks[c] = Check(this, QString("Ck%1").arg(c + 1),
                              ChannelNames[c] + (c == Alpha ? " 通道" : "通道"), c != Alpha);
            images[c] = Text(this, QString("Image%1").arg(c + 1), {});
            images[c]->setFrameShape(QFrame::StyledPanel);
            images[c]->setAlignment(Qt::AlignCenter);
            images[c]->setFixedSize(Panel.width + 8, Panel.height + 8);
            grid->addWidget(checks[c], 0, c);
            grid->addWidget(images[c], 1, c);
        }
        Body->addLayout(grid);
        // Rb3 and Rb4 need no members: a file is meant when neither Rb1 nor Rb2 is checked, and
        // grey when Rb5 is not. The braces build the first group before the second, so Rb1 already
        // lies in its own box when Rb4 is created checked and does not lose its mark.
        Body->addLayout(InRow({Group(this, "输出至", {Rb1, Rb2, Radio(this, "Rb3", "保存到文件")}),
                               Group(this, "输出样式", {Radio(this, "Rb4", "灰度图像", true), Rb5})}));
        // The signal comes both when Rb5 is checked and when it is unchecked, so this one
        // connection covers both styles. The first pictures have to be drawn by hand.
        connect(Rb5, &QRadioButton::toggled, this, &TForm51::ShowPictures);
        ShowPictures();
    }

    bool ToLayers() const { return Rb1->isChecked(); }

    std::vector<int> Checked() const
    {
        std::vector<int> channels;
        for (int c = 0; c <= Alpha; ++c)
            if (checks[c]->isChecked())
                channels.push_back(c);
        return channels;
    }

    // Used for the previews as well as for the output, so both show the same thing. Alpha has no
    // colour of its own and stays grey whatever the style.
    TBitmap Picture(int channel) const
    {
        TBitmap plane = ChannelOf(layer, channel);
        if (channel == Alpha || !Rb5->isChecked())
            return plane;
        TBitmap colored = TBitmap::Raw(plane.Width(), plane.Height());
        // The two other channels must be 0 for the picture to show the pure colour: a red value of
        // 200 becomes 200, 0, 0.
        colored.Fill(0);
        PutChannel(colored, channel, plane);
        return colored;
    }

private:
    static constexpr TSize Panel{170, 130};

    void ShowPictures()
    {
        for (int c = 0; c <= Alpha; ++c)
            images[c]->setPixmap(QPixmap::fromImage(FittedOnWhite(Picture(c), Panel).View()));
    }

    // Does the clipboard and file output itself, while the dialog is still there to be the parent
    // of messages and file dialogs. New layers are left to O4Click, which asks ToLayers
    // afterwards.
    void accept() override
    {
        const std::vector<int> channels = Checked();
        if (Rb2->isChecked() && channels.size() > 1) {
            ShowError(this, QString("当要输出到剪贴板时，只能选取一个通道，而您同时选取了 %1 "
                                    "个通道，请重新选取您要输出的通道。")
                                .arg(channels.size()));
            // Leaves the dialog open, so that the selection can be corrected.
            return;
        }
        // Slashes in the layer name would be read as folders in the suggested file name: a layer
        // "sky/sea" gives the stem "sky_sea".
        const QString stem = QString(layer.nName).replace('/', '_').replace('\\', '_');
        if (Rb2->isChecked())
            CopyPlainPicture(channels.empty() ? TBitmap() : Picture(channels[0]));
        else if (!ToLayers())
            for (const int c : channels)
                SaveBitmapAs(this, "保存“" + ChannelNames[c] + "通道”至文件", BitmapType,
                             stem + '_' + ChannelNames[c] + "通道.bmp", Picture(c));
        TDialog::accept();
    }

    const TqzLayer& layer;
    QCheckBox* checks[4];
    QLabel* images[4];
    QRadioButton* const Rb1 = Radio(this, "Rb1", "作为新的图层", true);
    QRadioButton* const Rb2 = Radio(this, "Rb2", "剪贴板（只能输出一个通道）");
    QRadioButton* const Rb5 = Radio(this, "Rb5", "保持通道色彩");
};

// Layer > Export channels
void O4Click(TForm1& main)
{
    TForm2* const document = CommandDocument(main);
    if (!document || !CanSetLayerEff(main, document->qzImg->CurrID))
        return;
    const TqzLayer& layer = document->qzImg->CurrentLayer();
    TForm51 dialog(&main, layer);
    // Output to the clipboard or to files is finished by now and does not change the document, so
    // it needs no command and no history.
    if (ShowDialog(dialog) != QDialog::Accepted || !dialog.ToLayers() || dialog.Checked().empty())
        return;
    RunCommand(main, {.Changes = chStack, .Failure = "添加图层失败！"}, [&](TForm2&) {
        for (const int c : dialog.Checked()) {
            if (!AddBitmapToLayer(main, dialog.Picture(c), layer.nName + '_' + ChannelNames[c]))
                return false;
            // One history entry for each channel, made after its layer has been added, so three
            // checked channels give three entries.
            document->AddLayerAddHistory("输出通道", document->qzImg->CurrID);
        }
        return true;
    });
}

// ---- In

// Where the new values of one channel come from.
class TChannelSource : public QFrame
{
public:
    // The target channel, 0 to 3, fixes the object names of the controls. The names must come in
    // the order of the layers in the picture, because Plane uses the chosen row as an index into
    // img.Layers; the last one is chosen at first.
    TChannelSource(QWidget* parent, int target, const QStringList& names)
        : QFrame(parent), Target(Check(this, QString("Ck%1").arg(target + 1),
                                       "输入到当前图层的 " + ChannelNames[target] + "通道:")),
          layers(List(this, QString("Cb%1").arg(target + 1), names, names.size() - 1)),
          path(Edit(this, QString("Edit%1").arg(target + 1))),
          browse(Button(this, QString("BitBtn%1").arg(target + 1), "浏览"))
    {
        // The number of each source's first channel button.
        constexpr int FirstButtons[4][3] = {{1, 4, 7}, {11, 15, 18}, {27, 35, 21}, {31, 38, 24}};
        const char* const captions[] = {"从其它图层导入:", "从剪贴板导入:", "从文件导入:"};
        const char* const colors[] = {"红", "绿", "蓝", "Alpha"};
        setFrameShape(StyledPanel);
        auto* const grid = new QGridLayout(this);
        grid->addWidget(Target, 0, 0, 1, -1);
        // The button ids are the source constants, and below them the channel numbers, so
        // checkedId can be compared or used as an index directly. The names count on by three per
        // target: the file source of target 1 is Rb6.
        for (const int s : {FromLayer, FromClipboard, FromFile}) {
            sources.addButton(
                Radio(this, QString("Rb%1").arg(3 * target + s + 1), captions[s], s == FromLayer), s);
            grid->addWidget(sources.button(s), s + 1, 0);
            if (s != FromClipboard)
                grid->addLayout(s == FromLayer ? InRow({layers}) : InRow({path, browse}), s + 1, 1);
            // Pictures from the clipboard or a file offer red, green and blue; a layer offers
            // Alpha too.
            for (int c = 0; c < (s == FromLayer ? 4 : 3); ++c) {
                // The first target has its layer buttons at 1, 2 and 3, and 4 already starts its
                // clipboard buttons, so its Alpha button takes 10 instead.
                const int number = target == 0 && c == Alpha ? 10 : FirstButtons[target][s] + c;
                // A layer source starts on the channel that is to be filled. The other sources
                // have no Alpha, so for that target 3 % 3 gives 0 and they start on red.
                const bool first = c == (s == FromLayer ? target : target % Alpha);
                channels[s].addButton(Radio(this, QString("RadioButton%1").arg(number), colors[c], first), c);
                grid->addWidget(channels[s].button(c), s + 1, c + 2);
            }
        }
        layers->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        connect(Target, &QCheckBox::toggled, this, &TChannelSource::Enable);
        connect(&sources, &QButtonGroup::idToggled, this, &TChannelSource::Enable);
        connect(browse, &QPushButton::clicked, this, [this] {
            const QString chosen =
                ChooseFile(this, "打开", {{BitmapType, {"bmp"}}}, HasFile() ? path->text() : QString());
            if (!chosen.isEmpty())
                path->setText(chosen);
        });
        Enable();
    }

    // Tells the user what is missing.
    bool IsReady()
    {
        // A target that is not checked counts as ready, whatever its other fields hold. The
        // clipboard is asked again here because its content can change while the dialog is open.
        if (Target->isChecked() && sources.checkedId() == FromClipboard && !ClipboardHasPicture())
            return Refuse(sources.checkedButton(), "剪贴板中此时不包含任何位图数据，请选择其它输入方式。");
        if (Target->isChecked() && sources.checkedId() == FromFile && !HasFile())
            return Refuse(path, "文件 " + path->text() + " 不存在，请重新输入要导入的文件位置。");
        return true;
    }

    // The new values; nothing when they cannot be read. An adjustment layer gives an empty plane.
    std::optional<TBitmap> Plane(const TqzImageVcl& img) const
    {
        const int channel = channels[sources.checkedId()].checkedId();
        if (sources.checkedId() == FromLayer) {
            const TqzLayer& layer = img.Layers[layers->currentIndex()];
            return layer.IsAdjustment() ? TBitmap() : ChannelOf(layer, channel);
        }
        std::optional<TBitmap> picture;
        if (sources.checkedId() == FromFile) {
            // A file that cannot be opened or decoded leaves the picture unset, which ends in
            // nullopt below.
            if (QFile file(path->text());
                file.open(QIODevice::ReadOnly) && (picture = ReadBmp(file.readAll())))
                picture->SetBits(24);
        } else if ((picture = GetBmpFromClipboard1())) {
            picture = OnWhite(std::move(*picture));
        }
        // The colour overload is enough here, since the buttons of these two sources give channels
        // 0 to 2.
        return picture ? std::optional(ChannelOf(*picture, channel)) : std::nullopt;
    }

    QCheckBox* const Target;

private:
    static constexpr int FromLayer = 0, FromClipboard = 1, FromFile = 2;

    bool HasFile() const { return QFileInfo(path->text()).isFile(); }

    void Enable()
    {
        // Checking the file button emits idToggled and so enters Enable again. The nested calls
        // find FromFile checked and pass over this step, so the recursion ends there.
        if (sources.checkedId() == FromClipboard && !ClipboardHasPicture())
            sources.button(FromFile)->setChecked(true);
        const auto used = [this](int s) { return Target->isChecked() && sources.checkedId() == s; };
        for (const int s : {FromLayer, FromClipboard, FromFile}) {
            // The source buttons follow the target's check box, so that another source can be
            // picked, while the fields and channel buttons are enabled for the chosen source
            // alone.
            sources.button(s)->setEnabled(Target->isChecked() &&
                                          (s != FromClipboard || ClipboardHasPicture()));
            for (QAbstractButton* const button : channels[s].buttons())
                button->setEnabled(used(s));
        }
        layers->setEnabled(used(FromLayer));
        path->setEnabled(used(FromFile));
        browse->setEnabled(used(FromFile));
    }

    QComboBox* const layers;
    QLineEdit* const path;
    QPushButton* const browse;
    QButtonGroup sources, channels[3];
};

// A source for each of the four channels.
class TForm52 : public TDialog
{
public:
    TForm52(QWidget* parent, const QStringList& layers) : TDialog(parent, "输入通道")
    {
        setObjectName("TForm52");
        Ok->setObjectName("BitBtn5");
        Cancel->setObjectName("BitBtn6");
        for (int c = 0; c <= Alpha; ++c)
            Body->addWidget(Sources[c] = new TChannelSource(this, c, layers));
    }
    TChannelSource* Sources[4];

private:
    void accept() override
    {
        // Stops at the first source that is not ready, so the user gets one message at a time and
        // the dialog stays open.
        if (std::ranges::all_of(Sources, &TChannelSource::IsReady))
            TDialog::accept();
    }
};

// Layer > Import channels. Those before one that cannot be read are still imported.
void P6Click(TForm1& main)
{
    TForm2* const document = CommandDocument(main);
    if (!document || !CanSetLayerEff(main, document->qzImg->CurrID))
        return;
    TqzImageVcl& img = *document->qzImg;
    TForm52 dialog(&main, LayerNames(img));
    if (ShowDialog(dialog) != QDialog::Accepted)
        return;
    // The planes are read before anything is written. The current layer can thus be its own
    // source: red taken from green and green taken from red swap the two, where writing at once
    // would leave both the same.
    std::map<int, TBitmap> planes;
    for (int c = 0; c <= Alpha; ++c) {
        if (!dialog.Sources[c]->Target->isChecked())
            continue;
        auto plane = dialog.Sources[c]->Plane(img);
        if (!plane) {
            ShowError(&main, c == 0 ? "调入图像出错！" : "载入图像失败！");
            break;
        }
        planes[c] = std::move(*plane);
    }
    // If the first wanted channel could not be read there is nothing to import, and no history
    // entry is made.
    if (!planes.empty())
        RunCommand(main, {}, [&](TForm2&) {
            TqzLayer& layer = img.CurrentLayer();
            document->AddLayerChangeHistory("输入通道", img.CurrID, lpColors | lpAlpha);
            // Alpha goes into mark8 and the others into Data, the same split that ChannelOf reads
            // by. An empty plane from an adjustment layer passes through here without effect.
            for (const auto& [c, plane] : planes)
                PutChannel(c == Alpha ? layer.mark8 : layer.Data, c, plane);
            return true;
        });
}

const TCommands commands{{"O4Click", O4Click}, {"P6Click", P6Click}};
}
}
