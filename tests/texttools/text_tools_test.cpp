/*
 * Uses the text tools as a user would, through the window, and checks the picture, the history
 * steps and the text records. The plain dialog runs inside the click that opens it, so
 * DialogAnswer has to be set beforehand. The rich dialog stays open after the click; Rich finds
 * it, and the test types into it or drags in the document until it accepts or rejects. Messages
 * are likewise announced with ExpectMessage before the action that brings them up.
 */
#include "formats/layered_files.h"
#include "layerstyle/layer_style.h"
#include "shell/commands.h"
#include "support/window_test.h"
#include "texttools/text_dialog.h"

#include <QClipboard>
#include <QPlainTextEdit>
#include <QTemporaryDir>
#include <QTextEdit>

using namespace kvimage;

namespace
{
struct TextTools : WindowTest
{
    TextTools() : WindowTest({400, 300}) {}

    // For the plain text tool the dialog has been answered by the time this returns; for the rich
    // text tool it has just been opened.
    void Click(int tool)
    {
        main.SetToolCode(tool);
        Press(40, 90);
        Release(40, 90);
    }
    void Reopen() { (*FindCommand("ReSetTextLayer"))(main); }
    // The copy has pixels of its own, so a later redraw of ShowBmp does not change a picture kept
    // for comparison.
    QImage Picture() const { return img->ShowBmp.View().copy(); }
    // The last child is the newest, as dialogs already closed may still hang on the document. At
    // least one must exist.
    QDialog* Rich() const { return document->findChildren<QDialog*>("TFormAddText").last(); }
    // Loads into the same image, so what follows works with the layers as the file holds them. The
    // folder vanishes on return.
    void SaveAndLoad() const
    {
        const QTemporaryDir folder;
        const QString path = folder.filePath("text.kvl");
        ASSERT_TRUE(SaveTokvlFileWithZlib(*img, path) && LoadkvlFile(*img, path));
    }
    // What the controls in use show, but for the note behind a line width and the list of effects.
    static QStringList Controls(const QDialog& dialog)
    {
        QStringList shown;
        // Reads each direct child through its user property, which is the text, number or state it
        // shows. A value such as "5 (note)" is cut to "5". Hidden controls are left out because
        // they do not apply to the chosen style.
        for (const QWidget* control : dialog.findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
            if (control->isVisibleTo(&dialog) && control->objectName() != "ComboBox1")
                shown << control->objectName() + '=' +
                             control->metaObject()->userProperty().read(control).toString().section(" (", 0,
                                                                                                    0);
        return shown;
    }
    // With the rich text tool, on a letter of the current layer.
    void ClickLetter()
    {
        const TqzLayer& layer = img->Layers[img->CurrID];
        // Walks along the middle row to the first pixel with ink, so that row has to have some.
        // The drag from a point to itself is a click in image coordinates.
        int x = 1;
        const int y = layer.Height() / 2;
        while (layer.mark8.Row(y)[x] == 0)
            ++x;
        main.SetToolCode(tcRichText);
        Drag({layer.lx + x, layer.ly + y}, {layer.lx + x, layer.ly + y});
    }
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
        QStringList controls;
        DialogAnswer = [&](QDialog& dialog) {
            // A style may bring up a further dialog, which has none of these controls and is just
            // confirmed.
            if (dialog.objectName() == "TForm7") {
                dialog.findChild<QComboBox*>("Cb3")->setCurrentIndex(style);
                dialog.findChild<TSpinEdit*>("SpinEdit1")->SetValue(30);
                dialog.findChild<TSpinEdit*>("SpinEdit2")->SetValue(-3);
                for (const char* name : {"SpinEdit3", "SpinEdit5", "Radius", "ZV", "Rz"})
                    dialog.findChild<TSpinEdit*>(name)->SetValue(40);
                dialog.findChild<QComboBox*>("Start")->setCurrentIndex(1);
                dialog.findChild<QComboBox*>("ComboBox2")->setCurrentIndex(style % 3);
                // Noted last, when the style has settled which controls are shown.
                controls = Controls(dialog);
            }
            return Ok(dialog);
        };
        Click(tcText);
        // Holds in each round because the two undos at the end take back both the text and its
        // reopening.
        ASSERT_EQ(Steps(), 1);
        EXPECT_EQ(img->Layers[1].nFont.nStyle, style);
        const QImage made = Picture();
        EXPECT_NE(made, empty);
        // The dialog is reopened from what the file holds, so a setting that is not saved shows up
        // as a different control or picture.
        SaveAndLoad();
        EXPECT_EQ(Picture(), made);
        DialogAnswer = [&](QDialog& dialog) {
            EXPECT_EQ(Controls(dialog), controls);
            return Ok(dialog);
        };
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
    // A space and a line break count as blank. The refusal must leave no layer, no step and no
    // changed document.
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
    auto* names = Rich()->findChild<QComboBox*>("Cb1");
    // Three lines in three faces and sizes, set before each line is inserted, so that each format
    // belongs to what is typed next.
    for (const auto& [name, size] : {std::pair("宋体", "20"), {"黑体", "30"}, {"楷体", "40"}}) {
        names->setCurrentIndex(names->findData(name));
        Rich()->findChild<QComboBox*>("CB2")->setEditText(size);
        editor->insertPlainText("ab\n");
    }
    for (const char* name : {"SpeedButton6", "SpeedButton7"})
        Rich()->findChild<QCheckBox*>(name)->setChecked(true);
    Rich()->findChild<TSpinEdit*>("SpinEdit1")->SetValue(20);
    Rich()->accept();
    const TqzLayer& layer = img->Layers[1];
    EXPECT_EQ(TextOf(layer.nFont.nText), "ab\r\nab\r\nab\r\n");
    // Line breaks are stored as two characters, so the lines start at 0, 4 and 8. Position 8 is
    // the third line with size 40, and position 4 the second with its own face. The numbers start
    // at 1, hence the - 1.
    EXPECT_EQ(layer.nFont.Fnts[layer.nFont.nTextFontID[8] - 1].FontSize, 40);
    EXPECT_EQ(TextOf(layer.nFont.Fnts[layer.nFont.nTextFontID[4] - 1].FontName), "黑体");
    const QImage made = Picture();
    SaveAndLoad();
    Reopen();
    EXPECT_TRUE(Rich()->findChild<QCheckBox*>("SpeedButton7")->isChecked());
    Rich()->accept();
    EXPECT_EQ(Picture(), made);

    Reopen();
    const int left = layer.lx;
    Drag({50, 50}, {80, 50});
    EXPECT_NE(layer.lx, left);
    Rich()->reject();
    EXPECT_EQ(Picture(), made);
    // The making and the confirmed reopening are two steps; the cancelled one adds none, although
    // its drag had already moved the layer.
    EXPECT_EQ(Steps(), 2);
    EXPECT_EQ(main.ToolCode(), tcRichText);
}

TEST_F(TextTools, ThePictureWaitsUntilAWordIsComposed)
{
    DialogAnswer = [this](QDialog& dialog) {
        auto* const editor = dialog.findChild<QPlainTextEdit*>();
        // Sends one stage of a composed word, with the unfinished letters and the text chosen, if
        // any. Then it fills ShowBmp with a marker and lets events run: the picture differs
        // afterwards only if it was drawn again.
        const auto redraws = [&](const QString& letters, const QString& chosen) {
            QInputMethodEvent word(letters, {});
            word.setCommitString(chosen);
            QCoreApplication::sendEvent(editor, &word);
            img->ShowBmp.Fill(0x55);
            const QImage marked = Picture();
            QCoreApplication::processEvents();
            return Picture() != marked;
        };
        dialog.show();
        QCoreApplication::processEvents();
        EXPECT_TRUE(redraws("n", {})); // it replaces the selected text
        // More letters of the unfinished word leave the document's text as it is, so nothing is
        // redrawn until the word is chosen.
        EXPECT_FALSE(redraws("ni", {}));
        EXPECT_TRUE(redraws({}, "你"));
        return Ok(dialog);
    };
    Click(tcText);
    EXPECT_EQ(TextOf(img->Layers[1].nFont.nText), "你");
}

TEST_F(TextTools, WhatIsTypedOverASelectionTakesItsFont)
{
    Click(tcRichText);
    auto* const editor = Rich()->findChild<QTextEdit*>();
    const auto compose = [&](const char* letters, const char* chosen) {
        QInputMethodEvent word(letters, {});
        word.setCommitString(chosen);
        QCoreApplication::sendEvent(editor, &word);
    };
    // Sets the size and then writes a word as an input method does: "n", "ni", then the chosen
    // word. The unfinished stages must not lose the size.
    const auto write = [&](const char* size, const char* word) {
        Rich()->findChild<QComboBox*>("CB2")->setEditText(size);
        for (const char* letters : {"n", "ni"})
            compose(letters, "");
        compose("", word);
    };
    write("40", "你好吗");
    const auto select = [&](int from, int to) {
        QTextCursor letter = editor->textCursor();
        letter.setPosition(from);
        letter.setPosition(to, QTextCursor::KeepAnchor);
        editor->setTextCursor(letter);
    };
    select(1, 2);
    write("50", "们");
    // The cursor stands before the selected letter here, where the format at the cursor is that of
    // the letter to its left.
    select(3, 2); // from its end
    write("60", "呢");
    select(3, 2);
    QApplication::setActiveWindow(Rich());
    QTest::keyClicks(editor, "a");
    Rich()->accept();
    const TkvFont& font = img->Layers[1].nFont;
    EXPECT_EQ(TextOf(font.nText), "你们a");
    // The first letter's 40 became the record's own font, and the replaced letters follow as
    // Fnts[0] with 50 and Fnts[1] with 60. The last replacement by a plain key kept the 60 of the
    // letter it took over.
    EXPECT_THAT((std::array{font.FontSize, font.Fnts[0].FontSize, font.Fnts[1].FontSize}),
                testing::ElementsAre(40, 50, 60));
}

TEST_F(TextTools, ADeletedOrReplacedTextLeavesItsFont)
{
    Click(tcRichText);
    auto* const editor = Rich()->findChild<QTextEdit*>();
    auto* const size = Rich()->findChild<QComboBox*>("CB2");
    QApplication::setActiveWindow(Rich());
    size->setEditText("40");
    // Empties the editor and then starts a second line. The chosen size must survive although no
    // letter has it any more.
    QTest::keyClick(editor, Qt::Key_Backspace);
    QTest::keyClick(editor, Qt::Key_Home);
    QTest::keyClick(editor, Qt::Key_Return);
    EXPECT_EQ(size->currentText(), "40");
    QTest::keyClicks(editor, "ab");
    // Selects the "b", which the pasted "c" replaces with size 50, while the "a" keeps 40.
    QTest::keyClick(editor, Qt::Key_Left, Qt::ShiftModifier);
    size->setEditText("50");
    QApplication::clipboard()->setText("c");
    editor->paste();
    Rich()->accept();
    const TkvFont& font = img->Layers[1].nFont;
    EXPECT_EQ(TextOf(font.nText), "\r\nac");
    EXPECT_EQ(std::pair(font.FontSize, font.Fnts[0].FontSize), std::pair(40, 50));
}

TEST_F(TextTools, TypingGoesOnAfterAChoiceOfTheSizeAndAfterADrag)
{
    DialogAnswer = [](QDialog& dialog) {
        dialog.setModal(true);
        dialog.show();
        auto* const size = dialog.findChild<QComboBox*>("CB2");
        size->setFocus();
        // Return in the size box must not press the dialog's default button; it hands the keys
        // back to the editor.
        QTest::keyClick(size, Qt::Key_Return);
        EXPECT_TRUE(dialog.isVisible());
        EXPECT_EQ(dialog.focusWidget(), dialog.findChild<QPlainTextEdit*>());
        return int(QDialog::Rejected);
    };
    Click(tcText);
    Click(tcRichText);
    auto* const size = Rich()->findChild<QComboBox*>("CB2");
    const auto* const editor = Rich()->findChild<QTextEdit*>();
    size->setFocus();
    QTest::keyClick(size, Qt::Key_Return);
    EXPECT_TRUE(Rich()->isVisible());
    EXPECT_EQ(Rich()->focusWidget(), editor);

    const auto typing = [&] { return QApplication::focusWidget() == editor; };
    document->activateWindow();
    // A click without movement leaves the focus with the document; the real drag below returns it
    // to the editor.
    Drag({50, 50}, {50, 50});
    QCoreApplication::processEvents();
    EXPECT_FALSE(typing()); // the document keeps the keys for moving the view
    Drag({50, 50}, {80, 50});
    // The focus changes through the event loop, so it is waited for.
    EXPECT_TRUE(QTest::qWaitFor(typing));
    Rich()->reject();
}

TEST_F(TextTools, AMereOkKeepsEffectsOpacityAndMovedFreeLetters)
{
    DialogAnswer = [](QDialog& dialog) {
        // Free text opens a second dialog for placing the letters. It has no list of styles and is
        // just confirmed.
        if (auto* styles = dialog.findChild<QComboBox*>("Cb3")) {
            styles->setCurrentIndex(tsFree);
            dialog.findChild<QComboBox*>("ComboBox1")->setCurrentIndex(1);
        }
        return Ok(dialog);
    };
    Click(tcText);
    TqzLayer& layer = img->Layers[1];
    ASSERT_TRUE(HasEffects(layer));
    // Opacity and place are changed behind the dialog's back, as other commands would do it; a
    // mere OK must not reset them.
    layer.Transparency = 0.5;
    layer.lx = 25;
    DialogAnswer = Ok;
    Reopen();
    EXPECT_TRUE(HasEffects(layer));
    // The click put the first letter at 40 and the layer's move adds 25, so it must stand at 65,
    // however the record splits this between the layer and the letter.
    EXPECT_EQ(layer.lx + FreeLetter(layer.nFont, 0).place.x, img->GetRealX(40) + 25);
    DialogAnswer = [](QDialog& dialog) {
        dialog.findChild<QComboBox*>("ComboBox1")->setCurrentIndex(0);
        return Ok(dialog);
    };
    Reopen();
    EXPECT_FALSE(HasEffects(layer));
    EXPECT_EQ(layer.Transparency, 0.5);
}

TEST_F(TextTools, ClosingTheDocumentEndsTheRichDialog)
{
    Click(tcRichText);
    auto* const editor = Rich()->findChild<QTextEdit*>();
    // The word below is written when the focus leaves the editor, so the editor must have it
    // first.
    ASSERT_TRUE(QTest::qWaitFor([&] { return QApplication::focusWidget() == editor; }));
    // An input method writes the letters of an unfinished word when its field loses the focus.
    const auto finish = [=] {
        QInputMethodEvent word;
        word.setCommitString("typed");
        QCoreApplication::sendEvent(editor, &word);
    };
    QObject::connect(qApp, &QGuiApplication::focusObjectChanged, editor, finish, Qt::SingleShotConnection);
    ExpectMessage("是否保存", QMessageBox::Cancel);
    // The cancelled question keeps the document open, but the rich dialog has ended by then, and
    // the word finished during the closing must be in the text.
    EXPECT_FALSE(document->close());
    EXPECT_EQ(TextOf(img->CurrentLayer().nFont.nText), "typed");
    document->UnDoHistory();
    // Without this the second close would ask about saving again.
    document->docchanged = false;

    Click(tcRichText);
    EXPECT_EQ(img->Layers[1].nName, TextOf(img->Layers[1].nFont.nText));
    EXPECT_TRUE(document->close());
    EXPECT_EQ(main.ToolCode(), tcRichText);
}

TEST_F(TextTools, PlainTextLooksTheSameAsRichText)
{
    for (const int style : {tsLines, tsColumns}) {
        DialogAnswer = [&](QDialog& dialog) {
            dialog.findChild<QComboBox*>("Cb3")->setCurrentIndex(style);
            dialog.findChild<QComboBox*>("ComboBox3")->setCurrentIndex(0);
            dialog.findChild<TSpinEdit*>("SpinEdit2")->SetValue(-3);
            dialog.findChild<TSpinEdit*>("SpinEdit4")->SetValue(2);
            dialog.findChild<TSpinEdit*>("SpinEdit5")->SetValue(15);
            return Ok(dialog);
        };
        Click(tcText);
        EXPECT_EQ((TPoint{img->Layers[1].lx, img->Layers[1].ly}), (TPoint{40, 90}));
        const QImage made = Picture();
        ClickLetter();
        for (const int spacing : {1, 0}) // a mere OK leaves the text as it is
            Rich()->findChild<TSpinEdit*>("SpinEdit3")->SetValue(spacing);
        Rich()->accept();
        // The touched spacing makes OK convert the text to rich text, which must not move a pixel.
        // The first undo brings back the plain text, the second removes it.
        EXPECT_TRUE(img->Layers[1].nFont.nUseRTF);
        EXPECT_EQ(Picture(), made);
        document->UnDoHistory();
        EXPECT_FALSE(img->Layers[1].nFont.nUseRTF);
        document->UnDoHistory();
    }
}

TEST_F(TextTools, LinkedLayersGoBackOnCancelAndGetAStepOnOk)
{
    Click(tcRichText);
    Rich()->accept();
    // The same group number links the two layers, so dragging the text also moves the background
    // by 30.
    img->Layers[0].nLayerGroup = img->Layers[1].nLayerGroup = 1;
    const QImage made = Picture();
    for (const int result : {QDialog::Rejected, QDialog::Accepted}) {
        Reopen();
        Rich()->findChild<QComboBox*>("ComboBox1")->setCurrentIndex(1);
        Drag({50, 50}, {80, 50});
        Rich()->done(result);
        EXPECT_EQ(img->Layers[0].lx, result == QDialog::Accepted ? 30 : 0);
    }
    // The making is one step and the cancelled round adds none. The confirmed round adds two: the
    // text's change and, above it, the move, which the first undo takes back.
    ASSERT_EQ(Steps(), 3);
    document->UnDoHistory();
    EXPECT_EQ(img->Layers[0].lx, 0);
    document->UnDoHistory();
    EXPECT_EQ(Picture(), made);
}

TEST_F(TextTools, TheStyleDialogFollowsTheRecordedText)
{
    // Stays -1 if the style dialog never opens. A 1 shows that the text had its step before that
    // dialog came up.
    int steps = -1;
    DialogAnswer = [&](QDialog& dialog) {
        if (dialog.objectName() == "TForm63")
            steps = Steps();
        else
            dialog.findChild<QComboBox*>("ComboBox1")->setCurrentText("自定义特效...");
        return Ok(dialog);
    };
    Click(tcText);
    EXPECT_EQ(steps, 1);
}

TEST_F(TextTools, WhatARecordCannotHoldIsCutOrRefused)
{
    DialogAnswer = [](QDialog& dialog) {
        // One letter more than free drawing allows.
        dialog.findChild<QPlainTextEdit*>()->setPlainText(QString(101, 'i'));
        dialog.findChild<QComboBox*>("Cb3")->setCurrentIndex(tsFree);
        return Ok(dialog);
    };
    ExpectMessage("自由绘制的文字不能超过100个！"); // in place of the drawing dialog
    ExpectMessage("自由绘制的文字不能超过100个！");
    Click(tcText);
    EXPECT_EQ(Steps(), 0);

    const QString most(1999, 'i');
    // Both ends begin with a pair that must not be split: a line break is stored as two
    // characters, and the emoji is two UTF-16 units. After 1999 letters a cut inside the pair
    // would leave 2000, so the whole pair has to go.
    for (const QString end : {"\ni", "😀"}) {
        Click(tcRichText);
        Rich()->findChild<QTextEdit*>()->insertPlainText(most + end);
        Rich()->accept();
        EXPECT_EQ(TextOf(img->Layers[1].nFont.nText), most);
        document->UnDoHistory();
    }

    Click(tcRichText);
    auto* editor = Rich()->findChild<QTextEdit*>();
    // Each size is a format of its own. The record holds its own font and 64 more, so the 65th
    // letter still fits and the 66th is taken out again.
    for (int size = 1; size <= 66; ++size) {
        Rich()->findChild<QComboBox*>("CB2")->setEditText(QString::number(size));
        editor->insertPlainText("i");
    }
    ExpectMessage("文字格式过多！");
    // The message comes through the event loop, so events have to run before the editor is
    // checked.
    QCoreApplication::processEvents();
    EXPECT_EQ(editor->toPlainText().size(), 65);
    Rich()->accept();
    EXPECT_EQ(Steps(), 1);
}

TEST_F(TextTools, AMereOkKeepsALongNameAndAShape)
{
    ASSERT_TRUE(CreateLineLayer(*img, 0, 0, 20, 20, clBlack, 1, psSolid));
    const QString name = img->Layers[1].nName = QString(20, 'n');
    // The name was set directly in the record, so the window's layer list has to be told.
    main.UpdateLayerList();
    DialogAnswer = [](QDialog& dialog) {
        // For a shape layer the same command brings up a different dialog. Confirming it unchanged
        // must neither shorten the name nor mark the document as changed.
        EXPECT_TRUE(dialog.findChild<QRadioButton*>("RB2")->isChecked());
        return Ok(dialog);
    };
    Reopen();
    EXPECT_EQ(img->Layers[1].nName, name);
    EXPECT_EQ(img->Layers[1].nType, lkLine);
    EXPECT_FALSE(document->docchanged);
}
