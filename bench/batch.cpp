/*
 * Runs the batch command once on a list that names one large photo ten times, and reports its time
 * and memory. Nobody sits at the dialogs: MessageAnswer says yes to questions, and DialogAnswer
 * fills the list and accepts. Memory comes from the process status of Linux, read before the photo
 * is made and again after the batch.
 */
#include "window.h"

#include "codecs/jpeg.h"
#include "platform/files.h"
#include "ui/file_list.h"
#include "ui/message.h"

#include <benchmark/benchmark.h>

using namespace kvimage;

// A line of /proc/self/status, in megabytes.
static double Megabytes(const QByteArray& key)
{
    QFile status("/proc/self/status");
    status.open(QIODevice::ReadOnly);
    const QByteArray all = status.readAll();
    // The number follows the key and is in kB: "VmRSS: 204800 kB" gives 200. atof skips the blanks
    // before it and stops at the unit.
    return std::atof(all.constData() + all.indexOf(key) + key.size()) / 1024;
}

// Run it alone: the memory is the peak of the whole process, less what it held before.
static void BatchHalvesTenPhotos(benchmark::State& state)
{
    StartApplication();
    TForm1 main;
    const QTemporaryDir folder;
    const double idle = Megabytes("VmRSS:");
    {
        // The photo is freed at the end of this block. Its 72 million bytes would otherwise be
        // held throughout the batch and add to the peak.
        TBitmap photo = TBitmap::Raw(6000, 4000);
        uint32_t grain = 1;
        for (int y = 0; y < photo.Height(); ++y)
            for (int i = 0; i < 3 * photo.Width(); ++i)
                photo.Row(y)[i] =
                    uint8_t((i / 90 + y / 20) % 200 + ((grain = grain * 1664525u + 1013904223u) >> 28));
        ReplaceFile(folder.filePath("photo.jpg"), WriteJpeg(photo));
    }
    MessageAnswer = [](const QString&) { return QMessageBox::Yes; };
    DialogAnswer = [&](QDialog& dialog) {
        for (int i = 0; i < 10; ++i)
            static_cast<TFileList*>(dialog.findChild<QTableWidget*>("LV"))
                ->AddFileToLst(folder.filePath("photo.jpg"));
        dialog.accept();
        return QDialog::Rejected;
    };
    for (auto _ : state)
        main.RunItem("N423");
    // DialogAnswer refers to `folder`, which ends with this function, so it must not stay set.
    MessageAnswer = nullptr;
    DialogAnswer = nullptr;
    state.counters["limit_s"] = 6;
    state.counters["MB"] = Megabytes("VmHWM:") - idle;
    state.counters["limit_MB"] = 200;
}
BENCHMARK(BatchHalvesTenPhotos)->Unit(benchmark::kSecond)->UseRealTime()->Iterations(1);
