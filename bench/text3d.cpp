#include "copy.h"
#include "window.h"

#include "text3d/text_layers.h"

// Five large letters, twice as thick as they are high: at most a second.
static void ThickText(benchmark::State& state)
{
    kvimage::StartApplication();
    TkvFont font{};
    SetText(font.nText, "文字效果好");
    SetText(font.FontName, "宋体");
    font.FontSize = 600;
    font.nStyle = ts3D;
    font.nOptimize = 3;
    TqzGraphic graphic{};
    Settxt3DSet(graphic, {.ZV = 200, .Rx = 30, .Ry = 30, .Rz = 0, .UseTex = true, .UseLight = true});
    InCopies(state, 1 / CopySeconds(), [&] { benchmark::DoNotOptimize(DrawText(font, graphic)); });
}
BENCHMARK(ThickText)->Unit(benchmark::kMillisecond)->UseRealTime();
