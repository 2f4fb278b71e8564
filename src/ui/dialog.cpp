#include "ui/dialog.h"

TDialog::TDialog(QWidget* parent, const QString& caption) : QDialog(parent)
{
    setWindowTitle(caption);
    auto* frame = new QVBoxLayout(this);
    frame->setSizeConstraint(QLayout::SetMinimumSize);
    Body = new QVBoxLayout;
    Buttons = new QHBoxLayout;
    frame->addLayout(Body);
    frame->addSpacing(6);
    frame->addLayout(Buttons);

    Ok = Button(this, "BitBtn1", QStringLiteral("确定(&T)"));
    Cancel = Button(this, "BitBtn2", QStringLiteral("取消(&C)"));
    Buttons->addStretch();
    Buttons->addWidget(Ok);
    Buttons->addWidget(Cancel);
    Ok->setDefault(true);
    connect(Ok, &QPushButton::clicked, this, &QDialog::accept);
    connect(Cancel, &QPushButton::clicked, this, &QDialog::reject);
}
