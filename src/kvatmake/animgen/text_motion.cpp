/*
 * Turns a motion kind and a frame count into finished frames of a text that enters or leaves a
 * picture. DrawTextScene measures the text at rest, takes one step per frame from TextMotion,
 * draws it on a fresh copy of the picture and hands the frame on. The merge kinds draw two
 * complementary halves until the counter reaches N, the others the whole text.
 */
#include "animgen/text_motion.h"

#include "animation/pictures.h"
#include "platform/numbers.h"

namespace kvatmake
{
namespace
{
// The font size at which the text is half as large again as the picture.
int StartSize(const TTextStage& stage)
{
    // The larger ratio makes the text exceed the picture both ways. A block of 200 x 50 at size 20
    // on a picture of 400 x 300 has the ratios 2 and 6, so it starts at 20 * 1.5 * 6 = 180.
    const double rx = double(stage.Picture.width) / stage.Block.width;
    const double ry = double(stage.Picture.height) / stage.Block.height;
    return HalfUp(stage.FontSize * 1.5 * std::max(rx, ry));
}

TTextStep StepOf(const TTextScene& scene, const TTextStage& stage, int k)
{
    const double part = double(k) / scene.N;
    const auto [X, Y] = stage.Rest;
    const auto [W, H] = stage.Block;
    const int s = stage.FontSize;
    // Runs from `start` at k = 0 to `rest` at k = N. With W = 100, X = 50 and half the way done,
    // the left motion is at 0.5 * 150 - 100 = -25.
    const auto pos = [&](double start, int rest) { return Round(part * (rest - start) + start); };
    const TPoint left{pos(-W, X), Y}, right{pos(stage.Picture.width, X), Y};
    const TPoint top{X, pos(-H, Y)}, bottom{X, pos(stage.Picture.height, Y)};
    const auto moved = [&](TPoint at, TPoint second = {}) { return TTextStep{k, at, second, 1, s}; };
    const auto sized = [&](int size) { return TTextStep{k, stage.Rest, {}, 1, k == 0 || W == 0 ? 0 : size}; };
    switch (scene.Kind) {
    case mkLeft:
        return moved(left);
    case mkRight:
        return moved(right);
    case mkTop:
        return moved(top);
    case mkBottom:
        return moved(bottom);
    case mkMergeVertically:
        return moved(top, bottom);
    case mkMergeHorizontally:
        return moved(left, right);
    case mkGrow:
        return sized(HalfUp(double(s) * k / scene.N));
    case mkShrink:
        return sized(HalfUp(s + double(scene.N - k) / scene.N * (StartSize(stage) - s)));
    case mkFade:
        break;
    }
    return {k, stage.Rest, {}, float(part), s};
}

// Blanks about as wide as a character.
QString FillerOf(const QString& unit, const TFont& font)
{
    const auto wider = [&](int blanks) {
        return MeasureText(unit, font).width > MeasureText(QString(blanks, ' '), font).width;
    };
    // Each comparison adds 0 or 1, so a character up to code 127 gets one or two blanks and any
    // other two to four.
    return QString(unit[0].unicode() > 127 ? 2 + wider(2) + wider(3) : 1 + wider(1), ' ');
}
}

std::vector<TTextStep> TextMotion(const TTextScene& scene, const TTextStage& stage)
{
    std::vector<TTextStep> steps;
    // The exit to the top is the only one that starts at rest.
    if (scene.Exit && scene.Kind == mkTop && scene.N > 0)
        steps.push_back(StepOf(scene, stage, scene.N));
    // Entering counts from 1 to N, leaving from N - 1 down to 0: N = 3 gives 1, 2, 3 or 2, 1, 0.
    for (int i = 0; i < scene.N; ++i)
        steps.push_back(StepOf(scene, stage, scene.Exit ? scene.N - 1 - i : i + 1));
    return steps;
}

std::pair<QString, QString> MergeHalves(const QString& txt, const TFont& font)
{
    QStringList A, B;
    for (const QString& line : txt.split('\n')) {
        // Must be read before the new line is added. Lines with an even index begin in A, the
        // others in B.
        bool first = A.size() % 2 == 0;
        A << QString();
        B << QString();
        for (const char32_t code : line.toUcs4()) {
            const QString unit = QString::fromUcs4(&code, 1);
            (first ? A : B).last() += unit;
            (first ? B : A).last() += FillerOf(unit, font);
            first = !first;
        }
    }
    return {A.join('\n'), B.join('\n')};
}

void DrawTextScene(const TTextScene& scene, const TBitmap& picture, const QString& txt, const TTextLook& look,
                   TPoint rest, const std::function<void(TBitmap, int)>& take)
{
    const TSize block = MeasureText(txt, look.Font);
    const bool merges = scene.Kind == mkMergeVertically || scene.Kind == mkMergeHorizontally;
    const auto [A, B] = MergeHalves(merges ? txt : QString(), look.Font);
    for (const TTextStep& step : TextMotion(scene, {SizeOf(picture), rest, block, look.Font.Size})) {
        TBitmap frame = picture;
        TTextLook sized = look;
        sized.Font.Size = step.k > 0 ? step.FontSize : 0; // a text that has left leaves no shadow either
        const auto draw = [&](TPoint at, const QString& text) {
            DrawGoodTextToCanvas(at.x, at.y, text, sized, step.Opacity, frame);
        };
        // Blanks are not as wide as the letters they stand for, so at rest the text is drawn in one piece.
        if (merges && step.k < scene.N) {
            draw(step.At, A);
            draw(step.SecondHalf, B);
        } else {
            const TSize now = MeasureText(txt, sized.Font);
            // A block 200 wide whose text is now 100 wide moves right by 50. At an unchanged size
            // the shift is 0.
            draw({step.At.x + (block.width - now.width) / 2, step.At.y + (block.height - now.height) / 2},
                 txt);
        }
        take(std::move(frame), step.k);
    }
}
}
