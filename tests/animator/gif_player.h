/*
 * Reads a whole GIF with giflib and rebuilds the full screen after each stored image. For each
 * image it takes timing and loop count, lays the pixels over the canvas, keeps the result as a
 * screen and then lets the disposal mode choose the canvas for the next one. A file that cannot be
 * read ends in an exception.
 */
#pragma once
// A small player that shares no code with the program's own: what a browser shows of a GIF file.

#include <QString>

#include <stdexcept>
#include <string_view>
#include <vector>

#include <gif_lib.h>

struct TScreen
{
    std::vector<int> Pixels; // 0xRRGGBB, row by row; -1 is clear
    // In hundredths of a second, as the file stores it.
    int Delay;
};

struct TPlayedGif
{
    int Loops = -1; // -1 plays once
    std::vector<TScreen> Screens;
};

inline TPlayedGif PlayedGif(const QString& path)
{
    GifFileType* const gif = DGifOpenFileName(path.toLocal8Bit(), nullptr);
    if (!gif || DGifSlurp(gif) != GIF_OK)
        throw std::runtime_error("no GIF: " + path.toStdString());
    TPlayedGif played;
    std::vector<int> canvas(gif->SWidth * gif->SHeight, -1);
    for (int i = 0; i < gif->ImageCount; ++i) {
        const SavedImage& image = gif->SavedImages[i];
        const GifImageDesc& box = image.ImageDesc;
        const ColorMapObject& colors = *(box.ColorMap ? box.ColorMap : gif->SColorMap);
        // These values stand when the image has no control block: no delay and no transparent
        // entry.
        GraphicsControlBlock control{0, false, 0, NO_TRANSPARENT_COLOR};
        DGifSavedExtensionToGCB(gif, i, &control);
        // The loop count lies in the block after the name, so blocks are read in pairs. Its low
        // byte comes first: bytes 5 and 1 give 5 + 256 = 261.
        for (int block = 0; block + 1 < image.ExtensionBlockCount; ++block) {
            const ExtensionBlock &name = image.ExtensionBlocks[block],
                                 &loops = image.ExtensionBlocks[block + 1];
            if (std::string_view(reinterpret_cast<char*>(name.Bytes), name.ByteCount) == "NETSCAPE2.0")
                played.Loops = loops.Bytes[1] | loops.Bytes[2] << 8;
        }
        std::vector<int> screen = canvas, erased = canvas;
        for (int y = 0; y < box.Height; ++y)
            for (int x = 0; x < box.Width; ++x) {
                const int at = (box.Top + y) * gif->SWidth + box.Left + x;
                const int entry = image.RasterBits[y * box.Width + x];
                // An image may reach past the screen; without this check, at would run into the
                // next row or off the canvas.
                if (box.Left + x >= gif->SWidth || box.Top + y >= gif->SHeight)
                    continue;
                // Clearing covers the whole box, transparent pixels included.
                erased[at] = -1;
                if (entry != control.TransparentColor)
                    screen[at] = colors.Colors[entry].Red << 16 | colors.Colors[entry].Green << 8 |
                                 colors.Colors[entry].Blue;
            }
        played.Screens.push_back({screen, control.DelayTime});
        // With DISPOSE_PREVIOUS the canvas stays as it was before this image.
        if (control.DisposalMode != DISPOSE_PREVIOUS)
            canvas = control.DisposalMode == DISPOSE_BACKGROUND ? erased : screen;
    }
    DGifCloseFile(gif, nullptr);
    return played;
}
