/*
 * Checks the common frame of the filter dialogs: when a preview is computed, what OK, Cancel and a
 * failure leave behind, and which layers are refused. Most timing tests run a probe dialog that
 * records each value it computes, so the list of runs shows what was skipped or repeated. The
 * other tests use real commands and compare pixels. An answer that returns false cancels the
 * dialog, and then no run for OK mixes into the list.
 */
#include "filters/frame.h"

#include "adjust/adjust.h"
#include "filters/filter_test.h"
#include "layerstyle/layer_style.h"

using namespace kvimage;
using testing::ElementsAre;
using testing::IsEmpty;

namespace
{
// Counts its runs. It cuts the selection to the layer, as some real operations do, and fails at 13.
class TProbe : public TFilterDialog
{
public:
    TProbe(TPreviewSession& layer, const TFilterOptions& options, std::vector<int>& runs)
        : TFilterDialog(layer, "TProbe", {}, options), runs(runs)
    {
        // Both controls exist by now: member initializers run before the constructor body, in the
        // order of declaration.
        Rows->Add("Label2", "加:", {SpinEdit2});
    }

private:
    bool DoChange(bool selected) override
    {
        const int value = TB->Value() + SpinEdit2->Value();
        runs.push_back(value);
        if (selected)
            layer.img.RefselRgn(layer.index);
        layer.img.SetAlphaValue(layer.index, -value);
        // The comparison with 13 comes last, so this failure leaves changed pixels behind and the
        // frame has something to take back.
        return SetLayerLight(layer.img, layer.index, layer.Layer().Data, value) && value != 13;
    }

    std::vector<int>& runs;
    TSliderRow* const TB = Rows->Slider("Label1", "值:", "TB", "SpinEdit1", {0, 100});
    TSpinEdit* const SpinEdit2 = Spin(this, "SpinEdit2", -9, 9, 0);
};

class FrameTest : public FilterTest
{
protected:
    // The values that were computed.
    std::vector<int> Probe(const TFilterOptions& options, const std::function<bool(QDialog&)>& use)
    {
        std::vector<int> runs;
        Answer(use);
        // Returns after the dialog has closed, so the list also holds a run made for OK. The
        // answer has to be set before, as the dialog opens inside this call.
        RunFilter<TProbe>(main, {.Step = "试", .Parts = lpColors | lpAlpha}, options, runs);
        return runs;
    }
    auto Doing(const QString& words, bool ok)
    {
        // Copies `words`, so the function does not depend on how long the argument lives.
        return [=, this](QDialog& dialog) {
            Do(dialog, words);
            return ok;
        };
    }
};
}

TEST_F(FrameTest, ADragPreviewsEachStepOfASmallLayerAndOnlyTheEndOfALargeOne)
{
    for (const int side : {500, 1000}) {
        Load(QString("P(%1,%1)").arg(side));
        // The fingerprints are those before the dialog, after the press, after the move and after
        // the release.
        QStringList seen{Pixels()};
        Run("N31Click", [&](QDialog& dialog) {
            auto* const bar = dialog.findChild<QSlider*>("TB");
            const auto at = [&](int x) { return QPoint(x, bar->height() / 2); };
            QTest::mousePress(bar, Qt::LeftButton, {}, at(30)); // on the groove
            seen << Pixels();
            QTest::mouseMove(bar, at(60));
            seen << Pixels();
            QTest::mouseRelease(bar, Qt::LeftButton, {}, at(60));
            seen << Pixels();
            return false;
        });
        // With 500 x 500 pixels both press and move show a new result, and the release adds
        // nothing. With 1000 x 1000 the picture stays as it was until the release.
        EXPECT_EQ(seen[1] != seen[0] && seen[2] != seen[1], side == 500);
        EXPECT_EQ(seen[2] == seen[0], side == 1000);
        EXPECT_EQ(seen[3] == seen[2], side == 500);
    }
}

TEST_F(FrameTest, ComputesWhenTheOptionsSaySoAndForOkOnlyWhatDoesNotShow)
{
    const struct
    {
        TFilterOptions options;
        const char* words;
        // In the first case SpinEdit1=5 repeats the slider's value and 6 waits until Ck1 is back
        // on, so 5 and 6 are computed once each and OK reuses 6. Switching the preview off and on
        // computes 5 again, and an emptied field starts no run. The layer's 13 x 9 = 117 pixels
        // exceed the 100 of OffAbove, so the run for 0 at the start is dropped. Each of the last
        // three cases computes 5 once, whether for the preview or for OK.
        std::vector<int> runs;
    } cases[] = {{{}, "TB=5 SpinEdit1=5 Ck1=false TB=6 Ck1=true", {5, 6}},
                 {{}, "TB=5 Ck1=false Ck1=true", {5, 5}},
                 {{}, "SpinEdit2=4 SpinEdit2= SpinEdit1=", {4}},
                 {{.PreviewAtStart = true}, "", {0}},
                 {{.OffAbove = 100, .PreviewAtStart = true}, "TB=5", {5}},
                 {{.Preview = pvLive}, "TB=5", {5}},
                 {{.Preview = pvOnRequest}, "TB=5", {5}}};
    for (const auto& c : cases) {
        Load("P(13,9)");
        EXPECT_EQ(Probe(c.options, Doing(c.words, true)), c.runs) << c.words;
    }
}

TEST_F(FrameTest, OkGivesTheNoiseThatWasPreviewed)
{
    Load("P(40,30)");
    const QString before = Pixels();
    QString previewed;
    // This command gives random noise, so a second computation for OK would most likely differ
    // from the preview. OK has to keep the pixels already shown.
    Run("N198Click", [&](QDialog& dialog) {
        Do(dialog, "TB=90");
        previewed = Pixels();
        return true;
    });
    EXPECT_NE(previewed, before);
    EXPECT_EQ(Pixels(), previewed);
    document->UnDoHistory();
    EXPECT_EQ(Pixels(), before);
}

TEST_F(FrameTest, ASlowLayerSkipsOutdatedValues)
{
    Load("F(1100,1000,#808080,255)");
    const auto keys = [](QDialog& dialog) {
        // The five steps take the slider from 0 to 5 before any event is handled. On this layer of
        // 1.1 million pixels the computation waits for the event loop and then finds only the last
        // value, so 1 to 4 are never computed.
        for (int i = 0; i < 5; ++i)
            dialog.findChild<QSlider*>("TB")->triggerAction(QSlider::SliderSingleStepAdd);
        QCoreApplication::processEvents();
        return false;
    };
    EXPECT_THAT(Probe({}, keys), ElementsAre(5));
}

TEST_F(FrameTest, ADelayedPreviewLeavesAnEmptyFieldEmpty)
{
    Load("F(1100,1000,#808080,255)");
    const auto type = [](QDialog& dialog) {
        auto* const field = dialog.findChild<TSpinEdit*>("SpinEdit2");
        field->SetValue(4);
        // Emptied while the run for 4 is still pending. That run must use 4 without writing it
        // back into the field, and OK must not compute again.
        field->clear();
        QCoreApplication::processEvents();
        EXPECT_TRUE(field->Empty());
        return true;
    };
    EXPECT_THAT(Probe({}, type), ElementsAre(4));
}

TEST_F(FrameTest, CancelAndFailureLeaveEverythingAndOkIsOneStep)
{
    Load("D(17,13) at(4,3) sel(0,0,14,12,4)");
    Layer().nProjection = true;
    Layer().nProjectionset.nSize = 2;
    // Builds nProjectionBmp from the pixels. It has to follow each preview and return to its old
    // state with them.
    RefLayerStyle(*img, 0);
    const QString shadow = Fingerprint(Layer().nProjectionBmp), pixels = Pixels();
    const TFacts before = FactsOf(*img);
    // Both rounds end with 13 in the slider. The first cancels and must stay silent although the
    // preview failed; the second presses OK and must report the failure. Picture, history and the
    // changed flag have to be the same as before in either case.
    for (const bool fails : {false, true}) {
        Probe({}, [&](QDialog& dialog) {
            Do(dialog, "TB=90");
            EXPECT_NE(Fingerprint(Layer().nProjectionBmp), shadow);
            EXPECT_FALSE(document->docchanged);
            Do(dialog, "TB=13");
            return fails;
        });
        EXPECT_EQ(Difference(before, FactsOf(*img)), "");
        EXPECT_EQ(Fingerprint(Layer().nProjectionBmp), shadow);
        EXPECT_THAT(Steps(), IsEmpty());
        EXPECT_FALSE(document->docchanged);
        EXPECT_EQ(messages, fails ? QStringList{"处理图像失败！"} : QStringList{});
    }

    // The run for 20 has to start from the original pixels and not from the preview of 90, hence
    // the red value of 20 below.
    Probe({}, Doing("TB=90 TB=20", true));
    EXPECT_THAT(Steps(), ElementsAre("试"));
    // The selection began at x = 0 and the layer lies at x = 4. The probe's cut to the layer is
    // kept by OK, while the rounds above had to undo it.
    EXPECT_EQ(img->SelRgn.Lx, 4);
    EXPECT_EQ(Layer().Data.Pixel(0, 0).r, 20);
    document->UnDoHistory();
    EXPECT_EQ(Pixels(), pixels);
}

TEST_F(FrameTest, RefusesLayersWithoutPixelsOfTheirOwn)
{
    // Begin and end are enough to tell the messages apart. The command supplies its own part, such
    // as 调整它的对比度 for N30Click.
    const struct
    {
        const char* handler;
        int kind;
        const char *begins, *ends;
    } cases[] = {{"N30Click", lkText,
                  "当前图层为文字层，必须将其转换为光栅图层后才可以调整它的对比度。\r\n\r\n",
                  "将文字层转换为光栅图层。"},
                 {"N30Click", lkLine, "当前图层不是光栅图层", "不能调整它的对比度。"},
                 {"N160Click", lkLine, "当前图层为文字层", "将文字层转换为光栅图层。"},
                 {"N31Click", lkLevels, "当前图层是“调整图层”", "修改调整设置。"}};
    for (const auto& c : cases) {
        Load(QString("P(8,8) kind=%1").arg(c.kind));
        // No words are given, since the refusal has to come as a message before any work is done.
        Run(c.handler);
        ASSERT_EQ(messages.size(), 1);
        EXPECT_TRUE(messages[0].startsWith(c.begins) && messages[0].endsWith(c.ends)) << c.handler;
        EXPECT_THAT(Steps(), IsEmpty());
    }
}

TEST_F(FrameTest, OpeningTheEffectsMenuEndsATransform)
{
    main.SetToolCode(tcTransform);
    document->ReSetLayerSizeV();
    // Emitting the signal runs what is connected to it without showing a popup.
    emit main.PopupMenu("mnuEff")->aboutToShow();
    EXPECT_EQ(main.ToolCode(), tcMove);
}
