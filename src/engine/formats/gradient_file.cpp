/*
 * Keeps gradients in INI files, one numbered section for each, with a count and a colour and
 * length per stop. Reading goes through the sections in rising order and skips damaged ones. A
 * place therefore counts readable gradients only, while section numbers count the damaged ones
 * too, and the editing functions translate between the two. They load the whole INI, change it and
 * save it, so sections they do not touch are kept.
 */
#include "formats/gradient_file.h"

#include "platform/files.h"
#include "platform/numbers.h"
#include "platform/settings.h"
#include "platform/texts.h"

#include <QFileInfo>

#include <set>

// Lengths are stored as whole numbers of this scale: 0.25 becomes 2500.
constexpr double WholeLength = 10000;

static int StoredLength(const TColorListRcd& stop)
{
    return Round(stop.Length * WholeLength);
}

static QString UserFile()
{
    return FindFile(UserDataPath() + "Colors.ini");
}

// The numbers of the sections, in rising order. The count in the file may be wrong.
static std::vector<int> SectionsIn(const TIni& ini)
{
    // The set sorts by value, so 10 comes after 2, and drops repeats. Names that are no number,
    // such as Application, convert to 0 and are left out.
    std::set<int> numbers;
    for (const QString& name : ini.Sections())
        if (name.toInt() > 0)
            numbers.insert(name.toInt());
    return {numbers.begin(), numbers.end()};
}

// Nothing when the section is damaged: it counts fewer than two stops, or more than it has keys for.
static std::optional<TGradient> GradientIn(const TIni& ini, int number)
{
    const QString section = QString::number(number);
    const auto value = [&](const QString& key) {
        return LenientInt(ini.Value(section, key).value_or(QString()));
    };
    // A stop needs two keys and Count is one more: 3 stops make 7 keys, and 7 / 2 = 3 admits them,
    // while a count of 4 is refused. This also bounds the loop below.
    const int count = value("Count");
    if (count < 2 || count > ini.Keys(section).size() / 2)
        return {};
    TGradient gradient;
    for (int k = 1; k <= count; ++k)
        gradient.push_back(
            {value(QString("Color%1").arg(k)), 0, value(QString("Length%1").arg(k)) / WholeLength});
    return gradient;
}

std::vector<TGradient> ReadGradients(const QString& file)
{
    const TIni ini(file);
    std::vector<TGradient> gradients;
    for (const int section : SectionsIn(ini))
        if (auto gradient = GradientIn(ini, section))
            gradients.push_back(std::move(*gradient));
    return gradients;
}

std::vector<TGradient> ShippedGradients()
{
    // The first file that exists decides, even if it yields no gradients.
    for (const char* folder : {"", "../../", "../"})
        if (const QString file = ProgramPath() + folder + "Colors.ini"; QFile::exists(file))
            return ReadGradients(file);
    return {};
}

std::vector<TGradient> UserGradients()
{
    return ReadGradients(UserFile());
}

std::vector<TGradient> StoredGradients()
{
    std::vector<TGradient> all = ShippedGradients();
    const std::vector<TGradient> own = UserGradients();
    all.insert(all.end(), own.begin(), own.end());
    return all;
}

bool SameGradient(const TGradient& a, const TGradient& b)
{
    return std::ranges::equal(a, b, [&](const TColorListRcd& one, const TColorListRcd& other) {
        // The address tells whether this is the last stop, whose length is ignored. Lengths are
        // compared as stored, so differences lost in rounding do not count.
        return one.Color == other.Color && (&one == &a.back() || StoredLength(one) == StoredLength(other));
    });
}

static bool SaveUserFile(const TIni& ini)
{
    // What could not be read must not be written over.
    const QFileInfo old(UserFile());
    return (!old.exists() || old.isReadable()) && ini.Save();
}

std::optional<int> AddUserGradient(const TGradient& gradient)
{
    const std::vector<TGradient> own = UserGradients();
    for (std::size_t i = 0; i < own.size(); ++i)
        if (SameGradient(own[i], gradient))
            return int(i) + 1;
    TIni ini(UserFile());
    const std::vector<int> sections = SectionsIn(ini);
    // One above the highest number, damaged sections included, so nothing is overwritten: 1, 2 and
    // 5 give 6.
    const QString added = QString::number(sections.empty() ? 1 : sections.back() + 1);
    ini.SetValue("Application", "Count", added);
    ini.SetValue(added, "Count", QString::number(gradient.size()));
    for (int k = 0; const TColorListRcd& stop : gradient) {
        // This line raises k and the next one reuses it, so their order matters.
        ini.SetValue(added, QString("Color%1").arg(++k), QString::number(stop.Color));
        ini.SetValue(added, QString("Length%1").arg(k), QString::number(StoredLength(stop)));
    }
    return SaveUserFile(ini) ? std::optional(-1) : std::nullopt;
}

bool DeleteUserGradient(int place)
{
    TIni ini(UserFile());
    const std::vector<int> sections = SectionsIn(ini);
    // The && lowers place only for readable sections. With sections 1, 2 and 3, of which 2 is
    // damaged, place 2 finds section 3.
    const auto deleted =
        std::ranges::find_if(sections, [&](int section) { return GradientIn(ini, section) && --place == 0; });
    if (deleted == sections.end())
        return false;
    ini.RemoveSection(QString::number(*deleted));
    // Moves the later sections down by one. Rising order matters, because each new name has just
    // been freed: after 2 is deleted, 3 becomes 2, then 4 becomes 3.
    for (auto later = deleted + 1; later != sections.end(); ++later)
        ini.RenameSection(QString::number(*later), QString::number(*later - 1));
    ini.SetValue("Application", "Count", QString::number(sections.back() - 1));
    return SaveUserFile(ini);
}
