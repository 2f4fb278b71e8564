#pragma once

#include "ui/controls.h"

// A label for a text of our own with links or formats. Any other label shows markup as it stands
// (TFlatStyle::polish).
inline QLabel* Formatted(QWidget* parent, const QString& name, const QString& html)
{
    QLabel* const label = Text(parent, name, html);
    label->setTextFormat(Qt::RichText);
    return label;
}
