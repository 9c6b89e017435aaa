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

void CopyAsChosen(CDb& db, const QString& sourceUser) {
    const std::vector<Account> accounts = GetAccounts();
    ChecklistChoice choice{.title = u"Копировать все настройки"_s,
                           .descriptions = {u"Выберите пользователей, которым копировать все "
                                            u"настройки, содержащиеся в БД, пользователя:"_s,
                                            u"Список целевых пользователей:"_s},
                           .userName = sourceUser.isEmpty() ? db.UserName() : sourceUser};
    for (const Account& account : accounts)
        choice.items += account.name;
    const std::optional<Checked> chosen = Host::Installed().ChooseChecked(choice);
    if (!chosen || chosen->items.empty())
        return;
    const auto source = std::ranges::find(accounts, chosen->userName, &Account::name);
    if (source == accounts.end())
        return;

    QStringList targets;
    std::vector<int> targetIds;
    for (const int item : chosen->items) {
        targetIds.push_back(accounts.at(item).id);
        targets += accounts.at(item).name;
    }
    CopyUserSettings(source->id, targetIds);
    Messages::Installed().ShowMessage(
        u"Все настройки пользователя '%1', содержащиеся в БД, были успешно откопированы "
        u"пользователям: '%2'."_s.arg(source->name, targets.join(u';')),
        Messages::Icon::Information);
}

}  // namespace

void CopyAllSettingsToOtherUser(const QString& sourceUser) {
    CDb& db = CDb::Instance();
    // Rights are among the settings.
    if (!IsAdministrator())
        return;
    try {
        CopyAsChosen(db, sourceUser);
    } catch (const DbError& error) {
        Messages::Installed().ShowErrorMessage(u"CopyAllSettingsToOtherUser"_s, error);
    }
}

GridWindow CopyUserSettingsWindow() {
    return {u"CopyUserSettings"_s, [](const GridWindowCall& call) {
                const GridColumn* name = FindFieldColumn(call.grid, u"UserName"_s);
                CopyAllSettingsToOtherUser(name ? name->Text() : QString());
            }};
}
