#include "db/upkeep/folders.h"

#include "db/cdb.h"
#include "db/formulas/formulas.h"
#include "util/files/paths.h"
#include "util/product.h"
#include "util/text/trim.h"

#include <QFileInfo>
#include <QHash>
#include <QRegularExpression>
#include <QStandardPaths>

using namespace Qt::StringLiterals;

namespace {

QString StoredFolder(const QString& setting) {
    return FromStoredPath(
        CDb::Instance().GetDbSetting(setting, {.defaultValue = GetDefaultFolder(setting)}));
}

}  // namespace

QString GetDefaultFolder(const QString& setting) {
    static const QHash<QString, QString> names{{u"BackupFolder"_s, u"Backups"_s},
                                               {u"DocumentsFolder"_s, u"Документы"_s},
                                               {u"TemplatesFolder"_s, u"Шаблоны"_s}};
    return CombinePath(GetDataFolder(), names.value(setting)) + u'/';
}

QString GetBackupFolder() {
    return StoredFolder(u"BackupFolder"_s);
}

QString GetBackupFileName() {
    const QString name = BackupNameOf(CDb::Instance().GetDbSetting(
        u"BackupFileFormula"_s, {.defaultValue = u"FORMAT(NOW, 'yyyy-mm-dd') & '.mdb'"_s}));
    return name.isEmpty() ? QString() : CombinePath(GetBackupFolder(), name);
}

QString BackupNameOf(const QString& formula) {
    const QString value = EvaluateFormula(formula, u"tblSettings"_s).value;
    static const QRegularExpression refused(u"[:*?\"<>|]"_s);
    return CleanFileName(GetFileNameOfPath(value, true).replace(refused, u"_"_s));
}

QString GetTemplatesFolder() {
    const QString folder = StoredFolder(u"TemplatesFolder"_s);
    const QString installed =
        QFileInfo(folder).isDir()
            ? QString()
            : QStandardPaths::locate(QStandardPaths::GenericDataLocation,
                                     ProductTitle + u"/Шаблоны"_s, QStandardPaths::LocateDirectory);
    return AddSuffixIfMissing(installed.isEmpty() ? folder : installed, u"/");
}

QString GetDocumentsFolder() {
    return AddSuffixIfMissing(StoredFolder(u"DocumentsFolder"_s), u"/");
}
