/*
 * Opens and saves animations and single pictures for the File menu, the command line and other
 * commands. Reading and writing run inside Perform, so functions here report failure by throwing
 * and the user sees an error box. GIF files open as whole animations, while other pictures become
 * an animation of one frame. Saving goes through SaveGIF, and SaveGIF1 adds the steps that tie the
 * document to its file.
 */
#include "animator/file_commands.h"

#include "animation/gif_files.h"
#include "animation/pictures.h"
#include "animator/size_dialog.h"
#include "codecs/bmp.h"
#include "codecs/pictures.h"
#include "platform/files.h"
#include "ui/file_dialog.h"

namespace kvatmake
{
static const TFileType GifType{"GIF 动画", {"gif"}};
static const QString Loading = "正在载入动画...";

std::vector<TFileType> PictureTypes(const QStringList& all)
{
    return {{"所有支持的格式", all}, GifType, {"Windows 位图", {"bmp"}}, {"JPEG 图像", {"jpg", "jpeg"}}};
}

QString AskSaveName(QWidget* parent, const TFileType& type, const QString& proposed)
{
    TFileDialog SPD(parent, "另存为", {type}, QFileDialog::AcceptSave);
    SPD.SetFileName(proposed);
    // An empty name means that the user cancelled, and the callers stop on it.
    return ShowDialog(SPD) == QDialog::Accepted ? SPD.FileName() : QString();
}

bool LoadFileName(TForm1& main, const QString& filename)
{
    const QFileInfo file(FindFile(filename));
    const QString path = file.absoluteFilePath();
    // The checks run from left to right, so nothing is loaded unless the path is an existing GIF
    // file. A failed check gives false without a message; an error while loading shows one.
    return file.isFile() && isGiffile(path) &&
           Perform(main, Loading, [&] { main.NewDocument(OpenAnimation(path, main.Work()), path); });
}

// Strips one quote from each end, so "a.gif" in quotes becomes a.gif. Parameters shorter than four
// characters are ignored.
void OpenCommandLine(TForm1& main, QString parameter)
{
    if (parameter.size() < 4)
        return;
    if (parameter.startsWith('"'))
        parameter.remove(0, 1);
    if (parameter.endsWith('"'))
        parameter.chop(1);
    LoadFileName(main, parameter);
}

// File > New
static void N1Click(TForm1& main)
{
    TForm3 dialog(&main);
    if (ShowDialog(dialog) != QDialog::Accepted)
        return;
    // Creating the bitmap happens inside Perform, so a canvas too large for the memory ends in an
    // error box.
    Perform(main, Processing, [&] {
        TAnimation amn = AnimationOf(TBitmap(dialog.Size().width, dialog.Size().height));
        amn.Selected().nTransparent = true;
        main.NewDocument(std::move(amn));
    });
}

// File > Open
static void O1Click(TForm1& main)
{
    const QString path =
        ChooseFile(&main, "打开", PictureTypes({"gif", "bmp", "jpg", "jpeg", "png", "tif", "tiff"}));
    // GIF files take the path that keeps all frames and remembers the file name. The other formats
    // open without a file name, so the first Save asks for one.
    if (isGiffile(path))
        LoadFileName(main, path);
    else if (!path.isEmpty())
        Perform(main, Loading, [&] { main.NewDocument(AnimationOf(PictureOrError(path))); });
}

TShown PictureOrError(const QString& path)
{
    TBitmap picture;
    // A file that loads but yields an empty picture counts as an error too, so callers get a
    // picture or an exception.
    if (!LoadImageFile(path, picture) || picture.Empty())
        throw TAnimationError("载入图片出错！");
    return ShownOf(picture);
}

// Writes the file without touching the document's name or its changed mark; SaveGIF1 does that.
bool SaveGIF(TForm2& document, const QString& filename)
{
    return Perform(document.Main, "正在保存动画...",
                   [&] { WriteAnimation(document.Amn, filename, document.Main.Work()); });
}

bool SaveGIF1(TForm2& document, const QString& filename)
{
    if (!SaveGIF(document, filename))
        return false;
    // Reached only after a successful write. After a failure the document keeps its old file and
    // stays marked as changed, so closing it still asks.
    document.SetFile(filename);
    document.docchanged = false;
    return true;
}

// File > Save as
static bool A1Click(TForm2& document)
{
    const QString path = AskSaveName(&document.Main, GifType, document.Caption());
    return !path.isEmpty() && SaveGIF1(document, path);
}

// File > Save
bool Save(TForm2& document)
{
    // A document without a file goes through Save as. The result is false when the user cancels
    // there, which FormCloseQuery uses to keep the window open.
    return document.File().isEmpty() ? A1Click(document) : SaveGIF1(document, document.File());
}

void SaveBitmapAs(TForm1& main, const TBitmap& bmp, const QString& proposed)
{
    const QString path = AskSaveName(&main, {"位图文件", {"bmp"}}, proposed);
    if (path.isEmpty())
        return;
    Perform(main, "正在保存图片...", [&] {
        // The exception carries the failed write to Perform, which shows it as an error box.
        if (!ReplaceFile(path, WriteBmp(bmp)))
            throw TAnimationError("无法保存文件 " + path);
    });
}

// File > Save the frame as
static void F2Click(TForm2& document)
{
    // Saves the picture that Complete gives for the selected frame, not the frame's own nBmp.
    const TAmnrcd frame = Complete(document.Amn, document.Amn.Selid);
    SaveBitmapAs(document.Main, *frame.nBmp, document.Caption());
}

// Save and A1Click return bool for their direct callers; as menu handlers they are wrapped in a
// function without a result, which drops it.
static const TCommands commands{
    {"N1Click", N1Click},
    {"O1Click", O1Click},
    {"S1Click", OnDocument(Save)},
    {"A1Click", OnDocument(A1Click)},
    {"F2Click", OnDocument(F2Click)},
};
}
