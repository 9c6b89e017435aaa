#include "db/records/triggers.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/formulas/fieldreferences.h"
#include "db/formulas/subselects.h"
#include "db/host.h"
#include "db/rows/fieldtexts.h"
#include "db/rows/formstate.h"
#include "db/statements.h"
#include "db/tables/fields.h"
#include "sql/clauses.h"
#include "sql/sqlname.h"
#include "sql/sqltext.h"
#include "util/files/operations.h"
#include "util/files/paths.h"
#include "util/messages.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

/// The record as it stands in the database now: what a form shows lacks its defaults and key.
class SavedRecord final : public RecordView {
public:
    explicit SavedRecord(const RecordChange& change) : m_change(change) {
        // A view may not show the record any more.
        for (const QString& source : {change.table, change.baseTable})
            if (!change.keyField.isEmpty() && Rows()->Eof())
                OpenRecordset(
                    m_rows,
                    u"SELECT * FROM %1 WHERE %2 = %3"_s.arg(
                        QuoteName(source), QuoteName(change.keyField), QString::number(change.key)),
                    {.cursor = Recordset::Static});
    }

    QString DbTable() const override { return m_change.table; }
    QString BaseDbTable() const override { return m_change.baseTable; }
    Recordset* Rows() const override { return &m_rows; }
    bool IsAddingRow() const override { return false; }
    bool HasFields() const override { return true; }
    /// A record without a key can't be read again, but its new values are known.
    std::optional<ViewField> FindField(const QString& name) const override {
        const RecordChange::FieldChange* field = m_rows.Eof() ? m_change.Find(name) : nullptr;
        if (!field)
            return {};
        return ViewField{.dataField = name,
                         .value = field->newValue,
                         .type = GetFieldType(m_change.table, name).type};
    }
    std::optional<ViewField> FindFieldByCaption(const QString&) const override { return {}; }

private:
    const RecordChange& m_change;
    mutable Recordset m_rows;
};

struct Trigger {
    QString when;
    QString field;
    QString operation;
    QString sql;

    bool IsOfField() const { return when == u"WhenFieldUpdate" || when == u"При изменении поля"; }
    bool IsStatement() const {
        return operation.isEmpty() || operation == u"SQL" || operation == u"SQL команда";
    }
    bool Fires(const RecordChange& change) const {
        if (IsOfField())
            return change.Find(field);
        return change.isNew ? when == u"WhenInsert" || when == u"При добавлении записи"
                            : when == u"WhenUpdate" || when == u"При изменении записи";
    }
};

std::vector<Trigger> TriggersOf(const RecordChange& change) {
    std::vector<Trigger> triggers;
    const auto rows = XmlToRecordset(CDb::Instance().GetDbSetting(change.table + u".Triggers"_s));
    for (; !rows->Eof(); rows->MoveNext()) {
        const auto text = [&](const QString& field) {
            return Values::ToText(GetFieldText(rows.get(), field));
        };
        const Trigger trigger{text(u"When"_s), text(u"Field"_s), text(u"OperationType"_s),
                              text(u"Sql"_s)};
        if (GetFieldText(rows.get(), u"TurnOn"_s).toBool() && trigger.Fires(change))
            triggers.push_back(trigger);
    }
    return triggers;
}

/// UPDATE tblDocs SET File = 'C:\Docs\' & .. WHERE ..: the file shall follow its new name.
std::optional<TriggerRun::Rename> RenameOf(const QString& update) {
    const SqlText text(update);
    const auto find = [&](size_t from, QStringView word) {
        while (from + 1 < text.Size() && !text.IsWord(from, word))
            from = text.Next(from);
        return from;
    };
    const size_t set = find(0, u"SET");
    if (!text.IsWord(0, u"UPDATE") || !text.IsSymbol(set + 2, u"="))
        return {};
    const size_t where = find(set + 3, u"WHERE");
    if (!text.IsWord(where, u"WHERE"))
        return {};
    const QString path = text.Written({set + 3, where});
    if (!path.contains(u'/') && !path.contains(u'\\'))
        return {};

    Recordset rows;
    const QString sql = u"SELECT %1, (%2) FROM %3 WHERE %4"_s.arg(
        text.Written({set + 1, set + 2}), path, QuoteName(GetSqlSourceTable(update)),
        GetSqlWhereCondition(update));
    if (!OpenRecordset(rows, sql, {.cursor = Recordset::Static}) || rows.Eof())
        return {};
    const TriggerRun::Rename rename{Values::ToText(rows.Fields(0).Value()),
                                    Values::ToText(rows.Fields(1).Value())};
    return IsAbsolutePath(rename.newPath) ? std::optional(rename) : std::nullopt;
}

}  // namespace

TriggerRun RunTriggers(const RecordChange& change) {
    TriggerRun run;
    const std::vector<Trigger> triggers = TriggersOf(change);
    if (triggers.empty())
        return run;
    const SavedRecord record(change);
    for (const Trigger& trigger : triggers) {
        const bool isStatement = trigger.IsStatement();
        const QString text = ResolveFieldReferences(
            trigger.sql,
            {.context = &record, .forStoring = isStatement, .plainText = !isStatement});
        if (!isStatement && !text.isEmpty())
            run.filesToOpen += text;
        if (!isStatement || text.isEmpty() || run.failure)
            continue;
        const auto rename = trigger.IsOfField() ? RenameOf(text) : std::nullopt;
        // A sub-select without a row stores an empty value of its type, not Null. One that can't
        // be worked out alone, because it names fields of the changed row, is the database's.
        if (!ExecuteSql(InlineUpdateSubselects(text).value_or(text))) {
            run.failure = {text, CurrentError::Last().description};
            continue;
        }
        run.statementsRan = true;
        if (rename)
            run.renames.push_back(*rename);
    }
    // What failed here is no failure of the save.
    CurrentError::Last().Clear();
    return run;
}

bool FinishTriggers(const TriggerRun& run) {
    constexpr int fileLink = 1;
    for (const TriggerRun::Rename& rename : run.renames)
        RenameStoredFile(fileLink, rename.newPath, rename.oldPath, false);
    for (const QString& path : run.filesToOpen)
        Host::Installed().OpenFileInShell(path, u"Триггеры"_s);
    if (run.failure) {
        Host::Installed().CopyToClipboard(run.failure->statement);
        Messages::Installed().ShowMessage(
            u"ОШИБКА в DoTriggers: %1\r\n\r\nКоманда: %2\r\n\r\nПроверьте триггер!"_s.arg(
                run.failure->reason, run.failure->statement),
            Messages::Icon::Critical);
    }
    return run.statementsRan;
}
