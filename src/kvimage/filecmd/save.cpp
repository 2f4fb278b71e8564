// Saves documents as files.

#include "codecs/bmp.h"
#include "codecs/ico.h"
#include "codecs/metafile.h"
#include "codecs/pictures.h"
#include "docwindow/document_window.h"
#include "filecmd/choices.h"
#include "filecmd/documents.h"
#include "filecmd/gif_dialog.h"
#include "filecmd/jpeg_dialog.h"
#include "filecmd/recent_files.h"
#include "formats/layer_record.h"
#include "formats/layered_files.h"
#include "link/exchange.h"
#include "platform/files.h"
#include "platform/memory.h"
#include "platform/palette.h"
#include "platform/texts.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "shell/tips.h"
#include "shell/toolbox.h"
#include "ui/file_dialog.h"

#include <QFileInfo>
#include <QMenu>
#include <QtEndian>

namespace kvimage
{
namespace
{
// What one save needs from start to end. The functions that the formats return hold references to
// it, so it must outlive them; the callers keep it as a local variable until Run has returned.
struct TSaveJob
{
    TForm1& Main;
    TForm2& Document;
    QString Path = {};   // the writer may choose another name
    bool SaveAs = false; // asks for what a plain save remembers
    QString Error = "保存图像失败！";

    TqzImageVcl& Image() const { return *Document.qzImg; }
};

// A format asks for its options and returns the function that writes the file, or none after Cancel.
using TWrite = std::function<bool()>;
using TFormat = TWrite (*)(TSaveJob& job);

// Fails for empty content, which means that the format cannot hold the picture.
bool Replace(const QString& path, const QByteArray& content)
{
    return !content.isEmpty() && ReplaceFile(path, content);
}

void ExplainLayerLimit(TSaveJob& job)
{
    // Only prepares the message. Run shows Error when the write fails, so a picture that is saved
    // never brings it up.
    if (job.Image().LayerCount > MaxStoredLayers)
        job.Error += "（最多只能保存255个图层）";
}

TWrite Kvl(TSaveJob& job)
{
    ExplainLayerLimit(job);
    return [&job] { return SaveTokvlFileWithZlib(job.Image(), job.Path); };
}

TWrite Qzl(TSaveJob& job)
{
    ExplainLayerLimit(job);
    if (!QzlHoldsAll(job.Image()) && !Confirms(&job.Main, "这种格式不能保存图像的全部内容，是否继续？"))
        return {};
    // The function is chosen now, but picture and path are read from the job only when the write
    // runs.
    return [&job, save = UsualQzlPair() ? SaveToqzlFile2 : SaveToqzlFile] {
        return save(job.Image(), job.Path, {}, {}, {}, {});
    };
}

TWrite Bmp(TSaveJob& job)
{
    TqzImageVcl& img = job.Image();
    // Captures nothing but the job and the picture behind references, so its copies inside the
    // returned functions stay valid after Bmp has ended. A captured local variable would dangle
    // there.
    const auto write = [&](TBitmap picture) {
        return Replace(job.Path, WriteBmp(WithClearIn(img.backColor, std::move(picture)), img.PicDPI));
    };
    if (!job.SaveAs)
        return [=, &job, &img] { return write(InRememberedDepth(img, job.Path)); };
    // The dialog starts at 32 bits for a picture of one layer and at 24 bits for one of several.
    TForm9 dialog(&job.Main, "保存位图", img.LayerCount == 1 ? Bits32 : Bits24);
    if (ShowDialog(dialog) != QDialog::Accepted)
        return {};
    return [=, &img, depth = dialog.Depth()] {
        if (!write(InDepth(img, depth)))
            return false;
        // Remembered only after the file is written, so a failed save does not change the depth
        // that the next plain save uses.
        RememberDepth(img, depth);
        return true;
    };
}

// The camera data as it goes into a file that this program writes.
QByteArray App1Of(TForm2& document, const QString& software)
{
    constexpr uint16_t LuminanceTable = 20624, ChrominanceTable = 20625, TextType = 2, FractionType = 5;
    constexpr char Inches = 2;
    std::vector<TExifItem> items;
    // The loop takes the items by reference: the new resolution and unit also stay in the
    // document's own list, not just in the file.
    for (TExifItem& item : document.ExifItems) {
        if (item.Id == exXResolution || item.Id == exYResolution) {
            // A fraction is two 32-bit little-endian numbers, numerator first. 300 dpi becomes 300
            // / 1, eight bytes in all.
            const quint32 fraction[] = {qToLittleEndian(quint32(document.qzImg->PicDPI)),
                                        qToLittleEndian(quint32(1))};
            item.Type = FractionType;
            item.Value = QByteArray(reinterpret_cast<const char*>(fraction), sizeof fraction);
        } else if (item.Id == exResolutionUnit) {
            item.Value[0] = Inches;
        }
        // The two tables are left out. The old software entry goes too, since a new one is added
        // below and would otherwise stand beside it.
        if (item.Id != LuminanceTable && item.Id != ChrominanceTable && item.Id != exSoftware)
            items.push_back(item);
    }
    // At most 16 characters of the text are used, and the value is filled up with zero bytes to a
    // length of 100.
    items.push_back({exSoftware, TextType, ToAnsi(software.left(16)).leftJustified(100, '\0')});
    return WriteExif(items);
}

// A file that cannot be replaced stays; the picture gets a numbered name beside it.
bool WriteUnderSomeName(TSaveJob& job, const QByteArray& content)
{
    if (Replace(job.Path, content))
        return true;
    job.Error = "保存文件失败！";
    // Cuts the extension and its dot: "photo.jpeg" has a suffix of four characters, loses five and
    // leaves "photo". Jpeg is only chosen for paths ending in jpg or jpeg, so there is a suffix to
    // cut.
    const QString name = job.Path.chopped(QFileInfo(job.Path).suffix().size() + 1);
    const auto numbered = [&](int number) { return name + '(' + QString::number(number) + ").jpg"; };
    // Takes the first free number. If photo(1).jpg exists, the picture becomes photo(2).jpg. The
    // new name ends in .jpg even where the old one ended in .jpeg.
    int number = 1;
    while (number < 9999 && QFileInfo::exists(numbered(number)))
        ++number;
    if (!Replace(numbered(number), content))
        return false;
    // The callers read the path after the write. This way the recent files, and the document after
    // Save as, get the name that really exists.
    job.Path = numbered(number);
    ShowMessage(&job.Main, "替换已存在的文件失败，文件已另存为新文件：\r\n" + job.Path, QMessageBox::Warning);
    return true;
}

TWrite Jpeg(TSaveJob& job)
{
    TqzImageVcl& img = job.Image();
    // Flattened once, for the dialog as well as for the file; the returned function takes the
    // picture over.
    TBitmap picture = OnBackground(img);
    TForm11 dialog(&job.Main, picture, img.PicDPI, LastQuality("JPEGCompress1"),
                   !job.Document.ExifItems.empty());
    if (ShowDialog(dialog) != QDialog::Accepted)
        return {};
    TJpegOptions options = dialog.Options();
    if (dialog.KeepExif())
        options.App1 = App1Of(job.Document, job.Main.windowTitle());
    // The quality is kept as soon as the dialog is accepted, even if the write fails later.
    KeepQuality("JPEGCompress1", options.Quality);
    return [&job, options, picture = std::move(picture)] {
        const QByteArray file = WriteJpeg(picture, options);
        // Only a file with camera data may fall back to a numbered name. Without that data a file
        // that cannot be replaced is simply a failure.
        if (!(options.App1.isEmpty() ? Replace(job.Path, file) : WriteUnderSomeName(job, file)))
            return false;
        job.Image().jpgjl = uint8_t(options.Quality);
        return true;
    };
}

// A picture whose pixels are either clear or opaque. An opaque one has no key.
struct TKeyedPicture
{
    TBitmap Picture;           // 24 bits; soft edges lie on the key colour
    std::optional<TColor> Key; // of the clear pixels
};

// First marks the colours of all pixels that are not fully clear, then picks a key that none of
// them has, and only then lays the picture on that key. The key must be found before the alpha is
// given up, because afterwards clear pixels can no longer be told from visible ones. A picture
// with a background of its own is flattened and needs no key.
TKeyedPicture WithKeyColor(TqzImageVcl& img)
{
    if (img.BackType != 0)
        return {OnBackground(img), {}};
    TBitmap picture = WithAlpha(img);
    std::vector<bool> visible(ColorCount);
    for (int y = 0; y < picture.Height(); ++y)
        for (int x = 0; x < picture.Width(); ++x)
            if (const TPixel32 pixel = picture.Pixels32(y)[x]; pixel.a)
                visible[ColorOf(pixel.r, pixel.g, pixel.b)] = true;
    const TColor key = UnusedColor(visible, img.backColor);
    RequireMemory(BmpTo24bitEx(picture, key));
    return {std::move(picture), key};
}

TWrite Gif(TSaveJob& job)
{
    // The dialog needs a colour in any case, so an opaque picture passes the background colour and
    // tells separately that it has no key.
    const auto [picture, key] = WithKeyColor(job.Image());
    TForm12 dialog(&job.Main, picture, job.Document.File(), key.value_or(job.Image().backColor),
                   key.has_value());
    if (ShowDialog(dialog) != QDialog::Accepted)
        return {};
    job.Error = "保存GIF文件出错：\r\n无法写入文件 " + job.Path;
    return [&job, gif = dialog.Gif(), transparent = dialog.Transparent()] {
        if (!Replace(job.Path, WriteGif(gif)))
            return false;
        // The document takes over the written GIF and its transparency only after the file is
        // replaced. After a failure it keeps the earlier ones.
        job.Image().gifPal = std::make_shared<const TGIFImage>(gif);
        job.Image().gifTM = transparent;
        return true;
    };
}

TWrite Metafile(TSaveJob& job)
{
    // There is nothing to ask, so even the flattening waits until the write. The extension decides
    // between the two metafile kinds; whatever is not wmf is written as EMF.
    return [&job] {
        const auto [picture, key] = WithKeyColor(job.Image());
        return Replace(job.Path, (ExtensionOf(job.Path) == "wmf" ? WriteWmf : WriteEmf)(picture, key));
    };
}

// Stops at the first pixel whose alpha is below 255. A picture without pixels counts as opaque.
bool IsOpaque(const TBitmap& picture)
{
    for (int y = 0; y < picture.Height(); ++y)
        for (int x = 0; x < picture.Width(); ++x)
            if (picture.Pixels32(y)[x].a != 255)
                return false;
    return true;
}

// Asks before a file of several pictures is replaced.
bool MayKeepOnlyOne(const TSaveJob& job)
{
    return Confirms(&job.Main, "该文件包含多幅图像，保存后只保留当前这一幅。是否继续？");
}

// An opaque picture becomes transparent where it has the toolbox's background colour, unless its file could
// have told what is clear.
TWrite Ico(TSaveJob& job)
{
    // The file about to be replaced is read to count its pictures. If nothing can be read there,
    // as with a new name, no question is asked.
    const auto old = ReadPicture(job.Path);
    if (old && old->FrameCount > 1 && !MayKeepOnlyOne(job))
        return {};
    return [&job] {
        const TBitmap picture = WithAlpha(job.Image());
        const auto key = !job.Document.KnowsClear && IsOpaque(picture)
                             ? std::optional(job.Main.Tools().BackColor())
                             : std::nullopt;
        return Replace(job.Path, WriteIco(picture, key));
    };
}

// Of the types that Ext.ini lists only PNG is written.
TWrite Extra(TSaveJob& job)
{
    const QString extension = ExtensionOf(job.Path);
    for (const TExtraType& type : ExtraTypes()) {
        if (type.Extension.toLower() != extension || extension != "png")
            continue;
        if (isAnimatedPngfile(job.Path) && !MayKeepOnlyOne(job))
            return {};
        // Stays empty when the type does not ask for a depth; the picture is then written with its
        // alpha.
        std::optional<TDepth> depth;
        if (type.AskDepth) {
            TForm9 dialog(&job.Main, "保存图像", Bits32);
            dialog.Enable(type.Depths);
            if (ShowDialog(dialog) != QDialog::Accepted)
                return {};
            depth = dialog.Depth();
        }
        return [&job, depth] {
            TqzImageVcl& img = job.Image();
            return Replace(job.Path, WritePng(depth ? InDepth(img, *depth) : WithAlpha(img), img.PicDPI));
        };
    }
    const std::vector<TFileType> types = SaveTypes();
    const bool listed = std::any_of(types.begin(), types.end(), [&](const TFileType& type) {
        return type.Extensions.contains(extension);
    });
    // A type that the save dialog offers but nothing here can write keeps the general message.
    // Only an extension outside that list is named as unsupported.
    if (!listed)
        job.Error = "《Korvane图像处理系统》不支持 ." + QFileInfo(job.Path).suffix() +
                    " 格式图像的输出，请另存为其它图像格式。";
    // An empty function would mean Cancel and end the save silently. One that fails makes Run show
    // the error.
    return [] { return false; };
}

TFormat FormatOf(const QString& path, bool saveas)
{
    static const std::pair<const char*, TFormat> formats[] = {
        {"kvl", Kvl}, {"qzl", Qzl},      {"bmp", Bmp},      {"jpg", Jpeg}, {"jpeg", Jpeg},
        {"gif", Gif}, {"wmf", Metafile}, {"emf", Metafile}, {"ico", Ico}};
    const QString extension = ExtensionOf(path);
    for (const auto& [name, format] : formats)
        if (extension == name)
            return format;
    // A bmpt file is written as a bitmap only by a plain save. Under a new name it goes to Extra
    // like other extensions without an entry in the table.
    return extension == "bmpt" && !saveas ? Bmp : Extra;
}

// Works in two steps: the format asks its questions and returns a function, then that function
// writes. An exception in either step counts as a failed save and shows the job's message, while
// Cancel returns without one. Whether the document still counts as changed is left to the callers.
TForm1::TSaved Run(TSaveJob& job)
{
    const TWorking working(job.Main, "正在保存图像...");
    bool written = false;
    try {
        const TWrite write = FormatOf(job.Path, job.SaveAs)(job);
        if (!write)
            return TForm1::Cancelled;
        written = write();
    } catch (const std::exception& error) {
        qWarning("%s", error.what());
    }
    if (!written)
        ShowError(&job.Main, job.Error);
    return written ? TForm1::Written : TForm1::Failed;
}

// Asks for the name first. Without a wanted extension it proposes .kvl, which keeps the layers.
TForm1::TSaved RunUnderNewName(TSaveJob& job, const QString& wanted)
{
    TFileDialog dialog(&job.Main, "另存为", SaveTypes(), QFileDialog::AcceptSave);
    const QString file = job.Document.File(), extension = wanted.isEmpty() ? "kvl" : wanted;
    // A frame lies in the temporary folder, where a copy would soon be gone.
    const QString caption = IsExchangeFile(file) ? UnnamedCaption(job.Document) : job.Document.Caption();
    // A document without a usable file gets the extension appended to its caption; otherwise the
    // caption's extension is replaced, so "photo.jpg" with png wanted is proposed as "photo.png".
    dialog.SetFileName(file.isEmpty() || IsExchangeFile(file) ? caption + '.' + extension
                                                              : WithExtension(caption, extension));
    if (ShowDialog(dialog) != QDialog::Accepted)
        return TForm1::Cancelled;
    job.Path = dialog.FileName();
    // Must be set before Run, which passes it on when it chooses the format; Bmp then asks for the
    // depth instead of using the remembered one.
    job.SaveAs = true;
    const TForm1::TSaved saved = Run(job);
    if (saved == TForm1::Written) {
        AddFileHistory(job.Main, job.Path);
        if (ExtensionOf(job.Path) == "kvl")
            ShowMenuTip(job.Main, *job.Main.Item("kvl1"));
    }
    return saved;
}

// The animation maker deletes the file of a frame when it no longer waits for it.
void ForgetLostFrame(TForm2& document)
{
    if (IsExchangeFile(document.File()) && !QFile::exists(document.File()))
        document.SetUnnamed(UnnamedCaption(document));
}

// Asks for the format first and for the name after that. An empty extension from the first dialog
// means another format, and the document's present extension is proposed instead.
TForm1::TSaved SaveAs(TForm1& main, TForm2& document)
{
    main.BeforeCommand();
    ForgetLostFrame(document);
    TForm108 format(&main);
    if (ShowDialog(format) != QDialog::Accepted)
        return TForm1::Cancelled;
    const bool other = format.Extension().isEmpty();
    TSaveJob job{main, document};
    const TForm1::TSaved saved =
        RunUnderNewName(job, other ? ExtensionOf(document.File()) : format.Extension());
    // What is saved of an awaited frame is a copy.
    if (saved == TForm1::Written && !IsExchangeFile(document.File())) {
        // Uses the job's path and not the dialog's, since the JPEG writer may have moved to a
        // numbered name.
        document.SetFile(job.Path);
        document.docchanged = false;
    }
    return saved;
}
}

TForm1::TSaved TForm1::SaveDocument(TForm2& document)
{
    // The tool is finished before the picture is read, and a lost frame is forgotten before the
    // path is copied into the job. A document that becomes unnamed there takes the way through
    // Save as.
    document.FinishTool();
    ForgetLostFrame(document);
    TSaveJob job{*this, document, document.File()};
    if (job.Path.isEmpty())
        return SaveAs(*this, document);
    const TSaved saved = Run(job);
    // A cancelled or failed save leaves the mark, so the changes still count as unsaved.
    if (saved == Written)
        document.docchanged = false;
    return saved;
}

// File > Save
static void S1Click(TForm1& main)
{
    if (TForm2* document = main.ActiveDocument())
        main.SaveDocument(*document);
}

// File > Save as
static void A2Click(TForm1& main)
{
    if (TForm2* document = main.ActiveDocument())
        SaveAs(main, *document);
}

// File > Export > a format: the document keeps its name, and its changes are still to be saved.
static void kvl1Click(TForm1& main)
{
    TForm2* const document = main.ActiveDocument();
    if (!document)
        return;
    main.BeforeCommand();
    const std::vector<TFileType> types = SaveTypes();
    const auto item = main.PopupMenu("N372")->actions().indexOf(CommandSender());
    TSaveJob job{main, *document};
    // The position in the menu is the index into the types. An item that is not found gives -1,
    // which as an unsigned number is larger than any index, so the first type is used.
    RunUnderNewName(job, types[std::size_t(item) < types.size() ? item : 0].Extensions.front());
}

static void AddFormatItems(TForm1& main)
{
    const std::vector<TFileType> types = SaveTypes();
    // Starts behind the items that the menu already has, which stand for the first types. With one
    // item present, types[1] is the first to be added, and positions and types stay aligned for
    // kvl1Click.
    for (std::size_t i = main.PopupMenu("N372")->actions().size(); i < types.size(); ++i)
        main.AddItem("N372", types[i].Filter() + "...", "kvl1Click", int(i) + 1);
}

static const TCommands commands{{"S1Click", S1Click}, {"A2Click", A2Click}, {"kvl1Click", kvl1Click}};
static const TStartStep formats{61, "正在调入文件类型...", AddFormatItems};
}
