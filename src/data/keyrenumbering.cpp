#include "data/keyrenumbering.h"

#include "data/connection.h"
#include "data/declaration.h"
#include "data/rewrite.h"
#include "data/schema.h"
#include "data/sqlite/database.h"
#include "data/sqlite/statement.h"

using namespace Qt::StringLiterals;

KeyRenumbering::KeyRenumbering(Connection& connection, const QString& table)
    : m_connection(connection), m_table(table) {
    for (const ColumnDeclaration& column :
         TableDeclaration::Read(table, connection.File()).columns) {
        if (column.key)
            m_key = Bracketed(column.name);
        else
            m_otherColumns += Bracketed(column.name);
    }
    connection.BeforeWrite({});
}

void KeyRenumbering::CopyRowsOut(const Progress& progress) {
    // Columns without a type keep each value as it is. An empty table numbers its rows from 1.
    const QString columns = (QStringList{m_key} + m_otherColumns).join(u", ");
    Run(u"CREATE TEMP TABLE MSysCopy (MSysNew INTEGER PRIMARY KEY, %1)"_s.arg(columns));
    RunInParts(
        u"INSERT INTO MSysCopy (%1) SELECT %1 FROM %2 WHERE %3 BETWEEN ? AND ? ORDER BY %3"_s.arg(
            columns, Bracketed(m_table), m_key),
        m_table, progress);
    Run(u"CREATE TEMP TABLE MSysKeys (MSysOld INTEGER PRIMARY KEY, MSysNew INTEGER)"_s);
    Run(u"INSERT INTO MSysKeys SELECT %1, MSysNew FROM MSysCopy"_s.arg(m_key));
}

void KeyRenumbering::EmptyTable() {
    // Building an index at once is several times faster than keeping it up row by row.
    m_indexes = TakeIndexes(m_table, {}, m_connection.File());
    Run(u"DELETE FROM "_s + Bracketed(m_table));
}

void KeyRenumbering::RestartCounter() {
    Statement restart(m_connection.File(), "DELETE FROM sqlite_sequence WHERE name = ?");
    restart.BindText(1, m_table);
    restart.Step();
}

void KeyRenumbering::CopyRowsBack(const Progress& progress) {
    RunInParts(u"INSERT INTO %1 (%2) SELECT %3 FROM MSysCopy WHERE MSysNew BETWEEN ? AND ?"_s.arg(
                   Bracketed(m_table), (QStringList{m_key} + m_otherColumns).join(u", "),
                   (QStringList{u"MSysNew"_s} + m_otherColumns).join(u", ")),
               u"MSysCopy"_s, progress);
    for (const QByteArray& index : std::as_const(m_indexes))
        m_connection.File().Run(index);
}

qint64 KeyRenumbering::UpdateLinks(const QString& table, const QString& column,
                                   const Progress& progress) {
    Database& file = m_connection.File();
    // A text column can contain keys too. Any value that is not a whole number stays.
    const QString key = u"CAST(%1 AS INTEGER)"_s.arg(Bracketed(column));
    const QString isKey = key + u" = "_s + Bracketed(column);
    Statement count(file,
                    u"SELECT count(*) FROM %1 WHERE %2 AND %3 > 0 AND %3 NOT IN "
                    u"(SELECT MSysOld FROM MSysKeys)"_s.arg(Bracketed(table), isKey, key)
                        .toUtf8());
    count.Step();
    const qint64 orphans = count.Int64(0);
    count.Reset();

    // Without this, a unique index would refuse a new key that a later row still has as its old
    // one.
    const QByteArrayList indexes = TakeIndexes(table, column, file);
    RunInParts(
        u"UPDATE %1 SET %2 = coalesce((SELECT MSysNew FROM MSysKeys WHERE MSysOld = %3), "
        u"-abs(%3)) WHERE _rowid_ BETWEEN ? AND ? AND %4"_s.arg(Bracketed(table), Bracketed(column),
                                                                key, isKey),
        table, progress);
    for (const QByteArray& index : indexes)
        file.Run(index);
    return orphans;
}

void KeyRenumbering::DropCopy() {
    Run(u"DROP TABLE MSysCopy; DROP TABLE MSysKeys"_s);
}

void KeyRenumbering::Run(const QString& sql) {
    m_connection.File().Run(sql.toUtf8());
}

void KeyRenumbering::RunInParts(const QString& sql, const QString& table,
                                const Progress& progress) {
    constexpr int parts = 50;
    Statement range(m_connection.File(),
                    u"SELECT (SELECT min(_rowid_) FROM %1), (SELECT max(_rowid_) FROM %1)"_s
                        .arg(Bracketed(table))
                        .toUtf8());
    range.Step();
    const qint64 first = range.Int64(0);
    const qint64 size = (range.Int64(1) - first) / parts + 1;
    range.Reset();

    Statement statement(m_connection.File(), sql.toUtf8());
    for (int part = 0; part < parts; ++part) {
        statement.Bind(1, first + part * size);
        statement.Bind(2, first + (part + 1) * size - 1);
        statement.Step();
        progress((part + 1) * 100 / parts);
    }
}
