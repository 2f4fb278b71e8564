/*
 * Plays the part of other programs that talk to the editor, by numbered messages through Send and
 * by macro texts through Run. Paths travel in the mailbox string in both directions, while an
 * animation frame has one fixed name in the temporary folder. A message is answered with 100 when
 * it was carried out and with 0 when it was refused or failed. The tests compare documents, layers
 * and written files after such requests.
 */
#include "codecs/bmp.h"
#include "codecs/pictures.h"
#include "filecmd/documents.h"
#include "filecmd/flat_picture.h"
#include "platform/bitmap_handle.h"
#include "platform/files.h"
#include "shell/requests.h"
#include "support/window_test.h"

using namespace kvimage;

class Exchange : public WindowTest
{
protected:
    // With the empty size the test starts without a document, which the counts below rely on.
    Exchange() : WindowTest(TSize{}) {}
    ~Exchange() override { QFile::remove(frame); }

    int Send(int wParam, int lParam)
    {
        const int answer = OnCustomMessage(main, wParam, lParam, mailbox);
        // Closed windows are deleted later by the event loop, which does not run here. Without
        // this they could still be there when the documents are counted.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        return answer;
    }
    void Run(const QString& macro)
    {
        QZIMAGE_DDEExecuteMacro(main, macro);
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    static QString Write(const QString& path)
    {
        EXPECT_TRUE(ReplaceFile(path, WriteBmp(TBitmap(8, 6, 8))));
        return path;
    }

    const QTemporaryDir folder;
    const QString frame = GetTempDir() + "IMG_EDIT.bmpt";
    QString mailbox;
};

TEST_F(Exchange, AFrameComesAndGoesBack)
{
    EXPECT_EQ(Send(100, 100), 100); // also without a file
    main.OpenFile(Write(folder.filePath("img_edit.bmp")));
    EXPECT_EQ(Send(100, 200), 0) << "only the temporary folder counts";

    // Both ways back, the message and the macro, must do the same. The picture from the other
    // folder stays open, hence two documents with the frame and one after it.
    for (const bool bymacro : {false, true}) {
        Write(frame);
        EXPECT_EQ(Send(100, 100), 100);
        ASSERT_EQ(main.Documents().size(), 2u);
        main.ActiveDocument()->qzImg->Layers[0].Data.FillColor(ColorOf(250, 3, 7));
        main.ActiveDocument()->qzImg->UpdateShowBmp();
        main.ActiveDocument()->docchanged = true;

        // The write fails: a folder has taken the name.
        QFile::remove(frame);
        QDir().mkdir(frame);
        EXPECT_EQ(Send(100, 200), 0);
        EXPECT_TRUE(main.Documents().size() == 2 && main.ActiveDocument()->docchanged);
        QDir().rmdir(frame);
        // The animation maker has deleted the file: it no longer waits for the frame.
        DialogAnswer = [](QDialog& dialog) {
            EXPECT_EQ(dialog.windowTitle(), "保存图像");
            return int(QDialog::Rejected);
        };
        // With the file gone, saving asks for a name. The refusal leaves the document open, and it
        // gets its file back for the last step.
        ASSERT_EQ(main.SaveDocument(*main.ActiveDocument()), TForm1::Cancelled);
        main.ActiveDocument()->SetFile(Write(frame));

        if (bymacro)
            Run("CloseGIF");
        else
            EXPECT_EQ(Send(100, 200), 100);
        EXPECT_EQ(main.Documents().size(), 1u);
        EXPECT_EQ(ReadPicture(frame)->Bitmap.Color(3, 3), ColorOf(250, 3, 7));
    }
}

TEST_F(Exchange, AFrameGoesBackAsItIsSeen)
{
    const struct
    {
        const char* Name;
        std::function<void(TqzImageVcl& img)> Edit;
        // In the order blue, green, red, alpha: the ground ColorOf(3, 2, 1) becomes {1, 2, 3,
        // 255}.
        TPixel32 First; // the pixel at the top left
    } edits[] = {
        {"clear as it came", [](TqzImageVcl&) {}, {255, 255, 255, 0}},
        {"painted", [](TqzImageVcl& img) { img.SetLayerImage(0, TBitmap(8, 6)); }, {255, 255, 255, 255}},
        {"half clear", [](TqzImageVcl& img) { img.Layers[0].mark8.Fill(100); }, {255, 255, 255, 100}},
        {"on a ground",
         [](TqzImageVcl& img) {
             img.BackType = 1;
             img.backColor = ColorOf(3, 2, 1);
         },
         {1, 2, 3, 255}}};
    for (const auto& [name, edit, first] : edits)
        for (const bool bymacro : {false, true}) {
            SCOPED_TRACE(name);
            TBitmap clear(8, 6, 32);
            ASSERT_TRUE(ReplaceFile(frame, WriteBmp(clear)));
            if (bymacro)
                Run("[openfile][" + frame + "]");
            else
                Send(100, 100);
            TqzImageVcl& img = *main.ActiveDocument()->qzImg;
            // A remembered depth of 8 bits must not reduce what goes back.
            RememberDepth(img, Bits8);
            edit(img);
            ASSERT_EQ(Send(100, 200), 100);
            TBitmap back = ReadPicture(frame)->Bitmap;
            // A file of 24 bits has no alpha; the conversion sets it to 255, so one comparison
            // serves both depths.
            if (back.Bits() == 24)
                back = TBitmap::FromImage(back.View().convertToFormat(QImage::Format_ARGB32));
            EXPECT_EQ(back.Pixels32(0)[0], first);
        }
}

// To keep a copy of it, the user saves the frame under another name.
TEST_F(Exchange, ACopyOfAFrameDoesNotCutItsWayBack)
{
    Write(frame);
    Send(100, 100);
    main.ActiveDocument()->qzImg->Layers[0].Data.FillColor(ColorOf(250, 3, 7));
    main.ActiveDocument()->qzImg->UpdateShowBmp();
    main.ActiveDocument()->docchanged = true;
    DialogAnswer = [&](QDialog& dialog) {
        // Save As shows other dialogs as well, which are merely accepted.
        if (auto* const file = dynamic_cast<QFileDialog*>(&dialog))
            file->selectFile(folder.filePath("copy.kvl"));
        return int(QDialog::Accepted);
    };
    main.RunItem("A2");
    EXPECT_TRUE(QFile::exists(folder.filePath("copy.kvl")));
    // The copy does not count as saving the frame: the document stays changed and still goes back
    // to its first file.
    EXPECT_TRUE(main.ActiveDocument()->docchanged);
    EXPECT_EQ(Send(100, 200), 100);
    EXPECT_EQ(ReadPicture(frame)->Bitmap.Color(3, 3), ColorOf(250, 3, 7));
}

TEST_F(Exchange, ReceivedFilesOpenOrWaitToBeSaved)
{
    mailbox = Write(folder.filePath("photo.BMP"));
    EXPECT_EQ(Send(101, 3), 100);
    EXPECT_EQ(main.ActiveDocument()->windowTitle(), "photo.BMP");

    // This is no picture, so a window offers to save it elsewhere. The name "copy" gets the
    // extension of the source, in lower case.
    mailbox = Write(folder.filePath("letter.DOC"));
    EXPECT_EQ(Send(101, 3), 100);
    QDialog* const window = main.findChild<QDialog*>("TFormGetOtherFile");
    DialogAnswer = [&](QDialog& dialog) {
        static_cast<QFileDialog&>(dialog).selectFile(folder.filePath("copy"));
        return int(QDialog::Accepted);
    };
    // With its source renamed the copy fails. The window has to stay open, so that a second try
    // can succeed.
    QFile::rename(mailbox, mailbox + "~");
    ExpectMessage("保存文件失败！");
    window->accept();
    EXPECT_TRUE(window->isVisible());
    QFile::rename(mailbox + "~", mailbox);
    window->accept();
    EXPECT_EQ(FileSizeOf(folder.filePath("copy.doc")), FileSizeOf(mailbox));
}

TEST_F(Exchange, TheCopyIsAPngOnlyForRealTransparency)
{
    EXPECT_EQ(Send(101, 4), 0);
    // Alpha 252 counts as clear and 253 does not. With 10 such pixels the copy stays a JPEG, with
    // 11 it becomes a PNG; if 253 counted too, both rounds would have 20.
    for (const auto& [clear, name] : {std::pair(10, "own.jpg"), {11, "own.png"}}) {
        TBitmap picture(20, 1, 32);
        for (int x = 0; x < 20; ++x)
            picture.Pixels32(0)[x].a = x < clear ? 252 : 253;
        qzLoadBitmap(main, picture);
        main.ActiveDocument()->SetFile(GetTempDir() + "own.jpg");
        EXPECT_EQ(Send(101, 4), 100);
        EXPECT_EQ(QFileInfo(mailbox).fileName(), name);
        EXPECT_EQ(ReadPicture(mailbox)->Format, QFileInfo(name).suffix().toLatin1());
        // The copy lies in another folder: even when it is called own.jpg, nothing appears under
        // the document's own path.
        EXPECT_FALSE(QFile::exists(GetTempDir() + "own.jpg"));
    }
}

TEST_F(Exchange, MacrosRunOnlyWhileTheEditorIsFree)
{
    const QString path = Write(folder.filePath("a[1].bmp"));
    {
        // While this object lives, messages are answered with 0 and macros do nothing.
        const TRefuseRequests dialog;
        mailbox = path;
        EXPECT_EQ(Send(101, 2), 0);
        Run("[openfile][" + path + "]");
    }
    // A path that equals cmdln is not opened by the macro that follows.
    cmdln = path;
    Run("[openfile][" + path + "]");
    EXPECT_TRUE(main.Documents().empty());
    // The brackets in a[1].bmp must not end the argument early, and the command is found in
    // another case too.
    Run("[OpenFile][" + path + "]\r\nExit");
    ASSERT_EQ(main.Documents().size(), 1u);

    const TBitmap picture(2, 2);
    const TBitmapHandle lent(picture);
    for (const QString& macro :
         {QString("[addbitmap][%1]").arg(lent.Number), QString("[addbitmap][99999]"), QString("[addbitmap]"),
          QString("Edit|Copy"), QString("Edit|Paste"), QString("edit|paste")})
        Run(macro);
    // The picture, the lent bitmap and a single paste make three. The unknown number, the missing
    // one and one of the two spellings of paste add nothing.
    EXPECT_EQ(main.ActiveDocument()->qzImg->LayerCount, 3);
    EXPECT_EQ(Send(101, 5) + Send(102, 2), 0);
}
