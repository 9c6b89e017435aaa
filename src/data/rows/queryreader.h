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

/// Reads one SELECT in every way that a recordset needs: all rows, the keys of all rows, single
/// rows by their keys. No statement stays open between calls. Each backend has its own kind.
class QueryReader {
public:
    explicit QueryReader(Connection& connection)
        : m_connection(connection), m_session(connection.Session()) {}
    virtual ~QueryReader() = default;
    Q_DISABLE_COPY_MOVE(QueryReader)

    Connection& GetConnection() const { return m_connection; }
    /// False once that connection was closed; nothing may be read then.
    bool IsAlive() const { return !m_session.expired(); }

    virtual const RowColumns& Columns() const = 0;
    virtual const std::vector<Jet::SourceTable>& Sources() const = 0;
    /// Returns whether rows can be told apart by the keys of their sources. Otherwise only
    /// `AllRows` and `FewRows` read them.
    virtual bool IsKeyed() const = 0;
    /// Returns whether fields of a source can be written through the query.
    virtual bool IsUpdatable() const = 0;
    /// Returns whether the query reads that table anywhere, also in views and sub-selects.
    virtual bool Reads(const QString& table) const = 0;

    /// Return whether `AllRows` or `Keys` is known to answer as it did when the reader was made.
    /// Rows that other users wrote meanwhile are not noticed.
    virtual bool AreRowsUnchanged() const { return false; }
    virtual bool AreKeysUnchanged() const { return false; }

    virtual std::vector<PackedRow> AllRows() = 0;
    /// The same when the engine needs but a moment for it, else nothing.
    virtual std::optional<std::vector<PackedRow>> FewRows() { return {}; }
    virtual RowKeys Keys() = 0;
    /// Some of the rows with these keys. Behind their columns come the keys of all sources, and
    /// pictures are told by their size alone.
    virtual std::vector<PackedRow> Rows(const RowKeys& keys, const std::vector<quint32>& rows) = 0;
    /// The key that such a row has in one of its sources; none where an outer join found no row.
    std::optional<qint64> SourceKey(const PackedRow& row, int source) const;

    bool IsPicture(int column) const;
    virtual QVariant Picture(const PackedRow& row, int column) = 0;

    /// The keys of the rows that meet a condition, and those of all rows in another order. Both may
    /// hold rows that the query itself does not show. A reader that returns nothing leaves the
    /// work to the row store.
    virtual std::optional<RowKeys> Matching(const Condition&) { return {}; }
    virtual std::optional<RowKeys> Sorted(const std::vector<SortKey>&) { return {}; }

protected:
    Connection& m_connection;

private:
    std::weak_ptr<const void> m_session;
};
