/*
 * Builds the texts of SQL Server's backup and restore statements, with the database name and the
 * path quoted for their places.
 */
#include "sql/server/backuptexts.h"

#include "sql/server/sending.h"

using namespace Qt::StringLiterals;

namespace {

// A closing bracket inside the name is doubled, so "a]b" becomes [a]]b].
QString Identifier(QString name) {
    return u'[' + name.replace(u']', u"]]"_s) + u']';
}

}  // namespace

QString BackupDatabaseSql(const QString& database, const QString& file) {
    // The server takes at most 128 characters as the name of a backup.
    const QString name = (u"Full Backup of "_s + database).left(128);
    // One `arg` call fills all places at once, so a "%2" in a database name stays as it is.
    return u"BACKUP DATABASE %1 TO DISK = %2 WITH FORMAT, MEDIANAME = N'Z_SQLServerBackups', "
           u"NAME = %3"_s.arg(Identifier(database), UnicodeLiteral(file), UnicodeLiteral(name));
}

QString RestoreDatabaseSql(const QString& database, const QString& file) {
    return u"RESTORE DATABASE %1 FROM DISK = %2 WITH REPLACE"_s.arg(Identifier(database),
                                                                    UnicodeLiteral(file));
}
