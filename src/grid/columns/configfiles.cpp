/*
 * Keeps short lists of recently used files as single settings, with the paths joined by "~".
 */
#include "grid/columns/configfiles.h"

#include "util/files/paths.h"
#include "util/machine/regstore.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace {

constexpr int mostFiles = 5;

}  // namespace

void AddRecentConfigFile(const QString& key, const QString& path) {
    QStringList files = GetRegSetting(key).split(u'~', Qt::SkipEmptyParts);
    // Removing the path first prevents a duplicate: adding C to "A~B~C" gives "C~A~B".
    files.removeAll(path);
    files.prepend(path);
    SaveRegSetting(key, files.mid(0, mostFiles).join(u'~'));
}

QStringList GetRecentConfigFiles(const QString& key) {
    // The list is cut before the files are tested, so a missing file shortens the result. The
    // stored list keeps it.
    QStringList files = GetRegSetting(key).split(u'~', Qt::SkipEmptyParts).mid(0, mostFiles);
    files.removeIf([](const QString& path) { return !QFileInfo(FromStoredPath(path)).isFile(); });
    return files;
}
