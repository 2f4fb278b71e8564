#pragma once
// What the small dialogs of the animation maker share.

#include "ui/dialog.h"

#include <QGridLayout>

namespace kvatmake
{
// Controls that read as one sentence, from the left.
inline QHBoxLayout* Sentence(std::initializer_list<QWidget*> widgets)
{
    QHBoxLayout* const row = InRow(widgets);
    row->addStretch();
    return row;
}

// Two lines: a caption, a box and "像素".
inline QGridLayout* SizeRows(const QString& widthcaption, QWidget* width, const QString& heightcaption,
                             QWidget* height)
{
    auto* grid = new QGridLayout;
    for (const int row : {0, 1}) {
        grid->addWidget(new QLabel(row == 0 ? widthcaption : heightcaption), row, 0);
        grid->addWidget(row == 0 ? width : height, row, 1);
        grid->addWidget(new QLabel("像素"), row, 2);
    }
    grid->setColumnStretch(1, 1);
    return grid;
}

// A field for a time in seconds.
inline QLineEdit* DelayEdit(QWidget* parent, const QString& text)
{
    QLineEdit* const edit = NumberEdit(parent, "Edit1", text);
    edit->setFixedWidth(64);
    return edit;
}
}
