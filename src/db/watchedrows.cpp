/*
 * Tells whether kept rows are still current; without rows they never are.
 */
#include "db/watchedrows.h"

#include "db/cdb.h"

bool WatchedRows::AreUpToDate() const {
    return m_rows && m_rows->IsUpToDate() && m_dataVersion == CDb::Instance().Con().DataVersion();
}
