#pragma once
// The small questions of the file commands.

#include "codecs/pictures.h"
#include "filecmd/flat_picture.h"
#include "ui/dialog.h"

#include <array>

class QButtonGroup;
class QListWidget;

namespace kvimage
{
// Asks for the bits per pixel of a picture.
class TForm9 : public TDialog
{
    Q_OBJECT
public:
    TForm9(QWidget* parent, const QString& caption, TDepth depth);

    TDepth Depth() const;
    // Which of 1, 4, 8, 16, 24 and 32 bits can be chosen. The deepest of them is checked.
    void Enable(const std::array<bool, 6>& depths);

private:
    QButtonGroup* choices;
};

// Asks whether a picture opens in a window of its own or as a layer of the open document.
class TForm107 : public TDialog
{
    Q_OBJECT
public:
    explicit TForm107(QWidget* parent);

    bool AsLayer() const { return RadioButton2->isChecked(); }

private:
    QRadioButton* RadioButton2;
};

// Asks for the format of Save As.
class TForm108 : public TDialog
{
    Q_OBJECT
public:
    explicit TForm108(QWidget* parent);

    QString Extension() const; // without the dot; empty for the other formats
    void accept() override;

private:
    QButtonGroup* choices;
};

// Lets the user choose one of the pictures of a file.
class TForm114 : public TDialog
{
    Q_OBJECT
public:
    TForm114(QWidget* parent, const QString& path, int count);

    int Picture() const;

private:
    QListWidget* ListView1;
};
// Reads a picture file. The user chooses when it holds several pictures; Cancel takes the first one.
struct TChosenPicture
{
    TPictureFile File;
    int Number; // from 1; 0 when there is only one
};
std::optional<TChosenPicture> ReadChosenPicture(QWidget* parent, const QString& path);

// Asks whether to shrink an added picture that is larger than the canvas.
class TFormZoomToDocWH : public TDialog
{
    Q_OBJECT
public:
    TFormZoomToDocWH(QWidget* parent, TSize picture, TSize canvas);
};
}
