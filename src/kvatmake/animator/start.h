#pragma once

namespace kvatmake
{
// The whole program: main window, start page, the link to other programs and the command line.
int RunAnimator(int argc, char** argv);
}
