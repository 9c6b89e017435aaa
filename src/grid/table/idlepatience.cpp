#include "grid/table/idlepatience.h"

#include "data/sqlite/database.h"
#include "data/sqlite/sharevfs.h"
#include "db/cdb.h"
#include "ui/windows/busyinput.h"

namespace {

/// Returns null on a server, where nobody waits for who reads.
sqlite3* OpenFile() {
    Connection& connection = CDb::Instance().Con();
    return connection.IsOnServer() ? nullptr : connection.File().Handle();
}

}  // namespace

IdlePatience::IdlePatience(std::chrono::milliseconds longest)
    : m_longest(longest), m_file(OpenFile()), m_before(Patience::Install(this)) {}

IdlePatience::~IdlePatience() {
    Patience::Install(m_before);
}

bool IdlePatience::IsOver(std::chrono::milliseconds running) {
    // After the first, each further statement would only delay what the others wait for.
    m_isLost = m_isLost || running >= m_longest || BusyInput::HasInput() ||
               (m_file && IsOtherWaiting(m_file));
    return m_isLost;
}

void IdlePatience::StatementEnded() {
    BusyInput::Deliver();
}
