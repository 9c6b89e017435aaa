#include "commands/editors/copytargets.h"

#include "db/choices.h"
#include "db/host.h"

#include <algorithm>

using namespace Qt::StringLiterals;

std::optional<CopyTargets> AskCopyTargets(const QString& title, const QString& description,
                                          int sourceUserId) {
    const std::vector<Account> accounts = GetAllAccounts();
    auto source = std::ranges::find(accounts, sourceUserId, &Account::id);
    if (source == accounts.end())
        return {};
    ChecklistChoice choice{.title = title,
                           .descriptions = {description, u"Список целевых пользователей:"_s},
                           .userName = source->name};
    for (const Account& account : accounts)
        choice.items += account.name;
    const std::optional<Checked> chosen = Host::Installed().ChooseChecked(choice);
    if (!chosen || chosen->items.empty())
        return {};

    // Names may repeat, so a source that was left as proposed is not looked up by its name.
    if (chosen->userName != source->name)
        source = std::ranges::find(accounts, chosen->userName, &Account::name);
    if (source == accounts.end())
        return {};
    CopyTargets targets{.source = *source};
    for (const int item : chosen->items) {
        targets.ids.push_back(accounts.at(item).id);
        targets.names += accounts.at(item).name;
    }
    return targets;
}
