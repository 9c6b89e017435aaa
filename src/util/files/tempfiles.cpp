/*
 * Hands out temporary files in the data folder and deletes those of this run, along with others at
 * least a day old.
 */
#include "util/files/tempfiles.h"

#include "util/files/fileerror.h"
#include "util/files/filetransfer.h"
#include "util/files/paths.h"
#include "util/text/patterns.h"

#include <QDateTime>
#include <QDir>
#include <QSet>

using namespace Qt::StringLiterals;

namespace {

// Holds full paths, which are compared as text with those of the folder listing.
QSet<QString> filesOfThisRun;

bool IsTempFile(const QString& name) {
    return IsLikeAny(name, false, {u"temp_*.???"_s, u"temp_*.????"_s}) && !IsLike(name, u"*.mdb");
}

}  // namespace

OutputFile TempFile(const QString& name) {
    const QString path = CombinePath(GetDataFolder(), name);
    filesOfThisRun += path;
    return OutputFile::Own(path);
}

void DeleteTempFiles() {
    const QDateTime yesterday = QDateTime::currentDateTime().addDays(-1);
    for (const QFileInfo& file : QDir(GetDataFolder()).entryInfoList(QDir::Files)) {
        // The name decides first: a file from `TempFile` that doesn't match the pattern stays.
        if (!IsTempFile(file.fileName()) ||
            (file.lastModified() > yesterday && !filesOfThisRun.contains(file.filePath())))
            continue;
        // One file that can't be deleted must not keep the others from being deleted.
        try {
            RemoveFromDisk(file.filePath());
        } catch (const FileError&) {
        }
    }
}
