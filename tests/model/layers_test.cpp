/*
 * Runs operations on the layers of a document and checks both their results and what they leave
 * alone. A scene built from a text description supplies the document, and the table of operations
 * lets CheckTable call methods by name with arguments from the scene. Bitmap memory comes through
 * the aligned operator new defined here, which can refuse a chosen allocation by way of the shared
 * counter. The tests use that to make an operation fail at one allocation after another, and to
 * prove that reordering allocates no pixels. Picture turns the state into a string, so that before
 * and after can be compared.
 */
#include "support/facts.h"
#include "support/golden.h"
#include "text3d/text_layers.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <new>

// Bitmaps take their pixels from the aligned operator new: here one allocation can be refused.
static int refused = 0;

// The counter says which of the coming allocations fails: with 2 the first passes and leaves 1,
// the second brings it to 0 and throws. At 0 nothing is refused, so a failure happens once and
// later calls work again. Only the aligned form is replaced; ordinary allocations, such as those
// of strings, are not counted.
void* operator new(std::size_t size, std::align_val_t alignment)
{
    if (refused > 0 && --refused == 0)
        throw std::bad_alloc();
    // std::aligned_alloc wants a size that is a multiple of the alignment, so it is rounded up:
    // 100 bytes at an alignment of 64 become 128.
    const std::size_t step = std::size_t(alignment);
    if (void* const block = std::aligned_alloc(step, (size + step - 1) / step * step))
        return block;
    throw std::bad_alloc();
}

// The blocks come from std::aligned_alloc and so must go back through std::free. Both aligned
// forms of delete are defined, since a compiler may call the one with the size; it is not needed
// here.
void operator delete(void* block, std::align_val_t) noexcept
{
    std::free(block);
}

void operator delete(void* block, std::size_t, std::align_val_t) noexcept
{
    std::free(block);
}

namespace
{
// The names must match those in the table file. Arguments are read by position, and the first
// three operations begin at 1, not 0. Those that return nothing have no success to report.
const TOperations Operations = {
    {"SetLayerLeft", [](TScene& s) { s.img.SetLayerLeft(s.index, s.Int(1), s.Bool(2)); }},
    {"SetLayerTop", [](TScene& s) { s.img.SetLayerTop(s.index, s.Int(1), s.Bool(2)); }},
    {"MoveLayer", [](TScene& s) { s.img.MoveLayer(s.index, s.Int(1), s.Int(2), s.Bool(3)); }},
    {"SetLayerTransparency", [](TScene& s) { s.img.SetLayerTransparency(s.index, s.Real(0)); }},
    {"SetLayerAc", [](TScene& s) { s.img.SetLayerAc(s.index, uint8_t(s.Int(0))); }},
    {"SetMarkBmp", [](TScene& s) { return s.img.SetMarkBmp(s.index, s.src); }},
    {"SetMarkPic", [](TScene& s) { return s.img.SetMarkPic(s.index, s.src); }},
    {"ReSetIndex", [](TScene& s) { return s.img.ReSetIndex(s.Int(0), s.Int(1)); }},
    {"RemoveLayer", [](TScene& s) { return s.img.RemoveLayer(s.Int(0)); }},
    {"CreateLayerCopyed", [](TScene& s) { return s.img.CreateLayerCopyed(s.Int(0)); }},
    {"CutLayer", [](TScene& s) { s.img.CutLayer(s.index); }},
    {"ZoomLayer", [](TScene& s) { return s.img.ZoomLayer(s.index, s.Int(0), s.Int(1), uint8_t(s.Int(2))); }},
    {"ZoomImage", [](TScene& s) { return s.img.ZoomImage(s.Int(0), s.Int(1), uint8_t(s.Int(2))); }},
    {"SetLayerCanvas",
     [](TScene& s) { return s.img.SetLayerCanvas(s.index, s.Int(0), s.Int(1), s.Int(2), s.Bool(3)); }},
    {"CutoutImage", [](TScene& s) { return s.img.CutoutImage(); }},
    {"LayerCut", [](TScene& s) { return s.img.LayerCut(s.index, s.Int(0), s.Int(1), s.Int(2), s.Int(3)); }},
};

// A raster layer with a mask, a layer beside the canvas and an adjustment layer; half of the canvas is
// selected.
std::unique_ptr<TScene> Scene(const QString& more = {})
{
    // The tests rely on the indices: 0 is the ground, 1 the masked layer that sticks out at the
    // top, 2 the layer to the right of the canvas and linked with 1, 3 the adjustment with a mask
    // as large as the canvas. The text in more is appended as further options, such as a selection
    // or a zoom.
    return std::make_unique<TScene>(
        "",
        "canvas=40x30 P(40,30) name=a | N(20,15,1) at(5,-3) mask=N(20,15,2) link=2 name=b | "
        "P(9,9) at(90,3) link=2 name=c | F(8,8,#000000,0) kind=101 mask=N(40,30,7) name=d " +
            more,
        Operations);
}

// The third layer becomes a text.
TqzLayer& Text(TScene& scene, int size)
{
    // Only the kind and the font are set. The bitmap stays the 9 by 9 picture of the scene until
    // an operation draws the text anew.
    TqzLayer& layer = scene.img.Layers[2];
    layer.nType = lkText;
    SetText(layer.nFont.nText, "text");
    SetText(layer.nFont.FontName, "宋体");
    layer.nFont.FontSize = size;
    return layer;
}

// Everything that an operation on layers may change.
QString Picture(const TScene& scene)
{
    const TqzImageVcl& img = scene.img;
    QString text = QString("%1 %2 %3 ").arg(img.CanDraw).arg(img.ZoomValue).arg(Fingerprint(img.ShowBmp));
    for (const char* key : {"canvas", "layers", "current", "backdrop", "sel", "selected", "points"})
        text += scene.Value(key) + ' ';
    // Goes one slot past the last layer on purpose: a layer that was half made there before a
    // failure must not be left behind.
    for (int i = 0; i <= img.LayerCount; ++i)
        for (const char* key : {"data", "alpha", "mask", "pos", "kind", "state", "link", "visible", "name"})
            text += scene.Value(QString("L%1.%2").arg(i).arg(key)) + ' ';
    // Zooming a text changes its font size, which the keys above do not name. Layer 2 is the one
    // that Text turns into a text.
    return text + QString::number(img.Layers[2].nFont.FontSize);
}
}

TEST(Layers, KnownResults)
{
    CheckTable("select.tsv", Operations);
}

TEST(Layers, AFailureLeavesTheDocumentUntouched)
{
    const TBitmap picture = PictureOf("N(13,9,1)").colors;
    TBitmap withalpha = picture;
    withalpha.SetBits(32);
    // Each entry reports whether it worked. CutLayer has no usable result, so the trim counts as
    // done when layer 1 has become narrower than its 20 pixels.
    const std::map<QString, std::function<bool(TqzImageVcl&)>> operations = {
        {"add", [&](auto& img) { return img.AddLayerFromBitmap(withalpha); }},
        {"insert", [&](auto& img) { return img.InsertLayer1(0, picture); }},
        {"replace", [&](auto& img) { return img.SetLayerImage(1, withalpha); }},
        {"mask", [&](auto& img) { return img.SetMarkBmp(1, picture); }},
        {"mask of an adjustment", [&](auto& img) { return img.SetMarkBmp(3, picture); }},
        {"duplicate", [](auto& img) { return img.CreateLayerCopyed(1); }},
        {"trim", [](auto& img) { return img.CutLayer(1), img.Layers[1].Width() < 20; }},
        {"zoom", [](auto& img) { return img.ZoomLayer(1, 31, 7, 2); }},
        {"zoom text", [](auto& img) { return img.ZoomLayer(2, 18, 18, 2); }},
        {"zoom all", [](auto& img) { return img.ZoomImage(31, 44, 1); }},
        {"enlarge", [](auto& img) { return img.SetLayerCanvas(1, 50, 9, 0, true); }},
        {"crop", [](auto& img) { return img.CutoutImage(); }},
        {"cut", [](auto& img) { return img.LayerCut(1, 2, 2, 9, 9); }},
        {"merge", [](auto& img) { return img.ACLayers(1, 2); }},
        {"select a shape", [](auto& img) { return img.CreateRgnBmp(1, 0, 0, 0, true); }},
        {"select by alpha", [](auto& img) { return img.CreateRgnBmpbyMark(1, 3, 3, 90); }},
        {"select by colour", [](auto& img) { return img.FindLayerColorEx(1, 0x808080, 99, 99, 99); }},
        {"select what shows", [](auto& img) { return img.SelAllShowPixel(1); }},
        {"select all", [](auto& img) { return img.SelAll(0); }},
        {"anchor", [](auto& img) { return img.RefselRgn(1); }},
        {"add a shape", [](auto& img) { return img.AddRgnBmp(1, 0, 0, 0, true); }},
        {"intersect", [](auto& img) { return img.OverLopRgnBmp(1, 0, 0, 0, true); }},
        {"invert", [](auto& img) { return img.NotSelRgnBmp(1); }},
        {"grow", [](auto& img) { return img.KuozhanSelrgn(2); }},
        {"turn", [](auto& img) { return img.RevolveSelrgn(30); }},
        {"scale", [](auto& img) { return img.ZoomSelRgn(0.5); }},
        {"fill", [&](auto& img) { return img.FillSelRgnWithBitmap(1, picture, 1); }},
    };
    for (const auto& [name, operation] : operations) {
        int failures = 0;
        // The first round refuses the first allocation, the next round the second, and so on until
        // the operation meets no refusal and succeeds. Each round starts from a fresh scene,
        // because the last one may have been changed.
        for (bool done = false; !done; ++failures) {
            const auto scene = Scene("selfull(5,3,14,11,4) shape(3,0,0,12,1,9,10) zoom=2");
            scene->img.View.bitmap = TBitmap(80, 60);
            // Clears the last of the 20 columns of layer 1, so that the trim has something to cut
            // away.
            for (int y = 0; y < 15; ++y)
                scene->img.Layers[1].mark8.Row(y)[19] = 0;
            Text(*scene, 12);
            ASSERT_TRUE(scene->img.UpdateShowBmp());
            const QString before = Picture(*scene);
            refused = failures + 1;
            done = operation(scene->img);
            // The successful round ends with a refusal still waiting. It has to be called off
            // before the state is read, or that reading could fail instead.
            refused = 0;
            // Works both ways: after a failure the state must be the same, and after a success it
            // must differ, so an operation that does nothing fails here as well.
            EXPECT_EQ(Picture(*scene) == before, !done) << name.toStdString() << " at " << failures;
        }
        // The successful round is counted too, so more than 1 means that at least one allocation
        // was really refused.
        EXPECT_GT(failures, 1) << name.toStdString();
    }
}

TEST(Layers, OrderMovesEverythingAndCopiesNothing)
{
    const auto scene = Scene();
    TqzImageVcl& img = scene->img;
    img.Layers[1].nProjection = true;
    img.Layers[1].nProjectionBmp = TBitmap(5, 5, 8);
    img.Layers[1].nRiLiInfo.nAlign = 7;
    const uint8_t* const pixels = img.Layers[1].Data.Row(0);
    // From here on the first bitmap allocation would throw. The counter still being 1 afterwards
    // proves that there was none.
    refused = 1;
    // Layers a, b, c, d become a, c, b, d, and moving a layer onto its own place counts as
    // success. Removing layer 0 then leaves c, b, d, so b is back at index 1 with its old pixels,
    // effect and settings.
    EXPECT_TRUE(img.ReSetIndex(1, 2) && img.ReSetIndex(2, 2));
    EXPECT_TRUE(img.RemoveLayer(0));
    EXPECT_EQ(refused, 1);
    refused = 0;
    EXPECT_EQ(img.Layers[1].Data.Row(0), pixels);
    EXPECT_EQ(img.Layers[1].nProjectionBmp.Width(), 5);
    EXPECT_EQ(img.Layers[1].nRiLiInfo.nAlign, 7);
    EXPECT_FALSE(img.Layers[0].nProjection);

    // A duplicate has the looks of its source, but is neither a calendar nor linked.
    ASSERT_TRUE(img.CreateLayerCopyed(1));
    EXPECT_EQ(img.Layers[2].nProjectionBmp.Width(), 5);
    EXPECT_EQ(img.Layers[2].nRiLiInfo.nAlign, 0);
    EXPECT_EQ(img.Layers[2].nLayerGroup, 0);

    // Layer 3 is the top one, so each removal takes away the current layer or what has become the
    // current one, down to -1 for no layer.
    img.CurrID = 3;
    while (img.LayerCount > 0)
        img.RemoveLayer(img.LayerCount - 1);
    EXPECT_EQ(img.CurrID, -1);

    ASSERT_TRUE(img.AddLayerFromBitmap(TBitmap(1, 1)));
    // A copy goes directly above its source, so the first copy of layer 0 ends up in the last
    // slot. With all slots taken, a further copy is refused.
    while (img.LayerCount < MaxLayers)
        ASSERT_TRUE(img.CreateLayerCopyed(0));
    EXPECT_FALSE(img.CreateLayerCopyed(0));
    EXPECT_EQ(img.Layers[MaxLayers - 1].nName, "复本 图层 1");
}

TEST(Layers, WhatHasNoSizeIsRefused)
{
    const auto scene = Scene("selfull(5,3,14,11,4)");
    TqzImageVcl& img = scene->img;
    // Refused means two things here: the operation reports false, and nothing in the document has
    // changed.
    const auto refuses = [&](auto operation) {
        const QString before = Picture(*scene);
        return !operation() && Picture(*scene) == before;
    };
    EXPECT_TRUE(refuses([&] { return img.ZoomImage(0, 10, 1); }));
    EXPECT_TRUE(refuses([&] { return img.SetLayerCanvas(0, 10, 0, 1, true); }));
    EXPECT_TRUE(refuses([&] { return img.LayerCut(0, 7, 0, 7, 9); }));
    // Layer 3 is an adjustment, which has no picture of its own to cut or to zoom.
    EXPECT_TRUE(refuses([&] { return img.LayerCut(3, 0, 0, 7, 7); }));
    EXPECT_TRUE(refuses([&] { return img.ZoomLayer(3, 5, 5, 1); }));
    img.Layers[2].mark8.Fill(0);
    // The layer is now fully clear, so there is nothing to trim to. CutLayer reports nothing, so
    // the state alone decides.
    EXPECT_TRUE(refuses([&] { return img.CutLayer(2), false; }));
    // Beyond the right edge of the canvas at 40 and short of layer 2 at 90.
    img.SelRgn.Lx = 60; // between all layers
    EXPECT_TRUE(refuses([&] { return img.CutoutImage(); }));
    img.SelRgn.nRgn.Fill(0);
    EXPECT_TRUE(refuses([&] { return img.CutoutImage(); }));

    // A side shrinks to one pixel at last.
    ASSERT_TRUE(img.ZoomImage(1, 3, 0));
    // 9 pixels times 1 / 40 would round to 0 but are kept at 1. The mask of the adjustment follows
    // the canvas from 30 rows to 3, while its 8 pixel wide placeholder is not scaled.
    EXPECT_EQ(img.Layers[2].Width(), 1);
    EXPECT_EQ(img.Layers[3].Mark.Height(), 3);
    EXPECT_EQ(img.Layers[3].Width(), 8);
}

TEST(Layers, ACropKeepsWhatLiesInside)
{
    const auto scene = Scene("selfull(5,3,14,11,4)");
    TqzImageVcl& img = scene->img;
    // Read before the crop. The selection begins at (5,3), so this pixel is found at (1,1)
    // afterwards.
    const TColor mask = img.Layers[3].Mark.Color(6, 4);
    img.Layers[1].Mark.SetSize(3, 15); // white from there on
    ASSERT_TRUE(img.CutoutImage());
    EXPECT_EQ(img.Layers[1].Data.Box(), img.Layers[1].Mark.Box());
    EXPECT_EQ(img.Layers[1].Mark.Color(5, 5), clWhite);
    // Layer 2 has no pixel inside the selection. It is kept, but hidden and marked as outside.
    EXPECT_EQ(img.Layers[2].nState, lsOutside);
    EXPECT_FALSE(img.Layers[2].nShow);
    EXPECT_EQ(img.Layers[3].Mark.Box(), (TRect{0, 0, img.PicWidth, img.PicHeight}));
    EXPECT_EQ(img.Layers[3].Mark.Color(1, 1), mask);
    EXPECT_TRUE(img.Layers[3].nShow);
}

TEST(Layers, ACropToASoftSelectionKeepsTheColours)
{
    const auto scene = Scene("selfull(5,3,14,11,4)");
    TqzImageVcl& img = scene->img;
    const TPixel color = img.Layers[0].Data.Pixel(6, 4);
    img.Layers[0].mark8.Row(4)[6] = 200;
    // The mask of the selection has its own corner, so canvas coordinates are reduced by Lx and
    // Ly.
    img.SelRgn.nRgn.Row(4 - img.SelRgn.Ly)[6 - img.SelRgn.Lx] = 51;
    ASSERT_TRUE(img.CutoutImage());
    EXPECT_EQ(img.Layers[0].Data.Pixel(1, 1), color);
    // 200 * 51 / 255 = 40: the selection weakens the alpha and leaves the colour alone.
    EXPECT_EQ(img.Layers[0].mark8.Row(1)[1], 40);
}

TEST(Layers, TextsTakeAnotherFontSize)
{
    // The text starts as 100 by 40. The cases fit taking the factor of the side that changes by
    // more pixels, the width on a tie: 110 by 80 changes by 10 and 40, so 10 * 2 = 20; 120 by 60
    // changes by 20 both ways, so 10 * 1.2 = 12. 19.5 is rounded to 20, the sign stays, and the
    // size never falls below 1 in amount.
    const struct
    {
        int size, width, height, result;
    } cases[] = {
        {13, 150, 40, 20}, {10, 110, 80, 20}, {10, 120, 60, 12}, {-10, 200, 50, -20}, {-13, 1, 40, -1},
    };
    for (const auto& c : cases) {
        const auto scene = Scene();
        TqzLayer& layer = Text(*scene, c.size);
        layer.Data = TBitmap(100, 40);
        layer.mark8 = TBitmap(100, 40, 8);
        layer.UseMark = true;
        layer.Mark = TBitmap(3, 3);
        ASSERT_TRUE(scene->img.ZoomLayer(2, c.width, c.height, 0));
        EXPECT_EQ(layer.nFont.FontSize, c.result);
        // The text is drawn anew in a size given by its font, not by the numbers asked for, and
        // the mask has to follow that size.
        EXPECT_EQ(layer.Mark.Box(), layer.Data.Box());
    }
}

// A crop and a trim leave a text whole, unless the selection takes from what it shows.
TEST(Layers, TextsStayWhole)
{
    for (const bool cuts : {false, true}) {
        const auto picture = std::make_unique<TqzImageVcl>();
        TqzImageVcl& img = *picture;
        img.CreatePicLayers(true, clWhite, 24, 90, 60);
        TkvFont font{};
        SetText(font.nText, "HELLO");
        SetText(font.FontName, "宋体");
        font.FontSize = -30;
        ASSERT_TRUE(CreateTextLayer(img, 5, 10, font));
        TqzLayer& text = img.Layers[1];
        const TSize size = SizeOf(text.Data);
        img.CutLayer(1);
        EXPECT_EQ(SizeOf(text.Data), size);
        SelectSquare(img, 40, 8, 40);
        if (cuts)
            std::fill_n(img.SelRgn.nRgn.Row(15), 40, uint8_t(0)); // through the letters
        ASSERT_TRUE(img.CutoutImage());
        // A text that loses something visible becomes a plain raster layer, since drawing it again
        // from its font would bring the lost part back.
        EXPECT_EQ(text.nType, cuts ? lkRaster : lkText);
        EXPECT_EQ(SizeOf(text.Data) == size, !cuts);
        // Left whole, the text keeps its offset to the square: 5 - 40 = -35, with its first
        // letters beyond the edge of the canvas. Cut, it begins at the edge. Its top is at 10 - 8
        // = 2 either way.
        EXPECT_EQ(text.lx, cuts ? 0 : -35);
        EXPECT_EQ(text.ly, 2);
    }
}
