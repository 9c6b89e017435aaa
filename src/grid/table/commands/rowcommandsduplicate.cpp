#include "db/allornothing.h"
#include "db/choices.h"
#include "db/formulas/fielddefaults.h"
#include "db/host.h"
#include "db/records/history.h"
#include "db/records/linkedtables.h"
#include "db/records/triggers.h"
#include "db/schema/indexes.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "db/users/rights.h"
#include "grid/table/commands/rowcommands.h"
#include "grid/table/mygrid.h"
#include "sql/sqlname.h"
#include "ui/grid/gridcontrol.h"
#include "util/messages.h"
#include "util/text/quote.h"
#include "util/text/russian.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// Copies rows inside their table by what each field gets: its own name, or another value as SQL.
class RowCopy {
public:
    explicit RowCopy(const QString& table) : m_table(GetBaseTable(table)) {
        for (const FieldShape& field : FieldsOf(m_table)) {
            if (!field.counter && !IsReplicationField(field.name))
                Set(field.name, QuoteName(field.name));
        }
    }
    void Set(const QString& field, const QString& sql) { m_values[field] = sql; }
    void LeaveOut(const QString& field) { m_values.erase(field); }
    void Run(const QString& field, const QString& literals) const {
        QStringList names, values;
        for (const auto& [name, sql] : m_values) {
            names += QuoteName(name);
            values += sql;
        }
        CDb::Instance().Con().Execute(
            u"INSERT INTO %1 (%2) SELECT %3 FROM %1 WHERE %4 IN (%5)"_s.arg(
                QuoteName(m_table), names.join(u", "), values.join(u", "), QuoteName(field),
                literals));
    }

private:
    const QString m_table;
    std::map<QString, QString> m_values;
};

void CopyLinkedRows(const LinkedTable& linked, const QString& oldKey, qint64 newKey) {
    const CDb::ChosenRecords rows = GetLinkedRows(linked, oldKey);
    if (rows.literals.isEmpty())
        return;
    RowCopy copy(linked.table);
    for (const QString& field : GetTableFieldNames(GetBaseTable(linked.table)))
        if (TellsRowsApart(linked.table, field))
            copy.LeaveOut(field);
    copy.Set(linked.field, QString::number(newKey));
    copy.Run(rows.field, rows.literals);
}

/// The current record of a grid on its way to be copied.
struct Original {
    explicit Original(const MyGrid& grid)
        : grid(grid), key(grid.KeyField()), keyLiteral(QString::number(grid.KeyFieldValue())) {}

    /// The first field in which every record needs a value of its own, which only the user can
    /// think of. Empty: there is none.
    QString FieldInTheWay() const;
    /// In a transaction. Raises; otherwise tells the new record's key.
    qint64 Copy() const;

    const MyGrid& grid;
    const QString key;
    const QString keyLiteral;

private:
    QString DefaultOf(const GridColumn& column) const {
        return GetDefaultValue(grid.DbTable(), column.DataField(), grid.Views().first());
    }
};

QString Original::FieldInTheWay() const {
    for (const GridColumn* column : grid.MainGrid().ColumnsInOrder())
        if (column->Unique() && column->Required() && DefaultOf(*column).isEmpty())
            return column->Caption();
    return {};
}

qint64 Original::Copy() const {
    RowCopy copy(grid.BaseDbTable());
    for (const QString& field : GetTableFieldNames(grid.BaseDbTable()))
        if (IsPictureField(field))
            copy.LeaveOut(field);
    for (const GridColumn* column : grid.MainGrid().ColumnsInOrder()) {
        if (!column->Unique())
            continue;
        const QString field = column->DataField();
        copy.LeaveOut(field);
        if (const QString value = DefaultOf(*column); !value.isEmpty())
            copy.Set(field, ValueToSqlForField(value, grid.BaseDbTable(), field));
    }
    copy.Run(key, keyLiteral);
    return CDb::Instance().Con().Identity();
}

/// The tables below whose rows are copied too; nothing when the user has thought better of it.
std::optional<std::vector<LinkedTable>> Confirm(const Original& record) {
    std::vector<LinkedTable> offered = GetLinkedTables(record.grid.Table().settings);
    std::erase_if(offered, [&](const LinkedTable& each) {
        return each.holdsPairs || each.mainField != record.key ||
               !FieldExistsInTable(GetBaseTable(each.table), each.field) ||
               !HasLinkedRows(each, record.keyLiteral);
    });
    if (offered.empty()) {
        const bool isWanted = Messages::Installed().AskYesNo(
            u"Дублировать запись (%1 = %2)?"_s.arg(record.key, record.keyLiteral));
        return isWanted ? std::optional(offered) : std::nullopt;
    }
    ChecklistChoice choice{
        .title = u"Записи в подчиненных таблицах"_s,
        .descriptions = {BuildDuplicateConfirmation(record.grid.MainGrid()),
                         u"ВНИМАНИЕ! Имеются связанные записи в подчиненных таблицах!"_s,
                         u"Дублировать связанные записи в подчиненных таблицах:"_s}};
    for (const LinkedTable& each : offered)
        choice.items += each.caption;
    const std::optional<Checked> checked = Host::Installed().ChooseChecked(choice);
    if (!checked)
        return {};
    std::vector<LinkedTable> chosen;
    for (const int item : checked->items)
        chosen.push_back(offered[item]);
    return chosen;
}

}  // namespace

void DuplicateRow(MyGrid& grid, int copies) {
    const Original record(grid);
    if (grid.AbsolutePozition() == 0 || copies < 1 || grid.IsReadOnlyQuery())
        return;
    Messages& messages = Messages::Installed();
    if (!MayAdd(grid.DbTable()))
        return messages.ShowNotice(u"Изменение запрещено"_s, 2);
    if (!TellsRowsApart(grid.BaseDbTable(), record.key))
        return messages.ShowMessage(
            u"Дублирование невозможно: в таблице нет поля, по которому различаются записи."_s,
            Messages::Icon::Information);
    if (const QString field = record.FieldInTheWay(); !field.isEmpty())
        return messages.ShowMessage(
            u"Дублирование невозможно: в поле %1 у каждой записи должно быть своё значение."_s.arg(
                QuoteValue(field, u'"')),
            Messages::Icon::Information);
    const std::optional<std::vector<LinkedTable>> linked = Confirm(record);
    if (!linked)
        return;

    qint64 newKey = 0;
    std::vector<TriggerRun> triggers;
    const bool copied = AllOrNothing(u"DuplicateRow"_s, [&] {
        for (int i = 0; i < copies; ++i) {
            newKey = record.Copy();
            const RecordChange change{.table = grid.DbTable(),
                                      .baseTable = grid.BaseDbTable(),
                                      .keyField = record.key,
                                      .key = newKey,
                                      .isNew = true};
            for (const LinkedTable& each : *linked)
                CopyLinkedRows(each, record.keyLiteral, newKey);
            WriteUpdateHistory(change);
            triggers.push_back(RunTriggers(change));
        }
    });
    if (!copied)
        return;
    for (const TriggerRun& each : triggers)
        FinishTriggers(each);
    grid.Refresh({.statusText = u"Обновление..."_s, .refreshTree = true, .goToId = int(newKey)});
    const QString times = copies > 1 ? u" %1 %2"_s.arg(copies).arg(TimesWord(copies)) : QString();
    messages.ShowNotice(u"Запись дублирована"_s + times, 2);
}
