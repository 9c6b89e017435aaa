#include "grid/columns/configfiles.h"

#include "util/machine/regstore.h"

#include <QStringList>

using namespace Qt::StringLiterals;

void AddRecentConfigFile(const QString& key, const QString& path) {
    QStringList files = GetRegSetting(key).split(u'~', Qt::SkipEmptyParts);
    files.removeAll(path);
    files.prepend(path);
    SaveRegSetting(key, files.mid(0, 5).join(u'~'));
}
