#include "commands/layer_commands.h"
#include "docwindow/document_window.h"
#include "shell/commands.h"
#include "shell/layers_palette.h"
#include "shell/main_window.h"
#include "support/window_test.h"
#include "ui/controls.h"
#include "ui/message.h"

#include <QAction>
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
    LayerCommands() : WindowTest({20, 10})
    {
        img->Layers[0].nName = "a";
        for (const char* name : {"b", "c", "d"}) {
            TBitmap picture(4, 4);
            picture.FillColor(ColorOf(name[0], 0, 0));
            main.InsertLayerFromBitmap(img->CurrID, picture, name, false);
        }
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
    List().topLevelItem(0)->setSelected(true);
    List().topLevelItem(2)->setSelected(true);
    ExpectMessage("确定要删除所有选中的 2 个图层吗？", QMessageBox::Yes);
    main.RunItem("D4");
    EXPECT_EQ(Names(), "b");
    EXPECT_EQ(img->CurrID, 0);
    document->UnDoHistory();
    EXPECT_EQ(Names(), "a|b|c");
    document->ReDoHistory();
    ExpectMessage("不能移除背景图层！", QMessageBox::Yes);
    main.RemoveLayerAL(0);
    EXPECT_EQ(Names(), "b");
    EXPECT_FALSE(main.Item("D4")->isEnabled());
}

TEST_F(LayerCommands, MergeWhatShows)
{
    Choose(2);
    main.RunItem("N61");
    EXPECT_EQ(Names(), "a|b|d");
    EXPECT_EQ(img->CurrID, 2);
    EXPECT_EQ(img->Layers[1].Data.Color(0, 0), ColorOf('c', 0, 0));

    img->Layers[1].nShow = false;
    main.RunItem("N62");
    EXPECT_EQ(Names(), "a|b");
    EXPECT_EQ(img->Layers[0].Data.Color(0, 0), ColorOf('d', 0, 0));

    // Merging all applies a hidden adjustment too.
    main.RunItem("N482");
    EXPECT_EQ(Names(), "a|反色调整 1|b");
    EXPECT_EQ(img->ShowBmp.Color(19, 9), clBlack);
    ExpectMessage("当前图层是“调整图层”");
    EXPECT_FALSE(CanSetLayerEff(main, 1));
    EXPECT_TRUE(CanSetLayerEff(main, 0));
    img->Layers[1].nShow = false;
    main.RunItem("N63");
    EXPECT_EQ(Names(), "a");
    EXPECT_EQ(img->ShowBmp.Color(19, 9), clBlack);
    EXPECT_EQ(img->ShowBmp.Color(0, 0), ColorOf(255 - 'd', 255, 255));
}

TEST_F(LayerCommands, AddCopies)
{
    Choose(1);
    main.RunItem("N330");
    EXPECT_EQ(Names(), "a|b|复本 b|c|d");
    img->Layers[0].nShow = false;
    main.RunItem("N519");
    EXPECT_EQ(Names(), "a|b|复本 b|盖印图层|c|d");
    EXPECT_EQ(img->Layers[3].mark8.Row(9)[19], 0);
    EXPECT_EQ(img->Layers[3].Data.Color(0, 0), ColorOf('d', 0, 0));
    img->Layers[3].nType = lkText;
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
        EXPECT_EQ(spin("SpinEdit2")->Value(), 4);
        EXPECT_EQ(spin("SpinEdit4")->Value(), 7);
        dialog.findChild<QLineEdit*>("Edit1")->setText("");
        dialog.findChild<QComboBox*>("CB1")->setCurrentIndex(2);
        spin("SpinEdit1")->SetValue(40);
        dialog.findChild<QPushButton*>(pressed)->click();
        return int(QDialog::Accepted);
    };
    main.RunItem("N42");
    EXPECT_EQ(Names(), "a|b||c|d");
    const TqzLayer& layer = img->Layers[2];
    EXPECT_EQ(layer.mark8.Row(3)[3], 0);
    EXPECT_EQ(layer.AC, 2);
    EXPECT_EQ(layer.Transparency, 0.4);
    EXPECT_EQ(layer.lx, 7);

    pressed = "Button4";
    Choose(1);
    main.RunItem("N42");
    EXPECT_EQ(layer.Data.Box().Moved(layer.lx, layer.ly), (TRect{0, 2, 9, 5}));
}

TEST_F(LayerCommands, AreOneStepEach)
{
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
