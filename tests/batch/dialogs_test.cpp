/*
 * Runs the batch commands through their dialogs on a temporary folder and checks the files and
 * documents that come out. Run opens a command, fills its file list, sets its controls and accepts
 * it, while MessageAnswer replies to message boxes and keeps the last text in told. Converted
 * files are read back from subfolders beside the sources. As the fixture answers No when a result
 * exists, a test that repeats a command has to allow for results that are kept.
 */
#include "batch/batch.h"
#include "codecs/bmp.h"
#include "codecs/exif.h"
#include "codecs/pictures.h"
#include "formats/layered_files.h"
#include "model/selection.h"
#include "platform/files.h"
#include "raster/planes.h"
#include "support/golden.h"
#include "support/window_test.h"
#include "ui/controls.h"
#include "ui/file_dialog.h"
#include "ui/file_list.h"

#include <QListWidget>
#include <QPlainTextEdit>
#include <QTemporaryDir>

using testing::AllOf;
using testing::HasSubstr;

namespace
{
// Five pictures of 80 x 40, of which the JPEG lies on its side, a broken one and a missing one.
class Batches : public WindowTest
{
protected:
    Batches() : WindowTest({})
    {
        const auto with = [](const char* picture) {
            return Joined(PictureOf(picture).colors, PictureOf(picture).alpha, 1);
        };
        TBitmap indexed(80, 40, 8);
        indexed.SetPalette(TPalette{ColorOf(9, 8, 7), ColorOf(200, 100, 50)});
        indexed.Fill(1);
        // Stored as 40 x 80 with orientation 6, it stands upright at 80 x 40. The length 2 is
        // given because the value contains a zero byte, at which a plain C string would end.
        Write("turned.jpg",
              WriteJpeg(TBitmap(40, 80), {.App1 = WriteExif({{exOrientation, 3, QByteArray("\6\0", 2)}})}));
        Write("indexed.bmp", WriteBmp(indexed));
        Write("alpha.bmp", WriteBmp(with("F(80,40,#FF0000,100)")));
        Write("clear.png", WritePng(with("F(80,40,#FF0000,51)")));
        Write("white.bmp", WriteBmp(TBitmap(80, 40)));
        Write("broken.gif", "GIF89a");
        files << folder.filePath("missing.jpg");
        // No to the question about an existing file keeps that file; any other box gets Ok.
        MessageAnswer = [this](const QString& text) {
            told = text.toStdString();
            return text.contains("已存在") ? QMessageBox::No : QMessageBox::Ok;
        };
    }
    void Write(const QString& name, const QByteArray& bytes)
    {
        files << folder.filePath(name);
        ReplaceFile(files.last(), bytes);
    }
    TBitmap Result(const QString& name) const
    {
        // An unreadable result becomes a default picture, so that a test fails in its comparison
        // and not on an empty optional.
        return ReadPicture(folder.filePath(name)).value_or(TPictureFile{}).Bitmap;
    }

    // Lists the files, clicks the named buttons or sets NAME=NUMBER, and starts.
    void Run(const QString& item, const QString& words, const std::function<void(QDialog&)>& more = {})
    {
        // The answer refers to Run's own parameters, so it is valid only until Run returns.
        DialogAnswer = [&](QDialog& dialog) {
            // A file dialog opens from a button of the batch dialog, as with BitBtn1, and gets the
            // same picture each time.
            if (auto* open = qobject_cast<TFileDialog*>(&dialog)) {
                open->selectFile(folder.filePath("alpha.bmp"));
                return QDialog::Accepted;
            }
            for (const QString& file : files)
                static_cast<TFileList*>(dialog.findChild<QTableWidget*>("LV"))->AddFileToLst(file);
            // SpinEdit1=30 sets a number, Cb=1 picks an entry of a list, and a bare name such as
            // CheckBox2 is clicked. The words are applied from left to right, and each name must
            // exist in the dialog.
            for (const QString& word : words.split(' ', Qt::SkipEmptyParts)) {
                QWidget* const control = dialog.findChild<QWidget*>(word.section('=', 0, 0));
                const int value = word.section('=', 1).toInt();
                if (auto* spin = qobject_cast<TSpinEdit*>(control))
                    spin->SetValue(value);
                else if (auto* list = qobject_cast<QComboBox*>(control))
                    list->setCurrentIndex(value);
                else if (auto* rows = qobject_cast<QListWidget*>(control))
                    rows->setCurrentRow(value);
                else
                    static_cast<QAbstractButton*>(control)->click();
            }
            if (more)
                more(dialog);
            dialog.accept();
            return QDialog::Rejected;
        };
        main.RunItem(item);
    }
    void ExpectTwoFailures() const
    {
        EXPECT_THAT(told, AllOf(HasSubstr(" 2 个"), HasSubstr("broken.gif"), HasSubstr("missing.jpg")));
    }

    QTemporaryDir folder;
    QStringList files;
    std::string told; // by the last message box
};
}

TEST_F(Batches, ConversionCopiesOrEncodesAndKeepsWhatTheUserKeeps)
{
    Run("N387", "");
    ExpectTwoFailures();
    // A JPEG that is to become a JPEG is copied, so its size in bytes does not change.
    EXPECT_EQ(FileSizeOf(folder.filePath("转换后的jpg文件/turned.jpg")), FileSizeOf(files[0]));
    // Red with alpha 51 on white leaves 255 - 51 = 204 for green; the 3 allows for the loss in a
    // JPEG.
    EXPECT_NEAR(Result("转换后的jpg文件/clear.jpg").Pixel(5, 5).g, 204, 3);
    Run("N387", "Cb=1");
    EXPECT_EQ(Result("转换后的png文件/turned.png").Width(), 80);
    EXPECT_EQ(Result("转换后的png文件/alpha.png").Pixels32(5)[5].a, 100);
    ReplaceFile(folder.filePath("转换后的png文件/white.png"), "kept");
    Run("N387", "Cb=1");
    EXPECT_EQ(FileSizeOf(folder.filePath("转换后的png文件/white.png")), 4);
    // The file that the user kept is not counted as a failure.
    ExpectTwoFailures();

    // All but one pixel are black and clear, and in the BMP they have to turn white.
    TBitmap deleted(4, 4, 32);
    deleted.FillColor(clBlack);
    deleted.Pixels32(0)[0].a = 255;
    Write("deleted.png", WritePng(deleted));
    Run("N387", "Cb=2");
    EXPECT_EQ(Result("转换后的bmp文件/deleted.bmp").Color(2, 2), clWhite);
}

TEST_F(Batches, WhatIsMerelyNamedLikeTheFormatIsConverted)
{
    files.clear();
    // PNG data under a JPEG name, and BMP data under a PNG name: copying them because of the name
    // would give files of the wrong type.
    Write("named.jpg", WritePng(TBitmap(8, 8)));
    Write("named.png", WriteBmp(TBitmap(8, 8)));
    Run("N387", "");
    Run("N387", "Cb=1");
    EXPECT_TRUE(isjpgfile(folder.filePath("转换后的jpg文件/named.jpg")));
    EXPECT_TRUE(isPngfile(folder.filePath("转换后的png文件/named.png")));
}

TEST_F(Batches, LayersLieOnTheirOwnBackgroundWhereTheResultIsOpaque)
{
    const auto layered = std::make_unique<TqzImageVcl>();
    ASSERT_TRUE(layered->AssignBitmap(TBitmap(80, 80, 32))); // wholly clear
    layered->BackType = 1;
    layered->backColor = ColorOf(200, 100, 50);
    files = {folder.filePath("a.kvl")};
    ASSERT_TRUE(SaveTokvlFileWithZlib(*layered, files[0]));
    Run("N387", "");
    // Blue near 50 shows the layers' own background; on plain white it would be 255.
    EXPECT_NEAR(Result("转换后的jpg文件/a.jpg").Pixel(5, 5).b, 50, 3);
    Run("N426", "Rb1");
    EXPECT_EQ(main.ActiveDocument()->qzImg->ShowBmp.Color(80, 80), layered->backColor);
    Run("N426", "");
    EXPECT_EQ(main.ActiveDocument()->qzImg->ShowBmp.Color(100, 100), layered->backColor);
}

// A photo whose top left corner is black, in each way that it may be stored.
TEST_F(Batches, ResultsStandUprightInTheirResolution)
{
    constexpr struct
    {
        bool right, bottom; // where the corner is stored
    } corners[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}, {0, 1}, {1, 1}, {1, 0}};
    files.clear();
    for (int i = 0; i < 8; ++i) {
        // Index i stands for orientation i + 1. From 5 on the sides are exchanged, so 32 x 16 is
        // stored as 16 x 32; orientation 6, for instance, has the corner at the bottom left.
        TBitmap stored = i < 4 ? TBitmap(32, 16) : TBitmap(16, 32);
        const int width = stored.Width() / 2, height = stored.Height() / 2;
        TBitmap corner(width, height);
        corner.FillColor(clBlack);
        TCanvas(stored).Draw(corners[i].right * width, corners[i].bottom * height, corner);
        const QByteArray app1 = WriteExif({{exOrientation, 3, QByteArray(1, char(i + 1)) + '\0'}});
        Write(QString("%1.jpg").arg(i), WriteJpeg(stored, {.Quality = 100, .Dpi = 200, .App1 = app1}));
    }
    Run("N387", "Cb=1");
    Run("N424", "Cb2=5 SpinEdit2=-90"); // the text lies outside
    for (int i = 0; i < 8; ++i)
        for (const char* result : {"转换后的png文件/%1.png", "加入文字后的图像/%1.jpg"}) {
            const auto file = ReadPicture(folder.filePath(QString(result).arg(i)));
            ASSERT_TRUE(file) << i;
            EXPECT_EQ(file->Dpi, 200);
            EXPECT_EQ(file->Bitmap.Box(), (TRect{0, 0, 32, 16})) << i;
            // A quarter turn left out would change the box; a half turn or a mirroring left out
            // moves the black quarter away from 8, 4.
            EXPECT_LT(file->Bitmap.Pixel(8, 4).g, 9) << i;
            EXPECT_GT(file->Bitmap.Pixel(24, 4).g, 246) << i;
            EXPECT_GT(file->Bitmap.Pixel(8, 12).g, 246) << i;
        }
}

TEST_F(Batches, AResultThatCannotBeWrittenCountsAsFailed)
{
    const QTemporaryDir elsewhere;
    const auto failures = [&] {
        Run("N387", "Cb=2");
        return QString::fromStdString(told).section("未能处理：\n", 1).trimmed().split('\n');
    };
    files = {folder.filePath("white.bmp"), folder.filePath("clear.png"), folder.filePath("indexed.bmp")};
    // Two of the three results cannot be written because a folder already has their name; the
    // third must not suffer from it.
    for (const char* result : {"white.bmp", "clear.bmp"}) // one is copied, one converted
        ASSERT_TRUE(QDir(folder.path()).mkpath(QString("转换后的bmp文件/") + result)); // not a file
    // Yes to overwriting, so that a failure comes from the disk and not from a kept file.
    MessageAnswer = [this](const QString& text) {
        told = text.toStdString();
        return QMessageBox::Yes;
    };
    EXPECT_EQ(failures(), files.first(2));
    // A folder from an archive may hold a link to any other.
    QDir(folder.filePath("转换后的bmp文件")).removeRecursively();
    // The result folder is now a link: all three files must fail, and the folder that it points to
    // must stay empty.
    ASSERT_TRUE(QFile::link(elsewhere.path(), folder.filePath("转换后的bmp文件")));
    EXPECT_EQ(failures(), files);
    EXPECT_TRUE(QDir(elsewhere.path()).isEmpty());
}

TEST_F(Batches, ResizingKeepsFormatPaletteAndAlpha)
{
    Run("N423", "SpinEdit4=300");
    ExpectTwoFailures();
    const auto photo = ReadPicture(folder.filePath("缩放后的图像文件/turned.jpg"));
    EXPECT_EQ(photo->Bitmap.Box(), (TRect{0, 0, 40, 20}));
    EXPECT_EQ(photo->Dpi, 300);
    EXPECT_EQ(Result("缩放后的图像文件/indexed.bmp").Bits(), 8);
    EXPECT_EQ(Result("缩放后的图像文件/indexed.bmp").Color(3, 3), ColorOf(200, 100, 50));
    EXPECT_EQ(Result("缩放后的图像文件/clear.png").Pixels32(3)[3].a, 51);

    // Without this the second run would meet its earlier results and keep them.
    QDir(folder.filePath("缩放后的图像文件")).removeRecursively();
    Run("N423", "SpinEdit2=20 SpinEdit3=30 CheckBox2");
    const TBitmap padded = OnWhite(Result("缩放后的图像文件/clear.png"));
    // In proportion 80 x 40 becomes 20 x 10, which leaves (30 - 10) / 2 = 10 rows of padding
    // above: row 9 is empty and row 10 the first of the picture.
    EXPECT_EQ(padded.Box(), (TRect{0, 0, 20, 30}));
    EXPECT_EQ(padded.Color(0, 9), clWhite);
    EXPECT_EQ(padded.Color(0, 10), ColorOf(255, 204, 204));
    EXPECT_EQ(Result("缩放后的图像文件/indexed.bmp").Color(0, 9), clWhite);
}

TEST_F(Batches, ResizingACutOutLeavesNoRim)
{
    TBitmap cutout(80, 40, 32);
    for (int y = 0; y < 40; ++y)
        std::fill_n(cutout.Pixels32(y) + 20, 40, TPixel32{0, 0, 200, 255});
    files.clear();
    Write("cutout.png", WritePng(cutout));
    Run("N423", "SpinEdit1=30");
    const TBitmap small = Result("缩放后的图像文件/cutout.png");
    for (int x = 0; x < 24; ++x) {
        const TPixel32 pixel = small.Pixels32(6)[x];
        // Averaging with the clear surroundings would tint the pixels at the edge. Here a pixel
        // keeps the pure colour wherever it has any alpha, and is white where it has none.
        EXPECT_EQ(WithoutAlpha(pixel), pixel.a ? TPixel(0, 0, 200) : TPixel(255, 255, 255)) << x;
    }
}

TEST_F(Batches, TextLogoAndFrameLandOnEachPicture)
{
    Run("N424", "Cb2=2 SpinEdit2=0",
        [](QDialog& dialog) { dialog.findChild<QPlainTextEdit*>()->setPlainText("%序号%"); });
    ExpectTwoFailures();
    const TBitmap numbered = Result("加入文字后的图像/white.bmp");
    EXPECT_EQ(numbered.Bits(), 24);
    int left = 0, right = 0;
    for (int y = 0; y < 40; ++y)
        for (int x = 0; x < 80; ++x)
            (x < 20 ? left : right) += numbered.Pixel(x, y).r < 128;
    EXPECT_GT(left, 20);
    EXPECT_EQ(right, 0);
    EXPECT_EQ(Result("加入文字后的图像/alpha.bmp").Pixels32(39)[79].a, 100);

    Run("Logo1", "");
    EXPECT_THAT(told, HasSubstr("请首先设置正确的图标文件位置"));
    Run("Logo1", "BitBtn1");
    ExpectTwoFailures();
    const TBitmap marked = Result("加入图标后的图像/white.bmp");
    // The logo is alpha.bmp, red with alpha 100, so white turns to 255 - 100 = 155 in green and
    // blue. Column 69 is its last and row 10 its first, which leaves a margin of 10 at the right
    // and at the top.
    EXPECT_EQ(marked.Color(69, 10), ColorOf(255, 155, 155));
    EXPECT_EQ(marked.Color(70, 10), clWhite);
    EXPECT_EQ(marked.Color(69, 9), clWhite);

    Run("N463", "");
    EXPECT_THAT(told, HasSubstr("请首先选中要添加的相框"));
    Run("N463", "ListBox1=1 LV2=0");
    ExpectTwoFailures();
    const TBitmap framed = Result("加入相框后的图像/indexed.bmp");
    EXPECT_EQ(framed.Pixels32(20)[40], (TPixel32{50, 100, 200, 255}));
    EXPECT_NE(framed.Color(0, 20), ColorOf(200, 100, 50));
}

TEST_F(Batches, CollagesOpenAsPages)
{
    Run("N426", "Rb1 SpinEdit1=10 SpinEdit2=2 SpinEdit3=2");
    ExpectTwoFailures();
    // Five readable pictures at four to a page make two pages.
    ASSERT_EQ(main.Documents().size(), 2);
    const TBitmap& grid = main.Documents()[0]->qzImg->Layers[0].Data;
    EXPECT_EQ(grid.Box(), (TRect{0, 0, 20, 20}));
    EXPECT_EQ(grid.Color(10, 9), ColorOf(200, 100, 50));

    Run("N426", "");
    const TqzImageVcl& layered = *main.ActiveDocument()->qzImg;
    // One background, then a picture and a caption for each of the five readable files: 1 + 2 * 5
    // = 11. Layer 3 is thus the second picture and layer 4 its caption.
    EXPECT_EQ(layered.LayerCount, 11);
    EXPECT_EQ(LayerFrame(layered, 3), (TRect{200, 60, 360, 140}));
    EXPECT_EQ(layered.Layers[4].nType, lkText);

    Run("N426", "CheckBox2 Ck");
    const TqzImageVcl& flat = *main.ActiveDocument()->qzImg;
    EXPECT_EQ(CanvasFrame(flat), (TRect{0, 0, 900, 392}));
    EXPECT_EQ(SelectedBox(flat.Layers[0].mark8), (TRect{8, 48, 888, 128}));

    const QString photo = "mmexport1715908087.654";
    Write(photo + ".png", WritePng(TBitmap(80, 40)));
    for (const auto& [words, end] : {std::pair{"", "087.654"}, {"CheckBox1", "7.654.png"}}) {
        Run("N426", words);
        // The sixth picture is layer 11 and its caption 12. A long name is cut at its front to fit
        // the 160 pixels, while nName keeps it whole.
        const TqzLayer& caption = main.ActiveDocument()->qzImg->Layers[12];
        EXPECT_LE(caption.Width(), 160);
        EXPECT_TRUE(TextOf(caption.nFont.nText).endsWith(end)) << TextOf(caption.nFont.nText).toStdString();
        EXPECT_EQ(caption.nName, photo);
    }

    for (const char* words :
         {"SpinEdit4=-1000", "SpinEdit1=1000 SpinEdit2=1000 SpinEdit4=1000 SpinEdit5=1000"}) {
        files = QStringList(words[9] == '1' ? 5000 : 1, files[0]);
        Run("N426", words);
        EXPECT_THAT(told, HasSubstr("无法生成"));
    }
    // Two pages, the layered one, the flat one and two with the long name; the refused runs added
    // none.
    EXPECT_EQ(main.Documents().size(), 6);
}
