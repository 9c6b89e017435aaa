#include "db/cdb.h"

#include "db/currenterror.h"
#include "db/tables/tables.h"

using namespace Qt::StringLiterals;

CDb& CDb::Instance() {
    static CDb instance;
    return instance;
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
            m_adminUserId =
                m_con
                    .QueryValue(u"SELECT MIN(ID) FROM tblUsers WHERE UserRole = '%1'"_s.arg(
                        administratorRole))
                    .toInt();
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
    m_adminUserId = 0;
    m_withoutAdmin.reset();
}
