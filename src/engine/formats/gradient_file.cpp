#include "formats/gradient_file.h"

#include "platform/files.h"
#include "platform/numbers.h"
#include "platform/settings.h"
#include "platform/texts.h"

#include <QFileInfo>

constexpr double WholeLength = 10000;

static int StoredLength(const TColorListRcd& stop)
{
    return Round(stop.Length * WholeLength);
}

static QString UserFile()
{
    return FindFile(UserDataPath() + "Colors.ini");
}

std::vector<TGradient> ReadGradients(const QString& file)
{
    const TIni ini(file);
    const auto number = [&](const QString& section, const QString& key) {
        return LenientInt(ini.Value(section, key).value_or(QString()));
    };
    // A file that counts more gradients and stops than it has bytes is damaged.
    qint64 room = QFileInfo(file).size();
    const auto count = [&](const QString& section) {
        const int entries = std::max(0, number(section, "Count"));
        room -= entries;
        return room < 0 ? 0 : entries;
    };
    std::vector<TGradient> gradients(count("Application"));
    for (std::size_t i = 0; i < gradients.size(); ++i) {
        const QString section = QString::number(i + 1);
        gradients[i].resize(count(section));
        for (std::size_t k = 0; k < gradients[i].size(); ++k) {
            const QString stop = QString::number(k + 1);
            gradients[i][k] = {number(section, "Color" + stop), 0,
                               number(section, "Length" + stop) / WholeLength};
        }
    }
    return room < 0 ? std::vector<TGradient>() : gradients;
}

std::vector<TGradient> ShippedGradients()
{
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
        return one.Color == other.Color && (&one == &a.back() || StoredLength(one) == StoredLength(other));
    });
}

static bool WriteUserGradients(const std::vector<TGradient>& gradients)
{
    // What could not be read must not be written over.
    if (const QFileInfo old(UserFile()); old.exists() && !old.isReadable())
        return false;
    QString text = QString("[Application]\nCount=%1\n").arg(gradients.size());
    for (int section = 0; const TGradient& gradient : gradients) {
        text += QString("[%1]\nCount=%2\n").arg(++section).arg(gradient.size());
        for (int k = 0; const TColorListRcd& stop : gradient)
            text += QString("Color%1=%2\nLength%1=%3\n").arg(++k).arg(stop.Color).arg(StoredLength(stop));
    }
    return ReplaceFile(UserFile(), text.toLatin1());
}

std::optional<int> AddUserGradient(const TGradient& gradient)
{
    std::vector<TGradient> own = UserGradients();
    for (std::size_t i = 0; i < own.size(); ++i)
        if (SameGradient(own[i], gradient))
            return int(i) + 1;
    own.push_back(gradient);
    return WriteUserGradients(own) ? std::optional(-1) : std::nullopt;
}

bool DeleteUserGradient(int section)
{
    std::vector<TGradient> own = UserGradients();
    if (section < 1 || section > std::ssize(own))
        return false;
    own.erase(own.begin() + (section - 1));
    return WriteUserGradients(own);
}
