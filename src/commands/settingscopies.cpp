/*
 * Copies all stored settings of one user to others, for administrators only. CopyAsChosen shows
 * the checklist, copies and reports success. It is reached in two ways: OfferOwnSettings proposes
 * the administrator's own settings for given users who have no toolbars yet, and
 * CopyAllSettingsToOtherUser starts from a named source, such as the one in a grid's row. Both
 * catch a DbError, so CopyAsChosen can leave its failures to them.
 */
#include "commands/settingscopies.h"

#include "db/cdb.h"
#include "db/choices.h"
#include "db/host.h"
#include "db/settings/settingscopy.h"
#include "db/users/rights.h"
#include "db/users/signin.h"
#include "grid/columns/columnlookup.h"
#include "ui/grid/gridcontrol.h"
#include "util/messages.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// `targets` are ticked at first.
void CopyAsChosen(CDb& db, const QString& sourceUser, const std::vector<int>& targets = {}) {
    // The accounts are read once and kept, because the checklist answers with positions in this
    // list.
    const std::vector<Account> accounts = GetAccounts();
    ChecklistChoice choice{.title = u"Копировать все настройки"_s,
                           .descriptions = {u"Выберите пользователей, которым копировать все "
                                            u"настройки, содержащиеся в БД, пользователя:"_s,
                                            u"Список целевых пользователей:"_s},
                           .userName = sourceUser.isEmpty() ? db.UserName() : sourceUser};
    for (const Account& account : accounts) {
        // The size before the name is added is the position of this account: the third one gets 2.
        // Each account must add exactly one item, or ticks and answers would point to the wrong
        // users.
        if (std::ranges::count(targets, account.id) > 0)
            choice.ticked.push_back(int(choice.items.size()));
        choice.items += account.name;
    }
    const std::optional<Checked> chosen = Host::Installed().ChooseChecked(choice);
    // Cancelling and ticking nobody both end here without a message.
    if (!chosen || chosen->items.empty())
        return;
    // The source may have been changed in the dialog, which returns it by name. If no account has
    // that name, nothing is copied.
    const auto source = std::ranges::find(accounts, chosen->userName, &Account::name);
    if (source == accounts.end())
        return;

    QStringList names;
    std::vector<int> targetIds;
    for (const int item : chosen->items) {
        targetIds.push_back(accounts.at(item).id);
        names += accounts.at(item).name;
    }
    // If this throws, the message of success below is skipped.
    CopyUserSettings(source->id, targetIds);
    Messages::Installed().ShowMessage(
        u"Все настройки пользователя '%1', содержащиеся в БД, были успешно откопированы "
        u"пользователям: '%2'."_s.arg(source->name, names.join(u';')),
        Messages::Icon::Information);
}

bool HasToolbars(CDb& db, int userId) {
    // The dot ends the number, so that user 1 does not match the keys of user 12: "1." is not the
    // start of "12.".
    const QString start = QString::number(userId) + u'.';
    return std::ranges::any_of(db.Settings(), [&](const auto& setting) {
        return setting.key.startsWith(start) && setting.key.endsWith(u".ToolbarFullString");
    });
}

}  // namespace

void OfferOwnSettings(const std::vector<int>& userIds) {
    CDb& db = CDb::Instance();
    // Without toolbars of his own the administrator has nothing worth offering.
    if (!IsAdministrator() || !HasToolbars(db, db.UserID()))
        return;
    try {
        QString ownName;
        QStringList names;
        std::vector<int> targets;
        for (const Account& account : GetAccounts()) {
            // One pass finds both the administrator's name and the targets. Users who have
            // toolbars already are left out, so the question names only those who lack them.
            if (account.id == db.UserID())
                ownName = account.name;
            else if (std::ranges::count(userIds, account.id) > 0 && !HasToolbars(db, account.id)) {
                names += account.name;
                targets.push_back(account.id);
            }
        }
        // The question is the last condition, so nobody is asked when there is no one to copy to.
        // A yes only opens the checklist with these users ticked, where the choice can still be
        // changed.
        if (!ownName.isEmpty() && !targets.empty() &&
            Messages::Installed().AskYesNo(
                u"Панели инструментов, сортировка и вид таблиц у каждого пользователя свои. "
                u"У новых пользователей (%1) на панелях будут только значки, без кнопок "
                u"документов и клавиш вроде Ctrl+N. Администратор может скопировать им свои "
                u"настройки.\n\n"
                u"Сделать это сейчас?"_s.arg(names.join(u", ")),
                u"Новые пользователи"_s))
            CopyAsChosen(db, ownName, targets);
    } catch (const DbError& error) {
        Messages::Installed().ShowErrorMessage(u"OfferOwnSettings"_s, error);
    }
}

void CopyAllSettingsToOtherUser(const QString& sourceUser) {
    CDb& db = CDb::Instance();
    // Rights are among the settings.
    if (!IsAdministrator())
        return;
    try {
        // No targets are passed, so nobody is ticked at first. An empty source name stands for the
        // signed-in user.
        CopyAsChosen(db, sourceUser);
    } catch (const DbError& error) {
        Messages::Installed().ShowErrorMessage(u"CopyAllSettingsToOtherUser"_s, error);
    }
}

GridWindow CopyUserSettingsWindow() {
    return {u"CopyUserSettings"_s, [](const GridWindowCall& call) {
                const GridColumn* name = FindFieldColumn(call.grid, u"UserName"_s);
                // A grid without the column "UserName" gives an empty name, and the signed-in user
                // becomes the source.
                CopyAllSettingsToOtherUser(name ? name->Text() : QString());
            }};
}
