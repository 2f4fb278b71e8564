// One change in the real dialog of a filter, up to the repainted view.

#include "copy.h"
#include "window.h"

#include "adjust/clouds.h"
#include "ui/controls.h"
#include "ui/message.h"

using namespace kvimage;

namespace
{
// Each makes another change in every round.
using TChange = void (*)(QDialog& dialog, int round);

void Slide(QDialog& dialog, int round)
{
    dialog.findChild<TTrackBar*>("TB")->setValue(10 + round % 50);
}

void BlackPoint(QDialog& dialog, int round)
{
    dialog.findChild<TSpinEdit*>("SpinEdit1")->SetValue(10 + round % 50);
}

void CurvePoint(QDialog& dialog, int round)
{
    const QPoint at(128, 60 + round % 50);
    for (const QEvent::Type type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
        QMouseEvent event(type, at, at, Qt::LeftButton, Qt::NoButton, {});
        QCoreApplication::sendEvent(dialog.findChild<QWidget*>("PB"), &event);
    }
}

void GreyRule(QDialog& dialog, int round)
{
    dialog.findChild<QRadioButton*>(QString("RadioButton%1").arg(1 + round % 8))->click();
}

void Offset(QDialog& dialog, int round)
{
    dialog.findChild<TTrackBar*>("Tb1")->setValue(10 + round % 50);
}

void NextTexture(QDialog& dialog, int round)
{
    auto* const list = dialog.findChild<QListWidget*>();
    while (list->count() == 0)
        QCoreApplication::processEvents();
    list->setCurrentRow(1 + round % 8);
}

void Preview(benchmark::State& state, const char* item, TChange change, double limit)
{
    StartApplication();
    TWindow window(16);
    while (window.img.LayerCount > 2)
        window.img.RemoveLayer(2);
    window.img.RemoveLayer(0);
    window.img.CurrID = 0;
    window.img.Layers[0].mark8.Fill(255);
    window.main.UpdateLayerList();
    DialogAnswer = [&](QDialog& dialog) {
        dialog.show();
        int round = 0;
        InCopies(state, limit, [&] {
            const int before = window.repaints;
            change(dialog, round++);
            for (int pass = 0; pass < 3; ++pass) // the preview, then the repaint
                QCoreApplication::processEvents();
            if (window.repaints == before)
                state.SkipWithError("the view was not repainted");
        });
        return int(QDialog::Rejected);
    };
    window.main.RunItem(item);
    DialogAnswer = nullptr;
}
}

BENCHMARK_CAPTURE(Preview, brightness, "N31", Slide, 30)->Iterations(8);
BENCHMARK_CAPTURE(Preview, levels, "N269", BlackPoint, 30)->Iterations(8);
BENCHMARK_CAPTURE(Preview, curves, "N368", CurvePoint, 30)->Iterations(8);
BENCHMARK_CAPTURE(Preview, greyscale, "N471", GreyRule, 30)->Iterations(8);
BENCHMARK_CAPTURE(Preview, hue, "N33", Slide, 60)->Iterations(8);
BENCHMARK_CAPTURE(Preview, emboss, "N172", Slide, 40)->Iterations(8);
BENCHMARK_CAPTURE(Preview, mosaic, "N197", Slide, 40)->Iterations(8);
BENCHMARK_CAPTURE(Preview, offset, "N212", Offset, 40)->Iterations(8);
BENCHMARK_CAPTURE(Preview, texture, "N251", NextTexture, 40)->Iterations(8);
BENCHMARK_CAPTURE(Preview, dots, "N421", Slide, 40)->Iterations(8);

static void PaintedClouds(benchmark::State& state)
{
    StartApplication();
    TWindow window(16);
    while (window.img.LayerCount > 1)
        window.img.RemoveLayer(0);
    InCopies(state, 40, [&] {
        TBitmap picture;
        if (!LoadCloudPicture(101, picture))
            return state.SkipWithError("no cloud picture");
        PaintClouds(window.img, 0, picture, clBlack, clWhite, false);
        window.document.RefreshAll();
        QCoreApplication::processEvents();
    });
}
BENCHMARK(PaintedClouds)->Iterations(8);
