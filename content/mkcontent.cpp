// mkcontent FOLDER: draws and writes the content that the programs ship with.

#include "content.h"

#include <QDir>
#include <QGuiApplication>

#include <cstdio>
#include <stdexcept>

namespace
{
struct TContent
{
    const char* folder; // "" is the program's own
    void (*make)(const QString& folder);
};

// clang-format off
constexpr TContent Contents[] = {
    {"gifs", MakeOverlays},
    {"Custom", MakeFilters},
    {"Design", MakePatterns},
    {"Texture", MakeReliefs},
    {"Clouds", MakeClouds},
    {"", MakeNullStyle},
    {"", MakeFileTypes},
    {"", MakeImagePresets},
    {"", MakeGradients},
    {"", MakeCustomColors},
    {"", MakeHelpTips},
    {"", MakeTutorials},
    {"", MakeLunarTable},
    {"Templet", MakeTemplets},
    {"Curve", MakeCurves},
    {"Palette", MakePalettes},
    {"LayerStyle", MakeLayerStyles},
    {"PenStyle", MakeBrushes},
    {"Shape", MakeShapes},
    {"Mask", MakeMasks},
    {"Frame", MakeFrames},
    {"Image", MakeSmallPictures},
};
// clang-format on
}

int main(int argc, char* argv[])
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    if (argc != 2) {
        std::fputs("usage: mkcontent FOLDER\n", stderr);
        return 2;
    }
    try {
        const QDir program(QString::fromLocal8Bit(argv[1]));
        // Beside the program the folders hold only shipped content: what a user adds lies elsewhere.
        const bool own = program == QDir(QGuiApplication::applicationDirPath());
        for (const TContent& content : Contents) {
            QDir folder(program.filePath(content.folder));
            if (own && folder != program)
                folder.removeRecursively(); // also removes what is no longer made
            if (!folder.mkpath("."))
                throw std::runtime_error("cannot make " + folder.path().toStdString());
            content.make(folder.absolutePath() + '/');
        }
    } catch (const std::exception& error) {
        std::fprintf(stderr, "mkcontent: %s\n", error.what());
        return 1;
    }
}
