#include "db/exclusiveuse.h"

#include "data/backend.h"
#include "data/presence.h"
#include "db/cdb.h"
#include "util/messages.h"

using namespace Qt::StringLiterals;

bool IsAloneInDatabase() {
    CDb& db = CDb::Instance();
    if (!db.Con().IsOnServer())
        return db.Con().Users().IsAlone();
    return db.Con().GetBackend().IsFirstHere() && db.ConcurrentUsers().size() < 2;
}

bool HasExclusiveUse(const QString& work, const QString& title) {
    if (IsAloneInDatabase())
        return true;
    Messages::Installed().ShowMessage(ExclusiveUseRefusal(work), Messages::Icon::Information,
                                      title);
    return false;
}

QString ExclusiveUseRefusal(const QString& work) {
    return u"Для %1 необходим монопольный доступ. Недопустимо выполнять данную операцию, если БД "
           u"используется другими пользователями. Операция отменена."_s.arg(work);
}
