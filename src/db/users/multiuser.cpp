/*
 * Turns the signing in of users and the history of changes on and off. Both go through Switch,
 * which compares the stored setting, tests the right, lets `prepare` offer to create a missing
 * table, and then runs `complete` and stores the setting in one transaction. SetMultiuser uses
 * `complete` to add an administrator, and turns to the user with the rest only after the commit.
 * Its switch needs a restart, while SetUpdatesHistory passes the stored value to the running
 * program at once.
 */
#include "db/users/multiuser.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/host.h"
#include "db/schema/newtable.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "db/users/accounts.h"
#include "db/users/rights.h"
#include "db/users/signin.h"
#include "db/users/usertables.h"
#include "sql/text/sqlname.h"
#include "util/messages.h"
#include "util/values/number.h"

#include <functional>

using namespace Qt::StringLiterals;

namespace {

/// Stores the switch, and what goes with it, where it is not as wanted and `prepare` says yes.
SwitchResult Switch(
    const QString& setting, bool on, const std::function<bool()>& prepare,
    const std::function<void()>& complete = [] {}) {
    CDb& db = CDb::Instance();
    try {
        // The stored value is compared, not the one the program runs with, so a second call before
        // the restart finds the switch as the first left it. `prepare` is asked last, since it may
        // question the user and create a table.
        const bool isOn = Values::Val(db.ReadOwnSetting(setting)) != 0;
        // Whoever could switch the signing in off would be administrator the next time.
        if (isOn == on || !IsAdministrator() || !prepare())
            return SwitchResult::Unchanged;
        // Opened only after `prepare`, so that no transaction waits for an answer of the user. A
        // table created there stays even if the switch then fails.
        Transaction transaction(db.Con());
        // Comes under the same commit as the switch: when either fails, neither is kept.
        complete();
        // Off is stored as an empty text, which the readers of the switch take as 0.
        db.StoreSetting(setting, on ? u"1"_s : QString());
        transaction.Commit();
        return SwitchResult::Switched;
    } catch (const DbError& error) {
        Messages::Installed().ShowErrorMessage(u"CDb.Set"_s + setting, error);
        return SwitchResult::Failed;
    }
}

/// Makes the table when the user wants it; false when he doesn't.
bool CreateIfWanted(const QString& table, const QString& caption, const QString& title,
                    const std::function<void()>& create) {
    Messages& messages = Messages::Installed();
    if (!messages.AskYesNo(
            u"Таблица %1 (\"%2\") в базе данных не найдена. Создать ее?"_s.arg(table, caption),
            title))
        return false;
    messages.ShowStatus(u"Создаем таблицу \"%1\"..."_s.arg(caption), 2);
    // An error leaves from here to Switch, which shows it, and the menu isn't refreshed.
    create();
    Host::Installed().RefreshTablesMenu();
    messages.ShowStatus(u"Таблица \"%1\" успешно создана"_s.arg(caption), 1);
    messages.ShowStatus(u"Готово"_s);
    return true;
}

// The rules in rights.cpp find the record of a row by TableName and KeyFieldID, and the names of
// these fields stand in their SQL. The key is an INTEGER, so only records with whole keys can be
// found again.
void CreateHistoryTable() {
    CreateCaptionedTable(historyTable, u"История изменений"_s,
                         {{u"UpdateTime"_s, u"Время изменения"_s, u"DATETIME"_s},
                          {u"TableName"_s, u"Таблица"_s},
                          {u"FieldName"_s, u"Поле"_s},
                          {u"OldValue"_s, u"Старое значение"_s},
                          {u"NewValue"_s, u"Новое значение"_s},
                          {u"KeyFieldID"_s, u"Значение ключевого поля"_s, u"INTEGER"_s},
                          {u"UserID"_s, u"Код пользователя"_s, u"INTEGER"_s}});
}

void OfferToEnd(const QString& question, const QString& otherwise) {
    Messages& messages = Messages::Installed();
    // Whoever declines goes on working in the old mode, and the notice says so.
    if (messages.AskYesNo(question + u" Выйти из программы сейчас?"_s))
        Host::Installed().ExitApp(true);
    else
        messages.ShowNotice(otherwise, 5);
}

/// There may be accounts from before, or from another program.
void OfferSettingsToAll() {
    Step([] {
        std::vector<int> users;
        for (const Account& account : GetAccounts())
            users.push_back(account.id);
        Host::Installed().OfferOwnSettings(users);
    });
}

void OfferRestart(bool on) {
    if (!on)
        return OfferToEnd(
            u"Для отключения многопользовательского режима необходим перезапуск программы."_s,
            u"Многопользовательский режим отключен. Требуется перезапуск программы"_s);
    OfferToEnd(
        u"Панели инструментов у каждого пользователя свои. Когда Вы добавите учетную запись в "
        u"таблицу \"Пользователи\", программа предложит скопировать ей Ваши.\n\n"
        u"Для вступления в силу многопользовательского режима необходим перезапуск программы."_s,
        u"Многопользовательский режим включен. Изменения вступят в силу при следующем старте "
        u"программы"_s);
}

}  // namespace

SwitchResult SetMultiuser(bool on) {
    // Switching off needs no table. Declining to create it makes the whole call end as Unchanged.
    const auto prepare = [&] {
        return !on || TableExists(usersTable) ||
               CreateIfWanted(usersTable, u"Пользователи"_s,
                              u"Включение многопользовательского режима"_s, CreateUsersTable);
    };
    // Stays empty when an active administrator exists, and then nobody is introduced.
    QString addedAdministrator;
    // Not without the switch: he is named only once.
    const auto complete = [&] {
        // A disabled administrator doesn't count here, for he couldn't sign in after the restart.
        if (on && !HasActiveAdministrator())
            addedAdministrator = AddAdministrator();
    };
    const SwitchResult result = Switch(u"Multiuser"_s, on, prepare, complete);
    if (result != SwitchResult::Switched)
        return result;

    for (const QString& panel : {u"User"_s, u"UserRole"_s})
        Host::Installed().ShowStatusPanel(panel, on);
    if (on)
        OfferSettingsToAll();
    // Only after the commit, as the chosen password is written to the stored account.
    if (!addedAdministrator.isEmpty())
        IntroduceAdministrator(addedAdministrator);
    // Comes last because it may end the program, and the new administrator must have learnt his
    // password before.
    OfferRestart(on);
    return result;
}

SwitchResult SetUpdatesHistory(bool on) {
    CDb& db = CDb::Instance();
    const auto prepare = [&] {
        if (!on)
            return true;
        if (!TableExists(historyTable))
            return CreateIfWanted(historyTable, u"История изменений"_s, u"История изменений"_s,
                                  CreateHistoryTable);
        // A history without the field for the user gets it before the switch is stored.
        CompleteHistoryTable();
        return true;
    };
    // What follows runs for every result: after Unchanged or Failed, too, the program takes over
    // the stored value.
    const SwitchResult result = Switch(u"UpdatesHistory"_s, on, prepare);
    // Another administrator may have switched it meanwhile, so the stored value decides.
    Step([&] { db.SetUpdatesHistoryOn(Values::Val(db.ReadOwnSetting(u"UpdatesHistory"_s)) != 0); });
    return result;
}

void CompleteHistoryTable() {
    CDb& db = CDb::Instance();
    const QString field = u"UserID"_s;
    if (!TableExists(historyTable) || FieldExistsInTable(historyTable, field))
        return;
    // The column and its caption are committed together. Once the column exists, the test above
    // returns early, so a caption that failed would not be added by a later call.
    Transaction transaction(db.Con());
    db.Con().Execute(
        u"ALTER TABLE %1 ADD COLUMN %2 INTEGER"_s.arg(QuoteName(historyTable), QuoteName(field)));
    db.StoreFieldCaption(historyTable, field, u"Код пользователя"_s, true);
    transaction.Commit();
}
