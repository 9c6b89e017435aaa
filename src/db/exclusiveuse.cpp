/*
 * Decides whether this program has the database to itself and words the refusal when it hasn't. A
 * database file is judged by the programs that have it open, a server by its connections and its
 * list of signed-in users. HasExclusiveUse shows the text that ExclusiveUseRefusal builds, which
 * ends with the names from TellOtherUsers.
 */
#include "db/exclusiveuse.h"

#include "data/backend.h"
#include "data/presence.h"
#include "db/cdb.h"
#include "util/messages.h"

#include <QSysInfo>

using namespace Qt::StringLiterals;

namespace {

/// Returns who has the database file open besides this program.
QStringList OtherPrograms(Presence& users) {
    QStringList programs;
    for (const Presence::Program& program : users.Others()) {
        const QString where = program.computer == QSysInfo::machineHostName()
                                  ? u"этом компьютере"_s
                                  : u"компьютере \"%1\""_s.arg(program.computer);
        programs += (program.user.isEmpty() ? u"кто-то"_s : program.user) + u" на "_s + where;
    }
    return programs;
}

/// Returns who else is signed in to the server.
QStringList OtherUsers(CDb& db) {
    QStringList names;
    for (const int id : db.ConcurrentUsers())
        if (id != db.UserID())
            names += db.GetUserNameByID(id);
    // Drops ids without a name; a null QString equals an empty one, so both go.
    names.removeAll(QString());
    return names;
}

}  // namespace

bool IsAloneInDatabase() {
    CDb& db = CDb::Instance();
    if (!db.Con().IsOnServer())
        return db.Con().Users().IsAlone();
    // One entry in the list still means alone, since it may be this user's own.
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
    const QStringList others =
        db.Con().IsOnServer() ? OtherUsers(db) : OtherPrograms(db.Con().Users());
    // Possible although the database is in use, for instance when the other program is signed in
    // under the same account.
    if (others.isEmpty())
        return u"База открыта ещё в одной программе."_s;
    return u"С базой ещё работают: %1."_s.arg(others.join(u", "));
}
