/*
 * Runs the layer commands on a small document and checks the stack, the pixels, the history and
 * the layer list. A test chooses a layer, runs a menu item by name and compares the layer names
 * from the bottom up, so one string shows order, additions and removals together. Questions have
 * to be announced with ExpectMessage, and dialogs given an answer through DialogAnswer, before the
 * item that opens them is run. Several tests also undo and redo, to show that a command is
 * recorded as a step and restores what it changed.
 */
#include "commands/layer_commands.h"
#include "docwindow/document_window.h"
#include "platform/files.h"
#include "shell/commands.h"
#include "shell/layers_palette.h"
#include "shell/main_window.h"
#include "support/window_test.h"
#include "ui/controls.h"
#include "ui/file_dialog.h"
#include "ui/message.h"

#include <QAction>
#include <QMenu>
#include <QTemporaryDir>
#include <QTreeWidget>
#include <gmock/gmock.h>

using namespace kvimage;
using testing::ElementsAre;

namespace
{
// Layers a (white), b, c, d of one colour each.
class LayerCommands : public WindowTest
{
protected:
    // Each picture goes in above the current layer, which gives a|b|c|d. The three are 4 by 4 and
    // their red is the character code of their name, so a pixel tells which layer it came from.
    LayerCommands() : WindowTest({20, 10})
    {
        img->Layers[0].nName = "a";
        for (const char* name : {"b", "c", "d"}) {
            TBitmap picture(4, 4);
            picture.FillColor(ColorOf(name[0], 0, 0));
            main.InsertLayerFromBitmap(img->CurrID, picture, name, false);
        }
        // Building the stack must not count as a change, or the later checks of this flag would
        // prove nothing.
        document->docchanged = false;
    }

    // From the bottom up.
    std::string Names() const
    {
        QStringList names;
        for (int i = 0; i < img->LayerCount; ++i)
            names << img->Layers[i].nName;
        return names.join('|').toStdString();
    }
    QTreeWidget& List() const { return *main.LayersPalette().findChild<QTreeWidget*>("Lv"); }
};
}

TEST_F(LayerCommands, ChangeTheOrder)
{
    Choose(1);
    main.RunItem("U3");
    EXPECT_EQ(Names(), "a|c|b|d");
    EXPECT_EQ(img->CurrID, 2);
    main.RunItem("W3");
    main.RunItem("W3");
    // Moving down twice takes b from index 2 to 0, where the command is switched off.
    EXPECT_EQ(Names(), "b|a|c|d");
    EXPECT_FALSE(main.Item("W3")->isEnabled());
    EXPECT_TRUE(document->docchanged);
    EXPECT_EQ(List().topLevelItemCount(), 4);
}

TEST_F(LayerCommands, DeleteWhatIsSelected)
{
    Choose(3);
    ExpectMessage("确定要删除当前图层吗？", QMessageBox::Yes);
    main.RunItem("D4");
    EXPECT_EQ(Names(), "a|b|c");
    // Rows 0 and 2 are the two ends of a list of three, so b is left whichever way the list runs.
    List().topLevelItem(0)->setSelected(true);
    List().topLevelItem(2)->setSelected(true);
    ExpectMessage("确定要删除所有选中的 2 个图层吗？", QMessageBox::Yes);
    main.RunItem("D4");
    EXPECT_EQ(Names(), "b");
    EXPECT_EQ(img->CurrID, 0);
    document->UnDoHistory();
    EXPECT_EQ(Names(), "a|b|c");
    document->ReDoHistory();
    // The single remaining layer cannot be removed, even when the call bypasses the disabled menu
    // item.
    ExpectMessage("不能移除背景图层！", QMessageBox::Yes);
    main.RemoveLayerAL(0);
    EXPECT_EQ(Names(), "b");
    EXPECT_FALSE(main.Item("D4")->isEnabled());
}

TEST_F(LayerCommands, MergeWhatShows)
{
    Choose(2);
    main.RunItem("N61");
    // The lower layer of the pair keeps its name and place, while c covers its pixels.
    EXPECT_EQ(Names(), "a|b|d");
    EXPECT_EQ(img->CurrID, 1);
    EXPECT_EQ(img->Layers[1].Data.Color(0, 0), ColorOf('c', 0, 0));

    img->Layers[1].nShow = false;
    main.RunItem("N62");
    // The hidden b takes no part: d is merged down into a, and b stays as it was.
    EXPECT_EQ(Names(), "a|b");
    EXPECT_EQ(img->Layers[0].Data.Color(0, 0), ColorOf('d', 0, 0));

    // Merging all drops a hidden adjustment.
    main.RunItem("N482");
    EXPECT_EQ(Names(), "a|反色调整 1|b");
    // This corner lies outside the 4 by 4 layers, so it shows the white of a, inverted.
    EXPECT_EQ(img->ShowBmp.Color(19, 9), clBlack);
    ExpectMessage("当前图层是“调整图层”");
    EXPECT_FALSE(CanSetLayerEff(main, 1));
    EXPECT_TRUE(CanSetLayerEff(main, 0));
    img->Layers[1].nShow = false;
    main.RunItem("N63");
    EXPECT_EQ(Names(), "a");
    EXPECT_EQ(img->ShowBmp.Color(19, 9), clWhite);
    EXPECT_EQ(img->ShowBmp.Color(0, 0), ColorOf('d', 0, 0));

    img->Layers[0].nType = lkRoundRect;
    main.RunItem("N482");
    // An adjustment merged into a shape changes its pixels, so the shape has to become a raster
    // layer.
    main.RunItem("N61");
    EXPECT_EQ(img->Layers[0].nType, lkRaster);
}

TEST_F(LayerCommands, AddCopies)
{
    Choose(1);
    main.RunItem("N330");
    EXPECT_EQ(Names(), "a|b|复本 b|c|d");
    img->Layers[0].nShow = false;
    main.RunItem("N519");
    EXPECT_EQ(Names(), "a|b|复本 b|盖印图层|c|d");
    // With a hidden nothing covers this corner, so the stamped layer is clear there. It still
    // spans the whole canvas and includes d, which lies above the current layer.
    EXPECT_EQ(img->Layers[3].mark8.Row(9)[19], 0);
    EXPECT_EQ(img->Layers[3].Data.Color(0, 0), ColorOf('d', 0, 0));
    img->Layers[3].nType = lkText;
    // The kind was set directly, so the menus have to be brought up to date before the item is
    // run.
    main.UpdateMenus();
    main.RunItem("N115");
    EXPECT_EQ(img->Layers[3].nType, lkRaster);
}

TEST_F(LayerCommands, AskForANewLayer)
{
    Choose(1);
    img->Layers[1].lx = 7;
    img->SelRgn.nSeled = true;
    img->SelRgn.nRgn = TBitmap(9, 3, 8);
    img->SelRgn.Ly = 2;
    const char* pressed = "Button3";
    DialogAnswer = [&](QDialog& dialog) {
        const auto spin = [&](const char* name) { return dialog.findChild<TSpinEdit*>(name); };
        // The proposals are the width or height and the left edge of the current layer b. They
        // hold for the second run too because layer 1 is chosen again.
        EXPECT_EQ(spin("SpinEdit2")->Value(), 4);
        EXPECT_EQ(spin("SpinEdit4")->Value(), 7);
        dialog.findChild<QLineEdit*>("Edit1")->setText("");
        dialog.findChild<QComboBox*>("CB1")->setCurrentIndex(2);
        spin("SpinEdit1")->SetValue(40);
        dialog.findChild<QPushButton*>(pressed)->click();
        return int(QDialog::Accepted);
    };
    main.RunItem("N42");
    // An empty name is accepted and kept.
    EXPECT_EQ(Names(), "a|b||c|d");
    const TqzLayer& layer = img->Layers[2];
    EXPECT_EQ(layer.mark8.Row(3)[3], 0);
    EXPECT_EQ(layer.AC, 2);
    EXPECT_EQ(layer.Transparency, 0.4);
    EXPECT_EQ(layer.lx, 7);

    pressed = "Button4";
    Choose(1);
    main.RunItem("N42");
    // This button takes the frame of the selection instead: 9 by 3 at (0, 2).
    EXPECT_EQ(layer.Data.Box().Moved(layer.lx, layer.ly), (TRect{0, 2, 9, 5}));
}

TEST_F(LayerCommands, AreOneStepEach)
{
    // Of the items below, deleting is the one that asks this question; the dialog answer serves
    // those that open a dialog.
    ExpectMessage("确定要删除当前图层吗？", QMessageBox::Yes);
    DialogAnswer = [](QDialog&) { return int(QDialog::Accepted); };
    const std::string before = Names();
    for (const char* item : {"N42", "N482", "D4", "N330", "U3", "W3", "N61", "N62", "N63", "N519"}) {
        Choose(2);
        main.RunItem(item);
        const std::string after = Names();
        EXPECT_NE(after, before) << item;
        document->UnDoHistory();
        EXPECT_EQ(Names(), before) << item;
        document->ReDoHistory();
        EXPECT_EQ(Names(), after) << item;
        document->UnDoHistory();
        // The list must follow the undo as well as the image does.
        EXPECT_EQ(List().topLevelItemCount(), 4) << item;
    }
}

TEST_F(LayerCommands, ConvertingATextIsAStep)
{
    img->Layers[1].nType = lkText;
    Choose(1);
    main.RunItem("N115");
    EXPECT_EQ(img->Layers[1].nType, lkRaster);
    document->UnDoHistory();
    EXPECT_EQ(img->Layers[1].nType, lkText);
}

TEST_F(LayerCommands, AlignToTheLayerBelowAndToTheCanvas)
{
    img->SetLayerImage(2, TBitmap(9, 7));
    img->MoveLayer(1, 10, 20, false);
    img->MoveLayer(2, 50, 60, false);
    const TqzLayer& layer = img->Layers[2];
    // A 9 by 7 layer at (50, 60) is aligned first to the 4 by 4 layer at (10, 20), then to the 20
    // by 10 canvas. Right edges meet at 14 - 9 = 5. Centres use whole numbers cut towards zero: 10
    // + (4 - 9) / 2 = 8 and 20 + (4 - 7) / 2 = 19.
    const std::pair<const char*, TPoint> places[] = {
        {"N51", {10, 60}}, {"N53", {8, 60}},  {"N52", {5, 60}}, {"N55", {50, 20}}, {"N57", {50, 19}},
        {"N56", {50, 17}}, {"N466", {8, 19}}, {"N75", {0, 60}}, {"N76", {5, 60}},  {"N77", {11, 60}},
        {"N79", {50, 0}},  {"N80", {50, 1}},  {"N81", {50, 3}}, {"N468", {5, 1}},
    };
    Choose(2);
    for (const auto& [item, place] : places) {
        main.RunItem(item);
        document->UnDoHistory();
        EXPECT_EQ((TPoint{layer.lx, layer.ly}), (TPoint{50, 60})) << item;
        document->ReDoHistory();
        EXPECT_EQ((TPoint{layer.lx, layer.ly}), place) << item;
        document->UnDoHistory();
    }
    main.RunItem("N75");
    main.RunItem("N79");
    // Two moves in a row are folded into one step.
    EXPECT_EQ(Steps(), 1);

    main.RunItem("N482");
    main.RunItem("N77");
    main.RunItem("N523");
    // The second step is the new adjustment layer; aligning or trimming it records nothing.
    EXPECT_EQ(Steps(), 2);
    Choose(4);
    main.RunItem("N52");
    // The layer below is an adjustment, so the canvas serves as the frame: 20 - 4 = 16.
    EXPECT_EQ(img->Layers[4].lx, 16);
}

TEST_F(LayerCommands, TrimALayerWithItsMask)
{
    Choose(1);
    TqzLayer& layer = img->Layers[1];
    img->SetMarkBmp(1, TBitmap(4, 4));
    layer.mark8.Fill(0);
    layer.mark8.Row(1)[2] = 1;
    main.RunItem("N523");
    // One visible pixel is left, at (2, 1), and the mask is cut to the same frame as the picture.
    EXPECT_EQ(layer.Mark.Box().Moved(layer.lx, layer.ly), (TRect{2, 1, 3, 2}));
    document->UnDoHistory();
    EXPECT_EQ(layer.Mark.Box().Moved(layer.lx, layer.ly), (TRect{0, 0, 4, 4}));
    EXPECT_EQ(layer.Width(), 4);
}

TEST_F(LayerCommands, CarryAStyleToAnotherDocumentAndThroughAFile)
{
    const QTemporaryDir folder;
    QString file = folder.filePath("tint.style");
    DialogAnswer = [&](QDialog& dialog) {
        static_cast<TFileDialog&>(dialog).SetFileName(file);
        return int(QDialog::Accepted);
    };
    Choose(1);
    img->Layers[1].nColorAdd = true;
    img->Layers[1].Transparency = 0.5;
    main.RunItem("N473");
    main.RunItem("N354");

    Open({30, 30});
    for (const char* item : {"N477", "N355"}) {
        main.RunItem(item);
        EXPECT_EQ(img->Layers[0].Transparency, 0.5) << item;
        EXPECT_TRUE(document->docchanged);
        // The check marks are brought up to date when the menu is about to show, so the signal is
        // sent without opening it.
        emit main.PopupMenu("N302")->aboutToShow();
        EXPECT_TRUE(main.Item("N310")->isChecked() && !main.Item("N305")->isChecked());
        document->UnDoHistory();
        emit main.PopupMenu("N302")->aboutToShow();
        EXPECT_FALSE(main.Item("N310")->isChecked());
    }
    ASSERT_TRUE(ReplaceFile(file, "damaged"));
    ExpectMessage("载入样式失败！");
    main.RunItem("N355");
    EXPECT_EQ(Steps(), 0);
    // No file can be created under /proc, which makes the saving fail.
    file = "/proc/tint.style";
    ExpectMessage("保存文件失败！");
    main.RunItem("N354");
}
