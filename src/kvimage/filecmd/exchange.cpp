// Pictures that come from other programs and go back to them.

#include "link/exchange.h"
#include "codecs/bmp.h"
#include "codecs/jpeg.h"
#include "codecs/pictures.h"
#include "docwindow/document_window.h"
#include "filecmd/add_layers.h"
#include "filecmd/documents.h"
#include "filecmd/flat_picture.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "platform/texts.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "shell/requests.h"
#include "ui/dialog.h"
#include "ui/file_dialog.h"
#include "ui/phone.h"
#include "ui/web.h"

#include <QTemporaryDir>

#include <list>

namespace kvimage
{
namespace
{
// ---- A frame of the animation maker

// A window that is hidden has been closed and is about to be deleted.
bool IsExchangeDocument(const TForm2* document)
{
    // Null is allowed, so the active document can be passed without a check.
    return document && !document->isHidden() && IsExchangeFile(document->File());
}

bool OpenExchangeFile(TMessage& message)
{
    // An older frame that was never fetched becomes an ordinary document, so that it is not given back in
    // place of the new one.
    for (TForm2* document : message.Main.Documents())
        if (IsExchangeDocument(document)) {
            // The older frame has to lose its file name before the new one is loaded, since
            // ReturnExchangeDocument() takes the first match.
            document->SetUnnamed(UnnamedCaption(*document));
            document->docchanged = true;
        }
    // The order of ExchangeNames decides when several files exist; one frame is opened at most.
    for (const char* name : ExchangeNames)
        if (QFileInfo(GetTempDir() + name).isFile()) {
            qzLoadPicturefile(message.Main, GetTempDir() + name);
            break;
        }
    // The answer is true even if no file was found or it could not be loaded. HoldsNoFrame() tells
    // whether a frame is open.
    return true;
}

bool HoldsNoFrame(TMessage& message)
{
    // Uses the same test as the return of a frame, so a window that is closed but not yet deleted
    // no longer counts.
    return std::ranges::none_of(message.Main.Documents(), IsExchangeDocument);
}

bool ReturnExchangeDocument(TForm1& main)
{
    // The list is kept in a variable because the iterator found below points into it.
    const std::vector<TForm2*> documents = main.Documents();
    const auto found = std::ranges::find_if(documents, IsExchangeDocument);
    if (found == documents.end())
        return false;
    main.BeforeCommand();
    TForm2& document = **found;
    document.FinishTool(); // it need not be the active one
    // The file name goes along because it makes InRememberedDepth() choose the form for exchanged
    // frames, with or without transparency, before it looks at any remembered depth.
    const TBitmap frame = InRememberedDepth(*document.qzImg, document.File());
    // The changed mark goes only when the file has been written. After a failed write the document
    // stays marked and open, and the answer is false.
    document.docchanged = !ReplaceFile(document.File(), WriteBmp(frame, document.qzImg->PicDPI));
    return !document.docchanged && document.close();
}

void CloseGIF(TMacro& macro)
{
    TForm2* const active = macro.Main.ActiveDocument();
    // The active frame is saved as an ordinary document and closes only if it was really written.
    // With another document active, or none, the first open frame is written back instead.
    if (!IsExchangeDocument(active))
        ReturnExchangeDocument(macro.Main);
    else if (macro.Main.SaveDocument(*active) == TForm1::Written)
        active->close();
}

// ---- Files that arrive

// A received file that is no picture, and a button to save it.
class TFormGetOtherFile : public TDialog
{
public:
    TFormGetOtherFile(QWidget* parent, const QString& path) : TDialog(parent, "接收到新的文件"), srcfile(path)
    {
        setObjectName("TFormGetOtherFile");
        // The window is created with new and shown without waiting for it, so it has to delete
        // itself; done() in QDialog honours this flag.
        setAttribute(Qt::WA_DeleteOnClose);
        setWindowFlag(Qt::WindowStaysOnTopHint);
        QLabel* const name = Text(this, "Label2", QFileInfo(path).fileName());
        name->setStyleSheet("font-weight: bold; color: #1f6fc4");
        Body->addWidget(Text(this, "Label1", "接收到新的文件："));
        Body->addWidget(name);
        Body->addWidget(Text(this, "Label3", "点击下面的“保存文件”后，可以选择文件保存文件夹。"));
        Ok->setText("保存文件(&S)...");
    }

    void accept() override
    {
        const QString extension = ExtensionOf(srcfile);
        TFileDialog SDL(this, "保存文件", {{'.' + extension + "文件", {extension}}}, QFileDialog::AcceptSave);
        // Without an extension the filter built above would have nothing to match, so all files
        // are shown.
        if (extension.isEmpty())
            SDL.setNameFilter("文件 (*)");
        SDL.selectFile(QFileInfo(srcfile).fileName());
        // A failed copy leaves the window open, so the user can try another folder.
        if (ShowDialog(SDL) == QDialog::Accepted && !CopyTo(SDL.FileName()))
            ShowError(this, "保存文件失败！");
        else
            TDialog::accept();
    }

private:
    bool CopyTo(const QString& path) const
    {
        // Copies in pieces of 1 MiB, so a large file never has to fit into memory; 2.5 MiB take
        // three rounds.
        constexpr int Chunk = 1 << 20;
        QFile source(srcfile);
        return source.open(QIODevice::ReadOnly) && ReplaceFile(path, [&](QIODevice& target) {
                   // A failed read gives an empty array, whose write returns 0, so the loop ends
                   // with false instead of running forever. An empty source skips the loop and
                   // gives an empty file.
                   while (!source.atEnd())
                       if (target.write(source.read(Chunk)) <= 0)
                           return false;
                   return true;
               });
    }

    const QString srcfile;
};

bool ReceiveFile(TMessage& message)
{
    static const QStringList pictures{"kvl", "jpg", "jpeg", "bmp", "png", "tif", "tiff", "gif", "wmf", "emf"};
    const QFileInfo file(message.Mailbox);
    if (!file.isFile())
        return false;
    // The extension alone decides. Anything not listed is offered for saving, and the request
    // counts as done as soon as that window shows.
    if (!pictures.contains(ExtensionOf(file.filePath()))) {
        (new TFormGetOtherFile(&message.Main, file.filePath()))->show();
        return true;
    }
    // A picture opens as a document that carries the name of the received file but is treated as
    // unnamed.
    TForm2* const document = qzLoadPicturefile(message.Main, file.filePath());
    if (document)
        document->SetUnnamed(file.fileName());
    return document;
}

bool OpenMailboxFile(TMessage& message)
{
    const QString path = message.Mailbox; // the next sender may write while a question is open
    return QFileInfo(path).isFile() && message.Main.OpenFile(path);
}

void OpenMacroFile(TMacro& macro)
{
    // The first request for the path in cmdln is swallowed and clears it, so the same path opens
    // normally the next time. Case is ignored in the comparison.
    if (!cmdln.isEmpty() && macro.Parameter.compare(cmdln, Qt::CaseInsensitive) == 0)
        cmdln.clear();
    else
        macro.Main.OpenFile(macro.Parameter);
}

void AddBitmap(TMacro& macro)
{
    // Relies on success meaning that there is an active document, as that is dereferenced without
    // a check.
    if (qzAddlayerfrombmpid(macro.Main, LenientInt(macro.Parameter), 0, 0)) {
        TForm2& document = *macro.Main.ActiveDocument();
        // Without a step here, undoing older ones would change the wrong layers.
        document.AddLayerAddHistory("添加图层", document.qzImg->CurrID);
    }
}

// ---- Pictures that leave

bool HasTransparency(const TBitmap& picture)
{
    int count = 0;
    // Counts a row at a time and stops after the row that passes the limit. Ten pixels with an
    // alpha below 253 still count as opaque, eleven do not. The picture must have 32 bits per
    // pixel.
    for (int y = 0; y < picture.Height() && count <= 10; ++y)
        count += int(std::count_if(picture.Pixels32(y), picture.Pixels32(y) + picture.Width(),
                                   [](TPixel32 pixel) { return pixel.a < 253; }));
    return count > 10;
}

// Writes the document as one flat JPEG or PNG file under its own name, into a new folder that is deleted when
// the program ends. Returns the path; empty on failure.
QString OutFileToTempfile(TForm2& document)
{
    static std::list<QTemporaryDir> folders;
    const TBusyCursor busy;
    TqzImageVcl& img = *document.qzImg;
    TBitmap flat;
    // Each call gets a folder of its own, so two documents with the same name cannot overwrite
    // each other's copy. A std::list keeps the reference valid and never moves the older folders.
    const QTemporaryDir& folder = folders.emplace_back(GetTempDir() + "copy-XXXXXX");
    if (!folder.isValid() || !img.OutBitmap(flat, false))
        return {};
    const bool png = HasTransparency(flat);
    // JPEG has no alpha channel, so the few pixels that are not solid are blended with the
    // background colour first.
    if (!png)
        BmpTo24bitEx(flat, img.backColor);
    const QByteArray content = png ? WritePng(flat, img.PicDPI) : WriteJpeg(flat, {96, img.PicDPI});
    // A caption can be a whole path; only its last part is used, with the extension that fits the
    // content.
    const QString path =
        folder.filePath(WithExtension(QFileInfo(document.Caption()).fileName(), png ? "png" : "jpg"));
    return !content.isEmpty() && ReplaceFile(path, content) ? path : QString();
}

bool ExportCurrentPicture(TMessage& message)
{
    TForm2* const document = message.Main.ActiveDocument();
    const QString path = document ? OutFileToTempfile(*document) : QString();
    // The mailbox is overwritten only on success; otherwise it keeps what the sender put there.
    if (!path.isEmpty())
        message.Mailbox = path;
    return !path.isEmpty();
}

QString FileForPhone(TForm2& document)
{
    const QString own = document.File();
    // The document's own file is sent only if it exists, holds the current state and is not a
    // layered format; all other cases get a flat copy.
    if (!document.docchanged && QFileInfo(own).isFile() && !IsLayered(own))
        return own;
    const QString copy = OutFileToTempfile(document);
    if (copy.isEmpty())
        ShowError(&document.Main, "保存图像失败！");
    return copy;
}

// Tool bar > Phone
void ToolButton5Click(TForm1& main)
{
    if (Setting("Application", "TipForkvSvr", 0) == 0) {
        // Stored before the question is asked, so it comes only once whatever the answer is. Yes
        // opens the help page instead of the transfer.
        SetSetting("Application", "TipForkvSvr", 1);
        if (Confirms(&main, "您是否要先看一下关于手机与电脑互传文件的重要说明？\r\n\r\n\r\n"
                            "推荐您首先看一下重要说明，以便文件传输工具可以正常使用。\r\n\r\n\r\n"
                            "这条提示只会出现一次，下一次会直接打开手机电脑文件传输工具。"))
            return OpenWebPage(&main, "/kvimage/help/kvsvr.html");
    }
    // The picture is prepared only when the transfer calls the function. It holds a bare pointer,
    // so the document must still exist by then.
    if (TForm2* document = main.ActiveDocument())
        SendToPhone(&main, [document] { return FileForPhone(*document); });
    else
        SendToPhone(&main, {});
}

// The 100 group handles the frame of the animation maker, the 101 group passes file paths through
// the mailbox. The result of a handler is the answer to the message.
const TMessages messages{{"100,100", OpenExchangeFile},
                         {"100,200", [](TMessage& message) { return ReturnExchangeDocument(message.Main); }},
                         {"100,300", HoldsNoFrame},
                         {"101,2", OpenMailboxFile},
                         {"101,3", ReceiveFile},
                         {"101,4", ExportCurrentPicture}};
const TMacros macros{{"CloseGIF", CloseGIF}, {"[openfile]", OpenMacroFile}, {"[addbitmap]", AddBitmap}};
const TCommands commands{{"ToolButton5Click", ToolButton5Click}};
}
}
