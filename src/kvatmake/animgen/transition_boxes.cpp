// The motions that copy and stretch boxes.

#include "animgen/transition_stage.h"

namespace
{
// Numbered like the variants of Wipe.
enum TAnchor
{
    // The order is fixed: Anchored uses these values as an index into its boxes, and Wipe and
    // Slide pass their variants on as anchors.
    Left = 1,
    Right,
    Top,
    Bottom,
    TopLeft,
    BottomLeft,
    TopRight,
    BottomRight,
    Centre
};

// A box of w x h at a corner or the centre; at an edge it runs along the whole edge.
TRect Anchored(const TStage& stage, int anchor, int w, int h)
{
    // The anchor must be from 1 to 9. For an edge only one measure counts: Right with W = 200 and
    // w = 50 gives a box from 150 to 200 over the full height, whatever h is.
    const int W = stage.W, H = stage.H;
    const TRect boxes[] = {
        Sized(0, 0, w, H),     Sized(W - w, 0, w, H),     Sized(0, 0, W, h),
        Sized(0, H - h, W, h), Sized(0, 0, w, h),         Sized(0, H - h, w, h),
        Sized(W - w, 0, w, h), Sized(W - w, H - h, w, h), Sized((W - w) / 2, (H - h) / 2, w, h)};
    return boxes[anchor - 1];
}

// Copies a band of a picture to another place along the way.
void Shift(TStage& stage, const TWay& way, const TBitmap& picture, int from, int length, int to)
{
    stage.Copy(picture, way.Band(from, length), way.Band(to, length));
}

// Strips a hundredth of the picture thick, with gaps of the same size. Fifty fill the picture.
struct TStrips
{
    // True for upright strips set side by side, false for lying ones stacked from top to bottom.
    bool Columns;
    bool Mirrored = false; // counted from the right or the bottom
    enum
    {
        // Whole strips have their full length at once. The others grow from the left or top, or
        // from the right or bottom.
        Whole,
        FromStart,
        FromEnd
    } Growth = Whole;
};

void ShowStrips(TStage& stage, const TStrips& strips, int count)
{
    const TWay way = stage.Way(strips.Columns);
    // Growing strips reach full length at progress 50, since 2 * 50 is 100 percent.
    const int length =
        strips.Growth == TStrips::Whole ? way.Across : Share(way.Across, 2 * std::min(stage.p, 50));
    const int offset = strips.Growth == TStrips::FromEnd ? way.Across - length : 0;
    for (int k = 0; k < count; ++k) {
        // Each place is computed from the whole side, so rounding errors do not add up. On a side
        // of 500, strip 3 starts at 30 and is 5 thick; mirrored, it starts at 470.
        const int place = Share(way.Side, 2 * k);
        stage.Show(way.Box(strips.Mirrored ? way.Side - place : place, Share(way.Side, 1), offset, length));
    }
}

// The measures of the four quarters.
struct TQuarters
{
    // On a width of 400, `hw` is 200. At progress 50, `C` is 100, half of a quarter's width.
    int hw, hh; // of a whole one
    int C, A;   // of a moving one

    explicit TQuarters(const TStage& stage)
        : hw(Share(stage.W, 1, 2)), hh(Share(stage.H, 1, 2)), C(Share(stage.W, stage.p, 200)),
          A(Share(stage.H, stage.p, 200))
    {
    }
};
}

namespace motion
{
void Grow(TStage& stage, int variant)
{
    // Maps the variants to anchors: first the four edges, then the centre, then the corners. The
    // order differs from TAnchor, so the variant itself cannot serve as the anchor.
    constexpr TAnchor anchors[] = {Left,    Right,      Top,      Bottom,     Centre,
                                   TopLeft, BottomLeft, TopRight, BottomRight};
    const auto part = [](int side, int percent) { return Round(TReal(side) / 100 * percent); };
    const TAnchor anchor = anchors[variant - 1];
    if (anchor > Bottom)
        return stage.Stretch(Anchored(stage, anchor, stage.X, stage.Y));
    // At the bottom the height is what remains above 100 - p percent, so it is the moving upper
    // edge that gets rounded.
    const int height = anchor == Bottom ? stage.H - part(stage.H, 100 - stage.p) : part(stage.H, stage.p);
    stage.Stretch(Anchored(stage, anchor, part(stage.W, stage.p), height));
}

void Wipe(TStage& stage, int variant)
{
    if (variant != Right && variant != Bottom)
        return stage.Show(Anchored(stage, variant, stage.X, stage.Y));
    const TWay way = stage.Way(variant == Right);
    // For the right and the bottom the moving edge is computed, and the band takes all that is
    // left. On a side of 400 at progress 25, it runs from 300 to 400.
    const int start = Share(way.Side, 100 - stage.p);
    stage.Show(way.Band(start, way.Side - start));
}

void Slide(TStage& stage, int variant)
{
    // The part copied comes from the side opposite to where it lands, so the picture enters with
    // its far edge first. With W = 400 and X = 100, variant 1 puts columns 300 to 399 at 0 to 99.
    constexpr TAnchor opposite[] = {Right, Left, Bottom, Top, BottomRight, TopRight, BottomLeft, TopLeft};
    stage.Copy(stage.Over, Anchored(stage, opposite[variant - 1], stage.X, stage.Y),
               Anchored(stage, variant, stage.X, stage.Y));
}

void Push(TStage& stage, int variant)
{
    const TWay way = stage.Way(variant % 2);
    // The two bands add up to the side and leave no gap. On a side of 400 with a part of 100,
    // variant 1 moves columns 0 to 299 of the base to 100 and puts the last 100 of the upper
    // picture at 0.
    const int part = way.Part, rest = way.Side - part;
    if (variant <= 2) {
        Shift(stage, way, stage.Base, 0, rest, part);
        Shift(stage, way, stage.Over, rest, part, 0);
    } else {
        Shift(stage, way, stage.Base, part, rest, 0);
        Shift(stage, way, stage.Over, 0, part, rest);
    }
}

void Swap(TStage& stage, int variant)
{
    const TWay way = stage.Way(variant % 2);
    const int part = way.Part, rest = way.Side - part;
    const bool back = stage.p > 50;
    if (variant <= 2) {
        // The base moves aside until progress 50 and then returns: at 25 and at 75 it is a quarter
        // of the side away.
        const int moved = back ? rest : part;
        Shift(stage, way, stage.Base, 0, way.Side - moved, moved);
        Shift(stage, way, stage.Over, moved, part, 0);
    } else if (!back) {
        // The bands overlap, so the order decides which picture is in front. Up to the middle the
        // base is drawn last, after it the upper picture.
        Shift(stage, way, stage.Over, 0, rest, part);
        Shift(stage, way, stage.Base, part, rest, 0);
    } else {
        Shift(stage, way, stage.Base, rest, part, 0);
        Shift(stage, way, stage.Over, 0, part, rest);
    }
}

void Fold(TStage& stage, int variant)
{
    const TWay way = stage.Way(variant % 2);
    // The fold is a tenth of the side thick but thinner near both ends, so that it grows from
    // nothing and vanishes again: at progress 95 it has 5 percent.
    const int thickness = Share(way.Side, std::min({stage.p, 10, 100 - stage.p}));
    const bool forward = variant <= 2;
    stage.Show(way.Band(forward ? 0 : way.Side - way.Part, way.Part));
    // The strip lies just beyond the revealed part. On a side of 400 at progress 50, it covers 200
    // to 239 going forward and 160 to 199 going back. The intersection keeps it inside the
    // picture.
    const TRect strip = Intersection(
        way.Band(forward ? way.Part : way.Side - way.Part - thickness, thickness), stage.Over.Box());
    TRect mirrored = strip;
    // Exchanged edges make the stretch draw the strip mirrored in its own place.
    way.Horizontal ? std::swap(mirrored.left, mirrored.right) : std::swap(mirrored.top, mirrored.bottom);
    StretchPlain(stage.Work, mirrored, stage.Over, strip);
}

void Squeeze(TStage& stage, int variant)
{
    const TWay way = stage.Way((variant - 1) % 4 < 2);
    const int side = way.Side, moved = Round(TReal(stage.p) / 100 * side);
    // In the first four the upper picture slides in, in the others the base slides out.
    const bool entering = variant <= 4, atstart = variant % 2;
    // The width the sliding picture shows; the squeezed one gets the rest. On a side of 400 at
    // progress 25, it is 100 for an entering picture and 300 for a leaving one.
    const int shown = entering ? moved : side - moved;
    const TBitmap &sliding = entering ? stage.Over : stage.Base,
                  &squeezed = entering ? stage.Base : stage.Over;
    stage.Stretch(squeezed, squeezed.Box(), way.Band(atstart ? shown : 0, side - shown));
    // The sliding picture is moved as a whole and partly lies outside: with 100 of 400 shown at
    // the start, it is placed at -300.
    Shift(stage, way, sliding, 0, side, atstart ? shown - side : side - shown);
}

void Split(TStage& stage, int variant)
{
    const TWay way = stage.Way(variant % 2);
    const int start = (way.Side - way.Part) / 2, half = way.Part / 2;
    if (variant <= 2) {
        stage.Stretch(way.Band(start, way.Part));
    } else if (variant <= 4 || stage.p == 100) {
        // The last two variants come here at progress 100 because two halves of an odd side miss a
        // line: 401 gives 200 and 200.
        stage.Show(way.Band(start, way.Part));
    } else {
        // Each half enters from its own edge with its inner side first. On a side of 400 at
        // progress 50, columns 100 to 199 go to 0 and 200 to 299 go to 300.
        Shift(stage, way, stage.Over, start, half, 0);
        Shift(stage, way, stage.Over, way.Side / 2, half, way.Side - half);
    }
}

void Strips(TStage& stage, int variant)
{
    constexpr bool Columns = true, Rows = false, Mirrored = true, Straight = false;
    constexpr auto FromStart = TStrips::FromStart, FromEnd = TStrips::FromEnd;
    // The anchor for each variant of the box that closes the gaps in the second half. Variants
    // that share strips, such as 5 and 9, differ only here.
    constexpr TAnchor closing[] = {Right,    Left,    Bottom,  Top,      Right,      Left,        Bottom,
                                   Top,      Left,    Right,   Top,      Bottom,     BottomRight, BottomLeft,
                                   TopRight, TopLeft, TopLeft, TopRight, BottomLeft, BottomRight};
    constexpr TStrips appearing[] = {{Columns}, {Columns, Mirrored}, {Rows}, {Rows, Mirrored}};
    constexpr TStrips growing[] = {{Rows, Straight, FromStart},
                                   {Rows, Straight, FromEnd},
                                   {Columns, Straight, FromStart},
                                   {Columns, Straight, FromEnd}};
    const bool late = stage.p > 50;
    const TStrips lattices[][2] = {
        {{Rows, Straight, FromStart}, {Columns, Straight, FromStart}},
        {{Rows, Straight, FromEnd}, {Columns, Mirrored, FromStart}},
        {{Rows, Mirrored, FromStart}, {Columns, Straight, FromEnd}},
        {{Rows, late ? Straight : Mirrored, FromEnd}, {Columns, Mirrored, FromEnd}}};
    // Variants 1 to 4 add strips one by one, 5 to 12 let all fifty grow together, and 13 to 20 lay
    // rows and columns over each other.
    const int kind = (variant - 1) % 4, count = std::min(stage.p, 50);
    if (variant <= 4)
        ShowStrips(stage, appearing[kind], count);
    else if (variant <= 12)
        ShowStrips(stage, growing[kind], 50);
    else
        for (const TStrips& strips : lattices[kind])
            ShowStrips(stage, strips, count);
    // The strips are complete at progress 50 and leave gaps. From there the box grows to the full
    // picture: at 75 on a width of 400 it measures 200.
    if (late)
        stage.Show(Anchored(stage, closing[variant - 1], Share(stage.W, stage.p - 50, 50),
                            Share(stage.H, stage.p - 50, 50)));
}

void Blinds(TStage& stage, int variant)
{
    // Ten rounded slats need not fill the side exactly, so the end is drawn whole.
    if (stage.p == 100)
        return stage.ShowAll();
    const TWay way = stage.Way(variant <= 2);
    const bool inplace = variant == 2 || variant == 3;
    for (int i = 0; i < 10; ++i) {
        // On a side of 400 at progress 50, slat 3 lies at 120 and is 20 thick. In place it shows
        // what belongs at 120, otherwise what lies at 60, so that the slats together show the
        // first half of the picture cut apart.
        const int place = Share(way.Side, i, 10);
        Shift(stage, way, stage.Over, inplace ? place : Share(way.Side, stage.p * i, 1000),
              Share(way.Side, stage.p, 1000), place);
    }
}

void Combs(TStage& stage, int variant)
{
    if (stage.p > 50)
        return stage.ShowAll();
    const TWay way = stage.Way(variant == 1);
    const int thickness = Share(way.Side, 1);
    for (int k = 0; k < stage.p; ++k) {
        const int place = Share(way.Side, 2 * k);
        stage.Show(way.Band(place, thickness));
        // Counted from the other end, the strips fall into the gaps of the first set: on a side of
        // 400, strip 3 covers 24 to 27 and its partner 372 to 375. Fifty pairs therefore cover the
        // picture.
        stage.Show(way.Band(way.Side - place - thickness, thickness));
    }
}

void Quarters(TStage& stage, int variant)
{
    if (stage.p == 100)
        return stage.ShowAll();
    const int W = stage.W, H = stage.H;
    const auto [hw, hh, C, A] = TQuarters(stage);
    // The part of a quarter that is still outside. On a width of 400 at progress 25, it is 200 -
    // 50 = 150, so the upper left quarter shows its columns 150 to 199 at the left edge.
    const auto hidden = [&](int side) { return Round(TReal(side) / 2 - TReal(stage.p) * side / 200); };
    const int Dx = hidden(W), Dy = hidden(H);
    // Each row serves two variants. In the first, the quarters slide in, and `from` is the corner of the part
    // that shows; in the second, they are wiped in place.
    const struct
    {
        TPoint from;
        TRect to;
    } ways[][4] = {{{{Dx, Dy}, Sized(0, 0, C, A)},
                    {{hw, Dy}, Sized(W - C, 0, C, A)},
                    {{Dx, hh}, Sized(0, H - A, C, A)},
                    {{hw, hh}, Sized(W - C, H - A, C, A)}},
                   {{{Dx, 0}, Sized(0, 0, C, hh)},
                    {{hw, Dy}, Sized(hw, 0, W - hw, A)},
                    {{0, hh}, Sized(0, H - A, hw, A)},
                    {{hw, hh}, Sized(W - C, hh, C, H - hh)}},
                   {{{0, Dy}, Sized(0, 0, hw, A)},
                    {{hw, 0}, Sized(W - C, 0, C, hh)},
                    {{Dx, hh}, Sized(0, hh, C, H - hh)},
                    {{hw, hh}, Sized(hw, H - A, W - hw, A)}}};
    // Variants 1 and 2 use the first row, 3 and 4 the second, 5 and 6 the third.
    for (const auto& [from, to] : ways[(variant - 1) / 2])
        stage.Copy(stage.Over, variant % 2 ? Sized(from.x, from.y, to.Width(), to.Height()) : to, to);
}

void GrowQuarters(TStage& stage, int variant)
{
    if (stage.p == 100)
        return stage.ShowAll();
    const int W = stage.W, H = stage.H;
    const auto [hw, hh, C, A] = TQuarters(stage);
    const TRect ways[][4] = {
        {Sized(0, 0, C, A), Sized(W - C, 0, C, A), Sized(0, H - A, C, A), Sized(W - C, H - A, C, A)},
        {Sized(0, 0, C, hh), Sized(hw, 0, W - hw, A), Sized(0, H - A, hw, A), Sized(W - C, hh, C, H - hh)},
        {Sized(0, 0, hw, A), Sized(W - C, 0, C, hh), Sized(0, hh, C, H - hh), Sized(hw, H - A, W - hw, A)}};
    // The boxes in a row must be in the order upper left, upper right, lower left, lower right: i
    // = 2 takes the quarter at (0, hh). The whole quarter is squeezed into its box at every
    // progress.
    for (int i = 0; i < 4; ++i)
        stage.Stretch(stage.Over, Sized(i % 2 * hw, i / 2 * hh, hw, hh), ways[variant - 1][i]);
}
}
