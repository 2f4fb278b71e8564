/*
 * Converts the listed files to one chosen format and writes them into a folder named after it.
 * Start fixes the format and the JPEG options and gives Run a function that handles one row. For
 * that row Convert either copies the file or loads and encodes it. AddFolder is a second way to
 * fill the list: it walks a folder tree and adds the files whose extensions the editor opens.
 */
#include "batch/batch_dialog.h"
#include "codecs/pictures.h"
#include "platform/files.h"
#include "platform/result_files.h"
#include "ui/file_dialog.h"
#include "ui/long_work.h"

namespace kvimage
{
namespace
{
bool CopyWhole(const QString& from, const QString& to)
{
    QFile source(from);
    if (!OpenToRead(source))
        return false;
    const QByteArray bytes = ReadWhole(source);
    // The read error is checked before anything is written, so a source that breaks off does not
    // become a shortened copy.
    return source.error() == QFile::NoError && WriteResultFile(to, bytes);
}

// By name and content: many a picture is merely named .jpg.
bool HasFormat(const QString& path, const QString& format)
{
    // Name and content must both match. A PNG named .jpg is converted when JPEG is wanted, and
    // .jpeg counts as .jpg.
    return ExtensionOf(path).replace("jpeg", "jpg") == format && (format == "jpg"   ? isjpgfile(path)
                                                                  : format == "png" ? isPngfile(path)
                                                                                    : isBmpfile(path));
}

// A file that has the format already is copied as it is.
bool Convert(const TBatchRow& row, const QString& format, TJpegOptions options)
{
    // Spares a JPEG a second lossy pass; the chosen quality then has no effect on it.
    if (HasFormat(row.Source, format))
        return CopyWhole(row.Source, row.Output);
    // JPEG has no transparency, so its ground differs from that of the other two formats.
    auto photo = LoadPhoto(row.Source, format == "jpg" ? TGround::Colored : TGround::Clear);
    if (!photo)
        return false;
    // `options` is a copy, so the resolution of one photo does not carry over to the next.
    options.Dpi = photo->Dpi;
    return WriteResult(row.Output, std::move(photo->Picture), options);
}

// Each folder comes before its own subfolders. Links to folders are not followed: they may run in a circle.
QStringList ListFolderTree(const QString& path)
{
    // Once for each folder, since a large tree takes long to walk.
    LetWindowsPaint();
    QStringList folders{path};
    for (const QFileInfo& folder :
         QDir(path).entryInfoList(QDir::Dirs | QDir::Hidden | QDir::NoDotAndDotDot | QDir::NoSymLinks))
        folders += ListFolderTree(folder.filePath());
    return folders;
}

// Converts the listed files to JPEG, PNG or BMP.
class TForm84 : public TBatchDialog
{
public:
    explicit TForm84(TForm1& main)
        : TBatchDialog(main, {.Name = "TForm84",
                              .Caption = "图片格式批量转换",
                              .Files = "要转换的图片文件列表:",
                              .Start = "开始转换(&B)",
                              .AllTypes = true})
    {
        // The name Button2 is taken here, which is why the start button does not ask for it above.
        QPushButton* const folder = AddListButton("Button2", "添加文件夹(&F)", [this] { AddFolder(); });
        // Moved from where AddListButton put it to the second place among the list buttons.
        ListButtons->removeWidget(folder);
        ListButtons->insertWidget(1, folder);
        Rows->Add("Label2", "要转换成的文件格式:", {Cb});
        Tb1 = Rows->Slider("Label3", "jpg压缩质量(质量越高,文件体积越大):", "Tb1", "SpinEdit1", {1, 100, 90});
        Rows->Add({CheckBox1});
        // Entry 0 is JPEG, the one format that has a quality and subsampling.
        connect(Cb, &QComboBox::currentIndexChanged, this, [this](int format) {
            Tb1->SetVisible(format == 0);
            CheckBox1->setVisible(format == 0);
        });
    }

private:
    void AddFolder()
    {
        const QString folder = ChooseFolder(this, "选择要添加的文件夹");
        if (folder.isEmpty())
            return;
        const TBusyCursor busy;
        const QStringList types = OpenTypes().front().Extensions, folders = ListFolderTree(folder);
        // The progress call also advances `i`: for three folders the bar shows 1, 2 and 3.
        for (int i = 0; i < folders.size(); ShowProgress(PB, int(folders.size()), ++i))
            for (const QFileInfo& file : QDir(folders[i]).entryInfoList(QDir::Files | QDir::Hidden))
                if (types.contains(ExtensionOf(file.fileName())))
                    LV->AddFileToLst(file.filePath());
        PB->setValue(0);
    }

    void Start() override
    {
        // In the order of the entries of `Cb`.
        const QString format = QStringList{"jpg", "png", "bmp"}[Cb->currentIndex()],
                      folder = "转换后的" + format + "文件";
        const TJpegOptions options{.Quality = Tb1->Value(), .Subsampling = !CheckBox1->isChecked()};
        // Refers to locals of Start, so it must not be kept after Run returns.
        const auto work = [&](const TBatchRow& row) {
            if (format != "jpg")
                return Convert(row, format, options);
            // A JPEG gets up to three tries. A result under 10 bytes counts as a failure and is
            // removed, even though the writing reported success.
            for (int tries = 0; tries < 3; ++tries) {
                if (Convert(row, format, options)) {
                    if (FileSizeOf(row.Output) >= 10)
                        return true;
                    QFile::remove(row.Output);
                }
            }
            return false;
        };
        Run({folder, format, work},
            "文件转换完成，转换后的图像文件存放在源文件所在文件夹下的“" + folder + "”文件夹下。",
            "目标文件 %1 已存在，是否要替换掉已存在的文件？");
    }

    QComboBox* const Cb = List(this, "Cb",
                               {"*.jpg jpg格式图像 (网络上应用极广泛的格式，文件体积较小，采用有损压缩）",
                                "*.png 可移植的网络图形 (采用无损压缩，文件体积较小）",
                                "*.bmp Windows 位图文件 (文件体积较大，但图像质量较高)"});
    // Set in the constructor, before the handler that uses it is connected.
    TSliderRow* Tb1;
    QCheckBox* const CheckBox1 = SharpJpegBox(false);
};

// File > Batch > Convert formats
const TCommands commands{{"N387Click", OpenBatchDialog<TForm84>}};
}
}
