/*
 * Finds the tables whose rows hang on a record, as the sub-table settings describe them.
 * LinkedTablesOf turns tab definitions into LinkedTable entries and drops those whose rows can't
 * be determined reliably; the two public getters differ in whose definitions they feed it. RowsOf
 * later applies such an entry to actual records, with one common condition or, if the tab's
 * condition refers to the record above, record by record.
 */
#include "db/records/linkedtables.h"

#include "db/currenterror.h"
#include "db/dictionary.h"
#include "db/formulas/fieldreferences.h"
#include "db/records/storedrecord.h"
#include "db/schema/indexes.h"
#include "db/schema/linkfields.h"
#include "db/settings/subtabledefinition.h"
#include "db/settings/tablesettings.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "db/users/rights.h"
#include "sql/text/references.h"

#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// A condition that starts with "OR" adds rows of other records to the tab. It leaves out none of
/// the record's own, and the added ones are not the record's to delete or copy.
QString NarrowingPart(const QString& addCondition) {
    // "AND Dead = 0" becomes "Dead = 0", and "OR Shared = 1" becomes empty. A text without a
    // conjunction has a match length of 0 and is kept, merely trimmed. The word boundary prevents
    // a field such as "Order" from being read as OR.
    static const QRegularExpression conjunction(u"^\\s*(AND|OR)\\b"_s,
                                                QRegularExpression::CaseInsensitiveOption);
    const QRegularExpressionMatch written = conjunction.match(addCondition);
    if (written.captured(1).compare(u"OR", Qt::CaseInsensitive) == 0)
        return {};
    return addCondition.sliced(written.capturedLength()).trimmed();
}

/// Evaluates a condition that names fields of the record above, once for each record.
RowSet RowsOfEach(const LinkedTable& linked, const RowSet& records) {
    const QString key = UniqueFieldOf(linked.table);
    QVariantList keys;
    Recordset above;
    // Every column is read because the condition may name any field of the record above.
    above.Open(u"SELECT *"_s + records.FromWhere(), CDb::Instance().Con());
    const StoredRecord record(records.table, above);
    for (; !above.Eof(); above.MoveNext())
        keys +=
            RowSet::WithValues(linked.table, linked.field, {above.Fields(linked.mainField).Value()})
                .Where(ResolveFieldReferences(linked.condition, {.context = &record}))
                .ValuesOf(key);
    // The rows found are expressed by their unique field, so the result no longer depends on the
    // record above and can be narrowed further like any other RowSet.
    return RowSet::WithValues(linked.table, key, keys);
}

bool NamesRecordAbove(const QString& condition) {
    return !FindReferences(condition, {.brackets = ReferenceBrackets::Angle}).empty();
}

bool CanFindRows(const LinkedTable& linked) {
    // A condition that names the record above is evaluated by RowsOfEach, which collects rows by
    // their unique field. Without such a field that way is closed, and the table is left out.
    return FieldExistsInTable(linked.table, linked.field) && CanFindStoredRows(linked.table) &&
           !(NamesRecordAbove(linked.condition) && UniqueFieldOf(linked.table).isEmpty());
}

std::vector<LinkedTable> LinkedTablesOf(const QString& table,
                                        const std::vector<SubTableDefinition>& tabs) {
    CDb& db = CDb::Instance();
    std::vector<LinkedTable> tables;
    for (const SubTableDefinition& tab : tabs) {
        const QString subTable = db.GetTableByCaption(tab.table);
        const QString mainField = db.GetFieldByCaptionOrField(table, tab.mainTableField);
        // The main field must tell rows apart. If two visits shared the value by which a tab
        // links, each would claim the same rows, and deleting or copying one would affect the
        // other's.
        if (subTable.isEmpty() || tab.readOnly || !TellsRowsApart(table, mainField))
            continue;
        LinkedTable linked{.caption = db.GetTableCaption(subTable, true), .mainField = mainField};
        if (tab.isManyToMany) {
            // What hangs on the record here are the rows of the middle table, not the records at
            // its far end, though the caption is still that of the far table. The condition stays
            // empty.
            const MiddleTable links = GetMiddleTableName(table, subTable);
            linked.table = links.table;
            linked.field = links.mainField;
            linked.isLinkTable = true;
        } else {
            linked.table = subTable;
            linked.field = db.GetFieldByCaptionOrField(subTable, tab.boundField);
            linked.condition = NarrowingPart(tab.addCondition);
        }
        if (CanFindRows(linked))
            tables.push_back(linked);
    }
    return tables;
}

}  // namespace

RowSet LinkedTable::RowsOf(const RowSet& records) const {
    // Without such references a single set covers all records: for main values 3 and 4 it holds
    // the rows whose link field is 3 or 4.
    const RowSet rows =
        NamesRecordAbove(condition)
            ? RowsOfEach(*this, records)
            : RowSet::WithValues(table, field, records.ValuesOf(mainField)).Where(condition);
    // Rows that the user may not see are left out here. AddRowsBelongingTo in innerlinks.cpp needs
    // them and therefore builds its sets itself instead of calling this.
    return rows.Where(GetRecordsPermissionWhere(table));
}

std::vector<LinkedTable> GetLinkedTables(const QString& table) {
    CDb& db = CDb::Instance();
    const ReadLock lock(db.Con());
    const TableSettings settings(table);
    return LinkedTablesOf(
        table, SubTableDefinition::FromText(db.GetSubTables(db.UserID(), table, &settings.All())));
}

std::vector<LinkedTable> GetLinkedTablesOfAllUsers(const QString& table) {
    const ReadLock lock(CDb::Instance().Con());
    SettingsList settings;
    Require(TableToDictionary(settings,
                              u"SELECT SettingName, SettingValue FROM tblSettings "
                              u"WHERE SettingName LIKE '%.SubTables'"_s));
    std::vector<SubTableDefinition> tabs;
    for (const auto& [name, text] : settings) {
        const QString owner = name.section(u'.', -2, -2);
        // Tabs stored under the name that PairName gives for the table count as its own too.
        if (owner != table && owner != PairName(table))
            continue;
        // Users often share the same tab, and a definition equal to one already collected is
        // skipped so that its table is not listed twice.
        for (const SubTableDefinition& tab : SubTableDefinition::FromText(text))
            if (std::ranges::find(tabs, tab) == tabs.end())
                tabs.push_back(tab);
    }
    return LinkedTablesOf(table, tabs);
}
