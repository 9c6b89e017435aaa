#include "db/exclusiveuse.h"

#include "data/presence.h"
#include "db/cdb.h"
#include "util/messages.h"

using namespace Qt::StringLiterals;

bool IsAloneInDatabase() {
    CDb& db = CDb::Instance();
    return db.Con().IsOnServer() ? db.ConcurrentUsers().size() < 2 : db.Con().Users().IsAlone();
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
