#include "docwindow/document_window.h"
#include "filecmd/add_layers.h"
#include "filecmd/choices.h"
#include "filecmd/documents.h"
#include "filecmd/file_dialog.h"
#include "filecmd/gif_dialog.h"
#include "filecmd/jpeg_dialog.h"
#include "filecmd/new_image.h"
#include "filecmd/recent_files.h"
#include "formats/layered_files.h"
#include "platform/bmp.h"
#include "platform/files.h"
#include "platform/pictures.h"
#include "platform/settings.h"
#include "raster/quantize.h"
#include "shell/main_window.h"
#include "ui/balloon_tip.h"

#include <gmock/gmock.h>

#include <QAction>
#include <QFileInfo>
#include <QMenu>
#include <QScopeGuard>
#include <QTemporaryDir>

using namespace kvimage;
using testing::ElementsAre;
using testing::IsEmpty;

// A main window whose dialogs are answered by the test.
class Files : public testing::Test
{
protected:
    Files()
    {
        ToolTipHidden = true;
        MessageAnswer = [this](const QString& text) {
            messages << text;
            return int(QMessageBox::Ok);
        };
        DialogAnswer = [this](QDialog& dialog) {
            dialogs << dialog.metaObject()->className();
            return answer ? answer(dialog) : int(QDialog::Accepted);
        };
        main.show();
    }
    ~Files() override
    {
        for (TForm2* document : main.Documents())
            document->docchanged = false;
        MessageAnswer = nullptr;
        DialogAnswer = nullptr;
    }

    QString Path(const QString& name) const { return folder.filePath(name); }
    QString Write(const QString& name, const QByteArray& content) const
    {
        EXPECT_TRUE(ReplaceFile(Path(name), content));
        return Path(name);
    }
    TqzImageVcl& Image() { return *main.ActiveDocument()->qzImg; }
    // Chooses the format and the name of Save As.
    void SaveAs(const char* format, const QString& name, std::function<int(QDialog&)> options = {})
    {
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
    TForm1 main;
};

// Red, then clear, then half-transparent blue pixels.
static TBitmap Sample()
{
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
    const struct
    {
        const char *Button, *Name;
        bool Alpha;
    } cases[] = {{"RadioButton1", "a.kvl", true},  {"RadioButton4", "b.png", true},
                 {"RadioButton5", "c.bmp", true},  {"RadioButton3", "d.gif", false},
                 {"RadioButton2", "e.jpg", false}, {"RadioButton6", "f.emf", false}};
    for (const auto& [button, name, alpha] : cases) {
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

TEST_F(Files, SavingEndsWrittenCancelledOrFailed)
{
    qzLoadBitmap(main, TBitmap(4, 4));
    TForm2& document = *main.ActiveDocument();
    document.setWindowTitle(Path("a.jpg"));
    answer = [](QDialog&) { return int(QDialog::Rejected); };
    EXPECT_EQ(main.SaveDocument(document), TForm1::Cancelled);
    EXPECT_TRUE(document.docchanged);
    EXPECT_THAT(messages, IsEmpty());

    document.setWindowTitle(Path("missing/a.jpg"));
    answer = nullptr;
    EXPECT_EQ(main.SaveDocument(document), TForm1::Failed);
    EXPECT_TRUE(document.docchanged);
    EXPECT_THAT(messages, ElementsAre("保存文件失败！"));

    // A folder has taken the name: the picture goes beside it.
    QDir(folder.path()).mkdir("a.jpg");
    document.setWindowTitle(Path("a.jpg"));
    EXPECT_EQ(main.SaveDocument(document), TForm1::Written);
    EXPECT_FALSE(document.docchanged);
    EXPECT_TRUE(ReadPicture(Path("a(1).jpg")));

    document.docchanged = true;
    document.setWindowTitle(Path("a.tga"));
    messages.clear();
    EXPECT_EQ(main.SaveDocument(document), TForm1::Failed);
    EXPECT_THAT(messages,
                ElementsAre("《Korvane图像处理系统》不支持 .tga 格式图像的输出，请另存为其它图像格式。"));
}

TEST_F(Files, BmpKeepsItsDepth)
{
    qzLoadBitmap(main, TBitmap(4, 4));
    SaveAs("RadioButton5", "a.bmp", [](QDialog& dialog) {
        EXPECT_TRUE(dialog.findChild<QRadioButton*>("Rb7")->isChecked()); // one layer
        dialog.findChild<QRadioButton*>("Rb1")->setChecked(true);
        return int(QDialog::Accepted);
    });
    for (const int bits : {1, 4, 8, 15, 16, 24, 32}) {
        Image().BmpPixelF = bits;
        EXPECT_EQ(main.SaveDocument(*main.ActiveDocument()), TForm1::Written);
        const auto saved = ReadPicture(Path("a.bmp"));
        ASSERT_TRUE(saved);
        EXPECT_EQ(saved->Bitmap.Bits(), bits);
    }
}

TEST_F(Files, TurnedPhotosStayUpright)
{
    const QByteArray app1 = WriteExif({{exOrientation, 3, QByteArray("\x06\0", 2)}, {271, 2, "Maker"}});
    main.OpenFile(Write("a.jpg", WriteJpeg(TBitmap(20, 10), {.Dpi = 200, .App1 = app1})));
    EXPECT_EQ(Image().PicWidth, 10);
    EXPECT_EQ(Image().PicDPI, 200);
    EXPECT_EQ(main.SaveDocument(*main.ActiveDocument()), TForm1::Written);
    main.OpenFile(Path("a.jpg"));
    EXPECT_EQ(Image().PicWidth, 10);
    const auto& items = main.ActiveDocument()->ExifItems;
    EXPECT_TRUE(std::any_of(items.begin(), items.end(),
                            [](const TExifItem& item) { return item.Id == 271 && item.Value == "Maker"; }));
}

TEST_F(Files, WhatCannotBeOpenedLeavesNoWindow)
{
    const auto recent = main.PopupMenu("N195")->actions();
    EXPECT_FALSE(main.OpenFile(Path("none.png")));
    EXPECT_FALSE(main.OpenFile(Write("short.png", "12345")));
    EXPECT_FALSE(main.OpenFile(Write("bad.png", "123456")));
    EXPECT_THAT(messages,
                ElementsAre("文件未找到！", "打开文件出错！", "打开文件 " + Path("bad.png") + " 出错！"));
    EXPECT_THAT(main.Documents(), IsEmpty());
    EXPECT_EQ(main.PopupMenu("N195")->actions(), recent);
}
