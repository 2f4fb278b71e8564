/*
 * Checks the commands that make masks, exchange them with alpha, and carry single channels to
 * layers and files and back. Run drives a command with a short text of button names and values,
 * and file dialogs are answered with paths in a temporary folder. Layers lie away from the canvas
 * origin, so a mix-up of layer and canvas coordinates shows in the numbers.
 */
#include "codecs/bmp.h"
#include "commands/layered_test.h"
#include "platform/files.h"
#include "raster/planes.h"
#include "support/facts.h"
#include "support/golden.h"
#include "ui/clipboard.h"
#include "ui/controls.h"
#include "ui/file_dialog.h"

#include <QTemporaryDir>

namespace
{
class MaskCommands : public LayeredTest
{
protected:
    // A word clicks that button, NAME=VALUE fills a field or list. File dialogs choose `file` with their
    // proposal.
    void Run(const QString& item, const QString& words = {})
    {
        // Words are carried out in order, and a control must be enabled when its turn comes. A
        // button that enables a field therefore has to stand before it, as in "Rb3
        // Edit1=broken.bmp". With an empty `file` the proposed name is kept but its folder is
        // replaced.
        DialogAnswer = [&](QDialog& dialog) {
            if (auto* files = qobject_cast<TFileDialog*>(&dialog)) {
                files->selectFile(
                    folder.filePath(file.isEmpty() ? QFileInfo(files->FileName()).fileName() : file));
                return int(QDialog::Accepted);
            }
            for (const QString& word : words.split(' ', Qt::SkipEmptyParts)) {
                QWidget* const control = dialog.findChild<QWidget*>(word.section('=', 0, 0));
                EXPECT_TRUE(control->isEnabled()) << qPrintable(word);
                const QString value = word.section('=', 1);
                if (auto* spin = qobject_cast<TSpinEdit*>(control))
                    spin->SetValue(value.toInt());
                else if (auto* list = qobject_cast<QComboBox*>(control))
                    list->setCurrentIndex(value.toInt());
                else if (auto* edit = qobject_cast<QLineEdit*>(control))
                    edit->setText(folder.filePath(value));
                else
                    static_cast<QAbstractButton*>(control)->click();
            }
            // The dialog's own accept runs, and the result it leaves is passed on rather than
            // assumed.
            dialog.accept();
            return dialog.result();
        };
        // Tests set masks and layer kinds directly, so the menus are refreshed before each
        // command.
        main.UpdateMenus();
        main.RunItem(item);
    }
    static std::vector<int> Reds(const TBitmap& bitmap, int y = 0)
    {
        std::vector<int> reds;
        for (int x = 0; x < bitmap.Width(); ++x)
            reds.push_back(bitmap.Pixel(x, y).r);
        return reds;
    }

    QTemporaryDir folder;
    QString file;
};
}

TEST_F(MaskCommands, MaskAndAlphaAreExchangedByFourFormulas)
{
    // The mask (10, 200, 60) has the grey 0.299 * 10 + 0.587 * 200 + 0.114 * 60 = 127, which
    // Alpha2 makes the alpha. Alpha4 turns the alpha 200 into a grey mask. Alpha8 multiplies: 200
    // * 200 / 255 = 157. No mask value means that the mask is no longer in use.
    const struct
    {
        const char* item;
        int alpha;
        std::optional<TColor> mask;
    } cases[] = {{"Alpha2", 127, {}},
                 {"Alpha7", 71, {}},
                 {"Alpha4", 255, ColorOf(200, 200, 200)},
                 {"Alpha8", 255, ColorOf(8, 157, 47)}};
    TqzLayer& layer = Add("F(4,4,#102030,200)", 7, 3);
    layer.UseMark = true;
    layer.Mark = PictureOf("F(4,4,#0AC83C,255)").colors;
    for (const auto& c : cases) {
        Run(c.item);
        EXPECT_EQ(layer.mark8.Row(3)[3], c.alpha) << c.item;
        EXPECT_EQ(layer.UseMark ? std::optional(layer.Mark.Color(3, 3)) : std::nullopt, c.mask) << c.item;
        // One exchange takes two steps, so both are undone before the next case.
        ASSERT_EQ(Steps(), 2);
        document->UnDoHistory();
        document->UnDoHistory();
    }
}

TEST_F(MaskCommands, MasksAreMadeInTheFrameOfTheLayer)
{
    Add("F(2,1,#500000,255)", 8, 3);
    TqzLayer& layer = Add("P(4,2)", 7, 3);
    SelectSquare(*img, 9, 0, 20);
    Run("N258");
    // The layer covers canvas columns 7 to 10 and the selection begins at 9, so its last two
    // columns are selected.
    EXPECT_THAT(Reds(layer.Mark), testing::ElementsAre(0, 0, 255, 255));
    EXPECT_EQ(img->SelRgn.nRgn.Width(), 20);
    Run("N256", "Cb1=1");
    // The layer below has red 80 at columns 8 and 9, which are columns 1 and 2 of this one.
    EXPECT_THAT(Reds(layer.Mark), testing::ElementsAre(0, 80, 80, 0));
    Run("N201");
    Run("N223");
    Run("R3");
    Run("N213");
    // The net effect of the four commands is the inverse of the mask: 255 - 80 = 175.
    EXPECT_THAT(Reds(layer.Mark), testing::ElementsAre(255, 175, 175, 255));
    EXPECT_EQ(Steps(), 6);

    layer.nType = lkInvert;
    Run("N256", "Cb1=1");
    // An adjustment layer has its mask in the frame of the canvas, so the red stands at its canvas
    // place.
    EXPECT_EQ(layer.Mark.Box(), (TRect{0, 0, 200, 100}));
    EXPECT_EQ(layer.Mark.Pixel(8, 3).r, 80);
}

TEST_F(MaskCommands, FilesThatFailAreToldAndChangeNothing)
{
    ReplaceFile(folder.filePath(file = "broken.bmp"), "BM12");
    ExpectMessage("载入图像失败！");
    Run("N73");
    ExpectMessage("调入图像出错！");
    Run("P6", "Ck1 Rb3 Edit1=broken.bmp");
    ExpectMessage("不存在");
    Run("P6", "Ck2 Rb6 Edit2=missing.bmp");
    EXPECT_FALSE(img->Layers[0].UseMark);
    EXPECT_EQ(Steps(), 0);
    Run("N47");
    file = "no/folder.bmp";
    ExpectMessage("保存文件失败！");
    Run("N188");
}

TEST_F(MaskCommands, BandsAndWeaveAreExact)
{
    TqzLayer& layer = Add("F(12,12,#FF0000,255)", 7, 3);
    const QString small = "SpinEdit1=1 SpinEdit2=3 SpinEdit3=1 SpinEdit4=3";
    // The pattern repeats after 1 + 3 + 1 + 3 = 8 pixels.
    const std::vector weave{0, 249, 249, 249, 203, 249, 249, 204, 0, 249, 249, 249};
    Run("N228", small);
    EXPECT_EQ(Reds(layer.Mark), weave);
    Run("N504", small);
    EXPECT_EQ(Reds(layer.Data), weave);
    Run("N224", "Rb2 SpinEdit1=5");
    // Five steps of 255 / 5 = 51, then the ramp starts again.
    EXPECT_EQ(Reds(layer.Mark, 7), (std::vector{51, 102, 153, 204, 255, 51, 102, 153, 204, 255, 51, 102}));
    for (const auto& [value, grey] : {std::pair{0, 0}, {10000, 240}}) {
        Run("N228", QString("SpinEdit1=%1 SpinEdit2=%1 SpinEdit3=%1 SpinEdit4=%1").arg(value));
        EXPECT_THAT(Reds(layer.Mark), testing::Each(grey));
    }
}

TEST_F(MaskCommands, ChannelsGoOutAndComeBack)
{
    TqzLayer& layer = Add("N(13,9,1)", 7, 3);
    layer.nName = "a/b";
    const auto planes = [&] { return Fingerprint(Joined(layer.Data, layer.mark8, 1)); };
    // Filling with 9 makes a channel that is not brought back change the fingerprint.
    const auto wipe = [&] {
        layer.Data.Fill(9);
        layer.mark8.Fill(9);
        Choose(1);
    };
    const QString before = planes();
    Run("O4", "Ck4 Rb3");
    ExpectMessage("选取了 3 个通道");
    Run("O4", "Rb2");
    // The first three channels start out chosen, so clicking all four boxes leaves the alpha
    // alone. Rb2 takes one channel and refuses the three of the run before.
    Run("O4", "Ck1 Ck2 Ck3 Ck4 Rb2");
    Run("O4", "Ck4 Rb5");
    ASSERT_EQ(img->LayerCount, 6);
    EXPECT_EQ(img->Layers[3].Data.Color(2, 2), ColorOf(0, layer.Data.Pixel(2, 2).g, 0));
    wipe();
    // Colours come from the layers just made, 2 to 4, and the alpha from where Rb2 sent it.
    Run("P6", "Ck1 Cb1=2 Ck2 Cb2=3 Ck3 Cb3=4 Ck4 Rb11");
    EXPECT_EQ(planes(), before);
    wipe();
    // The slash in the layer name became an underscore in the file names.
    Run("P6", "Ck1 Rb3 Edit1=a_b_红色通道.bmp Ck2 Rb6 Edit2=a_b_绿色通道.bmp Ck3 Rb9 Edit3=a_b_蓝色通道.bmp "
              "Ck4 Rb12 Edit4=a_b_Alpha通道.bmp");
    EXPECT_EQ(planes(), before);

    const TPixel old = layer.Data.Pixel(1, 1);
    // Red and green are swapped within one layer, so both must be read before either is written;
    // otherwise green would get its own old value back.
    Run("P6", "Ck1 Cb1=1 RadioButton2 Ck2 Cb2=1 RadioButton11");
    EXPECT_EQ(layer.Data.Color(1, 1), ColorOf(old.g, old.r, old.b));
}
