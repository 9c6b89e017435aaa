#include "db/records/recordcopying.h"

#include "data/backend.h"
#include "db/formulas/fielddefaults.h"
#include "db/records/followup.h"
#include "db/records/innerlinks.h"
#include "db/records/storedrecord.h"
#include "db/schema/columns.h"
#include "db/schema/indexes.h"
#include "db/settings/tablesettings.h"
#include "db/tables/fields.h"
#include "db/tables/keyfield.h"
#include "db/tables/tables.h"
#include "db/users/rights.h"
#include "sql/text/sqlname.h"
#include "util/text/literals.h"
#include "util/text/quote.h"
#include "util/values/compare.h"
#include "util/values/value.h"

#include <algorithm>
#include <map>

using namespace Qt::StringLiterals;

namespace {

/// The statement that copies rows inside their table. Every field keeps its value unless it is set.
class CopyStatement {
public:
    explicit CopyStatement(const QString& baseTable) : m_table(baseTable) {
        for (const FieldShape& field : FieldsOf(m_table))
            if (!field.counter && !IsReplicationField(field.name))
                m_values[field.name] = QuoteName(field.name);
    }

    bool Copies(const QString& field) const { return m_values.contains(field); }
    void Set(const QString& field, const QString& sql) { m_values[field] = sql; }
    /// Null is preferred to the field's default, since any number of rows may hold it.
    void Clear(const QString& field) {
        if (Copies(field) && IsFieldNullable(m_table, field))
            Set(field, u"NULL"_s);
        else
            m_values.erase(field);
    }

    void Run(const RowSet& rows) const {
        QStringList names, values;
        for (const auto& [name, sql] : m_values) {
            names += QuoteName(name);
            values += sql;
        }
        CDb::Instance().Con().Execute(u"INSERT INTO %1 (%2) SELECT %3%4 ORDER BY %5"_s.arg(
            QuoteName(m_table), names.join(u", "), values.join(u", "), rows.FromWhere(),
            QuoteName(KeyFieldOf(m_table))));
    }

private:
    const QString m_table;
    std::map<QString, QString> m_values;
};

DbError CannotCopy(const QString& reason) {
    return {DbError::Kind::ReadOnly, u"Дублирование невозможно: "_s + reason};
}

DbError NeedsOwnValue(const QString& table, const QString& field) {
    return CannotCopy(u"в поле %1 у каждой записи должно быть своё значение."_s.arg(
        QuoteValue(CaptionOf(table, field), u'"')));
}

/// Returns the default of a field of the base table, which a view may have a setting of its own
/// for.
QString DefaultOf(const StoredRecord& original, const QString& field) {
    const bool isShown = FieldExistsInTable(original.DbTable(), field);
    return GetDefaultValue(isShown ? original.DbTable() : original.BaseDbTable(), field, &original);
}

/// Returns an unused key for a table without a counter: the next number, or "A17 (2)" for "A17".
QVariant FreeKey(const QString& baseTable, const FieldShape& field, const QVariant& oldKey) {
    if (Ado::IsNumber(field.type))
        return CDb::Instance()
                   .Con()
                   .QueryValue(
                       u"SELECT MAX(%1) FROM %2"_s.arg(QuoteName(field.name), QuoteName(baseTable)))
                   .toLongLong() +
               1;
    for (int number = 2; Ado::IsText(field.type); ++number) {
        const QString suffix = u" (%1)"_s.arg(number);
        if (suffix.size() >= field.size)
            break;
        const QString key = Values::ToText(oldKey).left(field.size - suffix.size()) + suffix;
        if (RowSet::WithValues(baseTable, field.name, {key}).Count() == 0)
            return key;
    }
    throw NeedsOwnValue(baseTable, field.name);
}

/// The rows to copy from one stored table, which several tabs may show.
struct LinkedRows {
    RowSet rows;
    QStringList linkFields;
};

std::vector<LinkedRows> FindLinkedRows(const std::vector<LinkedTable>& linked,
                                       const RowSet& original) {
    std::vector<LinkedRows> all;
    for (const LinkedTable& tab : linked) {
        if (!MayAdd(tab.table))
            throw ChangeRefusal();
        RowSet rows = tab.RowsOf(original).Stored();
        // A record that names itself is its own sub-record, but is copied once.
        if (const RowSet itself = original.Stored(); rows.table == itself.table)
            rows = rows.Where(u"IIF(%1, 1, 0) = 0"_s.arg(itself.condition));
        const QString field = GetStoredField(tab.table, tab.field).field;
        const auto same = std::ranges::find(all, rows.table,
                                            [](const LinkedRows& each) { return each.rows.table; });
        if (same == all.end()) {
            all.push_back({rows, {field}});
        } else {
            same->rows = same->rows.United(rows);
            same->linkFields += field;
        }
    }
    return all;
}

/// Returns the keys of the rows with those of their copies. Only a table with a counter has them.
std::vector<std::pair<QVariant, QVariant>> CopyRows(const CopyStatement& copy, const RowSet& rows) {
    const FieldShape key = GetFieldType(rows.table, KeyFieldOf(rows.table));
    if (!key.counter) {
        copy.Run(rows);
        return {};
    }
    std::vector<std::pair<QVariant, QVariant>> keys;
    QVariantList originals = rows.ValuesOf(key.name);
    std::ranges::sort(originals, {}, [](const QVariant& key) { return key.toLongLong(); });
    for (const QVariant& original : originals) {
        copy.Run({rows.table, KeyCondition(rows.table, original)});
        keys.emplace_back(original, CDb::Instance().Con().Identity());
    }
    return keys;
}

std::vector<std::pair<QVariant, QVariant>> CopyLinkedRows(const LinkedRows& linked,
                                                          const QVariant& oldKey,
                                                          const QVariant& newKey) {
    const QString& table = linked.rows.table;
    CopyStatement copy(table);
    // An index that includes a link field stays unique, because the copies get another key there.
    const auto isLink = [&](const QString& field) { return linked.linkFields.contains(field); };
    for (const CatalogueIndex& index : CDb::Instance().Cat().Indexes(table))
        if (index.unique && std::ranges::none_of(index.columns, isLink))
            for (const QString& field : index.columns)
                copy.Clear(field);
    // Of two link fields, such as sender and receiver, one may name another record.
    for (const QString& field : linked.linkFields)
        copy.Set(field,
                 u"IIF(%1, %2, %3)"_s.arg(RowSet::WithValues(table, field, {oldKey}).condition,
                                          ToSqlLiteral(newKey, GetFieldType(table, field).type),
                                          QuoteName(field)));
    return CopyRows(copy, linked.rows);
}

}  // namespace

RecordCopying::RecordCopying(const QString& table, const QVariant& key, const QString& linkField)
    : m_table(table),
      m_baseTable(GetBaseTable(table)),
      m_key(key),
      m_linkField(GetStoredField(table, linkField).field) {
    Original();
}

RowSet RecordCopying::Original() const {
    const ReadLock lock(CDb::Instance().Con());
    if (!MayAdd(m_table))
        throw ChangeRefusal();
    if (!TellsRowsApart(m_table, KeyFieldOf(m_table)))
        throw CannotCopy(u"в таблице нет поля, по которому различаются записи."_s);
    const RowSet original = RecordWithKey(m_table, m_key);
    if (original.Visible().Count() == 0)
        throw ChangeRefusal();

    const TableSettings settings(m_table);
    for (const QString& field : GetUniqueIndexFields(m_baseTable))
        if (field != KeyFieldOf(m_baseTable) && field != m_linkField &&
            FieldExistsInTable(m_table, field) && settings.IsFieldOn(field, u"Required"_s) &&
            settings.FieldValue(field, u"DefaultValue"_s).isEmpty())
            throw NeedsOwnValue(m_table, field);
    return original;
}

std::vector<LinkedTable> RecordCopying::LinkedTables() const {
    const ReadLock lock(CDb::Instance().Con());
    const RowSet original = Original();
    std::vector<LinkedTable> tables = GetLinkedTables(m_table);
    std::erase_if(tables, [&](const LinkedTable& tab) {
        const bool holdsLink =
            Values::SameText(GetStoredField(tab.table, tab.field).table, GetBaseTable(tab.table));
        return tab.isLinkTable || !holdsLink || tab.mainField != KeyFieldOf(m_table) ||
               !MayAdd(tab.table) || tab.RowsOf(original).Count() == 0;
    });
    return tables;
}

QVariant RecordCopying::Run(const std::vector<LinkedTable>& linked, int copies) const {
    CDb::Instance().Con().GetBackend().RefuseRepetition();
    Transaction transaction(CDb::Instance().Con());
    const RowSet original = Original();
    const std::vector<LinkedRows> linkedRows = FindLinkedRows(linked, original);
    std::vector<RowSet> originals{original};
    for (const LinkedRows& each : linkedRows)
        originals.push_back(each.rows);
    const InnerLinks innerLinks(originals);
    const TableSettings settings(m_table);
    QVariant newKey;
    FollowUp followUp;
    for (int i = 0; i < copies; ++i) {
        newKey = CopyRecord(original);
        CopiedKeys copied{{m_baseTable, {{m_key, newKey}}}};
        for (const LinkedRows& each : linkedRows)
            for (const auto& keys : CopyLinkedRows(each, m_key, newKey))
                copied[each.rows.table].push_back(keys);
        innerLinks.Restore(copied);
        followUp.Append(RunFollowUp({.table = m_table,
                                     .baseTable = m_baseTable,
                                     .keyField = KeyFieldOf(m_table),
                                     .key = newKey,
                                     .isNew = true},
                                    settings));
    }
    transaction.Commit();
    if (copies > 1)
        followUp.triggers.filesToOpen.clear();
    FinishFollowUp(followUp);
    return newKey;
}

QVariant RecordCopying::CopyRecord(const RowSet& original) const {
    Connection& connection = CDb::Instance().Con();
    Recordset row;
    row.Open(u"SELECT *"_s + original.FromWhere(), connection, Recordset::Static);
    const StoredRecord record(m_table, row);
    const FieldShape key = GetFieldType(m_baseTable, KeyFieldOf(m_baseTable));

    CopyStatement copy(m_baseTable);
    for (const QString& field : GetTableFieldNames(m_baseTable))
        if (IsPictureField(field))
            copy.Clear(field);
    for (const QString& field : GetUniqueIndexFields(m_baseTable)) {
        if (field == key.name || field == m_linkField || !copy.Copies(field))
            continue;
        if (const QString value = DefaultOf(record, field); value.isEmpty())
            copy.Clear(field);
        else
            copy.Set(field, ValueToSqlForField(value, m_baseTable, field));
    }
    QVariant newKey;
    if (!key.counter) {
        const QString value = DefaultOf(record, key.name);
        const bool isFree =
            !value.isEmpty() && RowSet::WithValues(m_baseTable, key.name, {value}).Count() == 0;
        newKey = isFree ? value : FreeKey(m_baseTable, key, m_key);
        copy.Set(key.name, ToSqlLiteral(newKey, key.type));
    }
    copy.Run({m_baseTable, KeyCondition(m_baseTable, m_key)});
    return key.counter ? connection.Identity() : newKey;
}
