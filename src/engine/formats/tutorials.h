#pragma once
// tips.dat: the list of tutorials, stored scrambled.

#include <QByteArray>
#include <QString>

#include <vector>

// Each text holds at most 256 UTF-16 units.
struct TTutorial
{
    QString Title;
    QString Address; // on the web, or a shipped page such as "Help/crop.htm"
    friend bool operator==(const TTutorial&, const TTutorial&) = default;
};

// None for a damaged header; records that a short file lacks are empty.
std::vector<TTutorial> ReadTutorials(QByteArray file);
QByteArray WriteTutorials(const std::vector<TTutorial>& tutorials);
