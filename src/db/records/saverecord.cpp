#include "db/records/saverecord.h"

#include "data/backend.h"
#include "data/unansweredcommit.h"
#include "db/records/confidential.h"
#include "db/records/rowsave.h"
#include "db/tables/fields.h"
#include "db/tables/keyfield.h"
#include "db/tables/tables.h"
#include "sql/filters/filtercondition.h"
#include "sql/text/sqlname.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

/// One record of a view's base table, opened with the view's own columns under the view's names.
class OpenRecord final : public RecordView {
public:
    /// Without a key it starts a new record.
    OpenRecord(const QString& table, const QVariant& key);

    void Set(const QString& field, const QVariant& value);
    bool IsChanged() const;
    QVariant Key() const { return m_rows.Fields(m_keyColumn).Value(); }

    QString DbTable() const override { return m_table; }
    QString BaseDbTable() const override { return m_baseTable; }
    Recordset* Rows() const override { return &m_rows; }
    bool IsAddingRow() const override { return m_rows.EditMode() == Recordset::NewRow; }
    bool HasFields() const override { return true; }
    std::optional<ViewField> FindField(const QString&) const override { return {}; }
    std::optional<ViewField> FindFieldByCaption(const QString&) const override { return {}; }

private:
    QString SelectList() const;

    const QString m_table;
    const QString m_baseTable = GetBaseTable(m_table);
    QString m_keyColumn = KeyFieldOf(m_table);
    mutable Recordset m_rows;
};

OpenRecord::OpenRecord(const QString& table, const QVariant& key) : m_table(table) {
    const bool isNew = !Values::HasValue(key);
    QString list = SelectList();
    if (m_keyColumn.isEmpty()) {
        // The view does not show the key, but the caller needs the one of a new record.
        m_keyColumn = u"StoredKey"_s;
        list += u", %1 AS %2"_s.arg(QuoteName(KeyFieldOf(m_baseTable)), m_keyColumn);
    }
    const QString where = isNew ? matchesNothing.toString() : KeyCondition(m_baseTable, key);
    m_rows.Open(u"SELECT %1 FROM %2 WHERE %3"_s.arg(list, QuoteName(m_baseTable), where),
                CDb::Instance().Con(), Recordset::Keyset, Recordset::Optimistic);
    if (isNew)
        m_rows.AddNew();
    else if (m_rows.RecordCount() == 0)
        throw DbError::RowGone();
    else if (m_rows.RecordCount() > 1)
        throw DbError(DbError::Kind::Other,
                      u"Запись не сохранена: в таблице несколько записей с таким значением "
                      u"ключевого поля '%1'."_s.arg(KeyFieldOf(m_baseTable)));
}

QString OpenRecord::SelectList() const {
    const std::vector<Jet::ResultColumn> columns =
        CDb::Instance().Con().Describe(u"SELECT * FROM "_s + QuoteName(m_table)).columns;
    QStringList items;
    for (const Jet::ResultColumn& column : columns)
        if (IsOwnColumn(column, columns, m_baseTable))
            items += u"%1.%2 AS %3"_s.arg(QuoteName(m_baseTable), QuoteName(column.field),
                                          QuoteName(column.name));
    if (items.isEmpty())
        throw DbError::ReadOnly();
    return items.join(u", ");
}

void OpenRecord::Set(const QString& name, const QVariant& value) {
    if (!FieldExistsInTable(m_table, name))
        throw DbError::NoField(name);
    if (m_rows.FieldIndex(name) < 0)
        throw DbError::ReadOnly(u"Поле '%1' изменить нельзя."_s.arg(name));
    Field& field = m_rows.Fields(name);
    // An emptied editor gives an empty text, also for a number or a date.
    const bool isEmptied =
        !Ado::IsText(field.Type()) && value.typeId() == QMetaType::QString && value == QString();
    try {
        field.SetValue(isEmptied ? Values::Null() : value);
    } catch (const DbError& error) {
        throw WithoutSecret(error, m_table, name);
    }
}

bool OpenRecord::IsChanged() const {
    for (int i = 0; i < m_rows.FieldCount(); ++i)
        if (m_rows.Fields(i).IsChanged())
            return true;
    return false;
}

}  // namespace

SaveResult WriteRecord(const QString& table, const QVariant& key, const FieldValues& values,
                       const SaveOptions& options) {
    Connection& connection = CDb::Instance().Con();
    if (!Values::HasValue(key))
        connection.GetBackend().RefuseRepetition();
    // The lock comes first, so that no read below can fail unnoticed or go out of date.
    Transaction transaction(connection);
    OpenRecord record(table, key);
    Recordset& rows = *record.Rows();
    for (const auto& [field, value] : options.automatic) {
        record.Set(field, value);
        rows.Fields(field).MarkAutomatic();
    }
    for (const auto& [field, value] : values)
        record.Set(field, value);
    if (record.IsAddingRow()) {
        FillDefaults(table, rows, options.view ? *options.view : record);
        if (values.empty() && !record.IsChanged())
            return {.key = Values::Null()};
    }

    RowSave save({.table = table, .parent = options.parent, .key = key}, rows);
    for (size_t i = 0; options.seen && i < options.seen->size(); ++i) {
        auto& [field, value] = (*options.seen)[i];
        save.Saw(field, std::exchange(value, rows.Fields(field).OriginalValue()));
    }
    save.BeforeWrite();
    rows.Update();
    const SaveResult result{.key = record.Key(), .followUp = save.AfterWrite()};
    try {
        transaction.Commit();
    } catch (const UnansweredCommit& error) {
        if (options.unanswered && error.Commit() != 0)
            *options.unanswered = {error.Commit(), values, result};
        throw;
    }
    return result;
}

SaveResult SaveRecord(const QString& table, const QVariant& key, const FieldValues& values,
                      const SaveOptions& options) {
    const SaveResult result = WriteRecord(table, key, values, options);
    FinishFollowUp(result.followUp);
    return result;
}
