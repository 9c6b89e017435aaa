#include "db/records/rowset.h"

#include "db/schema/indexes.h"
#include "db/tables/fields.h"
#include "db/tables/keyfield.h"
#include "db/tables/tables.h"
#include "db/users/accounts.h"
#include "db/users/rights.h"
#include "db/users/usertables.h"
#include "sql/filters/filtercondition.h"
#include "sql/text/sqlname.h"
#include "util/text/literals.h"
#include "util/text/quote.h"
#include "util/values/compare.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

RowSet RowSet::WithValues(const QString& table, const QString& field, const QVariantList& values) {
    const int type = GetFieldType(table, field).type;
    if (type == 0)
        throw DbError::NoField(field);
    QStringList literals;
    for (const QVariant& value : values) {
        const QString text = Values::ToText(value);
        if (text.isEmpty())
            continue;
        if (Ado::IsText(type))
            literals += QuoteValue(text);
        else if (const std::optional<QVariant> converted = Values::Convert(value, type))
            literals += ToSqlLiteral(*converted, type);
    }
    if (literals.isEmpty())
        return {table, matchesNothing.toString()};
    return {table, QuoteName(field) + u" IN ("_s + literals.join(u", ") + u')'};
}

RowSet RowSet::Where(const QString& further) const {
    if (further.isEmpty() || condition.isEmpty())
        return {table, condition + further};
    return {table, u'(' + condition + u") AND ("_s + further + u')'};
}

RowSet RowSet::United(const RowSet& other) const {
    if (condition.isEmpty() || other.condition.isEmpty())
        return {table};
    if (condition == other.condition)
        return other;
    return {table, u'(' + condition + u") OR ("_s + other.condition + u')'};
}

RowSet RowSet::Visible() const {
    return Where(GetRecordsPermissionWhere(table));
}

RowSet RowSet::Deletable() const {
    if (!MayDelete(table))
        return {table, matchesNothing.toString()};
    return Visible().Where(ChangeableRecordsWhere(table));
}

RowSet RowSet::Stored() const {
    const QString baseTable = GetBaseTable(table);
    if (baseTable == table)
        return *this;
    const QString key = UniqueFieldOf(table);
    if (key.isEmpty())
        throw DbError::ReadOnly(u"В таблице нет поля, по которому различаются записи."_s);
    return WithValues(baseTable, GetStoredField(table, key).field, ValuesOf(key));
}

int RowSet::Count() const {
    return CDb::Instance().Con().QueryValue(u"SELECT COUNT(1)"_s + FromWhere()).toInt();
}

QVariantList RowSet::ValuesOf(const QString& field) const {
    Recordset rows;
    rows.Open(u"SELECT "_s + QuoteName(field) + FromWhere(), CDb::Instance().Con(),
              Recordset::Static);
    QVariantList values;
    for (qint64 row = 1; row <= rows.RecordCount(); ++row)
        values += rows.ValueAt(row, 0);
    return values;
}

QString RowSet::FromWhere() const {
    return u" FROM "_s + QuoteName(table) +
           (condition.isEmpty() ? QString() : u" WHERE "_s + condition);
}

int RowSet::Delete() const {
    const int count = CDb::Instance().Con().Execute(u"DELETE"_s + FromWhere());
    if (Values::SameText(GetBaseTable(table), usersTable))
        RequireActiveAdministrator();
    return count;
}

void AddRows(RowsByTable& all, const RowSet& rows) {
    const auto [place, isNew] = all.try_emplace(rows.table, rows);
    if (!isNew)
        place->second = place->second.United(rows);
}

QString UniqueFieldOf(const QString& table) {
    if (const QString key = KeyFieldOf(table); !key.isEmpty() && TellsRowsApart(table, key))
        return key;
    const QString baseTable = GetBaseTable(table);
    for (const QString& field : GetTableFieldNames(table))
        if (Values::SameText(GetStoredField(table, field).table, baseTable) &&
            TellsRowsApart(table, field))
            return field;
    return {};
}

bool CanFindStoredRows(const QString& table) {
    return GetBaseTable(table) == table || !UniqueFieldOf(table).isEmpty();
}

RowSet RecordWithKey(const QString& table, const QVariant& key) {
    const RowSet record{table, KeyCondition(table, key)};
    const QString baseTable = GetBaseTable(table);
    if (RowSet{baseTable, KeyCondition(baseTable, key)}.Count() > 1)
        throw DbError::ReadOnly(u"В таблице нет поля, по которому различаются записи."_s);
    if (record.Count() == 0)
        throw DbError::RowGone();
    return record;
}
