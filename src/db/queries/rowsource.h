#pragma once

#include "db/formulas/formulas.h"
#include "db/queries/footers.h"
#include "db/queries/sourcelayout.h"
#include "db/recordview.h"

#include <QString>
#include <QVariant>

#include <map>
#include <memory>
#include <optional>
#include <vector>

class SourceRecord;

/// Rows with columns: all that a document, export or chart gets to see. The user's rights are
/// applied here, so a hidden field has no column and a hidden record no row. Confidential fields
/// give their values.
///
/// The rows are read when they are first asked for, and then stay as they are, whatever happens in
/// the grid or the database. Copies share them. Whatever reads the database throws when it fails.
class RowSource {
public:
    /// Returns the records of a table or view that the user may see, with his sub-tables. The first
    /// one is current. `RowSourceOf` in the grid library gives a table as it is on screen.
    static RowSource ForTable(const QString& table, const QString& condition = {});
    /// `sql` must already hold the user's record rules, as the queries of this folder do.
    RowSource(SourceLayout layout, const QString& sql);

    /// Returns a source of the same query and columns that reads its rows anew.
    RowSource Reread() const;

    const QString& Table() const;
    const QString& Caption() const;

    /// Returns the columns in the order on screen, those that the user has switched off included,
    /// and then the binary fields.
    const std::vector<SourceColumn>& Columns() const;
    std::vector<SourceColumn> VisibleColumns() const;
    /// Looks for a field of that name, in any letter case, and then for a caption. Returns null
    /// when there is none.
    const SourceColumn* FindColumn(const QString& fieldOrCaption) const;
    /// Returns the column of the query's field with that number, from 1. A hidden field keeps its
    /// number and gives null.
    const SourceColumn* ColumnByNumber(int number) const;

    qint64 RowCount() const;
    /// Rows count from 0. This is the fast way to walk many rows.
    QVariant Value(qint64 row, const SourceColumn& column) const;
    SourceRecord Record(qint64 row) const;
    /// Returns the record that `HoldCurrent` was given, or else the first one, or nothing. Throws
    /// `RowGone` when others have deleted the record that was current on screen.
    std::optional<SourceRecord> Current() const;
    /// Reads the current row of a recordset of the same query anew and copies it, without reading
    /// the other rows.
    void HoldCurrent(Recordset& rows);

    /// Returns the totals under the columns; they are calculated once.
    const Footers& Totals() const;
    /// Returns the totals of one column, with a carriage return between them.
    QString FooterText(const SourceColumn& column) const;

    const std::vector<SourceSubTable>& SubTables() const;
    /// Also finds a view by the name of its table, and the other way round. Returns null when
    /// there is none.
    const SourceSubTable* FindSubTable(const QString& table) const;

private:
    friend class SourceRecord;
    struct Private;
    RowSource(std::shared_ptr<const SourceLayout> layout, const QString& sql);

    /// Returns a record whose fields are all null, for when there is none.
    SourceRecord EmptyRecord() const;

    std::shared_ptr<Private> d;
};

/// One record of a `RowSource`, which it keeps alive. As a `RecordView` it has no hidden fields
/// either.
class SourceRecord : public RecordView {
public:
    const RowSource& Source() const { return m_source; }
    /// `column` must be one of the source's. A picture comes as its bytes.
    QVariant Value(const SourceColumn& column) const;
    QString Text(const SourceColumn& column) const { return column.Text(Value(column)); }
    /// Returns the key for `SaveRecord`, or an empty value when the rows have none.
    QVariant Key() const;
    /// Evaluates a formula over this record, such as that of a file name, under the user's rules.
    FormulaResult Evaluate(const QString& formula) const;

    /// Returns the rows of a sub-table that belong to this record. Under the current record their
    /// current row is the one on screen.
    RowSource SubRows(const SourceSubTable& subTable) const;
    /// Returns the rows that stand for a table in a total or a count: the source's own, those of a
    /// sub-table under this record, or those that an open grid shows. Otherwise returns nothing.
    std::optional<RowSource> RowsOf(const QString& table) const;
    /// Returns the record of another table that the source's view joins to this one, as a source
    /// of one row. It has no row when none is joined or the user may not see it. Returns nothing
    /// when the view does not join that table.
    std::optional<RowSource> Joined(const QString& table) const;

    QString DbTable() const override;
    QString BaseDbTable() const override;
    Recordset* Rows() const override;
    bool IsAddingRow() const override { return false; }
    bool HasFields() const override { return true; }
    QStringList DataFields() const override;
    std::optional<ViewField> FindField(const QString& dataField) const override;
    std::optional<ViewField> FindFieldByCaption(const QString& caption) const override;
    const RecordView* SubRecord(const QString& table) const override;

private:
    friend class RowSource;
    SourceRecord(RowSource source, std::shared_ptr<Recordset> rows, qint64 row, bool isCurrent);

    std::optional<ViewField> FieldOf(const SourceColumn* column) const;
    QVariant RawValue(const QString& field) const;

    RowSource m_source;
    std::shared_ptr<Recordset> m_rows;
    qint64 m_row;
    bool m_isCurrent;
    /// The record's visible fields as a list in memory, made when a formula asks for it.
    mutable std::shared_ptr<Recordset> m_fields;
    mutable std::map<QString, std::shared_ptr<const SourceRecord>> m_subRecords;
};
