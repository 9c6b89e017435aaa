#pragma once

#include "db/users/signin.h"

#include <QStringList>

#include <optional>
#include <vector>

/// Whose setting is to be copied, and to whom.
struct CopyTargets {
    Account source;
    std::vector<int> ids = {};
    QStringList names = {};
};

enum class OfferedUsers { All, WithoutAdministrators };

/// Lets the user tick the targets and change the source, which is `sourceUserId` at first. Returns
/// nothing when the user cancels or ticks nobody but the source. Throws when the users can't be
/// read.
std::optional<CopyTargets> AskCopyTargets(const QString& title, const QString& description,
                                          int sourceUserId,
                                          OfferedUsers offered = OfferedUsers::All);
