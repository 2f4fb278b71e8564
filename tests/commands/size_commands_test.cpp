/*
 * Drives the commands that resize, extend, crop and turn a picture through their menu items and
 * dialogs, then checks the picture that comes out. Run installs the answer for the coming dialog;
 * that answer lets Enter work the controls and then the closing button. State condenses the
 * picture and its layers into one string, taken before a command and compared after a cancel, a
 * refusal or an undo. Expected numbers depend on the size of the shared img, so a test that needs
 * another size opens its own picture first.
 */
#include "commands/layered_test.h"
#include "layerstyle/layer_style.h"
#include "model/selection.h"
#include "platform/settings.h"
#include "support/facts.h"
#include "support/golden.h"
#include "ui/controls.h"

#include <QAction>
#include <QMenu>

namespace
{
using TEntries = std::vector<std::pair<const char*, QString>>;

// A field is typed in, a list chooses by caption, a button is clicked.
void Enter(QDialog& dialog, const TEntries& entries)
{
    for (const auto& [name, text] : entries) {
        // The ASSERT leaves only Enter: the entries after a missing control are skipped, but the
        // test itself runs on.
        QWidget* const control = dialog.findChild<QWidget*>(name);
        ASSERT_TRUE(control) << name;
        if (auto* list = qobject_cast<QComboBox*>(control)) {
            // A list that cannot be edited ignores a caption it does not hold, so the text must
            // match exactly.
            list->setCurrentText(text);
        } else if (auto* button = qobject_cast<QAbstractButton*>(control)) {
            button->click();
        } else {
            // A spin box is no QLineEdit but has one as a child, and the typing goes there.
            auto* const edit = control->inherits("QLineEdit") ? static_cast<QLineEdit*>(control)
                                                              : control->findChild<QLineEdit*>();
            // Clearing and then inserting single characters makes the dialog react at each stage,
            // as it does to real keys: "500" passes through 5 and 50. An empty text leaves the
            // field empty.
            edit->selectAll();
            edit->del();
            for (const QChar typed : text)
                edit->insert(typed);
        }
    }
}

class SizeCommands : public LayeredTest
{
protected:
    // Fills the command's dialog and presses OK, or Cancel. What refuses OK is cancelled too.
    void Run(const QString& item, const TEntries& entries, const char* button = "BitBtn1")
    {
        DialogAnswer = [&](QDialog& dialog) {
            Enter(dialog, entries);
            // Handles what the entries have left in the event queue before the button ends the
            // dialog.
            QCoreApplication::processEvents();
            Enter(dialog, {{button, {}}});
            return dialog.result();
        };
        // Tests change layers and selection directly in img, so the state of the items is brought
        // up to date first.
        main.UpdateMenus();
        main.RunItem(item);
    }
    TSize Canvas() const { return {img->PicWidth, img->PicHeight}; }
    // Names, links and effects are left out; a test about those has to compare them itself.
    QString State() const
    {
        QString state = QString("%1x%2@%3").arg(img->PicWidth).arg(img->PicHeight).arg(img->PicDPI);
        for (const TqzLayer& layer : std::span(img->Layers, img->LayerCount))
            state += QString(" %1,%2 %3 ").arg(layer.lx).arg(layer.ly).arg(layer.nType) +
                     Fingerprint(layer.Data) + Fingerprint(layer.mark8) + Fingerprint(layer.Mark);
        return state;
    }
};
}

TEST_F(SizeCommands, TheFieldsFollowEachOther)
{
    Open({1000, 500});
    // At 100 dots per inch 500 pixels are 5 inches or 12.7 cm, and the height follows with 250
    // pixels or 6.35 cm.
    img->PicDPI = 100;
    const struct
    {
        const char* item;
        // Entries act on what the earlier ones left. At a resolution of 3000, a width of 1001 asks
        // for a height of 500.5, which becomes the even 500, and 1001 / 3000 * 2.54 shows as 0.85.
        // Once CheckBox1 is clicked the pixels are fixed at 1000, so 12.7 cm, or 5 inches, make
        // the resolution 200.
        TEntries typed, shown;
    } cases[] = {
        {"N429", {{"Edit1", "500"}}, {{"Edit2", "250"}, {"Edit4", "12.7"}, {"Edit3", "6.35"}}},
        {"N429", {{"Cb2", "百分比"}, {"Edit2", "12.5"}}, {{"Edit1", "125"}}},
        {"N429", {{"Cb5", "英寸"}, {"Edit3", "2"}}, {{"Edit2", "200"}, {"Edit1", "400"}, {"Edit4", "10.16"}}},
        {"N429", {{"SpinEdit1", "300"}}, {{"Edit1", "3000"}, {"Edit2", "1500"}, {"Edit4", "25.4"}}},
        {"N429", {{"SpinEdit1", "3000"}, {"Edit1", "1001"}}, {{"Edit2", "500"}, {"Edit4", "0.85"}}},
        {"N429",
         {{"Edit1", "7"}, {"CheckBox1", {}}, {"Edit4", "12.7"}},
         {{"SpinEdit1", "200"}, {"Edit1", "1000"}, {"Edit3", "6.35"}}},
        {"N429",
         {{"CheckBox1", {}}, {"Cb4", "百分比"}, {"SpinEdit1", "50"}},
         {{"Edit4", "200"}, {"Edit3", "25.4"}}},
        {"N429", {{"Ck2", {}}, {"Edit1", "20"}}, {{"Edit2", "500"}}},
        {"C4", {{"Cb1", "厘米"}, {"Cb2", "百分比"}, {"Edit1", "2.54"}}, {{"Edit2", "10"}}},
        {"C4", {{"Cb1", "百分比"}, {"Edit1", "."}}, {{"Edit2", "500"}}},
        {"N83", {{"Ck2", {}}, {"Edit1", "100"}, {"Ck2", {}}}, {{"Edit2", "50"}}},
        {"N83", {{"Cb1", "厘米"}, {"SpeedButton2", {}}}, {{"Edit1", "1000"}}},
    };
    for (const auto& c : cases) {
        DialogAnswer = [&](QDialog& dialog) {
            Enter(dialog, c.typed);
            for (const auto& [name, text] : c.shown)
                EXPECT_EQ(dialog.findChild<QWidget*>(name)->property("text").toString().toStdString(),
                          text.toStdString())
                    << &c - cases << name;
            // Rejecting keeps the picture at 1000 x 500, so that every case starts from the same
            // fields.
            return QDialog::Rejected;
        };
        main.RunItem(c.item);
    }
}

TEST_F(SizeCommands, ResamplingRoundsToEvenAndIsUndoneWithItsResolution)
{
    Open({5, 8});
    const QString before = State();
    // Half of 5 is 2.5 and becomes the even 2. The percentage counts from the size before the new
    // resolution, and one undo takes back both.
    Run("N429", {{"SpinEdit1", "300"}, {"Cb1", "百分比"}, {"Edit1", "50"}});
    EXPECT_EQ(Canvas(), (TSize{2, 4}));
    EXPECT_EQ(img->PicDPI, 300);
    document->UnDoHistory();
    EXPECT_EQ(State(), before);

    Open({640, 480});
    RegWriteStr("Application", "SmallZoom", "7");
    main.UpdateMenus();
    main.PopupMenu("N22")->actions()[1]->trigger();
    // 370 * 480 / 640 is 277.5 and ends as 277, so the dialog's rounding to even does not hold for
    // this menu entry.
    EXPECT_EQ(Canvas(), (TSize{370, 277}));
    EXPECT_EQ(img->Layers[0].Width(), 370);
}

TEST_F(SizeCommands, EffectsKeepTheirProportions)
{
    Open({40, 40});
    SetLayerProjection1(*img, 0, 0, 100, 8, -4, 0, 6, clBlack, {});
    SetLayerDrawFrame(*img, 0, 0, 100, 0, 1, clWhite, {});
    TBitmap stripes(12, 1);
    std::fill_n(stripes.Pixels(0), 6, TPixel{});
    SetLayerDesign(*img, 0, 0, 100, stripes);
    // The layer stores each offset less twice the size: 8 with a size of 6 is kept as -4. Adding
    // the margin gives back the offset that has to scale.
    const auto values = [&] {
        const TProjectionRcdEx2& shadow = img->Layers[0].nProjectionset;
        const int margin = 2 * shadow.nSize;
        return std::vector{shadow.nSize, shadow.nLx + margin, shadow.nLy + margin,
                           img->Layers[0].nDrawFrameSet.nSize};
    };
    Run("N429", {{"Cb1", "百分比"}, {"Edit1", "50"}});
    // Half of the frame's 1 would be 0.5, yet it stays 1 and does not vanish.
    EXPECT_EQ(values(), (std::vector{3, 4, -2, 1}));
    // A reference into the layer, so it also shows the tile that the undo brings back.
    const TBitmap& tile = img->Layers[0].nDesignBmp;
    ASSERT_EQ(SizeOf(tile), (TSize{6, 1}));
    // Six black and six white pixels become three of each; 1 and 4 are the middles, away from the
    // border between them.
    EXPECT_EQ(tile.Color(1, 0), clBlack);
    EXPECT_EQ(tile.Color(4, 0), clWhite);
    document->UnDoHistory();
    EXPECT_EQ(values(), (std::vector{6, 8, -4, 1}));
    EXPECT_EQ(SizeOf(tile), (TSize{12, 1}));
}

TEST_F(SizeCommands, ImpossibleSizesChangeNothing)
{
    const QString before = State();
    // The last width exceeds even 64 bits, so it must be refused as well and not wrap round to a
    // size that passes.
    for (const char* item : {"N429", "C4", "N83"})
        for (const auto& [width, message] : {std::pair{"0", "面积为 0"},
                                             {"1.5", "请输入正确的数值"},
                                             {"999999", "失败"},
                                             {"99999999999999999999", "失败"}}) {
            ExpectMessage(message);
            Run(item, {{"Edit1", width}});
            EXPECT_EQ(State(), before) << item << width;
            EXPECT_EQ(Steps(), 0);
        }
    ExpectMessage("请输入正确的数值");
    Run("N429", {{"SpinEdit1", ""}});
    EXPECT_EQ(State(), before);
}

TEST_F(SizeCommands, TheCanvasMovesLayersAndAdjustmentMasksByItsAnchor)
{
    Open({100, 100});
    // The references stay in use across the next Add, the command and the undo, which relies on
    // layers keeping their addresses.
    const TqzLayer& picture = Add("P(9,9)", 10, 10);
    TqzLayer& invert = Add("P(8,8)", 0, 0);
    invert.nType = lkInvert;
    invert.UseMark = true;
    const TBitmap mask = invert.Mark = PictureOf("N(100,100,1)").colors;
    const QString before = State();
    // Ck2 frees the height from the width. Around the centre the content moves by (97 - 100) / 2 =
    // -1, the fraction dropped, and by (110 - 100) / 2 = 5.
    Run("C4", {{"Ck2", {}}, {"Edit1", "97"}, {"Edit2", "110"}, {"RadioButton5", {}}, {"Ck1", {}}});
    EXPECT_EQ((TPoint{picture.lx, picture.ly}), (TPoint{9, 15}));
    EXPECT_EQ(LayerFrame(*img, 0), (TRect{0, 0, 97, 110}));
    EXPECT_EQ(img->Layers[0].mark8.Row(4)[0], 0);
    // The adjustment's mask moves by the same (-1, 5), so its pixel (0, 5) is the old (1, 0). The
    // rows above are new: white in the mask, transparent in layer 0.
    EXPECT_EQ(invert.Mark.Pixel(0, 5), mask.Pixel(1, 0));
    EXPECT_EQ(invert.Mark.Color(0, 4), clWhite);
    document->UnDoHistory();
    document->UnDoHistory();
    EXPECT_EQ(State(), before);
}

TEST_F(SizeCommands, LinkedLayersKeepTheirArrangement)
{
    Add("P(61,41)", 150, 100).nLayerGroup = 1;
    Add("P(100,80)", 10, 20).nLayerGroup = 1;
    const QString before = State();
    // Both layers shrink within their common frame (10,20)-(211,141), whose centre stays. Half of
    // it begins at about (60, 50), and the distance of (140, 80) between the layers becomes (70,
    // 40). The odd size 61 x 41 ends as 30 x 20.
    Run("N83", {{"Edit1", "50"}, {"ComboBox1", "正中心"}});
    EXPECT_EQ(LayerFrame(*img, 2), (TRect{60, 50, 110, 90}));
    EXPECT_EQ(LayerFrame(*img, 1), (TRect{130, 90, 160, 110}));
    document->UnDoHistory();
    EXPECT_EQ(State(), before);
    // With CheckBox1 only the current layer is resized, and its own lower right corner (110, 100)
    // stays in place.
    Run("N83", {{"Edit1", "50"}, {"ComboBox1", "右下角"}, {"CheckBox1", {}}});
    EXPECT_EQ(LayerFrame(*img, 2), (TRect{60, 60, 110, 100}));
    EXPECT_EQ(img->Layers[1].Width(), 61);
}

TEST_F(SizeCommands, QuarterTurnsGoTheirWay)
{
    img->Layers[0].Data.Pixels(0)[0] = {0, 0, 0};
    const QString before = State();
    main.RunItem("N902Click");
    EXPECT_EQ(Canvas(), (TSize{100, 200}));
    // The top left pixel arrives at the bottom left, which is a turn to the left.
    EXPECT_EQ(img->Layers[0].Data.Color(0, 199), clBlack);
    main.RunItem("N901Click");
    EXPECT_EQ(State(), before);
}

TEST_F(SizeCommands, CroppingRemovesLayersOutsideOrFailsWhole)
{
    Add("P(5,5)", 150, 0);
    Add("P(5,5)", 160, 0);
    Add("P(20,20)", 10, 10);
    // The square lies to the right of the picture, so cropping to it would leave nothing.
    SelectSquare(*img, 900, 10, 20);
    ExpectMessage("裁剪图像失败！");
    Run("P7", {});
    EXPECT_EQ(Steps(), 0);
    // Brings the same square to (10, 10). Layers 1 and 2 lie outside it and go, which lowers the
    // current layer's index from 3 to 1; hence it is recognised by its name.
    img->SelRgn.Lx = 10;
    img->Layers[3].nName = "current";
    Add("P(20,20)", 10, 10);
    Choose(3);
    const QString before = State();
    Run("P7", {});
    EXPECT_EQ(Canvas(), (TSize{20, 20}));
    EXPECT_EQ(img->LayerCount, 3);
    EXPECT_EQ(img->CurrentLayer().nName, "current");
    document->UnDoHistory();
    EXPECT_EQ(State(), before);
}

TEST_F(SizeCommands, TurningPreviewsNeverAddUpAndLeaveNoTrace)
{
    TqzLayer& layer = Add("P(30,20)", 5, 5);
    layer.nType = lkLine;
    layer.UseMark = true;
    layer.Mark = PictureOf("N(30,20,1)").colors;
    const QString before = State();
    for (const auto& [item, field] : {std::pair{"N130Click", "Edit1"}, {"N3D1Click", "Edit3"}}) {
        Run(item, {{field, "33"}}, "BitBtn2");
        EXPECT_EQ(State(), before);
        // Typing passes through 9, so a preview built on the one before it would end at 99
        // degrees.
        Run(item, {{field, "90"}}); // after a preview of 9
        const int margin = item == QString("N3D1Click");
        // A quarter turn makes 20 x 30 of 30 x 20 and keeps the corner. The second command adds a
        // pixel on each side and leaves a raster layer.
        EXPECT_EQ(LayerFrame(*img, 1), (TRect{5, 5, 25 + 2 * margin, 35 + 2 * margin}));
        EXPECT_EQ(layer.nType, margin ? lkRaster : lkLine);
        EXPECT_EQ(Steps(), 1);
        document->UnDoHistory();
        EXPECT_EQ(State(), before);
    }
    // A whole turn leaves no step, and neither does the refused turn of an adjustment layer; the
    // last check covers both.
    Run("N25Click", {{"Edit1", "-360"}});
    layer.nType = lkInvert;
    ExpectMessage("旋转图层失败！");
    Run("N903Click", {});
    EXPECT_EQ(Steps(), 0);
}
