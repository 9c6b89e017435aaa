#pragma once

#include "data/odbc/queries/selectparts.h"
#include "data/odbc/queries/serverselection.h"
#include "data/rows/queryreader.h"

#include <unordered_map>

class ServerBackend;

/// Reads a SELECT from a server. Its rows have keys when the columns include the counter of the
/// first table and no key occurs twice. One statement reads a whole page of rows.
class ServerQueryReader : public QueryReader {
public:
    ServerQueryReader(Connection& connection, ServerBackend& backend, const QString& source);

    const RowColumns& Columns() const override { return m_columns; }
    const std::vector<Jet::SourceTable>& Sources() const override { return m_selection->sources; }
    /// For a query with joins, the first call reads the keys.
    bool IsKeyed() const override;
    bool IsUpdatable() const override { return IsKeyed(); }
    bool Reads(const QString& table) const override;

    std::vector<PackedRow> AllRows() override;
    RowKeys Keys() override;
    std::vector<PackedRow> Rows(const RowKeys& keys, const std::vector<quint32>& rows) override;
    QVariant Picture(const PackedRow& row, int column) override;
    /// Supports only the search for one number or short text among many rows. Few rows are read
    /// faster than their table is searched.
    std::optional<RowKeys> Matching(const Condition& condition) override;

private:
    using RowsByKey = std::unordered_map<qint64, PackedRow>;

    RowKeys ReadKeys() const;
    void ReadPage(std::vector<qint64> keys, RowsByKey& found);
    /// Returns false when a key occurred twice.
    bool ReadRows(const QString& select, const std::vector<qint64>& keys, RowsByKey& found);
    /// Returns the query's items and FROM as a table whose columns are named c0, c1 and so on.
    QString NumberedColumns() const;
    /// These return a SELECT of all columns that lacks only the list of keys behind its "IN".
    QString PageSelect() const;
    QString FirstTableSelect() const;
    /// Returns the expression, or for a picture its length.
    QString Item(int column, const QString& expression) const;

    ServerBackend& m_backend;
    std::shared_ptr<const ServerSelection> m_selection;
    RowColumns m_columns;
    QString m_source;
    QString m_pageSelect;
    quint32 m_keyCount = 0;
    /// Set when WHERE decides which joined row belongs to a key.
    bool m_pagesNeedWhere = false;
    mutable std::optional<bool> m_isKeyed;
    mutable std::optional<RowKeys> m_keysRead;  ///< From `IsKeyed` until `Keys` takes them.
};
