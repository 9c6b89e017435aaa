#include "util/machine/regstore.h"

#include "util/files/fileerror.h"
#include "util/files/filereplacement.h"
#include "util/files/operations.h"
#include "util/product.h"

#include <QDir>
#include <QFile>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLockFile>
#include <QStandardPaths>

#include <optional>

using namespace Qt::StringLiterals;

namespace {

QString StoreFolder() {
    return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + u'/' +
           ProductTitle;
}

QString StorePath() {
    return StoreFolder() + u"/settings.json"_s;
}

/// Returns the stored texts by application, section and key, or null when the file exists but can't
/// be read.
std::optional<QJsonObject> ReadStore() {
    QFile file(StorePath());
    if (!file.open(QIODevice::ReadOnly))
        return file.exists() ? std::nullopt : std::optional(QJsonObject());
    QJsonParseError error;
    const QJsonDocument texts = QJsonDocument::fromJson(file.readAll(), &error);
    return error.error == QJsonParseError::NoError ? std::optional(texts.object()) : std::nullopt;
}

QString ApplicationOf(const RegPlace& place) {
    return place.application.isEmpty() ? QString(ApplicationName) : place.application;
}

QString Find(const QJsonObject& store, const QString& key, const RegPlace& place) {
    return store[ApplicationOf(place)][place.section][key].toString();
}

/// An empty value removes the key, since a missing value reads as an empty one.
bool Change(const QString& key, const QString& value, const RegPlace& place) {
    QDir().mkpath(StoreFolder());
    // Other programs of this user may change the file too, so nobody may write between reading and
    // writing.
    QLockFile lock(StorePath() + u".lock"_s);
    if (!lock.tryLock(5000))
        return false;
    std::optional<QJsonObject> store = ReadStore();
    if (!store) {
        // The file can't be read, so it is renamed and kept beside the new one.
        try {
            RenameFile(StorePath(), OutputFile::Own(StorePath() + u".damaged"_s));
        } catch (const FileError&) {
            return false;
        }
        store.emplace();
    }
    if (Find(*store, key, place) == value)
        return true;
    QJsonObject sections = (*store)[ApplicationOf(place)].toObject();
    QJsonObject values = sections[place.section].toObject();
    if (value.isEmpty())
        values.remove(key);
    else
        values[key] = value;
    sections[place.section] = values;
    (*store)[ApplicationOf(place)] = sections;
    try {
        FileReplacement file(OutputFile::Own(StorePath()));
        file.Write(QJsonDocument(*store).toJson());
        file.Commit();
    } catch (const FileError&) {
        return false;
    }
    return true;
}

}  // namespace

QString GetRegSetting(const QString& key, const QString& defaultValue, const RegPlace& place) {
    const QString value = Find(ReadStore().value_or(QJsonObject()), key, place);
    return value.isEmpty() ? defaultValue : value;
}

bool SaveRegSetting(const QString& key, const QString& value, const RegPlace& place) {
    return !key.isEmpty() && Change(key, value, place);
}

bool DeleteRegSetting(const QString& key, const RegPlace& place) {
    return Change(key, {}, place);
}

bool RegSettingExists(const QString& key, const RegPlace& place) {
    return !GetRegSetting(key, {}, place).isEmpty();
}
