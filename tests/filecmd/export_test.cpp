/*
 * Checks what leaves a document as a print, a clipboard picture, a photo print, HTML slices or a
 * camera shot, mostly by reading the result back. Export answers the dialogs: file dialogs get
 * target, named ones run their entry in answers, and the rest return otherwise. Load must run
 * before document and img are used, as it points them at the new document. Printed pages are
 * turned into pixels by outside tools, pdftoppm and pdfimages, and compared there.
 */
#include "codecs/pictures.h"
#include "filecmd/camera.h"
#include "filecmd/documents.h"
#include "filecmd/flat_picture.h"
#include "filecmd/printing.h"
#include "formats/exchange.h"
#include "platform/canvas.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "raster/resample.h"
#include "support/desktop.h"
#include "support/random_layers.h"
#include "support/window_test.h"
#include "ui/spin_edit.h"

#include <QClipboard>
#include <QPrintDialog>
#include <QPrinter>
#include <QProcess>

using namespace kvimage;
using testing::ElementsAre;
using testing::HasSubstr;

// Hardly two neighbours are alike, and none is light.
static TBitmap Pattern(int width, int height)
{
    // Values stay below 100, so InkOf, which takes grey below 160 as ink, sees the whole picture.
    TBitmap picture(width, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            picture.Pixels(y)[x] = {uint8_t(x * 7 % 100), uint8_t(y * 11 % 100), uint8_t((x * y + x) % 100)};
    return picture;
}

static QImage Pixels(const TBitmap& picture)
{
    // The deep copy owns its pixels and no longer depends on the bitmap. RGB32 leaves alpha out of
    // the comparison.
    return picture.View().convertToFormat(QImage::Format_RGB32).copy();
}

class Export : public WindowTest
{
protected:
    Export() : WindowTest(TSize{})
    {
        // Runs for dialogs inside dialogs as well, so an entry in answers can change target or
        // otherwise before it triggers the next one.
        DialogAnswer = [this](QDialog& dialog) {
            if (auto* file = qobject_cast<QFileDialog*>(&dialog)) {
                file->selectFile(target);
                return int(QDialog::Accepted);
            }
            const auto answer = answers.find(dialog.objectName());
            if (answer == answers.end())
                return otherwise;
            answer->second(dialog);
            return int(QDialog::Accepted);
        };
    }

    void Load(const TBitmap& picture)
    {
        qzLoadBitmap(main, picture);
        document = main.ActiveDocument();
        img = document->qzImg.get();
    }

    QTemporaryDir folder;
    QString target;                                           // of the file dialog
    std::map<QString, std::function<void(QDialog&)>> answers; // by the dialog's name
    int otherwise = QDialog::Accepted;
};

TEST(Printing, MakesOnlyWhatLiesOnThePage)
{
    const TBitmap picture = Pattern(40, 30);
    // The first place is 133 by 100 and hangs over the page of 60 by 50 on all sides. The page
    // shows the part of the scaled picture that starts at (13, 7), and PrintedPart must give just
    // those pixels, as if the whole had been scaled and then cut.
    for (const TRect place : {TRect{-13, -7, 120, 93}, TRect{-5, 20, 35, 80}})
        for (const auto& [method, resample] :
             {std::pair(2, &ResampleBilinear24), {3, ResampleBicubic24}, {9, ResampleBicubic24}}) {
            TBitmap whole;
            resample(picture, whole, place.Width(), place.Height());
            const TRect seen = Intersection(place, {0, 0, 60, 50}).Moved(-place.left, -place.top);
            EXPECT_EQ(Pixels(PrintedPart(picture, place, {60, 50}, method)),
                      Pixels(whole).copy(seen.left, seen.top, seen.Width(), seen.Height()));
        }
    // 400,000 by 400,000 pixels of 3 bytes are 480 billion bytes, so the part has to be computed
    // alone.
    for (int method = 0; method < 4; ++method) // whole, it would take 480 GB
        EXPECT_EQ(PrintedPart(picture, {-200000, -200000, 200000, 200000}, {60, 50}, method).Width(), 60);
}

// The dark part of each page, at 100 pixels an inch.
static std::vector<QRect> InkOf(const QString& pdf)
{
    const QTemporaryDir pages;
    QProcess::execute("pdftoppm", {"-r", "100", "-gray", pdf, pages.filePath("page")});
    std::vector<QRect> boxes;
    // The list is sorted by name, which puts the pages in their order.
    for (const QFileInfo& file : QDir(pages.path()).entryInfoList(QDir::Files)) {
        const QImage page(file.filePath());
        // The reference holds until the next emplace_back, so it is used within this round only.
        QRect& ink = boxes.emplace_back();
        for (int y = 0; y < page.height(); ++y)
            for (int x = 0; x < page.width(); ++x)
                if (qGray(page.pixel(x, y)) < 160)
                    ink |= QRect(x, y, 1, 1);
    }
    return boxes;
}

MATCHER_P(IsAbout, box, "")
{
    // Leaves room for the rounding between the units of the printer and 100 pixels an inch.
    return (arg.topLeft() - box.topLeft()).manhattanLength() <= 2 &&
           (arg.bottomRight() - box.bottomRight()).manhattanLength() <= 3;
}

TEST_F(Export, PrintsAtThePlaceAndSizeOfThePageSetup)
{
    Load(Pattern(300, 600));
    // At 300 pixels an inch the picture is 1 by 2 inches, or 100 by 200 pixels in InkOf.
    img->PicDPI = 300;
    const QString pdf = folder.filePath("out.pdf");
    Printer().setOutputFileName(pdf);
    answers["TForm13"] = [](QDialog& dialog) {
        dialog.findChild<QCheckBox*>("Ck1")->setChecked(false);
        auto* left = dialog.findChild<QLineEdit*>("Edit1");
        left->setText("2.54");
        // setText does not emit textEdited, so the signal of a typing user is sent by hand.
        emit left->textEdited("2.54");
    };
    ExpectMessage("请先进行页面设置");
    // The left edge of 2.54 cm is one inch, 100 pixels. Vertically the picture is centred on A4,
    // which is 1169 pixels high: 584 - 100 = 484.
    const QRect place(100, 1169 / 2 - 100, 100, 200);
    for (int method = 0; method < 4; ++method) {
        SetSetting("Application", "PrintStretch", method);
        main.RunItem("P1");
        EXPECT_THAT(InkOf(pdf), ElementsAre(IsAbout(place))) << method;
    }

    img->SelRgn.nType = skMask;
    // 150 pixels at 300 an inch are half an inch, so 50 by 50 pixels on the page. The two copies
    // come as two pages.
    img->SelRgn.nRgn = TkvBitmapEx(150, 150, 8);
    img->SelRgn.nSeled = true;
    DialogAnswer = [](QDialog& dialog) {
        EXPECT_TRUE(static_cast<QPrintDialog&>(dialog).testOption(QPrintDialog::PrintSelection));
        Printer().setPrintRange(QPrinter::Selection);
        Printer().setCopyCount(2);
        return int(QDialog::Accepted);
    };
    main.RunItem("P1");
    const QRect half(100, 1169 / 2 - 25, 50, 50); // centred by itself
    EXPECT_THAT(InkOf(pdf), ElementsAre(IsAbout(half), IsAbout(half)));

    // The first path cannot be created. The second one opens, but a write to it fails because the
    // device is full.
    for (const QString& path : {folder.filePath("missing/out.pdf"), QString("/dev/full")}) {
        Printer().setOutputFileName(path);
        ExpectMessage("打印失败！");
        main.RunItem("P1");
    }
    Printer().setOutputFileName(pdf);
    main.RunItem("P1");
    EXPECT_THAT(InkOf(pdf), ElementsAre(IsAbout(half), IsAbout(half))) << "the printer works again";

    Printer().setOutputFileName(folder.filePath("out")); // gets its extension, which exists
    ExpectMessage("out.pdf 已经存在", QMessageBox::Yes);
    main.RunItem("P1");
    EXPECT_EQ(Printer().outputFileName(), pdf);

    DialogAnswer = [](QDialog&) { // a PDF file keeps the margins of the printer before it
        // The upper margin of 90 points must not shift the picture: it is centred on the sheet,
        // 827 pixels high, and not on the area inside the margins. The selection and the two
        // copies of the earlier prints no longer apply.
        const QMarginsF margins(0, 90, 0, 0);
        Printer().setPageLayout(
            {QPageSize(QPageSize::A5), QPageLayout::Portrait, {}, QPageLayout::Point, margins});
        return int(QDialog::Accepted);
    };
    main.RunItem("P1");
    EXPECT_THAT(InkOf(pdf), ElementsAre(IsAbout(QRect(100, 827 / 2 - 100, 100, 200)))) << "centred on A5";

    DialogAnswer = [](QDialog& dialog) {
        auto* const left = dialog.findChild<QLineEdit*>("Edit1");
        // 99 cm from the left is beyond the paper, so nothing is left to print.
        left->setText("99");
        emit left->textEdited("99");
        return int(QDialog::Accepted);
    };
    main.RunItem("T2");
    DialogAnswer = [](QDialog&) { return int(QDialog::Accepted); };
    ExpectMessage("图像不在纸张范围内。");
    main.RunItem("P1");
}

TEST_F(Export, WhatLeavesADocumentLooksAsItsWindow)
{
    Load(TBitmap(1, 1));
    const QString pdf = folder.filePath("out.pdf");
    Printer().setOutputFileName(pdf);
    SetSetting("Application", "PrintStretch", 0); // prints each pixel as one
    // The page has to be set up once, or the first print would bring a message.
    main.RunItem("T2");
    for (int seed = 0; seed < 12; ++seed) {
        // Odd seeds have a white ground and even ones a coloured ground, which shows whether
        // transparent places are filled with the right colour.
        TakePlace(*img, *TRandomLayers(seed).Picture(seed % 2 ? clWhite : ColorOf(90, 160, 40)));
        // One pixel of the picture becomes one of the printer, so the image taken out of the PDF
        // can be compared without scaling.
        img->PicDPI = PrinterDPI;
        ASSERT_TRUE(img->UpdateShowBmp());
        main.RunItem("Y1");
        main.RunItem("P1");
        QProcess::execute("pdfimages", {"-png", pdf, folder.filePath("printed")});
        const std::pair<const char*, TBitmap> pictures[] = {
            {"JPEG", OnBackground(*img)},
            {"BMP", InDepth(*img, Bits24)},
            {"saved BMP", InRememberedDepth(*img, "a.bmp")},
            {"copied", TBitmap::FromImage(QGuiApplication::clipboard()->image())},
            {"printed", LoadPicture(folder.filePath("printed-000.png")).value_or(TBitmap())}};
        // The binding is a copy, since the bits are changed: the depths differ, and the window's
        // picture is compared with 24 bits.
        for (auto [name, picture] : pictures) {
            picture.SetBits(24);
            EXPECT_LT(Distance(picture, img->ShowBmp), MostRounding) << name << ", seed " << seed;
        }
    }
}

TEST(Printing, KeepsOffTheMarginsOfThePrinter)
{
    const auto area = [](QPageLayout::Orientation direction) {
        const QMarginsF margins(12, 18, 24, 36); // left, top, right and bottom of the upright sheet
        return PrintableArea({QPageSize(QPageSize::Letter), direction, {}, QPageLayout::Point, margins});
    };
    // Letter is 5100 by 6600 pixels at 600 an inch, and 12 points are 100 pixels. The right margin
    // of 24 points is 200 pixels, so the last column is 5100 - 200 - 1 = 4899.
    EXPECT_EQ(area(QPageLayout::Portrait), QRect(QPoint(100, 150), QPoint(4899, 6299)));
    // The margins turn with the sheet: the lower one of 36 points is now at the left, 300 pixels,
    // and the left one of 12 points at the top, 100 pixels.
    EXPECT_EQ(area(QPageLayout::Landscape), QRect(QPoint(300, 100), QPoint(6449, 4899)));
}

TEST_F(Export, PhotoPrintIsCutAtTheFrameAlsoAfterACancelledSave)
{
    const TBitmap picture = Pattern(1200, 900);
    Load(picture);
    TBitmap scaled;
    // The photo of 6 by 4 inches has 1800 by 1200 pixels at 300 an inch. The picture of 1200 by
    // 900 fills that width at 1800 by 1350, so 150 rows have to go.
    ReduceBmpBest(picture, scaled, 1800, 1350);
    answers["TForm105"] = [&](QDialog& dialog) {
        dialog.show();
        // Emits what a choice by the user would emit, and returns the text that the dialog settles
        // on. A cancelled custom size goes back to the choice before.
        const auto choose = [&](const QString& size) {
            auto* list = dialog.findChild<QComboBox*>("CB1");
            emit list->activated(list->findText(size));
            return list->currentText();
        };
        // Reads the file back at once; one that was not written gives an empty picture.
        const auto saved = [&](const char* name) {
            target = folder.filePath(name);
            dialog.accept();
            return ReadPicture(target).value_or(TPictureFile());
        };
        // Rejects the dialogs without an entry, here those for the custom size and for the JPEG
        // file. The photo print must stay open after that.
        otherwise = QDialog::Rejected;
        choose("6 寸照片");
        EXPECT_EQ(choose("自定义尺寸..."), "6 寸照片");
        EXPECT_TRUE(saved("cancelled.jpg").Bitmap.Empty());
        EXPECT_TRUE(dialog.isVisible());
        EXPECT_FALSE(dialog.findChild<QWidget*>("PB1")->isVisible());
        otherwise = QDialog::Accepted;
        EXPECT_EQ(saved("print.jpg").Dpi, 300);

        dialog.findChild<QComboBox*>("CB2")->setCurrentIndex(1);
        const TPictureFile centred = saved("centred.bmp");
        EXPECT_EQ(centred.Dpi, 300);
        // Half of the 150 spare rows are cut at the top.
        EXPECT_EQ(Pixels(centred.Bitmap), Pixels(scaled).copy(0, 75, 1800, 1200));
        QWidget* const preview = dialog.findChild<QWidget*>("PB");
        QTest::mousePress(preview, Qt::LeftButton, {}, {100, 20});
        // The drag goes further than the picture can follow and stops at 150, the last row from
        // which 1200 remain. Sideways nothing moves, as the widths are equal.
        QTest::mouseMove(preview, {130, 220});
        QTest::mouseRelease(preview, Qt::LeftButton, {}, {130, 220});
        EXPECT_EQ(Pixels(saved("dragged.bmp").Bitmap), Pixels(scaled).copy(0, 150, 1800, 1200));

        EXPECT_EQ(choose("自定义尺寸..."), "1200 x 900 像素");
        EXPECT_EQ(saved("typed.bmp").Bitmap.Width(), 1200);
    };
    main.RunItem("N428");
}

TEST_F(Export, SlicesAreNamedByTheirGuidesAndAddUpToThePicture)
{
    const TDesktop desktop;
    const TBitmap picture = Pattern(60, 30);
    Load(picture);
    // A pair holds the direction and the position. Of the horizontal guides only 10 and 20 cut:
    // the second 10 is a duplicate, and 0 and 29 lie on the first and last row.
    img->CKLines = {{0, 20}, {0, 10}, {0, 10}, {0, 0}, {0, 29}}; // two of them cut
    for (int x = 5; x < 55; x += 5)
        img->CKLines.push_back({1, x});
    // Two horizontal cuts give 3 rows and ten vertical ones 11 columns, so 33 slices with both.
    // Numbers are padded to equal length, which makes the order of names the order of places.
    const struct
    {
        const char *Choice, *First, *Last;
        int Count;
    } cases[] = {{"RadioButton1", "_1_01.png", "_3_11.png", 33},
                 {"RadioButton2", "_1.png", "_3.png", 3},
                 {"RadioButton3", "_01.png", "_11.png", 11}};
    for (const auto& [choice, first, last, count] : cases) {
        const QString name = QString("a&b #") + choice;
        target = folder.filePath(name + ".html");
        answers["TFormCutOut"] = [choice = choice](QDialog& dialog) {
            dialog.findChild<QRadioButton*>(choice)->setChecked(true);
            dialog.accept();
        };
        ExpectMessage("网页文件已保存到：");
        main.RunItem("N513");
        const QDir slices(folder.filePath(name));
        const QStringList files = slices.entryList({"*.png"});
        ASSERT_EQ(files.size(), count);
        EXPECT_EQ(files.first(), name + first);
        EXPECT_EQ(files.last(), name + last);

        // Lays the slices side by side in the order of their names until 60 pixels are filled,
        // then goes on below. A gap, an overlap or a wrong order would change the picture.
        TBitmap joined(60, 30);
        TPoint at;
        for (const QString& file : files) {
            const TBitmap slice = ReadPicture(slices.filePath(file))->Bitmap;
            TCanvas(joined).Draw(at.x, at.y, slice);
            at = at.x + slice.Width() < 60 ? TPoint{at.x + slice.Width(), at.y}
                                           : TPoint{0, at.y + slice.Height()};
        }
        EXPECT_EQ(Pixels(joined), Pixels(picture));
        QFile page(slices.filePath(name + ".html"));
        ASSERT_TRUE(page.open(QIODevice::ReadOnly));
        // The name holds characters with a meaning in HTML and in a URL: & has to become &amp; and
        // # has to become %23.
        EXPECT_THAT(page.readAll().toStdString(),
                    HasSubstr(std::string("src=\"a&amp;b %23") + choice + last));
    }
    EXPECT_EQ(desktop.Opened.size(), 3);
}

TEST_F(Export, SlicesReportWhatCannotBeWritten)
{
    const TDesktop desktop;
    Load(Pattern(20, 20));
    img->CKLines = {{0, 10}};
    answers["TFormCutOut"] = [&](QDialog& dialog) {
        target = folder.filePath("a.html");
        // A folder has taken the name of the second slice, so that one fails while the rest is
        // still saved. The expected messages are queued in the order in which they appear.
        QDir(folder.path()).mkpath("a/a_2.png"); // exists, but is no slice
        ExpectMessage("a_2.png\r\n失败！");
        ExpectMessage("图片文件已保存到文件夹");
        dialog.accept();
        ExpectMessage("是否替换", QMessageBox::No);
        dialog.accept();

        // The folder for the slices would be a/a_1.png, which is a file since the first export.
        target = folder.filePath("a/a_1.png.html");
        ExpectMessage("创建目标文件夹");
        dialog.accept();

        target = folder.filePath("...html"); // would be the parent folder
        ExpectMessage("创建目标文件夹");
        dialog.accept();

        const QString own = folder.filePath("own");
        // Both names in the folder are links to one file of 3 bytes. Replacing them must put new
        // files in their place and leave the linked one as it was.
        ASSERT_TRUE(ReplaceFile(own, QByteArray("own")) && QDir(folder.path()).mkdir("b"));
        for (const char* name : {"b/b.html", "b/b_1.png"})
            ASSERT_TRUE(QFile::link(own, folder.filePath(name)));
        target = folder.filePath("b.html");
        ExpectMessage("是否替换", QMessageBox::Yes);
        ExpectMessage("图片文件已保存到文件夹");
        dialog.accept();
        EXPECT_EQ(FileSizeOf(own), 3);
        EXPECT_GT(FileSizeOf(folder.filePath("b/b_1.png")), 3);

        // With the box cleared, folder a is not replaced; the export goes to a(1) beside it.
        dialog.findChild<QCheckBox*>("CheckBox1")->setChecked(false);
        target = folder.filePath("a.x");
        ExpectMessage(folder.filePath("a(1)"));
        dialog.accept();
    };
    main.RunItem("N513");
}

TEST_F(Export, CameraShotsBecomeDocuments)
{
    std::deque<TCameraFrame> frames{{"damaged", true},
                                    {QByteArray::fromHex("515A51F0"
                                                         "EB801080"),
                                     false, 2, 2, 4}};
    answers["TCameraWindow"] = [&](QDialog& dialog) {
        auto* shutter = dialog.findChild<QPushButton*>("BitBtn1");
        // Frames arrive while the dialog runs, so the shutter is clicked only after it has become
        // enabled.
        ASSERT_TRUE(QTest::qWaitFor([&] { return shutter->isEnabled(); }));
        shutter->click();
        shutter->click();
    };
    // Hands out the two frames once and then nothing. Both clicks must still make a document from
    // the good frame.
    ShowCamera(main, [&] {
        std::optional<TCameraFrame> frame;
        if (!frames.empty()) {
            frame = frames.front();
            frames.pop_front();
        }
        return frame;
    });
    ASSERT_EQ(main.Documents().size(), 2u);
    const TBitmap& shot = main.ActiveDocument()->qzImg->ShowBmp;
    EXPECT_THAT((std::vector{shot.Color(1, 0), shot.Color(0, 1), shot.Color(1, 1)}),
                ElementsAre(ColorOf(255, 0, 0), clWhite, clBlack));
}
