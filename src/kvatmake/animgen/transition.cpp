/*
 * Draws one frame of a numbered transition between two pictures. qzrunxg looks up the routine and
 * variant for a number; most routines are template instances that set up a TStage and let Play run
 * a motion on it. Opening lets the target appear over the source, while Closing runs the same
 * motion backwards with the pictures exchanged, so that the source disappears from the target.
 * TqzPicMovieunit first brings both pictures to a common size, as the motions expect.
 */
#include "animgen/transition.h"

#include "animgen/transition_stage.h"
#include "raster/resample.h"

using namespace motion;

namespace
{
using TMotion = void (*)(TStage& stage, int variant);
// As the number of variants, this turns off the check in Play, so the motion gets whatever variant
// was passed.
constexpr int AnyVariant = 0;

// Draws a frame of a motion, or only the base for an unknown variant. `end` is given for the last frame,
// which must be exactly the target.
void Play(TMotion motion, int variants, int variant, TStage&& stage, const TBitmap* end, TBitmap& dst)
{
    // An unknown variant shows the base even at the end: the source for Opening, the target for
    // Closing.
    const bool known = variants == AnyVariant || (variant >= 1 && variant <= variants);
    if (known && !end)
        motion(stage, variant);
    TCanvas(dst).Draw(0, 0, known && end ? *end : stage.Work);
}

template <TMotion Motion, int Variants = AnyVariant>
void Opening(const TBitmap& target, const TBitmap& source, int value, int variant, TBitmap& dst)
{
    Play(Motion, Variants, variant, {source, target, value}, value == 100 ? &target : nullptr, dst);
}

template <TMotion Motion, int Variants = AnyVariant>
void Closing(const TBitmap& target, const TBitmap& source, int value, int variant, TBitmap& dst)
{
    // At value 30 the source is the upper picture of a stage at progress 70. At value 0 the motion
    // runs at progress 100, so motions must handle that too.
    Play(Motion, Variants, variant, {target, source, 100 - value}, value == 100 ? &target : nullptr, dst);
}

// The same routine for callers that give the source first; their variants may count from 0.
template <TRoutine Routine, int First = 1>
void SourceFirst(const TBitmap& source, const TBitmap& target, int value, int variant, TBitmap& dst)
{
    // Shifts the caller's first variant to 1: with First = 0, variant 0 becomes 1 and 7 becomes 8.
    Routine(target, source, value, variant - First + 1, dst);
}

// Draws nothing for a variant that does not exist.
template <TRoutine Routine, int Variants>
void Only(const TBitmap& target, const TBitmap& source, int value, int variant, TBitmap& dst)
{
    if (variant >= 1 && variant <= Variants)
        Routine(target, source, value, variant, dst);
}

void FadeInFours(const TBitmap& target, const TBitmap& source, int value, int variant, TBitmap& dst)
{
    // At other values `dst` keeps what it showed before. The end is still reached, as 100 is a
    // multiple of 4.
    if (value % 4 == 0)
        Opening<Fade>(target, source, value, variant, dst);
}

void AllStrips(const TBitmap& target, const TBitmap& source, int value, int variant, TBitmap& dst)
{
    // Blinds has four variants, so 25 to 28 would show only the base. The table in qzrunxg skips
    // them by starting a new row at variant 29.
    if (variant <= 20)
        Opening<Strips, 20>(target, source, value, variant, dst);
    else if (variant <= 28)
        Opening<Blinds, 4>(target, source, value, variant - 20, dst);
    else
        Opening<Combs, 2>(target, source, value, variant - 28, dst);
}

void Tile(TBitmap& ground, const TBitmap& picture)
{
    // The picture must not be empty, or the steps of 0 would never end. qzSetPic checks this
    // before both kinds of call.
    for (int x = 0; x < ground.Width(); x += picture.Width())
        for (int y = 0; y < ground.Height(); y += picture.Height())
            TCanvas(ground).Draw(x, y, picture);
}

void DrawFitted(TBitmap& ground, TBitmap picture, bool centred, int optimize)
{
    const int width = ground.Width(), height = ground.Height(), w = picture.Width(), h = picture.Height();
    const bool wide = TReal(w) / width > TReal(h) / height;
    // The side that limits the size is filled and the other follows the aspect. A picture of 1600
    // x 400 on a ground of 800 x 600 becomes 800 x 200, at y = 200 if centred. The minimum of 1
    // keeps very thin pictures from vanishing.
    const int fw = wide ? width : std::max(1, Share(w, height, h));
    const int fh = wide ? std::max(1, Share(h, width, w)) : height;
    const TRect box = centred ? Sized((width - fw) / 2, (height - fh) / 2, fw, fh) : Sized(0, 0, fw, fh);
    picture.SetBits(24);
    TBitmap fitted;
    // If resampling fails, the ground stays as it is.
    if (optimize == 0)
        StretchPlain(ground, box, picture, picture.Box());
    else if ((optimize == 1 && ZoomBmpBilinear(picture, fitted, fw, fh)) ||
             (optimize == 2 && ReduceBmpBest(picture, fitted, fw, fh)))
        TCanvas(ground).Draw(box.left, box.top, fitted);
}
}

const TRoutine qzxg1 = Opening<Grow, 9>, qzxg2 = Closing<Grow, 9>;
const TRoutine qzxg3 = FadeInFours, qzxg4 = Opening<Fade>;
const TRoutine qzxg5 = Opening<Wipe, 9>, qzxg6 = Closing<Wipe, 9>;
const TRoutine qzxg7 = Opening<Slide, 8>, qzxg8 = Closing<Slide, 8>;
const TRoutine qzxg9 = Opening<Push, 4>;
const TRoutine qzxg10 = Opening<Swap, 4>;
// Only is needed here because Fold is checked for no range inside Play: variants outside 1 to 4
// leave `dst` alone instead of showing the base.
const TRoutine qzxg11 = Only<Opening<Fold>, 4>, qzxg12 = Only<Closing<Fold>, 4>;
const TRoutine qzxg13 = Opening<Split, 6>, qzxg14 = Closing<Split, 6>;
const TRoutine qzxg15 = AllStrips, qzxg16 = Closing<Blinds, 4>;
const TRoutine qzxg17 = Opening<Quarters, 6>, qzxg18 = Closing<Quarters, 6>;
const TRoutine qzxg19 = Opening<GrowQuarters, 3>, qzxg20 = Closing<GrowQuarters, 3>;
const TRoutine qzxg21 = Opening<Ellipse>, qzxg22 = Closing<Ellipse>;
const TRoutine qzxg23 = Closing<Globe>;
const TRoutine qzxg24 = Closing<Diamond>, qzxg25 = Opening<Diamond>;
const TRoutine qzxg26 = Opening<EdgeShapes, 16>, qzxg27 = Closing<EdgeShapeLines, 16>;
const TRoutine qzxg28 = Opening<Swing, 8>, qzxg29 = Closing<Swing, 8>;
const TRoutine qzxg30 = SourceFirst<Opening<Pattern, 12>>, qzxg31 = SourceFirst<Closing<Pattern, 12>>;
const TRoutine qzxg32 = SourceFirst<Opening<Trapezoid, 5>>, qzxg33 = SourceFirst<Closing<Trapezoid, 5>>;
// These two already have the signature of a routine and need no stage. qzrunxg gives them the
// source first.
const TRoutine qzxg34 = DissolveCells, qzxg35 = DissolveLines;
const TRoutine qzxg36 = SourceFirst<Opening<Squeeze, 8>, 0>;

void qzrunxg(const TBitmap& srcbmp, const TBitmap& dstbmp, int value, TBitmap& dst, int xgID)
{
    // Each row gives the first transition of a routine and its variant. The numbers up to the next row are
    // the variants that follow.
    static const struct
    {
        // The rows must stay in ascending order, since the search below runs from the back.
        int number;
        TRoutine routine;
        int variant = 1;
    } rows[] = {{1, qzxg1},        {10, qzxg2},   {19, qzxg3},   {20, qzxg4},     {21, qzxg5},
                {30, qzxg6},       {39, qzxg7},   {47, qzxg8},   {55, qzxg9},     {59, qzxg10},
                {63, qzxg11},      {67, qzxg12},  {71, qzxg13},  {77, qzxg14},    {83, qzxg15},
                {107, qzxg15, 29}, {109, qzxg16}, {113, qzxg17}, {119, qzxg18},   {125, qzxg19},
                {128, qzxg20},     {131, qzxg21}, {132, qzxg22}, {133, qzxg23},   {134, qzxg24},
                {135, qzxg25},     {136, qzxg26}, {152, qzxg27}, {168, qzxg28},   {176, qzxg29},
                {184, qzxg30},     {195, qzxg31}, {206, qzxg32}, {211, qzxg33},   {216, qzxg30, 12},
                {217, qzxg31, 12}, {218, qzxg34}, {219, qzxg35}, {221, qzxg36, 0}};
    if (xgID < 1 || xgID > TransitionOf(TransitionEntries))
        return;
    // Finds the last row that starts at or before the number. Number 50 falls in the row of 47 and
    // gets variant 1 + 50 - 47 = 4. The first row starts at 1, so after the check above a row is
    // always found.
    const auto& row =
        *std::find_if(std::rbegin(rows), std::rend(rows), [&](auto& r) { return r.number <= xgID; });
    // 184 is the first number of qzxg30, where the order of the pictures changes.
    const bool sourcefirst = xgID >= 184;
    row.routine(sourcefirst ? srcbmp : dstbmp, sourcefirst ? dstbmp : srcbmp, value,
                row.variant + xgID - row.number, dst);
}

void TqzPicMovieunit::qzSetPic(const TBitmap& Srcbmp, const TBitmap& dstbmp, int width, int height,
                               bool Center, bool Stretch, bool tile, bool usebkbmp, int optimize)
{
    const auto prepared = [&](const TBitmap& picture) {
        TBitmap ground = TBitmap::Raw(width, height);
        ground.FillColor(bkcor);
        if (usebkbmp && bkbmp && !bkbmp->Empty())
            Tile(ground, *bkbmp);
        if (picture.Empty())
            return ground;
        // Tiling wins over Stretch, and Stretch over Center. A picture of the right size is simply
        // drawn once by Tile.
        if (tile || picture.SameSize(ground))
            Tile(ground, picture);
        else if (Stretch)
            DrawFitted(ground, picture, Center, optimize);
        else if (Center)
            TCanvas(ground).Draw(width / 2 - picture.Width() / 2, height / 2 - picture.Height() / 2, picture);
        else
            TCanvas(ground).Draw(0, 0, picture);
        return ground;
    };
    // Held back until the second picture is ready, so an argument that refers to `srcbitmap` is
    // not overwritten too early, and an exception leaves both members as they were.
    TBitmap source = prepared(Srcbmp);
    dstbitmap = prepared(dstbmp);
    srcbitmap = std::move(source);
}

void TqzPicMovieunit::qzShowPic(int value, TBitmap& dst, int xgid) const
{
    // Reads the prepared pictures without changing them, so frames can be asked for in any order
    // once qzSetPic has run.
    qzrunxg(srcbitmap, dstbitmap, value, dst, xgid);
}

bool ZoomBmpBilinear(TBitmap Source, TBitmap& Target, int NewWidth, int NewHeight)
{
    // `Source` is a copy, so the caller's picture keeps its depth.
    Source.SetBits(24);
    return qzReduceBmp(Source, Target, NewWidth, NewHeight);
}
