/*
 * Builds a small pane with a check box and a text in its top row and a centred label that takes
 * the remaining height.
 */
#include "ui/preview_pane.h"

#include "ui/controls.h"

#include <QHBoxLayout>

TFrame10::TFrame10(QWidget* parent) : QWidget(parent)
{
    setMinimumSize(180, 135);
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    auto* top = new QHBoxLayout;
    ZmCK = Check(this, "ZmCK", "显示缩略图", true);
    Label1 = Text(this, "Label1", {});
    top->addWidget(ZmCK);
    top->addWidget(Label1, 1);
    column->addLayout(top);
    Image1 = Text(this, "Image1", {});
    Image1->setAlignment(Qt::AlignCenter);
    column->addWidget(Image1, 1);
    // Hides just the label; the top row stays, so it can be shown again.
    connect(ZmCK, &QCheckBox::toggled, Image1, &QWidget::setVisible);
}
