#pragma once

// Long work calls this after each file or frame: the windows paint and the desktop sees that the program
// lives. All else waits until the work ends: input, drops, closing, logout, other programs' messages and
// timers. Only calls that were queued without a delay still run.
void LetWindowsPaint();
