/*
 * Tests whether the parent folder of a drive or server path exists here. If not, the message names
 * the path itself, or its folder when it has an extension.
 */
#include "util/files/oldpaths.h"

#include "util/files/paths.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

QString RefuseOldPath(const QString& path) {
    const QString here = FromStoredPath(path);
    if ((!IsDrivePath(here) && !here.startsWith(u"//")) || QFileInfo::exists(GetParentFolder(here)))
        return {};
    return u"Папка \"%1\" записана так, как её называла прежняя система, и на этом компьютере её "
           u"нет. Выберите другую: \"Сервис → Настройки...\"."_s.arg(
               GetFileExtension(here).isEmpty() ? path : GetFolderOfPath(here));
}
