// One change in the real dialog of a filter, up to the repainted view.

#include "copy.h"
#include "window.h"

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

void TonePreview(benchmark::State& state, const char* item, TChange change, double limit)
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

BENCHMARK_CAPTURE(TonePreview, brightness, "N31", Slide, 30)->Iterations(8);
BENCHMARK_CAPTURE(TonePreview, levels, "N269", BlackPoint, 30)->Iterations(8);
BENCHMARK_CAPTURE(TonePreview, curves, "N368", CurvePoint, 30)->Iterations(8);
BENCHMARK_CAPTURE(TonePreview, greyscale, "N471", GreyRule, 30)->Iterations(8);
BENCHMARK_CAPTURE(TonePreview, hue, "N33", Slide, 60)->Iterations(8);
