#pragma once

#include <QLineEdit>

// A field for digits. It has no input method, which would make words of hexadecimal digits and "。" of a
// point.
class TDigitEdit : public QLineEdit
{
public:
    using QLineEdit::QLineEdit;

    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override
    {
        return query == Qt::ImEnabled ? QVariant(false) : QLineEdit::inputMethodQuery(query);
    }
};
