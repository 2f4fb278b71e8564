// Whatever is done to a text: the saved document opens as it looked, and the text's dialog changes nothing by
// itself.

#include "docwindow/tool_codes.h"
#include "formats/layered_files.h"
#include "layerstyle/layer_style.h"
#include "platform/clock.h"
#include "support/facts.h"
#include "support/golden.h"
#include "support/picture_items.h"
#include "support/window_test.h"
#include "text3d/text_layers.h"
#include "ui/controls.h"

#include <QFileDialog>
#include <QScopedValueRollback>
#include <QTemporaryDir>

using namespace kvimage;

namespace
{
// One kind of text. The function only alters the records of a layer that exists already; Reset
// then draws it again.
struct TText
{
    const char* name;
    std::function<void(TkvFont& font, TqzGraphic& graphic)> set;
};
// The order matters: Reset gives the kinds at odd places, wrapped, on a circle and free, a mask
// and a style as well. The names become parts of the test names.
const TText Texts[] = {
    {"plain", [](TkvFont&, TqzGraphic&) {}},
    {"wrapped",
     [](TkvFont& font, TqzGraphic& graphic) {
         font.nMaxWidth = 75;
         SetSpacing(font, graphic, {3, -2});
     }},
    {"turned",
     [](TkvFont& font, TqzGraphic&) {
         font.nStyle = tsTurnedLine;
         SetStyleAngle(font, 20);
         SetLayerAngle(font, 15);
     }},
    {"on a circle", [](TkvFont& font, TqzGraphic&) { font.nStyle = tsCircle; }},
    {"rich",
     [](TkvFont& font, TqzGraphic&) {
         font.nUseRTF = true;
         font.nMaxWidth = 90;
         // Gives the second letter font number 1, which is Fnts[0]; the others keep 0, the
         // record's own font.
         font.nTextFontID[1] = 1;
         font.Fnts[0] = {u"黑体", ColorOf(200, 0, 0), -30, fsBold, {}};
         SetLayerAngle(font, 10);
     }},
    {"free",
     [](TkvFont& font, TqzGraphic&) {
         font.nStyle = tsFree;
         SetLayerAngle(font, 30);
         // The sample text has eight characters with its two spaces, and each needs a place. The
         // last stands at (136, 35), turned by 70.
         for (int i = 0; i < 8; ++i)
             SetFreeLetter(font, i, {{10 + 18 * i, 5 * i}, 10 * i});
     }},
    {"3-D",
     [](TkvFont& font, TqzGraphic& graphic) {
         font.nStyle = ts3D;
         Settxt3DSet(graphic, {30, 15, -25, 0, false, true});
     }},
};

struct EveryText : WindowTest, testing::WithParamInterface<int>
{
    EveryText() : WindowTest({220, 120})
    {
        // A message from the image fails the test, while questions asked through MessageAnswer get
        // a Yes, so that commands go on.
        img->OnCallMessageBox = [](const QString& text, int) { ADD_FAILURE() << text.toStdString(); };
        MessageAnswer = [](const QString&) { return int(QMessageBox::Yes); };
    }

    // A text on white, which a selection meets; every second kind has a mask and a style.
    void Reset()
    {
        img->FreePicLayers();
        img->CreatePicLayers(true, clWhite, 24, 220, 120);
        TkvFont font{};
        SetText(font.nText, "春江 Ag 花月");
        SetText(font.FontName, "宋体");
        font.FontSize = -20;
        font.nOptimize = 3;
        ASSERT_TRUE(CreateTextLayer(*img, 25, 20, font));
        TqzLayer& text = img->Layers[1];
        Texts[GetParam()].set(text.nFont, text.nGraphic);
        ASSERT_TRUE(ReDrawTextLayer(*img, 1));
        if (GetParam() % 2 == 1) {
            text.UseMark = true;
            text.Mark = TBitmap(text.Width(), text.Height());
            for (int y = 0; y < text.Height(); ++y) // its left part fades
                std::fill_n(text.Mark.Row(y), 3 * (text.Width() / 3), uint8_t(128));
            SetLayerProjection1(*img, 1, 0, 100, 3, 3, 0, 2, ColorOf(0, 0, 255), {});
        }
        SelectSquare(*img, 30, 10, 60);
        ShowChanges(*document, chCanvas);
        // Making the text is not part of the test. History and docchanged are cleared so that a
        // later docchanged means that the command under test did something.
        document->History().HistoryList.clear();
        document->History().HistoryCurID = -1;
        document->docchanged = false;
        Choose(1);
    }

    // Compares three pictures: the one on the screen, the one a saved and reopened file shows, and
    // the one left after the text's dialog was opened and confirmed. Returns early if the command
    // opened another document or changed nothing, and skips the dialog if the current layer is no
    // longer text.
    void ExpectToStay()
    {
        document->clearmvsh();
        if (main.ActiveDocument() != document || !document->docchanged)
            return;
        const QString shown = Fingerprint(img->ShowBmp), path = folder.filePath("text.kvl");
        ASSERT_TRUE(SaveTokvlFileWithZlib(*img, path));
        const auto opened = std::make_unique<TqzImageVcl>();
        ASSERT_TRUE(LoadkvlFile(*opened, path));
        EXPECT_EQ(Fingerprint(opened->ShowBmp), shown) << "The saved picture is another";
        if (img->Layers[img->CurrID].nType != lkText)
            return;
        // Counts the texts that got as far as their dialog. The test of the commands wants more
        // than ten, since it would otherwise pass even if no text survived.
        ++edited;
        DialogAnswer = [](QDialog& dialog) {
            dialog.accept();
            return int(QDialog::Accepted);
        };
        (*FindCommand("ReSetTextLayer"))(main);
        // A rich text's dialog does not wait for DialogAnswer but stays open beside the document,
        // so it is looked up and confirmed here. Closed ones may still be children, hence the
        // check for visibility.
        for (QDialog* rich : document->findChildren<QDialog*>("TFormAddText"))
            if (rich->isVisible())
                rich->accept();
        EXPECT_EQ(Fingerprint(img->ShowBmp), shown) << "The dialog has changed the text";
    }

    const QTemporaryDir folder;
    int edited = 0;
};
}

TEST_P(EveryText, StaysAsItLooksAfterEveryCommand)
{
    // Static, so it lasts through the runs for all kinds: an item that did nothing to one kind is
    // not tried on the next.
    static QSet<QString> idle; // most items refuse a text, of whatever kind
    for (QAction* item : PictureItems(main)) {
        const QString name = item->objectName() + ' ' + item->text();
        SCOPED_TRACE(name.toStdString());
        // A new text is made only when the last command changed the document or removed the layer;
        // otherwise the old one still serves.
        if (img->LayerCount < 2 || document->docchanged)
            Reset();
        if (!item->isEnabled() || idle.contains(name))
            continue;
        DialogAnswer = [](QDialog& dialog) {
            if (qobject_cast<QFileDialog*>(&dialog))
                return int(QDialog::Rejected);
            // Moves the controls away from what they show, since many dialogs would change nothing
            // if merely confirmed. A width of 100 becomes 150.
            for (TTrackBar* bar : dialog.findChildren<TTrackBar*>())
                bar->setValue(bar->value() + 7);
            if (auto* width = dialog.findChild<QLineEdit*>("Edit1"); width && width->text().toInt() > 0)
                width->setText(QString::number(width->text().toInt() * 3 / 2));
            dialog.accept();
            return dialog.result();
        };
        item->trigger();
        if (!document->docchanged)
            idle << name;
        ExpectToStay();
    }
    EXPECT_GT(edited, 10);
}

TEST_P(EveryText, StaysAsItLooksAfterEveryTool)
{
    // Stops the clock at 0 for this test and gives it back afterwards, so the time between presses
    // is what the loop says.
    const QScopedValueRollback clock(FixedTickCount, std::optional<int64_t>(0));
    for (int code = 0; code < tcTransform; ++code) {
        if (!HasTool(code) || code == tcText || code == tcRichText)
            continue;
        SCOPED_TRACE(code);
        Reset();
        main.SetToolCode(code);
        Drag({35, 25}, {80, 45});
        *FixedTickCount += 1000; // no double click: a curve stays open until the tool has to finish
        // Starts where the first drag ended, for tools that need more than one stroke. FinishTool
        // then closes whatever is still open.
        Drag({80, 45}, {60, 60});
        document->FinishTool();
        ExpectToStay();
    }
}

TEST_P(EveryText, BecomesARasterLayerOnlyWhenWhatShowsChanges)
{
    Reset();
    const TqzLayer& text = img->Layers[1];
    const QString colors = Fingerprint(text.Data), shown = Fingerprint(img->ShowBmp);
    const auto clear = [&](int row) { // one row of the text
        // The selection is replaced by a strip one row high that starts one pixel left of the text
        // and ends one pixel right of it.
        SelectSquare(*img, text.lx - 1, text.ly + row, 1);
        img->SelRgn.nRgn = TBitmap(text.Width() + 2, 1, 8);
        (*FindCommand("D2Click"))(main);
    };
    const auto inked = [&](int row) {
        const uint8_t* const alpha = text.mark8.Row(row);
        return std::any_of(alpha, alpha + text.Width(), [](uint8_t value) { return value != 0; });
    };
    // Looks for a blank row from the bottom up and for a row with ink from the top down. If no row
    // is blank the first search ends at row 0, and the check below skips that part.
    int blank = text.Height() - 1, letters = 0;
    while (blank > 0 && inked(blank))
        --blank;
    while (!inked(letters))
        ++letters;
    if (!inked(blank)) {
        // Clearing where the text has no ink changes nothing to be seen, so the layer must remain
        // an editable text.
        clear(blank);
        EXPECT_EQ(text.nType, lkText);
        EXPECT_EQ(Fingerprint(text.Data), colors);
    }
    // Counted after the blank row was cleared, so that just the clearing of letters is measured:
    // one step, and one undo brings back the text.
    const int steps = Steps();
    clear(letters);
    EXPECT_EQ(text.nType, lkRaster);
    EXPECT_EQ(Steps(), steps + 1);
    document->UnDoHistory();
    EXPECT_EQ(text.nType, lkText);
    EXPECT_EQ(Fingerprint(img->ShowBmp), shown);
    document->ReDoHistory();
    EXPECT_EQ(text.nType, lkRaster);
}

// Test names may not have spaces or hyphens, so "on a circle" becomes "onacircle" and "3-D"
// becomes "3D".
INSTANTIATE_TEST_SUITE_P(All, EveryText, testing::Range(0, int(std::size(Texts))), [](const auto& info) {
    return QString(Texts[info.param].name).remove(QRegularExpression("\\W")).toStdString();
});
