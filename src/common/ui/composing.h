#pragma once

#include <QWidget>

// Lets the input method write a word that is still being composed. Otherwise it does so when the field is
// destroyed, and calls slots of a dialog that is half gone.
inline void EndComposing(const QWidget& window)
{
    if (QWidget* const field = window.focusWidget())
        field->clearFocus();
}
