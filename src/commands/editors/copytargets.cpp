/*
 * Turns the names ticked in a checklist into the accounts that a setting is copied from and to.
 * The answer comes back as positions, so the offered names and `candidates` must keep the same
 * order.
 */
#include "commands/editors/copytargets.h"

#include "db/choices.h"
#include "db/host.h"

#include <algorithm>
#include <functional>

using namespace Qt::StringLiterals;

std::optional<CopyTargets> AskCopyTargets(const QString& title, const QString& description,
                                          int sourceUserId, OfferedUsers offered) {
    const std::vector<Account> accounts = GetAllAccounts();
    auto source = std::ranges::find(accounts, sourceUserId, &Account::id);
    if (source == accounts.end())
        return {};
    ChecklistChoice choice{.title = title,
                           .descriptions = {description, u"Список целевых пользователей:"_s},
                           .userName = source->name};
    // A copy is filtered because `source` points into `accounts`, and erasing there would
    // invalidate it. The source may thus be an administrator even when administrators are not
    // offered as targets.
    std::vector<Account> candidates = accounts;
    if (offered == OfferedUsers::WithoutAdministrators)
        std::erase_if(candidates, std::mem_fn(&Account::isAdministrator));
    for (const Account& account : candidates)
        choice.items += account.name;
    const std::optional<Checked> chosen = Host::Installed().ChooseChecked(choice);
    if (!chosen)
        return {};

    // Names may repeat, so a source that was left as proposed is not looked up by its name.
    if (chosen->userName != source->name)
        source = std::ranges::find(accounts, chosen->userName, &Account::name);
    if (source == accounts.end())
        return {};
    CopyTargets targets{.source = *source};
    // Each item is an index into `candidates`, which keeps users of the same name apart.
    for (const int item : chosen->items) {
        const Account& target = candidates.at(item);
        // Copying a setting onto its own user is pointless, so the source is dropped even when
        // ticked.
        if (target.id == source->id)
            continue;
        targets.ids.push_back(target.id);
        targets.names += target.name;
    }
    return targets.ids.empty() ? std::nullopt : std::optional(targets);
}
