#pragma once

#include <QPoint>
#include <QString>

#include <optional>

class QWidget;

// When the dialog of `target` first becomes active, a balloon points at the target and a frame flashes around
// it, as long as the counter is due (see IsDue). The balloon points at the target's centre unless a point in
// it is given. A click on the dialog and its closing close the balloon.
void ShowTipOnOpening(const QString& counter, QWidget* target, const QString& text,
                      std::optional<QPoint> point = {});
