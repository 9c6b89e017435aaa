/*
 * Keeps links between rows of one record consistent when that record is copied or gets a new row.
 * The constructor of InnerLinks gathers the originals with the rows that belong to them and notes
 * which copied fields may point into that set. Restore, called once the copies exist and their
 * keys are known, rewrites those fields in the copies. DropForeignLinks uses the same idea of
 * belonging for a single new row, before it is written.
 */
#include "db/records/innerlinks.h"

#include "db/records/linkedtables.h"
#include "db/schema/columns.h"
#include "db/settings/tablesettings.h"
#include "db/tables/fields.h"
#include "db/tables/keyfield.h"
#include "db/tables/tables.h"
#include "sql/text/sqlname.h"
#include "util/text/literals.h"
#include "util/values/compare.h"
#include "util/values/value.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// Adds the rows that belong to the records. Those that are hidden from the user belong to them
/// too.
void AddRowsBelongingTo(const RowSet& records, RowsByTable& all) {
    for (const LinkedTable& tab : GetLinkedTablesOfAllUsers(records.table)) {
        const StoredField link = GetStoredField(tab.table, tab.field);
        // Rows of a link table are not gathered as belonging rows. A tab on a view is skipped too
        // when its link column is stored in a table other than the view's base table, because the
        // values would then not identify rows of that base.
        if (tab.isLinkTable || !Values::SameText(link.table, GetBaseTable(tab.table)))
            continue;
        AddRows(all, RowSet::WithValues(link.table, link.field, records.ValuesOf(tab.mainField)));
    }
}

// Two sources can demand a value: the column in the database and the Required setting of the
// table. A link may be emptied only when neither does.
bool MayBeEmpty(const QString& table, const QString& field) {
    return IsFieldNullable(table, field) && !TableSettings(table).IsFieldOn(field, u"Required"_s);
}

/// Returns the values of a field by the keys of their rows, without the empty ones.
std::map<QString, QVariant> ValuesByKey(const QString& table, const QString& field,
                                        const QVariantList& keys) {
    const QString key = KeyFieldOf(table);
    Recordset rows;
    rows.Open(u"SELECT %1, %2%3"_s.arg(QuoteName(key), QuoteName(field),
                                       RowSet::WithValues(table, key, keys).FromWhere()),
              CDb::Instance().Con(), Recordset::Static);
    std::map<QString, QVariant> values;
    // Rows with an empty value get no entry, so Find answers Null for them just as for a key that
    // was not read.
    for (; !rows.Eof(); rows.MoveNext())
        if (const QVariant value = rows.Fields(1).Value(); !Values::ToText(value).isEmpty())
            values[Values::ToText(rows.Fields(0).Value())] = value;
    return values;
}

QVariant Find(const std::map<QString, QVariant>& values, const QVariant& key) {
    // Keys are compared as text, so a number and the same number stored as text meet.
    const auto found = values.find(Values::ToText(key));
    return found == values.end() ? Values::Null() : found->second;
}

/// Returns what the links to the originals become, by their present values.
std::map<QString, QVariant> Replacements(const ForeignKey& link, const RowSet& targets,
                                         const QVariantList& linkValues, const CopiedKeys& copies) {
    // Suppose a link holds 7, row 7 is among the targets and was copied as 21. The first loop
    // enters 7 with Null, and the last one replaces that by 21. If row 7 was not copied, Null
    // remains. A value outside the targets gets no entry at all, by which the caller knows to
    // leave that link alone.
    std::map<QString, QVariant> replacements;
    const RowSet named = RowSet::WithValues(targets.table, link.targetField, linkValues);
    for (const QVariant& value : named.Where(targets.condition).ValuesOf(link.targetField))
        replacements[Values::ToText(value)] = Values::Null();
    const auto copied = copies.find(targets.table);
    if (copied == copies.end())
        return replacements;
    // Originals and copies are read together because the link may point to another field than the
    // key; the values of that field have to be looked up on both sides.
    QVariantList keys;
    for (const auto& [original, copy] : copied->second)
        keys << original << copy;
    const std::map<QString, QVariant> values = ValuesByKey(targets.table, link.targetField, keys);
    for (const auto& [original, copy] : copied->second)
        if (const QVariant value = Find(values, original); Values::HasValue(value))
            replacements[Values::ToText(value)] = Find(values, copy);
    return replacements;
}

}  // namespace

InnerLinks::InnerLinks(const std::vector<RowSet>& originals) {
    RowsByTable targets;
    QStringList tables;
    for (const RowSet& records : originals) {
        const RowSet stored = records.Stored();
        tables += stored.table;
        AddRows(targets, stored);
        // This takes the records as given, since sub-tables are looked up under that table or view
        // name, whereas the set of targets and the list of tables use the stored form.
        AddRowsBelongingTo(records, targets);
    }
    // The targets must be complete before this loop, because each link keeps its own copy of the
    // rows.
    for (const auto& [table, rows] : targets)
        for (const ForeignKey& key : ProvenForeignKeysTo(table))
            if (tables.contains(key.table) && !GetFieldType(key.table, key.field).counter)
                m_links.push_back({key, rows, MayBeEmpty(key.table, key.field)});
}

void InnerLinks::Restore(const CopiedKeys& copies) const {
    for (const Link& link : m_links)
        if (copies.contains(link.key.table))
            Restore(link, copies);
}

void InnerLinks::Restore(const Link& link, const CopiedKeys& copies) {
    const auto& [table, field, targetField] = link.key;
    const auto& rows = copies.at(table);
    QVariantList originals;
    for (const auto& [original, copy] : rows)
        originals += original;
    // The links are read from the originals, whose values tell which row was meant, and not from
    // the copies.
    const std::map<QString, QVariant> named = ValuesByKey(table, field, originals);
    QVariantList linkValues;
    for (const auto& [key, value] : named)
        linkValues += value;
    const std::map<QString, QVariant> replacements =
        Replacements(link.key, link.targets, linkValues, copies);
    for (const auto& [original, copy] : rows) {
        const auto replacement = replacements.find(Values::ToText(Find(named, original)));
        // The copy keeps its present value in two cases: the link leads outside the targets, or it
        // would become empty although the field needs a value.
        if (replacement == replacements.end() ||
            (!Values::HasValue(replacement->second) && !link.mayBeEmpty))
            continue;
        const QString literal =
            Values::HasValue(replacement->second)
                ? ToSqlLiteral(replacement->second, GetFieldType(table, field).type)
                : u"NULL"_s;
        CDb::Instance().Con().Execute(u"UPDATE %1 SET %2 = %3 WHERE %4"_s.arg(
            QuoteName(table), QuoteName(field), literal, KeyCondition(table, copy)));
    }
}

void DropForeignLinks(FieldValues& values, const QString& table, const ParentLink& above,
                      const QVariant& value) {
    const ReadLock lock(CDb::Instance().Con());
    const RowSet record = RowSet::WithValues(above.parentTable, above.parentField, {value});
    RowsByTable belonging;
    AddRowsBelongingTo(record, belonging);
    // Only links to tables that appear in this set are examined; a link to any other table stays
    // in the values.
    for (const auto& [target, rows] : belonging) {
        for (const ForeignKey& key : ProvenForeignKeysTo(target)) {
            // For a new conclusion of patient 3 with visit 12, the visits of patient 3 are
            // searched for 12. If that visit is another patient's, the count is 0 and the value is
            // left out. The query stands last, after the tests that spare it for unrelated, empty
            // or required fields.
            std::erase_if(values, [&](const auto& each) {
                const StoredField field = GetStoredField(table, each.first);
                return field.table == key.table && field.field == key.field &&
                       Values::HasValue(each.second) && MayBeEmpty(key.table, key.field) &&
                       RowSet::WithValues(target, key.targetField, {each.second})
                               .Where(rows.condition)
                               .Count() == 0;
            });
        }
    }
}
