#pragma once
// What Qt does not tell the window manager. Without an X server nothing more is done.

#include <QtGlobal>

class QWidget;
struct xcb_connection_t;

xcb_connection_t* Connection(); // null without an X server

// Asks for the focus as a task bar does. Desktops ignore Qt's own request when the last click was long ago.
void AskForFocus(const QWidget& window);
// GNOME overlooks that a new window is to be maximised, so this asks once more.
void ShowMaximized(QWidget& window);
// GNOME darkens the window behind a modal dialog and ties the dialog to its middle. There the dialog passes
// for a normal window. Call it before the dialog is shown.
void DetachOnGnome(const QWidget& dialog);
