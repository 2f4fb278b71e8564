/*
 * Runs layer style functions by name against a table of known results. The operations map ties a
 * name to a TOperation, mostly made by a few helpers: they take arguments from a TScene by
 * position, call the function and answer fingerprints, offsets or switches. The tests after the
 * table check rules between results: a colour with nothing below it stays the same in every blend
 * mode, merging hardly changes the picture, and effects treat a masked layer like one whose mask
 * has been worked into it.
 */
#include "layerstyle/layer_style.h"
#include "layerstyle/renderers.h"
#include "layerstyle/style_file.h"
#include "model/blend.h"
#include "raster/planes.h"
#include "support/facts.h"
#include "support/golden.h"
#include "support/test_data.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

namespace
{
// "contour=" stands for the switch, the points and the table.
struct TContourText
{
    explicit TContourText(const QString& text) : use(text != "-"), table(TableOf(use ? text : "lin(1,0)")) {}
    // Hands over both points or none, by the switch. The object must outlive the span into points;
    // as a temporary argument it lasts until the call is over.
    operator TContour() const { return {use, std::span(points, use ? 2 : 0), table}; }

    // Must stay ahead of table, whose initialiser reads it: members are initialised in the order
    // they are declared.
    bool use;
    std::array<uint8_t, 256> table;
    TPoint points[2] = {{0, 255}, {255, 0}};
};

TqzLayer& LayerOf(TScene& scene)
{
    // More than a lookup: if the scene has an nFillStyle option, it is written into the stroke's
    // settings, so it matters whether this runs before or after the effect's function.
    TqzLayer& layer = scene.img.Layers[scene.index];
    if (scene.options.contains("nFillStyle"))
        layer.nDrawFrameSet.nFillStyle = scene.options["nFillStyle"].toInt();
    return layer;
}

using TDraw = bool (*)(const TqzImageVcl& img, TBitmap& dstBmp, int Index);
using TDrawRct = bool (*)(const TqzImageVcl& img, TBitmap& dstBmp, int Index, const TRect& rct);

// Answers the effect's bitmap and its place.
template <class T, class F>
TOperation Masked(TBitmap TLayerStyleSet::*mask, T TLayerStyleSet::*settings, F call)
{
    // The layer is fetched before the call, so that an nFillStyle option is in place when the
    // effect's bitmap is built. The pointers to members pick the bitmap and settings of the
    // effect; [=] copies them, as the operation outlives this function.
    return {[=](TScene& scene) {
        TqzLayer& layer = LayerOf(scene);
        const bool result = call(scene);
        const QString size = Fingerprint(layer.*mask);
        // The same fingerprint goes out under six names, so the key says nothing of the effect
        // that ran.
        for (const char* key : {"nProjectionBmp", "nInnerProjectionBmp", "nOutLightBmp", "nInnerLightBmp",
                                "nInnerBevelBmp", "nDrawFrameBmp"})
            scene.Answer(key, size);
        const T& s = layer.*settings;
        QString off = QString("%1,%2").arg(s.nLx).arg(s.nLy);
        // A bevel has a second offset. With a plain if, the other settings types would need nLx1
        // and nLy1 too, just to compile.
        if constexpr (std::is_same_v<T, TBevelAndEmbossRcdEx2>)
            off += QString(",%1,%2").arg(s.nLx1).arg(s.nLy1);
        scene.Answer("off", off);
        return result;
    }};
}

// For gradients and patterns, whose answer is a bitmap without an offset. The fingerprint is taken
// after the call, since the call is what changes the bitmap.
template <class F> TOperation Pictured(TBitmap TLayerStyleSet::*bitmap, const QString& key, F call)
{
    return {[=](TScene& scene) {
        const bool result = call(scene);
        scene.Answer(key, Fingerprint(LayerOf(scene).*bitmap));
        return result;
    }};
}

// Nothing is answered here: the drawing goes to scene.dst, and the operation returns what draw
// says.
TOperation Drawn(TDraw draw)
{
    return {[=](TScene& scene) { return draw(scene.img, scene.dst, scene.index); }};
}

TOperation DrawnInside(TDrawRct draw)
{
    return {[=](TScene& scene) { return draw(scene.img, scene.dst, scene.index, scene.Rect(0)); }};
}

// Loads into layer 0 whatever scene.index says, from a file under styles/. The names of the
// switches that are on afterwards are joined in the order of the list, so that order is part of
// the answer: a style with just these two gives "nProjection,nDrawFrame".
TOperation Loaded(bool (*load)(TqzImageVcl& img, int index, const QString& filename))
{
    return {[=](TScene& scene) {
        const bool result = load(scene.img, 0, TestData("styles/") + scene.Text(0));
        const TqzLayer& l = scene.img.Layers[0];
        QStringList on;
        for (const auto& [name, value] :
             std::initializer_list<std::pair<const char*, bool>>{{"nProjection", l.nProjection},
                                                                 {"nInnerProjection", l.nInnerProjection},
                                                                 {"nOutLight", l.nOutLight},
                                                                 {"nInnerLight", l.nInnerLight},
                                                                 {"nInnerBevel", l.nInnerBevel},
                                                                 {"nDrawFrame", l.nDrawFrame},
                                                                 {"nColorAdd", l.nColorAdd},
                                                                 {"nShadeAdd", l.nShadeAdd},
                                                                 {"nShadeFrameAdd", l.nShadeFrameAdd},
                                                                 {"nDesignAdd", l.nDesignAdd}})
            if (value)
                on << name;
        scene.Answer("on", on.join(','));
        scene.img.UpdateShowBmp();
        return result;
    }};
}

// Fills an old record from the arguments, whose fields stand at these places and are as long.
template <class T> TOperation Converted(std::vector<std::pair<int, int>> fields)
{
    // A pair is a byte offset and a length, matched to the argument with the same index. With {8,
    // 1} as the third pair, a third argument of 75 puts the byte 0x4B at offset 8.
    return {[=](TScene& scene) {
        TWithoutContour<T> old{};
        for (std::size_t i = 0; i < fields.size(); ++i) {
            const QString text = scene.Text(int(i));
            // A colour starts with #, true becomes 1, and false becomes 0 because toInt fails on
            // it. The text mustn't be empty, as its first character is read.
            const int value = text[0] == '#' ? scene.Color(int(i)) : text == "true" ? 1 : text.toInt();
            // Copies the first bytes of value, which are its low ones on a little-endian machine;
            // fields of one byte rely on that. A length above sizeof value would read past it.
            std::memcpy(reinterpret_cast<char*>(&old) + fields[i].first, &value, fields[i].second);
        }
        T record{};
        // The new record has a contour, two points and a table before the conversion, so the
        // checksum also shows what CopyExToEx2 does to a contour that is already there.
        record.nUseCurve = true;
        record.nPtsCnt = 2;
        record.nPts[0] = {0, 255};
        record.nPts[1] = {255, 0};
        const auto table = TableOf("lin(3,7)");
        std::copy(table.begin(), table.end(), record.nRGBV);
        CopyExToEx2(old, record);
        // The checksum runs over the whole record, gaps between fields included, so a changed
        // layout alters the answer as a changed value does.
        scene.Answer("record", QString("%1:%2").arg(sizeof record).arg(CrcText(&record, sizeof record)));
    }};
}

using T = TLayerStyleSet;
// Keys are mostly the names of the functions called. The macros build them from an effect's name:
// REFRESH(OutLight, nOutLightSet) makes "RefLayerOutLight", which calls RefLayerOutLight and reads
// nOutLightBmp, and DRAWN(Color) makes three entries, DrawColorToBmp, DrawColorToBmpWithAlpha and
// DrawColorToBmpRct. An effect has to follow that naming to go through them. Argument numbers are
// positions in the scene's list, where a set of stops or a contour takes up one place.
const TOperations operations = {
    {"SetLayerProjection1", Masked(&T::nProjectionBmp, &T::nProjectionset,
                                   [](TScene& s) {
                                       return SetLayerProjection1(s.img, s.index, s.Int(0), s.Int(1),
                                                                  s.Int(2), s.Int(3), s.Int(4), s.Int(5),
                                                                  s.Color(6), TContourText(s.Text(7)));
                                   })},
    {"SetLayerInnerProjection", Masked(&T::nInnerProjectionBmp, &T::nInnerProjectionSet,
                                       [](TScene& s) {
                                           return SetLayerInnerProjection(
                                               s.img, s.index, s.Int(0), s.Int(1), s.Int(2), s.Int(3),
                                               s.Int(4), s.Int(5), s.Color(6), TContourText(s.Text(7)));
                                       })},
    {"SetLayerOutLight", Masked(&T::nOutLightBmp, &T::nOutLightSet,
                                [](TScene& s) {
                                    return SetLayerOutLight(s.img, s.index, s.Int(0), s.Int(1), s.Int(2),
                                                            s.Int(3), s.Color(4), TContourText(s.Text(5)));
                                })},
    {"SetLayerInnerLight", Masked(&T::nInnerLightBmp, &T::nInnerLightSet,
                                  [](TScene& s) {
                                      return SetLayerInnerLight(s.img, s.index, s.Int(0), s.Int(1), s.Int(2),
                                                                s.Int(3), s.Color(4),
                                                                TContourText(s.Text(5)));
                                  })},
    {"SetLayerInnerBevel", Masked(&T::nInnerBevelBmp, &T::nInnerBevelSet,
                                  [](TScene& s) {
                                      return SetLayerInnerBevel(s.img, s.index, s.Int(0), s.Int(1), s.Int(2),
                                                                s.Int(3), s.Int(4), s.Int(5), s.Int(6),
                                                                s.Int(7), s.Color(8), s.Color(9),
                                                                TContourText(s.Text(10)));
                                  })},
    {"SetLayerDrawFrame", Masked(&T::nDrawFrameBmp, &T::nDrawFrameSet,
                                 [](TScene& s) {
                                     return SetLayerDrawFrame(s.img, s.index, s.Int(0), s.Int(1), s.Int(2),
                                                              s.Int(3), s.Color(4), TContourText(s.Text(5)));
                                 })},
    {"SetLayerShade", Pictured(&T::nShadeAddBmp, "nShadeAddBmp",
                               [](TScene& s) {
                                   return SetLayerShade(s.img, s.index, s.Int(0), s.Int(1), s.Int(2),
                                                        s.Stops(3), s.Bool(4), s.Int(5));
                               })},
    {"SetLayerShadeFrameBmp", Pictured(&T::nShadeFrameBmp, "nShadeFrameBmp",
                                       [](TScene& s) {
                                           return SetLayerShadeFrameBmp(s.img, s.index, s.Int(0), s.Stops(1),
                                                                        s.Bool(2), s.Int(3));
                                       })},
    {"SetLayerDesign",
     Pictured(&T::nDesignBmp, "nDesignBmp",
              [](TScene& s) { return SetLayerDesign(s.img, s.index, s.Int(0), s.Int(1), s.src); })},
    {"nColorAddSet", {[](TScene& s) {
         // No setter is called here: settings and switch are written straight into the layer, and
         // no bitmap is answered. Mode and opacity are cut to their low eight bits.
         s.img.Layers[s.index].nColorAddSet = {uint8_t(s.Int(0)), {}, s.Color(1), uint8_t(s.Int(2)), {}, 0};
         s.img.Layers[s.index].nColorAdd = true;
     }}},
#define REFRESH(effect, settings)                                                                            \
    {                                                                                                        \
        "RefLayer" #effect, Masked(&T::n##effect##Bmp, &T::settings,                                         \
                                   [](TScene& s) { return RefLayer##effect(s.img, s.index); })               \
    }
    REFRESH(Projection, nProjectionset),
    REFRESH(InnerProjection, nInnerProjectionSet),
    REFRESH(OutLight, nOutLightSet),
    REFRESH(InnerLight, nInnerLightSet),
    REFRESH(InnerBevel, nInnerBevelSet),
    REFRESH(DrawFrame, nDrawFrameSet),
    {"RefLayerShade",
     Pictured(&T::nShadeAddBmp, "nShadeAddBmp", [](TScene& s) { return RefLayerShade(s.img, s.index); })},
    {"RefLayerShadeFramebmp", Pictured(&T::nShadeFrameBmp, "nShadeFrameBmp",
                                       [](TScene& s) { return RefLayerShadeFramebmp(s.img, s.index); })},
#define DRAWN(effect)                                                                                        \
    {"Draw" #effect "ToBmp", Drawn(Draw##effect##ToBmp)},                                                    \
        {"Draw" #effect "ToBmpWithAlpha", Drawn(Draw##effect##ToBmpWithAlpha)},                              \
    {                                                                                                        \
        "Draw" #effect "ToBmpRct", DrawnInside(Draw##effect##ToBmpRct)                                       \
    }
    DRAWN(Projection),
    DRAWN(OutLight),
    DRAWN(DrawFrame),
    DRAWN(ShadeFrame),
    DRAWN(OutBevel),
    DRAWN(Color),
    DRAWN(Shade),
    DRAWN(Design),
    DRAWN(InnerProjection),
    DRAWN(InnerLight),
    DRAWN(InnerFrame),
    DRAWN(ShadeInnerFrame),
    DRAWN(InnerBevel),
    {"LoadLayerStyle", Loaded(LoadLayerStyle)},
    {"LoadLayerStyle1", Loaded(LoadLayerStyle1)},
    {"LoadLayerStyle2", Loaded(LoadLayerStyle2)},
    {"LoadLayerStyle3", Loaded(LoadLayerStyle3)},
    {"SaveLayerStyle", {[](TScene& s) {
         const QTemporaryDir folder;
         // Called for its side effect: an nFillStyle option must be in the layer before the style
         // is written.
         LayerOf(s);
         const bool result = SaveLayerStyle(s.img, s.index, folder.filePath("a.style"));
         QFile file(folder.filePath("a.style"));
         file.open(QIODevice::ReadOnly);
         const QByteArray bytes = file.readAll();
         s.Answer("file", QString("%1:%2").arg(bytes.size()).arg(CrcText(bytes.data(), bytes.size())));
         return result;
     }}},
    {"CopyProjectionExtoEx2", Converted<TProjectionRcdEx2>({{0, 1},
                                                            {4, 4},
                                                            {8, 1},
                                                            {12, 4},
                                                            {16, 4},
                                                            {20, 4},
                                                            {24, 4},
                                                            {28, 1},
                                                            {32, 4},
                                                            {36, 4},
                                                            {40, 4},
                                                            {44, 4},
                                                            {48, 4}})},
    {"CopyLightRcdExToEx2", Converted<TLightRcdEx2>({{0, 1},
                                                     {4, 4},
                                                     {8, 1},
                                                     {9, 1},
                                                     {10, 1},
                                                     {12, 4},
                                                     {16, 4},
                                                     {20, 1},
                                                     {21, 1},
                                                     {24, 4},
                                                     {28, 4},
                                                     {32, 4},
                                                     {36, 4},
                                                     {40, 4}})},
    {"CopyBevelAndEmbossRcdExToEx2",
     Converted<TBevelAndEmbossRcdEx2>({{0, 1},  {1, 1},  {2, 1},  {3, 1},  {4, 4},  {8, 4},  {12, 4}, {16, 4},
                                       {20, 1}, {21, 1}, {22, 1}, {24, 4}, {28, 1}, {29, 1}, {32, 4}, {36, 4},
                                       {40, 4}, {44, 4}, {48, 4}, {52, 4}, {56, 4}, {60, 4}})},
    {"CopyDrawFrameRcdExToEx2",
     Converted<TDrawFrameRcdEx2>(
         {{0, 1}, {4, 4}, {8, 4}, {12, 1}, {13, 1}, {16, 4}, {20, 4}, {24, 4}, {28, 4}, {32, 4}})},
    {"UpdateShowBmp", {[](TScene& s) { return s.img.UpdateShowBmp(); }}},
    {"DrawImageToBitmapRect", {[](TScene& s) { return s.img.DrawImageToBitmapRect(s.dst, s.Rect(0)); }}},
    {"OutBitmap", {[](TScene& s) { return s.img.OutBitmap(s.dst, s.Bool(0)); }}},
    {"ACLayers", {[](TScene& s) {
         const bool done = s.img.ACLayers(s.Int(0), s.Int(1));
         s.index = 0;
         return done;
     }}},
};
}

TEST(LayerStyle, GivesTheKnownResults)
{
    CheckTable("styles.tsv", operations);
}

TEST(LayerStyle, AnyModeKeepsTheColorWhereNothingLiesBelow)
{
    const TColor red = ColorOf(255, 0, 0);
    for (int mode = 0; mode < bmCount; ++mode) {
        const auto img = std::make_unique<TqzImageVcl>();
        ASSERT_TRUE(img->CreatePicLayers(false, clWhite, 24, 40, 30));
        TBitmap square(12, 12);
        square.FillColor(red);
        for (const int i : {1, 2}) { // the upper one has a mask
            ASSERT_TRUE(img->AddLayerFromBitmap(square));
            // The squares cover columns 6 to 17 and 24 to 35, so neither lies over the other.
            img->Layers[i].lx = 18 * i - 12;
            img->Layers[i].AC = uint8_t(mode);
            ASSERT_TRUE(SetLayerOutLight(*img, i, uint8_t(mode), 80, 0, 3, red, TContourText("-")));
        }
        ASSERT_TRUE(img->SetMarkBmp(2, TBitmap(12, 12)));
        TBitmap flat;
        // flat must be made before ACLayers, which merges layer 2 into layer 1 and so changes what
        // there is to draw. Both pictures then go through the same check.
        ASSERT_TRUE(img->OutBitmap(flat, false) && img->ACLayers(1, 2));
        for (const TBitmap& picture : {flat, Joined(img->Layers[1].Data, img->Layers[1].mark8, 1)}) {
            // Counts pixels that are visible but not pure red. Alpha 2 and below is left out,
            // since so faint a pixel carries almost no colour to check.
            int others = 0;
            for (int y = 0; y < picture.Height(); ++y)
                for (int x = 0; x < picture.Width(); ++x)
                    others += picture.Pixels32(y)[x].a > 2 && picture.Color(x, y) != red;
            EXPECT_EQ(others, 0) << "mode " << mode;
        }
    }
}

TEST(LayerStyle, AHalfTransparentLayerLooksTheSameWhenMerged)
{
    const auto img = std::make_unique<TqzImageVcl>();
    // Layer 1 is there for layer 2 to be merged into, so that the noise at the bottom stays
    // untouched.
    ASSERT_TRUE(img->CreatePicLayers(true, clWhite, 24, 60, 40) &&
                img->AddLayerFromBitmap(TBitmap(60, 40, 32)));
    img->Layers[0].Data = PictureOf("N(60,40,5)").colors;
    ASSERT_TRUE(img->AddLayerFromBitmap(PictureOf("P(30,20)").colors));
    TqzLayer& layer = img->Layers[2];
    layer.lx = layer.ly = 10;
    layer.Transparency = 0.4;
    ASSERT_TRUE(SetLayerInnerLight(*img, 2, bmNormal, 90, 0, 6, ColorOf(255, 0, 0), TContourText("-")) &&
                img->UpdateShowBmp());
    const TBitmap before = img->ShowBmp;
    // After merging, layer 2 still stands and would be drawn a second time over its copy in layer
    // 1, so it is removed before the picture is made anew.
    ASSERT_TRUE(img->ACLayers(1, 2) && img->RemoveLayer(2) && img->UpdateShowBmp());
    int most = 0;
    for (int y = 0; y < 40; ++y)
        for (int x = 0; x < 60; ++x) {
            const TPixel was = before.Pixel(x, y), is = img->ShowBmp.Pixel(x, y);
            most = std::max({most, std::abs(was.b - is.b), std::abs(was.g - is.g), std::abs(was.r - is.r)});
        }
    // Merging rounds colours and alpha to bytes before they are blended with the bottom layer, so
    // small differences are expected. most is the largest one found in a single channel.
    EXPECT_LE(most, 4);
}

TEST(LayerStyle, EffectsSeeALayerAsItsMaskShowsIt)
{
    const auto masked = FullDocument(), cut = FullDocument();
    TqzLayer& layer = cut->Layers[1];
    TBitmap seen;
    // seen holds the layer as its mask shows it. SplitRow writes its colours and alpha back row by
    // row into Data and mark8, so the mask becomes part of the layer's own coverage in cut.
    ASSERT_TRUE(cut->OutLayerBitmapWithMask(1, clWhite, seen));
    for (int y = 0; y < seen.Height(); ++y)
        SplitRow(seen.Pixels32(y), layer.Data.Pixels(y), layer.mark8.Row(y), seen.Width());
    // The mask is now part of mark8; left on, it would be applied a second time.
    layer.UseMark = false;
    for (const auto& img : {masked.get(), cut.get()}) {
        const TColorListRcd stops[] = {{0xFF, 1}, {0xFF00, 1}};
        // Both get the same gradient, and RefLayerStyle rebuilds the effects: those of cut were
        // made from a mark8 that has since been replaced.
        ASSERT_TRUE(SetLayerShade(*img, 1, bmNormal, 70, 1, stops, false, 0) && RefLayerStyle(*img, 1));
    }
    for (int effect = efProjection; effect <= efInnerBevel; ++effect) {
        TBitmap found(61, 43), expected(61, 43);
        // Effects are drawn one at a time on new bitmaps, so a difference belongs to the effect
        // whose number is in the message.
        DrawEffect(TEffect(effect), *masked, found, 1, found.Box());
        DrawEffect(TEffect(effect), *cut, expected, 1, expected.Box());
        EXPECT_EQ(Fingerprint(found), Fingerprint(expected)) << effect;
    }
}
