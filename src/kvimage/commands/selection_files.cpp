// Selections in files of their own.

#include "commands/selection_commands.h"
#include "docwindow/document_window.h"
#include "formats/selection_file.h"
#include "paint/shape_list.h"
#include "platform/file_name.h"
#include "platform/files.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "shell/option_bar.h"
#include "ui/content_list.h"
#include "ui/dialog.h"
#include "ui/file_dialog.h"

#include <QFormLayout>

namespace kvimage
{
// Saving and loading share this list, so what one writes the other offers.
static const std::vector<TFileType> SelectionFiles{{"选区信息文件", {"sel"}}};

// Select > Save selection
static void N154Click(TForm1& main)
{
    const TForm2* const document = SelectedDocument(main);
    if (!document)
        return;
    TFileDialog dialog(&main, "存贮选区", SelectionFiles, QFileDialog::AcceptSave);
    // Cancelling stops at the first test, so the error appears only when the saving itself fails.
    if (ShowDialog(dialog) == QDialog::Accepted && !SaveSelRgn(*document->qzImg, dialog.FileName()))
        ShowError(&main, "存贮选区失败！");
}

// Select > Load selection
static void N155Click(TForm1& main)
{
    // Loading needs a document but no selection in it, so unlike the other two commands this one
    // does not ask SelectedDocument.
    main.BeforeCommand();
    if (!main.ActiveDocument())
        return;
    const QString file = ChooseFile(&main, "载入选区", SelectionFiles);
    if (file.isEmpty())
        return;
    ChangeSelection(main, "载入选区",
                    [&](TqzImageVcl& img) {
                        // Taken from the rectangle tool's option and set before the file is read,
                        // so it is in place when LoadSaveSelrgn runs.
                        img.SelRgn.nOptimize = main.OptionBar().Options(tcRectangleSelection).SelSmooth;
                        return LoadSaveSelrgn(img, file);
                    },
                    {.Failure = "载入选区失败！"});
}

namespace
{
// The folder and the name of a new custom shape.
class TForm72 : public TDialog
{
public:
    explicit TForm72(QWidget* parent) : TDialog(parent, "存贮为自定义形状选区")
    {
        setObjectName("TForm72");
        QRadioButton* const RB1 = Radio(this, "RB1", "存贮至已存在的文件夹:", true);
        // The first entry stands for the shape folder itself. Category relies on its being at
        // index 0 and returns an empty name for it.
        Cb1 = List(this, "Cb1", QStringList("常用形状") + GetFileList(UserFolder("Shape") + '*', QDir::Dirs));
        Rb2 = Radio(this, "Rb2", "存贮至新建的文件夹:");
        Edit1 = Edit(this, "Edit1", "新形状");
        Edit2 = Edit(this, "Edit2");
        auto* const form = new QFormLayout;
        form->addRow(RB1, Cb1);
        form->addRow(Rb2, Edit1);
        form->addRow(Text(this, "Label1", "自定义形状名称:"), Edit2);
        Body->addLayout(form);
        // Using a field also picks its radio button. Both signals come from the user's input, not
        // from values set in code.
        connect(Cb1, &QComboBox::activated, RB1, [RB1] { RB1->setChecked(true); });
        connect(Edit1, &QLineEdit::textEdited, Rb2, [this] { Rb2->setChecked(true); });
        Edit2->setFocus();
    }

    // Empty for the folder of all shapes itself.
    QString Category() const
    {
        return Rb2->isChecked() ? Edit1->text() : Cb1->currentIndex() > 0 ? Cb1->currentText() : QString();
    }
    QString Path() const { return FindFile(UserFolder("Shape") + File()); }
    bool IsValid() const
    {
        return IsPlainFileName(Edit2->text()) && (!Rb2->isChecked() || IsPlainFileName(Category()));
    }

    // Closes the dialog only when the names are filled in, and asks before an existing file is
    // replaced. A name that IsValid refuses closes it without that question; N339Click then tests
    // IsValid again and reports the failure.
    void accept() override
    {
        if (Rb2->isChecked() && Category().trimmed().isEmpty())
            ShowError(this, "请输入正确的新建文件夹名称。");
        else if (Edit2->text().trimmed().isEmpty())
            ShowError(this, "请输入正确的自定义形状名称。");
        else if (!IsValid() || !QFile::exists(Path()) ||
                 Confirms(this, "自义定义形状: " + File() + " 已存在，是否要替换已存在的文件？"))
            TDialog::accept();
    }

private:
    // The name Moon in the category Sky gives Sky/Moon.bmp, and without a category Moon.bmp.
    QString File() const { return (Category().isEmpty() ? "" : Category() + '/') + Edit2->text() + ".bmp"; }

    QComboBox* Cb1;
    QRadioButton* Rb2;
    QLineEdit *Edit1, *Edit2;
};
}

// Select > Save as custom shape
static void N339Click(TForm1& main)
{
    const TForm2* const document = SelectedDocument(main);
    if (!document)
        return;
    TForm72 dialog(&main);
    if (ShowDialog(dialog) != QDialog::Accepted)
        return;
    // The order counts: an invalid name makes no folder, and the folder must exist before the
    // bitmap is written. mkpath also succeeds when the folder is already there. The shape list is
    // loaded again only after all three have succeeded.
    if (dialog.IsValid() && QDir().mkpath(QFileInfo(dialog.Path()).path()) &&
        document->qzImg->SaveSelBitmapToFile(dialog.Path()))
        loadShapelst(main, dialog.Category());
    else
        ShowError(&main, "文件保存失败！");
}

static const TCommands commands{{"N154Click", N154Click}, {"N155Click", N155Click}, {"N339Click", N339Click}};
}
