#pragma once

#include "data/recordset.h"
#include "db/formulas/filters.h"
#include "grid/filters/filterlists.h"
#include "ui/grid/gridevents.h"

#include <QObject>

#include <memory>

struct OpenTable;

/// Handles the events of the filter grid: offers operators and values that suit the field, moves on
/// to the next cell, fills empty cells with defaults, and greys filters that are switched off.
class FilterEditing : public QObject, public GridEvents {
    Q_OBJECT

public:
    /// `conditions` is the filter grid, `rows` the grid being filtered.
    FilterEditing(GridControl& conditions, const OpenTable& table, const GridControl& rows);

    /// Binds the grid to these filters, and sets up its columns if it has none yet.
    void Show(std::shared_ptr<Recordset> conditions);

Q_SIGNALS:
    /// Emitted after filters were saved or deleted. It is posted, so a receiver may safely reload
    /// the table.
    void Changed();
    /// Emitted when the user presses Delete with several rows marked.
    void DeleteWanted();

private:
    void NewRow(GridControl&) override;
    void BeforeColEdit(GridColumn& column, QChar key, bool& cancel) override;
    void Change(GridColumn& column) override;
    void ListWanted(GridColumn& column, const QString& text, bool beginning) override;
    void BeforeColUpdate(GridColumn& column, const QVariant&, bool& cancel) override;
    void AfterColUpdate(GridColumn& column) override;
    void AfterColEdit(GridColumn& column) override;
    void BeforeUpdate(GridControl&, bool& cancel) override;
    void AfterUpdate(GridControl&) override { TellLater(); }
    void AfterDelete(GridControl&) override { TellLater(); }
    void RowColChange(GridControl&, const QVariant& lastRow, int lastColumn) override;
    void LostFocus(GridControl&) override;
    void ColResize(GridColumn& column, bool& cancel) override;
    void RowResize(GridControl&, bool& cancel) override;
    void ColMove(GridColumn& column, int order, bool& cancel) override;
    void PostEvent(GridControl&, int message) override;
    void KeyDown(GridControl&, QKeyEvent& event) override;
    void FetchRowStyle(GridControl&, const QVariant& bookmark, GridStyle& style) override;
    void FetchCellStyle(GridColumn& column, const QVariant& bookmark, GridStyle& style) override;
    void FetchCellTips(GridColumn& column, int screenRow, QString& text, bool fullyShown) override;

    FilteredTable Table() const;
    GridColumn& Column(const QString& field) const;
    int FieldType() const;
    void SetUpColumns();
    void FitToField();
    void FillEmptyCells();
    /// Returns false when there is no cell behind that column.
    bool GoOnFrom(const GridColumn& column);
    bool IsOpen(const GridColumn& column) const;
    void SetUpValueCell();
    void TellLater();
    Recordset& Drawn(const QVariant& bookmark);

    GridControl& m_conditions;
    const OpenTable& m_table;
    const GridControl& m_rows;
    /// A clone of the filters' recordset, so that painting a row doesn't move the current one.
    std::unique_ptr<Recordset> m_drawn;
    /// The field whose value is typed, read when the cell is opened. Others may hold the file then
    /// or on Enter, and the search must begin nevertheless. Without a type it takes any value.
    FilterField m_sought;
    bool m_tells = false;
    bool m_entered = false;     ///< The last key was Enter.
    bool m_valuesRead = false;  ///< The list of values has been read since the cell was opened.
};
