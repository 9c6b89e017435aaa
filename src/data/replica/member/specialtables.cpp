/*
 * Decides which tables, fields and settings an exchange has to treat in their own way. The tests
 * compare names and share no state, while the two functions for settings work from one list of
 * names that stay in their file: one refuses them an identity, the other deletes their rows.
 */
#include "data/replica/member/specialtables.h"

#include "data/replica/member/stamps.h"
#include "data/replica/replica.h"
#include "data/schema.h"
#include "data/sqlite/database.h"
#include "data/sqlite/statement.h"
#include "util/values/compare.h"

#include <algorithm>

using Values::SameText;

namespace Replica {

namespace {

constexpr QStringView localSettings[] = {u"Concurrent", u"LastBackup", u"LastCompact"};

bool IsUsersTable(const MemberTable& table) {
    return SameText(table.name, u"tblUsers");
}

}  // namespace

bool IsSettingsTable(const MemberTable& table) {
    return SameText(table.name, u"tblSettings");
}

bool IsSettingName(const MemberTable& table, const MemberField& field) {
    return IsSettingsTable(table) && SameText(field.column.name, u"SettingName");
}

std::optional<qint64> SettingIdentity(const QString& name) {
    if (std::ranges::any_of(localSettings,
                            [&](QStringView local) { return SameText(name, local); }))
        return {};
    // Case folding comes first, so that Theme and THEME yield the same number and count as one
    // setting.
    return IdOf(name.toCaseFolded().toUtf8());
}

void DeleteLocalSettings(Database& file, const Layout& layout) {
    // Preparing the DELETE would fail in a file without the settings table.
    if (std::ranges::none_of(layout, IsSettingsTable))
        return;
    Statement deletion(file, "DELETE FROM tblSettings WHERE SettingName = ?");
    for (const QStringView name : localSettings) {
        deletion.BindText(1, name);
        deletion.Step();
    }
}

bool KeyTravels(const MemberTable& table) {
    // It grows so fast that two members would often draw the same key.
    if (SameText(table.name, u"tblUpdatesHistory"))
        return false;
    // Settings are matched by the number from SettingIdentity instead, so their row keys may
    // differ between files. KeyPlace must be a valid index here.
    return table.fields[table.KeyPlace()].column.name != Schema::hiddenKey &&
           !IsSettingsTable(table) && table.name != conflictsTable;
}

bool GoesWhole(const MemberTable& table) {
    return IsSettingsTable(table) || IsUsersTable(table);
}

bool IsPassword(const MemberTable& table, const MemberField& field) {
    return IsUsersTable(table) && SameText(field.column.name, u"UserPassword");
}

bool IsSignInTime(const MemberTable& table, const MemberField& field) {
    return IsUsersTable(table) && (SameText(field.column.name, u"LastLoginTime") ||
                                   SameText(field.column.name, u"LastLogoutTime"));
}

}  // namespace Replica
