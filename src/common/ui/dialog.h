#pragma once
// The frame of the dialogs: their controls above, OK and Cancel below. Run it with ShowDialog.

#include "ui/controls.h"
#include "ui/message.h"

#include <QScrollArea>
#include <QVBoxLayout>

class TDialog : public QDialog
{
    Q_OBJECT
public:
    TDialog(QWidget* parent, const QString& caption);

protected:
    // Enter presses OK, the Tab key follows the layout, and the first field is selected unless the dialog has
    // chosen another control.
    void showEvent(QShowEvent* event) override;

    QVBoxLayout* Body;    // takes the dialog's controls
    QHBoxLayout* Buttons; // further buttons go to its left end
    QPushButton *Ok, *Cancel;
};

inline QHBoxLayout* InRow(std::initializer_list<QWidget*> widgets)
{
    auto* row = new QHBoxLayout;
    for (QWidget* widget : widgets)
        row->addWidget(widget);
    return row;
}

// The picture fills the area and scrolls when it is larger.
inline QScrollArea* Scrolling(QLabel* picture, Qt::Alignment alignment = Qt::AlignCenter)
{
    auto* area = new QScrollArea(picture->parentWidget());
    picture->setAlignment(alignment);
    area->setWidget(picture);
    area->setWidgetResizable(true);
    return area;
}
