/*
 * Builds Qt controls that are ready to be laid out and connected. The helpers for single controls
 * create one under the given parent, which then owns and deletes it, and pass it through Named for
 * its object name and hints. Grouped works on radio buttons that exist already, and NumberIn reads
 * back what was typed into a field.
 */
#pragma once
// Controls under their object names, each made in one call.

#include "ui/digit_edit.h"
#include "ui/spin_edit.h"
#include "ui/track_bar.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>
#include <QRegularExpressionValidator>
#include <QToolButton>

// Returns the control with its own type, so that calls can be chained. Without a hint, tooltip and
// status text are set empty.
template <class T> T* Named(T* control, const QString& name, const QString& hint = {})
{
    control->setObjectName(name);
    control->setToolTip(hint);
    control->setStatusTip(hint);
    return control;
}

inline QLabel* Text(QWidget* parent, const QString& name, const QString& caption)
{
    return Named(new QLabel(caption, parent), name);
}

inline QCheckBox* Check(QWidget* parent, const QString& name, const QString& caption, bool on = false)
{
    auto* box = Named(new QCheckBox(caption, parent), name);
    // Set before a caller can connect to the box, so the starting state runs no handler of the
    // caller.
    box->setChecked(on);
    return box;
}

inline QRadioButton* Radio(QWidget* parent, const QString& name, const QString& caption, bool on = false)
{
    auto* button = Named(new QRadioButton(caption, parent), name);
    button->setChecked(on);
    return button;
}

inline QPushButton* Button(QWidget* parent, const QString& name, const QString& caption)
{
    return Named(new QPushButton(caption, parent), name);
}

// A flat button; a click on it leaves the focus where it is.
inline QToolButton* IconButton(QWidget* parent, const QString& name, const QString& hint, const QIcon& icon,
                               const QSize& size = {20, 20})
{
    auto* button = Named(new QToolButton(parent), name, hint);
    button->setIcon(icon);
    button->setIconSize(size);
    button->setAutoRaise(true);
    button->setFocusPolicy(Qt::NoFocus);
    return button;
}

inline QLineEdit* Edit(QWidget* parent, const QString& name, const QString& text = {})
{
    return Named(new QLineEdit(text, parent), name);
}

// A field that takes digits and decimal points.
inline QLineEdit* NumberEdit(QWidget* parent, const QString& name, const QString& text = {})
{
    auto* const edit = Named(new TDigitEdit(text, parent), name);
    // The pattern also lets an empty text or "1.2.3" through, so the text still has to be checked
    // when it is read, as NumberIn does.
    edit->setValidator(new QRegularExpressionValidator(QRegularExpression("[0-9.]*"), edit));
    return edit;
}

// Nothing when the text is no number.
inline std::optional<double> NumberIn(const QLineEdit* field)
{
    bool valid = false;
    const double number = field->text().toDouble(&valid);
    return valid ? std::optional(number) : std::nullopt;
}

inline TSpinEdit* Spin(QWidget* parent, const QString& name, int min, int max, int value)
{
    return Named(new TSpinEdit(parent, min, max, value), name);
}

inline TTrackBar* Track(QWidget* parent, const QString& name, int min, int max, int value)
{
    return Named(new TTrackBar(parent, min, max, value), name);
}

inline QComboBox* List(QWidget* parent, const QString& name, const QStringList& items, int index = 0)
{
    auto* list = Named(new QComboBox(parent), name);
    list->addItems(items);
    list->setCurrentIndex(index);
    return list;
}

// Makes radio buttons one choice, apart from the others of their parent. checkedId() counts from 0.
inline QButtonGroup* Grouped(std::initializer_list<QAbstractButton*> buttons, int checked)
{
    // The first button owns the group, so the list must not be empty.
    auto* group = new QButtonGroup(*buttons.begin());
    // The size before each addition becomes the id, so three buttons get 0, 1 and 2.
    for (QAbstractButton* button : buttons)
        group->addButton(button, int(group->buttons().size()));
    // The index must be one of these ids, since button() returns null for others.
    group->button(checked)->setChecked(true);
    return group;
}
