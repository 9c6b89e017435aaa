/*
 * Builds the Transact-SQL that alters columns, defaults and indexes of existing tables, and hands
 * it out as one set of query texts and functions. The functions only return text and run nothing.
 * A name goes through `QuoteName` where it stands as an identifier, and through `UnicodeLiteral`
 * where the server takes it as a string argument. `AddDefault` and `RenameColumn` rely on the same
 * naming rule for defaults, so a change of that rule affects both.
 */
#include "sql/server/sqlserverchanges.h"

#include "sql/server/sending.h"
#include "sql/server/translation.h"
#include "sql/text/sqlname.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

// ALTER COLUMN states the whole type anew, so `type` must be complete, as the `declaredType` query
// returns it. A bare "nvarchar" would mean a length of 1, and a missing COLLATE the collation of
// the database.
QString SetNullable(const QString& table, const QString& column, const QString& type,
                    bool nullable) {
    return u"ALTER TABLE %1 ALTER COLUMN %2 %3 %4"_s.arg(QuoteName(table), QuoteName(column), type,
                                                         nullable ? u"NULL"_s : u"NOT NULL"_s);
}

QString AddDefault(const QString& table, const QString& column, const QString& name,
                   const QString& jetValue) {
    // The parentheses go on before the translation, so that a calculated default stays one
    // expression: 0 is passed on as (0).
    const QString value = ToServerStatement(TranslateSqlToSqlServer(u'(' + jetValue + u')'));
    return u"ALTER TABLE %1 ADD CONSTRAINT %2 DEFAULT %3 FOR %4"_s.arg(
        QuoteName(table),
        QuoteName(name.isEmpty() ? NewDefaultConstraintName(table, column) : name), value,
        QuoteName(column));
}

QString DropConstraint(const QString& table, const QString& constraint) {
    return u"ALTER TABLE %1 DROP CONSTRAINT %2"_s.arg(QuoteName(table), QuoteName(constraint));
}

QString RenameColumn(const QString& table, const QString& column, const QString& newName,
                     const QString& defaultName) {
    // The old name is read as an identifier, and the new one is taken letter for letter.
    const QString rename = u"EXEC sp_rename %1, %2, '%3'"_s;
    // Renaming A to B in table T with the default DF_T_A gives two EXEC statements, the second of
    // which renames DF_T_A to DF_T_B. A default of any other name keeps it.
    QString sql = rename.arg(UnicodeLiteral(QuoteName(table) + u'.' + QuoteName(column)),
                             UnicodeLiteral(newName), u"COLUMN"_s);
    // A later column of the old name will need that name for its own default.
    if (defaultName == NewDefaultConstraintName(table, column))
        sql += u"; "_s + rename.arg(UnicodeLiteral(QuoteName(defaultName)),
                                    UnicodeLiteral(NewDefaultConstraintName(table, newName)),
                                    u"OBJECT"_s);
    return sql;
}

/// The index of a UNIQUE constraint goes only with that constraint.
QString DropIndex(const QString& table, const QString& index) {
    // All values go into one call of `arg`, which does not search inserted text again. A "%1"
    // within a name therefore stays as it is.
    return u"IF EXISTS (SELECT 1 FROM sys.key_constraints WHERE parent_object_id = OBJECT_ID(%1) "
           u"AND name = %2) %3 ELSE DROP INDEX %4 ON %5"_s.arg(
               UnicodeLiteral(QuoteName(table)), UnicodeLiteral(index),
               DropConstraint(table, index), QuoteName(index), QuoteName(table));
}

/// Every session asks for English messages, so that this one can be read.
QString DropObstacle(const QString& table, const QString& errorText) {
    static const QRegularExpression dependent(u"The object '(.+?)' is dependent on column"_s);
    // Only the first object in the message is taken. Without a match the result is empty, which
    // tells the caller that there is no constraint to drop.
    const QRegularExpressionMatch match = dependent.match(errorText);
    return match.hasMatch() ? DropConstraint(table, match.captured(1)) : QString();
}

QString RefreshView(const QString& view, const QString& /*select*/) {
    return u"EXEC sp_refreshview "_s + UnicodeLiteral(QuoteName(view));
}

}  // namespace

ChangeTexts SqlServerChangeTexts() {
    // Both queries take the table first and the column second. In `declaredType` a length of -1
    // becomes "max", and ISNULL leaves out COLLATE for types that have no collation, since joining
    // a NULL would make the whole type NULL.
    return {
        .declaredType =
            u"SELECT DATA_TYPE + CASE "
            u"WHEN DATA_TYPE IN ('char', 'varchar', 'nchar', 'nvarchar', 'binary', 'varbinary') "
            u"THEN '(' + CASE WHEN CHARACTER_MAXIMUM_LENGTH < 0 THEN 'max' "
            u"ELSE CONVERT(VARCHAR(10), CHARACTER_MAXIMUM_LENGTH) END + ')' "
            u"WHEN DATA_TYPE IN ('decimal', 'numeric') "
            u"THEN '(' + CONVERT(VARCHAR(10), NUMERIC_PRECISION) + ', ' + "
            u"CONVERT(VARCHAR(10), NUMERIC_SCALE) + ')' "
            u"WHEN DATA_TYPE IN ('time', 'datetime2', 'datetimeoffset') "
            u"THEN '(' + CONVERT(VARCHAR(10), DATETIME_PRECISION) + ')' "
            u"ELSE '' END + ISNULL(' COLLATE ' + COLLATION_NAME, '') "
            u"FROM INFORMATION_SCHEMA.COLUMNS "
            u"WHERE OBJECT_ID(QUOTENAME(TABLE_SCHEMA) + '.' + QUOTENAME(TABLE_NAME)) = "
            u"OBJECT_ID(QUOTENAME(?)) AND COLUMN_NAME = ?"_s,
        .defaultName =
            u"SELECT d.name FROM sys.columns AS c "
            u"INNER JOIN sys.default_constraints AS d "
            u"ON d.parent_object_id = c.object_id AND d.parent_column_id = c.column_id "
            u"WHERE c.object_id = OBJECT_ID(QUOTENAME(?)) AND c.name = ?"_s,
        .setNullable = SetNullable,
        .addDefault = AddDefault,
        .dropDefault = DropConstraint,
        .renameColumn = RenameColumn,
        .dropIndex = DropIndex,
        .dropObstacle = DropObstacle,
        .refreshView = RefreshView,
    };
}
