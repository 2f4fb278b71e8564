#include "layerstyle/layer_style.h"
#include "shell/commands.h"
#include "support/window_test.h"
#include "texttools/text_dialog.h"

#include <QPlainTextEdit>
#include <QTextEdit>

using namespace kvimage;

namespace
{
struct TextTools : WindowTest
{
    TextTools() : WindowTest({400, 300}) {}

    void Click(int tool)
    {
        main.SetToolCode(tool);
        Press(40, 40);
        Release(40, 40);
    }
    void Reopen() { (*FindCommand("ReSetTextLayer"))(main); }
    QImage Picture() const { return img->ShowBmp.View().copy(); }
    QDialog* Rich() const { return document->findChildren<QDialog*>("TFormAddText").last(); }
    static int Ok(QDialog& dialog)
    {
        dialog.accept();
        return dialog.result();
    }
};
}

TEST_F(TextTools, EachStyleReopensUnchangedAndIsOneStep)
{
    const QImage empty = Picture();
    for (int style = 0; style < 8; ++style) {
        SCOPED_TRACE(style);
        DialogAnswer = [&](QDialog& dialog) {
            if (dialog.objectName() == "TForm7") {
                dialog.findChild<QComboBox*>("Cb3")->setCurrentIndex(style);
                dialog.findChild<TSpinEdit*>("SpinEdit1")->SetValue(30);
                dialog.findChild<TSpinEdit*>("SpinEdit2")->SetValue(-3);
            }
            return Ok(dialog);
        };
        Click(tcText);
        ASSERT_EQ(Steps(), 1);
        EXPECT_EQ(img->Layers[1].nFont.nStyle, style);
        const QImage made = Picture();
        EXPECT_NE(made, empty);
        DialogAnswer = Ok;
        Reopen();
        EXPECT_EQ(Picture(), made);
        document->UnDoHistory();
        document->UnDoHistory();
        EXPECT_EQ(Picture(), empty);
    }
}

TEST_F(TextTools, BlankTextIsRefusedAndCancelLeavesNothing)
{
    DialogAnswer = [](QDialog& dialog) {
        dialog.findChild<QPlainTextEdit*>()->setPlainText(" \n");
        return Ok(dialog);
    };
    ExpectMessage("文字内容不能为空！");
    Click(tcText);
    EXPECT_EQ(img->LayerCount, 1);
    EXPECT_EQ(Steps(), 0);
    EXPECT_FALSE(document->docchanged);
}

TEST_F(TextTools, RichFormatsSurviveLineBreaksAndCancelTakesBackADrag)
{
    Click(tcRichText);
    auto* editor = Rich()->findChild<QTextEdit*>();
    for (const char* size : {"20", "30", "40"}) {
        Rich()->findChild<QComboBox*>("CB2")->setEditText(size);
        editor->insertPlainText("ab\n");
    }
    Rich()->accept();
    const TqzLayer& layer = img->Layers[1];
    EXPECT_EQ(TextOf(layer.nFont.nText), "ab\r\nab\r\nab\r\n");
    EXPECT_EQ(layer.nFont.Fnts[layer.nFont.nTextFontID[8] - 1].FontSize, 40);
    const QImage made = Picture();
    Reopen();
    Rich()->accept();
    EXPECT_EQ(Picture(), made);

    Reopen();
    const int left = layer.lx;
    Drag({50, 50}, {80, 50});
    EXPECT_NE(layer.lx, left);
    Rich()->reject();
    EXPECT_EQ(Picture(), made);
    EXPECT_EQ(Steps(), 2);
    EXPECT_EQ(main.ToolCode(), tcRichText);
}

TEST_F(TextTools, AMereOkKeepsEffectsOpacityAndMovedFreeLetters)
{
    DialogAnswer = [](QDialog& dialog) {
        if (auto* styles = dialog.findChild<QComboBox*>("Cb3")) {
            styles->setCurrentIndex(tsFree);
            dialog.findChild<QComboBox*>("ComboBox1")->setCurrentIndex(1);
        }
        return Ok(dialog);
    };
    Click(tcText);
    TqzLayer& layer = img->Layers[1];
    ASSERT_TRUE(HasEffects(layer));
    layer.Transparency = 0.5;
    layer.lx = 25;
    DialogAnswer = Ok;
    Reopen();
    EXPECT_TRUE(HasEffects(layer));
    EXPECT_EQ(layer.lx + FreeLetter(layer.nFont, 0).place.x, img->GetRealX(40) + 25);
    DialogAnswer = [](QDialog& dialog) {
        dialog.findChild<QComboBox*>("ComboBox1")->setCurrentIndex(0);
        return Ok(dialog);
    };
    Reopen();
    EXPECT_FALSE(HasEffects(layer));
    EXPECT_EQ(layer.Transparency, 0.5);
}

TEST_F(TextTools, ClosingTheDocumentCancelsTheRichDialog)
{
    Click(tcRichText);
    EXPECT_EQ(img->Layers[1].nName, TextOf(img->Layers[1].nFont.nText));
    EXPECT_TRUE(document->close());
    EXPECT_EQ(main.ToolCode(), tcRichText);
}
