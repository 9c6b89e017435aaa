#include "db/records/repeatedrecords.h"

#include "db/cdb.h"
#include "db/records/rowset.h"
#include "db/tables/tables.h"
#include "db/users/rights.h"
#include "sql/text/sqlname.h"

using namespace Qt::StringLiterals;

int DeleteRepeatedRecords(const RepeatedRecords& repeated) {
    if (!IsAdministrator())
        throw DeletionRefusal();
    RowSet rows{GetBaseTable(repeated.table)};
    const QString key = UniqueFieldOf(rows.table);
    if (key.isEmpty())
        throw DbError::ReadOnly(u"В таблице нет поля, по которому различаются записи."_s);
    QStringList names;
    for (const QString& field : repeated.fields) {
        names += QuoteName(field);
        rows = rows.Where(u"LEN(%1) > 0"_s.arg(names.last()));
    }
    // The groups are made once: looking for each record's twin would take hours on a big table.
    const QString survivor = repeated.keep == RepeatedRecords::Keep::First ? u"MIN"_s : u"MAX"_s;
    const int count =
        rows.Where(u"%1 NOT IN (SELECT %2(%1) FROM %3 GROUP BY %4)"_s.arg(
                       QuoteName(key), survivor, QuoteName(rows.table), names.join(u", ")))
            .Delete();
    CDb::Instance().SetCompactNeeded(true);
    return count;
}
