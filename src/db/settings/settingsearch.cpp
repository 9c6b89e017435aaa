/*
 * Finds what a stored value belongs to, and copies or deletes the settings of a whole table. The
 * search also tidies up: rows whose table or field has gone are deleted on the way, and a table's
 * caption is handed on to its view. Copying clears the target's shared settings and leaves the
 * rest to CopyMissingSettings, within one transaction.
 */
#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/dictionary.h"
#include "db/settings/settingscopy.h"
#include "db/tables/tables.h"
#include "db/users/rights.h"
#include "sql/text/likewildcards.h"
#include "sql/text/sqlname.h"
#include "util/machine/regstore.h"
#include "util/text/patterns.h"
#include "util/text/quote.h"
#include "util/values/compare.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// The name as the database has it, empty when it has no such table or view, and nothing when it
/// can't tell: what is asked here decides whether settings are thrown away.
std::optional<QString> StoredTable(Connection& connection, const QString& name) {
    // Views are tried before tables, and the read lock covers both lookups.
    return Quietly(std::optional<QString>(), [&] {
        const ReadLock lock(connection);
        const Catalogue catalogue(connection);
        if (const SchemaView* view = catalogue.FindView(name))
            return std::optional(view->name);
        const SchemaTable* table = catalogue.FindTable(name);
        return std::optional(table ? table->name : QString());
    });
}

/// The same for a field. A view that misses another field can't tell.
std::optional<QString> StoredFieldName(Connection& connection, const QString& table,
                                       const QString& name) {
    return Quietly(std::optional<QString>(), [&] {
        // Describing the query gives the columns of views as well as of tables.
        const auto columns = connection.Describe(u"SELECT * FROM "_s + QuoteName(table)).columns;
        const auto found = std::find_if(columns.begin(), columns.end(), [&](const auto& column) {
            return Values::SameText(column.name, name);
        });
        return std::optional(found == columns.end() ? QString() : found->name);
    });
}

}  // namespace

// A single match gives the name of its setting. Among several matches the result is the name of
// the first table or field that still exists, as the database spells it. It is empty when nothing
// fits.
QString CDb::GetSettingNameByValue(const QString& value, const SettingSearch& search) {
    QString sql = u"SELECT SettingName, SettingValue FROM tblSettings WHERE SettingValue = "_s +
                  QuoteValue(value);
    if (!search.like.isEmpty())
        sql += u" AND SettingName LIKE "_s + QuoteValue(search.like);
    if (!search.notLike.isEmpty())
        sql += u" AND SettingName NOT LIKE "_s + QuoteValue(search.notLike);
    SettingsList found;
    if (!IsOpen() || !TableToDictionary(found, sql + u" ORDER BY SettingName"_s, m_con))
        return {};

    if (found.Count() == 1) {
        const QString name = found.begin()->key;
        // Only a shared caption of a table goes on to the view: "tblMain.Caption" has one dot,
        // whereas a field's caption has two.
        if (!IsLike(name, u"tbl*.Caption", true) || name.count(u'.') != 1)
            return name;
        // A view shows the caption of its table from now on, whatever becomes of that.
        const QString view = PairName(name);
        if (!TableExists(view.section(u'.', 0, 0), m_con))
            return name;
        Step([&] { StoreSetting(view, found.begin()->value); });
        return view;
    }

    QString result;
    for (const auto& [name, sameValue] : found) {
        // Names that begin with a user's key are passed over here, and so are general settings.
        if (!IsLike(name, u"[qt][db][fl]*", true))
            continue;
        const std::optional<QString> table = StoredTable(m_con, name.section(u'.', 0, 0).trimmed());
        std::optional<QString> object = table;
        // Until there is a result, and unless a table is expected, a field is wanted:
        // "tblMain.City.Caption" has the two dots that this takes. Once the result is known, later
        // rows are checked for their table only.
        if (result.isEmpty() && !search.tableExpected && table && !table->isEmpty()) {
            if (name.count(u'.') < 2)
                continue;
            object = StoredFieldName(m_con, *table, name.section(u'.', 1, 1));
        }
        // An empty name means that the object is gone, so its setting is deleted. No answer at all
        // keeps the setting, leaves the result empty and lets the search go on.
        if (object && object->isEmpty())
            Step([&] { StoreOwnSetting(name, {}); });
        else if (result.isEmpty())
            result = object.value_or(QString());
    }
    return result;
}

// With the target's shared rows gone, CopyMissingSettings copies every shared setting of the
// source. Rows under a user's key don't match the pattern, so the signed-in user keeps what he had
// for the target and gets only what was missing.
void CDb::CopyTableSettings(const QString& fromTable, const QString& toTable) {
    if (!IsAdministrator())
        throw DbError::ChangeDenied();
    Transaction transaction(m_con);
    m_con.Execute(u"DELETE FROM tblSettings WHERE SettingName LIKE "_s +
                  QuoteValue(EscapeLike(toTable) + u".%"_s));
    CopyMissingSettings(fromTable, toTable);
    transaction.Commit();
}

bool CDb::CopyTableDbSettings(const QString& fromTable, const QString& toTable) {
    return Succeeds([&] { CopyTableSettings(fromTable, toTable); });
}

// The first two names carry the signed-in user's key, the last one just the table's name.
void CDb::DeleteAllSettingsInRegistry(const QString& table) {
    const QString own = QString::number(UserID()) + u'.' + table;
    DeleteRegSetting(own + u".FiltersGridColWidth"_s);
    DeleteRegSetting(own + u".FiltersGridColVisible"_s);
    DeleteRegSetting(u"Таблица "_s + table);
}
