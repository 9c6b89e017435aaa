#include "db/querycache.h"

#include "db/currenterror.h"
#include "db/statements.h"

std::shared_ptr<Recordset> QueryCache::Open(const QString& sql) {
    return Guarded(std::shared_ptr<Recordset>(), [&] {
        const ReadLock lock(CDb::Instance().Con());
        if (const auto kept = m_answers.find(sql);
            kept != m_answers.end() && kept->second.Rows()->IsUpToDate())
            return kept->second.Rows();
        m_answers.erase(sql);
        const qint64 dataVersion = CDb::Instance().Con().DataVersion();
        const auto rows = std::make_shared<Recordset>();
        Require(OpenRecordset(*rows, sql, {.cursor = Recordset::Static}));
        // A long query runs at the first look at its rows, and may fail there.
        rows->RecordCount();
        m_answers[sql] = {rows, dataVersion};
        return rows;
    });
}

void QueryCache::ClearIfOthersWrote() {
    std::erase_if(m_answers, [](const auto& answer) { return !answer.second.AreUpToDate(); });
}
