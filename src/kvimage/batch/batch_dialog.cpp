/*
 * Builds the window that the batch dialogs share and runs a batch from it. A derived dialog puts
 * its controls into Body and Rows and, when started, passes its work to Run, which takes the paths
 * from LV, gives them to RunBatch and ends with Report. The work is called in the window's own
 * thread, so the window is repainted between files by ShowProgress.
 */
#include "batch/batch_dialog.h"

#include "platform/threads.h"
#include "ui/file_dialog.h"
#include "ui/long_work.h"

namespace kvimage
{
static QProgressBar* ProgressBar(QWidget* parent, const QString& name)
{
    auto* const bar = Named(new QProgressBar(parent), name);
    // A Qt progress bar shows no percentage until it has a value.
    bar->setValue(0);
    return bar;
}

TBatchDialog::TBatchDialog(TForm1& main, const TBatchLook& look)
    : TDialog(&main, look.Caption), Main(main), LV(new TFileList(this)), PB(ProgressBar(this, "PB")),
      ListButtons(new QVBoxLayout)
{
    setObjectName(look.Name);
    auto* const files = InRow({LV});
    files->addLayout(ListButtons);
    // The stretch stays the last item and holds the buttons at the top; AddListButton inserts in
    // front of it.
    ListButtons->addStretch();
    Body->addWidget(Text(this, "Label1", look.Files));
    Body->addLayout(files, 1);
    // Made after the file list is in place, so rows added by a derived dialog come below it.
    Rows = new TRows(this, Body);
    AddListButton("Button1", "添加文件(&A)", [this, all = look.AllTypes] { AddFiles(all); })->setFocus();
    AddListButton("Button3", "移除文件(&R)", [this] { LV->RemoveSelected(); });
    AddListButton("Button4", "清空文件(&D)", [this] { LV->RemoveAll(); });

    Buttons->insertWidget(0, PB, 1);
    // The flag shifts the object names of both buttons. A dialog that has a Button2 of its own, as
    // the one for text does, must leave it off.
    Named(Ok, look.StartIsButton2 ? "Button2" : "Button5")->setText(look.Start);
    Named(Cancel, look.StartIsButton2 ? "Button5" : "Button6")->setText("关闭窗口(&C)");
}

QPushButton* TBatchDialog::AddListButton(const QString& name, const QString& caption,
                                         const std::function<void()>& click)
{
    QPushButton* const button = Button(this, name, caption);
    ListButtons->insertWidget(ListButtons->count() - 1, button);
    connect(button, &QPushButton::clicked, this, click);
    return button;
}

QCheckBox* TBatchDialog::SharpJpegBox(bool on, const QString& caption)
{
    return Check(this, "CheckBox1", caption, on);
}

TWork TBatchDialog::AddRowProgress()
{
    QProgressBar* const PB1 = ProgressBar(this, "PB1");
    Buttons->insertWidget(1, PB1, 1);
    // The remainder empties the bar when a row is complete: with max 8, value 7 shows 7 and value
    // 8 shows 0, ready for the next row. A max of 0 isn't allowed here.
    return {MachineThreads(), {}, [=](int max, int value) { ShowProgress(PB1, max, value % max); }};
}

void TBatchDialog::AddFiles(bool alltypes)
{
    const std::vector<TFileType> plain{{"BMP、JPG和PNG图像", {"bmp", "jpg", "jpeg", "png"}},
                                       {"Windows 位图文件", {"bmp"}},
                                       {"JPEG 图像", {"jpg", "jpeg"}},
                                       {"PNG 图像", {"png"}}};
    TFileDialog dialog(this, "按住 Ctrl 键不放可以一次选中多个文件", alltypes ? OpenTypes() : plain);
    dialog.setFileMode(QFileDialog::ExistingFiles);
    if (ShowDialog(dialog) == Accepted)
        for (const QString& file : dialog.selectedFiles())
            LV->AddFileToLst(file);
}

void TBatchDialog::ShowProgress(QProgressBar* bar, int max, int value)
{
    // A maximum of 0 would turn the bar into Qt's busy indicator, so it is at least 1.
    bar->setMaximum(std::max(max, 1));
    bar->setValue(value);
    // The event loop doesn't run during a batch, so without this call the new value would not
    // appear.
    LetWindowsPaint();
}

void TBatchDialog::Run(const TBatch& batch, const QString& done, const QString& question)
{
    // The list is read once, at the start, and the same count serves as the bar's maximum.
    const QStringList files = LV->Files();
    // Optional, so that the busy cursor can be taken away while the user is asked about replacing
    // and put back afterwards.
    std::optional<TBusyCursor> busy(std::in_place);
    const auto replace = [&](const QString& output) {
        busy.reset();
        // The question must contain %1, where the output path goes.
        const bool replaces = Confirms(this, question.arg(output));
        busy.emplace();
        return replaces;
    };
    // Keeps a second run from being started during this one. The repaint shows it at once, before
    // the first file takes up the thread.
    Ok->setEnabled(false);
    Ok->repaint();
    const QStringList failed =
        RunBatch(files, batch, replace, [&](int rows) { ShowProgress(PB, int(files.size()), rows); });
    // Comes before the report, so that its message has the normal cursor.
    busy.reset();
    Ok->setEnabled(true);
    Report(done, failed);
}

void TBatchDialog::Report(const QString& done, const QStringList& failed)
{
    constexpr int MostListed = 20; // more would not fit on the screen
    QStringList paragraphs{done};
    // With 25 failures the text gives the number 25, lists 20 paths and ends in dots.
    if (!failed.isEmpty())
        paragraphs << QString("以下 %1 个文件未能处理：\n").arg(failed.size()) +
                          failed.mid(0, MostListed).join('\n') + (failed.size() > MostListed ? "\n……" : "");
    // An empty `done` leaves no paragraph, so a batch without failures can then end without a
    // message.
    paragraphs.removeAll(QString());
    if (!paragraphs.isEmpty())
        ShowMessage(this, paragraphs.join("\n\n"),
                    failed.isEmpty() ? QMessageBox::Information : QMessageBox::Warning);
    PB->setValue(0);
}
}
