/*
 * Runs the file commands of a main window: opening, saving, adding layers, new images, recent
 * files and the clipboard. Files records messages and dialogs and lets a test answer them, so a
 * test sets answer, runs a command and then compares the document, the written file and the
 * recorded texts. Pictures are mostly written to a temporary folder, opened or saved by the window
 * and read back with ReadPicture. The last tests of dialogs, palettes and presets work on those
 * parts directly, without a document. Global hooks for memory and clock are replaced for a scope
 * and restored at its end.
 */
#include "codecs/bmp.h"
#include "codecs/ico.h"
#include "codecs/pictures.h"
#include "docwindow/document_window.h"
#include "filecmd/add_layers.h"
#include "filecmd/choices.h"
#include "filecmd/documents.h"
#include "filecmd/gif_dialog.h"
#include "filecmd/jpeg_dialog.h"
#include "filecmd/new_image.h"
#include "filecmd/recent_files.h"
#include "formats/layered_files.h"
#include "model/blend.h"
#include "platform/bitmap_handle.h"
#include "platform/clock.h"
#include "platform/files.h"
#include "platform/memory.h"
#include "platform/settings.h"
#include "raster/quantize.h"
#include "shell/main_window.h"
#include "support/facts.h"
#include "support/test_data.h"
#include "support/window_test.h"
#include "ui/balloon_tip.h"
#include "ui/clipboard.h"
#include "ui/file_dialog.h"

#include <gmock/gmock.h>

#include <QAbstractItemView>
#include <QAction>
#include <QClipboard>
#include <QCompleter>
#include <QDropEvent>
#include <QFileInfo>
#include <QGuiApplication>
#include <QImageReader>
#include <QListWidget>
#include <QMenu>
#include <QMimeData>
#include <QScopedValueRollback>
#include <QTemporaryDir>

using namespace kvimage;
using testing::ElementsAre;
using testing::IsEmpty;

// A main window whose dialogs are answered by the test.
class Files : public WindowTest
{
protected:
    Files() : WindowTest(TSize{})
    {
        // Another global state that the tests set for themselves; the two answers below replace
        // the real message boxes and dialogs.
        ToolTipHidden = true;
        MessageAnswer = [this](const QString& text) {
            messages << text;
            return int(QMessageBox::Ok);
        };
        DialogAnswer = [this](QDialog& dialog) {
            dialogs << dialog.metaObject()->className();
            // The class name is recorded before the answer runs. Without an answer a dialog is
            // accepted as it stands.
            return answer ? answer(dialog) : int(QDialog::Accepted);
        };
    }
    // A changed document would ask when it closes. The base closes the window after messages and
    // answer of this class are gone, so the question must not come up.
    ~Files() override
    {
        for (TForm2* document : main.Documents())
            document->docchanged = false;
    }

    QString Path(const QString& name) const { return folder.filePath(name); }
    QString Write(const QString& name, const QByteArray& content) const
    {
        // A failed write is reported here, where its cause is, and not by the test of the opening
        // that follows.
        EXPECT_TRUE(ReplaceFile(Path(name), content));
        return Path(name);
    }
    // Needs an open document. The reference belongs to the document that is active now; opening
    // another file does not move it there.
    TqzImageVcl& Image() { return *main.ActiveDocument()->qzImg; }
    // Chooses the format and the name of Save As.
    void SaveAs(const char* format, const QString& name, std::function<int(QDialog&)> options = {})
    {
        // One answer serves the chain of dialogs: first the format, then the name, then the
        // options of the format. It captures copies and is removed after the command, so later
        // dialogs are accepted again.
        answer = [=, this](QDialog& dialog) {
            if (auto* choice = dynamic_cast<TForm108*>(&dialog))
                choice->findChild<QRadioButton*>(format)->setChecked(true);
            else if (auto* file = dynamic_cast<TFileDialog*>(&dialog))
                file->selectFile(Path(name));
            else if (options)
                return options(dialog);
            return int(QDialog::Accepted);
        };
        main.RunItem("A2");
        answer = nullptr;
    }

    QTemporaryDir folder;
    QStringList messages, dialogs;
    std::function<int(QDialog&)> answer;
};

// Red, then clear, then half-transparent blue pixels.
static TBitmap Sample()
{
    // The pixels are in the order blue, green, red, alpha. The clear one is white below its alpha
    // of 0.
    TBitmap bitmap(3, 2, 32);
    for (int y = 0; y < 2; ++y) {
        bitmap.Pixels32(y)[0] = {0, 0, 255, 255};
        bitmap.Pixels32(y)[1] = {255, 255, 255, 0};
        bitmap.Pixels32(y)[2] = {255, 0, 0, 128};
    }
    return bitmap;
}

TEST_F(Files, SavedPicturesOpenAgainWithTheirPixels)
{
    // Alpha tells which formats must bring back the clear and the half-transparent pixel
    // unchanged.
    const struct
    {
        const char *Button, *Name;
        bool Alpha;
    } cases[] = {{"RadioButton1", "a.kvl", true},  {"RadioButton4", "b.png", true},
                 {"RadioButton5", "c.bmp", true},  {"RadioButton3", "d.gif", false},
                 {"RadioButton2", "e.jpg", false}, {"RadioButton6", "f.emf", false}};
    for (const auto& [button, name, alpha] : cases) {
        // Each format gets a new document, because saving changes the file name and the state of
        // the old one.
        ASSERT_TRUE(qzLoadBitmap(main, Sample()));
        Image().PicDPI = 300;
        EXPECT_TRUE(main.ActiveDocument()->docchanged);
        SaveAs(button, name);
        EXPECT_THAT(messages, IsEmpty()) << name;
        EXPECT_EQ(main.ActiveDocument()->windowTitle(), Path(name));
        EXPECT_FALSE(main.ActiveDocument()->docchanged);

        ASSERT_TRUE(main.OpenFile(Path(name))) << name;
        TBitmap seen;
        ASSERT_TRUE(Image().OutBitmap(seen, false));
        const TPixel32 red = seen.Pixels32(0)[0];
        // The bounds leave room for the loss of JPEG, where red does not come back exactly.
        EXPECT_GT(red.r, 200) << name;
        EXPECT_LT(red.g, 60) << name;
        if (alpha) {
            EXPECT_EQ(seen.Pixels32(1)[1].a, 0) << name;
            EXPECT_EQ(seen.Pixels32(1)[2].a, 128) << name;
        }
        if (ExtensionOf(name) != "gif" && ExtensionOf(name) != "emf") {
            EXPECT_EQ(Image().PicDPI, 300) << name;
        }
    }
    // The latest file is on top.
    EXPECT_EQ(main.PopupMenu("N195")->actions()[0]->text(), "&0. " + Path("f.emf"));
}

TEST_F(Files, ANameWithoutAnExtensionGetsThatOfTheChosenType)
{
    qzLoadBitmap(main, TBitmap(4, 4));
    QString typed;
    answer = [&](QDialog& dialog) {
        if (auto* choice = dynamic_cast<TForm108*>(&dialog)) {
            choice->findChild<QRadioButton*>("RadioButton4")->setChecked(true); // PNG
        } else if (auto* file = dynamic_cast<TFileDialog*>(&dialog)) {
            file->setDirectory(folder.path());
            // The type is changed in the file dialog after PNG was chosen before it, so the
            // extension has to follow the later choice.
            auto* const types = file->findChild<QComboBox*>("fileTypeCombo");
            types->setCurrentIndex(types->findText("Windows", Qt::MatchStartsWith));
            // setCurrentIndex does not emit the signals of a choice by the user, so they are sent
            // by hand.
            emit types->activated(types->currentIndex());
            emit types->textActivated(types->currentText());
            file->selectFile(typed);
            file->accept();
        }
        return int(QDialog::Accepted);
    };
    // In the second name ".2" follows a dot but is no extension of a picture, so .bmp is added to
    // it.
    for (const QString name : {"甲", "甲 1.2"}) {
        typed = name;
        main.RunItem("A2");
        EXPECT_EQ(main.ActiveDocument()->windowTitle(), Path(name + ".bmp"));
        QFile file(Path(name + ".bmp"));
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        // The content must be a bitmap as well, not a PNG under another name.
        EXPECT_EQ(file.read(2), "BM");
    }
}

TEST_F(Files, SavingEndsWrittenCancelledOrFailed)
{
    qzLoadBitmap(main, TBitmap(4, 4));
    TForm2& document = *main.ActiveDocument();
    answer = [this](QDialog& dialog) {
        static_cast<TFileDialog&>(dialog).selectFile(Path("copy.kvl"));
        return int(QDialog::Accepted);
    };
    // An export leaves the document as it is: still changed and still without a file.
    main.RunItem("kvl1"); // exports a copy
    EXPECT_TRUE(QFile::exists(Path("copy.kvl")));
    EXPECT_TRUE(document.docchanged);
    EXPECT_EQ(document.File(), "");

    document.SetFile(Path("a.jpg"));
    // The dialog with the JPEG options is rejected. That is a cancelled save, not a failed one, so
    // no message appears.
    answer = [](QDialog&) { return int(QDialog::Rejected); };
    EXPECT_EQ(main.SaveDocument(document), TForm1::Cancelled);
    EXPECT_TRUE(document.docchanged);
    EXPECT_THAT(messages, IsEmpty());

    document.SetFile(Path("missing/a.jpg"));
    answer = nullptr;
    EXPECT_EQ(main.SaveDocument(document), TForm1::Failed);
    EXPECT_TRUE(document.docchanged);
    // With Exif data the photo is written in another way, which reports its failure with a text of
    // its own.
    document.ExifItems = {{271, 2, "Maker"}};
    EXPECT_EQ(main.SaveDocument(document), TForm1::Failed);
    document.SetFile(Path("missing/a.gif"));
    EXPECT_EQ(main.SaveDocument(document), TForm1::Failed);
    // A failed GIF must not leave a palette behind as if it had been saved.
    EXPECT_FALSE(Image().gifPal);
    EXPECT_THAT(messages, ElementsAre("保存图像失败！", "保存文件失败！",
                                      "保存GIF文件出错：\r\n无法写入文件 " + Path("missing/a.gif")));

    // A folder has taken the name: a photo goes beside it.
    QDir(folder.path()).mkdir("50%1.jpg");
    // The %1 in the name would be taken for a place marker if the path went through QString::arg,
    // so it has to survive both the numbering and the save.
    document.SetFile(Path("50%1.jpg"));
    EXPECT_EQ(main.SaveDocument(document), TForm1::Written);
    EXPECT_FALSE(document.docchanged);
    EXPECT_TRUE(ReadPicture(Path("50%1(1).jpg")));

    // Too wide for the format: the old file stays.
    messages.clear();
    // A metafile of this kind counts its coordinates in 16 bits with a sign, up to 32767. The save
    // has to fail before the 3 bytes of the old file are touched.
    document.qzImg->CreatePicLayers(true, clWhite, 24, 32768, 1);
    document.SetFile(Write("a.wmf", "old"));
    EXPECT_EQ(main.SaveDocument(document), TForm1::Failed);
    EXPECT_EQ(QFileInfo(Path("a.wmf")).size(), 3);
    EXPECT_THAT(messages, ElementsAre("保存图像失败！"));

    document.docchanged = true;
    document.SetFile(Path("a.tga"));
    messages.clear();
    EXPECT_EQ(main.SaveDocument(document), TForm1::Failed);
    EXPECT_THAT(messages,
                ElementsAre("《Korvane图像处理系统》不支持 .tga 格式图像的输出，请另存为其它图像格式。"));
}

TEST_F(Files, TheOldLayeredFormatAsksBeforeItLosesEffects)
{
    qzLoadBitmap(main, TBitmap(4, 4));
    TForm2& document = *main.ActiveDocument();
    document.SetFile(Path("a.qzl"));
    // This effect has no place in the old format, which is what brings up the question.
    Image().Layers[0].nColorAdd = true;
    for (const auto& [answer, saved] :
         {std::pair{QMessageBox::No, TForm1::Cancelled}, {QMessageBox::Yes, TForm1::Written}}) {
        ExpectMessage("这种格式不能保存图像的全部内容，是否继续？", answer);
        EXPECT_EQ(main.SaveDocument(document), saved);
        // After "no" there must be no file, not even an empty one.
        EXPECT_EQ(QFile::exists(Path("a.qzl")), saved == TForm1::Written);
    }
    // Without an effect nothing is lost, and the save goes through without a question.
    Image().Layers[0].nColorAdd = false;
    EXPECT_EQ(main.SaveDocument(document), TForm1::Written);
}

TEST_F(Files, BmpKeepsItsDepth)
{
    qzLoadBitmap(main, TBitmap(4, 4));
    SaveAs("RadioButton5", "a.bmp", [](QDialog& dialog) {
        // A picture of one layer starts with another depth selected, so Rb1 is a real change.
        EXPECT_TRUE(dialog.findChild<QRadioButton*>("Rb7")->isChecked()); // one layer
        dialog.findChild<QRadioButton*>("Rb1")->setChecked(true);
        return int(QDialog::Accepted);
    });
    for (const int bits : {1, 4, 8, 15, 16, 24, 32}) {
        // Later saves take the depth from the image and show no dialog for it.
        Image().BmpPixelF = bits;
        EXPECT_EQ(main.SaveDocument(*main.ActiveDocument()), TForm1::Written);
        const auto saved = ReadPicture(Path("a.bmp"));
        ASSERT_TRUE(saved);
        EXPECT_EQ(saved->Bitmap.Bits(), bits);
    }
}

// Many programs ignore the alpha of a BMP.
TEST_F(Files, ABmpDoesNotShowWhatWasDeleted)
{
    Open({4, 4});
    img->backColor = ColorOf(10, 20, 30);
    img->Layers[0].Data.FillColor(0x2040C0);
    // Only the mask is cleared; the colour below it stays in the layer.
    img->Layers[0].mark8.Row(1)[1] = 0;
    SaveAs("RadioButton5", "a.bmp", [](QDialog&) { return int(QDialog::Accepted); });
    const auto content = [&](const char* name) { return ReadPicture(Path(name))->Bitmap; };
    // The clear pixel gets the background colour (10, 20, 30) in the file, stored as blue 30,
    // green 20, red 10. The deleted colour would show in programs that skip the alpha.
    EXPECT_EQ(content("a.bmp").Pixels32(1)[1], (TPixel32{30, 20, 10, 0}));
    EXPECT_EQ(content("a.bmp").Pixels32(2)[2], (TPixel32{0x20, 0x40, 0xC0, 255}));
    // Saving worked on a copy: the layer still has its colour under the mask.
    EXPECT_EQ(img->Layers[0].Data.Color(1, 1), 0x2040C0);
}

// The key colour stands for a clear ground, but is nothing to blend with or to adjust.
TEST_F(Files, AGifKeepsWhatBlendsAboveAClearGround)
{
    TBitmap picture(2, 1, 32);
    // Red stands beside a pixel that is clear.
    picture.Pixels32(0)[0] = {0, 0, 255, 255};
    picture.Pixels32(0)[1] = {};
    qzLoadBitmap(main, picture);
    // Screen over a clear ground leaves red, and the inversion makes it cyan. Blended with a white
    // key colour, it would have become white and then black.
    Image().Layers[0].AC = bmScreen;
    main.RunItem("N482"); // inverts
    main.ActiveDocument()->SetFile(Path("cyan.gif"));
    EXPECT_EQ(main.SaveDocument(*main.ActiveDocument()), TForm1::Written);
    main.OpenFile(Path("cyan.gif"));
    EXPECT_THAT(std::span(Image().Layers[0].mark8.Row(0), 2), ElementsAre(255, 0));
    EXPECT_EQ(Image().Layers[0].Data.Color(0, 0), ColorOf(0, 255, 255));
}

TEST_F(Files, AMetafileKeepsTheBackgroundColour)
{
    qzLoadBitmap(main, TBitmap(4, 4));
    // Replaces the white picture by a black one, since white could also come from a default
    // ground.
    Image().CreatePicLayers(true, clBlack, 24, 4, 4);
    main.ActiveDocument()->SetFile(Path("a.emf"));
    EXPECT_EQ(main.SaveDocument(*main.ActiveDocument()), TForm1::Written);
    const auto saved = ReadPicture(Path("a.emf"));
    ASSERT_TRUE(saved);
    EXPECT_EQ(saved->Bitmap.Color(1, 1), clBlack);
}

TEST_F(Files, FewColoursStayAsTheyAre)
{
    TBitmap picture(5, 2);
    // Row 1 gets two colours that differ by 9 in blue; row 0 keeps the colour of a new bitmap.
    // Colours so close show a palette that merges them.
    for (int x = 0; x < 5; ++x)
        picture.Pixels(1)[x] = {uint8_t(x % 2 * 9), 77, 3};
    for (const auto& [bits, row] : {std::pair(8, 0), {4, 0}, {1, 1}}) {
        // One bit holds two colours. For this depth row 1 is copied over row 0, so no third colour
        // is left.
        if (row)
            std::copy_n(picture.Pixels(1), 5, picture.Pixels(0));
        qzLoadBitmap(main, picture);
        Image().BmpPixelF = bits;
        main.ActiveDocument()->SetFile(Path("a.bmp"));
        EXPECT_EQ(main.SaveDocument(*main.ActiveDocument()), TForm1::Written);
        const auto saved = ReadPicture(Path("a.bmp"));
        ASSERT_TRUE(saved);
        EXPECT_EQ(saved->Bitmap.Bits(), bits);
        // The colours have to match exactly, without dithering or rounding to a fixed palette.
        for (int x = 0; x < 5; ++x)
            EXPECT_EQ(saved->Bitmap.Color(x, 1), picture.Color(x, 1)) << bits << ' ' << x;
    }
}

// The first colour of the grey palette is red. Then the picture gets more colours than its file can hold.
TEST_F(Files, ABmpKeepsColoursThatItsPaletteLacks)
{
    TBitmap grey = TBitmap::Raw(300, 2, 8);
    TPalette palette;
    for (int i = 0; i < 256; ++i)
        palette[i] = ColorOf(i, i, i);
    // A grey ramp whose first entry is not grey, so writing back a standard grey palette would
    // lose the red.
    palette[0] = ColorOf(255, 0, 0);
    grey.SetPalette(palette);
    // The index wraps after 255: column 256 has entry 0 again. All 256 entries are used in both
    // rows.
    for (int x = 0; x < 300; ++x)
        grey.Row(0)[x] = grey.Row(1)[x] = uint8_t(x);
    TBitmap mono(300, 2);
    mono.SetBits(1);
    for (const TBitmap& picture : {grey, mono}) {
        main.OpenFile(Write("a.bmp", WriteBmp(picture)));
        TBitmap& pixels = Image().Layers[0].Data;
        // With no new colour the depth has to stay. 299 different new ones do not fit into a
        // palette of 256, so the file needs 24 bits. For a single one only the colours are
        // checked.
        for (const int colors : {0, 1, 299}) {
            for (int x = 0; x < colors; ++x)
                pixels.Pixels(1)[x] = {uint8_t(x), 200, uint8_t(x / 2)};
            // The composed picture has to be refreshed after pixels were written directly, or the
            // save would not see them.
            Image().UpdateShowBmp();
            EXPECT_EQ(main.SaveDocument(*main.ActiveDocument()), TForm1::Written);
            const TBitmap saved = ReadPicture(Path("a.bmp"))->Bitmap;
            if (colors != 1) {
                EXPECT_EQ(saved.Bits(), colors == 0 ? picture.Bits() : 24);
            }
            for (int x = 0; x < 300; ++x)
                for (int y = 0; y < 2; ++y)
                    ASSERT_EQ(saved.Color(x, y), pixels.Color(x, y)) << colors << ' ' << x;
        }
    }

    // A depth that was chosen stays.
    SaveAs("RadioButton5", "b.bmp", [](QDialog& dialog) {
        dialog.findChild<QRadioButton*>("Rb1")->setChecked(true);
        return int(QDialog::Accepted);
    });
    EXPECT_EQ(main.SaveDocument(*main.ActiveDocument()), TForm1::Written);
    EXPECT_EQ(ReadPicture(Path("b.bmp"))->Bitmap.Bits(), 1);
}

// Its own palette is offered, and none of its colours gives way to the key.
TEST_F(Files, AGifKeepsItsColoursAndItsClearPlaces)
{
    TGIFImage gif;
    // Entry 0 is white and clear, and entry 255, the last one, holds the visible colour. A key
    // that simply took over the last entry would destroy it.
    gif.Width = 2;
    gif.Height = 1;
    TGIFFrame& frame =
        gif.Frames.emplace_back(TGIFFrame{.Image = TBitmap::Raw(2, 1, 8), .TransparentIndex = 0});
    TPalette palette{clWhite};
    palette[255] = ColorOf(200, 10, 10);
    frame.Image.SetPalette(palette);
    frame.Image.Row(0)[0] = 0;
    frame.Image.Row(0)[1] = 255;
    main.OpenFile(Write("a.gif", WriteGif(gif)));
    EXPECT_EQ(main.SaveDocument(*main.ActiveDocument()), TForm1::Written);
    main.OpenFile(Path("a.gif"));
    EXPECT_EQ(Image().Layers[0].mark8.Row(0)[0], 0);
    EXPECT_EQ(Image().Layers[0].Data.Color(1, 0), palette[255]);

    // The palette of the file lacks this colour, and it must not be replaced by the nearest one.
    const TColor added = ColorOf(0, 0, 200);
    Image().Layers[0].Data.Pixels(0)[1] = PixelOf(added);
    Image().UpdateShowBmp();
    EXPECT_EQ(main.SaveDocument(*main.ActiveDocument()), TForm1::Written);
    main.OpenFile(Path("a.gif"));
    EXPECT_EQ(Image().Layers[0].Data.Color(1, 0), added);
}

// The key colour of a transparent picture is white at first.
TEST_F(Files, AGifKeepsTheWhiteOfATransparentPicture)
{
    TBitmap picture(2, 1, 32);
    // Opaque white beside a clear pixel: if the key stayed white, both would come back clear.
    picture.Pixels32(0)[0] = {255, 255, 255, 255};
    picture.Pixels32(0)[1] = {};
    qzLoadBitmap(main, picture);
    main.ActiveDocument()->SetFile(Path("white.gif"));
    EXPECT_EQ(main.SaveDocument(*main.ActiveDocument()), TForm1::Written);
    main.OpenFile(Path("white.gif"));
    EXPECT_EQ(Image().Layers[0].mark8.Row(0)[0], 255);
    EXPECT_EQ(Image().Layers[0].mark8.Row(0)[1], 0);
    EXPECT_EQ(Image().Layers[0].Data.Color(0, 0), clWhite);
}

TEST_F(Files, AnOpaqueIconOrGifStaysOpaqueInAnIcon)
{
    TGIFImage gif;
    gif.Width = gif.Height = 16;
    // The GIF has a palette with white in it, but names no transparent entry.
    gif.Frames.push_back({.Image = ReduceColors(TBitmap(16, 16), {clWhite}, false)});
    for (const QString& path : {Write("a.ico", WriteIco(TBitmap(16, 16))), Write("b.gif", WriteGif(gif))}) {
        main.OpenFile(path);
        // Both sources are saved under the same icon name, so the second round replaces the file
        // of the first.
        main.ActiveDocument()->SetFile(Path("a.ico"));
        EXPECT_EQ(main.SaveDocument(*main.ActiveDocument()), TForm1::Written);
        EXPECT_EQ(ReadPicture(Path("a.ico"))->Bitmap.Pixels32(0)[0].a, 255) << path.toStdString();
    }
}

TEST_F(Files, ReplacingAnAnimatedPngIsAsked)
{
    const auto head = QByteArray::fromHex("00000008 6163544C 0000000200000000 00000000");
    // The insertion point follows the signature of 8 bytes and the first chunk of 25: 4 for the
    // length, 4 for the name, 13 of data and 4 for the checksum. The chunk that marks an animation
    // stands between that and the pixel data.
    const QByteArray animation = WritePng(TBitmap(4, 4)).insert(33, head);
    main.OpenFile(Write("a.png", animation));
    for (const auto& [answer, saved] :
         {std::pair{QMessageBox::No, TForm1::Cancelled}, {QMessageBox::Yes, TForm1::Written}}) {
        ExpectMessage("该文件包含多幅图像，保存后只保留当前这一幅。是否继续？", answer);
        EXPECT_EQ(main.SaveDocument(*main.ActiveDocument()), saved);
        // After "no" the old file still has the mark; after "yes" it holds one plain picture.
        EXPECT_EQ(Content(Path("a.png")).contains("acTL"), saved == TForm1::Cancelled);
    }
}

TEST_F(Files, ExchangeFilesKeepRealTransparency)
{
    // Transparency counts from 31 clear pixels on, on a white background and under the name of the
    // exchange file. The other three rows each break one of these conditions and get 24 bits.
    for (const auto& [name, clear, background, bits] : {std::tuple("img_edit.bmpt", 31, clWhite, 32),
                                                        {"img_edit.bmpt", 30, clWhite, 24},
                                                        {"img_edit.bmpt", 31, clBlack, 24},
                                                        {"other.bmp", 31, clWhite, 24}}) {
        qzLoadBitmap(main, TBitmap(80, 1));
        // The picture is one row high, so the first entries of the mask are the clear pixels.
        std::fill_n(Image().Layers[0].mark8.Row(0), clear, 0);
        Image().backColor = background;
        main.ActiveDocument()->SetFile(Path(name));
        EXPECT_EQ(main.SaveDocument(*main.ActiveDocument()), TForm1::Written);
        EXPECT_EQ(ReadPicture(Path(name))->Bitmap.Bits(), bits) << name << clear;
    }
}

TEST_F(Files, TurnedPhotosStayUpright)
{
    // Orientation 6 means a quarter turn, so a photo of 20 by 10 opens as 10 by 20.
    const QByteArray app1 = WriteExif({{exOrientation, 3, QByteArray("\x06\0", 2)}, {271, 2, "Maker"}});
    main.OpenFile(Write("a.jpg", WriteJpeg(TBitmap(20, 10), {.Dpi = 200, .App1 = app1})));
    EXPECT_EQ(Image().PicWidth, 10);
    EXPECT_EQ(Image().PicDPI, 200);
    EXPECT_EQ(main.SaveDocument(*main.ActiveDocument()), TForm1::Written);
    main.OpenFile(Path("a.jpg"));
    // The saved pixels are upright already. If the old orientation stayed in the file, the photo
    // would be turned again and be 20 wide.
    EXPECT_EQ(Image().PicWidth, 10);
    const auto& items = main.ActiveDocument()->ExifItems;
    EXPECT_TRUE(std::any_of(items.begin(), items.end(),
                            [](const TExifItem& item) { return item.Id == 271 && item.Value == "Maker"; }));
}

// Cameras name it in their own data only.
TEST_F(Files, PhotosHaveTheResolutionOfTheirCamera)
{
    const auto saved = [this](const char* unit) {
        // The resolution is a fraction in little-endian bytes: 200 / 2 = 100 dots for the unit.
        const QByteArray dots("\xC8\0\0\0\x02\0\0\0", 8);
        // The unit is a number of two bytes; the second one is the zero that ends the literal.
        QByteArray photo = WriteJpeg(
            TBitmap(4, 4), {.App1 = WriteExif({{exXResolution, 5, dots}, {exResolutionUnit, 3, {unit, 2}}})});
        // Byte 13 starts the density in the JFIF header. Unit 0 with 1 by 1 gives only the shape
        // of a pixel, so the resolution has to come from the Exif data.
        photo.replace(13, 5, QByteArray("\0\0\x01\0\x01", 5));
        return Write("a.jpg", photo);
    };
    main.OpenFile(saved("\x02"));
    EXPECT_EQ(Image().PicDPI, 100);
    // Unit 3 is the centimetre: 100 dots for it are 100 * 2.54 = 254 for an inch.
    main.OpenFile(saved("\x03"));
    EXPECT_EQ(Image().PicDPI, 254);
    EXPECT_EQ(main.SaveDocument(*main.ActiveDocument()), TForm1::Written);
    EXPECT_EQ(DpiOf(ReadExif(ReadPicture(Path("a.jpg"))->App1)), 254);
}

TEST_F(Files, WhatCannotBeOpenedLeavesNoWindow)
{
    const auto recent = main.PopupMenu("N195")->actions();
    EXPECT_FALSE(main.OpenFile(Path("none.png")));
    // Five bytes and six bytes get different messages: the first file is too short to be looked
    // at, the second fails while it is read.
    EXPECT_FALSE(main.OpenFile(Write("short.png", "12345")));
    EXPECT_FALSE(main.OpenFile(Write("bad.png", "123456")));
    EXPECT_FALSE(main.OpenFile(Write("bad.qzl", "123456")));
    EXPECT_THAT(messages, ElementsAre("文件未找到！", "打开文件出错！",
                                      "打开文件 " + Path("bad.png") + " 出错！", "打开文件出错！"));
    EXPECT_THAT(main.Documents(), IsEmpty());
    // Files that did not open must not enter the list of recent ones.
    EXPECT_EQ(main.PopupMenu("N195")->actions(), recent);
}

// Two grey pages, 3 and 5 pixels wide.
static QByteArray TwoPages()
{
    // A little-endian TIFF whose first directory starts at byte 8.
    QByteArray file("II*\0\x08\0\0\0", 8);
    const auto put = [&](auto value) { file.append(reinterpret_cast<const char*>(&value), sizeof value); };
    // A directory has a count of 2 bytes, 8 entries of 12 and a link of 4, so 102 bytes. The
    // pixels follow the two directories at 8 + 2 * 102 = 212.
    constexpr int PageSize = 2 + 8 * 12 + 4, Pixels = 8 + 2 * PageSize;
    for (const int page : {0, 1}) {
        const int width = page ? 5 : 3;
        // The entries have to stand in the order of their tags. Both pages use the same pixels,
        // the first 3 or all 5 bytes at the end of the file.
        const std::pair<int, int> tags[] = {{256, width}, {257, 1},      {258, 8}, {259, 1},
                                            {262, 1},     {273, Pixels}, {278, 1}, {279, width}};
        put(quint16(std::size(tags)));
        for (const auto& [tag, value] : tags) {
            put(quint16(tag));
            put(quint16(4));
            put(quint32(1));
            put(quint32(value));
        }
        // The link of the first page leads to byte 110, and the 0 of the second one ends the
        // chain.
        put(quint32(page ? 0 : 8 + PageSize));
    }
    return file + QByteArray(5, '\x80');
}

TEST_F(Files, AsksForOneOfSeveralPictures)
{
    answer = [](QDialog& dialog) {
        auto* list = dialog.findChild<QListWidget*>("ListView1");
        EXPECT_EQ(list->count(), 2);
        // Row 1 is the second picture. This answer also serves the animation below, whose second
        // frame is blue.
        list->setCurrentRow(1);
        return int(QDialog::Accepted);
    };
    ASSERT_TRUE(main.OpenFile(Write("pages.tif", TwoPages())));
    EXPECT_EQ(Image().PicWidth, 5);
    // One picture out of several is opened without a file name, so that saving does not replace
    // the whole file.
    EXPECT_EQ(main.ActiveDocument()->windowTitle(), "未命名 (pages.tif 中的第2幅图像)");
    EXPECT_THAT(dialogs, ElementsAre("kvimage::TForm114"));

    // One red pixel, then a blue one.
    const auto webp =
        QByteArray::fromBase64("UklGRoQAAABXRUJQVlA4WAoAAAACAAAAAAAAAAAAQU5JTQYAAAD/////"
                               "AABBTk1GKAAAAAAAAAAAAAAAAAAAAGQAAAJWUDhMDwAAAC8AAAAABxD9j/4HIqL/"
                               "AQBBTk1GKAAAAAAAAAAAAAAAAAAAAGQAAABWUDhMDwAAAC8AAAAABxDR//4HIqL/"
                               "AQBSSUZGHAAAAFdFQlBWUDhMDwAAAC8AAAAABxD9j/4HIqL/AQA=");
    ASSERT_TRUE(main.OpenFile(Write("a.webp", webp)));
    EXPECT_EQ(Image().Layers[0].Data.Color(0, 0), ColorOf(0, 0, 255));
    EXPECT_THAT(messages, IsEmpty());
    // Saving it as a GIF would keep one picture only.
    ASSERT_TRUE(main.OpenFile(Write("a.gif", webp)));
    EXPECT_EQ(messages.size(), 1);
    answer = [](QDialog& dialog) { // the file has no palette to offer
        EXPECT_EQ(dialog.findChild<QListWidget*>("LB")->currentItem()->text(), "优化调色板");
        return int(QDialog::Accepted);
    };
    EXPECT_EQ(main.SaveDocument(*main.ActiveDocument()), TForm1::Written);
}

// Later frames hold only what changes.
TEST_F(Files, AFrameOfAnAnimationIsAddedAsItIsSeen)
{
    const auto frame = [](int left, int width, TColor color, int disposal) {
        TGIFFrame made{
            .Image = TBitmap::Raw(width, 1, 8), .Left = left, .Disposal = disposal, .TransparentIndex = 1};
        // The pixels use entry 0, the colour. Entry 1 is named as the transparent one but does not
        // occur.
        made.Image.Fill(0);
        made.Image.SetPalette({color});
        return made;
    };
    TGIFImage gif;
    gif.Width = 4;
    gif.Height = 1;
    // Frame 0 fills the row and stays. Frame 1 is cleared after it was shown, which leaves a hole
    // at 1. Frame 2 is taken back, so colour 10 returns at 2. Frame 3 then adds 40 at 3.
    gif.Frames = {frame(0, 4, 10, 1), frame(1, 1, 20, 2), frame(2, 1, 30, 3), frame(3, 1, 40, 0)};
    answer = [](QDialog& dialog) {
        dialog.findChild<QListWidget*>("ListView1")->setCurrentRow(3);
        return int(QDialog::Accepted);
    };
    qzLoadBitmap(main, TBitmap(4, 4));
    ASSERT_TRUE(main.AddFileLayer(Write("a.gif", WriteGif(gif))));
    const TqzLayer& layer = Image().Layers[1];
    EXPECT_THAT(std::span(layer.mark8.Row(0), 4), ElementsAre(255, 0, 255, 255));
    EXPECT_EQ(layer.Data.Color(2, 0), 10);
    EXPECT_EQ(layer.Data.Color(3, 0), 40);
}

// Other programs made the files. Each has visible white, which the GIF also names as its background.
TEST_F(Files, TransparentPicturesSurviveOpeningAndSaving)
{
    const auto seen = [](const QString& path) {
        // In the premultiplied format clear pixels lose their hidden colour, so the comparison
        // covers only what can be seen.
        return QImage(path).convertToFormat(QImage::Format_ARGB32_Premultiplied);
    };
    for (const QString name : {"indexed.png", "two-sizes.ico", "own-background.gif"}) {
        SCOPED_TRACE(name.toStdString());
        const QString original = TestData("foreign/" + name);
        ASSERT_TRUE(QFile::copy(original, Path(name)) && main.OpenFile(Path(name)));
        if (name.endsWith("ico")) {
            // This icon holds two sizes and saving keeps one, hence the question. It is refused
            // first and then agreed to.
            ExpectMessage("该文件包含多幅图像，保存后只保留当前这一幅。是否继续？", QMessageBox::No);
            EXPECT_EQ(main.SaveDocument(*main.ActiveDocument()), TForm1::Cancelled);
            ExpectMessage("该文件包含多幅图像", QMessageBox::Yes);
        }
        EXPECT_EQ(main.SaveDocument(*main.ActiveDocument()), TForm1::Written);
        // A file that cannot be read gives a null image, and two of those would be equal.
        EXPECT_TRUE(!seen(original).isNull() && seen(Path(name)) == seen(original));
        ASSERT_TRUE(main.AddFileLayer(Path(name)));
        if (name.endsWith("ico")) { // its first pixel is partly transparent
            EXPECT_EQ(Image().Layers[1].Data.Color(0, 0), ColorOf(20, 160, 60));
        }
        EXPECT_EQ(Image().Layers[1].mark8.Row(9)[11], 0);
        EXPECT_EQ(Image().Layers[1].mark8.Row(2)[2], 255);
    }
}

TEST_F(Files, ASingleLayerKeepsItsEffectsAndItsModeAsABmp)
{
    Open({20, 20});
    img->Layers[0].nInnerLight = true;
    img->Layers[0].nInnerLightSet.nSize = 5;
    img->Layers[0].nInnerLightSet.nTransparency = 50;
    img->Layers[0].mark8.Row(0)[0] = 0;
    // Changing the fields alone does not redraw the layer, so the effect is computed here.
    document->UpdateLayerChange(0);
    // The effect has to be in the pixels, as a bitmap cannot store it as a setting. At (1, 1) it
    // changes the white.
    EXPECT_EQ(InDepth(*img, Bits32).View(), WithAlpha(*img).View());
    EXPECT_NE(InDepth(*img, Bits32).Color(1, 1), clWhite);

    img->Layers[0].nInnerLight = false;
    img->Layers[0].AC = bmScreen;
    // Black in screen mode leaves the white ground as it is, so white is expected although the
    // layer itself is black.
    img->Layers[0].Data.FillColor(clBlack);
    EXPECT_EQ(InDepth(*img, Bits32).Color(1, 1), clWhite) << "as it looks on its ground";
}

TEST_F(Files, TooManyLayersAreNamedAsTheReason)
{
    Open({2, 2});
    // The format holds 255 layers, and this is one more.
    while (img->LayerCount < 256)
        img->CreateLayerCopyed(0);
    SaveAs("RadioButton1", "a.kvl");
    EXPECT_EQ(messages, QStringList("保存图像失败！（最多只能保存255个图层）"));
}

TEST_F(Files, SeveralFilesOpenAtOnce)
{
    const QByteArray picture = WritePng(TBitmap(4, 4));
    const QStringList paths{Write("1.png", picture), Write("2.png", "no picture"), Write("3.png", picture)};
    answer = [this](QDialog& dialog) {
        static_cast<TFileDialog&>(dialog).setDirectory(folder.path());
        // Several names stand in quotation marks in the one field. The second is no picture and
        // must not keep the third from opening.
        dialog.findChild<QLineEdit*>("fileNameEdit")->setText(R"("1.png" "2.png" "3.png")");
        return int(QDialog::Accepted);
    };
    main.RunItem("O1");
    EXPECT_EQ(main.Documents().size(), 2u);
    // The list has the latest file first and leaves out the one that failed.
    EXPECT_EQ(main.PopupMenu("N195")->actions()[0]->data(), paths[2]);
    EXPECT_EQ(main.PopupMenu("N195")->actions()[1]->data(), paths[0]);

    QMimeData dropped;
    dropped.setUrls({QUrl::fromLocalFile(paths[0]), QUrl::fromLocalFile(Path("gone.png")),
                     QUrl::fromLocalFile(paths[2])});
    QDropEvent drop({}, Qt::CopyAction, &dropped, Qt::LeftButton, {});
    // event is protected in a widget but public in QObject, hence the cast.
    static_cast<QObject&>(main).event(&drop);
    EXPECT_EQ(main.Documents().size(), 4u);
    // The dropped path that does not exist adds no message of its own; the one here comes from the
    // dialog before.
    EXPECT_THAT(messages, ElementsAre("打开文件 " + paths[1] + " 出错！"));
}

// A picture that opens also needs memory to work on it.
TEST_F(Files, ThoseWithoutMemoryShareOneMessage)
{
    const QByteArray small = WritePng(TBitmap(40, 40)), large = WritePng(TBitmap(400, 400));
    QByteArray huge = WriteBmp(TBitmap(4, 4)); // merely claims its size
    // Width and height stand at bytes 18 and 22 of a bitmap file. They are set to 60000 each,
    // while the file stays as short as it was.
    huge.replace(18, 8, QByteArray::fromHex("60ea000060ea0000"));
    // Pretends that 1 MiB is free until the test ends. The pixels of the large picture, 480,000
    // bytes, would fit, but not together with what working on it needs.
    const QScopedValueRollback little(
        FreeMemory, +[] { return std::size_t(1 << 20); });
    EXPECT_FALSE(main.OpenFiles({Write("1.png", large), Write("2.png", small), Write("3.gif", "GIF89a"),
                                 Write("4.kvl", "KVL"), Write("5.png", large), Write("6.png", small),
                                 Write("huge.bmp", huge)}));
    EXPECT_EQ(main.Documents().size(), 2u);
    // Damaged files are reported one by one, as is the bitmap that only claims its size. Those
    // that lack memory are collected into one message at the end.
    EXPECT_THAT(messages, ElementsAre("打开文件 " + Path("3.gif") + " 出错！", "打开文件出错！",
                                      "打开文件 " + Path("huge.bmp") + " 出错！",
                                      "内存不足，以下文件没有打开：\n1.png\n5.png"));

    messages.clear(); // files that become layers
    auto* data = new QMimeData;
    data->setUrls({QUrl::fromLocalFile(Path("1.png")), QUrl::fromLocalFile(Path("2.png")),
                   QUrl::fromLocalFile(Path("5.png"))});
    // The clipboard takes ownership of the data here. The drop below borrows the same object, so
    // the clipboard must not get other contents before it.
    QGuiApplication::clipboard()->setMimeData(data);
    main.RunItem("P2");
    const TPictureView& view = main.ActiveDocument()->View();
    const QPoint place{view.Corner().x + 5, view.Corner().y + 5};
    // A drop is accepted only after a drag has entered the view, so both events are sent.
    QDragEnterEvent enter(place, Qt::CopyAction, data, Qt::LeftButton, {});
    QDropEvent drop(place, Qt::CopyAction, data, Qt::LeftButton, {});
    QApplication::sendEvent(view.viewport(), &enter);
    QApplication::sendEvent(view.viewport(), &drop);
    // The document's own layer, and the small picture once by pasting and once by dropping.
    EXPECT_EQ(Image().LayerCount, 3);
    EXPECT_THAT(messages, ElementsAre("内存不足，以下文件没有打开：\n1.png\n5.png",
                                      "内存不足，以下文件没有打开：\n1.png\n5.png"));
}

// Or a large picture could no longer be saved.
TEST_F(Files, SmallPicturesLeaveRoomToWorkOnALargeOne)
{
    ASSERT_TRUE(qzLoadBitmap(main, TBitmap(400, 400)));
    const QScopedValueRollback little(
        FreeMemory, +[] { return std::size_t(1 << 20); });
    // The same small picture opens with this much memory when no large one is there. Here the need
    // of the open document of 400 by 400 is counted too.
    EXPECT_FALSE(main.OpenFile(Write("small.png", WritePng(TBitmap(40, 40)))));
    EXPECT_THAT(messages, ElementsAre("内存不足，以下文件没有打开：\nsmall.png"));
}

TEST_F(Files, AFolderTypedForSavingLeavesRoomForTheName)
{
    TFileDialog dialog(&main, {}, OpenTypes(), QFileDialog::AcceptSave);
    auto* name = dialog.findChild<QLineEdit*>("fileNameEdit");
    name->setText(folder.path());
    // The proposals are shown by hand, to see that accepting a folder also closes them.
    name->completer()->popup()->show();
    dialog.accept();
    EXPECT_EQ(dialog.directory(), QDir(folder.path()));
    // The typed text was the folder, so after entering it the field is empty for the name.
    EXPECT_EQ(name->text(), "");
    EXPECT_FALSE(name->completer()->popup()->isVisible());

    // A folder that is chosen in the list leaves the name as it is.
    QDir(folder.path()).mkdir("sub");
    name->setText("a.png");
    auto* const list = dialog.findChild<QAbstractItemView*>("treeView");
    // The file dialog reads the folder in the background, so the entries have to be waited for.
    ASSERT_TRUE(QTest::qWaitFor([&] { return list->model()->rowCount(list->rootIndex()) == 1; }));
    list->setCurrentIndex(list->model()->index(0, 0, list->rootIndex()));
    // Accepting with the folder selected enters it instead of saving.
    dialog.accept();
    EXPECT_EQ(dialog.directory(), QDir(Path("sub")));
    EXPECT_EQ(name->text(), "a.png");
}

TEST_F(Files, OnlyPathsAreProposedAndOnlyForOpening)
{
    for (const char* file : {"a.png", "我的.png"})
        Write(file, "1");
    for (const auto mode : {QFileDialog::AcceptOpen, QFileDialog::AcceptSave}) {
        TFileDialog dialog(&main, {}, OpenTypes(), mode);
        dialog.setDirectory(folder.path());
        dialog.show();
        auto* const name = dialog.findChild<QLineEdit*>("fileNameEdit");
        QWidget* const proposals = name->completer()->popup();
        // Types the text and waits for the proposals. Where none are expected, the short wait of
        // 300 ms is spent in full; the long one gives the folder time to be read.
        const auto proposes = [&](const QString& typed, int patience = 300) {
            name->clear();
            QTest::keyClicks(name, typed);
            return QTest::qWaitFor([&] { return proposals->isVisible(); }, patience);
        };
        const bool opens = mode == QFileDialog::AcceptOpen;
        EXPECT_EQ(proposes(folder.path() + "/", opens ? 5000 : 300), opens);
        // While the list of proposals is open it has the input. It must accept an input method and
        // pass the composed text on to the name field, or no Chinese could be typed.
        QInputMethodQueryEvent query(Qt::ImEnabled);
        QCoreApplication::sendEvent(proposals, &query);
        EXPECT_TRUE(query.value(Qt::ImEnabled).toBool());
        QInputMethodEvent word;
        word.setCommitString("我");
        QCoreApplication::sendEvent(proposals, &word);
        EXPECT_EQ(name->text(), Path("我"));
        // A bare name gets no proposals, although a.png is in the folder.
        EXPECT_FALSE(proposes("a"));
    }
}

TEST_F(Files, TheNameFieldTellsWhichFileIsReplaced)
{
    for (const char* file : {"a.png", "b.png"})
        Write(file, "1");
    TFileDialog dialog(&main, {}, OpenTypes(), QFileDialog::AcceptSave);
    dialog.setDirectory(folder.path());
    auto* const list = dialog.findChild<QAbstractItemView*>("treeView");
    ASSERT_TRUE(QTest::qWaitFor([&] { return list->model()->rowCount(list->rootIndex()) == 2; }));
    // Setting the text twice leaves both files selected in the list, as the next assertion shows.
    // FileName must go by the field, or the wrong file would be replaced.
    for (const char* proposal : {"a.png", "b.png"}) // as stepping through the proposals does
        dialog.findChild<QLineEdit*>("fileNameEdit")->setText(proposal);
    ASSERT_EQ(dialog.selectedFiles().size(), 2);
    // Both files exist, and the dialog's own question would hold up the test.
    dialog.setOption(QFileDialog::DontConfirmOverwrite);
    dialog.accept();
    EXPECT_EQ(dialog.FileName(), Path("b.png"));
}

TEST_F(Files, AnotherTypeKeepsWhatFollowsADotInTheName)
{
    TFileDialog dialog(&main, {}, OpenTypes(), QFileDialog::AcceptSave);
    auto* name = dialog.findChild<QLineEdit*>("fileNameEdit");
    auto* types = dialog.findChild<QComboBox*>("fileTypeCombo");
    // Type 2 comes twice: choosing the same type again must complete the name as well.
    for (const int type : {2, 2, 3}) { // also the type that is chosen already
        name->setText("plan v2.5");
        types->setCurrentIndex(type);
        emit types->activated(type);
        emit types->textActivated(types->currentText());
        // Replacing the part after the last dot would turn "plan v2.5" into "plan v2." with the
        // new extension.
        EXPECT_EQ(name->text(), "plan v2.5." + dialog.defaultSuffix());
    }
}

TEST_F(Files, TheSaveDialogCompletesTheTypedName)
{
    TFileDialog dialog(&main, {}, {{"GIF", {"gif"}}}, QFileDialog::AcceptSave);
    auto* name = dialog.findChild<QLineEdit*>("fileNameEdit");
    // Another extension is kept as part of the name, the right one is recognised in capitals, and
    // a quotation mark is dropped.
    for (const auto& [typed, expected] :
         {std::pair("a.png", "a.png.gif"), {"a.GIF", "a.GIF"}, {R"(24" a)", "24 a.gif"}}) {
        name->setText(Path(typed));
        dialog.accept();
        EXPECT_EQ(dialog.FileName(), Path(expected));
    }
}

TEST_F(Files, SelectAllLeavesOutTheFolders)
{
    const QStringList paths{Write("1.png", "1"), Write("2.png", "2")};
    QDir().mkdir(Path("results"));
    TFileDialog dialog(&main, {}, OpenTypes());
    dialog.setFileMode(QFileDialog::ExistingFiles);
    dialog.setDirectory(folder.path());
    auto* const list = dialog.findChild<QAbstractItemView*>("treeView");
    // The two files and the folder.
    ASSERT_TRUE(QTest::qWaitFor([&] { return list->model()->rowCount(list->rootIndex()) == 3; }));
    list->selectAll();
    dialog.accept();
    EXPECT_EQ(dialog.result(), QDialog::Accepted);
    // The order of the selection is left open, since it depends on the list.
    EXPECT_THAT(dialog.selectedFiles(), testing::UnorderedElementsAreArray(paths));
}

TEST_F(Files, TheDialogShowsAFileBeforeItOpens)
{
    qzLoadBitmap(main, TBitmap(600, 300));
    ASSERT_TRUE(SaveTokvlFileWithZlib(Image(), Path("a.kvl")));
    // Both large pictures have 64 million pixels. The JPEG still gets a preview, while the PNG
    // shows only its size.
    const QByteArray large = WriteJpeg(TBitmap(8000, 8000), {});
    QFile layered(Path("a.kvl"));
    ASSERT_TRUE(layered.open(QIODevice::ReadOnly));
    // A width of 0 means that no preview is shown. 960 by 20 shrinks to 240 wide, and the square
    // of 8000 to 110, the height that is available.
    const struct
    {
        QString path, label;
        int width;
    } cases[] = {{Path("a.kvl"), "图像尺寸: 600 x 300 像素", 100},
                 {Write("b.png", WritePng(TBitmap(960, 20))), "图像尺寸: 960 x 20 像素", 240},
                 {Write("large.jpg", large), "图像尺寸: 8000 x 8000 像素", 110},
                 {Write("large.png", WritePng(TBitmap(8000, 8000, 8))), "图像尺寸: 8000 x 8000 像素", 0},
                 {Write("cut.kvl", layered.read(1100)), "", 0}};
    TFileDialog dialog(&main, {}, OpenTypes());
    for (const auto& [path, label, width] : cases) {
        // Stands for the selection of a file in the list.
        emit dialog.currentChanged(path);
        EXPECT_EQ(dialog.findChild<QLabel*>("Label1")->text(), label);
        EXPECT_EQ(dialog.findChild<QLabel*>("Image1")->pixmap().width(), width);
    }
}

TEST_F(Files, TheJpegDialogTellsTheSizeOfTheFile)
{
    EXPECT_EQ(GetKB(12345), "12");
    EXPECT_EQ(GetKB(15000), "14.6");
    TBitmap picture(200, 200);
    for (int y = 0; y < 200; ++y)
        for (int x = 0; x < 200; ++x)
            picture.Pixels(y)[x] = {uint8_t(x * y), uint8_t(x), uint8_t(x ^ y)};
    qzLoadBitmap(main, picture);
    QString label;
    SaveAs("RadioButton2", "a.jpg", [&](QDialog& dialog) {
        dialog.findChild<TSpinEdit*>("SpinEdit1")->SetValue(40);
        label = dialog.findChild<QLabel*>("Label1")->text();
        return int(QDialog::Accepted);
    });
    // The label is compared with the real file, so the dialog has to use the same data as the
    // save.
    EXPECT_EQ(label, "压缩质量(文件体积 " + GetKB(QFileInfo(Path("a.jpg")).size()) + " KB):");
    EXPECT_EQ(LastQuality("JPEGCompress1"), 40);
    // The quality is a lasting setting, and later tests should find 90 again.
    KeepQuality("JPEGCompress1", 90);
}

TEST_F(Files, OnlyBitmapsThatAreLentOutComeByNumber)
{
    const TBitmap picture = Sample();
    // The number is valid as long as the handle lives. The optional makes it possible to end that
    // in the middle of the test.
    auto handle = std::make_optional<TBitmapHandle>(picture);
    const int64_t number = handle->Number;
    ASSERT_TRUE(CaptureBitmapProc(number) && qzAddlayerfrombmpid(main, number, 1, 2));
    EXPECT_EQ(Image().Layers[1].ly, 2);
    handle.reset();
    EXPECT_FALSE(qzAddlayerfrombmpid(main, number, 0, 0));
    // A plain address is no number that was lent out and must be refused, not followed.
    EXPECT_FALSE(CaptureBitmapProc(reinterpret_cast<int64_t>(&picture)));
    EXPECT_EQ(Image().LayerCount, 2);
}

TEST_F(Files, AddedPicturesFitAndLieInTheMiddle)
{
    qzLoadBitmap(main, TBitmap(40, 40));
    const QString wide = Write("wide.png", WritePng(TBitmap(80, 20)));
    ASSERT_TRUE(AddFileLayers(main, wide, "粘贴文件"));
    EXPECT_THAT(dialogs, ElementsAre("kvimage::TFormZoomToDocWH"));
    const TqzLayer& shrunk = Image().Layers[1];
    EXPECT_EQ(shrunk.nName, "wide");
    // The rectangle is used for position and size here. 80 by 20 is halved to 40 by 10, and (40 -
    // 10) / 2 = 15 puts it in the middle.
    EXPECT_EQ((TRect{shrunk.lx, shrunk.ly, shrunk.Width(), shrunk.Height()}), (TRect{0, 15, 40, 10}));
    EXPECT_EQ(shrunk.mark8.Row(0)[0], 255);

    // Rejecting the question about the size still adds the picture, at its full width of 80.
    answer = [](QDialog&) { return int(QDialog::Rejected); };
    ASSERT_TRUE(AddFileLayers(main, wide, "粘贴文件"));
    EXPECT_EQ(Image().Layers[2].Width(), 80);
    EXPECT_FALSE(AddFileLayers(main, Write("bad.png", "123456"), "粘贴文件"));
    EXPECT_EQ(Image().LayerCount, 3);
}

TEST_F(Files, AddedDocumentsBringAllTheirLayers)
{
    const auto source = std::make_unique<TqzImageVcl>();
    source->CreatePicLayers(true, clWhite, 24, 10, 10);
    source->AddLayerFromBitmap(TBitmap(4, 4));
    source->Layers[1].lx = 3;
    source->Layers[1].Transparency = 0.5;
    // A hidden layer and the mark of a calendar must not carry over: the added layer is shown and
    // its pen width is 0.
    source->Layers[1].nShow = false;
    source->Layers[1].nGraphic.nPenWidth = 1; // the mark of a calendar
    source->AddLayerFromBitmap(TBitmap(10, 10));
    source->Layers[2].nType = lkInvert;
    source->Layers[2].UseMark = true;
    source->Layers[2].Mark = TBitmap(10, 10);
    ASSERT_TRUE(SaveTokvlFileWithZlib(*source, Path("a.kvl")));

    qzLoadBitmap(main, TBitmap(40, 20));
    ASSERT_TRUE(main.AddFileLayer(Path("a.kvl")));
    // One layer was there and three come in, so Layers[1] of the source is now Layers[2].
    ASSERT_EQ(Image().LayerCount, 4);
    EXPECT_EQ(Image().Layers[2].lx, 3);
    EXPECT_EQ(Image().Layers[2].Transparency, 0.5);
    EXPECT_TRUE(Image().Layers[2].nShow);
    EXPECT_EQ(Image().Layers[2].nGraphic.nPenWidth, 0);
    EXPECT_EQ(Image().Layers[3].nType, lkInvert);
    EXPECT_EQ(Image().Layers[3].Mark.Width(), 40); // covers the new canvas
    // The three layers are one step for the user.
    main.ActiveDocument()->UnDoHistory();
    EXPECT_EQ(Image().LayerCount, 1);
}

TEST_F(Files, NewImagesFollowTheChoices)
{
    answer = [](QDialog& dialog) {
        dialog.findChild<TSpinEdit*>("SpinEdit1")->SetValue(300);
        dialog.findChild<QComboBox*>("Cb1")->setCurrentIndex(1);
        dialog.findChild<QComboBox*>("CB2")->setCurrentIndex(1);
        dialog.findChild<QLineEdit*>("Edit1")->setText("10");
        dialog.findChild<QLineEdit*>("Edit2")->setText("15");
        dialog.findChild<QRadioButton*>("Rb3")->setChecked(true);
        // The dialog is accepted here, so that its own checks run, and the result is passed on.
        dialog.accept();
        return dialog.result();
    };
    main.RunItem("N1");
    // 10 cm at 300 pixels an inch are 10 / 2.54 * 300 = 1181.1, and 15 cm are 1771.7, rounded to
    // 1772.
    EXPECT_EQ(Image().PicWidth, 1181);
    EXPECT_EQ(Image().PicHeight, 1772);
    EXPECT_EQ(Image().PicDPI, 300);
    // Rb3 gives a clear background, so the mask starts at 0.
    EXPECT_EQ(Image().Layers[0].mark8.Row(0)[0], 0);
    EXPECT_FALSE(main.ActiveDocument()->docchanged);
    EXPECT_TRUE(main.ActiveDocument()->windowTitle().startsWith("未命名 "));
    EXPECT_EQ(RegReadStr("New", "Height", {}), "15");

    // No memory, then no area.
    answer = [](QDialog& dialog) {
        dialog.findChild<QLineEdit*>("Edit1")->setText("999999");
        dialog.findChild<QLineEdit*>("Edit2")->setText("999999");
        return int(QDialog::Accepted);
    };
    main.RunItem("N1");
    // A hundredth of a centimetre rounds to no pixel at all, which the dialog refuses before an
    // image is made.
    TfrmNew dialog(nullptr, {.Width = "0.01", .WidthUnit = 1});
    dialog.accept();
    EXPECT_EQ(dialog.result(), QDialog::Rejected);
    EXPECT_THAT(messages,
                ElementsAre("创建图像失败！", "面积为 0 的图像是不存在的，请输入正确的图像宽度和高度。"));
    EXPECT_EQ(main.Documents().size(), 1u);
    // Neither failed attempt has replaced the remembered height.
    EXPECT_EQ(RegReadStr("New", "Height", {}), "15");
}

TEST(NewImage, KeepsThePixelsInOtherUnits)
{
    TfrmNew dialog(nullptr, {.Width = "400", .Height = "300", .DPI = 300});
    auto* units = dialog.findChild<QComboBox*>("Cb1");
    emit units->activated(1);
    // 400 pixels at 300 an inch are 400 / 300 * 2.54 cm.
    EXPECT_EQ(dialog.Values().Width, "3.38666666666667");
    EXPECT_EQ(dialog.Values().HeightUnit, 1);
    dialog.findChild<QLineEdit*>("Edit1")->setText("3.5");
    // The unit has not changed, so the typed 3.5 must not be converted a second time.
    emit units->activated(1); // chosen again
    EXPECT_EQ(dialog.Values().Width, "3.5");
    dialog.findChild<TSpinEdit*>("SpinEdit1")->SetValue(254);
    emit units->activated(0);
    // 3.5 cm at 254 pixels an inch are 350 pixels.
    EXPECT_EQ(dialog.Values().Width, "350");
    dialog.findChild<TSpinEdit*>("SpinEdit1")->SetValue(300);
    // The height was 300 pixels at 300 an inch, so 2.54 cm, which became 254 pixels at the lower
    // resolution. In pixels the later change of the resolution leaves it alone.
    EXPECT_EQ(dialog.Values().Height, "254"); // 2.54 cm
    // A half is rounded up.
    EXPECT_EQ(LengthInPixels("12.5", 0, 96), 13);
}

TEST(NewImage, LinesUpItsBackgrounds)
{
    TfrmNew dialog(nullptr, {});
    // The positions are set by the layout when the dialog is shown.
    dialog.show();
    const QRect first = dialog.findChild<QWidget*>("Rb1")->geometry();
    const QRect last = dialog.findChild<QWidget*>("Rb4")->geometry();
    EXPECT_EQ(std::pair(last.top(), last.bottom()), std::pair(first.top(), first.bottom()));
}

TEST(NewImage, ReusesDeletedPresets)
{
    const TNewImage image{.Width = "7", .Height = "8", .WidthUnit = 3, .HeightUnit = 3, .Background = 2};
    SavePreset("甲", image);
    SavePreset("乙", {});
    EXPECT_EQ(FindPreset("甲", {}), image);
    DeletePreset("甲");
    EXPECT_FALSE(FindPreset("甲", {}));
    // The new preset takes the place of the deleted one, so it comes before the other. Only the
    // last two names are compared, as there may be presets before them.
    SavePreset("丙", image);
    EXPECT_EQ(PresetNames().mid(PresetNames().size() - 2), (QStringList{"丙", "乙"}));
}

TEST(Gif, KeyColourHasAnEntryOfItsOwn)
{
    TBitmap picture(64, 8);
    for (int y = 0; y < 8; ++y)
        for (int x = 8; x < 64; ++x)
            picture.Pixels(y)[x] = {uint8_t(4 * x), uint8_t(30 * y), uint8_t(255 - x)};
    // The first 8 columns have the key colour and the others a gradient. In no kind of palette,
    // dithered or not, may a pixel of the gradient fall on the entry of the key.
    for (const auto colors :
         {TGifChoice::System, TGifChoice::Greys, TGifChoice::Optimized, TGifChoice::Given})
        for (const bool dither : {false, true}) {
            const TGIFImage gif = BuildGif(picture, {colors, TBitmap::GreyPalette(), dither, true, clWhite});
            const TGIFFrame& frame = gif.Frames[0];
            for (int x = 0; x < 64; ++x)
                EXPECT_EQ(frame.Image.Row(5)[x] == frame.TransparentIndex, x < 8) << colors << ' ' << x;
        }
}

// A ground that is not quite white. Only a key that the user chooses clears more than its own pixels.
TEST(Gif, AChosenKeyClearsWhatThePaletteMakesOfIt)
{
    TBitmap picture(60, 8);
    for (int y = 0; y < 8; ++y)
        for (int x = 0; x < 60; ++x)
            picture.Pixels(y)[x] = x < 30 ? PixelOf(clWhite - 0x010101 * (x % 3)) : TPixel{0, 0, 200};
    for (const auto colors : {TGifChoice::System, TGifChoice::Given})
        for (const bool near : {false, true}) {
            TGifChoice choice{colors, {clBlack, clWhite, ColorOf(200, 0, 0)}, true, true, clWhite, near};
            EXPECT_EQ(PaletteColor(picture, choice, picture.Pixel(2, 0)), clWhite);
            const TGIFFrame frame = BuildGif(picture, choice).Frames[0];
            // With near set, the whole ground is clear, because the palette turns it into white.
            // Without it only the columns 0, 3, 6 and so on are clear.
            for (int x = 0; x < 60; ++x)
                EXPECT_EQ(frame.Image.Row(5)[x] == frame.TransparentIndex, x < 30 && (near || x % 3 == 0))
                    << colors << ' ' << x;
        }
    // In greys a colour stands for its lightness.
    const TGifChoice greys{TGifChoice::Greys, {}, true, true, ColorOf(59, 59, 59), true};
    EXPECT_EQ(PaletteColor(picture, greys, picture.Pixel(40, 0)), greys.Key);
    const TGIFFrame frame = BuildGif(picture, greys).Frames[0];
    EXPECT_EQ(frame.Image.Row(0)[40], frame.TransparentIndex);
    EXPECT_NE(frame.Image.Row(0)[0], frame.TransparentIndex);
}

TEST(Palette, FewColoursGetTheirShades)
{
    TBitmap picture(10, 10);
    picture.FillColor(ColorOf(255, 0, 0));
    const TPalette red = BuildOptimizedPalette(picture);
    EXPECT_EQ(red[0], ColorOf(255, 0, 0));
    // The free entries are filled with a shade that is 15 darker, while the last one stays white.
    // Black has no darker shade and is repeated.
    EXPECT_EQ(red[1], ColorOf(240, 0, 0));
    EXPECT_EQ(red[254], ColorOf(240, 0, 0));
    EXPECT_EQ(red[255], clWhite);
    picture.FillColor(clBlack);
    EXPECT_EQ(BuildOptimizedPalette(picture)[254], clBlack);
}

TEST_F(Files, TheLatestTenAreRemembered)
{
    for (int i = 0; i < 12; ++i)
        AddFileHistory(main, Write(QString("&%1.png").arg(i), "123456"));
    // Opening the fifth again moves it to the top instead of listing it twice. The exchange file
    // after it is left out of the list.
    AddFileHistory(main, Path("&5.png"));
    AddFileHistory(main, Write("IMG_EDIT.bmpt", "123456"));
    const auto items = main.PopupMenu("N195")->actions();
    ASSERT_EQ(items.size(), 10);
    // In a menu an ampersand marks the shortcut, so one in a path is doubled. The stored text
    // below keeps it single.
    EXPECT_EQ(items[0]->text(), "&0. " + Path("&&5.png"));
    // From the top the list runs 5, 11, 10, 9, 8, 7, 6, 4, 3, 2.
    EXPECT_EQ(items[9]->data(), Path("&2.png"));
    EXPECT_EQ(RegReadStr("FileList", "1", {}), "&1. " + Path("&11.png"));
}

TEST_F(Files, CutPixelsArePastedWithTheirAlphaAndTakenBack)
{
    ASSERT_TRUE(qzLoadBitmap(main, Sample()));
    TqzImageVcl& img = Image();
    img.backColor = clWhite;
    img.SelRgn = {};
    img.SelRgn.nRgn = TBitmap(3, 2, 8);
    img.SelRgn.nRgn.Fill(0);
    // Only the half-transparent blue pixel at (2, 1) is selected.
    img.SelRgn.nRgn.Row(1)[2] = 255;
    img.SelRgn.nType = skMask;
    img.SelRgn.nSeled = true;

    main.RunItem("T1");
    EXPECT_EQ(img.Layers[0].mark8.Row(1)[2], 0);
    // The program's own format ends with the pixel and its alpha, ff 00 00 80.
    EXPECT_EQ(QGuiApplication::clipboard()->mimeData()->data("qzimage_Bitmap").toHex(),
              "51005a004c0000000100000001000000ff000080");
    // The plain image for other programs has no alpha: blue at 128 of 255 over the white
    // background gives 127 for red and green.
    EXPECT_EQ(QGuiApplication::clipboard()->image().pixel(0, 0), qRgb(127, 127, 255));

    main.RunItem("P2");
    ASSERT_EQ(img.LayerCount, 2);
    // The pixel returns to the place from which it was cut.
    EXPECT_EQ(TPoint(img.Layers[1].lx, img.Layers[1].ly), TPoint(2, 1));
    EXPECT_EQ(img.Layers[1].mark8.Row(0)[0], 128);
    EXPECT_FALSE(img.SelRgn.nSeled);
    // Three steps take back the paste and the cut and bring the selection back.
    for (int step = 0; step < 3; ++step)
        main.ActiveDocument()->UnDoHistory();
    EXPECT_EQ(img.LayerCount, 1);
    EXPECT_TRUE(img.SelRgn.nSeled);
    EXPECT_EQ(img.Layers[0].mark8.Row(1)[2], 128);

    main.RunItem("N482");
    // The refused copies must not empty the clipboard. N8 then makes an image out of the pixel
    // that was cut before, hence the width of 1.
    main.RunItem("C3"); // an adjustment layer leaves the clipboard as it is
    EXPECT_THAT(messages, ElementsAre("当前图层是“调整图层”，不能复制。"));
    img.CurrID = 0;
    img.CurrentLayer().Data = {};
    img.CurrentLayer().mark8 = {};
    main.RunItem("N117"); // as does one without pixels
    main.RunItem("N8");
    EXPECT_EQ(Image().PicWidth, 1);
    EXPECT_TRUE(main.ActiveDocument()->docchanged);

    ASSERT_TRUE(qzLoadBitmap(main, TBitmap(100, 80)));
    SelectSquare(Image(), 40, 10, 20);
    main.RunItem("P2");
    // With a selection, the pixel goes to its middle: 40 + (20 - 1) / 2 = 49 and 10 + 9 = 19.
    EXPECT_EQ(TPoint(Image().Layers[1].lx, Image().Layers[1].ly), TPoint(49, 19));
}

TEST_F(Files, CopiedFilesArePastedBeforeAPictureAndBentBlocksAreRefused)
{
    ASSERT_TRUE(qzLoadBitmap(main, Sample()));
    const QString broken = Write("b.png", "no picture");
    auto* data = new QMimeData;
    data->setUrls({QUrl::fromLocalFile(Write("a.png", WritePng(Sample()))), QUrl::fromLocalFile(broken),
                   QUrl::fromLocalFile(Path("missing.png"))});
    // The clipboard offers an image beside the files. The layer's name "a" shows that the files
    // were taken.
    data->setImageData(Sample().View().copy());
    QGuiApplication::clipboard()->setMimeData(data);
    main.RunItem("P2");
    ASSERT_EQ(Image().LayerCount, 2);
    EXPECT_EQ(Image().Layers[1].nName, "a");
    // The damaged file is reported, while the path that does not exist is passed over.
    EXPECT_THAT(messages, ElementsAre("粘贴文件 " + broken + " 失败！"));

    // Sizes that do not fit the four bytes of pixels: cut off, twice as large as the data, so
    // large that a product overflows, and negative.
    for (const char* sizes : {"", "0200000001000000", "ffffff7fffffff7f", "ffffffffffffffff"}) {
        data = new QMimeData;
        data->setData("qzimage_Bitmap",
                      QByteArray::fromHex(QByteArray("51005a004c000000") + sizes + "01020304"));
        QGuiApplication::clipboard()->setMimeData(data);
        EXPECT_FALSE(GetBmpFromClipboard1()) << sizes;
    }
}

TEST_F(Files, APngOfAnotherProgramIsCheckedBeforeItIsPasted)
{
    const auto paste = [](const QByteArray& png) {
        auto* const data = new QMimeData;
        data->setData("image/png", png);
        QGuiApplication::clipboard()->setMimeData(data);
        return GetBmpFromClipboard1();
    };
    const QByteArray sound = WritePng(Sample());
    const auto picture = paste(sound);
    EXPECT_TRUE(picture && picture->SameSize(Sample()));
    // A chunk behind the header claims far more data than the file holds, and the picture has to
    // be refused for it.
    EXPECT_FALSE(paste(QByteArray(sound).insert(33, QByteArray::fromHex("7FFFFFF0 74455874 41"))));
    EXPECT_GT(QImageReader::allocationLimit(), 128); // pictures in other formats are read by Qt itself

    // With no memory free the sound picture throws instead of counting as damaged.
    const QScopedValueRollback none(
        FreeMemory, +[] { return std::size_t(0); });
    EXPECT_THROW(paste(sound), std::bad_alloc); // the command tells the user
}

// Each question costs seconds when the owner of the clipboard hangs.
TEST_F(Files, TheClipboardIsAskedOnceForWhatItOffers)
{
    struct TOwner : QMimeData
    {
        // Counts the questions for formats and for data alike. It is mutable because both methods
        // are const.
        mutable int asked = 0;
        bool hangs = true;
        QStringList formats() const override
        {
            ++asked;
            return hangs ? QStringList() : QStringList{"application/x-qt-image"};
        }
        QVariant retrieveData(const QString&, QMetaType) const override
        {
            ++asked;
            return {};
        }
    };
    auto* const owner = new TOwner;
    QGuiApplication::clipboard()->setMimeData(owner);
    // Setting the data can already ask the owner, so the count starts after it.
    owner->asked = 0;
    main.UpdateMenus();
    EXPECT_FALSE(ClipboardHasPicture() || ClipboardHasFiles() || GetBmpFromClipboard1());
    EXPECT_TRUE(ClipboardFiles().isEmpty() && NoteOnClipboard().isEmpty());
    // The calls above have to share one answer, also when that answer was empty.
    EXPECT_LE(owner->asked, 1);
    // It goes on, and later the user comes back from it.
    owner->hangs = false;
    // Stops the clock at the present time, so only the loop below moves it.
    const QScopedValueRollback clock(FixedTickCount, std::optional(TickCount()));
    // When the application becomes active at once, the old empty answer still holds. After 10,000
    // more ticks the owner is asked again and its picture is found.
    for (const bool later : {false, true}) {
        *FixedTickCount += later ? 10'000 : 0;
        emit qApp->applicationStateChanged(Qt::ApplicationActive);
        EXPECT_EQ(ClipboardHasPicture(), later);
    }
}

TEST_F(Files, ABlankAtTheEndBelongsToTheNameOfTheFileThatHasIt)
{
    Write("a.png", WritePng(TBitmap(3, 3)));
    Write("a.png ", WritePng(TBitmap(5, 5)));
    ASSERT_TRUE(main.OpenFile(Path("a.png ")));
    EXPECT_EQ(Image().PicWidth, 5);
    EXPECT_EQ(main.PopupMenu("N195")->actions()[0]->data(), Path("a.png "));
    // No file has two blanks at its end, so they are dropped and the plain name opens, 3 pixels
    // wide.
    ASSERT_TRUE(main.OpenFile(Path("a.png  ")));
    EXPECT_EQ(Image().PicWidth, 3);
}
