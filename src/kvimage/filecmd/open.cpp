// Opens files as documents.

#include "docwindow/document_window.h"
#include "filecmd/choices.h"
#include "filecmd/documents.h"
#include "filecmd/jpeg_dialog.h"
#include "filecmd/recent_files.h"
#include "formats/layered_files.h"
#include "platform/files.h"
#include "platform/memory.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "ui/file_dialog.h"
#include "ui/load_source.h"
#include "ui/long_work.h"

#include <QFileInfo>

namespace kvimage
{
// The camera data of the file. If the pixels are turned upright, the data says so.
static std::vector<TExifItem> ItemsOf(const TPictureFile& file)
{
    std::vector<TExifItem> items = ReadExif(file.App1);
    const bool turned = file.Orientation == 3 || file.Orientation == 6 || file.Orientation == 8;
    for (TExifItem& item : items)
        if (item.Id == exOrientation && turned)
            item.Value[0] = 1;
    return items;
}

// The depth decides whether the document gets a transparent background, and how a BMP file is saved again.
static void SetDepth(TPictureFile& file)
{
    if (file.Format != "bmp" && file.Bitmap.Bits() != 32)
        file.Bitmap.SetBits(file.Indexed && file.Format == "tiff" ? 32 : 24);
}

static bool LoadPictureFile(TForm2& document, const QString& path)
{
    auto chosen = ReadChosenPicture(&document.Main, path);
    if (!chosen)
        return false;
    TPictureFile& file = chosen->File;
    const QString name = QFileInfo(path).fileName();
    if (chosen->Number > 0)
        document.SetUnnamed(QString("未命名 (%1 中的第%2幅图像)").arg(name, QString::number(chosen->Number)));
    document.ExifItems = ItemsOf(file);
    TqzImageVcl& img = *document.qzImg;
    img.PicDPI = file.Dpi < 10 ? ScreenDpi() : file.Dpi;
    SetDepth(file);
    if (!img.AssignBitmap(AsSeen(std::move(file))))
        return false;
    img.Layers[0].nName = name;
    return true;
}

static bool LoadFile(TForm2& document, const QString& path)
{
    TqzImageVcl& img = *document.qzImg;
    const QString kind = ExtensionOf(path);
    if (kind == "kvl")
        return LoadkvlFile(img, path);
    if (kind == "qzl")
        return UsualQzlPair() ? LoadqzlFile1(img, path) : LoadqzlFile(img, path);
    if (QStringList{"gif", "wmf", "emf", "ico"}.contains(kind) || (kind == "bmp" && !isBmpfile(path))) {
        if (!img.LoadPicture(path))
            return false;
        document.KnowsClear = kind == "ico" || kind == "gif";
        img.jpgjl = uint8_t(LastQuality("JPEGCompress"));
        return true;
    }
    return LoadPictureFile(document, path);
}

// As qzLoadPicturefile, but lack of memory throws std::bad_alloc.
static TForm2* Load(TForm1& main, const QString& filename)
{
    const QFileInfo file(FindFile(TrimmedPath(filename)));
    const QString path = file.absoluteFilePath();
    const auto fail = [&](const QString& text) {
        ShowError(&main, text);
        return nullptr;
    };
    if (!file.isFile())
        return fail("文件未找到！");
    if (file.size() < 6)
        return fail("打开文件出错！");
    const TWorking working(main, "正在载入图像...");
    bool fits = true;
    TForm2* const document = MakeDocument(main, [&](TForm2& made) {
        made.SetFile(path);
        bool read = false;
        fits = Attempt([&] {
            RequireRoomToWork(main, path); // saves reading a large file in vain
            read = LoadFile(made, path);
            if (read)
                RequireRoomToWork(main);
            return true;
        });
        return fits && read;
    });
    RequireMemory(fits);
    if (!document)
        return fail(ExtensionOf(path) == "qzl" && UsualQzlPair() ? "打开文件出错！"
                                                                 : "打开文件 " + path + " 出错！");
    return document;
}

static void ShowWithoutMemory(TForm1& main, const QStringList& files)
{
    constexpr int Shown = 20; // the message box stays on the screen
    QStringList names;
    for (const QString& file : files.first(std::min<qsizetype>(files.size(), Shown)))
        names << QFileInfo(file).fileName();
    if (files.size() > Shown)
        names << QString("……（共 %1 个文件）").arg(files.size());
    ShowError(&main, "内存不足，以下文件没有打开：\n" + names.join('\n'));
}

TForm2* qzLoadPicturefile(TForm1& main, const QString& filename)
try {
    return Load(main, filename);
} catch (const std::bad_alloc&) {
    ShowWithoutMemory(main, {filename});
    return nullptr;
}

bool TForm1::OpenFile(const QString& filename)
{
    return OpenFiles({filename});
}

bool TForm1::OpenFiles(const QStringList& files)
{
    bool opened = true;
    const bool fit = WithEach(files, [&](const QString& file) {
        if (Load(*this, file))
            AddFileHistory(*this, QFileInfo(FindFile(TrimmedPath(file))).absoluteFilePath());
        else
            opened = false;
    });
    return fit && opened;
}

bool TForm1::WithEach(const QStringList& files, const std::function<void(const QString&)>& take)
{
    QStringList refused;
    for (const QString& file : files) {
        LetWindowsPaint();
        try {
            take(file);
        } catch (const std::bad_alloc&) {
            refused << file;
        }
    }
    LetWindowsPaint();
    if (!refused.isEmpty())
        ShowWithoutMemory(*this, refused);
    return refused.isEmpty();
}

// File > Open
static void O1Click(TForm1& main)
{
    TForm2* const active = main.ActiveDocument();
    if (active) {
        TForm107 way(&main);
        if (ShowDialog(way) != QDialog::Accepted)
            return;
        if (way.AsLayer()) {
            main.RunItem("F1");
            return;
        }
    }
    TFileDialog dialog(&main, "打开图像文件", OpenTypes());
    dialog.setFileMode(QFileDialog::ExistingFiles);
    if (active && QFileInfo(active->File()).isFile())
        dialog.SetFileName(active->File());
    if (ShowDialog(dialog) != QDialog::Accepted)
        return;
    main.OpenFiles(dialog.selectedFiles());
}

// File > Close
static void C2Click(TForm1& main)
{
    if (TForm2* document = main.ActiveDocument())
        document->close(); // it asks about unsaved changes
}

static const TCommands commands{
    {"O1Click", O1Click}, {"C2Click", C2Click}, {"E1Click", [](TForm1& main) { main.close(); }}};
}
