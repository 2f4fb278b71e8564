#pragma once
// The menu items that come from files: custom filters in "Custom", descriptors of plug-ins in "Effect" and
// "PlugIn". A file of the user hides the shipped one of the same name.

#include "ui/dialog.h"

namespace kvimage
{
class TForm1;

// Makes all these items anew.
void LoadEffectDllSet(TForm1& main);

// What the items run. Plug-ins are never loaded; a message says so.
void RunCustomEffect(TForm1& main, const QString& filename);
void RunEffect(QWidget* parent, const QString& filename);

// Asks for the file name, the caption, the hint and the submenu of a new item.
class TForm42 : public TDialog
{
public:
    enum TKind
    {
        Filter,
        Descriptor
    };
    TForm42(QWidget* parent, const TForm1& main, TKind kind);

    // Lets `write` make the user's file, then renews the menus or reports the failure.
    bool Save(TForm1& main, const std::function<bool(const QString& path)>& write) const;

    QString Caption() const { return Edit2->text(); }
    QString Hint() const { return Edit3->text(); }
    QString Group() const { return OwnGroup() ? Edit4->text() : Cb1->currentText(); }
    bool AsksOffset() const { return Ck1->isChecked(); }
    QString OffsetCaption() const { return Edit5->text(); }

    void accept() override;

private:
    bool OwnGroup() const { return Cb1->currentIndex() == Cb1->count() - 1; }
    QString Folder() const { return kind == Filter ? "Custom" : "Effect"; }
    QString FileName() const { return Edit1->text() + (kind == Filter ? ".eff" : ".ini"); }
    bool MayReplace();

    const TKind kind;
    QLineEdit *Edit1, *Edit2, *Edit3, *Edit4, *Edit5;
    QComboBox* Cb1;
    QCheckBox* Ck1;
};
}
