/*
 * Declares a reader that answers questions about columns, sources and keys from the selection it
 * got when it was opened, without going to the file. Rows, keys and pictures are read from the
 * file at each call. The two checks for changes share `IsUnchanged` and differ only in the
 * statement they pass.
 */
#pragma once

#include "data/jet/translator.h"
#include "data/rows/queryreader.h"
#include "data/writelog.h"

#include <QDate>

/// Reads the rows of a SELECT from a database in a file, with the SQL of the translator.
class FileQueryReader final : public QueryReader {
public:
    FileQueryReader(Connection& connection, const QString& source);

    const RowColumns& Columns() const override { return m_selection.columns; }
    const std::vector<Jet::SourceTable>& Sources() const override { return m_selection.sources; }
    bool IsKeyed() const override { return m_selection.keyed; }
    bool IsUpdatable() const override { return m_selection.updatable; }
    bool Reads(const QString& table) const override { return m_selection.reads.contains(table); }

    bool AreRowsUnchanged() const override { return IsUnchanged(m_selection.rows); }
    bool AreKeysUnchanged() const override { return IsUnchanged(m_selection.keys); }

    std::vector<PackedRow> AllRows() override;
    std::optional<std::vector<PackedRow>> FewRows() override;
    RowKeys Keys() override;
    std::vector<PackedRow> Rows(const RowKeys& keys, const std::vector<quint32>& rows) override;
    QVariant Picture(const PackedRow& row, int column) override;

    std::optional<RowKeys> Matching(const Condition& condition) override;
    std::optional<RowKeys> Sorted(const std::vector<SortKey>& order) override;

private:
    /// `sql` is one of the statements in the selection.
    bool IsUnchanged(const QByteArray& sql) const;
    RowKeys ReadKeys(Statement& statement) const;
    QByteArray RowText() const;

    // Members are initialized in this order, whatever the constructor's list says. `m_selection`
    // is prepared from `m_query`, so it must stay below it.
    Jet::Tokens m_query;
    Jet::Selection m_selection;
    // The place in the log of writes at opening, from which `IsUnchanged` looks for later ones.
    WriteLog::Mark m_opened;
    // The date at opening, for statements that use today's date.
    QDate m_day;
};
