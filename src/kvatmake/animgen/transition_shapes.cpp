// The motions that show a picture through shapes.

#include "animgen/transition_stage.h"

#include "platform/random.h"

namespace
{
// The diameter of an ellipse that covers this part of the side.
int Covering(int side, int parts, int of = 100)
{
    // An ellipse around a rectangle needs diameters of about 1.414 times its sides, so the factor
    // 1.5 covers the corners at 100 percent. A side of 640 then gives 960.
    return Round(TReal(parts) * side / of * 1.5L);
}

int DivUp(int a, int b)
{
    // Meant for a of 0 or more and positive b: 480 in 150 parts gives 629 / 150 = 4.
    return (a + b - 1) / b;
}

void ShowPolygon(TStage& stage, std::initializer_list<TPoint> corners)
{
    stage.Show(PolygonRegion(corners));
}

enum TLines
{
    Rows,
    Columns
};
// Where a line lies; the value is how many halves of the spare room come before it.
enum TAlign
{
    // ShowLines multiplies by these values, so their order matters: a line of 40 in a width of 100
    // starts at 0, 30 or 60.
    AtStart,
    Centred,
    AtEnd
};

// `count` rows or columns from `first` on; line k is length(k) long.
template <class F> void ShowLines(TStage& stage, TLines lines, TAlign align, int first, int count, F length)
{
    // Side is the direction in which the lines are counted: the width for columns, the height for
    // rows.
    const TWay way = stage.Way(lines == Columns);
    std::vector<TRect> boxes(way.Side);
    // Drops lines outside the picture, so that first + k is a valid index. With first = -5, k
    // starts at 5. Lines that are left out keep an empty box.
    for (int k = std::max(0, -first); k < std::min(count, way.Side - first); ++k) {
        const int size = length(k);
        boxes[first + k] = way.Box(first + k, 1, (way.Across - size) * align / 2, size);
    }
    if (lines == Rows) {
        for (const TRect& box : boxes)
            stage.Show(box);
        return;
    }
    // Row by row, for walking down the columns would miss the cache at every pixel.
    for (int y = 0; y < stage.H; ++y) {
        // For columns, boxes has one entry for each x. The loops stay within the picture, so boxes
        // that stick out need no clipping here.
        const TPixel* const from = stage.Over.Pixels(y);
        TPixel* const to = stage.Work.Pixels(y);
        for (int x = 0; x < stage.W; ++x)
            if (y >= boxes[x].top && y < boxes[x].bottom)
                to[x] = from[x];
    }
}

// k / n of a size. Share does the same but can round differently.
int Ratio(int size, int k, int n)
{
    // Divides first, where Share multiplies first. Results next to a half can therefore differ by
    // a pixel, so the two are not interchangeable.
    return Round(TReal(k) / n * size);
}

// Variants 13 to 16 of EdgeShapes and EdgeShapeLines, which pass their own way of rounding as `part`.
void ShowCorners(TStage& stage, int variant, int (*part)(int size, int k, int n))
{
    // One triangle alone needs legs of twice the sides to reach the opposite corner at 100
    // percent. Variants 15 and 16 draw two triangles at opposite corners, for which the plain
    // percentage is enough.
    const int w = variant <= 14 ? Share(stage.W, stage.p, 50) : stage.X;
    const int h = variant <= 14 ? Share(stage.H, stage.p, 50) : stage.Y;
    if (stage.p == 100 && variant >= 15)
        return stage.ShowAll();
    // The top left corner: with w = 100 and h = 50, row 0 is 100 long and row 25 is 50. If h is 0,
    // no line is drawn and `part` is not called, so there is no division by 0.
    if (variant == 13 || variant == 15)
        ShowLines(stage, Rows, AtStart, 0, h, [&](int k) { return part(w, h - k, h); });
    if (variant == 14)
        ShowLines(stage, Rows, AtStart, stage.H - h, h, [&](int k) { return Ratio(w, k, h); });
    // The second triangle of variant 15, at the bottom right, where the columns hang from the
    // lower edge and get longer to the right.
    if (variant == 15)
        ShowLines(stage, Columns, AtEnd, stage.W - w, w, [&](int k) { return Ratio(h, k, w); });
    // The top right and the bottom left corner. Only the second takes the caller's rounding.
    if (variant == 16) {
        ShowLines(stage, Rows, AtEnd, 0, h, [&](int k) { return Ratio(w, h - k, h); });
        ShowLines(stage, Rows, AtStart, stage.H - h, h, [&](int k) { return part(w, k, h); });
    }
}

void ShowRoundedBox(TStage& stage)
{
    // The box grows 50 pixels beyond each edge, so that its corners leave the picture.
    const int W = stage.W + 100, H = stage.H + 100;
    // For a picture 640 wide, W is 740. At 50 percent the box is 370 wide and starts at 185 - 50 =
    // 135, which centres it on 320.
    const auto start = [&](int side) { return Round((side - TReal(stage.p) * side / 100) / 2) - 50; };
    stage.Show(RoundRectRegion(Sized(start(W), start(H), Share(W, stage.p), Share(H, stage.p)), 50, 50));
}

// Bars of random lengths.
void ShowBars(TStage& stage, bool horizontal, bool centred)
{
    const TWay way = stage.Way(horizontal);
    const int thickness = horizontal ? 8 : 6, spread = way.Side / (horizontal ? 10 : 8);
    for (int offset = 0; offset < way.Across; offset += thickness) {
        const int more = Random(spread), less = Random(spread);
        // Adding one random number and subtracting another scatters the ends evenly around p
        // percent. With a side of 640, horizontal bars at 50 percent are 257 to 383 long. A
        // negative length, possible at the start, draws nothing.
        const int length = Round(more + TReal(stage.p) * way.Side / 100 - less);
        stage.Show(way.Box(centred ? (way.Side - length) / 2 : 0, length, offset, thickness));
    }
}

// A wipe whose edge frays into spurs and scattered blocks.
void ShowFrayed(TStage& stage, bool horizontal)
{
    const TWay way = stage.Way(horizontal);
    // Rounded up so that the bands cover the whole picture: 150 bands on 480 rows are 4 high.
    // Those beyond the edge are cut off.
    const int bands = horizontal ? 150 : 200, size = DivUp(way.Across, bands);
    stage.Show(way.Band(0, way.Part));
    for (int j = 0; j < bands; ++j) {
        const int spur = Random(horizontal ? 20 : 15);
        stage.Show(way.Box(way.Part, spur, j * size, size));
        const int first = spur / size + (spur / size % size > 0), last = Random(horizontal ? 15 : 12);
        // Block m starts size * (m - 1) pixels beyond the wiped part, and about one in three is
        // shown.
        for (int m = first; m <= last; ++m)
            if (Random(3) == 1)
                stage.Show(way.Box(way.Part + size * (m - 1), size, j * size, size));
    }
}

void ShowNineBoxes(TStage& stage)
{
    const int w = Share(stage.W, stage.p, 300), h = Share(stage.H, stage.p, 300), third = stage.W / 3;
    for (int i = 0; i < 3; ++i) {
        stage.Show(Sized(i * third, 0, w, h));
        // The middle boxes grow up and to the left from their lower right corners. The last one
        // starts from W itself, because three thirds can fall short: 640 gives 3 * 213 = 639.
        stage.Show(Sized((i < 2 ? (i + 1) * third : stage.W) - w, stage.H / 3 * 2 - h, w, h));
        stage.Show(Sized(i * third, stage.H - h, w, h));
    }
}

// A box of w x h for each of 8 x 6 cells, in its centre or at its top left.
std::vector<TRect> Grid(const TStage& stage, int w, int h, bool centred = true)
{
    const int cw = stage.W / 8, ch = stage.H / 6;
    // Boxes may be larger than their cell. An ellipse 120 wide in a cell of 80 starts at -20 and
    // overlaps its neighbours.
    const TRect first = centred ? Sized((cw - w) / 2, (ch - h) / 2, w, h) : Sized(0, 0, w, h);
    std::vector<TRect> boxes;
    for (int i = 0; i < 8; ++i)
        for (int j = 0; j < 6; ++j)
            boxes.push_back(first.Moved(i * cw, j * ch));
    return boxes;
}
}

namespace motion
{
void Ellipse(TStage& stage, int)
{
    const int w = Covering(stage.W, stage.p), h = Covering(stage.H, stage.p);
    stage.Show(EllipseRegion(Sized((stage.W - w) / 2, (stage.H - h) / 2, w, h)));
}

void Globe(TStage& stage, int)
{
    const int rows = stage.Y;
    const TReal radius = TReal(rows) / 2;
    for (int i = 0; i < rows; ++i) {
        // The distance of the row from the centre, mirrored for the lower half. With 100 rows and
        // X = 200, row 20 has a distance of 30, so its half chord is 40 * 200 / 100 = 80 and its
        // length 160.
        const TReal offset = radius - (i < rows / 2 ? i : rows - i);
        const int length = i == rows / 2
                               ? stage.X
                               : 2 * Round(std::sqrt(radius * radius - offset * offset) * stage.X / rows);
        const int y = i + (stage.H - rows) / 2;
        // Each row is squeezed onto its own place, so the picture shrinks in width only, and the
        // rows above and below keep the base.
        stage.Stretch(stage.Over, Sized(0, y, stage.W, 1),
                      Sized(Share(stage.W - length, 1, 2), y, length, 1));
    }
}

void Diamond(TStage& stage, int)
{
    const int x = stage.W / 2, y = stage.H / 2;
    // Half the diagonals: at 100 percent they are W and H, which puts the corners of the picture
    // on the edges of the diamond.
    const int dx = Share(stage.W, stage.p, 50) / 2, dy = Share(stage.H, stage.p, 50) / 2;
    ShowPolygon(stage, {{x, y - dy}, {x + dx, y}, {x, y + dy}, {x - dx, y}});
}

void EdgeShapes(TStage& stage, int variant)
{
    const int W = stage.W, H = stage.H, mx = W / 2, my = H / 2;
    if (variant <= 8) {
        const TPoint centres[] = {{0, my}, {W, my}, {mx, 0}, {mx, H}, {0, 0}, {0, H}, {W, 0}, {W, H}};
        const auto [x, y] = centres[variant - 1];
        // From the middle of an edge, the shape has to reach only half a side along that edge but
        // the whole side away from it. From a corner it needs the full reach both ways.
        const int rx = Covering(W, stage.p) / (variant == 3 || variant == 4 ? 2 : 1);
        const int ry = Covering(H, stage.p) / (variant <= 2 ? 2 : 1);
        stage.Show(EllipseRegion({x - rx, y - ry, x + rx, y + ry}));
    } else if (variant <= 12) {
        const int X = Share(W, stage.p, 50), Y = Share(H, stage.p, 50), dx = X / 2, dy = Y / 2;
        // At 100 percent the tip lies two sides away, and the wedge is then as wide as the picture
        // where it meets the far edge.
        const TPoint wedges[][3] = {{{0, my - dy}, {X, my}, {0, my + dy}},
                                    {{W, my - dy}, {W, my + dy}, {W - X, my}},
                                    {{mx - dx, 0}, {mx + dx, 0}, {mx, Y}},
                                    {{mx - dx, H}, {mx + dx, H}, {mx, H - Y}}};
        stage.Show(PolygonRegion(wedges[variant - 9]));
    } else {
        ShowCorners(stage, variant, Ratio);
    }
}

void EdgeShapeLines(TStage& stage, int variant)
{
    if (variant > 12)
        return ShowCorners(stage, variant, Share);
    // The lines run across the direction of growth: shapes from the left or right edge consist of
    // columns, the others of rows.
    const bool round = variant <= 8, columns = variant <= 2 || variant == 9 || variant == 10;
    const TWay way = stage.Way(columns);
    const auto reach = [&](int side) { return round ? Covering(side, stage.p) : Share(side, stage.p, 50); };
    const int depth = reach(way.Side), width = reach(way.Across);
    if (depth == 0 || width == 0)
        return;
    const TAlign align = variant == 5 || variant == 6   ? AtStart
                         : variant == 7 || variant == 8 ? AtEnd
                                                        : Centred;
    const bool fromstart = variant % 2;
    const TReal aspect = TReal(way.Across) / way.Side;
    // For even variants `first` can be negative. Variant 2 at 100 percent on a width of 640 has a
    // depth of 960 and starts at -320; ShowLines skips the lines outside.
    ShowLines(stage, columns ? Columns : Rows, align, fromstart ? 0 : way.Side - depth, depth + round,
              [&](int k) {
                  const int inside = fromstart ? k : depth - k;
                  // At depth 100 and 60 lines inside, an ellipse with aspect 1 is sqrt(10000 -
                  // 3600) = 80 long, and a triangle of width 200 is 200 * 40 / 100 = 80.
                  return round ? Round(aspect * std::sqrt(TReal(depth) * depth - TReal(inside) * inside))
                               : Share(width, depth - inside, depth);
              });
}

void Trapezoid(TStage& stage, int variant)
{
    const int W = stage.W, H = stage.H, X = stage.X, Y = stage.Y;
    // At 100 percent dx and dy are 0, so each shape contains the whole picture. The tips of the
    // hexagon touch the sides at 50 percent: for W = 640, dx and tip are both 160.
    const int dx = (W - X) / 2, dy = (H - Y) / 2, tip = Share(W, stage.p, 200);
    const std::vector<TPoint> shapes[] = {
        {{0, 0}, {X, dy}, {X, H - dy}, {0, H}},
        {{0, 0}, {dx, Y}, {W - dx, Y}, {W, 0}},
        {{W, 0}, {W - X, dy}, {W - X, H - dy}, {W, H}},
        {{0, H}, {dx, H - Y}, {W - dx, H - Y}, {W, H}},
        {{dx, dy}, {dx + X, dy}, {dx + X + tip, H / 2}, {dx + X, dy + Y}, {dx, dy + Y}, {dx - tip, H / 2}}};
    stage.Show(PolygonRegion(shapes[variant - 1]));
}

void Pattern(TStage& stage, int variant)
{
    const int W = stage.W, H = stage.H, p = stage.p;
    if (variant == 1) {
        ShowRoundedBox(stage);
    } else if (variant <= 5) {
        // Variants 2 and 3 grow from the centre line, 4 and 5 from the edge; the even ones are
        // horizontal.
        ShowBars(stage, variant % 2 == 0, variant <= 3);
    } else if (variant <= 7) {
        ShowFrayed(stage, variant == 6);
    } else if (variant == 8) {
        ShowNineBoxes(stage);
    } else if (variant == 10) {
        for (const TRect& box : Grid(stage, Covering(W, p, 800), Covering(H, p, 600)))
            stage.Show(EllipseRegion(box));
    } else if (variant >= 11 && p == 100) {
        // Cells are whole pixels and can leave a strip at the right and bottom: a width of 650 has
        // 8 cells of 81, which end at 648.
        stage.ShowAll();
    } else if (variant == 12) {
        // Twice the size of a cell at 100 percent, because a diamond covers a box only if its
        // diagonals are twice the sides.
        for (const TRect& box : Grid(stage, Share(W, p, 400), Share(H, p, 300))) {
            const int x = box.left + box.Width() / 2, y = box.top + box.Height() / 2;
            ShowPolygon(stage, {{box.left, y}, {x, box.top}, {box.right, y}, {x, box.bottom}});
        }
    } else {
        // For variants 9 and 11; the boxes grow from the top left of each cell in 9 and from its
        // centre in 11.
        for (const TRect& box : Grid(stage, Share(W, p, 800), Share(H, p, 600), variant == 11))
            stage.Show(box);
    }
}
}
