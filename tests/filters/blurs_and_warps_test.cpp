/*
 * Runs the blur, distortion and shear commands through their dialogs and checks exact pixels, the
 * alpha plane, the selection, the shadow and the undo steps. As a rule a test loads a small
 * picture, takes a copy or fingerprint, runs a handler with scripted words and compares. Callbacks
 * are used where the state of the open dialog matters, as with previews and slider limits. The
 * last test needs no dialog and checks the mesh arithmetic behind the warps directly.
 */
#include "filters/filter_test.h"

#include "layerstyle/layer_style.h"
#include "transform/bezier_patch.h"

using BlursAndWarps = FilterTest;

TEST_F(BlursAndWarps, GaussianBlursTheAlphaPlaneOnlyWhenItHasEdges)
{
    struct
    {
        int count, value;
        bool blurred;
    } const cases[] = {{0, 0, false}, {30, 0, false}, {31, 0, true}, {200, 128, false}, {201, 128, true}};
    // The rest of the plane is 255. Up to 30 clear pixels or 200 half-clear ones do not count as
    // edges; one more of either does.
    for (const auto& [count, value, blurred] : cases) {
        Load("P(20,20)");
        Layer().mark8.Fill(255);
        // Counts above 20 run on into the following rows, which works because rows 20 bytes wide
        // lie end to end.
        std::fill_n(Layer().mark8.Row(0), count, value);
        const QString before = Fingerprint(Layer().mark8);
        Run("N178Click");
        EXPECT_EQ(Fingerprint(Layer().mark8) != before, blurred) << count;
    }
}

TEST_F(BlursAndWarps, AFlatColourKeepsTheLossOfTheBlur)
{
    // The input level is 200. The exact results are pinned, so any change to the arithmetic shows
    // up here, and the middle pixel is read to stay clear of the borders.
    for (const auto& [handler, level] : {std::pair{"N470Click", 129}, {"N282Click", 198}}) {
        Load("F(30,30,#C8C8C8,255)");
        Run(handler);
        EXPECT_EQ(Layer().Data.Pixel(15, 15).g, level) << handler;
    }
}

TEST_F(BlursAndWarps, AllWorkOnOnePixelAndAtTheirNeutralValues)
{
    for (const char* input : {"P(1,1)", "P(3,2) sel(0,0,2,2,4)", "P(12,9)"}) {
        for (const char* command : {"N178Click",       "N300Click",
                                    "N389Click TB1=5", "N390Click",
                                    "N366Click",       "N282Click Tb1=0 Tb2=0",
                                    "N391Click",       "N179Click",
                                    "N180Click",       "N174Click",
                                    "USM1Click Tb2=0", "N470Click",
                                    "N217Click",       "N186Click",
                                    "N182Click",       "N183Click",
                                    "N184Click",       "N185Click",
                                    "N279Click",       "N280Click",
                                    "N281Click TB=0",  "N392Click",
                                    "N393Click",       "N393Click TB=50",
                                    "N177Click",       "N461Click SpinEdit1=100",
                                    "N166Click"}) {
            Load(input);
            const qsizetype steps = Steps().size();
            // The first word is the handler, and whatever follows is the script for its dialog.
            Run(QString(command).section(' ', 0, 0), QString(command).section(' ', 1));
            EXPECT_EQ(Steps().size(), steps + 1) << command << " on " << input;
            // Emptied after each command, so that a message is not blamed on the next one.
            EXPECT_EQ(std::exchange(messages, {}), QStringList()) << command << " on " << input;
        }
    }
}

TEST_F(BlursAndWarps, ASelectionIsBlurredAroundThePickedPoint)
{
    for (const char* handler : {"N389Click", "N390Click"}) {
        Load("N(80,60,4) selfull(50,10,20,30,0)");
        const TBitmap before = Layer().Data;
        // The point is off the middle of the selection, which is at 60,25, so a blur around the
        // selection's own centre would not pass.
        Run(handler, "TB=20 Button1=click Image1=63,17 close=ok");
        EXPECT_EQ(Layer().Data.Pixel(63, 17), before.Pixel(63, 17));
        for (int y = 11; y < 39; ++y)
            for (int x = 51; x < 69; ++x)
                if (std::abs(x - 63) + std::abs(y - 17) > 2) {
                    // Pixels within two steps of the point may hardly move and are left out, as is
                    // the selection's outermost ring.
                    EXPECT_NE(Layer().Data.Pixel(x, y), before.Pixel(x, y)) << x << ',' << y;
                }
    }
}

TEST_F(BlursAndWarps, ATrapezoidScalesAlongItsShortSide)
{
    Load("P(32,16)");
    Run("N185Click", [&](QDialog& dialog) {
        for (int kind = 11; kind >= 0; --kind) {
            Do(dialog, QString("Cb1=%1").arg(kind));
            // Kinds 1, 3, 5, 6, 9 and 10 are upright. For them the slider ends at the height, 16,
            // and for the others at the width, 32. All are chosen in one dialog, so each choice
            // must reset what the one before it set.
            const bool upright = "010101100110"[kind] == '1';
            EXPECT_EQ(dialog.findChild<QRadioButton*>("RB2")->isChecked(), upright) << kind;
            EXPECT_EQ(dialog.findChild<QSlider*>("TB")->maximum(), upright ? 16 : 32) << kind;
            EXPECT_EQ(dialog.findChild<QRadioButton*>("Rb3")->isEnabled(), kind < 4) << kind;
        }
        return false;
    });
}

TEST_F(BlursAndWarps, ShearingTheSelectionIsOneStepAndCancelLeavesIt)
{
    Load("P(20,20) sel(2,2,8,6,1)");
    const TSelRgn before = img->SelRgn;
    Run("N375Click", "Tb1=4 close=cancel");
    EXPECT_EQ(Fingerprint(img->SelRgn.nRgn), Fingerprint(before.nRgn));
    EXPECT_EQ(img->SelRgn.nType, before.nType);
    // The width grows by 4 and not by 6, so each preview has to start from the original selection
    // and not from the last preview.
    Run("N375Click", "Tb1=2 Tb1=4");
    EXPECT_EQ(img->SelRgn.nRgn.Width(), before.nRgn.Width() + 4);
    EXPECT_EQ(img->SelRgn.nType, skMask);
    EXPECT_EQ(Steps(), QStringList{"变换选区"});
}

TEST_F(BlursAndWarps, AShadowFollowsTheShapeAndGoesBackWithThePreview)
{
    const std::array<const char*, 3> cases[] = {{"N178Click", "Tb=30 Ck1=true", "Ck1=false"},
                                                {"N184Click", "Tb1=-5 Tb2=3", "Ck3=false"}};
    for (const auto& [handler, change, revert] : cases) {
        Load("D(24,20)");
        Layer().nProjection = true;
        Layer().nProjectionset.nSize = 2;
        // Builds the shadow first, so that there is one to compare with.
        RefLayerStyle(*img, 0);
        const auto shadow = [&] { return Fingerprint(Layer().nProjectionBmp); };
        const QString before = shadow(), pixels = Pixels();
        QString previewed;
        Run(handler, [&](QDialog& dialog) {
            Do(dialog, change);
            previewed = shadow();
            // Switching the preview off must bring back the shadow along with the pixels. OK then
            // has to apply the values even though nothing is previewed at that moment.
            Do(dialog, revert);
            EXPECT_EQ(shadow(), before) << handler;
            EXPECT_EQ(Pixels(), pixels) << handler;
            return true;
        });
        EXPECT_NE(previewed, before) << handler;
        EXPECT_EQ(shadow(), previewed) << handler;
    }
}

TEST_F(BlursAndWarps, ADroppedHandleKeepsItsPlaceInThePictureWhenTheWindowIsResized)
{
    Load("F(40,40,#C8C8C8,255)");
    Run("N461Click", [&](QDialog& dialog) {
        Do(dialog, "SpinEdit1=1");
        const QSize view = dialog.findChild<QWidget*>("ScrollBox1")->size();
        // The picture is 40 pixels square and centred in the view, so this is where its top left
        // corner lies on screen.
        const int left = (view.width() - 40) / 2, top = (view.height() - 40) / 2;
        // The top left corner goes to the middle of the top edge.
        Do(dialog, QString("ScrollBox1=%1,%2>%3,%2").arg(left).arg(top).arg(left + 20));
        // The larger window moves the centred picture on screen, so a handle kept in window
        // coordinates would now point elsewhere in it. Handling the events lets the new size take
        // effect before OK.
        dialog.setFixedSize(dialog.size() + QSize(90, 50));
        QCoreApplication::processEvents();
        return true;
    });
    // The left edge now runs from 20 at the top to 0 at the bottom, so the top row is clear up to
    // pixel 19.
    EXPECT_EQ(Layer().mark8.Row(0)[19], 0);
    EXPECT_EQ(Layer().mark8.Row(0)[20], 255);
    EXPECT_EQ(Layer().mark8.Row(39)[0], 255);
}

TEST_F(BlursAndWarps, ALayerWithoutPixelsCannotBeDistorted) // a file may hold one
{
    Load("P(3,3)");
    Layer().Data = {};
    Layer().mark8 = {};
    MessageAnswer = TAnswers::OfMessage;
    // Opening a dialog at all is the failure here; the comma then yields the value that closes it.
    DialogAnswer = [](QDialog&) { return ADD_FAILURE(), int(QDialog::Rejected); };
    Run("N461Click");
    EXPECT_EQ(Steps(), QStringList());
}

TEST(BezierPatch, AControlPointPullsByItsWeightAndLeavesNoGaps)
{
    TBezierPatch patch{.JDV = 14, .JDH = 6};
    patch.ReSetPts(2);
    patch.Pts[4] += {0.4, -0.2};
    const TMesh mesh = MeshOf(patch, {100, 60}, 2);
    // Point 4 is the middle of three by three, and halfway along both axes its weight is 0.5 *
    // 0.5. So x is 50 + 0.25 * 0.4 * 100 = 60, and y is 30 - 0.25 * 0.2 * 60 = 27.
    EXPECT_NEAR(mesh[3][7].x(), 60, 1e-9); // a quarter of the way
    EXPECT_NEAR(mesh[3][7].y(), 27, 1e-9);
    TBitmap picture(100, 60, 32);
    picture.Fill(200);
    // A flat picture must come back unchanged, since any gap between the cells would show as a
    // different value.
    EXPECT_EQ(Fingerprint(Distorted(picture, mesh, 3)), Fingerprint(picture));
}
