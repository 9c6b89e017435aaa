#pragma once

#include "data/rows/queryreader.h"
#include "data/rows/rowstore.h"
#include "data/rows/rowwriter.h"

#include <QCache>

/// The rows of a query, of which only the keys are read at once. The rows themselves are read when
/// they are needed, about a hundred at a time. The set of rows and their order stay fixed, while
/// their values are up to date.
class KeysetRows : public RowStore {
public:
    KeysetRows(std::unique_ptr<QueryReader> reader, bool readOnly);

    const RowColumns& Columns() const override { return m_reader->Columns(); }
    bool IsAlive() const override { return m_reader->IsAlive(); }
    bool IsUpToDate() const override { return m_reader->AreKeysUnchanged(); }
    quint32 Size() override { return m_keys.Size(); }
    PackedRow Row(quint32 row, const Neighbours& neighbours) override;
    PackedRow ReadAnew(quint32 row) override;
    QVariant Value(const PackedRow& row, int column) override;

    QString Bookmark(quint32 row) override;
    std::optional<quint32> Find(const QString& bookmark) override;
    std::function<bool(quint32)> Test(const Condition& condition) override;
    void Sort(std::vector<quint32>& rows, const std::vector<SortKey>& keys) override;

    bool IsUpdatable() const override { return !m_readOnly && m_reader->IsUpdatable(); }
    bool IsWritable(int column, const PackedRow& row) const override;
    QVariant ToField(int column, const QVariant& value) const override;
    void Save(quint32 row, const PackedRow& read, const RowChanges& changes,
              const SaveHooks& hooks) override;
    quint32 Add(const RowChanges& changes, const SaveHooks& hooks) override;
    quint32 TakeAdded(const PackedRow& written) override;
    void Delete(quint32 row) override;

private:
    struct KeptRow {
        PackedRow row;
        quint64 changes;  ///< `Connection::Changes` when the row was read
    };

    /// Returns the place among a row's keys of the one that this column shows, or null.
    std::optional<int> KeyPlace(int column) const;
    void Keep(quint32 row, const PackedRow& read);
    /// Throws at once after the user has stopped it: painting asks for every cell.
    std::vector<PackedRow> ReadPatiently(const std::vector<quint32>& rows);

    std::unique_ptr<QueryReader> m_reader;
    bool m_readOnly;
    std::unique_ptr<RowWriter> m_writer;
    RowKeys m_keys;
    QCache<quint32, KeptRow> m_kept{8'000'000};  ///< the limit in bytes
    quint64 m_readAlone = 0;                     ///< `Connection::Changes` when the last row was
                                                 ///< read
    quint32 m_lastFound = 0;
    std::optional<DbError> m_stopped;
};
