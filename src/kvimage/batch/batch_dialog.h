#pragma once
// The frame of the batch dialogs: the file list with its buttons on top, the dialog's own controls in `Rows`,
// and below them the progress bar, the start button and the close button.

#include "batch/batch.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "ui/dialog.h"
#include "ui/file_list.h"
#include "ui/file_types.h"
#include "ui/rows.h"

#include <QProgressBar>

namespace kvimage
{
struct TBatchLook
{
    QString Name, Caption;
    QString Files; // the caption of the list
    QString Start; // the caption of the start button
    // The start button is Button2 and the close button Button5, or they are Button5 and Button6.
    bool StartIsButton2 = false;
    bool AllTypes = false; // all that the editor opens may be added, not only BMP and JPEG
};

class TBatchDialog : public TDialog
{
protected:
    TBatchDialog(TForm1& main, const TBatchLook& look);

    virtual void Start() = 0;
    // Runs the batch over the list. `question` holds %1 for the output that would be replaced. The end
    // message is `done`, followed by the files that failed.
    void Run(const TBatch& batch, const QString& done,
             const QString& question = "文件 %1 已存在，是否替换已存在的文件？");
    void Report(const QString& done, const QStringList& failed);
    // Also lets the windows paint.
    static void ShowProgress(QProgressBar* bar, int max, int value);

    // A button beside the list.
    QPushButton* AddListButton(const QString& name, const QString& caption,
                               const std::function<void()>& click);
    // `CheckBox1`, which turns colour subsampling off.
    QCheckBox*
    SharpJpegBox(bool on, const QString& caption = "生成边缘较清晰的高质量 JPEG 图像，但同时文件体积会增大");
    // `PB1`, for the rows of one picture, and the work that moves it.
    TWork AddRowProgress();

    TForm1& Main;
    TFileList* const LV;
    QProgressBar* const PB;
    QVBoxLayout* const ListButtons;
    TRows* Rows;

private:
    void accept() override { Start(); }
    void AddFiles(bool alltypes);
};

template <class TForm> void OpenBatchDialog(TForm1& main)
{
    TForm dialog(main);
    ShowDialog(dialog);
}
}
