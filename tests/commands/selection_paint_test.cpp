// Fill, stroke, select by colour and save as a shape.

#include "commands/selection_edge.h"
#include "model/selection.h"
#include "paint/pattern_list.h"
#include "platform/canvas.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "shell/mask_thumbnail.h"
#include "shell/option_bar.h"
#include "support/facts.h"
#include "support/golden.h"
#include "support/window_test.h"
#include "ui/content_list.h"
#include "ui/controls.h"

#include <QFileDialog>
#include <QListWidget>

using namespace kvimage;

namespace
{
// Sets up selections from points or from boxes, runs commands with their dialogs answered, and
// reads the current layer. WindowTest's canvas is 200 by 100 unless a test opens another.
class SelectionPaint : public WindowTest
{
protected:
    TqzLayer& Layer() const { return img->Layers[img->CurrID]; }

    // Points and boxes count in the picture.
    void Select(TSelKind kind, std::vector<TPoint> points)
    {
        // Kind and points have to be in place before CreateRgnBmp, which draws the mask from them.
        img->SelRgn.nType = kind;
        img->SelRgn.nRgnPts = std::move(points);
        img->SelRgn.nX1 = img->SelRgn.nY1 = 20;
        img->CreateRgnBmp(0, 0, 0, 0, false);
        img->SelRgn.nSeled = true;
        document->SelectionChanged();
    }
    void SelectMask(std::initializer_list<TRect> boxes)
    {
        // All boxes go into one mask, so several of them make one selection in separate pieces.
        TSelRgn sel = EmptySelection(*img, 0);
        for (const TRect& box : boxes)
            TCanvas(sel.nRgn).FillRect(box);
        SelectAndTrace(*img, std::move(sel));
    }

    // Clicks these buttons in the command's dialog, then OK.
    void Run(const char* item, const QStringList& buttons = {},
             const std::function<void(QDialog&)>& more = {})
    {
        DialogAnswer = [&](QDialog& dialog) {
            for (const QString& name : buttons)
                dialog.findChild<QAbstractButton*>(name)->click();
            if (more)
                more(dialog);
            // The dialog's own accept may act on the input, and its result is handed back as it
            // stands.
            dialog.accept();
            return dialog.result();
        };
        main.RunItem(item);
    }

    // Some pixel of the current layer within 2 of this place is dark.
    bool Inked(TPoint at) const
    {
        // The place is given in the picture, so the layer's corner is subtracted. There is no
        // range check: the place has to lie at least 2 pixels inside the layer.
        for (int y = at.y - 2 - Layer().ly; y <= at.y + 2 - Layer().ly; ++y)
            for (int x = at.x - 2 - Layer().lx; x <= at.x + 2 - Layer().lx; ++x)
                if (Layer().Data.Pixel(x, y).g < 160 && Layer().mark8.Row(y)[x] > 95)
                    return true;
        return false;
    }

    // Gives the layer a mask of its own size and shows the thumbnail, which makes the mask the
    // plane that is painted on.
    void EditMask()
    {
        Layer().UseMark = true;
        Layer().Mark = TBitmap(Layer().Width(), Layer().Height());
        main.MaskThumbnail().show();
    }
};
}

TEST_F(SelectionPaint, FillsWithColourLayerOrPattern)
{
    SelectMask({{0, 0, 10, 10}});
    img->SelRgn.nRgn.Row(0)[0] = 128;
    Layer().Data.Pixels(0)[0] = {0, 0, 200};
    Layer().mark8.Row(0)[0] = 100;
    Run("F4Click", {}, [](QDialog& dialog) { dialog.findChild<TSpinEdit*>("SpinEdit1")->SetValue(50); });
    EXPECT_EQ(Layer().Data.Pixel(0, 0).r, 99);
    // The alpha adds up by covering: half of 128 is 64, and 100 * (255 - 64) / 255 = 75 shows
    // through, together 139.
    EXPECT_EQ(Layer().mark8.Row(0)[0], 139);

    TBitmap tile(2, 1);
    tile.Pixels(0)[1] = {1, 2, 3};
    Run("F4Click", {"Rb3"}, [&](QDialog& dialog) {
        EXPECT_GE(dialog.findChild<QListWidget*>("ListView2")->count(), 24);
        EXPECT_FALSE(dialog.findChild<TPatternPicker*>()->Pattern().Empty());
        dialog.findChild<TPatternPicker*>()->SetPattern({});
    });
    // Filling without a pattern records nothing, so the count is still that of the first fill.
    EXPECT_EQ(Steps(), 1);
    Run("F4Click", {"Rb3"}, [&](QDialog& dialog) { dialog.findChild<TPatternPicker*>()->SetPattern(tile); });
    // The tile is two pixels wide and 5 is odd, so the second pixel falls here.
    EXPECT_EQ(Layer().Data.Pixel(5, 5), (TPixel{1, 2, 3}));

    main.InsertLayerFromBitmap(0, TBitmap(6, 6), "上", false);
    EditMask();
    Layer().lx = Layer().ly = 0;
    Run("F4Click", {"Rb2"}, [](QDialog& dialog) { dialog.findChild<QComboBox*>("CB")->setCurrentIndex(0); });
    // The picture of layer 0 goes into the mask, while the layer's own pixels stay white.
    EXPECT_EQ(Layer().Mark.Pixel(5, 5), (TPixel{1, 2, 3}));
    EXPECT_EQ(Layer().Data.Color(5, 5), clWhite);
    EXPECT_EQ(SelectedBox(img->SelRgn.nRgn), (TRect{0, 0, 10, 10}));
}

TEST_F(SelectionPaint, StrokesEveryKindAlikeAtEveryZoom)
{
    main.InsertLayerFromBitmap(0, TBitmap(200, 100), "上", false);
    // An offset that is negative one way and positive the other shows up any mix-up of layer and
    // picture coordinates.
    Layer().lx = -13;
    Layer().ly = 7;
    main.OptionBar().Control<TSpinEdit>("opnEdit4")->SetValue(3);
    const std::vector<TPoint> box{{40, 20}, {120, 80}}, nodes{{40, 20}, {120, 20}, {120, 80}, {40, 80}};
    // A `closed` of 0 means that no question is expected and that the shape, apart from the mask,
    // is given by the two corners of its box. `inked` are places on the line, `clean` places
    // beside it. With No, the polygon lacks the side from its last node back to its first, so (40,
    // 50) stays clean. The curve passes through (120, 20) and (120, 80) but not straight between
    // them.
    const struct
    {
        TSelKind kind;
        int closed; // the answer to the question
        std::vector<TPoint> inked, clean;
    } cases[] = {
        {skRect, 0, {{40, 20}, {119, 50}}, {{80, 50}}},
        {skRoundRect, 0, {{40, 50}, {80, 79}}, {{37, 17}}},
        {skEllipse, 0, {{40, 50}, {80, 20}}, {{42, 22}}},
        {skPolygon, QMessageBox::Yes, {{120, 80}, {40, 50}}, {{80, 50}}},
        {skPolygon, QMessageBox::No, {{120, 80}, {80, 20}}, {{40, 50}}},
        {skCurve, QMessageBox::No, {{120, 20}, {120, 80}}, {{40, 50}, {120, 50}}},
        {skCurve, QMessageBox::Yes, {{120, 20}, {40, 80}}, {{80, 50}}},
        {skMask, 0, {{20, 50}, {59, 50}, {100, 50}, {139, 79}}, {{40, 50}, {80, 20}, {80, 79}, {120, 50}}},
    };
    for (const auto& [kind, closed, inked, clean] : cases)
        for (const QStringList& buttons : {QStringList{}, {"Rb2"}, {"Ck1"}, {"Rb2", "Ck1"}}) {
            SCOPED_TRACE(std::to_string(kind) + buttons.join(' ').toStdString());
            // Gathers a fingerprint for each zoom; a single entry at the end means that zoom has
            // no influence on the stroke.
            QSet<QString> results;
            for (const int zoom : {25, 100, 400}) {
                document->ZoomTo(zoom);
                kind == skMask ? SelectMask({{20, 20, 60, 80}, {100, 20, 140, 80}})
                               : Select(kind, closed ? nodes : box);
                // Taken after selecting, so the undo below has to lead back to exactly this state.
                const TFacts before = FactsOf(*img);
                if (closed)
                    ExpectMessage("是否描绘封闭的图形？", closed);
                Run("N142Click", buttons);
                // Ck1 puts the stroke on a new layer, which is then the current one that Inked
                // reads.
                EXPECT_EQ(Layer().nName, buttons.contains("Ck1") ? "描边层" : "上");
                for (const TPoint at : inked)
                    EXPECT_TRUE(Inked(at)) << at.x << ',' << at.y;
                for (const TPoint at : clean)
                    EXPECT_FALSE(Inked(at)) << at.x << ',' << at.y;
                results << Fingerprint(Layer().Data) + Fingerprint(Layer().mark8);
                ASSERT_EQ(Steps(), 1);
                document->UnDoHistory();
                EXPECT_EQ(Difference(before, FactsOf(*img)), "");
                // Back to the upper layer for the next zoom, since Ck1 had made another one
                // current.
                Choose(1);
            }
            EXPECT_EQ(results.size(), 1);
        }
}

TEST_F(SelectionPaint, RecordsThePlaneThatIsStroked)
{
    EditMask();
    for (const char* tool : {"Rb1", "Rb2"})
        for (const TSelKind kind : {skRect, skPolygon}) {
            Select(kind, {{40, 20}, {120, 80}, {40, 80}});
            const TFacts before = FactsOf(*img);
            const QString mask = Fingerprint(Layer().Mark);
            if (kind == skPolygon)
                ExpectMessage("封闭", QMessageBox::Yes);
            Run("N142Click", {tool});
            // A rectangle stroked with Rb1 leaves the mask alone; the other three combinations
            // change it. The undo has to restore the state in each case, whichever plane was
            // painted.
            EXPECT_EQ(Fingerprint(Layer().Mark) == mask, kind == skRect && tool == QString("Rb1"));
            document->UnDoHistory();
            EXPECT_EQ(Difference(before, FactsOf(*img)), "");
        }
}

TEST_F(SelectionPaint, ThePencilsRingIsAsWideAsItsLineAndEmptyInside)
{
    Open({1000, 600});
    // Three sides lie on the border of the canvas and the right one at x = 600 does not, so the
    // two can be compared in one row.
    SelectMask({{0, 0, 600, 600}});
    for (const int width : {1, 2, 3, 4, 5, 9, 20, 21, 100, 255}) {
        const TSelRgn ring = EdgeRing(img->SelRgn, width, 1);
        // A single row at y = 300, starting 200 pixels to the left of the canvas so that the outer
        // half of the ring is seen too.
        const TBitmap row = MaskIn(ring, {-200, 300, 800, 301});
        const auto covered = [&](int from, int to) {
            // The sum over 255 is the covered width in pixels, with soft ones counted in part. The
            // 200 turns a canvas column into an index of the row.
            return std::accumulate(row.Row(0) + from + 200, row.Row(0) + to + 200, 0) / 255.0;
        };
        // From 1.6 pixels for a width of 1 up to 4 from a width of 20 on.
        const double tolerance = 1.5 + std::min(width, 20) / 8.0;
        EXPECT_NEAR(covered(-200, 200), width, tolerance) << width; // the canvas ends here
        EXPECT_EQ(covered(250, 350), 0) << width;
        EXPECT_NEAR(covered(400, 800), width, tolerance) << width;
    }
}

TEST_F(SelectionPaint, ASoftRingKeepsItsColourOnAClearGround)
{
    SelectMask({{40, 20, 120, 80}});
    // The pixels are clear but still white underneath. If that hidden white were mixed in, the
    // soft rim would turn grey instead of staying black.
    Layer().mark8.Fill(0);
    main.OptionBar().Control<TSpinEdit>("opnEdit4")->SetValue(9);
    Run("N142Click");
    int soft = 0;
    for (int y = 0; y < 100; ++y)
        for (int x = 0; x < 200; ++x)
            if (const int alpha = Layer().mark8.Row(y)[x]) {
                soft += alpha < 255;
                ASSERT_EQ(Layer().Data.Color(x, y), clBlack) << x << ',' << y;
            }
    // Makes sure that enough half-clear pixels were there for the colour check to mean something.
    EXPECT_GT(soft, 100);
}

TEST_F(SelectionPaint, MasksGrowAndShrinkByLargeAmounts)
{
    Open({1200, 1200});
    const auto changed = [&](int side, int amount) {
        // Selected afresh for each call, so the amounts do not add up.
        SelectMask({{600 - side / 2, 600 - side / 2, 600 + side / 2, 600 + side / 2}});
        EXPECT_TRUE(GrowMask(*img, amount));
        const uint8_t* const row = img->SelRgn.nRgn.Row(600);
        // Soft pixels are left out; fully selected ones count.
        return std::count(row, row + 1200, 255);
    };
    // A pass of 20 moves the edge by 13 pixels.
    EXPECT_NEAR(changed(600, 130), 770, 10);
    // Unlike 130, which moves each side by about 130 / 20 * 13 = 85 and gives 600 + 170 = 770,
    // this one goes inwards.
    EXPECT_NEAR(changed(600, -255), 246, 10);
    EXPECT_NEAR(changed(600, -1), 598, 2);
    EXPECT_GT(changed(40, 60), 100);
    // A square of two pixels must not get lost on the way.
    EXPECT_GE(changed(2, 20), 2);
}

TEST_F(SelectionPaint, FindsAColourInFiveModes)
{
    TBitmap picture(4, 1);
    picture.Pixels(0)[0] = picture.Pixels(0)[1] = {5, 5, 5};
    main.InsertLayerFromBitmap(0, picture, "上", false);
    Layer().lx = Layer().ly = 0;
    // One mark for each column of row 0, read while the dialog is still open, so it shows the
    // preview.
    const auto found = [&] {
        std::string text;
        for (int x = 0; x < 4; ++x)
            text += img->SelRgn.nSeled && img->SelRgn.nRgn.Row(0)[x] ? '#' : '.';
        return text;
    };
    // The dialog changes the selection while it is open; after a refusal the document has to be as
    // before.
    const auto cancel = [&](const std::function<void(QDialog&)>& use) {
        const TFacts before = FactsOf(*img);
        DialogAnswer = [&](QDialog& dialog) {
            use(dialog);
            return int(QDialog::Rejected);
        };
        main.RunItem("F2Click");
        EXPECT_EQ(Difference(before, FactsOf(*img)), "");
    };
    cancel([&](QDialog& dialog) {
        EXPECT_EQ(found(), "##..");
        // With nothing selected there is nothing to combine with, so this mode is switched off.
        EXPECT_FALSE(dialog.findChild<QRadioButton*>("Rb2")->isEnabled());
    });
    Select(skRect, {{1, 0}, {3, 50}});
    cancel([&](QDialog& dialog) {
        // Columns 1 and 2 are selected, 0 and 1 have the colour. Rb2 joins the two sets, Rb3 takes
        // the found pixels away from the selection, Rb4 keeps what is in both, Rb5 keeps what is
        // found but was not selected, and Rb1 replaces.
        for (const auto& [mode, expected] :
             {std::pair("Rb2", "###."), {"Rb3", "..#."}, {"Rb4", ".#.."}, {"Rb5", "#..."}, {"Rb1", "##.."}}) {
            dialog.findChild<QRadioButton*>(mode)->click();
            EXPECT_EQ(found(), expected);
        }
        // The pixels are 5 away from black in each channel, so a tolerance of 4 finds none.
        dialog.findChild<TSpinEdit*>("SpinEdit2")->SetValue(4);
        EXPECT_EQ(found(), "....");
    });
    ExpectMessage("没有选中任何像素。");
    Run("F2Click"); // the tolerance has stayed
    document->UnDoHistory();
    EXPECT_EQ(SelectedBox(img->SelRgn.nRgn), (TRect{1, 0, 3, 50}));
    // The tolerance outlives the dialog in the settings and would change what later tests find.
    RegDelValue("Application", "FindColorGreenRC");
}

TEST_F(SelectionPaint, FindsNoColourUnderClearPixels)
{
    Layer().Data.FillColor(clBlack);
    // The first 150 columns are as black as the others but clear, so their colour must not count.
    for (int y = 0; y < Layer().Height(); ++y)
        std::fill_n(Layer().mark8.Row(y), 150, uint8_t(0));
    for (const char* item : {"F2Click", "H2Click"}) {
        Run(item);
        EXPECT_EQ(SelectedBox(img->SelRgn.nRgn), (TRect{150, 0, 200, 100})) << item;
    }
}

TEST_F(SelectionPaint, FindingAColourKeepsWhatIsSelectedBesideTheLayer)
{
    main.InsertLayerFromBitmap(0, TBitmap(20, 20), "上", false);
    Layer().lx = Layer().ly = 50;
    Layer().Data.FillColor(clBlack);
    const auto selected = [&](int x, int y) { return MaskIn(img->SelRgn, CanvasFrame(*img)).Row(y)[x]; };
    for (const auto& [mode, inside] : {std::pair("Rb2", 255), {"Rb3", 0}})
        for (const char* item : {"F2Click", "H2Click"}) {
            // One box lies on the layer, which begins at (50, 50), and two lie beside it where it
            // has no pixels to compare.
            SelectMask({{0, 0, 10, 10}, {50, 50, 60, 60}, {150, 80, 200, 100}});
            img->SelRgn.nSeled = true;
            Run(item, {mode});
            EXPECT_EQ(selected(5, 5), 255) << item << mode;
            EXPECT_EQ(selected(190, 90), 255) << item << mode;
            EXPECT_EQ(selected(30, 30), 0) << item << mode;
            // Every pixel of the layer matches, so adding keeps this place and subtracting empties
            // it, while the boxes beside it stay in both modes.
            EXPECT_EQ(selected(55, 55), inside) << item << mode;
        }
}

TEST_F(SelectionPaint, AnAdjustmentLayerHasNothingToClear)
{
    Select(skRect, {{10, 10}, {40, 30}});
    Layer().nType = lkInvert;
    ExpectMessage("当前图层是“调整图层”");
    main.RunItem("D2");
    EXPECT_EQ(Steps(), 0);

    img->SetMarkBmp(0, TBitmap(200, 100));
    // With a mask on show the same command has something to work on: it blackens the selected part
    // of the mask.
    main.MaskThumbnail().ShowFor(document);
    main.RunItem("D2");
    EXPECT_EQ(Steps(), 1);
    EXPECT_EQ(Layer().Mark.Color(20, 20), clBlack);
}

TEST_F(SelectionPaint, SavesAShapeIntoItsList)
{
    Select(skRect, {{10, 10}, {40, 30}});
    const auto named = [](const char* name) {
        return [=](QDialog& dialog) { dialog.findChild<QLineEdit*>("Edit2")->setText(name); };
    };
    ExpectMessage("文件保存失败！");
    Run("N339", {"Rb2"}, named("../a"));
    // The name with a path in it is refused before even the folder is made.
    EXPECT_FALSE(QFile::exists(UserFolder("Shape")));
    Run("N339", {}, named("方块"));
    EXPECT_EQ(main.findChild<QListWidget*>("SellstView")->findItems("方块", Qt::MatchContains).size(), 1);
    // Answered with No, so the shape saved before is kept.
    ExpectMessage("自义定义形状: 方块.bmp 已存在", QMessageBox::No);
    Run("N339", {}, named("方块"));

    const QString file = UserFolder("Shape") + "方块.bmp"; // no selection file
    DialogAnswer = [&](QDialog& dialog) {
        static_cast<QFileDialog&>(dialog).selectFile(file);
        return int(QDialog::Accepted);
    };
    ExpectMessage("载入选区失败！");
    main.RunItem("N155");
    EXPECT_EQ(Steps(), 0);
    // Removes the shapes from the user's folder, so another run starts without them and its first
    // check holds.
    QDir(UserFolder("Shape")).removeRecursively();
}
