#pragma once
// The open and save dialogs, with a preview of the chosen picture below the files. Run them with ShowDialog.

#include "ui/file_types.h"

#include <QFileDialog>

class TFrame10;

class TFileDialog : public QFileDialog
{
    Q_OBJECT
public:
    TFileDialog(QWidget* parent, const QString& title, const std::vector<TFileType>& types,
                AcceptMode mode = AcceptOpen);

    // The first chosen file, with the extension of its type when it was typed without one.
    QString FileName() const { return selectedFiles().value(0); }
    void SetFileName(const QString& path); // its extension chooses the type

    void accept() override;

protected:
    void showEvent(QShowEvent* event) override;

private:
    bool NamesFolder() const; // the text in the name field
    void ShowPreview();
    void ChooseType(const QString& filter);
    void AddExtension();

    const std::vector<TFileType> types;
    QLineEdit* name; // the field
    TFrame10* pane;
    QString shown;
};

// One file to open, or a folder; empty when the user cancels.
QString ChooseFile(QWidget* parent, const QString& title, const std::vector<TFileType>& types,
                   const QString& start = {});
QString ChooseFolder(QWidget* parent, const QString& title, const QString& start = {});
// Asks before an existing file is overwritten whose name the user did not confirm in a save dialog.
bool MayReplace(QWidget* parent, const QString& path);
