#include "db/queries/typedquery.h"

#include "db/cdb.h"
#include "db/tables/keyfield.h"
#include "db/users/rights.h"
#include "sql/text/clauses.h"
#include "sql/text/sqlname.h"
#include "util/values/compare.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

using Columns = std::vector<Jet::ResultColumn>;

/// The history keeps values of every field, and its older rows may hold passwords.
bool HoldsHistoryValues(const StoredColumn& column) {
    return Values::SameText(column.table, u"tblUpdatesHistory") &&
           (Values::SameText(column.name, u"OldValue") ||
            Values::SameText(column.name, u"NewValue"));
}

void RequireRightToRead(const QString& sql) {
    if (IsAdministrator())
        return;
    if (!MayTypeQueries())
        throw DbError(DbError::Kind::Denied, u"у Вас нет права выполнять свои запросы."_s, sql);
    for (const StoredColumn& column : CDb::Instance().Con().ColumnsRead(sql)) {
        if (IsFieldHidden(column.table, column.name) || HoldsHistoryValues(column))
            throw DbError(
                DbError::Kind::Denied,
                u"поле '%1' таблицы '%2' доступно в запросах только администратору."_s.arg(
                    column.name, column.table),
                sql);
    }
}

const Jet::ResultColumn* FindColumn(const Columns& columns, const QString& name) {
    const auto found = std::ranges::find_if(columns, [&](const Jet::ResultColumn& column) {
        return Values::SameText(column.name, name);
    });
    return found == columns.end() ? nullptr : &*found;
}

/// Returns whether the table has a column of this name that shows the same stored field.
bool IsColumnOf(const Columns& table, const Jet::ResultColumn& column) {
    const Jet::ResultColumn* own = FindColumn(table, column.name);
    return own && own->table == column.table && own->field == column.field;
}

/// Returns whether each row is one record of the table. Next to the table's columns it may have
/// calculated ones, since nothing is written through those.
bool AreRecordsOf(const Columns& table, const QString& keyField, const QueryDescription& typed) {
    const Jet::ResultColumn* key = FindColumn(typed.columns, keyField);
    // Groups, DISTINCT and UNION name a field of their first table, whatever their rows come from.
    if (!key || key->source < 0 || !typed.keyed)
        return false;
    const int tableSource = FindColumn(table, keyField)->source;
    return std::ranges::all_of(typed.columns, [&](const Jet::ResultColumn& column) {
        const Jet::ResultColumn* own = FindColumn(table, column.name);
        if (!own)
            return column.field.isEmpty();
        // A table that is joined to itself can put one record's field next to another's key.
        const bool isOfRecord = own->source == tableSource;
        return IsColumnOf(table, column) && (!isOfRecord || column.source == key->source);
    });
}

}  // namespace

bool MayTypeQueries() {
    const PermissionRules& rules = CDb::Instance().Permissions();
    return IsAdministrator() || (!IsGuest() && rules.fields.empty() && rules.records.empty());
}

TypedQuery TypedQuery::For(const QString& table, const QString& sql) {
    if (SplitSelectClauses(sql).selectList.isEmpty())
        throw DbError(DbError::Kind::Other, u"здесь выполняются только запросы SELECT."_s, sql);
    Connection& connection = CDb::Instance().Con();
    const ReadLock lock(connection);
    RequireRightToRead(sql);

    const QueryDescription typed = connection.Describe(sql);
    const Columns own = connection.Describe(u"SELECT * FROM "_s + QuoteName(table)).columns;
    TypedQuery query{.sql = sql};
    query.hasTableColumns = std::ranges::all_of(
        typed.columns, [&](const Jet::ResultColumn& column) { return IsColumnOf(own, column); });
    if (const QString key = KeyFieldOf(table); AreRecordsOf(own, key, typed))
        query.key = key;
    query.mayBeChanged = !query.key.isEmpty() && IsAdministrator();
    return query;
}

std::shared_ptr<Recordset> TypedQuery::Open() const {
    auto rows = std::make_shared<Recordset>();
    rows->Open(sql, CDb::Instance().Con(), Recordset::Keyset,
               mayBeChanged ? Recordset::Optimistic : Recordset::ReadOnlyLock);
    // Without a key field the rows are read only now, and the user may stop that.
    (void)rows->RecordCount();
    return rows;
}
