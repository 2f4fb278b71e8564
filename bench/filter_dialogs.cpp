// One change in the real dialog of a filter, up to the repainted view.

#include "copy.h"
#include "window.h"

#include "adjust/clouds.h"
#include "shell/commands.h"
#include "transform/bezier_patch.h"
#include "ui/controls.h"
#include "ui/message.h"

using namespace kvimage;

namespace
{
// Each makes another change in every round.
using TChange = void (*)(QDialog& dialog, int round);

// The values run from 10 to 59 and then start again at 10, so no two rounds in a row set the same
// one.
void Slide(QDialog& dialog, int round)
{
    dialog.findChild<TTrackBar*>("TB")->setValue(10 + round % 50);
}

void BlackPoint(QDialog& dialog, int round)
{
    dialog.findChild<TSpinEdit*>("SpinEdit1")->SetValue(10 + round % 50);
}

// The press and the release go straight to the widget and have been handled when this returns.
// There is no move between them; with `from` equal to `to` it is a click.
void Drag(QWidget* widget, QPoint from, QPoint to)
{
    for (const auto& [type, at] :
         {std::pair{QEvent::MouseButtonPress, from}, {QEvent::MouseButtonRelease, to}}) {
        QMouseEvent event(type, at, at, Qt::LeftButton, Qt::NoButton, {});
        QCoreApplication::sendEvent(widget, &event);
    }
}

void CurvePoint(QDialog& dialog, int round)
{
    const QPoint at(128, 60 + round % 50);
    Drag(dialog.findChild<QWidget*>("PB"), at, at);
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
    // The list may fill only while events are handled. An empty list would keep this loop going,
    // so the dialog has to supply entries.
    while (list->count() == 0)
        QCoreApplication::processEvents();
    list->setCurrentRow(1 + round % 8);
}

// The blurs open with their preview off.
void Blur(QDialog& dialog, const QString& track, int position)
{
    // The first round moves the track with the preview off and then switches it on. In later
    // rounds the box is checked already, so the track alone makes the change.
    dialog.findChild<TTrackBar*>(track)->setValue(position);
    dialog.findChild<QCheckBox*>("Ck1")->setChecked(true);
}

void Radius20(QDialog& dialog, int round)
{
    // Two neighbouring positions in turn: a change in every round, yet nearly the same amount of
    // work.
    Blur(dialog, "Tb", 200 + round % 2);
}
void FirstEdges(QDialog& dialog, int round)
{
    Blur(dialog, "Tb1", 10 + round % 2);
}
void FirstAmount(QDialog& dialog, int round)
{
    Blur(dialog, "Tb1", 81 - round % 2);
}

void NextScaling(QDialog& dialog, int round)
{
    // Begins with the second button, then takes the third, then the first, so each click lands on
    // another button than the one before.
    dialog.findChildren<QRadioButton*>()[(round + 1) % 3]->click();
}

// A window with one opaque layer.
struct TPhoto : TWindow
{
    // Two layers are left after the loop, and removing layer 0 makes the former layer 1 the only
    // one. CurrID has to name a layer that exists, and the layer list is updated because the
    // layers were changed directly in the image.
    TPhoto() : TWindow(16)
    {
        while (img.LayerCount > 2)
            img.RemoveLayer(2);
        img.RemoveLayer(0);
        img.CurrID = 0;
        img.Layers[0].mark8.Fill(255);
        main.UpdateLayerList();
    }
};

// Measures inside the open dialog: the command calls DialogAnswer, which runs all the rounds and
// then returns Rejected, so that the dialog counts as cancelled. The item "N31" becomes the
// command "N31Click".
void Preview(benchmark::State& state, const char* item, TChange change, double limit)
{
    StartApplication();
    TPhoto window;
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
    (*FindCommand(QString(item) + "Click"))(window.main);
    // The handler refers to local variables of this function and must not outlive them.
    DialogAnswer = nullptr;
}

// From the click on OK until the view is repainted; the dialog has shown the result before.
void OkAfterPreview(benchmark::State& state)
{
    StartApplication();
    TPhoto window;
    using TClock = std::chrono::steady_clock;
    TClock::time_point clicked;
    DialogAnswer = [&](QDialog& dialog) {
        dialog.show();
        Radius20(dialog, 0);
        QCoreApplication::processEvents();
        // Opening the dialog and computing the preview lie before this moment and are not counted.
        clicked = TClock::now();
        return int(QDialog::Accepted);
    };
    double seconds = 0;
    for (auto _ : state) {
        (*FindCommand("N178Click"))(window.main);
        QCoreApplication::processEvents();
        seconds += std::chrono::duration<double>(TClock::now() - clicked).count();
    }
    DialogAnswer = nullptr;
    // The mean of the rounds, unlike the best time that InCopies reports. With a copy of 10 ms,
    // 1.5 seconds for 5 rounds are 0.3 / 0.01 = 30 copies.
    state.counters["copies"] = seconds / double(state.iterations()) / CopySeconds();
    state.counters["limit"] = 30;
}
BENCHMARK(OkAfterPreview)->Iterations(5);
}

// Each of these lines gives a name, the item, the change to make and the limit in copies; the best
// of eight rounds counts. This one is listed as Preview/brightness.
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
BENCHMARK_CAPTURE(Preview, gaussian, "N178", Radius20, 60)->Iterations(8);
BENCHMARK_CAPTURE(Preview, unsharp, "USM1", FirstAmount, 50)->Iterations(8);
BENCHMARK_CAPTURE(Preview, smart_blur, "N282", FirstEdges, 100)->Iterations(8);
BENCHMARK_CAPTURE(Preview, rhombus, "N186", NextScaling, 45)->Iterations(8);
BENCHMARK_CAPTURE(Preview, ellipse, "N182", NextScaling, 45)->Iterations(8);
BENCHMARK_CAPTURE(Preview, triangle, "N183", NextScaling, 45)->Iterations(8);
BENCHMARK_CAPTURE(Preview, trapezoid, "N185", NextScaling, 45)->Iterations(8);
BENCHMARK_CAPTURE(Preview, parallelogram, "N184", Offset, 45)->Iterations(8);
BENCHMARK_CAPTURE(Preview, pinch, "N393", Slide, 45)->Iterations(8);

static void FreeDistort(benchmark::State& state)
{
    StartApplication();
    TWindow window(16);
    while (window.img.LayerCount > 1)
        window.img.RemoveLayer(1);
    TBezierPatch patch{.JDV = 300, .JDH = 200};
    patch.ReSetPts(2);
    patch.Pts[4] = {0.8, 0.3};
    InCopies(state, 100, [&] { DistortLayer(window.img, 0, patch); });
}
BENCHMARK(FreeDistort)->Iterations(4);

// The middle handle goes to and fro in a view that fills a large screen. The limit is 200 ms.
static void DroppedPoint(benchmark::State& state)
{
    StartApplication();
    TWindow window(16);
    window.img.CurrID = 0;
    DialogAnswer = [&](QDialog& dialog) {
        dialog.showNormal();
        dialog.resize(1920, 1080);
        // Lets the new size take effect before the centre of the view is read.
        QCoreApplication::processEvents();
        QWidget* const view = dialog.findChild<QWidget*>("ScrollBox1");
        view->repaint(); // reduces the layer, once
        QPoint from = view->rect().center(), to = from + QPoint(300, -200);
        for (auto _ : state) {
            Drag(view, from, to);
            // The handle now lies where it was dropped, so the next drag has to start there and
            // brings it back.
            std::swap(from, to);
            // repaint() draws at once, so the drawing falls inside the timed round.
            view->repaint();
        }
        return int(QDialog::Rejected);
    };
    (*FindCommand("N461Click"))(window.main);
    DialogAnswer = nullptr;
}
BENCHMARK(DroppedPoint)->Iterations(8)->Unit(benchmark::kMillisecond)->UseRealTime();

static void PaintedClouds(benchmark::State& state)
{
    StartApplication();
    TWindow window(16);
    // Removes from the front, so the last layer is the one that stays.
    while (window.img.LayerCount > 1)
        window.img.RemoveLayer(0);
    InCopies(state, 40, [&] {
        // Loading the picture is timed along with the painting and the repaint.
        TBitmap picture;
        if (!LoadCloudPicture(101, picture))
            return state.SkipWithError("no cloud picture");
        PaintClouds(window.img, 0, picture, clBlack, clWhite, false);
        window.document.RefreshAll();
        QCoreApplication::processEvents();
    });
}
BENCHMARK(PaintedClouds)->Iterations(8);
