/*
 * Holds the rows of a query, which are read once. If the constructor doesn't get them as few rows,
 * it has the connection watch this object until they are loaded, by `Loaded` at the first use or
 * by `LoadNow`.
 */
#include "data/rows/snapshotrows.h"

#include "util/values/value.h"

#include <numeric>

SnapshotRows::SnapshotRows(std::unique_ptr<QueryReader> reader) : m_reader(std::move(reader)) {
    for (int i = 0; i < int(m_reader->Columns().size()); ++i)
        m_byKeys = m_byKeys || (m_reader->IsPicture(i) && m_reader->IsKeyed());
    // Most lists are small. Reading them now saves locking the file a second time.
    std::optional<std::vector<PackedRow>> few;
    if (!m_byKeys)
        few = m_reader->FewRows();
    m_isLoaded = few.has_value();
    if (m_isLoaded)
        m_rows = std::move(*few);
    else
        m_reader->GetConnection().Watch(this);
}

SnapshotRows::~SnapshotRows() {
    if (!m_isLoaded && m_reader->IsAlive())
        m_reader->GetConnection().Forget(this);
}

bool SnapshotRows::IsUpToDate() const {
    return !m_failure && m_reader->IsAlive() && m_reader->AreRowsUnchanged();
}

bool SnapshotRows::ComeFrom(const QString& table) const {
    return m_reader->Reads(table);
}

// Keeps the error instead of throwing it. `Loaded` then throws it at each use and doesn't read
// again, since the tables may have changed by then.
void SnapshotRows::LoadNow() {
    try {
        Load();
    } catch (const DbError& error) {
        m_failure = error;
    }
}

const std::vector<PackedRow>& SnapshotRows::Loaded() {
    if (m_failure)
        throw *m_failure;
    if (!m_isLoaded) {
        Load();
        m_reader->GetConnection().Forget(this);
    }
    return m_rows;
}

void SnapshotRows::Load() {
    if (m_byKeys) {
        // The lock spans both reads, so that the rows still match the keys.
        const ReadLock lock(m_reader->GetConnection());
        const RowKeys keys = m_reader->Keys();
        std::vector<quint32> all(keys.Size());
        std::iota(all.begin(), all.end(), 0);
        m_rows = m_reader->Rows(keys, all);
    } else {
        m_rows = m_reader->AllRows();
    }
    // Set last, so that rows whose reading failed don't count as loaded.
    m_isLoaded = true;
}

QVariant SnapshotRows::Value(const PackedRow& row, int column) {
    if (!m_byKeys || !m_reader->IsPicture(column))
        return RowStore::Value(row, column);
    // The picture isn't kept here, so it is null once the connection is closed.
    return m_reader->IsAlive() ? m_reader->Picture(row, column) : Values::Null();
}
