#pragma once
// Converts texts to and from numbers and the old 8-bit encoding (code page 936).

#include <QByteArray>
#include <QString>

#include <stdexcept>

// Thrown by the strict conversions; what() is UTF-8.
struct TConvertError : std::runtime_error
{
    using std::runtime_error::runtime_error;
};

// 15 significant digits, ".", no trailing zeros, no exponent.
QString NumberText(double value);
// At most so many decimals: the patterns "0.#", "0.##" and "0.###". Halves go away from zero.
QString NumberText(double value, int decimals);

// The whole text must be a number. Blanks before it and the hexadecimal signs "$", "x" and "0x" are accepted.
int StrictInt(const QString& text);
double StrictReal(const QString& text);
// The number that the leading digits give: "12abc" is 12, "" is 0, "$1F" is 31.
int LenientInt(const QString& text);

// Characters that the code page lacks become "?".
QByteArray ToAnsi(const QString& text);
// At most maxBytes. A character that does not fit whole is left out.
QByteArray ToAnsi(const QString& text, int maxBytes);
QString FromAnsi(const QByteArray& bytes);

// A text file's content by its byte-order mark, else as UTF-8 when it is valid, else as code page 936.
QString DecodeText(const QByteArray& bytes);
