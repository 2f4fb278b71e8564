/*
 * Gives dialogs a common frame: a Body layout to fill, and below it a row with OK and Cancel wired
 * to accept and reject. Whatever is added to Body after construction is taken into account in
 * showEvent, which reads the layouts to chain the tab order and to pick the first focus.
 */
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

// In the order of the layouts; the parts of a widget without a layout keep their own order.
static void CollectTabStops(QLayoutItem& item, QWidgetList& stops)
{
    // A widget that takes Tab itself ends the descent, so the inner parts of a compound control
    // are not listed separately.
    QWidget* const widget = item.widget();
    if (widget && widget->focusPolicy() & Qt::TabFocus)
        stops << widget;
    else if (QLayout* const layout = widget ? widget->layout() : item.layout())
        for (int i = 0; i < layout->count(); ++i)
            CollectTabStops(*layout->itemAt(i), stops);
    else if (widget)
        for (QWidget* part : widget->findChildren<QWidget*>())
            if (part->focusPolicy() & Qt::TabFocus && part->window() == widget->window())
                stops << part;
}

void TDialog::showEvent(QShowEvent* event)
{
    // Enter stays with OK after a click on another button.
    for (QPushButton* button : findChildren<QPushButton*>())
        if (button != Ok && button != Cancel && button->window() == this)
            button->setAutoDefault(false);
    QWidgetList stops;
    CollectTabStops(*layout(), stops);
    for (int i = 1; i < stops.size(); ++i)
        setTabOrder(stops[i - 1], stops[i]);
    // Sliders are passed over, so a row of track bar and field starts in the field; of radio
    // buttons only a checked one qualifies. isVisibleTo does not depend on the dialog being on
    // screen yet.
    const auto first = std::ranges::find_if(stops, [this](const QWidget* stop) {
        const auto* radio = qobject_cast<const QRadioButton*>(stop);
        return !qobject_cast<const QSlider*>(stop) && stop->isEnabled() && stop->isVisibleTo(this) &&
               (!radio || radio->isChecked());
    });
    // A focus set before showing is kept.
    if (!focusWidget() && first != stops.end())
        (*first)->setFocus(Qt::TabFocusReason);
    QDialog::showEvent(event);
}
