/*
 * Changes records from a grid: sets a yes/no field in all shown records, clears the current row,
 * and duplicates or pastes records. The public commands work on the main grid or a sub-table, and
 * those that change data first save the pending row, giving up if that fails. Most of the work
 * then runs inside RunRecordOperation, where a missing right or a read-only table is signalled by
 * an exception. New records are handed to ShowNewRecord, and bulk changes to ShowChangedRecords,
 * so that the grid follows the database.
 */
#include "grid/table/commands/recordcommands.h"

#include "db/records/bulkchange.h"
#include "db/records/copiedrecord.h"
#include "db/records/recordcopying.h"
#include "db/rows/navigation.h"
#include "db/tables/keyfield.h"
#include "db/users/rights.h"
#include "grid/cells/currentrow.h"
#include "grid/editing/rowactions.h"
#include "grid/table/commands/rowcommands.h"
#include "grid/table/commands/shownrecords.h"
#include "grid/table/mygrid.h"
#include "grid/table/subtables/subtablepage.h"
#include "grid/table/tablegrid.h"
#include "ui/boxes/inputbox.h"
#include "ui/boxes/messagebox.h"
#include "util/messages.h"
#include "util/text/numbers.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QScopeGuard>

using namespace Qt::StringLiterals;

namespace {

// Limits the number typed into the question; DuplicateRecord itself doesn't check its `copies`.
constexpr int mostCopies = 32767;

// Returns true only for an answer given about the rows that still match. If 120 rows matched when
// the question opened and 118 match afterwards, it calls itself and asks again with 118. The lists
// are compared, not their sizes, so one row replaced by another also leads to a new question.
bool ConfirmTicking(const GridControl& grid, const QString& field, bool value) {
    const QVariantList rows = TableGrid::Of(grid).MatchingRows();
    const QString question =
        u"Установить все значения поля \"%1\" в %2 для всех показанных записей?\n"
        "Всего будет обновлено записей: %3"_s.arg(grid.FindColumn(field)->Caption(),
                                                  value ? u"-1 (Да)"_s : u"0 (Нет)"_s,
                                                  QString::number(rows.size()));
    // Rows in the grid that no longer match are left alone and mentioned: with 50 in the grid and
    // 47 matching, the text is built for 3.
    const QString kept = BuildKeptRowsText(grid.DataSource()->RecordCount() - rows.size());
    // The data source is tested again after the box closes, since the grid may have lost it
    // meanwhile.
    if (MsgBox({.text = question + kept,
                .title = u"Подтверждение"_s,
                .icon = QMessageBox::Question,
                .buttons = QMessageBox::Ok | QMessageBox::Cancel}) != QMessageBox::Ok ||
        !grid.DataSource())
        return false;
    // Others may have changed the records while the question was open.
    return TableGrid::Of(grid).MatchingRows() == rows || ConfirmTicking(grid, field, value);
}

QVariantList MatchingKeys(const GridControl& grid, int keyIndex) {
    if (keyIndex < 0)
        throw DbError::ReadOnly(u"В таблице нет поля, по которому различаются записи."_s);
    // Going through the bookmarks on a clone leaves the grid's current record where it is.
    const std::unique_ptr<Recordset> rows = grid.DataSource()->Clone();
    QVariantList keys;
    for (const QVariant& bookmark : TableGrid::Of(grid).MatchingRows()) {
        try {
            rows->SetBookmark(bookmark);
            keys += rows->Fields(keyIndex).Value();
        } catch (const DbError& error) {
            // A row deleted by someone else is left out, so there may be fewer keys than the
            // question announced. Any other error ends the whole operation before a record is
            // changed.
            if (error.kind() != DbError::Kind::RowGone)
                throw;
        }
    }
    return keys;
}

BulkResult TickShownRecords(const GridControl& grid, const ShownField& shown, bool value) {
    Messages& messages = Messages::Installed();
    // Restores the status line on every way out, including an exception from reading the keys or
    // from the update.
    const auto idle = qScopeGuard([&] { messages.ShowStatus(u"Готово"_s); });
    messages.ShowStatus(u"Обновление записей..."_s);
    return TickRecords(
        shown.table, shown.field, MatchingKeys(grid, shown.keyIndex), value,
        [&](int percent) { messages.ShowStatus(u"Обновление записей... (%1%)"_s.arg(percent)); });
}

void DuplicateSubTableRow(MyGrid& owner, const SubTablePage& page, int copies) {
    Recordset& rows = *page.Grid().DataSource();
    const QString key = KeyFieldOf(page.DbTable());
    // The key value is read before the question, so the copy is of the record that was current
    // when the command began. A table without a key field passes an invalid QVariant.
    const RecordCopying copying(page.DbTable(),
                                key.isEmpty() ? QVariant() : rows.Fields(key).Value(),
                                page.NewRowOptions().parent->linkField);
    Messages& messages = Messages::Installed();
    if (!messages.AskYesNo(u"Дублировать запись %1?"_s.arg(GetRecordIdText(&rows))))
        return;
    ShowNewRecord(owner, page.Grid(), copying.Run({}, copies));
    messages.ShowNotice(BuildDuplicatedNotice(copies), 2);
}

// Reads the clipboard anew at each call. It may change between offering the command and running
// it, which is why Paste tests for an empty record itself.
CopiedRecord RecordOnClipboard() {
    return CopiedRecord::FromText(QGuiApplication::clipboard()->text());
}

void Paste(MyGrid& owner, GridControl& grid) {
    const QString table = grid.Table().name;
    Messages& messages = Messages::Installed();
    const CopiedRecord record = RecordOnClipboard();
    if (record.IsEmpty())
        return messages.ShowMessage(u"В буфере обмена нет скопированной записи."_s,
                                    Messages::Icon::Information);
    const SubTablePage* page = SubTablePage::Of(grid);
    const SaveOptions options = page ? page->NewRowOptions() : SaveOptions();
    // Under a parent record the values are fitted to the link as well. Whenever `parent` is set,
    // `automatic` must have at least one entry, because front() of an empty list is undefined.
    const FieldValues values = options.parent ? record.ValuesBelow(table, *options.parent,
                                                                   options.automatic.front().second)
                                              : record.ValuesFor(table);
    // Stops here so that no record without pasted values is saved.
    if (values.empty())
        return messages.ShowMessage(
            u"В скопированной записи нет полей, которые можно вставить в эту таблицу."_s,
            Messages::Icon::Information);
    // The number is that of the fields that fit, not of all copied ones: if 4 of 12 fit, the
    // question says 4. A record of the same table is pasted without asking.
    if (record.IsForeignTo(table) &&
        !messages.AskDestructive(u"В буфере обмена запись другой таблицы. Вставить из неё "
                                 "совпадающие поля (всего %1)?"_s.arg(values.size())))
        return;
    messages.ShowStatus(u"Вставляем..."_s);
    auto idle = qScopeGuard([&] { messages.ShowStatus(u"Готово"_s); });
    ShowNewRecord(owner, grid, SaveRecord(table, {}, values, options).key);
    // The guard is for a failed save. After success it is dismissed, so that it doesn't write over
    // the status line.
    idle.dismiss();
    messages.ShowNotice(u"Запись вставлена"_s, 2);
}

}  // namespace

void SetFieldForAllRecords(MyGrid& owner, GridControl& grid, const QString& field, bool value) {
    // Saving comes first, and the source and column are tested after it, as they are used below
    // without further checks.
    if (!owner.CommitPending() || !grid.DataSource() || !grid.FindColumn(field))
        return;
    RunRecordOperation(u"SetFieldForAllRecords"_s, [&] {
        if (!OffersChanges(owner, grid))
            throw ChangeRefusal();
        // The column may show a field of another table, so the check of rights and the update go
        // by the table and field found here, while the question uses the column's own name.
        const ShownField shown = ShownField::Of(grid, field);
        RequireChangeableField(shown.table, shown.field);
        if (!ConfirmTicking(grid, field, value))
            return;
        const BulkResult result = TickShownRecords(grid, shown, value);
        // The grid is brought up to date before the result is reported, so the message box opens
        // over the new values.
        ShowChangedRecords(owner, grid);
        const QString changed = u"Обновлено записей: %1"_s.arg(result.changed);
        if (result.skipped == 0)
            return Messages::Installed().ShowNotice(changed, 2);
        Messages::Installed().ShowMessage(changed + u'\n' + BuildSkippedText(result.skipped),
                                          Messages::Icon::Information);
    });
}

void ClearCurrentRow(MyGrid& owner, GridControl& grid) {
    // Position 0 means that there is no current record to clear.
    if (!owner.CommitPending() || RecordsetPosition(grid.DataSource().get()) == 0)
        return;
    RunRecordOperation(u"ClearEditableCells"_s, [&] {
        if (!OffersChanges(owner, grid) || !MayChange(grid.Table().name, *grid.DataSource()))
            throw ChangeRefusal();
        if (!grid.AllowUpdate())
            throw DbError::ReadOnly(u"Записи этой таблицы изменяются только в форме."_s);
        // The row is read again before clearing, so that the change starts from its present state.
        // If that fails, nothing is cleared.
        if (grid.RefetchRow())
            ClearEditableCells(grid);
    });
}

bool TakesCopies(const MyGrid& owner, const GridControl& grid) {
    if (const SubTablePage* page = SubTablePage::Of(grid))
        return page->TakesCopies();
    // The right to add is asked last, and only when the main grid has a source, shows its own
    // records and isn't a read-only query.
    return grid.DataSource() && owner.ShowsOwnRecords() && !owner.IsReadOnlyQuery() &&
           MayOffer([&] { return MayAdd(owner.DbTable()); });
}

void DuplicateRecord(MyGrid& owner, GridControl& grid, int copies) {
    if (!owner.CommitPending() || RecordsetPosition(grid.DataSource().get()) == 0)
        return;
    const SubTablePage* page = SubTablePage::Of(grid);
    // The main grid has its own routine, called outside RunRecordOperation; the code below is for
    // sub-tables.
    if (!page)
        return DuplicateRow(owner, copies);
    RunRecordOperation(u"DuplicateRow"_s, [&] {
        if (!page->TakesCopies())
            throw ChangeRefusal();
        DuplicateSubTableRow(owner, *page, copies);
    });
}

void DuplicateRecordManyTimes(MyGrid& owner, GridControl& grid) {
    const QString title = u"Дублировать n раз"_s;
    const QString answer = InputBox(
        {.prompt = u"Сколько раз дублировать текущую запись?"_s, .title = title, .text = u"10"_s});
    // An empty answer, whether cancelled or cleared, ends the command without a message.
    if (answer.isEmpty())
        return;
    // "10" makes ten copies; "0" and "40000" bring the warning.
    if (const int copies = TextToLong(answer); copies >= 1 && copies <= mostCopies)
        DuplicateRecord(owner, grid, copies);
    else
        Messages::Installed().ShowMessage(u"Введите число от 1 до %1."_s.arg(mostCopies),
                                          Messages::Icon::Warning, title);
}

bool ClipboardHoldsRecord() {
    // Says nothing about whether the fields fit a table; Paste finds that out and may still
    // refuse.
    return !RecordOnClipboard().IsEmpty();
}

void PasteRecordFromClipboard(MyGrid& owner, GridControl& grid) {
    if (!owner.CommitPending())
        return;
    RunRecordOperation(u"PasteRecordFromClipboard"_s, [&] {
        // Pasting adds a record, so it follows the same rule as copying. No current record is
        // needed, and an empty table can be pasted into.
        if (!TakesCopies(owner, grid))
            throw ChangeRefusal();
        Paste(owner, grid);
    });
}
