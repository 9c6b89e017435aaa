#include "db/cdb.h"

#include "data/replica/replica.h"
#include "db/currenterror.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace {

QString FirstAdministratorSql(CDb& db) {
    const QString administrators =
        u" FROM tblUsers WHERE UserRole = '%1'"_s.arg(CDb::administratorRole);
    if (!db.IsReplicated() || !FieldExistsInTable(u"tblUsers"_s, u"AddTime"_s))
        return u"SELECT MIN(ID)"_s + administrators;
    // Small keys were counted before the database joined its set; the random ones have no order.
    return u"SELECT TOP 1 ID"_s + administrators +
           u" ORDER BY IIF(ID < 10000, ID, 10000), AddTime, ID"_s;
}

/// Returns whether this user may not write the file, or a journal beside it.
bool IsWriteProtected(const QString& path) {
    const QFileInfo file(path);
    const QFileInfo folder(file.canonicalPath());
    // A share that can't be reached at the moment protects nothing.
    return (file.exists() && !file.isWritable()) || (folder.exists() && !folder.isWritable());
}

}  // namespace

CDb& CDb::Instance() {
    static CDb instance;
    return instance;
}

CDb::Membership CDb::ReadMembership() {
    ForgetOtherDatabase();
    if (m_membership || !IsOpen())
        return m_membership.value_or(Membership());
    return Quietly(Membership(), [&] {
        const Replica::State state = Replica::StateOf(m_con);
        const bool isProtected = !m_con.IsOnServer() && IsWriteProtected(m_con.Path());
        return m_membership.emplace(Membership{state.type, state.readOnly || isProtected});
    });
}

ReplicaType CDb::ReplicaType() {
    return ReadMembership().type;
}

bool CDb::IsReplicated() {
    return ReplicaType() != ReplicaType::None;
}

bool CDb::HasFixedStructure() {
    return IsReplicated() && ReplicaType() != ReplicaType::Master;
}

bool CDb::IsReadOnly() {
    return ReadMembership().readOnly;
}

void CDb::SetUser(const User& user) {
    m_user = user;
    if (m_user.role.isEmpty())
        m_user.role = userRole.toString();
}

int CDb::AdminUserID() {
    ForgetOtherDatabase();
    const bool isKnown = m_adminUserId != 0 || m_withoutAdmin == m_con.Changes();
    if (!isKnown && TableExists(u"tblUsers"_s, m_con)) {
        Step([&] {
            m_adminUserId = m_con.QueryValue(FirstAdministratorSql(*this)).toInt();
            if (m_adminUserId == 0)
                m_withoutAdmin = m_con.Changes();
        });
    }
    return m_adminUserId ? m_adminUserId : 1;
}

QString CDb::GetUserNameByID(int userId) {
    return Guarded(QString(), [&] {
        return m_con.QueryValue(u"SELECT UserName FROM tblUsers WHERE ID = %1"_s.arg(userId))
            .toString();
    });
}

void CDb::ForgetOtherDatabase() {
    const std::shared_ptr<const void> session = m_con.Session().lock();
    if (session && m_session.lock() == session)
        return;
    m_session = session;
    m_settings.reset();
    m_membership.reset();
    m_adminUserId = 0;
    m_withoutAdmin.reset();
}
