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

// 存贮选区
static void N154Click(TForm1& main)
{
    main.BeforeCommand();
    const TForm2* const document = main.ActiveDocument();
    if (!document || !document->qzImg->SelRgn.nSeled)
        return;
    TFileDialog dialog(&main, "存贮选区", SelectionFiles, QFileDialog::AcceptSave);
    if (ShowDialog(dialog) == QDialog::Accepted && !SaveSelRgn(*document->qzImg, dialog.FileName()))
        ShowMessage(&main, "存贮选区失败！", QMessageBox::Critical);
}

// 载入选区
static void N155Click(TForm1& main)
{
    main.BeforeCommand();
    if (!main.ActiveDocument())
        return;
    const QString file = ChooseFile(&main, "载入选区", SelectionFiles);
    if (file.isEmpty())
        return;
    ChangeSelection(main, "载入选区", [&](TqzImageVcl& img) {
        img.SelRgn.nOptimize = main.OptionBar().Control<QAbstractButton>("OpnCk4")->isChecked();
        if (LoadSaveSelrgn(img, file))
            return true;
        ShowMessage(&main, "载入选区失败！", QMessageBox::Critical);
        return false;
    });
}

static const TCommands commands{{"N154Click", N154Click}, {"N155Click", N155Click}};
}
