#pragma once
// Opening and saving. What fails shows an error box and gives false.

#include "animator/commands.h"
#include "ui/file_types.h"

namespace kvatmake
{
// Opens a GIF file as a new document. Any other file is ignored without a message.
bool LoadFileName(TForm1& main, const QString& filename);
// The program's first parameter.
void OpenCommandLine(TForm1& main, QString parameter);

// Writes the document as a GIF file and leaves it as it is.
bool SaveGIF(TForm2& document, const QString& filename);
// Afterwards the document is unchanged and named by the file.
bool SaveGIF1(TForm2& document, const QString& filename);
// To its own file; an untitled document asks for one. False also when the user cancels.
bool Save(TForm2& document);

// LoadPictureFile for Perform: a file that cannot be read throws.
TBitmap PictureOrError(const QString& path);

// Empty when the user cancels.
QString AskSaveName(QWidget* parent, const TFileType& type, const QString& proposed);
// Asks for a name and writes a BMP file.
void SaveBitmapAs(TForm1& main, const TBitmap& bmp, const QString& proposed);

// The types that the open dialogs list one by one, behind one for all these extensions.
std::vector<TFileType> PictureTypes(const QStringList& all);
}
