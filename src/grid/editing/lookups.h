#pragma once

#include "db/queries/lookupsource.h"

#include <memory>

class GridColumn;
class GridControl;
class LookupList;
class Recordset;
class RecordView;

/// Lets the user choose what the cells of a grid hold: from values of the field's own, or from the
/// rows of another table. Nothing is asked of the database before a list opens or is typed into.
class Lookups {
public:
    Lookups();
    ~Lookups();

    /// Shows which columns have a list. All three live as long as the grid is open.
    void SetUp(GridControl& grid, const TableSettings& settings, const RecordView& view);

    // What the grid tells of its cells.

    /// One is opened: its list may have changed since it was read.
    void Forget();
    void Read(GridColumn& column, const QString& text, bool beginning);
    /// Something is typed, so that a choice made before does not hold.
    void Typed() { m_chosen = nullptr; }
    /// Takes the record that is meant by a text typed into a lent column. False when there is none,
    /// or more than one, which was told.
    bool Accept(GridColumn& column);

private:
    void SetUpColumn(GridColumn& column);
    LookupSource SourceOf(const GridColumn& column) const;
    void ReadValues(GridColumn& column, const LookupSource& source);
    void Choose(GridColumn& cell);
    void TakeOver(GridColumn& cell, const std::unique_ptr<Recordset>& former);

    const TableSettings* m_settings = nullptr;
    const RecordView* m_view = nullptr;
    std::unique_ptr<LookupList> m_list;
    /// Whose own values were read since a cell was opened.
    const GridColumn* m_read = nullptr;
    /// The cell whose record was chosen from the list.
    const GridColumn* m_chosen = nullptr;
};
