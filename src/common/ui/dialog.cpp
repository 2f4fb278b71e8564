#include "ui/dialog.h"

#include <QTabBar>
#include <QTabWidget>

// OK is refused while a number field is empty, since it would count as its lowest value.
static bool LacksNumber(QDialog& dialog)
{
    if (QWidget* const typed = dialog.focusWidget()) { // some fields take their last number back when left
        typed->clearFocus();
        typed->setFocus();
    }
    for (TSpinEdit* field : dialog.findChildren<TSpinEdit*>())
        if (field->Empty() && field->isEnabled() && field->isVisibleTo(&dialog))
            return !Refuse(field, "请输入正确的数值。");
    return false;
}

TDialog::TDialog(QWidget* parent, const QString& caption) : QDialog(parent)
{
    setWindowTitle(caption);
    auto* frame = new QVBoxLayout(this);
    frame->setSizeConstraint(QLayout::SetMinimumSize);
    // The title bar shows the whole caption beside its icon and buttons.
    frame->addStrut(std::max(240, fontMetrics().horizontalAdvance(caption) * 9 / 8 + 100));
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
    connect(Ok, &QPushButton::clicked, this, [this] {
        if (!LacksNumber(*this))
            accept();
    });
    connect(Cancel, &QPushButton::clicked, this, &QDialog::reject);
}

// Collects the controls that Tab reaches, in the order of the layouts. The parts of a widget without a layout
// keep their own order.
static void CollectTabStops(QLayoutItem& item, QWidgetList& stops)
{
    QWidget* const widget = item.widget();
    if (auto* const tabs = qobject_cast<QTabWidget*>(widget)) {
        stops << tabs->tabBar();
        for (int i = 0; i < tabs->count(); ++i) {
            QWidgetItem page(tabs->widget(i));
            CollectTabStops(page, stops);
        }
    } else if (widget && widget->focusPolicy() & Qt::TabFocus)
        stops << widget;
    else if (auto* const area = qobject_cast<QScrollArea*>(widget)) {
        QWidgetItem page(area->widget());
        CollectTabStops(page, stops);
    } else if (QLayout* const layout = widget ? widget->layout() : item.layout())
        for (int i = 0; i < layout->count(); ++i)
            CollectTabStops(*layout->itemAt(i), stops);
    else if (widget)
        for (QWidget* part : widget->findChildren<QWidget*>())
            if (part->focusPolicy() & Qt::TabFocus && part->window() == widget->window())
                stops << part;
}

// Of the controls with the lowest rank, the first one gets the focus.
static int FocusRank(const QWidget* stop)
{
    const auto* radio = qobject_cast<const QRadioButton*>(stop);
    const auto* button = qobject_cast<const QPushButton*>(stop);
    if (!stop->isEnabled() || !stop->isVisibleTo(stop->window()) || (radio && !radio->isChecked()) ||
        qobject_cast<const QSlider*>(stop) || qobject_cast<const QScrollArea*>(stop) ||
        qobject_cast<const QTabBar*>(stop))
        return 4;
    if (button || qobject_cast<const QToolButton*>(stop))
        return button && button->isDefault() ? 2 : 3;
    return qobject_cast<const QComboBox*>(stop) ? 1 : 0;
}

void TDialog::showEvent(QShowEvent* event)
{
    if (event->spontaneous()) // back from another desktop
        return;
    for (QPushButton* button : findChildren<QPushButton*>())
        if (button != Ok && button != Cancel && button->window() == this)
            button->setAutoDefault(false);
    QWidgetList stops;
    CollectTabStops(*layout(), stops);
    for (int i = 1; i < stops.size(); ++i)
        setTabOrder(stops[i - 1], stops[i]);
    if (!focusWidget())
        std::ranges::min(stops, {}, FocusRank)->setFocus(Qt::TabFocusReason);
    if (auto* const spin = qobject_cast<QAbstractSpinBox*>(focusWidget()))
        spin->selectAll();
    else if (auto* const edit = qobject_cast<QLineEdit*>(focusWidget()))
        edit->selectAll();
    QDialog::showEvent(event);
}
