#include "data/replica/member/conflicts.h"

#include "data/replica/member/specialtables.h"
#include "data/replica/replica.h"
#include "data/sqlite/database.h"
#include "util/values/value.h"

#include <QDateTime>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace Replica {

namespace {

TableDeclaration ConflictsDeclaration() {
    return {.name = conflictsTable.toString(),
            .columns = {{.name = u"ID"_s, .type = u"INTEGER"_s, .key = true},
                        {.name = u"TableName"_s, .type = u"TEXT(255)"_s},
                        {.name = u"KeyFieldID"_s, .type = u"INTEGER"_s},
                        {.name = u"FieldName"_s, .type = u"TEXT(255)"_s},
                        {.name = u"LostValue"_s, .type = u"LONGTEXT"_s},
                        {.name = u"LostPic"_s, .type = u"LONGBINARY"_s},
                        {.name = u"ConflictTime"_s, .type = u"DATETIME"_s}}};
}

/// Returns the local date and time to the second, held as UTC like every date of the program.
QDateTime LocalMoment(qint64 milliseconds) {
    const QDateTime local = QDateTime::fromSecsSinceEpoch(milliseconds / 1000);
    return {local.date(), local.time(), Qt::UTC};
}

/// Returns the name of the field. For a setting it returns the name of the setting, since its key
/// says nothing to the user.
QString ShownField(const MemberTable& table, const QVariantList& values, int place) {
    for (int each = 0; each < values.size(); ++each)
        if (IsSettingName(table, table.fields[each]))
            return values[each].toString();
    return table.fields[place].column.name;
}

}  // namespace

void CreateConflictsTable(Database& file) {
    if (TableDeclaration::Read(conflictsTable.toString(), file).columns.empty())
        file.Run(ConflictsDeclaration().Text().toUtf8());
    RequireConflictsTable(file);
}

void RequireConflictsTable(Database& file) {
    const TableDeclaration stored = TableDeclaration::Read(conflictsTable.toString(), file);
    for (const ColumnDeclaration& needed : ConflictsDeclaration().columns) {
        const auto found = std::ranges::find(stored.columns, needed.name, &ColumnDeclaration::name);
        if (found == stored.columns.end() || found->type != needed.type || found->notNull)
            throw DbError(DbError::Kind::Other,
                          u"Таблица '%1' с полем '%2' нужна для синхронизации реплик. Удалить или "
                          u"изменить их нельзя."_s.arg(conflictsTable, needed.name));
    }
}

ConflictLog::ConflictLog(Database& file, const Layout& layout) : m_file(file) {
    for (const MemberTable& table : layout)
        if (table.name == conflictsTable)
            m_tableId = table.id;
}

void ConflictLog::Keep(const MemberTable& table, const RowEntry& version,
                       const QVariantList& values, int place) {
    const MemberField& field = table.fields[place];
    if (table.id == m_tableId || field.column.key || IsSettingName(table, field) ||
        IsSignInTime(table, field))
        return;
    // The table is opened only now, since a new partial replica has no tables yet when its log is
    // created.
    if (!m_ledger) {
        m_ledger.emplace(m_file, m_tableId);
        m_insert = Statement(m_file, "INSERT INTO " + conflictsTable.toUtf8() +
                                         " (TableName, KeyFieldID, FieldName, LostValue, "
                                         "LostPic, ConflictTime) VALUES (?, ?, ?, ?, ?, ?)");
    }
    const Stamp stamp = version.stamps.Greatest();
    RowEntry entry = m_ledger->Find(
        IdOf(u"%1 %2 %3"_s.arg(field.id).arg(version.identity).arg(stamp.random).toUtf8()));
    if (!entry.stamps.IsEmpty())
        return;

    const QVariant value = IsPassword(table, field) ? QVariant() : values[place];
    const bool isPicture = value.metaType().id() == QMetaType::QByteArray;
    m_insert.BindText(1, table.name);
    m_insert.Bind(2, KeyTravels(table) ? QVariant(version.key) : QVariant());
    m_insert.BindText(3, ShownField(table, values, place));
    m_insert.Bind(4, isPicture || IsBlank(value) ? QVariant() : Values::ToText(value));
    m_insert.Bind(5, isPicture ? value : QVariant());
    m_insert.Bind(6, QVariant(LocalMoment(stamp.time)));
    m_insert.Step();

    entry.key = sqlite3_last_insert_rowid(m_file.Handle());
    entry.state = RowState::Here;
    entry.stamps.AddVersion(true, stamp.time);
    m_ledger->Put(entry);
    if (!IsSettingsTable(table))
        ++m_count;
}

bool IsBlank(const QVariant& value) {
    return !Values::HasValue(value) || value == QVariant(QString());
}

}  // namespace Replica
