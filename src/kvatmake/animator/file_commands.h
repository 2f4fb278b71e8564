#pragma once
// Opening and saving. What fails shows an error box and gives false.

#include "animation/playing.h"
#include "animator/commands.h"
#include "ui/file_types.h"

namespace kvatmake
{
// Opens a GIF file as a new document. Any other file is ignored without a message.
bool LoadFileName(TForm1& main, const QString& filename);
// Opens the file that the program's first parameter names.
void OpenCommandLine(TForm1& main, QString parameter);

// Writes the document as a GIF file. It does not count as saved.
bool SaveGIF(TForm2& document, const QString& filename);
// The same, but then the document counts as saved and has the name of the file.
bool SaveGIF1(TForm2& document, const QString& filename);
// Saves the document to its own file, or asks for one when it is untitled. False also when the user cancels.
bool Save(TForm2& document);

// Reads a picture upright, with its clear parts. A file that cannot be read throws.
TShown PictureOrError(const QString& path);

// Asks for the name of a file to save. Empty when the user cancels.
QString AskSaveName(QWidget* parent, const TFileType& type, const QString& proposed);
// Asks for a name and writes a BMP file.
void SaveBitmapAs(TForm1& main, const TBitmap& bmp, const QString& proposed);

// What the open dialogs list: one type for all these extensions, then the common types one by one.
std::vector<TFileType> PictureTypes(const QStringList& all);
}
