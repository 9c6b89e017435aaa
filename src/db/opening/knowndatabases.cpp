/*
 * Remembers which databases were used on this machine, in two places: a profile, where one is set,
 * and the program's own settings. RememberDatabase writes both, and GetDatabasePath asks the
 * profile first, then the setting, then falls back to the demonstration. The list of used paths is
 * one setting with a path on each line, read afresh at each call.
 */
#include "db/opening/knowndatabases.h"

#include "db/host.h"
#include "util/files/paths.h"
#include "util/files/profile.h"
#include "util/machine/regstore.h"
#include "util/messages.h"

#include <QFileInfo>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

const QString profileSection = u"General"_s;
const QString profileKey = u"База данных"_s;

QStringList KnownPaths() {
    // A path can hold any character but this one.
    return GetRegSetting(u"DbList"_s).split(u'\n', Qt::SkipEmptyParts);
}

}  // namespace

QString GetDatabasePath() {
    Host& host = Host::Installed();
    const QString inProfile =
        FindDataFile(GetProfileString(host.ProfilePath(), profileSection, profileKey));
    if (!inProfile.isEmpty())
        return inProfile;
    // It may be missing: whoever opens it tells the user.
    const QString last = FromStoredPath(GetRegSetting(u"Db"_s));
    return IsAbsoluteFilePath(last) ? last : GetDemoDatabasePath();
}

QString GetDemoDatabasePath() {
    return CombinePath(GetDataFolder(), u"DemoDatabase.mdb"_s);
}

QStringList GetDbList() {
    QStringList paths = KnownPaths();
    // Only the returned copy loses the missing files; the stored list keeps them.
    paths.removeIf([](const QString& path) { return !QFileInfo(path).isFile(); });
    return paths;
}

void RememberDatabase(const QString& path) {
    Host& host = Host::Installed();
    // The warning needs three things: a profile is set, writing to it failed, and it doesn't lead
    // to this database already. A profile that can't be written but names the same file is
    // therefore no cause for a message.
    if (!host.ProfilePath().isEmpty() &&
        !SaveProfileString(host.ProfilePath(), profileSection, profileKey, path) &&
        FindDataFile(GetProfileString(host.ProfilePath(), profileSection, profileKey)) != path)
        Messages::Installed().ShowMessage(
            u"Не удалось записать путь к базе данных в профиль \"%1\"."_s.arg(host.ProfilePath()),
            Messages::Icon::Warning);
    SaveRegSetting(u"Db"_s, path);
    // Those that can't be found now may lie on a share that returns.
    QStringList paths = KnownPaths();
    // Removing the path before it is put in front keeps it from being listed twice: with A, B, C
    // stored, opening C gives C, A, B.
    paths.removeAll(path);
    paths.prepend(path);
    SaveRegSetting(u"DbList"_s, paths.join(u'\n'));
}
