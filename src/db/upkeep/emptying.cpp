#include "db/upkeep/emptying.h"

#include "data/recordset.h"
#include "db/settings/knownsettings.h"
#include "db/tables/tables.h"
#include "sql/filters/filterrows.h"
#include "sql/text/likewildcards.h"
#include "sql/text/sqlname.h"
#include "util/files/keyedlist.h"
#include "util/messages.h"
#include "util/text/quote.h"

#include <functional>

using namespace Qt::StringLiterals;

namespace {

void EmptyTable(Connection& connection, const QString& table) {
    connection.Execute(u"DELETE FROM "_s + QuoteName(table));
    for (const QString& name : {table, PairName(table)})
        if (const QString filters = name + u".Filters"_s; !name.isEmpty())
            ForgetFilters(connection,
                          u"SettingName = %1 OR SettingName LIKE %2"_s.arg(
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

void ForgetFilters(Connection& connection, const QString& condition) {
    const QString where = u" FROM tblSettings WHERE "_s + condition;
    std::vector<std::pair<QString, QString>> searches;
    Recordset settings;
    settings.Open(u"SELECT SettingName, SettingValue"_s + where, connection,
                  Recordset::ForwardOnly);
    for (; !settings.Eof(); settings.MoveNext()) {
        std::vector<FilterRow> rows = FilterRowsFromText(settings.Fields(1).Value().toString());
        std::erase_if(rows, std::not_fn(&FilterRow::IsEmptySearch));
        if (!rows.empty())
            searches.emplace_back(settings.Fields(0).Value().toString(), FilterRowsToText(rows));
    }
    settings.Close();
    connection.Execute(u"DELETE"_s + where);
    for (const auto& [name, search] : searches)
        connection.Execute(
            u"INSERT INTO tblSettings (SettingName, SettingValue) VALUES (%1, %2)"_s.arg(
                QuoteValue(name), QuoteValue(search)));
}

void DeleteDefaultsFrom(Connection& connection, const QStringList& tables) {
    const QString sql =
        u"DELETE FROM tblSettings WHERE SettingValue NOT LIKE 'FORMULA:%' AND "
        u"SettingValue NOT LIKE 'Формула:%' AND SettingName IN "
        u"(SELECT REPLACE(SettingName, '.LookupsTable', '.DefaultValue') FROM tblSettings "
        u"WHERE SettingName LIKE '%.LookupsTable' AND SettingValue = %1)"_s;
    for (const QString& table : tables)
        connection.Execute(sql.arg(QuoteValue(table)));
}

void EmptyConstants(Connection& connection) {
    const auto read = [](const QString& text) {
        KeyedList<> constants;
        TextToDictionary(constants, text);
        return constants;
    };
    const KeyedList<> defaults = read(DefaultOfSetting(u"Constants"_s));
    const KeyedList<> stored = read(
        connection
            .QueryValue(u"SELECT SettingValue FROM tblSettings WHERE SettingName = 'Constants'"_s)
            .toString());
    KeyedList<> emptied;
    for (const auto& [name, value] : stored)
        emptied.Add(name, defaults.Value(name));
    connection.Execute(
        u"UPDATE tblSettings SET SettingValue = %1 WHERE SettingName = 'Constants'"_s.arg(
            QuoteValue(DictionaryToText(emptied, u"|"_s, u"~"_s))));
}
