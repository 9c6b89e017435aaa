#include "db/records/triggers.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/formulas/fieldreferences.h"
#include "db/formulas/subselects.h"
#include "db/host.h"
#include "db/records/confidential.h"
#include "db/settings/trigger.h"
#include "db/statements.h"
#include "db/tables/keyfield.h"
#include "db/tables/tables.h"
#include "sql/text/clauses.h"
#include "sql/text/sqlname.h"
#include "sql/text/sqltext.h"
#include "util/files/fileerror.h"
#include "util/files/operations.h"
#include "util/files/paths.h"
#include "util/messages.h"
#include "util/values/compare.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

/// The record as it is stored now, with its key and calculated fields.
class SavedRecord final : public RecordView {
public:
    explicit SavedRecord(const RecordChange& change) : m_change(change) {
        // The record may no longer meet the view's condition.
        for (const QString& source : {change.table, change.baseTable}) {
            if (!Values::HasValue(change.key) || KeyFieldOf(source).isEmpty())
                continue;
            m_rows.Open(u"SELECT TOP 2 * FROM %1 WHERE %2"_s.arg(QuoteName(source),
                                                                 KeyCondition(source, change.key)),
                        CDb::Instance().Con(), Recordset::Static);
            if (m_rows.RecordCount() == 1)
                return;
            m_rows.Close();
        }
    }

    /// From now on confidential fields read as asterisks, for a statement that the user will see.
    void MaskConfidential() { m_isMasked = true; }

    QString DbTable() const override { return m_change.table; }
    QString BaseDbTable() const override { return m_change.baseTable; }
    Recordset* Rows() const override { return &m_rows; }
    bool IsAddingRow() const override { return false; }
    bool HasFields() const override { return true; }
    std::optional<ViewField> FindField(const QString& name) const override {
        if (m_isMasked && IsConfidentialField(m_change.table, name))
            return ViewField{.dataField = name, .value = maskedValue, .type = Ado::VarWChar};
        // When the key does not single out the record, the values of the write stand in for it.
        if (m_rows.Eof())
            for (const ViewField& field : m_change.written)
                if (Values::SameText(field.dataField, name))
                    return field;
        return {};
    }
    std::optional<ViewField> FindFieldByCaption(const QString&) const override { return {}; }

private:
    const RecordChange& m_change;
    mutable Recordset m_rows;
    bool m_isMasked = false;
};

bool Fires(const Trigger& trigger, const RecordChange& change) {
    if (trigger.when == Trigger::When::FieldUpdate)
        return change.Find(trigger.field);
    return trigger.when == (change.isNew ? Trigger::When::Insert : Trigger::When::Update);
}

Triggers TriggersOf(const RecordChange& change) {
    Triggers triggers =
        TriggersFromText(CDb::Instance().GetDbSetting(change.table + u".Triggers"_s));
    std::erase_if(triggers,
                  [&](const Trigger& each) { return !each.turnOn || !Fires(each, change); });
    return triggers;
}

/// Returns the old and new path when the statement gives a stored file name a new value, as in
/// UPDATE tblDocs SET File = 'C:\Docs\' & .. WHERE .., so that the file can be renamed too.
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

QString StatementOf(const Trigger& trigger, const SavedRecord& record) {
    return ResolveFieldReferences(trigger.sql, {.context = &record, .forStoring = true});
}

/// Returns the stored table that the statement writes, or an empty text when it can't be told.
QString TableWrittenBy(const QString& statement) {
    const SqlText text(statement);
    return GetBaseTable(text.IsWord(0, u"INSERT") ? text.Value(2) : GetSqlSourceTable(statement));
}

/// Describes the failure in the current-error record without any confidential value.
TriggerRun::Failure FailureOf(const Trigger& trigger, const RecordChange& change,
                              const QString& statement) {
    const CurrentError error = CurrentError::Last();
    SavedRecord record(change);
    record.MaskConfidential();
    const QString masked = StatementOf(trigger, record);
    const bool quotesValue =
        error.kind == DbError::Kind::Mismatch || error.kind == DbError::Kind::TooLong;
    return {masked, quotesValue && masked != statement
                        ? u"Значение не подходит к типу или размеру поля."_s
                        : error.description};
}

}  // namespace

TriggerRun RunTriggers(const RecordChange& change) {
    TriggerRun run;
    const Triggers triggers = TriggersOf(change);
    if (triggers.empty())
        return run;
    const SavedRecord record(change);
    for (const Trigger& trigger : triggers) {
        if (trigger.operation == Trigger::Operation::OpenFile) {
            run.filesToOpen +=
                ResolveFieldReferences(trigger.sql, {.context = &record, .plainText = true});
            continue;
        }
        const QString text = StatementOf(trigger, record);
        if (text.isEmpty() || run.failure)
            continue;
        const auto rename =
            trigger.when == Trigger::When::FieldUpdate ? RenameOf(text) : std::nullopt;
        // A sub-select without a row stores an empty value of its type, not Null. One that can't
        // be worked out alone, because it names fields of the changed row, is left to the database.
        const SqlResult result = ExecuteSql(InlineUpdateSubselects(text).value_or(text));
        if (!result) {
            run.failure = FailureOf(trigger, change, text);
            continue;
        }
        if (result.rows != 0)
            run.writtenTables += TableWrittenBy(text);
        if (rename)
            run.renames.push_back(*rename);
    }
    run.filesToOpen.removeAll(QString());
    // A failed trigger is not a failure of the save.
    CurrentError::Last().Clear();
    return run;
}

bool FinishTriggers(const TriggerRun& run) {
    for (const TriggerRun::Rename& rename : run.renames) {
        try {
            RenameStoredFile(LinkKind::File, rename.newPath, rename.oldPath, false);
        } catch (const FileError& error) {
            Messages::Installed().ShowMessage(error.Text(), Messages::Icon::Warning);
        }
    }
    for (const QString& path : run.filesToOpen)
        Host::Installed().OpenFileInShell(path, u"Триггеры"_s);
    if (run.failure) {
        Host::Installed().CopyToClipboard(run.failure->statement);
        Messages::Installed().ShowMessage(
            u"ОШИБКА в DoTriggers: %1\r\n\r\nКоманда: %2\r\n\r\nПроверьте триггер!"_s.arg(
                run.failure->reason, run.failure->statement),
            Messages::Icon::Critical);
    }
    return !run.writtenTables.isEmpty();
}
