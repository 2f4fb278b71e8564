#pragma once
// How a text enters a picture and leaves it. The counter k of a frame runs from 0 (gone) to N (at rest).

#include "animgen/text_renderer.h"

namespace kvatmake
{
enum TMotionKind
{
    mkLeft,
    mkRight,
    mkTop,
    mkBottom,
    mkFade,
    mkMergeVertically,
    mkMergeHorizontally,
    mkGrow,
    mkShrink
};

struct TTextScene
{
    TMotionKind Kind = mkLeft;
    bool Exit = false;
    int N = 10;
};

// The picture, and where and how large the text is at rest.
struct TTextStage
{
    TSize Picture;
    TPoint Rest;
    TSize Block;
    int FontSize;
};

// What one frame shows. A text of another size is centred on the place of the text at rest.
struct TTextStep
{
    int k;
    TPoint At, SecondHalf; // of the merge kinds, At is the place of the first half
    float Opacity;
    int FontSize; // 0 draws nothing
};
std::vector<TTextStep> TextMotion(const TTextScene& scene, const TTextStage& stage);

// Deals the characters out to two texts like the squares of a checkerboard. Blanks fill the gaps.
std::pair<QString, QString> MergeHalves(const QString& txt, const TFont& font);

// Hands the frames of the scene to `take`, in order.
void DrawTextScene(const TTextScene& scene, const TBitmap& picture, const QString& txt, const TTextLook& look,
                   TPoint rest, const std::function<void(TBitmap frame, int k)>& take);
}
