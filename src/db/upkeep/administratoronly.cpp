/*
 * Checks the user's administrator rights and reports a refusal itself, so a caller that gets false
 * can simply stop.
 */
#include "db/upkeep/administratoronly.h"

#include "db/users/rights.h"
#include "util/messages.h"

using namespace Qt::StringLiterals;

bool MayReplaceData(const QString& title) {
    if (IsAdministrator())
        return true;
    Messages::Installed().ShowMessage(u"Данная операция доступна только администратору."_s,
                                      Messages::Icon::Warning, title);
    return false;
}
