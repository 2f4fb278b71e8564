/*
 * Times writing a layered picture to a .kvl file, reading one back, and saving a snapshot. The
 * three share one picture that is built on first use, so thread settings made by one benchmark
 * stay in it for the next. The folders are temporary and vanish with the benchmark that made them.
 */
#include "copy.h"

#include "formats/layered_files.h"
#include "formats/snapshot.h"

#include <QTemporaryDir>

namespace
{
// Ten layers of 6000 x 4000 with the detail of a photograph.
TqzImageVcl& Picture()
{
    // The picture is allocated once and kept until the process ends, so its cost is paid once.
    static TqzImageVcl& img = *[] {
        auto* const made = new TqzImageVcl;
        made->CreatePicLayers(true, clWhite, 24, 6000, 4000);
        uint32_t state = 1;
        TBitmap& colors = made->Layers[0].Data;
        for (int y = 0; y < colors.Height(); ++y)
            for (int x = 0; x < colors.Width(); ++x) {
                // The top three bits give noise from 0 to 7. The slopes reach 249 (5999 / 24), so
                // 249 + 7 = 256 wraps to 0 in the byte.
                state = state * 1664525u + 1013904223u;
                const int noise = int(state >> 29);
                colors.Pixels(y)[x] = {uint8_t(x / 24 + noise), uint8_t(y / 16 + noise),
                                       uint8_t((x + y) / 40 + noise)};
            }
        for (int i = 1; i < 10; ++i)
            made->Layers[i] = made->Layers[0];
        made->LayerCount = 10;
        return made;
    }();
    return img;
}

// The limits hold for 8 threads.
void SaveLayered(benchmark::State& state)
{
    const QTemporaryDir folder;
    TqzImageVcl& img = Picture();
    img.CanUseThread = true;
    img.ThreadCount = int(state.range(0));
    InCopies(state, state.range(0) == 8 ? 480 : 0, [&] {
        if (!SaveTokvlFileWithZlib(img, folder.filePath("a.kvl")))
            state.SkipWithError("not saved");
    });
}

void LoadLayered(benchmark::State& state)
{
    const QTemporaryDir folder;
    TqzImageVcl& img = Picture();
    img.CanUseThread = true;
    img.ThreadCount = 8;
    // Written with 8 threads whatever the argument, so that only the reading varies between the
    // two runs.
    SaveTokvlFileWithZlib(img, folder.filePath("a.kvl"));
    TqzImageVcl read;
    read.CanUseThread = true;
    read.ThreadCount = int(state.range(0));
    InCopies(state, state.range(0) == 8 ? 330 : 0, [&] { LoadkvlFile(read, folder.filePath("a.kvl")); });
}

void LayAside(benchmark::State& state)
{
    const QTemporaryDir folder;
    TSnapshot snapshot;
    InCopies(state, 0, [&] { snapshot.Save(Picture(), folder.filePath("step")); });
}
}
BENCHMARK(SaveLayered)->Arg(1)->Arg(8)->Unit(benchmark::kMillisecond)->Iterations(3);
BENCHMARK(LoadLayered)->Arg(1)->Arg(8)->Unit(benchmark::kMillisecond)->Iterations(3);
BENCHMARK(LayAside)->Unit(benchmark::kMillisecond)->Iterations(2);
