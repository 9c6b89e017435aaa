#include "db/upkeep/emptying.h"

#include "db/tables/tables.h"
#include "sql/text/likewildcards.h"
#include "sql/text/sqlname.h"
#include "util/messages.h"
#include "util/text/quote.h"

using namespace Qt::StringLiterals;

namespace {

void EmptyTable(Connection& connection, const QString& table) {
    connection.Execute(u"DELETE FROM "_s + QuoteName(table));
    for (const QString& name : {table, PairName(table)})
        if (const QString filters = name + u".Filters"_s; !name.isEmpty())
            connection.Execute(
                u"DELETE FROM tblSettings WHERE SettingName = %1 OR SettingName LIKE %2"_s.arg(
                    QuoteValue(filters), QuoteValue(u"%."_s + EscapeLike(filters))));
    // The next accounts get the same keys, and would be bound by the rules of strangers.
    if (table == u"tblUsers")
        connection.Execute(
            u"DELETE FROM tblSettings WHERE SettingName LIKE '%.FieldsPermissions' OR "
            u"SettingName LIKE '%.RecordsPermissions'"_s);
}

}  // namespace

void EmptyTables(Connection& connection, const QStringList& tables) {
    QStringList failed;
    QString firstReason;
    for (const QString& table : tables) {
        Messages::Installed().ShowStatus(u"Очищаем таблицу %1..."_s.arg(table));
        try {
            EmptyTable(connection, table);
        } catch (const DbError& error) {
            if (failed.isEmpty())
                firstReason = error.Text();
            failed += table;
        }
    }
    if (!failed.isEmpty())
        throw DbError(DbError::Kind::Other,
                      u"Не удалось очистить таблицы: %1. Операция отменена. %2"_s.arg(
                          failed.join(u", "), firstReason));
}
