/*
 * Keeps settings as texts in one JSON file, nested as root, key and name. Each read parses the
 * file anew, so it sees what another program has written. Each change passes through ChangeKey to
 * ChangeStore, which locks, reads, changes and replaces the whole file. The Reg functions work on
 * the user's root under a fixed key prefix, and Setting and SetSetting wrap them for callers that
 * want no exceptions.
 */
#include "platform/settings.h"

#include "platform/files.h"
#include "platform/texts.h"

#include <QFile>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLockFile>
#include <QStandardPaths>

#include <functional>

namespace
{
QString StoreFolder()
{
    return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/kvimage/";
}

QString NameOf(TRoot root)
{
    return root == TRoot::User ? "user" : root == TRoot::Classes ? "classes" : "machine";
}

QJsonObject ReadStore()
{
    QFile file(StoreFolder() + "settings.json");
    // A missing file or one that is not valid JSON gives an empty object, so every setting then
    // counts as missing.
    return file.open(QIODevice::ReadOnly) ? QJsonDocument::fromJson(file.readAll()).object() : QJsonObject();
}

// Changes the keys of one root. Two programs may do so at the same time.
void ChangeStore(TRoot root, const std::function<void(QJsonObject& keys)>& change)
{
    const QString folder = StoreFolder(), name = NameOf(root);
    QDir().mkpath(folder);
    QLockFile lock(folder + "settings.lock");
    // Waits up to five seconds for the other program. The lock is released when `lock` goes out of
    // scope, also after an exception.
    if (!lock.tryLock(5000))
        throw TSettingsError("无法保存设置。");
    // The store must be read under the lock. Read earlier, it could miss a change by the other
    // program, and writing it back would undo that change.
    QJsonObject store = ReadStore(), keys = store[name].toObject();
    change(keys);
    // Without a difference the file is left alone, for example when a value is set to what it
    // already is.
    if (keys == store[name].toObject())
        return;
    store[name] = keys;
    if (!ReplaceFile(folder + "settings.json", QJsonDocument(store).toJson()))
        throw TSettingsError("无法保存设置。");
}

QString PlainKey(const QString& key)
{
    return key.split('\\', Qt::SkipEmptyParts).join('\\');
}

// Changes the values of one key, which is made when it is missing.
void ChangeKey(TRoot root, const QString& key, const std::function<void(QJsonObject& values)>& change)
{
    ChangeStore(root, [&](QJsonObject& keys) {
        // toObject returns a copy, so the changed values have to be put back below.
        QJsonObject values = keys[PlainKey(key)].toObject();
        change(values);
        keys[PlainKey(key)] = values;
    });
}

QString SectionKey(const QString& section)
{
    return "Software\\Korvane图像处理系统\\" + section;
}
}

std::optional<QString> ReadSetting(TRoot root, const QString& key, const QString& name)
{
    const QJsonValue value = ReadStore()[NameOf(root)][PlainKey(key)][name];
    // Undefined comes out when the root, the key or the name is missing.
    if (value.isUndefined())
        return {};
    // A number or an object in the file is an error here, not a missing value.
    if (!value.isString())
        throw TSettingsError("设置“" + name.toStdString() + "”的类型不正确。");
    return value.toString();
}

void WriteSetting(TRoot root, const QString& key, const QString& name, const QString& value)
{
    ChangeKey(root, key, [&](QJsonObject& values) { values[name] = value; });
}

void DeleteSetting(TRoot root, const QString& key, const QString& name)
{
    ChangeKey(root, key, [&](QJsonObject& values) { values.remove(name); });
}

QString RegReadStr(const QString& section, const QString& name, const QString& defaultValue)
{
    const QString value = ReadSetting(TRoot::User, SectionKey(section), name).value_or(QString());
    return value.isEmpty() ? defaultValue : value;
}

int RegReadInt(const QString& section, const QString& name, int defaultValue)
{
    // The empty default stands for a missing value, so the number is parsed only when there is a
    // text. Text that is no whole number makes StrictInt throw.
    const QString value = RegReadStr(section, name, {});
    return value.isEmpty() ? defaultValue : StrictInt(value);
}

void RegWriteStr(const QString& section, const QString& name, const QString& value)
{
    WriteSetting(TRoot::User, SectionKey(section), name, value);
}

void RegWriteInt(const QString& section, const QString& name, int value)
{
    RegWriteStr(section, name, QString::number(value));
}

int Setting(const QString& section, const QString& name, int otherwise)
{
    try {
        // A stored value that is no text throws TSettingsError, a runtime_error, and so ends in
        // the default.
        return RegReadInt(section, name, otherwise);
    } catch (const std::runtime_error&) {
        return otherwise;
    }
}

bool SetSetting(const QString& section, const QString& name, int value)
{
    try {
        RegWriteInt(section, name, value);
        return true;
    } catch (const TSettingsError&) {
        return false;
    }
}

void RegWriteValues(const QString& section, const QMap<QString, QString>& values)
{
    // All values go in under one lock and one write. Names that the map does not have keep their
    // values.
    ChangeKey(TRoot::User, SectionKey(section), [&](QJsonObject& stored) {
        for (auto value = values.begin(); value != values.end(); ++value)
            stored[value.key()] = value.value();
    });
}

void RegDelValue(const QString& section, const QString& name)
{
    DeleteSetting(TRoot::User, SectionKey(section), name);
}
