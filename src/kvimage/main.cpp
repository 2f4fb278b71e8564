/*
 * Hands the command line to the editor and returns its result as the exit code.
 */
#include "shell/start.h"

int main(int argc, char** argv)
{
    return kvimage::RunEditor(argc, argv);
}
