/*
 * Asks the user to confirm the loss of a field and then deletes it from the database. The question
 * is assembled from a warning about links, the name of the field and its table, and lists of what
 * depends on the field. The command commits pending edits, checks the rights, asks, and only then
 * closes the grid, deletes the field and opens the grid again. A `DbError` on the way ends in one
 * handler, which brings the grid back before it reports.
 */
#include "grid/table/commands/deletefield.h"

#include "db/host.h"
#include "db/recordview.h"
#include "db/schema/design/fielddeletion.h"
#include "db/schema/design/fieldplaces.h"
#include "db/schema/design/finding.h"
#include "db/schema/design/structurechange.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "grid/table/mygrid.h"
#include "ui/boxes/messagebox.h"
#include "ui/grid/gridcontrol.h"
#include "ui/windows/loadedwindows.h"
#include "util/messages.h"
#include "util/text/quote.h"

using namespace Qt::StringLiterals;

namespace {

QString Bracketed(const QString& caption) {
    return u" (\""_s + caption + u"\")"_s;
}

// Goes by the name alone: a field whose name does not end in a capital "ID" gets no warning.
QString LinkWarning(const QString& table, const QString& field) {
    if (!field.endsWith(u"ID"))
        return {};
    // The key is the field called exactly "ID", or the second field of the table. So "ClientID"
    // counts as the key where it stands second and as a foreign key elsewhere. With fewer than two
    // fields, `value(1)` is empty and matches nothing.
    const bool isKey = field.size() == 2 || GetTableFieldNames(table).value(1) == field;
    return isKey ? u"ВНИМАНИЕ! Удаление ключевого поля может привести к потере связи у записей в "
                   "подчиненных таблицах с данной таблицей!\n\n"_s
                 : u"ВНИМАНИЕ! Удаление поля-внешнего ключа может привести к потере связей между "
                   "записями в зависимых таблицах!\n\n"_s;
}

/// Returns an empty text when the grid is closed.
QString TableShownIn(const GridWindowCall& call) {
    if (!call.linkTable.isEmpty())
        return call.linkTable;
    // The view is recognised by the recordset it shares with the grid. The null test keeps a view
    // without rows from matching a grid without rows.
    for (const RecordView* view : call.owner.Views())
        if (view->Rows() && view->Rows() == call.grid.DataSource().get())
            return view->DbTable();
    return {};
}

// Does nothing to an open grid, so the error handler can call it whether or not the grid had been
// closed yet.
void Reopen(MyGrid& grid) {
    if (grid.IsClosed())
        grid.OpenGrid();
}

// An empty list gives an empty text, so the caller can join the lines without testing each list.
QString Line(const QString& introduction, const QStringList& items) {
    return items.isEmpty() ? QString() : u'\n' + introduction + items.join(u", ") + u'.';
}

/// Tells what else goes with the field, and what needs it.
QString Consequences(const QString& table, const QString& caption, const QString& field) {
    FieldDependents dependents = FindFieldDependents(table, field);
    QString text;
    // The table may be a view that is listed among its own dependents. It is taken out here and
    // gets a sentence of its own, and the remaining views are then called "other" ones.
    const bool isInView = dependents.views.removeAll(table) > 0;
    if (isInView && IsStoredField(table, field))
        text += u"\nПоле также будет удалено из зависимого представления "_s + table +
                Bracketed(caption) + u'.';
    return text +
           Line(u"Поле также будет удалено из %1зависимых представлений: "_s.arg(
                    isInView ? u"других "_s : QString()),
                dependents.views) +
           Line(u"Вместе с ним будут удалены вычисляемые поля: "_s, dependents.fields) +
           Line(u"На это поле ссылаются, и их потребуется проверить: "_s, dependents.settings) +
           u"\nШаблоны документов тоже могут называть поле: на месте закладки %1 в них ничего не "
           u"будет."_s.arg(field);
}

}  // namespace

QString BuildFieldDeleteQuestion(const QString& table, const QString& field) {
    const QString caption = CDb::Instance().GetTableCaption(table, true);
    const QString fieldCaption = CaptionOf(table, field);
    QString question = LinkWarning(table, field) + u"Удалить поле "_s + field;
    if (fieldCaption != field)
        question += Bracketed(fieldCaption);
    const QString consequences = Consequences(table, caption, field);
    if (!IsStoredField(table, field))
        return question + u" из таблицы "_s + table + Bracketed(caption) + u'?' + consequences;
    // The two names differ when the grid shows a view. The question then names the physical table
    // that loses the data, and asks once more whether to go on.
    const QString baseTable = GetBaseTable(table);
    return question + u" из физической таблицы "_s + baseTable + Bracketed(caption) + u'?' +
           consequences + u"\nВсе данные в этом поле во всех записях будут уничтожены."_s +
           (baseTable == table ? QString() : u" Продолжить?"_s);
}

void DeleteFieldCommand(MyGrid& grid, const QString& table, const QString& field) {
    if (table.isEmpty() || field.isEmpty() || !Host::Installed().CommitAllGrids())
        return;
    try {
        RequireRightToChangeStructure();
        RequireOwnStructure();
        // Read before the deletion, because the success message still needs the caption when the
        // field is gone.
        const QString caption = CaptionOf(table, field);
        if (MsgBox({.text = BuildFieldDeleteQuestion(table, field),
                    .title = u"Подтверждение удаления поля"_s,
                    .icon = field.endsWith(u"ID") ? QMessageBox::Critical : QMessageBox::Question,
                    .buttons = QMessageBox::Yes | QMessageBox::No,
                    .defaultButton = QMessageBox::No}) != QMessageBox::Yes)
            return;
        CloseFormByName(u"frmSetFields"_s);
        // A grid in a dialog is not among those that the program closes by itself.
        grid.CloseGrid();
        // The grid has to be closed by now and is opened afresh afterwards, so that it reads its
        // columns without the field.
        DeleteField(table, field);
        Reopen(grid);
        Messages::Installed().ShowMessage(
            u"Поле "_s + QuoteValue(caption, u'"') + u" успешно удалено."_s,
            Messages::Icon::Information, u"Удаление поля"_s);
    } catch (const DbError& error) {
        // The error may have come before or after the grid was closed, and `Reopen` covers both
        // cases.
        Reopen(grid);
        ReportDesignError(u"DeleteFieldCommand"_s, error);
    }
}

// The table is looked up when the command is called. If none is found, the empty name makes the
// command return before it asks anything.
GridWindow DeleteFieldWindow() {
    return {u"FieldDelete"_s, [](const GridWindowCall& call) {
                DeleteFieldCommand(call.owner, TableShownIn(call), call.field);
            }};
}
