#include "data/rewrite.h"

#include "data/sqlite/database.h"
#include "data/sqlite/statement.h"

#include <QScopeGuard>
#include <QStringList>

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

/// The statements that make the indexes of a table, and the triggers of another program. Unique
/// constraints within its CREATE TABLE become indexes like ours.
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

}  // namespace

void Redeclare(const TableDeclaration& before, const TableDeclaration& after, Database& database) {
    if (after == before)
        return;
    if (!IsStoredAs(before.Text(), before.name, database))
        return Rebuild(after, database);
    // Whatever was said, a yes/no is never Null.
    if (after.Text() == before.Text())
        return;

    SetSchemaWritable(database, true);
    const auto protect = qScopeGuard([&] { SetSchemaWritable(database, false); });
    Statement update(database,
                     "UPDATE sqlite_schema SET sql = ? WHERE type = 'table' AND name = ?");
    update.BindText(1, after.Text());
    update.BindText(2, before.name);
    update.Step();

    // Other connections, and this one after a rollback, would go on with the old declaration.
    Statement version(database, "PRAGMA schema_version");
    version.Step();
    const qint64 next = version.Int64(0) + 1;
    version.Reset();
    database.Run("PRAGMA schema_version = " + QByteArray::number(next));
    // Reads the new text while it can still be taken back.
    Statement(database, "SELECT 1 FROM " + Bracketed(before.name).toUtf8()).Step();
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
