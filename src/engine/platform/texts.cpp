/*
 * Turns numbers into text and back, and converts between QString and the bytes of GBK or UTF-8
 * files. ReadInt reads as far as it can and reports whether that was the whole text: StrictInt
 * throws if it was not, while LenientInt takes what was read. Both NumberText functions go through
 * Decimal, which rounds on decimal digits and not on the binary value.
 */
#include "platform/texts.h"

#include <QStringDecoder>
#include <QStringEncoder>

#include <cmath>
#include <limits>

namespace
{
struct TReading
{
    int value = 0;
    bool whole = false; // the number takes up the whole text
};

int DigitOf(QChar c)
{
    const char digit = c.toLower().toLatin1();
    // 99 is above both bases, so the loop in ReadInt stops at any other character.
    return digit >= '0' && digit <= '9' ? digit - '0' : digit >= 'a' && digit <= 'f' ? digit - 'a' + 10 : 99;
}

TReading ReadInt(const QString& text)
{
    qsizetype i = 0;
    const auto at = [&](const char* characters) {
        return i < text.size() && text[i] != QChar(0) && QLatin1String(characters).contains(text[i]);
    };
    // Blanks are skipped at the start only; "12 " gives 12 but does not count as whole.
    while (at(" "))
        ++i;
    const bool minus = at("-");
    if (at("+-"))
        ++i;
    int base = 10;
    // Hexadecimal begins with $, x or 0x, after the sign: "-$10" is -16.
    if (at("$xX")) {
        base = 16;
        ++i;
    } else if (at("0") && i + 1 < text.size() && text[i + 1].toLower() == 'x') {
        base = 16;
        i += 2;
    }
    // Hexadecimal digits may fill all 32 bits.
    const int64_t limit =
        base == 16 ? std::numeric_limits<uint32_t>::max() : int64_t(std::numeric_limits<int>::max()) + minus;
    // The limit for a decimal number is one higher with a minus, which admits -2147483648.
    // Hexadecimal may go to $FFFFFFFF, which the cast below turns into -1.
    int64_t value = 0;
    const qsizetype first = i;
    for (; i < text.size() && DigitOf(text[i]) < base; ++i) {
        const int64_t next = value * base + DigitOf(text[i]);
        // Stops before the digit that would overflow: "99999999999" gives 999999999 and is not
        // whole.
        if (next > limit)
            break;
        value = next;
    }
    // Without a digit, as in "" or "$", the value is 0 and the text does not count as whole.
    return {static_cast<int>(minus ? -value : value), i > first && i == text.size()};
}

// Rounds to a number of decimals, on the 15 digits that are shown.
QString Decimal(double value, int decimals)
{
    if (!std::isfinite(value) || value == 0)
        return "0";
    // The form is d.dddde+xx with 15 digits. For 12.5 `digits` begins with 0125 and `point` is 3,
    // the number of digits before the decimal point, including the extra zero.
    const QByteArray text = QByteArray::number(std::fabs(value), 'e', 14);
    QByteArray digits = "0" + text.left(1) + text.mid(2, 14); // room for a carry
    qsizetype point = text.mid(text.indexOf('e') + 1).toInt() + 2;
    // Small numbers need more zeros in front: 0.05 has point 0, gets one zero and then point 1.
    if (point < 1) {
        digits.prepend(1 - point, '0');
        point = 1;
    }
    if (const qsizetype end = point + decimals; end < digits.size()) {
        const bool up = digits[end] >= '5';
        digits.truncate(end);
        // Carries to the left over nines. 9.96 with one decimal is 099 after the cut and becomes
        // 100 with point 2, so 10; the extra zero in front takes the last carry.
        for (qsizetype i = end - 1; up && ++digits[i] > '9'; --i)
            digits[i] = '0';
    }
    // Large numbers have more places than digits: 1e20 is filled up with zeros.
    digits = digits.leftJustified(point, '0');
    while (digits.size() > point && digits.endsWith('0'))
        digits.chop(1);
    if (digits.size() > point)
        digits.insert(point, '.');
    // Leaves one zero before the decimal point, as in 0.5.
    while (digits.size() > 1 && digits[0] == '0' && digits[1] != '.')
        digits.remove(0, 1);
    // A negative number that rounds to nothing is shown as 0, without a minus.
    return QString::fromLatin1(value < 0 && digits != "0" ? "-" + digits : digits);
}
}

QString NumberText(double value)
{
    // Even the smallest double has fewer than 400 decimals here, so nothing is cut off.
    return Decimal(value, 400);
}

QString NumberText(double value, int decimals)
{
    return Decimal(value, decimals);
}

int StrictInt(const QString& text)
{
    const TReading reading = ReadInt(text);
    if (!reading.whole)
        throw TConvertError("“" + text.toStdString() + "”不是有效的整数。");
    return reading.value;
}

double StrictReal(const QString& text)
{
    bool good = false;
    const double value = text.trimmed().toDouble(&good);
    if (!good || !std::isfinite(value))
        throw TConvertError("“" + text.toStdString() + "”不是有效的数值。");
    return value;
}

int LenientInt(const QString& text)
{
    return ReadInt(text).value;
}

QByteArray ToAnsi(const QString& text)
{
    return QStringEncoder("GBK")(text);
}

QByteArray ToAnsi(const QString& text, int maxBytes)
{
    const QByteArray bytes = ToAnsi(text);
    // In GBK a byte above 0x80 at the start of a character means that a second byte follows.
    const auto width = [&](qsizetype i) { return uint8_t(bytes[i]) > 0x80 ? 2 : 1; };
    qsizetype end = 0;
    // Moves by whole characters, so none is cut in half: two characters of two bytes with a limit
    // of 3 leave 2 bytes.
    while (end < bytes.size() && end + width(end) <= maxBytes)
        end += width(end);
    return bytes.left(end);
}

QString FromAnsi(const QByteArray& bytes)
{
    return QStringDecoder("GBK")(bytes);
}

QString DecodeText(const QByteArray& bytes)
{
    // A byte order mark decides first. Without one the bytes are tried as UTF-8, and any error
    // there makes them GBK.
    if (const auto marked = QStringConverter::encodingForData(bytes))
        return QStringDecoder(*marked)(bytes);
    // Stateless: an incomplete character at the end is an error.
    QStringDecoder utf8(QStringConverter::Utf8, QStringConverter::Flag::Stateless);
    const QString text = utf8(bytes);
    return utf8.hasError() ? FromAnsi(bytes) : text;
}
