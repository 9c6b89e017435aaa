#pragma once

#include "data/connection.h"
#include "data/rows/columns.h"
#include "data/rows/condition.h"
#include "data/rows/packedrow.h"
#include "data/rows/rowkeys.h"

#include <QDate>

#include <memory>
#include <optional>
#include <vector>

/// Reads one SELECT in every way that a recordset needs: all rows, the keys of all rows, single
/// rows by their keys. No statement stays open between calls.
class QueryReader {
public:
    /// Raises every error that the query has, and reads nothing.
    QueryReader(Connection& connection, const QString& source);

    const Jet::Selection& Selection() const { return m_selection; }
    Connection& GetConnection() const { return m_connection; }
    /// False once that connection was closed; nothing else may be called then.
    bool IsAlive() const { return !m_session.expired(); }

    /// Returns whether `sql`, one of the texts of the selection, would answer as it did when the
    /// reader was made. Rows that other users wrote meanwhile are not noticed.
    bool IsUnchanged(const QByteArray& sql) const;

    std::vector<PackedRow> AllRows();
    /// The same when SQLite needs but a moment for it, else nothing.
    std::optional<std::vector<PackedRow>> FewRows();
    RowKeys Keys();
    /// Some of the rows with these keys. Behind their columns come the keys of all sources, and
    /// pictures are told by their size alone.
    std::vector<PackedRow> Rows(const RowKeys& keys, const std::vector<quint32>& rows);
    /// The key that such a row has in one of its sources; none where an outer join found no row.
    std::optional<qint64> SourceKey(const PackedRow& row, int source) const;

    bool IsPicture(int column) const;
    QVariant Picture(const PackedRow& row, int column);

    /// The keys of the rows that meet a condition, and those of all rows in another order. Both may
    /// hold rows that the query itself does not show.
    RowKeys Matching(const Condition& condition);
    RowKeys Sorted(const std::vector<SortKey>& order);

private:
    RowKeys ReadKeys(Statement& statement) const;
    QByteArray RowText() const;

    Connection& m_connection;
    std::weak_ptr<const void> m_session;
    Jet::Tokens m_query;
    Jet::Selection m_selection;
    WriteLog::Mark m_opened;
    QDate m_day;
};
