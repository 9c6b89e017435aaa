#pragma once

#include "db/queries/lookupsource.h"

#include <QHash>
#include <QVariant>

#include <memory>

class GridColumn;
class GridControl;
class LookupList;
class Recordset;
class RecordView;

/// Gives the cells of a grid their lists: the field's own values, or the rows of another table. The
/// database is not read until a list is opened or typed into.
class Lookups {
public:
    Lookups();
    ~Lookups();

    /// Attaches the lists to their columns. The arguments must live as long as the grid is open.
    void SetUp(GridControl& grid, const TableSettings& settings, const RecordView& view);
    /// Drops the lists of columns that are going to be replaced.
    void Clear();

    // The grid's events are forwarded to these.

    /// Drops what was read. Called when a cell opens, since its list may have changed.
    void Forget();
    /// Called when a new row begins, to which no choice has brought anything yet.
    void StartRow() { m_brought.clear(); }
    void Read(GridColumn& column, const QString& text, bool beginning);
    /// Called on each keystroke, which cancels an earlier choice from the list.
    void Typed() { m_chosen = nullptr; }
    /// Clears the foreign key when a joined column was emptied. Returns false, after showing why,
    /// when the key refused its value. What else is typed there is chosen from the list.
    bool Accept(GridColumn& column);
    /// Clears the foreign key behind a joined column, and what its record has brought along.
    /// Returns false, after showing why, when the key refused.
    bool Unlink(GridColumn& joined);

private:
    void SetUpColumn(GridColumn& column);
    LookupSource SourceOf(const GridColumn& column) const;
    void ReadValues(GridColumn& column, const LookupSource& source);
    void Choose(GridColumn& cell);
    void TakeOver(GridColumn& cell, const std::unique_ptr<Recordset>& former);
    void GiveBack(const GridColumn& cell, const std::unique_ptr<Recordset>& former);
    QString TheirField(const GridColumn& cell, const GridColumn& column) const;
    bool IsBrought(const GridColumn& column) const;
    bool HoldsValueOf(const std::unique_ptr<Recordset>& record, const QString& theirs,
                      const GridColumn& column) const;

    const TableSettings* m_settings = nullptr;
    const RecordView* m_view = nullptr;
    std::unique_ptr<LookupList> m_list;
    /// The column whose own values have been read since its cell was opened.
    const GridColumn* m_read = nullptr;
    /// The cell whose record was chosen from the list.
    const GridColumn* m_chosen = nullptr;
    /// The fields of the new row that came along with a choice, such as the doctor of a patient,
    /// and the values they got. The next choice replaces them unless the user has changed them.
    QHash<QString, QVariant> m_brought;
};
