/*
 * Renumbers the keys of a server table from 1 without gaps and corrects the columns that refer to
 * them. A second table keeps the rows with old and new keys side by side, and serves as the map
 * for links. The steps depend on each other: lock, copy out, empty, copy back, update the links,
 * drop the copy. `RestartServerCounter` stands apart and handles a counter alone.
 */
#include "db/upkeep/serverkeys.h"

#include "data/catalogue.h"
#include "data/connection.h"
#include "data/odbc/servertexts.h"
#include "db/opening/serveropening.h"
#include "sql/text/sqlname.h"

using namespace Qt::StringLiterals;

// What the program's dialect can't express is sent as standard SQL.

void RestartServerCounter(Connection& connection, const QString& table) {
    const SchemaTable* found = Catalogue(connection).FindTable(table);
    if (found && std::ranges::any_of(found->columns, &SchemaColumn::counter))
        connection.ExecuteAsWritten(CurrentServerTexts().restartCounter(table));
}

ServerKeyRenumbering::ServerKeyRenumbering(Connection& connection, const QString& table,
                                           const QString& key)
    : m_connection(connection), m_table(table), m_copy(table + u'_'), m_key(key) {
    // The counter is left out because the server fills it when the rows come back.
    for (const SchemaColumn& column : Catalogue(connection).Columns(table))
        if (!column.counter)
            m_otherColumns += StandardName(column.name);
    connection.ExecuteAsWritten(CurrentServerTexts().lockTable.arg(StandardName(table)));
}

void ServerKeyRenumbering::CopyRowsOut() {
    const QString copy = StandardName(m_copy);
    const QString key = StandardName(m_key);
    // Old keys 3, 7 and 12 get the new numbers 1, 2 and 3.
    m_connection.ExecuteAsWritten(
        u"SELECT ROW_NUMBER() OVER (ORDER BY %1) AS \"MSysNew\", %2.* INTO %3 FROM %2"_s.arg(
            key, StandardName(m_table), copy));
    // Makes sure that an old key leads to one new key, as the subquery in `UpdateLinks` needs.
    m_connection.ExecuteAsWritten(u"CREATE UNIQUE INDEX \"MSysOld\" ON %1 (%2)"_s.arg(copy, key));
}

void ServerKeyRenumbering::EmptyTable() {
    m_connection.ExecuteAsWritten(CurrentServerTexts().truncateTable.arg(StandardName(m_table)));
}

void ServerKeyRenumbering::CopyRowsBack() {
    // The server gives the keys in the order of ORDER BY.
    m_connection.ExecuteAsWritten(u"INSERT INTO %1 (%2) SELECT %2 FROM %3 ORDER BY %4"_s.arg(
        StandardName(m_table), m_otherColumns.join(u", "), StandardName(m_copy),
        StandardName(m_key)));

    // MAX and MIN of an empty table are Null, which becomes 0 here.
    const auto ofKeys = [&](const QString& function, const QString& table) {
        return m_connection
            .QueryValue(
                u"SELECT %1(%2) FROM %3"_s.arg(function, QuoteName(m_key), QuoteName(table)))
            .toLongLong();
    };
    const qint64 count = ofKeys(u"COUNT"_s, m_copy);
    // A counter that goes up by 2 gives three rows the keys 1, 3 and 5, and the greatest, 5, is
    // not the count. MIN is skipped for an empty table, where it would be 0.
    if (ofKeys(u"COUNT"_s, m_table) != count || ofKeys(u"MAX"_s, m_table) != count ||
        (count > 0 && ofKeys(u"MIN"_s, m_table) != 1))
        throw DbError(DbError::Kind::Other,
                      u"Счетчик таблицы \"%1\" не выдает значения подряд с единицы. Операция "
                      u"отменена."_s.arg(m_table));
}

qint64 ServerKeyRenumbering::UpdateLinks(const QString& table, const QString& column) {
    // Counted before the update, which makes these values negative.
    const qint64 orphans =
        m_connection
            .QueryValue(
                u"SELECT COUNT(*) FROM %1 WHERE %2 > 0 AND %2 NOT IN (SELECT %3 FROM %4)"_s.arg(
                    QuoteName(table), QuoteName(column), QuoteName(m_key), QuoteName(m_copy)))
            .toLongLong();
    // With the keys above, a link 7 becomes 2, and 9, which has no row, becomes -9. 0 stays 0. One
    // statement changes all rows, so a new number is never taken for an old key.
    m_connection.ExecuteAsWritten(
        u"UPDATE %1 SET %2 = COALESCE((SELECT \"MSysNew\" FROM %3 WHERE %3.%4 = %1.%2), -ABS(%2)) "
        u"WHERE %2 IS NOT NULL"_s.arg(StandardName(table), StandardName(column),
                                      StandardName(m_copy), StandardName(m_key)));
    return orphans;
}

void ServerKeyRenumbering::DropCopy() {
    m_connection.Execute(u"DROP TABLE "_s + QuoteName(m_copy));
}
