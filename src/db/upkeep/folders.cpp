#include "db/upkeep/folders.h"

#include "db/cdb.h"
#include "db/formulas/formulas.h"
#include "util/files/paths.h"
#include "util/product.h"
#include "util/text/trim.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <QStandardPaths>

using namespace Qt::StringLiterals;

namespace {

QString StoredFolder(const QString& setting, const QString& defaultName) {
    return FromStoredPath(CDb::Instance().GetDbSetting(
        setting, {.defaultValue = CombinePath(GetDataFolder(), defaultName) + u'/'}));
}

}  // namespace

QString GetBackupFolder() {
    return StoredFolder(u"BackupFolder"_s, u"Backups"_s);
}

QString GetBackupFileName() {
    const QString formula = CDb::Instance().GetDbSetting(
        u"BackupFileFormula"_s, {.defaultValue = u"FORMAT(NOW, 'yyyy-mm-dd') & '.mdb'"_s});
    const QString value = EvaluateFormula(formula, u"tblSettings"_s).value;
    static const QRegularExpression refused(u"[:*?\"<>|]"_s);
    const QString name = CleanFileName(GetFileNameOfPath(value, true).replace(refused, u"_"_s));
    return name.isEmpty() ? QString() : CombinePath(GetBackupFolder(), name);
}

QString GetTemplatesFolder() {
    const QString folder = StoredFolder(u"TemplatesFolder"_s, u"Шаблоны"_s);
    const QString installed =
        QFileInfo(folder).isDir()
            ? QString()
            : QStandardPaths::locate(QStandardPaths::GenericDataLocation,
                                     ProductTitle + u"/Шаблоны"_s, QStandardPaths::LocateDirectory);
    return AddSuffixIfMissing(installed.isEmpty() ? folder : installed, u"/");
}

QString GetDocumentsFolder() {
    return AddSuffixIfMissing(StoredFolder(u"DocumentsFolder"_s, u"Документы"_s), u"/");
}
