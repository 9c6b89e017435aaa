#include "db/records/linkedtables.h"

#include "db/currenterror.h"
#include "db/schema/indexes.h"
#include "db/schema/linkfields.h"
#include "db/settings/subtabledefinition.h"
#include "db/tables/fields.h"
#include "db/users/rights.h"
#include "sql/sqlname.h"

using namespace Qt::StringLiterals;

std::vector<LinkedTable> GetLinkedTables(const TableSettings& settings) {
    CDb& db = CDb::Instance();
    const ReadLock lock(db.Con());
    const QString above = settings.Table();
    std::vector<LinkedTable> tables;
    // Not those on screen: they may be closed just now, and their rows belong to the records still.
    for (const SubTableDefinition& each :
         SubTableDefinition::FromText(db.GetSubTables(db.UserID(), above, &settings.All()))) {
        const QString table = db.GetTableByCaption(each.table);
        const QString mainField = db.GetFieldByCaptionOrField(above, each.mainTableField);
        if (table.isEmpty() || each.readOnly || !MayAdd(table) || !TellsRowsApart(above, mainField))
            continue;
        LinkedTable linked{.caption = db.GetTableCaption(table, true),
                           .table = table,
                           .field = db.GetFieldByCaptionOrField(table, each.boundField),
                           .mainField = mainField,
                           .holdsPairs = each.isManyToMany};
        if (each.isManyToMany) {
            const MiddleTable pairs = GetMiddleTableName(above, table);
            linked.table = pairs.table;
            linked.field = pairs.mainField;
        }
        if (FieldExistsInTable(linked.table, linked.field))
            tables.push_back(linked);
    }
    return tables;
}

namespace {

QString Condition(const CDb::ChosenRecords& rows) {
    return u"%1 IN (%2)"_s.arg(QuoteName(rows.field), rows.literals);
}

}  // namespace

CDb::ChosenRecords GetLinkedRows(const LinkedTable& linked, const QString& literals) {
    const CDb::ChosenRecords all{linked.table, linked.field, literals};
    if (linked.holdsPairs || literals.isEmpty() || CDb::Instance().Permissions().records.empty())
        return all;
    const QString key = u"ID"_s;
    QStringList allowed;
    Recordset rows;
    rows.Open(u"SELECT * FROM %1 WHERE %2"_s.arg(QuoteName(all.table), Condition(all)),
              CDb::Instance().Con());
    // Without a key no row can be told from those that are forbidden.
    for (; rows.FieldIndex(key) >= 0 && !rows.Eof(); rows.MoveNext()) {
        if (CanEditRecord(&rows, all.table))
            allowed += ToDbLiteral(rows.Fields(key).Value(), rows.Fields(key).Type());
    }
    return {all.table, key, allowed.join(u", ")};
}

bool HasLinkedRows(const LinkedTable& linked, const QString& literals) {
    return Quietly(true, [&] {
        const CDb::ChosenRecords rows = GetLinkedRows(linked, literals);
        return !rows.literals.isEmpty() &&
               CDb::Instance().Con().QueryValue(u"SELECT COUNT(1) FROM %1 WHERE %2"_s.arg(
                   QuoteName(rows.table), Condition(rows))) != 0;
    });
}
