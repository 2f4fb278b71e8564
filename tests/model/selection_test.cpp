/*
 * Checks how a selection is made, combined, outlined, moved, resized and used for filling. SelRgn
 * is the shared state: a kind and points or a seed lead to a mask, nRgn, whose corner on the
 * canvas is Lx and Ly, and the outline in nPts is traced from that mask. CreateRgnBmp therefore
 * has to come before RefRgnPts, and RefRgnPts before the outline is drawn. Known results are read
 * from a table, with adapters that turn its arguments into calls; the other tests build small
 * pictures and compare the selected box in canvas coordinates, the frame of the mask or single
 * values.
 */
#include "model/images.h"
#include "model/selection.h"

#include "codecs/bmp.h"
#include "raster/masks.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace
{
// built=: the shape becomes the selection first. outlined: with its outline.
template <class F> TOperation After(F call)
{
    // Wraps an operation so that the scene is prepared first. The order matters, because the
    // outline is traced from the mask that CreateRgnBmp makes. The value of built ends in true
    // when the shape is to be smooth.
    return [call](TScene& s) {
        if (s.options.contains("built")) {
            s.img.SelRgn.nSeled = true;
            EXPECT_TRUE(s.img.CreateRgnBmp(s.index, 0, 0, 0, s.options["built"].endsWith("true")));
        }
        if (s.options.contains("outlined") && !s.img.RefRgnPts())
            ADD_FAILURE() << "no outline";
        return call(s);
    };
}

// Operations that take the arguments of CreateRgnBmp.
using TBuild = bool (TqzImageVcl::*)(int, int, int, uint8_t, bool);
TOperation Built(TBuild build)
{
    // One adapter serves all methods of this signature through a pointer to member, so they read
    // the same four arguments from the table in the same order.
    return After([build](TScene& s) {
        return (s.img.*build)(s.index, s.Int(0), s.Int(1), uint8_t(s.Int(2)), s.Bool(3));
    });
}
}

TEST(Selection, KnownResults)
{
    CheckTable(
        "select.tsv",
        {
            {"CreateRgnBmp", Built(&TqzImageVcl::CreateRgnBmp)},
            {"CreateRgnBmpbyMark",
             [](TScene& s) {
                 return s.img.CreateRgnBmpbyMark(s.index, s.Int(0), s.Int(1), uint8_t(s.Int(2)));
             }},
            {"SelAll", [](TScene& s) { return s.img.SelAll(s.index); }},
            {"RefselRgn", [](TScene& s) { return s.img.RefselRgn(s.index); }},
            {"ClearSelectRgn", [](TScene& s) { return s.img.ClearSelectRgn(s.index, s.Color(0)); }},
            {"RefRgnPts", After([](TScene& s) { return s.img.RefRgnPts(); })},
            {"ReArraySelPts", After([](TScene& s) { return s.img.ReArraySelPts(); })},
            {"ReDrawSelRgn", After([](TScene& s) {
                 // The outline is painted into the bitmap of the view. The scene's target is lent
                 // to the view and taken back, so that the table can compare it like any other
                 // result.
                 s.img.View.bitmap = s.dst;
                 const bool done = s.img.ReDrawSelRgn();
                 s.dst = s.img.View.bitmap;
                 return done;
             })},
            {"AddRgnBmp", Built(&TqzImageVcl::AddRgnBmp)},
            {"DelRgnBmp", Built(&TqzImageVcl::DelRgnBmp)},
            {"OverLopRgnBmp", Built(&TqzImageVcl::OverLopRgnBmp)},
            {"DelOverLopRgnBmp", Built(&TqzImageVcl::DelOverLopRgnBmp)},
            {"AddBitmapToSel", [](TScene& s) { return s.img.AddBitmapToSel(s.src8); }},
            {"DelBitmapToSel", [](TScene& s) { return s.img.DelBitmapToSel(s.src8); }},
            {"OverLopToSel", [](TScene& s) { return s.img.OverLopToSel(s.src8); }},
            {"DelOldBitmapToSel", [](TScene& s) { return s.img.DelOldBitmapToSel(s.src8); }},
            {"NotSelRgnBmp", [](TScene& s) { return s.img.NotSelRgnBmp(s.index); }},
            {"SaveSelBitmapToFile", After([](TScene& s) {
                 // The folder vanishes with this object, so the file has to be read back before
                 // the lambda ends. A file that cannot be decoded gives the fingerprint of an
                 // empty bitmap, which shows up as a wrong answer rather than a crash.
                 const QTemporaryDir folder;
                 const QString path = folder.filePath("selection.bmp");
                 const bool done = s.img.SaveSelBitmapToFile(path);
                 QFile file(path);
                 EXPECT_TRUE(file.open(QIODevice::ReadOnly));
                 s.Answer("file", Fingerprint(ReadBmp(file.readAll()).value_or(TBitmap())));
                 return done;
             })},
            {"MirrorBmp8H", [](TScene& s) { return MirrorBmp8H(s.dst = s.src8); }},
            {"MirrorBmp8V", [](TScene& s) { return MirrorBmp8V(s.dst = s.src8); }},
            {"KuozhanSelrgn", After([](TScene& s) { return s.img.KuozhanSelrgn(s.Int(0)); })},
            {"ShouSuoSelRgn", After([](TScene& s) { return s.img.ShouSuoSelRgn(s.Int(0)); })},
            {"RevolveSelrgn", After([](TScene& s) { return s.img.RevolveSelrgn(s.Int(0)); })},
            {"ZoomSelRgn", After([](TScene& s) { return s.img.ZoomSelRgn(float(s.Real(0))); })},
            {"FindSelrgnMaxandMinPoint", After([](TScene& s) {
                 // The method fills the largest point first and the smallest second; the answers
                 // are given the other way round.
                 TPoint high, low;
                 s.img.FindSelrgnMaxandMinPoint(high, low);
                 s.Answer("MinV", QString("%1,%2").arg(low.x).arg(low.y));
                 s.Answer("MaxV", QString("%1,%2").arg(high.x).arg(high.y));
             })},
            {"SelRgnToPingXingSiBianXingEx",
             [](TScene& s) {
                 return s.img.SelRgnToPingXingSiBianXingEx(s.src8, s.Color(0), s.Int(1), s.Int(2));
             }},
            {"Fillselrgn", [](TScene& s) { return s.img.Fillselrgn(s.index, s.Color(0), s.Real(1)); }},
            {"FillselrgnToMask",
             [](TScene& s) { return s.img.FillselrgnToMask(s.index, s.Color(0), s.Real(1)); }},
            {"FillSelRgnWithBitmap",
             [](TScene& s) { return s.img.FillSelRgnWithBitmap(s.index, s.src, s.Real(0)); }},
            {"FillSelRgnWithBitmapToMask",
             [](TScene& s) { return s.img.FillSelRgnWithBitmapToMask(s.index, s.src, s.Real(0)); }},
            {"FindLayerColorEx",
             [](TScene& s) {
                 return s.img.FindLayerColorEx(s.index, s.Color(0), uint8_t(s.Int(1)), uint8_t(s.Int(2)),
                                               uint8_t(s.Int(3)));
             }},
            {"ClearSelrgnInMask", [](TScene& s) { return s.img.ClearSelrgnInMask(s.index); }},
            {"SelAllShowPixel", [](TScene& s) { return s.img.SelAllShowPixel(s.index); }},
            {"SetAlphaValue", [](TScene& s) { return s.img.SetAlphaValue(s.index, s.Int(0)); }},
            {"SetAlphaValueWithSelrgn",
             [](TScene& s) { return s.img.SetAlphaValueWithSelrgn(s.index, s.Int(0)); }},
            {"SetAlphaReal", [](TScene& s) { return s.img.SetAlphaReal(s.index, s.Real(0)); }},
            {"SetAlphaRealWithSelrgn",
             [](TScene& s) { return s.img.SetAlphaRealWithSelrgn(s.index, s.Real(0)); }},
            {"ReplaceLayerMasktoMask8", [](TScene& s) { return s.img.ReplaceLayerMasktoMask8(s.index); }},
            {"ApplyMaskToMask8", [](TScene& s) { return s.img.ApplyMaskToMask8(s.index); }},
            {"ApplyMask8ToMask", [](TScene& s) { return s.img.ApplyMask8ToMask(s.index); }},
        });
}

namespace
{
// A second layer of its own size at a place; it becomes the current one.
TqzLayer& AddLayer(TqzImageVcl& img, int x, int y, const QString& picture)
{
    // Set before Add, while the count is still the index that the new layer will get.
    img.CurrID = img.LayerCount;
    return Add(img, picture, x, y);
}

void Select(TqzImageVcl& img, int index, TSelKind kind, std::vector<TPoint> points, bool smooth = false)
{
    // The points count from the corner of the layer. Kind and points have to be in place before
    // CreateRgnBmp, which builds the mask from them.
    img.SelRgn.nType = kind;
    img.SelRgn.nRgnPts = std::move(points);
    EXPECT_TRUE(img.CreateRgnBmp(index, 0, 0, 0, smooth));
    img.SelRgn.nSeled = true;
}

// The selected area on the canvas.
TRect Selected(const TqzImageVcl& img)
{
    // The box is found in the coordinates of the mask and then moved to the canvas.
    return SelectedBox(img.SelRgn.nRgn).Moved(img.SelRgn.Lx, img.SelRgn.Ly);
}
}

TEST(Selection, ShapesThatLeaveTheLayerTakeTheCanvas)
{
    const auto img = NewImage(60, 50);
    AddLayer(*img, 10, 5, "F(30,20,#FFFFFF,255)");
    const TRect layer{10, 5, 40, 25}, canvas{0, 0, 60, 50};
    // The layer covers 10 to 40 across and 5 to 25 down. A rectangle is cut to the layer, while an
    // ellipse, polygon or curve that leaves it gets a mask as large as the canvas. The first case
    // turns (20,12) and (4,2) into 14 to 30 and 7 to 17, whichever corner comes first. A polygon
    // of 30 by 20 just fits, one of 31 does not. The curve swings out past its points, to 42 where
    // they end at 40.
    const struct
    {
        TSelKind kind;
        std::vector<TPoint> points;
        bool smooth;
        TRect frame, selected;
    } cases[] = {
        {skRect, {{20, 12}, {4, 2}}, false, layer, {14, 7, 30, 17}},
        {skRect, {{-5, 2}, {90, 90}}, false, layer, {10, 7, 40, 25}},
        {skRoundRect, {{0, 0}, {30, 20}}, true, layer, layer},
        {skEllipse, {{-4, 2}, {20, 18}}, false, canvas, {6, 7, 30, 23}},
        {skPolygon, {{0, 0}, {30, 0}, {30, 20}, {0, 20}}, false, layer, {11, 6, 40, 25}},
        {skPolygon, {{0, 0}, {31, 0}, {31, 20}, {0, 20}}, false, canvas, {11, 6, 41, 25}},
        {skCurve, {{-3, -3}, {30, 0}, {30, 20}, {-3, -3}}, true, canvas, {7, 0, 42, 28}},
        {skEllipse, {{5, 5}, {5, 15}}, true, layer, {}},
        {skPolygon, {}, true, layer, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        Select(*img, 1, c.kind, c.points, c.smooth);
        EXPECT_EQ(MaskFrame(img->SelRgn), c.frame);
        // An empty box would be moved by Lx and Ly too and then no longer equal TRect{}, so it is
        // replaced first.
        EXPECT_EQ(SelectedBox(img->SelRgn.nRgn).Empty() ? TRect{} : Selected(*img), c.selected);
        if (!c.points.empty()) { // they stand in the frame of the mask
            // When the mask takes the whole canvas, the points are moved by the place of the
            // layer, here 10: the ellipse that began at -4 now begins at 6.
            EXPECT_EQ(img->SelRgn.nRgnPts[0].x, c.points[0].x + (c.frame == canvas ? 10 : 0));
        }
    }
}

TEST(Selection, LongOutlinesAreThinned)
{
    const auto img = NewImage(60, 50);
    std::vector<TPoint> points;
    // A loop along y = 0 and back along y = 40, in which a place is repeated about 250 times. With
    // the closing point there are 25001 points.
    for (int i = 0; i < 25000; ++i)
        points.push_back(i < 12500 ? TPoint{i / 250, 0} : TPoint{(25000 - i) / 250, 40});
    points.push_back(points.front());
    for (const TSelKind kind : {skPolygon, skCurve}) {
        Select(*img, 0, kind, points, true);
        EXPECT_EQ(img->SelRgn.nRgnPts.size(), 10000u);
        // Thinning has to keep the last point, which closes the shape.
        EXPECT_EQ(img->SelRgn.nRgnPts.back(), points.back());
        EXPECT_GE(Selected(*img).Width(), 48);
    }
}

TEST(Selection, WandTakesWhatTouchesTheSeed)
{
    const auto img = NewImage(8, 4);
    TqzLayer& layer = img->Layers[0];
    // The two colours differ by 10 in one channel only, so a tolerance of 9 keeps them apart and
    // 10 joins them.
    const char* const rows[] = {"aabaabaa", "bbbaabba", "aabbaaba", "aabaaaba"};
    for (int y = 0; y < 4; ++y)
        for (int x = 0; x < 8; ++x)
            layer.Data.Pixels(y)[x] = rows[y][x] == 'a' ? TPixel{200, 9, 9} : TPixel{210, 9, 9};
    // With the kind skMask the numbers given to CreateRgnBmp are a seed and a tolerance instead of
    // being left at 0 for a shape. The answer lists the four rows of eight pixels one after the
    // other.
    const auto taken = [&](int x, int y, uint8_t tolerance) {
        img->SelRgn.nType = skMask;
        EXPECT_TRUE(img->CreateRgnBmp(0, x, y, tolerance, false));
        QString text;
        for (int row = 0; row < img->SelRgn.nRgn.Height(); ++row)
            for (int column = 0; column < img->SelRgn.nRgn.Width(); ++column)
                text += img->SelRgn.nRgn.Row(row)[column] == 255 ? '#' : '.';
        return text.toStdString();
    };
    EXPECT_EQ(taken(4, 0, 9), "...##......##.......##.....###..");
    // The area at the lower left stops at the other colour in row 1, so the equal pixels in row 0
    // are not reached.
    EXPECT_EQ(taken(0, 3, 9), "................##......##......");
    EXPECT_EQ(taken(0, 3, 10), std::string(32, '#'));
    // The alpha has an area of its own, which may go round another way.
    layer.mark8.Row(2)[4] = 100;
    layer.mark8.Row(2)[5] = 0;
    // The colour still leads through column 4 of row 2 down to row 3, and the alpha gets there by
    // other columns. Only pixels in both areas are taken, so row 2 drops out while row 3 stays.
    EXPECT_EQ(taken(4, 0, 9), "...##......##..............###..");
    // On a clear seed the alpha alone counts.
    EXPECT_EQ(taken(5, 2, 9), ".....................#..........");
    // A seed outside the layer selects nothing, yet the call succeeds.
    EXPECT_EQ(taken(8, 0, 9), std::string(32, '.'));
    EXPECT_EQ(taken(-1, 2, 9), std::string(32, '.'));
}

TEST(Selection, OutlineFollowsTheHalfSelectedPixels)
{
    const auto img = NewImage(6, 5);
    img->SelAll(0);
    EXPECT_TRUE(img->RefRgnPts());
    // The points come row by row, not in the order of a walk round the edge; that order is made by
    // ReArraySelPts, as the four points further down show.
    EXPECT_EQ(img->SelRgn.nPts, (std::vector<TPoint>{{0, 0},
                                                     {1, 0},
                                                     {2, 0},
                                                     {3, 0},
                                                     {4, 0},
                                                     {0, 1},
                                                     {5, 1},
                                                     {0, 2},
                                                     {5, 2},
                                                     {0, 4},
                                                     {1, 4},
                                                     {2, 4},
                                                     {3, 4},
                                                     {4, 4}}));
    // 100 is less than half of 255, so no pixel counts as inside for the outline. The selection
    // itself remains in force.
    img->SelRgn.nRgn.Fill(100);
    EXPECT_TRUE(img->RefRgnPts());
    EXPECT_TRUE(img->SelRgn.nPts.empty());
    EXPECT_FALSE(HasOutline(img->SelRgn));
    EXPECT_TRUE(img->SelRgn.nSeled);
    img->SelRgn.nPts = {{0, 0}, {2, 0}, {0, 2}, {2, 2}};
    EXPECT_TRUE(img->ReArraySelPts());
    EXPECT_EQ(img->SelRgn.nPts, (std::vector<TPoint>{{0, 0}, {2, 0}, {2, 2}, {0, 2}}));
    // So many points are refused instead of being put in order.
    img->SelRgn.nPts.resize(60001);
    EXPECT_FALSE(img->ReArraySelPts());

    // What is too small for the zoom or for an outline stays selected; only an empty mask does not.
    img->SelRgn.nRgn = PictureOf("B(900,1,401,0,1,1)").alpha;
    for (const double zoom : {1.0, 0.01}) {
        // The mask has one selected pixel in 900. At zoom 0.01 it is far smaller than a pixel of
        // the view, but that must not end the selection.
        img->ZoomValue = zoom;
        EXPECT_TRUE(img->RefRgnPts());
        EXPECT_TRUE(img->SelRgn.nSeled) << zoom;
    }
    img->SelRgn.nRgn.Fill(0);
    // The first call finds the mask empty, succeeds and ends the selection; the second one has no
    // selection to work on and fails.
    EXPECT_TRUE(img->RefRgnPts());
    EXPECT_FALSE(img->SelRgn.nSeled);
    EXPECT_FALSE(img->RefRgnPts());
}

TEST(Selection, AntsMarchAtEveryZoom)
{
    const auto img = NewImage(6000, 4000);
    Select(*img, 0, skRect, {{3000, 2000}, {3010, 2010}});
    for (const double zoom : {0.5, 1.0, 2.0, 16.0}) {
        img->ZoomValue = zoom;
        img->RefRgnPts();
        const int left = int(3000 * zoom), top = int(2000 * zoom);
        TView& view = img->View;
        view.bitmap = TBitmap(200, 200);
        view.bitmap.FillColor(ColorOf(255, 0, 0));
        // Puts the corner of the outline at (10,10) of the view at each zoom.
        view.origin = {left - 10, top - 10}; // scrolled after the outline was made
        ASSERT_TRUE(img->ReDrawSelRgn());
        // Whatever is no longer red counts as drawn, so the test does not depend on the colours or
        // the phase of the ants.
        const auto drawn = [&](int x, int y) { return view.bitmap.Color(x, y) != ColorOf(255, 0, 0); };
        // The last pixel of a side of ten picture pixels: 14 at zoom 0.5 and 169 at zoom 16, both
        // inside the view of 200. Row 9 and column 9 lie just outside the outline, and (12,12)
        // lies inside it even at the smallest zoom.
        const int last = 10 + int(10 * zoom) - 1;
        for (const int i : {10, last}) {
            EXPECT_TRUE(drawn(i, 10) && drawn(10, i)) << zoom;
            EXPECT_FALSE(drawn(i, 9) || drawn(9, i)) << zoom;
        }
        EXPECT_FALSE(drawn(12, 12));
    }
}

TEST(Selection, AThinLineOrGapShowsInASmallView)
{
    const auto img = NewImage(300, 200);
    img->SelAll(0);
    img->View.bitmap = TBitmap(200, 200);
    // The view is 111 by 74, and one of its pixels stands for about 2.7 of the picture. A line one
    // pixel wide could fall between two samples, so six neighbouring places are tried, as a line
    // on an empty mask and as a gap in a full one.
    img->ZoomValue = 0.37;
    for (const int ground : {0, 255})
        for (int place = 100; place < 106; ++place) {
            TBitmap& mask = img->SelRgn.nRgn;
            mask.Fill(ground);
            std::fill_n(mask.Row(place), mask.Width(), 255 - ground);
            for (int y = 0; y < mask.Height(); ++y)
                mask.Row(y)[place] = 255 - ground;
            img->RefRgnPts();
            // Pointers to members let one check serve both directions. It looks at view coordinate
            // 10, well away from the crossing near 37, for a point within 2 of the line: place 100
            // lies at 37.
            const auto shows = [&](int TPoint::*along, int TPoint::*across) {
                return std::ranges::any_of(img->SelRgn.nPts, [&](TPoint point) {
                    return point.*along == 10 && std::abs(point.*across - place * 0.37) < 2;
                });
            };
            EXPECT_TRUE(shows(&TPoint::x, &TPoint::y) && shows(&TPoint::y, &TPoint::x)) << ground << place;
            // The limit is 740 points, while the view has 8214 pixels: filled areas would go far
            // beyond it.
            EXPECT_LT(img->SelRgn.nPts.size(), 4u * (111 + 74)); // lines, not areas
        }
}

TEST(Selection, AZoomedOutlineIsTracedOnlyWhereItShows)
{
    const auto img = NewImage(600, 400);
    img->SelAll(0);
    img->View.bitmap = TBitmap(50, 50);
    img->View.origin = {100, 100};
    for (const double zoom : {0.5, 16.0}) {
        img->ZoomValue = zoom;
        EXPECT_TRUE(img->RefRgnPts());
        // The window shows 100 to 150 of a picture that is 300 by 200 or larger, so no edge is in
        // sight. An empty list of points therefore does not mean that there is no outline;
        // HasOutline has to be asked.
        EXPECT_TRUE(img->SelRgn.nPts.empty()) << zoom;
        EXPECT_TRUE(img->SelRgn.nSeled && HasOutline(img->SelRgn)) << zoom;
    }
}

TEST(Selection, FindsNothingInThePlaceholderOfAnAdjustment)
{
    const auto img = NewImage(30, 20);
    AddLayer(*img, 3, 3, "F(8,8,#FFFFFF,255)").nType = lkInvert;
    // Nothing found is still a success: the call returns true, and the mask is as large as the
    // canvas and empty. The white 8 by 8 bitmap would match each of these searches if it were
    // taken for a picture.
    const auto nothing = [&](bool done) {
        return done && MaskFrame(img->SelRgn) == CanvasFrame(*img) && Selected(*img).Empty();
    };
    EXPECT_TRUE(nothing(img->FindLayerColorEx(1, clWhite, 9, 9, 9)));
    EXPECT_TRUE(nothing(img->SelAllShowPixel(1)));
    EXPECT_TRUE(nothing(img->CreateRgnBmp(1, 2, 2, 9, false)));
    EXPECT_TRUE(nothing(img->CreateRgnBmpbyMark(1, 2, 2, 9)));
}

TEST(Selection, CombiningKeepsTheOldSelection)
{
    const auto img = NewImage(60, 50);
    AddLayer(*img, 30, 20, "F(20,20,#FFFFFF,255)");
    const auto combined = [&](auto combine) {
        img->SelRgn.Lx = img->SelRgn.Ly = 0;
        Select(*img, 0, skRect, {{5, 5}, {35, 25}});
        // The old mask is cut to 36 by 26, so its frame differs from that of the new shape and the
        // two have to be lined up on the canvas.
        img->SelRgn.nRgn = TkvBitmapEx(PartOfMask(img->SelRgn.nRgn, {0, 0, 36, 26}));
        // The points now describe the new shape. Layer 1 lies at (30,20), so the rectangle covers
        // 30 to 40 and 20 to 30, and it overlaps the old selection from (30,20) to (35,25).
        img->SelRgn.nRgnPts = {{0, 0}, {10, 10}};
        EXPECT_TRUE(((*img).*combine)(1, 0, 0, 0, false));
        EXPECT_EQ(img->SelRgn.nType, skMask);
        return Selected(*img);
    };
    EXPECT_EQ(combined(&TqzImageVcl::AddRgnBmp), (TRect{5, 5, 40, 30}));
    // Taking away the overlap removes only a corner, so the box stays that of the old selection.
    // The last of the four results has the box of the new shape instead.
    EXPECT_EQ(combined(&TqzImageVcl::DelRgnBmp), (TRect{5, 5, 35, 25}));
    EXPECT_EQ(combined(&TqzImageVcl::OverLopRgnBmp), (TRect{30, 20, 35, 25}));
    EXPECT_EQ(combined(&TqzImageVcl::DelOverLopRgnBmp), (TRect{30, 20, 40, 30}));

    // Without a selection only the shape counts, and it stays one.
    img->SelRgn.nSeled = false;
    img->SelRgn.nType = skRect;
    EXPECT_TRUE(img->AddRgnBmp(1, 0, 0, 0, false));
    EXPECT_EQ(img->SelRgn.nType, skRect);
    EXPECT_EQ(Selected(*img), (TRect{30, 20, 40, 30}));

    // A mask of as many pixels that lies elsewhere is not lost either.
    Select(*img, 1, skRect, {{0, 0}, {20, 20}});
    // The old mask stays at 30 to 50 while the layer, and with it the new shape of equal size,
    // moves to 0 to 20. Comparing sizes alone would lay one mask on the other; the sum has to
    // reach from 0 to 50.
    img->Layers[1].lx = 0;
    img->SelRgn.nType = skRect;
    EXPECT_TRUE(img->AddRgnBmp(1, 0, 0, 0, false));
    EXPECT_EQ(Selected(*img), (TRect{0, 20, 50, 40}));

    // A smaller bitmap counts as 0 beside its pixels.
    img->SelAll(0);
    EXPECT_TRUE(img->OverLopToSel(PictureOf("F(9,7,#FFFFFF,255)").alpha));
    EXPECT_EQ(Selected(*img), (TRect{0, 0, 9, 7}));
}

TEST(Selection, FollowsTheLayer)
{
    const auto img = NewImage(60, 50);
    TqzLayer& layer = AddLayer(*img, 10, 10, "F(30,30,#FFFFFF,255)");
    // The selection keeps its place on the canvas when the layer moves from 10 to 15; only the
    // frame of the mask goes along. The first polygon still fits and stays a polygon at 16 to 25.
    // The second began left of the layer, is cut at the new edge 15, and so can only live on as a
    // mask.
    const struct
    {
        std::vector<TPoint> points;
        uint8_t kind;
        TRect selected;
    } cases[] = {
        {{{5, 5}, {15, 5}, {15, 15}, {5, 15}}, skPolygon, {16, 16, 25, 25}},
        {{{-5, 5}, {15, 5}, {15, 15}, {-5, 15}}, skMask, {15, 16, 25, 25}},
    };
    for (const auto& c : cases) {
        // The round before left the layer at 15.
        layer.lx = 10;
        Select(*img, 1, skPolygon, c.points);
        layer.lx = 15;
        EXPECT_TRUE(img->RefselRgn(1));
        EXPECT_EQ(img->SelRgn.nType, c.kind);
        EXPECT_EQ(MaskFrame(img->SelRgn), (TRect{15, 10, 45, 40}));
        EXPECT_EQ(Selected(*img), c.selected);
    }
    layer.nType = lkInvert; // lies on the canvas, whatever its bitmap
    EXPECT_TRUE(img->RefselRgn(1));
    EXPECT_EQ(MaskFrame(img->SelRgn), (TRect{0, 0, 60, 50}));
    EXPECT_EQ(Selected(*img), cases[1].selected);
}

TEST(Selection, GrowsAndShrinks)
{
    const auto img = NewImage(60, 50);
    const std::vector<TPoint> square{{20, 20}, {30, 20}, {30, 30}, {20, 30}}, corners{{20, 20}, {30, 30}};
    // A positive value grows the shape, a negative one shrinks it. A rectangle moves each side, so
    // 20 to 30 with 5 becomes 15 to 35. The polygon fills 21 to 30 at first, and with 4 it becomes
    // 17 to 34. Shrinking by 9 on both sides makes the rectangle cross itself: the result is
    // empty, but the call succeeds.
    const struct
    {
        TSelKind kind;
        std::vector<TPoint> points;
        int value;
        TRect selected;
    } cases[] = {
        {skRect, corners, 5, {15, 15, 35, 35}},
        {skEllipse, corners, -3, {23, 23, 27, 27}},
        {skRect, corners, -9, {}},
        {skPolygon, square, 4, {17, 17, 34, 34}},
        {skPolygon, square, -2, {23, 23, 28, 28}},
        {skMask, corners, 4, {16, 16, 33, 33}},
        {skMask, corners, -5, {}},
        {skMask, {{20, 20}, {21, 40}}, 1, {19, 19, 22, 40}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        // A mask is first built as a rectangle and then relabelled, because CreateRgnBmp would
        // take skMask as the order to search from a seed.
        Select(*img, 0, c.kind == skMask ? skRect : c.kind, c.points);
        img->SelRgn.nType = c.kind;
        EXPECT_TRUE(c.value > 0 ? img->KuozhanSelrgn(c.value) : img->ShouSuoSelRgn(-c.value));
        EXPECT_EQ(img->SelRgn.nType, c.kind);
        EXPECT_EQ(Selected(*img), c.selected);
    }
    Select(*img, 0, skPolygon, square);
    ASSERT_TRUE(img->AddLayerFromBitmap(TBitmap(5, 5)));
    // Growing must go by the frame of the selection: with the place of the current layer the
    // result would differ from the one for the same polygon above.
    img->Layers[1].lx = img->Layers[1].ly = 45; // the current layer lies beside the selection
    EXPECT_TRUE(img->KuozhanSelrgn(4));
    EXPECT_EQ(Selected(*img), (TRect{17, 17, 34, 34}));
}

TEST(Selection, FailuresLeaveItAsItWas)
{
    const auto img = NewImage(40, 30);
    Select(*img, 0, skRect, {{5, 5}, {15, 12}});
    const QString before = Fingerprint(img->SelRgn.nRgn);
    // The selection needs a mask of 8 bits per pixel, so a bitmap of 24 is turned down before
    // anything is changed.
    EXPECT_FALSE(img->SelRgnToPingXingSiBianXingEx(TBitmap(9, 9, 24), clBlack, 3, 0));
    EXPECT_FALSE(img->SaveSelBitmapToFile("/no such folder/selection.bmp"));
    EXPECT_EQ(Fingerprint(img->SelRgn.nRgn), before);
    img->SelRgn.nRgn.Fill(0);
    img->SelRgn.nType = skMask;
    // With nothing selected in the mask there is nothing to turn or to grow, although nSeled is
    // still set.
    EXPECT_FALSE(img->RevolveSelrgn(45));
    EXPECT_FALSE(img->KuozhanSelrgn(3));
    TPoint high, low;
    img->FindSelrgnMaxandMinPoint(high, low);
    // A smallest point beyond the largest is the sign that no selected pixel was found.
    EXPECT_GT(low.x, high.x);
    img->SelRgn.nSeled = false;
    EXPECT_FALSE(img->SaveSelBitmapToFile(QDir::tempPath() + "/selection.bmp"));
    EXPECT_FALSE(img->NotSelRgnBmp(0));
}

TEST(Selection, FillsByColourAndPicture)
{
    const auto img = NewImage(25, 10);
    TqzLayer& layer = img->Layers[0];
    img->SelAll(0);
    // Starts from white at the given alpha, fills, and returns alpha and colour of pixel (24,3),
    // which lies in the third repeat of the 10 pixel tile, at its column 4.
    const auto filled = [&](uint8_t alpha, auto fill) {
        layer.Data.FillColor(clWhite);
        layer.mark8.Fill(alpha);
        EXPECT_TRUE(fill());
        return std::pair(int(layer.mark8.Row(3)[24]), layer.Data.Color(24, 3));
    };
    TBitmap tile = PictureOf("G(10,10)").colors;
    const TColor red = ColorOf(255, 0, 0), third = tile.Color(4, 3);
    const auto colour = [&] { return img->Fillselrgn(0, red, 0.5); };
    const auto picture = [&] { return img->FillSelRgnWithBitmap(0, tile, 0.5); };
    // On a clear layer the colour arrives pure and only the alpha is halved, 127.5 being rounded
    // to 128. On a solid one the colours mix. On 200 the alpha gains half of what is missing: 200
    // + 55 / 2 gives 228.
    EXPECT_EQ(filled(0, colour), std::pair(128, red));
    EXPECT_EQ(filled(255, colour), std::pair(255, ColorOf(255, 128, 128)));
    EXPECT_EQ(filled(200, colour).first, 228);
    // A picture without alpha makes the pixel solid whatever the opacity, unlike a plain colour.
    EXPECT_EQ(filled(200, picture).first, 255);
    EXPECT_EQ(filled(0, picture).second, third);
    EXPECT_EQ(filled(100, [&] { return img->Fillselrgn(0, red, 0); }), std::pair(100, clWhite));
    tile.SetBits(32); // now with a clear fourth byte
    // The clear fourth byte now counts as alpha, so the same picture adds nothing and the 200
    // stays.
    EXPECT_EQ(filled(200, picture).first, 200);
    EXPECT_FALSE(img->FillSelRgnWithBitmap(0, {}, 1));
    // The layer has no mask in use that could be filled.
    EXPECT_FALSE(img->FillselrgnToMask(0, red, 1));

    const TColor near[] = {ColorOf(250, 5, 5), red, ColorOf(240, 0, 0), ColorOf(245, 10, 10)};
    for (int x = 0; x < 4; ++x)
        layer.Data.Pixels(0)[x] = PixelOf(near[x]);
    ASSERT_TRUE(img->FindLayerColorEx(0, red, 10, 10, 10));
    const uint8_t* const values = img->SelRgn.nRgn.Row(0);
    // The value falls evenly with the distance: 5 of a tolerance of 10 gives 128, an equal colour
    // 255, and a distance of 10 or more gives 0.
    EXPECT_EQ((std::vector<int>(values, values + 4)), (std::vector<int>{128, 255, 0, 0}));
    ASSERT_TRUE(img->FindLayerColorEx(0, ColorOf(255, 0, 5), 0, 10, 5)); // a tolerance of 0 is a full match
    EXPECT_EQ(img->SelRgn.nRgn.Row(0)[1], 250);
}

TEST(Selection, MasksSmallerThanTheLayerAreWhiteBeside)
{
    const auto img = NewImage(8, 4);
    TqzLayer& layer = img->Layers[0];
    // Without a mask in use there is nothing to take over.
    EXPECT_FALSE(img->ReplaceLayerMasktoMask8(0));
    layer.UseMark = true;
    layer.Mark = PictureOf("F(5,3,#FF0000,255)").colors;
    ASSERT_TRUE(img->ReplaceLayerMasktoMask8(0));
    // Red as grey is 0.299 * 255, which gives 76. The mask is 5 by 3 on a layer of 8 by 4, so
    // column 5 and row 3 lie beside it and count as white.
    EXPECT_EQ(layer.mark8.Row(0)[0], 76);
    EXPECT_EQ(layer.mark8.Row(0)[5], 255);
    EXPECT_EQ(layer.mark8.Row(3)[0], 255);
    layer.mark8.Fill(51);
    EXPECT_TRUE(img->ApplyMask8ToMask(0));
    // The alpha is multiplied into each channel: 255 * 51 / 255 = 51, and the zeros stay zeros.
    EXPECT_EQ(layer.Mark.Color(4, 2), ColorOf(51, 0, 0));
    layer.nType = lkInvert;
    // The mask of an adjustment belongs to the canvas and not to its placeholder bitmap, so it is
    // not applied to the alpha.
    EXPECT_FALSE(img->ApplyMaskToMask8(0));
}
