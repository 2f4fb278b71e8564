#pragma once

#include <QString>

#include <optional>

class QWidget;

// A dialog with one line of text, `Edit1`. Nothing when it is cancelled.
std::optional<QString> AskText(QWidget* parent, const QString& caption, const QString& prompt,
                               const QString& text = {});
