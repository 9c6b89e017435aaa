/*
 * Drops tables and views together with the settings that refer to them, and runs the dialog that
 * leads there. The command turns the chosen list item into a table name, passes it through the
 * checks and the confirmation, and then calls the same deletion that other code can call directly.
 * That deletion puts the drop and the cleanup of settings into one transaction, and the command
 * wraps a table and its paired view in one more unit. The checks and the question belong to the
 * command alone; a direct call asks nothing.
 */
#include "db/schema/deletion.h"

#include "data/replica/replica.h"
#include "db/allornothing.h"
#include "db/cdb.h"
#include "db/choices.h"
#include "db/currenterror.h"
#include "db/dictionary.h"
#include "db/exclusiveuse.h"
#include "db/host.h"
#include "db/schema/confirmdelete.h"
#include "db/schema/dropping.h"
#include "db/schema/views.h"
#include "db/settings/trigger.h"
#include "db/tables/tables.h"
#include "db/users/accounts.h"
#include "db/users/usertables.h"
#include "sql/text/likewildcards.h"
#include "util/messages.h"
#include "util/text/listedtexts.h"
#include "util/text/quote.h"
#include "util/text/words.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

const QString windowTitle = u"Удаление таблицы"_s;

/// A list whose items begin with the names of tables, "tblMain|1~tblVisits|1", without one of them.
QString WithoutItem(QString list, const QString& table) {
    // The match begins at the start of the text or at a separator and ends before the next one, so
    // an item goes with the separator in front of it: "tblMain|1~tblVisits|1" without tblVisits is
    // "tblMain|1". The "|" after the name keeps tblVisits from matching "tblVisits2|1".
    const QRegularExpression item(
        u"(^|[~\r\n]+)%1\\|[^~\r\n]*"_s.arg(QRegularExpression::escape(table)));
    // When the first item goes, the separator of the second is left in front: "~tblVisits|1"
    // becomes "tblVisits|1" here.
    static const QRegularExpression firstSeparators(u"^[~\r\n]+"_s);
    return list.remove(item).remove(firstSeparators);
}

/// Leaves out the triggers that would fail without the table at every save.
QString TriggersWithout(const QString& table, const QString& text) {
    Triggers triggers = TriggersFromText(text);
    // Only triggers that run SQL are tested; those of another operation stay, whatever they name.
    std::erase_if(triggers, [&](const Trigger& trigger) {
        return trigger.operation == Trigger::Operation::Sql && ContainsWord(trigger.sql, table);
    });
    return TriggersToText(triggers);
}

void DeleteSettingsOf(CDb& db, const QString& table) {
    // Escaping keeps wildcard characters in the name literal. For tblVisits the statement matches
    // names such as "tblVisits.Caption" and, with a leading digit, "12.tblVisits.Caption".
    const QString own = EscapeLike(table) + u".%"_s;
    // A caption that reads like the table is no reference to it.
    db.Con().Execute(
        u"DELETE FROM tblSettings WHERE SettingName LIKE %1 OR SettingName LIKE %2 "
        u"OR (SettingValue = %3 AND SettingName NOT LIKE '%.Caption')"_s.arg(
            QuoteValue(own), QuoteValue(u"[0-9]%."_s + own), QuoteValue(table)));

    // What is left are settings that merely mention the table, and these are edited, not deleted.
    // The LIKE also finds the name inside longer words, so the branches below look again for the
    // whole word or item.
    SettingsList naming;
    Require(TableToDictionary(
        naming, u"SELECT SettingName, SettingValue FROM tblSettings WHERE SettingValue LIKE "_s +
                    QuoteValue(u'%' + EscapeLike(table) + u'%')));
    for (const auto& [name, value] : naming) {
        // A formula that needs the table is given up whole, while lists and triggers lose only the
        // parts concerned.
        if (name.endsWith(u".Formula") && ContainsWord(value, table))
            db.StoreOwnSetting(name, {});
        else if (name.endsWith(u"VisibleTabs"))
            db.StoreOwnSetting(name, WithoutItem(value, table));
        else if (name.endsWith(u".Triggers"))
            db.StoreOwnSetting(name, TriggersWithout(table, value));
        else if (name.endsWith(u".SubTables")) {
            // A blank says that there are none; without a row the list of others would count.
            const QString subTables = WithoutItem(value, table);
            db.StoreOwnSetting(name, subTables.isEmpty() ? u" "_s : subTables);
        }
    }
}

/// "Пациенты (tblMain)" from the list, or a name or caption that the user typed. Without a table
/// there is none.
TableAndCaption FindChosen(CDb& db, const QString& chosen) {
    // A name wins over a caption: the text is looked up as a caption only when no table has that
    // name. An empty table in the result makes `MayDelete` refuse.
    if (const QString table = NameInItem(chosen); TableExists(table))
        return {table, db.GetTableCaption(table, true)};
    return {db.GetTableByCaption(chosen), chosen};
}

/// Views that could not be opened without the table. Its own one goes with it.
QStringList ViewsNaming(const QString& table) {
    QStringList views = GetTablesList({.tables = false, .service = true});
    // The table's own view doesn't count, because the command drops it before the table.
    views.removeIf([&](const QString& view) {
        return view == table || view == PairName(table) ||
               !ContainsWord(GetViewDefinition(view), table);
    });
    return views;
}

/// Tells the user what stands against it, and asks him.
bool MayDelete(const TableAndCaption& chosen) {
    // The refusals come before the question, so the user confirms only what has passed them.
    Messages& messages = Messages::Installed();
    const QString& table = chosen.table;
    if (table.isEmpty()) {
        messages.ShowMessage(u"Таблица \"%1\" в базе данных не найдена!"_s.arg(chosen.caption),
                             Messages::Icon::Critical);
        return false;
    }
    if (QStringList{u"tblMain"_s, u"qdfMain"_s, u"tblSettings"_s}.contains(table)) {
        messages.ShowMessage(u"Нельзя удалять основную таблицу '%1'!"_s.arg(table),
                             Messages::Icon::Warning, windowTitle);
        return false;
    }
    // The table of users is protected only as long as sign-in fields are set.
    if (table == usersTable && !SignInFields().isEmpty()) {
        messages.ShowMessage(
            u"По этой таблице сотрудники входят в программу. Сначала отключите "
            u"многопользовательский режим."_s,
            Messages::Icon::Warning, windowTitle);
        return false;
    }
    // This refusal is for tables; a view may go even when other views name it.
    if (const QStringList views = ViewsNaming(table);
        !views.isEmpty() && GetDbObjectType(table) != u"VIEW") {
        messages.ShowMessage(
            u"Нельзя удалять данную физическую таблицу, поскольку на ее основе "
            u"созданы представления: "_s +
                views.join(u", ") +
                u".\n\nСначала удалите эти представления или их поля, взятые из этой таблицы."_s,
            Messages::Icon::Critical);
        return false;
    }
    if (!HasExclusiveUse(u"изменения структуры БД"_s, u"Изменение структуры"_s))
        return false;
    return messages.AskDestructive(ConfirmDeleteTables(chosen.caption, table),
                                   u"Подтверждение удаления таблицы"_s);
}

/// Tells whether records were deleted. The menu shows the table of a deleted view again, under the
/// same caption.
QString DoneText(const QString& name, const QString& table, bool wasView) {
    if (!wasView)
        return u"Таблица %1 была успешно удалена из базы данных."_s.arg(name);
    // Without a paired table there is no single name to tell, so the view gets the general
    // sentence.
    const QString base = PairName(table);
    return u"Представление %1 удалено. "_s.arg(name) +
           (TableExists(base) ? u"Таблица %1 и все её записи остались."_s.arg(base)
                              : u"Таблицы и все их записи остались."_s);
}

}  // namespace

bool DeleteDbTable(const QString& table) {
    CDb& db = CDb::Instance();
    // An exception before `Commit` leaves the transaction uncommitted, so neither the drop nor a
    // part of the cleanup remains, and the result is false.
    const bool deleted = Guarded(false, [&] {
        Transaction transaction(db.Con());
        // A drop that returns false must become an exception; otherwise the settings of a table
        // that still exists would be deleted and committed.
        if (!DropTableOrView(table))
            throw DbError::NoTable(table);
        DeleteSettingsOf(db, table);
        transaction.Commit();
        return true;
    });
    // The dictionary is refreshed after a failure too. The registry is no part of the transaction,
    // so its settings are deleted only after a successful commit.
    db.RefreshDictionary();
    if (deleted)
        db.DeleteAllSettingsInRegistry(table);
    return deleted;
}

bool DeleteDbTables(const QStringList& tables) {
    bool deleted = true;
    // `&=` doesn't stop at a failure: the tables after it are still tried, each in a transaction
    // of its own.
    for (const QString& table : tables)
        deleted &= DeleteDbTable(table);
    return deleted;
}

void DeleteTableCommand() {
    CDb& db = CDb::Instance();
    Host& host = Host::Installed();
    Messages& messages = Messages::Installed();
    if (db.HasFixedStructure())
        return messages.ShowMessage(Replica::fixedStructureRefusal.toString(),
                                    Messages::Icon::Warning);
    // Open edits are committed first; when that fails, the command ends before it asks anything.
    if (!host.CommitAllGrids())
        return;
    const QString answer = host.ChooseFromList(
        {.title = windowTitle,
         .description = u"Выберите таблицу или представление, которую необходимо удалить из базы "
                        u"данных. Все записи будут уничтожены. Будьте осторожны! Сделайте "
                        u"резервную копию БД."_s,
         .label = u"Список таблиц"_s,
         .items =
             GetTablesCollection({.service = true}, TableItem::CaptionAndName, {u"tblSettings"_s}),
         .icon = u"DeleteTable"_s});
    if (answer.isEmpty())
        return;
    const TableAndCaption chosen = FindChosen(db, answer);
    if (!MayDelete(chosen))
        return;

    // The name and the kind are kept now, because after the drop the database can no longer tell
    // whether this was a view.
    const QString name = u"\"%1\" (%2)"_s.arg(chosen.caption, chosen.table);
    const bool isView = GetDbObjectType(chosen.table) == u"VIEW";
    messages.ShowStatus(u"Удаляем таблицу %1..."_s.arg(name), 1);
    host.CloseTable(chosen.table);
    const bool deleted = AllOrNothing(u"DeleteTableCommand"_s, [&] {
        // The view goes before the table that it reads. A chosen view whose name doesn't begin
        // with "tbl" goes alone, and its table stays.
        if (chosen.table.startsWith(u"tbl") && TableExists(PairName(chosen.table)))
            Require(DeleteDbTable(PairName(chosen.table)));
        Require(DeleteDbTable(chosen.table));
    });
    // Tabs, grid and menu are restored after a failure as well, since the table was closed before
    // the attempt.
    host.RefreshTabs();
    // The sub-tables of the others were closed too.
    host.OpenCurrentGrid();
    host.RefreshTablesMenu();
    messages.ShowStatus(u"Готово"_s);
    if (deleted)
        messages.ShowMessage(DoneText(name, chosen.table, isView), Messages::Icon::Information,
                             windowTitle);
}
