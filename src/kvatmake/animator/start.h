#pragma once

namespace kvatmake
{
class TForm1;

// Takes a frame back from the editor. True when an animation has changed, or when the editor keeps the frame.
bool HasUnsavedWork(TForm1& main);
// The whole program: main window, start page, the link to other programs and the command line.
int RunAnimator(int argc, char** argv);
}
