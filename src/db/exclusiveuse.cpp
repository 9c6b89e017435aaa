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
           u"используется другими пользователями. Операция отменена."_s.arg(work) +
           u"\n\n"_s + TellOtherUsers();
}

QString TellOtherUsers() {
    CDb& db = CDb::Instance();
    QStringList names;
    for (const int id : db.ConcurrentUsers())
        if (id != db.UserID())
            names += db.GetUserNameByID(id);
    names.removeAll(QString());
    if (names.isEmpty())
        return u"База открыта ещё в одной программе, возможно, на другом компьютере."_s;
    return u"Сейчас с базой работают: %1."_s.arg(names.join(u", "));
}
