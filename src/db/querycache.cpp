#include "db/querycache.h"

#include "db/currenterror.h"
#include "db/statements.h"

std::shared_ptr<Recordset> QueryCache::Open(const QString& sql) {
    return Guarded(std::shared_ptr<Recordset>(), [&] {
        if (const auto kept = m_answers.find(sql);
            kept != m_answers.end() && kept->second->IsUpToDate())
            return kept->second;
        m_answers.erase(sql);
        const auto rows = std::make_shared<Recordset>();
        Require(OpenRecordset(*rows, sql, {.cursor = Recordset::Static}));
        // A long query runs at the first look at its rows, and may fail there.
        rows->RecordCount();
        return m_answers[sql] = rows;
    });
}
