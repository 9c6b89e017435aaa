#pragma once

#include "data/connection.h"
#include "data/jet/translator.h"
#include "data/rows/columns.h"
#include "data/rows/condition.h"
#include "data/rows/packedrow.h"
#include "data/rows/rowkeys.h"

#include <memory>
#include <optional>
#include <vector>

/// Reads a SELECT in all ways that a recordset needs: all rows, the keys of all rows, or single
/// rows by their keys. No statement stays open between two calls. Each backend has a reader of its
/// own.
class QueryReader {
public:
    explicit QueryReader(Connection& connection)
        : m_connection(connection), m_session(connection.Session()) {}
    virtual ~QueryReader() = default;
    Q_DISABLE_COPY_MOVE(QueryReader)

    Connection& GetConnection() const { return m_connection; }
    /// Returns false when that connection has been closed. Then nothing may be read.
    bool IsAlive() const { return !m_session.expired(); }

    virtual const RowColumns& Columns() const = 0;
    virtual const std::vector<Jet::SourceTable>& Sources() const = 0;
    /// Returns whether the keys of their source tables identify the rows. Otherwise only `AllRows`
    /// and `FewRows` can be used.
    virtual bool IsKeyed() const = 0;
    /// Returns whether fields of a source can be written through the query.
    virtual bool IsUpdatable() const = 0;
    /// Returns whether the query reads that table anywhere, also in views and sub-selects.
    virtual bool Reads(const QString& table) const = 0;

    /// Return whether `AllRows` or `Keys` is known to give the same result as when the reader was
    /// created. Others' writes count from the next call of `Connection::FindOthersWrites` on.
    virtual bool AreRowsUnchanged() const { return false; }
    virtual bool AreKeysUnchanged() const { return false; }

    virtual std::vector<PackedRow> AllRows() = 0;
    /// Returns all rows if the engine can read them in a moment, otherwise null.
    virtual std::optional<std::vector<PackedRow>> FewRows() { return {}; }
    virtual RowKeys Keys() = 0;
    /// Returns some of the rows with these keys. Their own columns are followed by the keys of all
    /// sources. Instead of a picture, a row contains only its size.
    virtual std::vector<PackedRow> Rows(const RowKeys& keys, const std::vector<quint32>& rows) = 0;
    /// Returns the key that a row from `Rows` has in one of its sources, or null when an outer join
    /// found no row there.
    std::optional<qint64> SourceKey(const PackedRow& row, int source) const;

    bool IsPicture(int column) const;
    virtual QVariant Picture(const PackedRow& row, int column) = 0;

    /// Return the keys of the rows that match a condition, or of all rows in another order. The
    /// result may include rows that the query itself does not return. Null means that the row store
    /// has to do the work itself.
    virtual std::optional<RowKeys> Matching(const Condition&) { return {}; }
    virtual std::optional<RowKeys> Sorted(const std::vector<SortKey>&) { return {}; }

protected:
    Connection& m_connection;

private:
    std::weak_ptr<const void> m_session;
};
