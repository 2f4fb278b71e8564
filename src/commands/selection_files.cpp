// Selections in files of their own.

#include "commands/selection_commands.h"
#include "docwindow/document_window.h"
#include "formats/selection_file.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "shell/option_bar.h"
#include "ui/file_dialog.h"
#include "ui/message.h"

#include <QAbstractButton>

namespace kvimage
{
static const std::vector<TFileType> SelectionFiles{{"选区信息文件", {"sel"}}};

// Select > Save selection
static void N154Click(TForm1& main)
{
    const TForm2* const document = CommandDocument(main);
    // Without a selection there is nothing to save, so no dialog opens.
    if (!document || !document->qzImg->SelRgn.nSeled)
        return;
    TFileDialog dialog(&main, "存贮选区", SelectionFiles, QFileDialog::AcceptSave);
    // SaveSelRgn() runs only after the dialog is accepted, so cancelling gives no message.
    if (ShowDialog(dialog) == QDialog::Accepted && !SaveSelRgn(*document->qzImg, dialog.FileName()))
        ShowMessage(&main, "存贮选区失败！", QMessageBox::Critical);
}

// Select > Load selection
static void N155Click(TForm1& main)
{
    main.BeforeCommand();
    if (!main.ActiveDocument())
        return;
    // The file is chosen before ChangeSelection() is called, so cancelling leaves the present
    // selection alone.
    const QString file = ChooseFile(&main, "载入选区", SelectionFiles);
    if (file.isEmpty())
        return;
    ChangeSelection(main, "载入选区",
                    [&](TqzImageVcl& img) {
                        // The state of the option bar's button goes into the selection first, so
                        // that it is already set when LoadSaveSelrgn() runs. A false result from
                        // the loading leads to the failure text below.
                        img.SelRgn.nOptimize =
                            main.OptionBar().Control<QAbstractButton>("OpnCk4")->isChecked();
                        return LoadSaveSelrgn(img, file);
                    },
                    {.Failure = "载入选区失败！"});
}

static const TCommands commands{{"N154Click", N154Click}, {"N155Click", N155Click}};
}
