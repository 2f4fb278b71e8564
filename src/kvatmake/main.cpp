/*
 * Hands the command line to RunAnimator, whose result becomes the exit code.
 */
#include "animator/start.h"

int main(int argc, char** argv)
{
    return kvatmake::RunAnimator(argc, argv);
}
