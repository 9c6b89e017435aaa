#include "db/records/rowsave.h"

#include "db/formulas/fielddefaults.h"
#include "db/passwords.h"
#include "db/records/confidential.h"
#include "db/records/recordname.h"
#include "db/settings/tablesettings.h"
#include "db/tables/fields.h"
#include "db/tables/keyfield.h"
#include "db/tables/tables.h"
#include "db/users/rights.h"
#include "util/values/compare.h"
#include "util/values/value.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

std::vector<Jet::ResultColumn> ColumnsOf(Recordset& rows) {
    std::vector<Jet::ResultColumn> columns;
    for (int i = 0; i < rows.FieldCount(); ++i)
        columns.push_back(rows.Fields(i).Column());
    return columns;
}

/// Returns the table whose rights and settings apply to a field: the target's table or its link
/// table. Returns an empty text for a field that a save never writes.
QString OwnerOf(const Field& field, const SaveTarget& target, Recordset& rows) {
    const Jet::ResultColumn column = field.Column();
    if (!target.linkTable.isEmpty() && Values::SameText(column.table, target.linkTable))
        return target.linkTable;
    return IsOwnColumn(column, ColumnsOf(rows), GetBaseTable(target.table)) ? target.table
                                                                            : QString();
}

/// Where both tables of a many-to-many query have a field, its column is called "table.field".
QString NameIn(const QString& owner, const Field& field) {
    return FieldExistsInTable(owner, field.Name()) ? field.Name() : field.Column().field;
}

bool MayWriteRow(const QString& owner, const SaveTarget& target, Recordset& rows, bool isNew) {
    if (isNew)
        return MayAdd(owner);
    // Without a rule the record is not looked up, so one that has left its view can still be saved.
    if (ChangeableRecordsWhere(owner).isEmpty())
        return true;
    if (owner == target.linkTable)
        return MayChange(owner, rows.Fields(owner + u'.' + KeyFieldOf(owner)).OriginalValue());
    return Values::HasValue(target.key) ? MayChange(owner, target.key) : MayChange(owner, rows);
}

bool IsPicture(const Field& field) {
    return field.Type() == Ado::LongVarBinary || IsPictureField(field.Name());
}

/// Returns what is stored in the field in words: "Врач: Лаптева И. В. кардиолог".
QString DescribeValue(const QString& owner, const QString& name, const Field& field) {
    QString caption = CaptionOf(owner, name);
    QString text = Values::ToText(field.OriginalValue());
    if (const std::optional<JoinedColumn> joined = FindJoinedColumn(owner, field)) {
        const QString& other = joined->source.otherTable;
        caption = CaptionOf(owner, joined->column);
        text = Values::HasValue(field.OriginalValue())
                   ? NamesOfRecords(other, KeyCondition(other, field.OriginalValue()), {}).value(0)
                   : QString();
    }
    constexpr int enough = 300;
    if (IsConfidentialField(owner, name))
        text = maskedValue;
    else if (text.size() > enough)
        text = text.left(enough) + u'…';
    return caption + u": "_s + (text.isEmpty() ? u"(пусто)"_s : text);
}

/// Returns the change of the owner's record, which is added to the list if it is not there yet.
RecordChange& ChangeOf(const QString& owner, bool isNew, std::vector<RecordChange>& changes) {
    const auto found = std::ranges::find(changes, owner, &RecordChange::table);
    if (found != changes.end())
        return *found;
    return changes.emplace_back(RecordChange{.table = owner,
                                             .baseTable = GetBaseTable(owner),
                                             .keyField = KeyFieldOf(owner),
                                             .isNew = isNew});
}

/// Completes the change with the key and the values of the row that has just been written.
void TakeWrittenRow(RecordChange& change, Recordset& rows) {
    const std::vector<Jet::ResultColumn> columns = ColumnsOf(rows);
    const QString storedKey = KeyFieldOf(change.baseTable);
    for (int i = 0; i < rows.FieldCount(); ++i) {
        const Field& field = rows.Fields(i);
        if (!IsOwnColumn(columns[i], columns, change.baseTable) || IsPicture(field) ||
            IsPasswordField(field))
            continue;
        if (columns[i].field == storedKey)
            change.key = field.Value();
        change.written.push_back(
            {.dataField = field.Name(), .value = field.Value(), .type = field.Type()});
    }
}

}  // namespace

bool IsOwnColumn(const Jet::ResultColumn& column, const std::vector<Jet::ResultColumn>& columns,
                 const QString& baseTable) {
    const auto isOfBaseTable = [&](const Jet::ResultColumn& each) {
        return Values::SameText(each.table, baseTable) && !IsCalcField(each.name);
    };
    // A view that joins the table to itself shows its own record first.
    return isOfBaseTable(column) &&
           column.source == std::ranges::find_if(columns, isOfBaseTable)->source;
}

bool MayWriteField(const SaveTarget& target, Recordset& rows, const QString& field, bool isNew) {
    const ReadLock lock(CDb::Instance().Con());
    const QString owner = OwnerOf(rows.Fields(field), target, rows);
    return MayChangeField(owner, NameIn(owner, rows.Fields(field))) &&
           MayWriteRow(owner, target, rows, isNew);
}

void RequireChangeableField(const QString& table, const QString& field) {
    if (!MayChange(table) || !MayChangeField(table, field))
        throw ChangeRefusal();
    const std::vector<Jet::ResultColumn> columns = ::ColumnsOf(table);
    const auto column = std::ranges::find(columns, field, &Jet::ResultColumn::name);
    if (column == columns.end() || !IsOwnColumn(*column, columns, GetBaseTable(table)))
        throw DbError::ReadOnly(u"Поле '%1' изменить нельзя."_s.arg(CaptionOf(table, field)));
}

RowSave::RowSave(SaveTarget target, Recordset& rows) : m_target(std::move(target)), m_rows(rows) {
    // The recordset knows by itself where a field comes from, so no failed read can hide a
    // password.
    for (int i = 0; i < rows.FieldCount(); ++i) {
        Field& field = rows.Fields(i);
        if (!IsPasswordField(field) || !field.IsChanged())
            continue;
        try {
            const QString typed = field.Value().toString();
            // Nobody sees the old one, so an empty box means that it stays. So do the stars of a
            // cell that was copied.
            const bool stays = typed.isEmpty() || typed == maskedValue;
            field.SetValue(stays ? field.OriginalValue() : ToStoredPassword(typed));
        } catch (const DbError& error) {
            throw WithoutSecret(error, m_target.table, field.Name());
        }
    }
    for (int i = 0; i < rows.FieldCount(); ++i) {
        const Field& field = rows.Fields(i);
        if (!IsPicture(field) && !IsPasswordField(field) && field.IsChanged())
            m_seen[i] = field.OriginalValue();
    }
}

void RowSave::Saw(const QString& field, const QVariant& value) {
    const auto seen = m_seen.find(m_rows.FieldIndex(field));
    if (seen != m_seen.end())
        seen->second = value;
}

void RowSave::RequireSeenValues() const {
    QStringList unseen;
    for (const auto& [index, seen] : m_seen) {
        const Field& field = m_rows.Fields(index);
        // Both may have entered the same.
        if (!field.IsChanged() || field.IsAutomatic() ||
            Values::ToText(field.OriginalValue()) == Values::ToText(seen))
            continue;
        const QString owner = OwnerOf(field, m_target, m_rows);
        if (!owner.isEmpty())
            unseen += DescribeValue(owner, NameIn(owner, field), field);
    }
    if (!unseen.isEmpty())
        throw DbError(DbError::Kind::Denied,
                      u"Пока Вы вводили, в этой записи изменилось:\n\n%1\n\n"
                      u"Ваши изменения ещё не сохранены. Чтобы записать их поверх, сохраните "
                      u"запись ещё раз."_s.arg(unseen.join(u'\n')));
}

void RowSave::RenewNumbers() {
    for (int i = 0; i < m_rows.FieldCount(); ++i) {
        Field& field = m_rows.Fields(i);
        const QString name = field.Name();
        const bool isLink = m_target.parent && m_target.parent->linkField == name;
        if (!field.IsAutomatic() || isLink || !HasRunningNumber(m_target.table, name))
            continue;
        const QString shown = Values::ToText(field.Value());
        const QString next = GetDefaultValue(m_target.table, name);
        if (next.isEmpty() || next == shown)
            continue;
        field.SetValue(next);
        field.MarkAutomatic();
        m_renewedNumbers +=
            u"%1: %2 (вместо %3)"_s.arg(CaptionOf(m_target.table, name), next, shown);
    }
}

void RowSave::BeforeWrite() {
    const bool isNew = m_rows.EditMode() == Recordset::NewRow;
    if (isNew)
        RenewNumbers();
    else
        // First, since the recordset takes the stored values as seen when anything below fails.
        RequireSeenValues();
    for (int i = 0; i < m_rows.FieldCount(); ++i) {
        const Field& field = m_rows.Fields(i);
        if (!field.IsChanged())
            continue;
        const QString owner = OwnerOf(field, m_target, m_rows);
        if (owner.isEmpty())
            throw DbError::ReadOnly(u"Поле '%1' изменить нельзя."_s.arg(field.Name()));
        const QString name = NameIn(owner, field);
        if (!field.IsAutomatic() && !MayChangeField(owner, name))
            throw ChangeRefusal();
        if (!field.IsAutomatic())
            RequireJoinedRecord(owner, field);
        RecordChange& change = ChangeOf(owner, isNew, m_changes);
        if (!IsPicture(field))
            change.Add(name, field.OriginalValue(), field.Value());
    }
    if (m_changes.empty())
        ChangeOf(m_target.table, isNew, m_changes);
    for (const RecordChange& change : m_changes)
        if (!MayWriteRow(change.table, m_target, m_rows, isNew))
            throw ChangeRefusal();
    if (isNew && m_target.parent)
        RequireParent(*m_target.parent, m_rows.Fields(m_target.parent->linkField).Value());
}

FollowUp RowSave::AfterWrite() {
    // All are read before the first trigger runs, which may change or delete the row.
    for (RecordChange& change : m_changes)
        TakeWrittenRow(change, m_rows);
    FollowUp followUp{.renewedNumbers = m_renewedNumbers};
    for (const RecordChange& change : m_changes) {
        const bool hasSettings = m_target.settings && change.table == m_target.table;
        followUp.Append(hasSettings ? RunFollowUp(change, *m_target.settings)
                                    : RunFollowUp(change, TableSettings(change.table)));
    }
    return followUp;
}
