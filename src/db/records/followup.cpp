/*
 * Handles what has to follow the write of a record, in two phases that share one FollowUp value.
 * RunFollowUp runs after the write, does the database side and notes what is left; Append merges
 * the notes of several records. FinishFollowUp then turns the notes into messages, file renames
 * and the rest of the trigger work. Because files can't be rolled back with a transaction, the
 * renames wait for the second phase, where a failed one leads to a further write that restores the
 * old path.
 */
#include "db/records/followup.h"

#include "data/dberror.h"
#include "db/currenterror.h"
#include "db/host.h"
#include "db/records/history.h"
#include "db/records/lookupadditions.h"
#include "db/records/saverecord.h"
#include "db/settings/tablesettings.h"
#include "db/users/accounts.h"
#include "db/users/signin.h"
#include "db/users/usertables.h"
#include "util/files/fileerror.h"
#include "util/files/operations.h"
#include "util/messages.h"
#include "util/values/value.h"

#include <algorithm>
#include <tuple>

using namespace Qt::StringLiterals;

namespace {

// The first occurrence of a text keeps its place, so messages appear in the order in which the
// records were saved.
void Unite(QStringList& texts, const QStringList& others) {
    texts += others;
    texts.removeDuplicates();
}

std::vector<FollowUp::ChangedLink> ChangedLinks(const RecordChange& change,
                                                const TableSettings& settings) {
    std::vector<FollowUp::ChangedLink> links;
    for (const RecordChange::FieldChange& each : change.fields) {
        // A new record is passed over because it has no former path from which a file could be
        // renamed.
        if (!change.isNew && CDb::Instance().GetLinkButton(change.table, each.field,
                                                           &settings.All()) == int(LinkKind::File))
            links.push_back({change.table, change.key, each.field, each.oldValue.toString(),
                             each.newValue.toString()});
    }
    return links;
}

/// Without a key the record can't be found, and the new path stays.
bool TakeBack(const FollowUp::ChangedLink& link) {
    return Values::HasValue(link.key) && Step([&] {
               std::ignore = WriteRecord(link.table, link.key, {{link.field, link.oldPath}});
           });
}

/// Returns whether the link got its old path back.
bool RenameFileOf(const FollowUp::ChangedLink& link) {
    try {
        // The new path goes in before the old one. Only a FileError leads to the write that takes
        // the link back; any other exception leaves this function and ends the loop in
        // FinishFollowUp.
        RenameStoredFile(LinkKind::File, link.newPath, link.oldPath, true);
        return false;
    } catch (const FileError& error) {
        // The link is taken back before the message is shown, since the wording depends on whether
        // that worked: either the link stayed as it was, or the user must correct it himself.
        const bool isBack = TakeBack(link);
        Messages::Installed().ShowMessage(
            error.Text() + (isBack ? u"\n\nСсылка на него в записи осталась прежней."_s
                                   : u"\n\nИсправьте ссылку на него в записи."_s),
            Messages::Icon::Warning);
        return isBack;
    }
}

/// Returns the names of saved accounts that have no password. Throws when nobody, or everybody,
/// could administer the database.
QStringList CheckAccount(const RecordChange& change) {
    // This comes before the lookup of the saved account, so it also applies to changes of accounts
    // that do have a password.
    RequireActiveAdministrator();
    const std::vector<Account> accounts = GetAccounts();
    const auto account = std::ranges::find(accounts, change.key.toInt(), &Account::id);
    if (account == accounts.end() || !account->lacksPassword)
        return {};
    // An account that came so can still get another name.
    const bool isOpened = change.isNew || change.Find(u"UserRole"_s) || change.Find(u"Dead"_s);
    // For an administrator without a password, a change of the name alone passes and the name is
    // returned for the notice. The same account throws when it is new, or when UserRole or Dead is
    // among its changed fields.
    if (account->isAdministrator && isOpened)
        throw DbError(DbError::Kind::ReadOnly,
                      u"Администратору нужен пароль, иначе под его именем войдёт любой. Введите "
                      u"пароль и сохраните запись ещё раз."_s);
    return {account->name};
}

}  // namespace

void FollowUp::Append(const FollowUp& other) {
    Unite(failures, other.failures);
    Unite(renewedNumbers, other.renewedNumbers);
    Unite(openAccounts, other.openAccounts);
    listsChanged |= other.listsChanged;
    newAccounts.insert(newAccounts.end(), other.newAccounts.begin(), other.newAccounts.end());
    changedLinks.insert(changedLinks.end(), other.changedLinks.begin(), other.changedLinks.end());

    Unite(triggers.writtenTables, other.triggers.writtenTables);
    // Unlike the texts above, files, renames, accounts and links are appended without a search for
    // duplicates.
    triggers.filesToOpen += other.triggers.filesToOpen;
    triggers.renames.insert(triggers.renames.end(), other.triggers.renames.begin(),
                            other.triggers.renames.end());
    // The first trigger failure is kept, and a later one does not replace it.
    if (!triggers.failure)
        triggers.failure = other.triggers.failure;
}

FollowUp RunFollowUp(const RecordChange& change, const TableSettings& settings) {
    FollowUp followUp;
    try {
        WriteUpdateHistory(change);
    } catch (const DbError& error) {
        // A DbError from the history becomes a sentence for the user, and the steps below still
        // run.
        followUp.failures += u"Изменение не записано в историю изменений. "_s + error.Text();
    }
    const ListAdditions additions = AddIntoLookupList(change, settings);
    followUp.listsChanged = additions.settingsChanged;
    followUp.failures += additions.failures;
    followUp.changedLinks = ChangedLinks(change, settings);
    followUp.triggers = RunTriggers(change);
    if (!Values::SameText(change.baseTable, usersTable))
        return followUp;
    // The account check stands last and may throw. The caller then receives no FollowUp at all, so
    // nothing collected above reaches FinishFollowUp.
    followUp.openAccounts = CheckAccount(change);
    if (change.isNew)
        followUp.newAccounts = {change.key.toInt()};
    return followUp;
}

bool TellRenewedNumbers(const FollowUp& followUp) {
    if (followUp.renewedNumbers.isEmpty())
        return false;
    // Long enough to correct what stands on paper already.
    constexpr double seconds = 15;
    Messages::Installed().ShowNotice(
        u"Номер уже занят коллегой, записан следующий. "_s + followUp.renewedNumbers.join(u", "),
        seconds);
    return true;
}

bool FinishFollowUp(const FollowUp& followUp) {
    TellRenewedNumbers(followUp);
    if (!followUp.failures.isEmpty())
        Messages::Installed().ShowMessage(
            u"Запись сохранена.\n\n"_s + followUp.failures.join(u"\n\n"), Messages::Icon::Warning);
    if (!followUp.openAccounts.isEmpty())
        Messages::Installed().ShowNotice(
            u"Вход без пароля: %1. Задайте его в колонке \"Пароль\""_s.arg(
                followUp.openAccounts.join(u", ")),
            10);
    bool isTakenBack = false;
    // The operator |= evaluates its right side each time, so a link that was taken back does not
    // keep the next files from being renamed.
    for (const FollowUp::ChangedLink& link : followUp.changedLinks)
        isTakenBack |= RenameFileOf(link);
    if (!followUp.newAccounts.empty())
        Host::Installed().OfferOwnSettings(followUp.newAccounts);
    // FinishTriggers must stay on the left of ||. In the other order a link that was taken back
    // would skip the triggers' remaining work.
    return FinishTriggers(followUp.triggers) || isTakenBack;
}
