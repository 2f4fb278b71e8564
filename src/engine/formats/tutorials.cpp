/*
 * Reads and writes the tutorial list as one scrambled block: a signature, a 16-bit count, then
 * records of fixed size with two texts each. The key is worked out from a phrase at compile time,
 * and XOR undoes itself, so both directions share UnscrambleTips. Reading must unscramble before
 * it can check the signature, and writing scrambles last.
 */
#include "formats/tutorials.h"

#include <QtEndian>

#include <array>
#include <string_view>

namespace
{
// The head is the 6 signature bytes and the 2-byte count. A record is two texts of 256 two-byte
// units, so 1024 bytes.
constexpr int HeadBytes = 8, TextUnits = 256, RecordBytes = 4 * TextUnits, SmallestFile = 100;
constexpr QByteArrayView Signature("TIPS\x00\x01", 6); // with version 256

// The key hides the texts from a glance and protects nothing. Every file depends on these two values.
constexpr std::string_view Phrase = "KorvaneTips";
constexpr uint8_t Table(int row, int x)
{
    return uint8_t(uint32_t(row * 257 + x + 1) * 2654435761u >> 24);
}

constexpr std::array<uint8_t, 256> BuildTipsKey()
{
    constexpr int n = Phrase.size();
    uint8_t state[13] = {0, Phrase[0]};
    int sum = 0, digits = 0;
    for (const uint8_t c : Phrase) {
        state[0] ^= Table(0, c);
        // Each step halves what came before, so the result depends on the order of the characters,
        // unlike the sums and XORs.
        state[1] = uint8_t((state[1] + c) / 2);
        state[2] ^= c;
        for (int row = 1; row <= 5; ++row)
            state[7 + row] ^= Table(row, c);
        sum += c;
        digits += c % 10;
    }
    state[3] = n;
    state[4] = uint8_t(sum / n);
    state[5] = uint8_t(sum / 256);
    state[6] = uint8_t(sum % 256);
    state[7] = uint8_t(digits % 255);
    std::array<uint8_t, 256> key{};
    for (int i = 0; i < 256; ++i) {
        // The phrase has 11 characters and a zero follows each pass through its first 10. For i =
        // 10 the place is 0, so c is 0, and the round is 1. For i = 65 the round is 6, which takes
        // table row 1.
        const int place = (i + 1) % n, round = (i + 1) / n;
        const uint8_t c = place == 0 ? 0 : Phrase[place - 1];
        key[i] = uint8_t(c ^ Table(round <= 5 ? round : round % 5, c) ^ state[i % 13] ^ i);
    }
    return key;
}

// The same operation scrambles.
QByteArray UnscrambleTips(QByteArray bytes)
{
    static constexpr auto key = BuildTipsKey();
    for (qsizetype i = 0; i < bytes.size(); ++i)
        bytes[i] = char(bytes[i] ^ key[i % 256]);
    return bytes;
}

// Stops at a zero unit, after 256 units or at the end of the file, so a start beyond the end gives
// an empty text.
QString TextAt(const QByteArray& file, qsizetype at)
{
    QString text;
    for (; text.size() < TextUnits && at + 2 <= file.size() && (file[at] || file[at + 1]); at += 2)
        text += QChar(qFromLittleEndian<quint16>(file.data() + at));
    return text;
}

void Append(QByteArray& file, quint16 unit)
{
    file.append(char(unit)).append(char(unit >> 8));
}
}

std::vector<TTutorial> ReadTutorials(QByteArray file)
{
    file = UnscrambleTips(std::move(file));
    if (file.size() < SmallestFile || !file.startsWith(Signature))
        return {};
    std::vector<TTutorial> tutorials(qFromLittleEndian<quint16>(file.data() + Signature.size()));
    qsizetype at = HeadBytes;
    for (TTutorial& tutorial : tutorials) {
        tutorial = {TextAt(file, at), TextAt(file, at + RecordBytes / 2)};
        at += RecordBytes;
    }
    return tutorials;
}

QByteArray WriteTutorials(const std::vector<TTutorial>& tutorials)
{
    QByteArray file = Signature.toByteArray();
    Append(file, quint16(tutorials.size()));
    // Padding with zeros and cutting at 256 units keeps each record at 1024 bytes, which
    // ReadTutorials relies on to step through them.
    for (const TTutorial& tutorial : tutorials)
        for (const QString& text : {tutorial.Title, tutorial.Address})
            for (const QChar unit : text.leftJustified(TextUnits, QChar(0), true))
                Append(file, unit.unicode());
    return UnscrambleTips(std::move(file));
}
