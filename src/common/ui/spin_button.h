#pragma once

#include "ui/controls.h"

#include <QVBoxLayout>

#include <functional>

// Two stacked arrows to stand beside a field, named `name` + "Up" and "Down". They call step with 1 or -1.
inline QWidget* SpinButton(QWidget* parent, const QString& name, const std::function<void(int way)>& step)
{
    auto* const both = Named(new QWidget(parent), name);
    auto* const column = new QVBoxLayout(both);
    column->setContentsMargins({});
    column->setSpacing(0);
    for (const int way : {1, -1}) {
        auto* const arrow = Named(new QToolButton(both), name + (way > 0 ? "Up" : "Down"));
        arrow->setArrowType(way > 0 ? Qt::UpArrow : Qt::DownArrow);
        arrow->setFixedSize(18, 13);
        arrow->setAutoRepeat(true);
        arrow->setFocusPolicy(Qt::NoFocus);
        column->addWidget(arrow);
        QObject::connect(arrow, &QToolButton::clicked, both, [=] { step(way); });
    }
    both->setFixedSize(both->sizeHint());
    return both;
}
