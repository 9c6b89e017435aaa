#include "db/exclusiveuse.h"

#include "data/backend.h"
#include "data/presence.h"
#include "db/cdb.h"
#include "util/messages.h"

#include <QSysInfo>

using namespace Qt::StringLiterals;

namespace {

/// Returns where the database is open besides this program, in words.
QStringList OtherComputers() {
    Connection& connection = CDb::Instance().Con();
    if (connection.IsOnServer())
        return {};
    QStringList computers = connection.Users().OtherComputers();
    for (QString& name : computers)
        name = name == QSysInfo::machineHostName() ? u"другая программа на этом компьютере"_s
                                                   : u"компьютер \"%1\""_s.arg(name);
    return computers;
}

}  // namespace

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
    QStringList sentences;
    if (!names.isEmpty())
        sentences += u"Сейчас с базой работают: %1."_s.arg(names.join(u", "));
    const QStringList computers = OtherComputers();
    if (!computers.isEmpty())
        sentences += u"База открыта ещё здесь: %1."_s.arg(computers.join(u", "));
    return sentences.isEmpty() ? u"База открыта ещё в одной программе."_s : sentences.join(u'\n');
}
