#pragma once
// Settings shared by both programs, and INI files. Nothing is kept between two calls.

#include <QMap>
#include <QString>
#include <QStringList>

#include <optional>
#include <stdexcept>

struct TSettingsError : std::runtime_error
{
    using std::runtime_error::runtime_error;
};

// The programs' own settings, by section and name. An empty text counts as missing.
QString RegReadStr(const QString& section, const QString& name, const QString& defaultValue);
int RegReadInt(const QString& section, const QString& name, int defaultValue); // throws TConvertError
// Writing throws TSettingsError when it fails.
void RegWriteStr(const QString& section, const QString& name, const QString& value);
void RegWriteInt(const QString& section, const QString& name, int value);
void RegWriteValues(const QString& section,
                    const QMap<QString, QString>& values); // writes the file only once
void RegDelValue(const QString& section, const QString& name);

// Read and write a number without throwing: an unreadable value gives the default, a failed write false.
int Setting(const QString& section, const QString& name, int otherwise);
bool SetSetting(const QString& section, const QString& name, int value);

// The whole store: keys under a root, each with named texts.
enum class TRoot
{
    User,
    Classes,
    Machine
};
std::optional<QString> ReadSetting(TRoot root, const QString& key, const QString& name);
void WriteSetting(TRoot root, const QString& key, const QString& name, const QString& value);
void DeleteSetting(TRoot root, const QString& key, const QString& name);

// One value of an INI file. A missing file or key gives the default, an empty value an empty text or 0.
QString IniReadStr(const QString& section, const QString& key, const QString& defaultValue,
                   const QString& file);
int IniReadInt(const QString& section, const QString& key, int defaultValue, const QString& file);
bool IniWriteStr(const QString& section, const QString& key, const QString& value, const QString& file);
bool IniWriteInt(const QString& section, const QString& key, int value, const QString& file);

// A whole INI file, for many values at once. Names are found in any letter case and listed as written.
class TIni
{
public:
    explicit TIni(const QString& file);

    QStringList Sections() const;
    QStringList Keys(const QString& section) const;
    std::optional<QString> Value(const QString& section, const QString& key) const;
    void SetValue(const QString& section, const QString& key, const QString& value);
    void RenameSection(const QString& section, const QString& name);
    void RemoveSection(const QString& section);
    bool Save() const;

private:
    QString file;
    QStringList lines;
    QString lineEnd = "\n";
    bool ansi = false;

    // The first line after the section's head and the line after its last; -1 without the section.
    std::pair<qsizetype, qsizetype> Range(const QString& section) const;
};
