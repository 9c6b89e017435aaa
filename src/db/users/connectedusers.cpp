/*
 * Keeps the keys of the users who have the database open in one setting, as a text such as "1 5
 * 3". Entering appends the user's key and leaving removes it, both through ChangeConnectedUsers,
 * which reads, changes and stores the list in one transaction. ConcurrentUsers turns the text back
 * into numbers.
 */
#include "data/duecopy.h"
#include "data/presence.h"
#include "db/cdb.h"
#include "db/currenterror.h"
#include "util/text/numbers.h"

using namespace Qt::StringLiterals;

namespace {

/// Their keys joined by blanks, the last to come at the end.
const QString connectedUsers = u"Concurrent"_s;

}  // namespace

void CDb::EnterDatabase() {
    m_isEntered = true;
    if (!m_con.IsOnServer())
        m_con.Users().SetUser(Multiuser() ? UserName() : QString());
    ChangeConnectedUsers([&](QStringList& users) {
        // A key left by a session that never came to LeaveDatabase isn't listed twice.
        if (!users.contains(QString::number(UserID())))
            users += QString::number(UserID());
    });
}

void CDb::LeaveDatabase() {
    m_isEntered = false;
    ChangeConnectedUsers([&](QStringList& users) { users.removeAll(QString::number(UserID())); });
}

void CDb::ForgetLostUsers() {
    ChangeConnectedUsers([](QStringList& users) { users.clear(); });
}

/// In one transaction, since others come and go.
void CDb::ChangeConnectedUsers(const std::function<void(QStringList&)>& change) {
    if (IsReadOnly())
        return;
    // A database open for reading only has returned before this, so its users are never listed.
    Step([&] {
        const ProgramNotes notes(m_con);
        Transaction transaction(m_con);
        const QString stored = ReadOwnSetting(connectedUsers);
        QStringList users = stored.split(u' ', Qt::SkipEmptyParts);
        change(users);
        // An unchanged list isn't written, and the transaction ends without a commit.
        if (users.join(u' ') == stored)
            return;
        StoreOwnSetting(connectedUsers, users.join(u' '));
        transaction.Commit();
    });
}

std::vector<int> CDb::ConcurrentUsers() {
    std::vector<int> ids;
    for (const QString& id : GetOwnSetting(connectedUsers).split(u' ', Qt::SkipEmptyParts))
        ids.push_back(TextToLong(id));
    return ids;
}

QString CDb::GetUserNamesByIDs(const std::vector<int>& userIds) {
    QStringList names;
    for (const int id : userIds)
        names += GetUserNameByID(id);
    return names.join(u' ');
}
