/*
 * Checks how a selection is stored, read back and used to cut pictures out. The first tests write
 * a document's selection to bytes, read it back and compare points, masks or facts; damaged bytes
 * must be refused without a trace. Reading fits the shape to the current layer by its place on the
 * canvas, so the layer is chosen first. The export tests build small documents and look at single
 * pixels, whose values follow from the layer, its mask and the selection.
 */
#include "formats/export_bitmaps.h"
#include "formats/layered_files.h"
#include "formats/selection_file.h"
#include "support/facts.h"
#include "support/golden.h"

#include <gmock/gmock.h>

using namespace testing;

namespace
{
TSelRgn Shape(uint8_t kind, std::vector<TPoint> points)
{
    TSelRgn sel;
    sel.nSeled = true;
    sel.nType = kind;
    sel.nRgnPts = std::move(points);
    sel.nX1 = 5;
    return sel;
}
}

TEST(SelectionFile, KeepsItsPlaceOnTheCanvas)
{
    const auto img = FullDocument();
    img->Layers[2].lx = 20;
    img->SelRgn = Shape(skRect, {{3, 4}, {10, 12}});
    img->SelRgn.Lx = 25;
    img->SelRgn.Ly = 31;
    QByteArray bytes;
    ASSERT_TRUE(SaveSelRgnToStream(*img, bytes));
    EXPECT_EQ(bytes.size(), 44);

    ASSERT_TRUE(LoadSaveSelrgnFromStream(*img, bytes)); // onto layer 2, 17 x 29 at (20, 30)
    EXPECT_EQ(img->SelRgn.Lx, 20);
    // Points count from Lx, Ly, so the first lies at 3 + 25 = 28, 4 + 31 = 35 on the canvas. Less
    // the layer's 20 and 30 it becomes (8, 5).
    EXPECT_THAT(img->SelRgn.nRgnPts, ElementsAre(TPoint{8, 5}, TPoint{15, 13}));
    EXPECT_EQ(img->SelRgn.nRgn.Width(), 17);
    EXPECT_EQ(img->SelRgn.nRgn.Row(5)[8], 255);
    // The right edge is exclusive: the rectangle fills columns 8 to 14.
    EXPECT_EQ(img->SelRgn.nRgn.Row(5)[15], 0);

    img->CurrID = 1; // too small for it: the canvas is its frame
    ASSERT_TRUE(LoadSaveSelrgnFromStream(*img, bytes));
    EXPECT_EQ(img->SelRgn.nRgn.Width(), img->PicWidth);
    EXPECT_THAT(img->SelRgn.nRgnPts, ElementsAre(TPoint{28, 35}, TPoint{35, 43}));
}

TEST(SelectionFile, EveryKindComesBack)
{
    const auto img = FullDocument();
    const TSelRgn shapes[] = {Shape(skRect, {{3, 4}, {10, 12}}), Shape(skRoundRect, {{1, 2}, {14, 20}}),
                              Shape(skEllipse, {{1, 2}, {14, 20}}),
                              Shape(skPolygon, {{3, 4}, {10, 12}, {5, 20}}),
                              Shape(skCurve, {{3, 4}, {15, 12}, {5, 20}, {2, 9}})};
    for (const TSelRgn& shape : shapes) {
        img->SelRgn = shape;
        ASSERT_TRUE(img->CreateRgnBmp(img->CurrID, 0, 0, 0, true));
        const TFacts before = FactsOf(*img);
        QByteArray bytes;
        ASSERT_TRUE(SaveSelRgnToStream(*img, bytes));
        img->SelRgn = {};
        // The bytes don't carry the choice of smooth edges, so it must match the true given to
        // CreateRgnBmp above, or the masks would differ.
        img->SelRgn.nOptimize = true;
        ASSERT_TRUE(LoadSaveSelrgnFromStream(*img, bytes));
        EXPECT_EQ(Difference(before, FactsOf(*img)), "");
    }
}

// A file of its own takes the edges that the user has chosen.
TEST(SelectionFile, OnlyADocumentRemembersTheEdges)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.kvl");
    const auto img = FullDocument();
    for (const bool smooth : {true, false}) {
        img->SelRgn = Shape(skEllipse, {{1, 2}, {14, 20}});
        ASSERT_TRUE(img->CreateRgnBmp(img->CurrID, 0, 0, 0, smooth));
        const QString saved = Fingerprint(img->SelRgn.nRgn);
        QByteArray bytes;
        ASSERT_TRUE(SaveSelRgnToStream(*img, bytes) && SaveTokvlFileWithZlib(*img, path));
        TqzImageVcl read;
        read.CurrID = img->CurrID;
        ASSERT_TRUE(LoadkvlFile(read, path));
        EXPECT_EQ(read.SelRgn.nOptimize, smooth);
        EXPECT_EQ(Fingerprint(read.SelRgn.nRgn), saved);
        // The opposite choice is in force when the bytes are read, so the ellipse's mask must come
        // out different from the saved one.
        img->SelRgn.nOptimize = !smooth;
        ASSERT_TRUE(LoadSaveSelrgnFromStream(*img, bytes));
        EXPECT_NE(Fingerprint(img->SelRgn.nRgn), saved);
    }
}

TEST(SelectionFile, DamageKeepsTheOldSelection)
{
    const auto img = FullDocument();
    const TFacts before = FactsOf(*img);
    QByteArray mask, polygon;
    ASSERT_TRUE(SaveSelRgnToStream(*img, mask));
    // The selection gives way to a polygon just long enough to save it. It has to go back before
    // the loop, which compares the document with before.
    const TSelRgn old = img->SelRgn;
    img->SelRgn = Shape(skPolygon, {{3, 4}, {10, 12}, {5, 20}});
    ASSERT_TRUE(SaveSelRgnToStream(*img, polygon));
    img->SelRgn = old;

    const auto with = [](QByteArray bytes, int at, char value) {
        bytes[at] = value;
        return bytes;
    };
    // Covers no bytes, streams cut off early or near the end, and single changed bytes. The
    // document is reused from entry to entry, so a trace left by one would show.
    const QByteArray damaged[] = {
        {},
        mask.left(19),
        mask.left(20),
        mask.left(mask.size() - 4),
        with(mask, 4, 6),
        with(mask, 5, 1),
        with(mask, 20, 'X'),
        polygon.left(43),
        with(polygon, 11, '\xFF'),
        with(polygon, 9, 100),
        with(polygon, 23, 0x7F),
    };
    for (const QByteArray& bytes : damaged) {
        EXPECT_FALSE(LoadSaveSelrgnFromStream(*img, bytes)) << bytes.toHex().left(80).data();
        EXPECT_EQ(Difference(before, FactsOf(*img)), "");
    }

    img->SelRgn.nSeled = false;
    EXPECT_FALSE(SaveSelRgnToStream(*img, mask));
    EXPECT_FALSE(mask.isEmpty());
}

TEST(ExportBitmaps, CutOutWhatIsSelected)
{
    TqzImageVcl img;
    img.LayerCount = 1;
    TqzLayer& layer = img.Layers[0];
    layer.Data = PictureOf("P(40,30)").colors;
    layer.mark8 = PictureOf("P(40,30)").alpha;
    layer.lx = layer.ly = 5;
    img.PicWidth = img.PicHeight = 50;
    TBitmap out(1, 1);
    EXPECT_FALSE(outLayerSelBitmap(img, 0, out));

    img.SelRgn.nSeled = true;
    img.SelRgn.Lx = 2;
    img.SelRgn.nRgn = PictureOf("B(40,40,8,10,10,10)").alpha;
    // Column 9, row 12 of the mask is canvas (11, 12). That is (6, 7) in the layer, which stands
    // at (5, 5), and column 1, row 2 of the cut.
    img.SelRgn.nRgn.Row(12)[9] = 100;
    ASSERT_TRUE(outLayerSelBitmap(img, 0, out)); // canvas columns 10 to 19, rows 10 to 19
    EXPECT_EQ(out.Width(), 10);
    EXPECT_EQ(out.Height(), 10);
    const auto pixel = [&](int x, int y) {
        const TPixel c = layer.Data.Pixel(x, y);
        return TPixel32{c.b, c.g, c.r, layer.mark8.Row(y)[x]};
    };
    EXPECT_EQ(out.Pixels32(0)[0], pixel(5, 5));
    TPixel32 partly = pixel(6, 7);
    // Mask and selection multiply, rounded to the nearest: a mask of 255 gives (25500 + 127) / 255
    // = 100.
    partly.a = uint8_t((partly.a * 100 + 127) / 255);
    EXPECT_EQ(out.Pixels32(2)[1], partly);

    // The box now covers canvas columns 108 to 117, past the layer's last column 44 and the
    // canvas's 49. Both exports fail and out keeps its size.
    img.SelRgn.Lx = 100; // beside the layer
    EXPECT_FALSE(outLayerSelBitmap(img, 0, out));
    EXPECT_FALSE(outSelBitmap(img, out));
    EXPECT_EQ(out.Width(), 10);
}

TEST(ExportBitmaps, FlattenForClipboardAndGreyFiles)
{
    TqzImageVcl img;
    ASSERT_TRUE(img.CreatePicLayers(true, ColorOf(255, 0, 0), 24, 20, 10));
    img.Layers[0].mark8.Row(0)[0] = 0;
    TBitmap out;
    ASSERT_TRUE(OutHD8bitBitmap(img, out));
    // Pure red weighs 0.299 * 255 = 76.2, cut to 76. The corner pixel has the same grey although
    // its mask is 0.
    EXPECT_EQ(out.Row(0)[0], 76);
    EXPECT_EQ(out.Row(0)[1], 76);

    img.backColor = clBlack;
    img.SelRgn.nSeled = true;
    img.SelRgn.Lx = -3;
    img.SelRgn.nRgn = PictureOf("B(8,9,1,2,5,4)").alpha; // canvas columns -2 to 2
    img.SelRgn.nRgn.Row(2)[4] = 0;
    ASSERT_TRUE(outSelBitmap(img, out));
    EXPECT_EQ(out.Width(), 3);
    EXPECT_EQ(out.Height(), 4);
    EXPECT_EQ(out.Pixels32(0)[0], (TPixel32{0, 0, 255, 255}));
    // Mask column 4 is canvas column 1. The hole there comes out as a clear pixel, not as opaque
    // background.
    EXPECT_EQ(out.Pixels32(0)[1], (TPixel32{0, 0, 0, 0}));
}
