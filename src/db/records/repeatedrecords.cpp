#include "db/records/repeatedrecords.h"

#include "db/cdb.h"
#include "db/records/foreignkeys.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "db/users/rights.h"
#include "sql/text/sqlname.h"
#include "util/text/quote.h"
#include "util/values/compare.h"

using namespace Qt::StringLiterals;

namespace {

/// Returns the quoted name that the field has in the table that stores it.
QString StoredName(const QString& table, const QString& baseTable, const QString& field) {
    if (!FieldExistsInTable(table, field))
        throw DbError::NoField(field);
    const StoredField stored = GetStoredField(table, field);
    if (!Values::SameText(stored.table, baseTable) || IsCalcField(field))
        throw DbError(
            DbError::Kind::ReadOnly,
            u"Дубли ищутся по двум первым столбцам после кода записи, а значения поля %1 "
            u"вычисляются или берутся из другой таблицы. Поставьте на его место поле самой записи, "
            u"например фамилию или дату рождения."_s.arg(
                QuoteValue(CaptionOf(table, field), u'"')));
    return QuoteName(stored.field);
}

}  // namespace

RepeatedDeletion FindRepeatedRecords(const RepeatedRecords& repeated) {
    if (!IsAdministrator())
        throw DeletionRefusal();
    const ReadLock lock(CDb::Instance().Con());
    RowSet rows{GetBaseTable(repeated.table)};
    const QString key = UniqueFieldOf(rows.table);
    if (key.isEmpty())
        throw DbError::ReadOnly(u"В таблице нет поля, по которому различаются записи."_s);
    QStringList names;
    for (const QString& field : repeated.fields) {
        names += StoredName(repeated.table, rows.table, field);
        rows = rows.Where(u"LEN(%1) > 0"_s.arg(names.last()));
    }
    // The groups are made once: looking for each record's twin would take hours on a big table.
    const QString survivor = repeated.keep == RepeatedRecords::Keep::First ? u"MIN"_s : u"MAX"_s;
    rows = rows.Where(u"%1 NOT IN (SELECT %2(%1) FROM %3 GROUP BY %4)"_s.arg(
        QuoteName(key), survivor, QuoteName(rows.table), names.join(u", ")));
    // A condition on an empty link is neither true nor false, so NOT would lose records.
    const RowSet unnamed = rows.Where(u"IIF(%1, 1, 0) = 0"_s.arg(IsNamedElsewhere(rows.table)));
    const int all = rows.Count();
    RecordDeletion deletion(unnamed);
    const int namedCount = all - deletion.Count();
    return {std::move(deletion), namedCount};
}
