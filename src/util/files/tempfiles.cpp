#include "util/files/tempfiles.h"

#include "util/files/paths.h"
#include "util/text/patterns.h"

#include <QDateTime>
#include <QDir>

using namespace Qt::StringLiterals;

void DeleteTempFiles() {
    const QDateTime yesterday = QDateTime::currentDateTime().addDays(-1);
    for (const QFileInfo& file : QDir(GetDataFolder()).entryInfoList(QDir::Files))
        if ((IsLike(file.fileName(), u"temp_*.???") || IsLike(file.fileName(), u"temp_*.????")) &&
            !IsLike(file.fileName(), u"*.mdb") && file.lastModified() <= yesterday)
            QFile::remove(file.filePath());
}
