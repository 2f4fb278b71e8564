/*
 * Drives the adjustment, histogram, curve and picker dialogs with short scripts of control names
 * and values, then checks the pixels, messages and undo steps that result. A typical test loads a
 * picture from a one-line description, runs a handler by name and works on the open dialog inside
 * a callback, whose return value accepts or cancels it. Checks inside the callback see the live
 * preview; those after it see what was kept. Where a dialog is opened by a direct call, such as
 * EditContour, its callback has to be handed to Answer beforehand.
 */
#include "adjust/adjust.h"
#include "filters/adjustment_layers.h"
#include "filters/curves.h"
#include "filters/filter_test.h"
#include "filters/histogram.h"
#include "filters/picker.h"
#include "formats/curve_file.h"
#include "platform/settings.h"
#include "ui/content_list.h"
#include "ui/controls.h"

using namespace kvimage;
using testing::ElementsAre;
using testing::IsEmpty;

static QString TextOf(const QDialog& dialog, const char* name)
{
    // Reading the text property serves labels and edit fields alike. The name must exist in the
    // dialog, as the result of the search is used unchecked.
    return dialog.findChild<QWidget*>(name)->property("text").toString();
}

// What the table of commands lacks. Each is compared with its operation, whole and through a soft selection.
TEST_F(FilterTest, DialogsPassTheirValuesAndPreviewWhatOkGives)
{
    using TImage = TqzImageVcl&;
    const struct
    {
        const char *handler, *words;
        bool previews;
        // Calls the operation directly with the values the dialog should pass on; selected chooses
        // the variant that works through the selection.
        bool (*expected)(TImage img, const TBitmap& source, bool selected);
    } cases[] = {
        {"N32Click", "TB=300", true,
         [](TImage i, auto& s, bool on) {
             return (on ? SetLayerBHDWithSelRgn : SetLayerBHD1)(i, 0, s, 300);
         }},
        {"N158Click", "TB=9 TB1=-40 TB2=70", true,
         [](TImage i, auto& s, bool on) {
             return (on ? SetLayerRgbWithSelRgn : SetLayerRgb)(i, 0, s, 9, -40, 70);
         }},
        {"YCbCr1Click", "RRb1=true RRb2=true TB1=30", true,
         [](TImage i, auto& s, bool on) {
             return (on ? LayerSetYCbCrWithSelrgn : LayerSetYCbCr)(i, 0, s, 0, 30, 0);
         }},
        {"YCbCr1Click", "RRb1=true TB2=150", true,
         [](TImage i, auto& s, bool on) {
             // The 150 typed into TB2 has to arrive as the factor 1.5, while the two untouched
             // factors stay at 1.
             return (on ? LayerSetYCbCrRealWithSelRgn : LayerSetYCbCrReal)(i, 0, s, 1, 1, 1.5);
         }},
        {"Alpha1Click", "TB=-70 SpinEdit1=", true,
         [](TImage i, auto&, bool on) {
             return on ? i.SetAlphaValueWithSelrgn(0, -70) : i.SetAlphaValue(0, -70);
         }},
        {"N33Click", "TB=90 BitBtn3=click Image1=0,0 close=ok SpinEdit4=100 SpinEdit5=", true,
         [](TImage i, auto& s, bool on) {
             return (on ? SetLayerHSLExWithSelRgn : SetLayerHSLEx)(i, 0, 90, 0, 0, s, s.Color(0, 0), 100, 30);
         }},
        {"N269Click", "Cb1=2 SpinEdit4=50 BitBtn3=click Cb1=0 Wl1=4,4>-51,4 Wl2=4,4>-900,4", true,
         [](TImage i, auto& s, bool on) {
             // BitBtn3 must drop the 50 entered for channel 2, as the expected call has no trace
             // of it. The first drag goes 55 to the left, and 255 - 55 gives the 200; the second
             // goes 904 to the left and has to stop at 1.
             return (on ? SetLayerZFTWithSelrgn : SetLayerZFT)(i, 0, 0, 100, 200, 0, 1, true, true, true, s);
         }},
        {"N368Click", "PB=100,9 PB=Delete PB=0,255>0,0 PB=255,0>255,300", true,
         [](TImage i, auto& s, bool on) {
             // The added point is deleted again, then the two ends swap heights. The drop at 300
             // lies past the last level and must count as 255.
             return (on ? LayerCurveLightWithSelRgn : LayerCurveLight)(i, 0, s, TableOf("lin(255,255)"));
         }},
        {"N345Click", "Cb1=3 Tb1=5 BitBtn3=click Cb1=3 Tb4=7", true,
         [](TImage i, auto& s, bool on) {
             // BitBtn3 puts the weights back to 30, 59 and 11, so the earlier 5 is lost and only
             // the 7 typed afterwards is passed on.
             return (on ? TongDaoHunheToGrayWithSelrgn : TongDaoHunheToGray)(i, 0, 30, 59, 11, 7, s);
         }},
        {"N169Click", "", true,
         [](TImage i, auto&, bool on) { return (on ? LayerBaoGuangWithSelRgn : LayerBaoGuang)(i, 0, 128); }},
        {"N170Click", "TB=60", true,
         [](TImage i, auto&, bool on) {
             return (on ? LayerBaoGuangGuoduWithSelRgn : LayerBaoGuangGuodu)(i, 0, 60);
         }},
        {"N165Click", "Ck1=false", false,
         [](TImage i, auto&, bool on) {
             return (on ? LayerToNotRGBWithSelRgn : LayerToNotRGB)(i, 0, false, true, true);
         }},
    };
    // Covers the colours and the alpha plane together, so a change to either one shows in the
    // comparison.
    const auto planes = [](const TqzLayer& layer) {
        return (Fingerprint(layer.Data) + Fingerprint(layer.mark8)).toStdString();
    };
    for (const auto& c : cases)
        for (const bool selected : {false, true}) {
            SCOPED_TRACE(c.words);
            const QString input =
                QString("N(17,11,47) at(3,-2) ") + (selected ? "selnoise(5,-4,12,9,48,4)" : "");
            // A second picture made from the same input takes the direct call, which leaves the
            // fixture's own picture for the dialog alone.
            TScene scene({}, input, {});
            ASSERT_TRUE(c.expected(scene.img, scene.src, selected));
            Load(input);
            const std::string original = planes(Layer()), expected = planes(scene.img.Layers[0]);
            Run(c.handler, [&](QDialog& dialog) {
                Do(dialog, c.words);
                // Checked while the dialog is still open: a handler without a preview must not
                // have touched the layer yet.
                EXPECT_EQ(planes(Layer()), c.previews ? expected : original);
                return true;
            });
            EXPECT_EQ(planes(Layer()), expected);
            // Previews must leave no steps of their own behind; only the accepted result counts.
            EXPECT_EQ(Steps().size(), 1);
        }
}

TEST_F(FilterTest, GreyRules)
{
    // The colour is 200, 100, 50. The fourth rule gives the mean, 350 / 3 cut to 116. The fifth
    // agrees with weights of 30, 59 and 11 percent: 60 + 59 + 5.5, cut to 124.
    for (int number = 0; const int grey : {200, 100, 50, 116, 124, 200, 100, 50}) {
        Load("F(2,2,#C86432,255)");
        Run("N471Click", QString("RadioButton%1=true").arg(++number));
        EXPECT_EQ(Layer().Data.Color(1, 1), ColorOf(grey, grey, grey)) << number;
    }
}

TEST_F(FilterTest, AutomaticLevelsLeaveAFlatChannel)
{
    Load("C(10,10,#406080,#8060C0)");
    Run("N271Click");
    // Red runs from 0x40 to 0x80 and blue from 0x80 to 0xC0, so both are stretched to 0 and 255.
    // Green is 0x60 everywhere, a range of no width, and has to stay as it is.
    EXPECT_EQ(Layer().Data.Color(0, 0), ColorOf(0, 0x60, 0));
    EXPECT_EQ(Layer().Data.Color(1, 0), ColorOf(255, 0x60, 255));
}

TEST_F(FilterTest, TheMiddleLevelKeepsItsRatioWhileWhiteIsTyped)
{
    Load("P(9,9)");
    Run("N269Click", [&](QDialog& dialog) {
        // On the way to 255 white passes through 50 and 20, at and below black. The middle must
        // come out halfway between 50 and 255 all the same, 152.5 rounded to 153, so its ratio may
        // not be worked out anew from those passing values.
        Do(dialog, "SpinEdit1=50 SpinEdit3=50 SpinEdit3=20 SpinEdit3=255");
        EXPECT_EQ(TextOf(dialog, "SpinEdit2"), "153");
        Do(dialog, "Image2=204,2 Bk1=4,4>900,4"); // white has the focus; black stops before it
        EXPECT_EQ(TextOf(dialog, "SpinEdit3"), "200");
        EXPECT_EQ(TextOf(dialog, "SpinEdit1"), "199");
        return false;
    });
}

TEST_F(FilterTest, AColourTableIsExchangedIndexForIndex)
{
    Load("C(8,8,#102030,#F0E0D0) selfull(0,0,2,2,4)");
    const QString original = Pixels();
    // Going to the other table and back must restore every pixel, so the second choice may not
    // build on the result of the first.
    Run("N2561Click", "Cb=1 Cb=0");
    EXPECT_EQ(Pixels(), original);
    Run("N2561Click", "Cb=1");
    EXPECT_NE(Layer().Data.Color(7, 7), ColorOf(0xF0, 0xE0, 0xD0));
    EXPECT_NE(Layer().Data.Color(7, 7), Layer().Data.Color(6, 7));
}

TEST_F(FilterTest, AdjustmentLayersReopenWithTheirValuesAndCancelRestores)
{
    const struct
    {
        // The layer's kind, the fields it starts with, the edit to make, and the edit that cancels
        // its effect.
        int kind;
        const char *first, *words, *neutral;
    } cases[] = {
        {lkBrightContrast, "", "Tb1=20 Tb2=-40", "Tb1=0 Tb2=0"},
        {lkSaturation, "", "TB=300", "TB=0"},
        {lkRGB, "", "RRb1=true TB=300 TB2=20", "RRb2=true"},
        {lkLevels, "nColor=128 nAngle=255 nHeight=255", "SpinEdit1=30 SpinEdit5=200", "BitBtn3=click"},
        {lkLevels, "nColor=128 nAngle=255 nHeight=255", "Cb1=3 SpinEdit2=60 Cb1=1 SpinEdit4=9", "Cb1=0"},
        {lkCurve, "curve0=lin(1,0)", "CB=3 PB=90,40 CB=1 PB=30,250", "BitBtn1=click"},
        {lkHSL, "", "TB=70 TB2=9 Cb1=4", "Cb1=0 TB=0 TB2=0"}};
    // Opens the editor on the current layer, applies the words, closes it with OK or Cancel and
    // returns the fingerprint of the composed picture.
    const auto edit = [&](const QString& words, bool ok) {
        Answer([&](QDialog& dialog) {
            EXPECT_FALSE(dialog.findChild<QWidget*>("Rb1")->isVisible());
            const QString before = Fingerprint(img->ShowBmp);
            Do(dialog, words);
            // The preview must change the picture at once, except when nothing is edited or the
            // words begin by switching the preview off with Ck1.
            EXPECT_EQ(Fingerprint(img->ShowBmp) == before, words.isEmpty() || words.startsWith("Ck1"));
            return ok;
        });
        EXPECT_EQ(EditAdjustmentLayer(*document), ok);
        return Fingerprint(img->ShowBmp);
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.words);
        // The adjustment layer lies in the middle and is current. The hidden layer above it is
        // there to show that editing does not make it visible.
        Load(QString("current=1 G(16,16) | P(8,8) alpha=0 kind=%1 %2 | P(4,4) visible=false")
                 .arg(c.kind)
                 .arg(c.first));
        const QString plain = Fingerprint(img->ShowBmp);
        EXPECT_EQ(edit(c.words, false), plain);
        EXPECT_FALSE(document->docchanged);
        const QString adjusted = edit(c.words, true);
        const TFacts stored = FactsOf(*img);
        EXPECT_TRUE(document->docchanged);
        // Accepting without an edit keeps the picture only if the dialog opened with the stored
        // values.
        EXPECT_EQ(edit("", true), adjusted);
        EXPECT_EQ(edit(c.neutral, false), adjusted);
        EXPECT_EQ(Difference(stored, FactsOf(*img)), "");
        // With the preview off, the neutral values reach the picture through OK alone. The curve
        // case goes without that switch.
        EXPECT_EQ(edit(QString(c.kind == lkCurve ? "" : "Ck1=false ") + c.neutral, true), plain);
        EXPECT_FALSE(img->Layers[2].nShow);
        EXPECT_THAT(Steps(), IsEmpty());
    }
}

TEST_F(FilterTest, CurvePresetsAreListedAtOnceAndCheckedWhenLoaded)
{
    const auto shipped = ListContent("Curve", {"*.cve"}, TContentOf::Program);
    EXPECT_EQ(shipped.size(), 12u);
    for (const TContentFile& file : shipped)
        EXPECT_TRUE(kvLoadCurveFromFile(file.Path)) << file.Title().toStdString();

    const QString path = UserFolder("Curve") + "我的.cve";
    TToneCurve curve;
    Answer([&](QDialog& dialog) {
        // The name with a path in it is refused with a message; the plain one is saved and becomes
        // the current entry.
        Do(dialog, "PB=128,64 Button2=click answer=../x close=ok Button2=click answer=我的 close=ok");
        EXPECT_EQ(dialog.findChild<QComboBox*>("Cb1")->currentText(), ">我的");
        // Saves over the preset, resets the curve and loads the preset back, so the point at 60,60
        // can only come from the replaced file.
        Do(dialog, "PB=60,60 Button2=click answer=我的 close=ok BitBtn1=click Button1=click");
        // A file of the wrong length must fail to load and leave the curve of the previous load in
        // place.
        QFile::resize(path, 1073);
        Do(dialog, "Button1=click");
        return true;
    });
    EXPECT_TRUE(EditContour(&main, curve));
    EXPECT_THAT(curve.Points, ElementsAre(TPoint{0, 255}, TPoint{60, 60}, TPoint{128, 64}, TPoint{255, 0}));
    EXPECT_THAT(messages,
                ElementsAre("请输入正确的文件名。", "名称为 我的 的预设值已存在，是否要替换已存在的文件？",
                            "载入文件失败！"));

    // Version, count, the first y and the second x.
    for (const auto& [offset, byte] : {std::pair(4, 1), {6, 1}, {6, 102}, {15, 1}, {18, 0}}) {
        // Saved afresh each time, so that exactly one byte is wrong per round. The counts 1 and
        // 102 are too few and too many points.
        ASSERT_TRUE(kvSaveCurveToFile(path, curve));
        QFile file(path);
        // The file is still open when the loader reads it by path, so the byte has to be flushed
        // first.
        ASSERT_TRUE(file.open(QIODevice::ReadWrite) && file.seek(offset) && file.putChar(char(byte)) &&
                    file.flush());
        EXPECT_FALSE(kvLoadCurveFromFile(path)) << offset;
    }
    QFile::remove(path);
}

TEST_F(FilterTest, DeleteRemovesACurvesPointWhereverTheFocusIs)
{
    for (const QString focus : {"PB", "Cb1", "BitBtn2", "SpinEdit1", "selected SpinEdit1"}) {
        TToneCurve curve;
        Answer([&](QDialog& dialog) {
            Do(dialog, "PB=128,64");
            // The last word is the control's name, with or without "selected" before it.
            auto* const control = dialog.findChild<QWidget*>(focus.section(' ', -1));
            control->setFocus();
            if (focus.startsWith("selected"))
                static_cast<QLineEdit*>(control)->selectAll();
            QTest::keyClick(control, Qt::Key_Delete);
            return true;
        });
        EXPECT_TRUE(EditContour(&main, curve));
        // With text selected, the key belongs to the field and the point stays, making three with
        // the two ends.
        EXPECT_EQ(curve.Points.size(), focus.startsWith("selected") ? 3u : 2u) << focus.toStdString();
    }
}

TEST(ToneCurve, PointsKeepTheirOrderAndTheirNumber)
{
    // Point 3 aims at 0 but stops at 24, eight past its neighbour at 16. Points already closer
    // than that, such as 13 between 10 and 16, do not move. With six of six points in use, 120 is
    // refused, whereas 3 is near enough to 10 to take over that point. Shortening to five drops
    // 250 and keeps the end.
    TToneCurve curve{{{10, 200}, {13, 100}, {16, 50}, {100, 9}, {250, 5}, {253, 0}}};
    curve.MovePoint(1, 14, false);
    curve.MovePoint(1, 14, true);
    curve.MovePoint(5, 255, false);
    curve.MovePoint(3, 0, false);
    EXPECT_EQ(curve.AddPoint({120, 1}, 6), -1);
    EXPECT_EQ(curve.AddPoint({3, 7}, 6), 0);
    curve.Shorten(5);
    EXPECT_THAT(curve.Points,
                ElementsAre(TPoint{3, 7}, TPoint{13, 100}, TPoint{16, 50}, TPoint{24, 9}, TPoint{253, 0}));
}

TEST_F(FilterTest, TheHistogramCountsTheSelectionAndADraggedRange)
{
    Load("C(10,10,#323232,#C8C8C8,#C9C9C9,#C9C9C9,#FF0000) selfull(0,0,5,4,4)");
    Answer([&](QDialog& dialog) {
        EXPECT_EQ(TextOf(dialog, "Label2"), "像素总量: 20");
        // Dragged backwards, yet reported in rising order. Of the 20 selected pixels each listed
        // colour has four: 50, 200 and the grey of pure red fall inside, the two entries of 201
        // outside, which makes 12.
        Do(dialog, "Image1=200,9>50,9");
        EXPECT_EQ(TextOf(dialog, "Label3") + TextOf(dialog, "Label4"), "色阶: 50..200数量: 12");
        // In this channel only the red pixels reach 202, and the drag past the edge ends at 255.
        Do(dialog, "CB1=1 Image1=202,9>900,9");
        EXPECT_EQ(TextOf(dialog, "Label3") + TextOf(dialog, "Label4"), "色阶: 202..255数量: 4");
        return true;
    });
    ShowLayerHistogram(*document);

    // A layer of this kind has no pixels of its own to count, while the whole picture still gives
    // all 100, whatever is selected.
    Layer().nType = lkInvert;
    for (const bool whole : {false, true}) {
        Answer([&](QDialog& dialog) {
            EXPECT_EQ(TextOf(dialog, "Label2"), whole ? "像素总量: 100" : "像素总量: 0");
            return true;
        });
        whole ? ShowPictureHistogram(*document) : ShowLayerHistogram(*document);
    }
}

TEST_F(FilterTest, AClickOnThePickersMarkerLeavesIt)
{
    Answer([&](QDialog& dialog) {
        // The second click is two pixels off the marker in each direction and must not move it.
        Do(dialog, "Image1=30,20 Image1=32,18");
        return true;
    });
    EXPECT_EQ(PickPoint(&main, "中心", TBitmap(50, 50), {5, 5}), (TPoint{30, 20}));
}

TEST_F(FilterTest, TheCurvesTipLeavesTheCurveFreeToClick)
{
    Load("P(9,9)");
    SetSetting("ToolTip", "CurveSet", 0);
    Run("N368Click", [](QDialog& dialog) {
        const QWidget* const box = dialog.findChild<QWidget*>("PB");
        int balloons = 0;
        for (const QWidget* tip : dialog.findChildren<QWidget*>())
            if (tip->windowType() == Qt::ToolTip) {
                ++balloons;
                // The untouched curve runs through (level, 255 - level). Outside its mask a window
                // takes no clicks, so none of these points may lie within it.
                for (int level = 0; level < 256; ++level)
                    EXPECT_FALSE(tip->mask().contains(
                        tip->mapFromGlobal(box->mapToGlobal(QPoint(level, 255 - level)))));
            }
        // Without this count the test would pass if no tip appeared.
        EXPECT_EQ(balloons, 1);
        return false;
    });
}

TEST_F(FilterTest, UsageTipsComeAtTheFirstThreeOpenings)
{
    Load("P(9,9)");
    for (const auto& [handler, counter] :
         {std::pair("R2Click", "ReplaceColor"), {"N33Click", "HSLSet"}, {"N368Click", "CurveSet"}}) {
        // Two openings are already counted, so the next is the third and shows the tip. The one
        // after it does not, which also proves that opening the dialog raises the counter.
        SetSetting("ToolTip", counter, 2);
        for (const bool due : {true, false})
            Run(handler, [&](QDialog& dialog) {
                const auto balloon = [](QWidget* w) {
                    return w->windowType() == Qt::ToolTip && w->isVisible();
                };
                EXPECT_EQ(std::ranges::any_of(dialog.findChildren<QWidget*>(), balloon), due) << handler;
                return false;
            });
    }
}
