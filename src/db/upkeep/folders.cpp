#include "db/upkeep/folders.h"

#include "db/cdb.h"
#include "db/formulas/formulas.h"
#include "db/opening/serveropening.h"
#include "db/settings/knownsettings.h"
#include "util/files/oldpaths.h"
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
    return FromStoredPath(CDb::Instance().GetDbSetting(setting));
}

}  // namespace

QString GetDefaultFolder(const QString& setting) {
    // The server knows its own folder, and may write to few others.
    if (setting == u"BackupFolder" && CDb::Instance().Con().IsOnServer())
        return {};
    static const QHash<QString, QString> names{{u"BackupFolder"_s, u"Backups"_s},
                                               {u"DocumentsFolder"_s, u"Документы"_s},
                                               {u"TemplatesFolder"_s, u"Шаблоны"_s}};
    return CombinePath(GetDataFolder(), names.value(setting)) + u'/';
}

QString GetBackupFolder() {
    const QString setting = u"BackupFolder"_s;
    if (!IsOnRemoteServer())
        return RefuseStoredBackupFolder().isEmpty() ? StoredFolder(setting)
                                                    : GetDefaultFolder(setting);
    const QString folder = CDb::Instance().GetDbSetting(setting);
    return folder.isEmpty() ? folder
                            : AddSuffixIfMissing(folder, folder.contains(u'\\') ? u"\\" : u"/");
}

QString RefuseStoredBackupFolder() {
    CDb& db = CDb::Instance();
    const QString setting = u"BackupFolder"_s;
    const QString refusal =
        db.Con().IsOnServer() ? QString() : RefuseOldPath(db.GetDbSetting(setting));
    return refusal.isEmpty()
               ? refusal
               : refusal +
                     u"\n\nДо тех пор резервные копии лежат на этом компьютере, в папке "
                     u"\"%1\"."_s.arg(GetDefaultFolder(setting));
}

QString GetBackupFileName() {
    CDb& db = CDb::Instance();
    const QString setting = u"BackupFileFormula"_s;
    const FormulaText formula = db.GetFormulaSetting(setting);
    QString name = BackupNameOf(formula);
    if (name.isEmpty())
        return {};
    // The default formula gives the day alone, and databases often share a folder. The limit leaves
    // room for the day within the longest name that a disk allows.
    constexpr int longestStart = 80;
    const QString database = db.Con().IsOnServer() ? CleanFileName(db.DbName())
                                                   : QFileInfo(db.DbName()).completeBaseName();
    if (formula.Text() == DefaultOfSetting(setting))
        name = database.left(longestStart) + u' ' + name;
    return IsOnRemoteServer() ? GetBackupFolder() + name : CombinePath(GetBackupFolder(), name);
}

QString BackupNameOf(const FormulaText& formula) {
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
