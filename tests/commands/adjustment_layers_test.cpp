/*
 * Drives the dialogs of six kinds of adjustment layer and checks preview, saving, cancelling and
 * out-of-range numbers. A test first stores its reply with Answer, because the dialog opens inside
 * the click that Create or DoubleClick makes and the reply is run there. Change and Values work on
 * the open dialog, while the tests compare the image's facts and its shown bitmap before and
 * after.
 */
#include "codecs/bmp.h"
#include "formats/layered_files.h"
#include "shell/color_table.h"
#include "support/facts.h"
#include "support/window_test.h"
#include "ui/controls.h"

#include <QTemporaryDir>
#include <QTreeWidget>

using namespace kvimage;

namespace
{
struct TCase
{
    const char* Button; // of the colour table
    TLayerKind Kind;
};

class AdjustmentLayer : public WindowTest, public testing::WithParamInterface<TCase>
{
protected:
    AdjustmentLayer()
    {
        // The channels differ, for example 150, 75 and 50 at x = 150, so a change to one channel
        // or to the saturation can be seen.
        for (int x = 0; x < 200; x++)
            img->Layers[0].Data.Pixels(0)[x] = {uint8_t(x), uint8_t(x / 2), uint8_t(200 - x)};
        img->UpdateShowBmp();
        main.UpdateMenus();
    }

    void Create() { main.ColorTable().findChild<QAbstractButton*>(GetParam().Button)->click(); }
    void DoubleClick()
    {
        auto* const list = main.LayersPalette().findChild<QTreeWidget*>("Lv");
        emit list->doubleClicked(list->model()->index(0, 1));
    }
    void Answer(QDialog::DialogCode result, const std::function<void(QDialog&)>& use)
    {
        // Captures by copy, since the reply runs after Answer has returned. The dialog is shown
        // and its events are handled first, so that use meets controls that are laid out.
        DialogAnswer = [=](QDialog& dialog) {
            dialog.show();
            QCoreApplication::processEvents();
            use(dialog);
            return int(result);
        };
    }

    // Moves every number or adds a point to the curve, on two channels where there is a choice.
    void Change(QDialog& dialog, int step)
    {
        const QByteArray shown = WriteBmp(img->ShowBmp);
        // Relies on the order of the enum: kinds from lkLevels on have a channel list.
        const bool channels = GetParam().Kind >= lkLevels;
        for (const int channel : {2, 1}) {
            if (channels) {
                auto* const list = dialog.findChild<QComboBox*>(GetParam().Kind == lkCurve ? "CB" : "Cb1");
                list->setCurrentIndex(channel);
                // setCurrentIndex does not emit activated, which Qt keeps for choices made by the
                // user.
                emit list->activated(channel);
            }
            // With step 10 the curve is clicked at (60, 80) and then at (60, 40). A number moves
            // by 20 and then by 10, downwards when above 100, so 255 becomes 235 and is not pushed
            // against an upper limit.
            if (GetParam().Kind == lkCurve)
                QTest::mouseClick(dialog.findChild<QWidget*>("PB"), Qt::LeftButton, {},
                                  {6 * step, 40 * channel});
            else
                for (TSpinEdit* number : dialog.findChildren<TSpinEdit*>())
                    number->SetValue(number->Value() + (number->Value() > 100 ? -step : step) * channel);
        }
        // The preview may come later through the event loop, hence the wait.
        EXPECT_TRUE(QTest::qWaitFor([&] { return WriteBmp(img->ShowBmp) != shown; })) << "No preview";
    }
    static QList<int> Values(const QDialog& dialog)
    {
        QList<int> values;
        for (const TSpinEdit* number : dialog.findChildren<TSpinEdit*>())
            values << number->Value();
        return values;
    }
};
}

TEST_P(AdjustmentLayer, ReopensWithEveryValueAfterSaving)
{
    QList<int> values;
    Answer(QDialog::Accepted, [&](QDialog& dialog) {
        Change(dialog, 10);
        values = Values(dialog);
    });
    Create();
    ASSERT_EQ(img->Layers[1].nType, GetParam().Kind);
    EXPECT_EQ(Steps(), 1);

    const QTemporaryDir folder;
    ASSERT_TRUE(SaveTokvlFileWithZlib(*img, folder.filePath("a.kvl")));
    const QByteArray shown = WriteBmp(img->ShowBmp);
    // Another document takes the place of the saved one, so the values below come from the file.
    Open({1, 1});
    ASSERT_TRUE(LoadkvlFile(*img, folder.filePath("a.kvl")));
    main.UpdateLayerList();
    Choose(1);
    const TFacts saved = FactsOf(*img);

    // Step 15 differs from the saved 10, so the preview really changes and Cancel has something to
    // restore.
    Answer(QDialog::Rejected, [&](QDialog& dialog) { Change(dialog, 15); });
    DoubleClick();
    EXPECT_EQ(Difference(saved, FactsOf(*img)), "");
    EXPECT_TRUE(WriteBmp(img->ShowBmp) == shown);
    EXPECT_FALSE(document->docchanged);

    // Accepting unaltered values keeps the facts and adds no undo step, yet marks the document as
    // changed.
    Answer(QDialog::Accepted, [&](QDialog& dialog) { EXPECT_EQ(Values(dialog), values); });
    DoubleClick();
    EXPECT_EQ(Difference(saved, FactsOf(*img)), "");
    EXPECT_TRUE(document->docchanged);
    EXPECT_EQ(Steps(), 0);
}

TEST_P(AdjustmentLayer, IsRemovedByCancel)
{
    const TFacts before = FactsOf(*img);
    Answer(QDialog::Rejected, [&](QDialog& dialog) { Change(dialog, 10); });
    Create();
    EXPECT_EQ(Difference(before, FactsOf(*img)), "");
    EXPECT_FALSE(document->docchanged || Steps() > 0);
}

TEST_P(AdjustmentLayer, HoldsNumbersFromAFileToTheirRanges)
{
    Answer(QDialog::Accepted, [](QDialog&) {});
    Create();
    TqzLayer& layer = img->Layers[1];
    // These go straight into the layer, past the limits of the dialog. Reopening and accepting
    // must pull them in, for a curve -7 to 0 and 100000 to at most 32; kinds below lkRGB only have
    // to get through the dialog.
    layer.nGraphic.nPenWidth = 200;
    layer.nFont.nStyle = -7;
    layer.nFont.FontSize = 100000;
    layer.nFont.RCValue = -1;
    DoubleClick();
    if (layer.nType == lkCurve) {
        EXPECT_TRUE(layer.nFont.nStyle == 0 && layer.nFont.FontSize <= 32 && layer.nFont.RCValue > 0);
    } else if (layer.nType >= lkRGB) {
        EXPECT_LE(layer.nGraphic.nPenWidth, 7);
    }
}

// The enum value becomes the test name, and names must be unique, so a kind can be listed only
// once.
INSTANTIATE_TEST_SUITE_P(Kinds, AdjustmentLayer,
                         testing::Values(TCase{"Image5", lkBrightContrast}, TCase{"Image2", lkSaturation},
                                         TCase{"Image6", lkRGB}, TCase{"Image7", lkLevels},
                                         TCase{"Image8", lkCurve}, TCase{"Image9", lkHSL}),
                         [](const auto& info) { return std::to_string(info.param.Kind); });
