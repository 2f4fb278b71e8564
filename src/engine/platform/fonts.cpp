/*
 * Turns the program's font descriptions into Qt fonts and tells which names can be offered. FontOf
 * takes its family from FontFamily, which prefers an installed family, then the table of
 * substitutes, then Sans. The other functions combine the same table with the list of installed
 * families, which is read once.
 */
#include "platform/fonts.h"

#include "platform/numbers.h"

#include <QCoreApplication>
#include <QFontDatabase>

#include <algorithm>

namespace
{
// Where a family has no bold face, Qt thickens its letters, but none of 64 pixels or more unless told to.
void ThickenLargeLetters()
{
    qputenv("QT_NO_SYNTHESIZED_BOLD_LIMIT", "1");
}
// Qt calls the function while the application object is being constructed, ahead of any drawing.
Q_COREAPP_STARTUP_FUNCTION(ThickenLargeLetters)

const QString Sans = QStringLiteral("Noto Sans CJK SC"), Serif = QStringLiteral("Noto Serif CJK SC");

struct TSubstitute
{
    QString name, family;
    bool listed; // offered in font lists
};

const std::vector<TSubstitute>& Substitutes()
{
    static const QString kai = QStringLiteral("AR PL UKai CN"), round = QStringLiteral("WenQuanYi Micro Hei");
    static const std::vector<TSubstitute> table = {
        {"宋体", Serif, true},
        {"黑体", Sans, true},
        {"楷体", kai, true},
        {"幼圆", round, true},
        {"新宋体", Serif, false},
        {"SimSun", Serif, false},
        {"NSimSun", Serif, false},
        {"SimHei", Sans, false},
        {"仿宋", Serif, false},
        {"仿宋_GB2312", Serif, false},
        {"FangSong", Serif, false},
        {"楷体_GB2312", kai, false},
        {"KaiTi", kai, false},
        {"YouYuan", round, false},
        {"Arial", Sans, false},
        {"Times New Roman", Serif, false},
        {"MS Sans Serif", Sans, false},
        {"MS Shell Dlg", Sans, false},
        {"System", Sans, false},
        {"Tahoma", Sans, false},
    };
    return table;
}

bool Same(const QString& a, const QString& b)
{
    return a.compare(b, Qt::CaseInsensitive) == 0;
}

// The list is kept, since a text dialog asks for it with each letter that it draws.
const QStringList& Families()
{
    // Read at the first call, which needs a running GUI application. Fonts installed later are not
    // seen until the next start.
    static const QStringList families = QFontDatabase::families();
    return families;
}
}

QStringList FontNames()
{
    QStringList names = Families();
    for (const auto& substitute : Substitutes())
        if (substitute.listed && !names.contains(substitute.name, Qt::CaseInsensitive))
            names << substitute.name;
    names.sort(Qt::CaseInsensitive);
    return names;
}

bool FontInstalled(const QString& name)
{
    return Families().contains(name, Qt::CaseInsensitive) ||
           std::any_of(Substitutes().begin(), Substitutes().end(),
                       [&](auto& one) { return Same(one.name, name) && Families().contains(one.family); });
}

QString FontFamily(const QString& name)
{
    if (Families().contains(name, Qt::CaseInsensitive))
        return name;
    for (const auto& substitute : Substitutes())
        if (Same(substitute.name, name))
            return substitute.family;
    return Sans;
}

QFont FontOf(const TFont& font)
{
    QFont result(FontFamily(font.Name));
    // A negative size is a height in pixels, a positive one is in points at 96 dots per inch: -20
    // gives 20 pixels and 12 gives 16. Qt does not accept a pixel size of 0, hence the minimum of
    // 1.
    result.setPixelSize(std::max(1, font.Size < 0 ? -font.Size : Round(font.Size * 96 / 72.0)));
    result.setBold(font.Style & fsBold);
    result.setItalic(font.Style & fsItalic);
    result.setUnderline(font.Style & fsUnderline);
    result.setStrikeOut(font.Style & fsStrikeOut);
    // Letters are smoothed in grey only, as TextOut reads a single coverage value for each pixel.
    result.setStyleStrategy(QFont::StyleStrategy(QFont::PreferAntialias | QFont::NoSubpixelAntialias));
    return result;
}
