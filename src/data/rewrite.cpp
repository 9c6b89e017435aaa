#include "data/rewrite.h"

#include "data/schema.h"
#include "data/sqlite/database.h"
#include "data/sqlite/fieldrule.h"
#include "data/sqlite/statement.h"
#include "util/values/value.h"

#include <QScopeGuard>
#include <QStringList>

#include <algorithm>
#include <functional>
#include <utility>

using namespace Qt::StringLiterals;

namespace {

void SetSchemaWritable(Database& database, bool writable) {
    sqlite3_db_config(database.Handle(), SQLITE_DBCONFIG_WRITABLE_SCHEMA, int(writable), nullptr);
}

bool IsStoredAs(const QString& text, const QString& table, Database& database) {
    Statement stored(database,
                     "SELECT 1 FROM sqlite_schema WHERE type = 'table' AND name = ? AND sql = ?");
    stored.BindText(1, table);
    stored.BindText(2, text);
    return stored.Step();
}

/// Returns the statements that create the indexes of a table and the triggers of other programs. A
/// UNIQUE constraint inside CREATE TABLE becomes an index of this program.
QByteArrayList IndexTexts(const QString& table, Database& database) {
    Statement list(database,
                   "SELECT sql FROM sqlite_schema "
                   "WHERE type IN ('index', 'trigger') AND tbl_name = ?1 AND sql IS NOT NULL "
                   "UNION ALL SELECT 'CREATE UNIQUE INDEX [' || ?1 || '.' || "
                   "group_concat(c.name, '_') || '] ON [' || ?1 || '] ([' || "
                   "group_concat(c.name, '], [') || '])' "
                   "FROM pragma_index_list(?1) AS i, pragma_index_info(i.name) AS c "
                   "WHERE i.origin <> 'c' GROUP BY i.name");
    list.BindText(1, table);
    QByteArrayList texts;
    while (list.Step())
        texts += list.Text(0).toUtf8();
    return texts;
}

/// Lets `edit` change the SQL that SQLite stores for a table and its indexes.
void EditSchema(const QString& table, Database& database, const std::function<void()>& edit) {
    SetSchemaWritable(database, true);
    const auto protect = qScopeGuard([&] { SetSchemaWritable(database, false); });
    edit();

    // Without a new version number, other connections would go on using the old declaration, and so
    // would this one after a rollback.
    database.Run("PRAGMA schema_version = " + QByteArray::number(database.SchemaVersion() + 1));
    // Makes SQLite parse the new text while it can still be rolled back.
    Statement(database, "SELECT 1 FROM " + Bracketed(table).toUtf8()).Step();
}

void StoreText(const TableDeclaration& table, Database& database) {
    Statement update(database,
                     "UPDATE sqlite_schema SET sql = ? WHERE type = 'table' AND name = ?");
    update.BindText(1, table.Text());
    update.BindText(2, table.name);
    update.Step();
}

/// Finds the first value that the column can't hold, and throws an error with the key of its row.
void RefuseFirstMisfit(const TableDeclaration& table, const ColumnDeclaration& column,
                       const QString& value, int oldType, Database& database) {
    const QString key = std::ranges::find_if(table.columns, &ColumnDeclaration::key)->name;
    const QString row = key == Schema::hiddenKey ? u"№"_s : key + u'=';
    Statement rows(
        database,
        u"SELECT %1, %2 FROM %3"_s.arg(Bracketed(key), value, Bracketed(table.name)).toUtf8());
    const FieldRule rule{column.name, column.AdoType(), column.TextSize()};
    while (rows.Step()) {
        try {
            ConvertFor(rule, rows.Value(1, oldType));
        } catch (const DbError& error) {
            throw DbError(error.kind(), error.Text() + u" Запись: "_s + row + rows.Text(0) + u'.');
        }
    }
}

/// Lets SQLite itself convert plain whole numbers to text and back, which is several times faster.
QString WithShortcut(const QString& converted, const ColumnDeclaration& column, int oldType) {
    constexpr int longestNumber = 11;
    const QString name = Bracketed(column.name);
    const bool holdsAnyNumber = column.TextSize() == 0 || column.TextSize() >= longestNumber;
    if (oldType == Ado::Integer && column.IsText() && holdsAnyNumber)
        return u"CAST(%1 AS TEXT)"_s.arg(name);
    if (Ado::IsText(oldType) && column.AdoType() == Ado::Integer)
        return u"CASE WHEN length(%1) < 10 AND CAST(CAST(%1 AS INTEGER) AS TEXT) = %1 "
               u"THEN CAST(%1 AS INTEGER) ELSE %2 END"_s.arg(name, converted);
    return converted;
}

void ConvertValues(const TableDeclaration& table, const ColumnDeclaration& column, int oldType,
                   Database& database) {
    const QString name = Bracketed(column.name);
    const QString value =
        Ado::IsText(oldType) ? u"nullif(%1, '' COLLATE BINARY)"_s.arg(name) : name;
    QString converted = u"jet_store(%1, %2, 1, ?)"_s.arg(
        value, u"%1, %2, %3"_s.arg(oldType).arg(column.AdoType()).arg(column.TextSize()));
    converted = WithShortcut(converted, column, oldType);
    if (column.notNull && column.IsText())
        converted = u"coalesce(%1, '')"_s.arg(converted);
    Statement update(
        database, u"UPDATE %1 SET %2 = %3"_s.arg(Bracketed(table.name), name, converted).toUtf8());
    update.BindText(1, column.name);
    // A failed statement changes nothing, so the value that caused the error can still be found.
    try {
        update.Step();
    } catch (const DbError& error) {
        if (error.kind() == DbError::Kind::Mismatch || error.kind() == DbError::Kind::TooLong)
            RefuseFirstMisfit(table, column, value, oldType, database);
        throw;
    }
}

}  // namespace

QByteArrayList TakeIndexes(const QString& table, const QString& column, Database& database) {
    Statement list(database,
                   "SELECT s.name, s.sql FROM sqlite_schema AS s "
                   "WHERE s.type = 'index' AND s.tbl_name = ?1 AND s.sql IS NOT NULL AND "
                   "(?2 = '' OR ?2 IN (SELECT name FROM pragma_index_info(s.name)))");
    list.BindText(1, table);
    list.BindText(2, column);
    QStringList names;
    QByteArrayList texts;
    while (list.Step()) {
        names += list.Text(0);
        texts += list.Text(1).toUtf8();
    }
    for (const QString& name : std::as_const(names))
        database.Run("DROP INDEX " + Bracketed(name).toUtf8());
    return texts;
}

void WriteOutDefault(const QString& table, const ColumnDeclaration& column, Database& database) {
    const QString value = column.defaultValue.isEmpty() ? u"NULL"_s : column.defaultValue;
    database.Run(u"UPDATE %1 SET %2 = %2 WHERE %2 IS %3"_s
                     .arg(Bracketed(table), Bracketed(column.name), value)
                     .toUtf8());
}

void Redeclare(const TableDeclaration& before, const TableDeclaration& after, Database& database) {
    if (after == before)
        return;
    if (!IsStoredAs(before.Text(), before.name, database))
        return Rebuild(after, database);
    // There may be no difference, since a yes/no column can't accept Null.
    if (after.Text() == before.Text())
        return;

    EditSchema(before.name, database, [&] { StoreText(after, database); });
}

void Rebuild(TableDeclaration table, Database& database) {
    const QString name = std::exchange(table.name, u"MSysNew"_s);
    const QByteArray old = Bracketed(name).toUtf8();
    const QByteArrayList indexes = IndexTexts(name, database);
    table.RequireKey();

    QStringList targets;
    QStringList sources;
    for (const ColumnDeclaration& column : table.columns) {
        targets += Bracketed(column.name);
        sources += column.key ? u"_rowid_"_s : Bracketed(column.name);
    }
    database.Run(table.Text().toUtf8());
    database.Run("INSERT INTO MSysNew (" + targets.join(u", "_s).toUtf8() + ") SELECT " +
                 sources.join(u", "_s).toUtf8() + " FROM " + old);

    database.Run("DELETE FROM sqlite_sequence WHERE name = 'MSysNew'");
    Statement counter(database,
                      "INSERT INTO sqlite_sequence (name, seq) "
                      "SELECT 'MSysNew', seq FROM sqlite_sequence WHERE name = ?");
    counter.BindText(1, name);
    counter.Step();

    database.Run("DROP TABLE " + old);
    database.Run("ALTER TABLE MSysNew RENAME TO " + old);
    for (const QByteArray& index : indexes)
        database.Run(index);
}

void RenameInPlace(TableDeclaration table, const QString& column, const QString& newName,
                   const std::vector<IndexRenaming>& indexes, Database& database) {
    const bool isOurs = IsStoredAs(table.Text(), table.name, database);
    database.Run(u"ALTER TABLE %1 RENAME COLUMN %2 TO %3"_s
                     .arg(Bracketed(table.name), Bracketed(column), Bracketed(newName))
                     .toUtf8());
    table.Column(column).name = newName;
    EditSchema(table.name, database, [&] {
        // SQLite would quote the new name in its own way, and this program could then no longer
        // edit the text.
        if (isOurs)
            StoreText(table, database);
        Statement rename(database,
                         "UPDATE sqlite_schema SET name = ?2, "
                         "sql = replace(sql, 'INDEX [' || ?1 || ']', 'INDEX [' || ?2 || ']') "
                         "WHERE type = 'index' AND name = ?1 "
                         "AND instr(sql, 'INDEX [' || ?1 || ']')");
        for (const IndexRenaming& index : indexes) {
            rename.BindText(1, index.from);
            rename.BindText(2, index.to);
            rename.Step();
        }
    });
}

void RetypeInPlace(TableDeclaration table, const ColumnDeclaration& column, int oldType,
                   Database& database, const std::vector<qint64>& emptied) {
    if (!IsStoredAs(table.Text(), table.name, database)) {
        Rebuild(table, database);
        table = TableDeclaration::Read(table.name, database);
    }
    const QByteArrayList indexes = TakeIndexes(table.name, column.name, database);

    // SQLite does not convert the values of a column without a type. The old default stays until
    // they are written, since rows that are older than the column take their value from it.
    TableDeclaration untyped = table;
    untyped.Column(column.name) = {.name = column.name,
                                   .type = u"BLOB"_s,
                                   .defaultValue = table.Column(column.name).Default()};
    Redeclare(table, untyped, database);
    for (const qint64 key : emptied)
        database.Run(u"UPDATE %1 SET %2 = NULL WHERE _rowid_ = %3"_s
                         .arg(Bracketed(table.name), Bracketed(column.name), QString::number(key))
                         .toUtf8());
    ConvertValues(untyped, column, oldType, database);
    table.Column(column.name) = column;
    Redeclare(untyped, table, database);

    for (const QByteArray& index : indexes)
        database.Run(index);
}
