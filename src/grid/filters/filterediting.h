#pragma once

#include "data/recordset.h"
#include "grid/filters/filterlists.h"
#include "ui/grid/gridevents.h"

#include <QObject>

#include <memory>

struct OpenTable;

/// How conditions are typed: the grid offers what suits the field, goes on to the next cell, and
/// fills in what was left out. Off ones read grey.
class FilterEditing : public QObject, public GridEvents {
    Q_OBJECT

public:
    /// `rows`: the grid that is filtered.
    FilterEditing(GridControl& conditions, const OpenTable& table, const GridControl& rows);

    /// The first ones make the columns.
    void Show(std::shared_ptr<Recordset> conditions);

Q_SIGNALS:
    /// Rows were written or deleted. It comes when the grid is done with them, so that tables may
    /// be read anew.
    void Changed();
    /// Delete was pressed with several rows marked.
    void DeleteWanted();

private:
    void NewRow(GridControl&) override;
    void BeforeColEdit(GridColumn& column, QChar key, bool& cancel) override;
    void Change(GridColumn& column) override;
    void ListWanted(GridColumn& column, const QString& text, bool beginning) override;
    void AfterColUpdate(GridColumn& column) override;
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
    void GoOnFrom(const GridColumn& column);
    void SetUpValueCell();
    void CompleteDatePhrases(GridColumn& column, QChar firstTyped);
    void TellLater();
    Recordset& Drawn(const QVariant& bookmark);

    GridControl& m_conditions;
    const OpenTable& m_table;
    const GridControl& m_rows;
    /// Rows for the looks of the others: its current row is never the user's.
    std::unique_ptr<Recordset> m_drawn;
    bool m_tells = false;
    bool m_valuesRead = false;  ///< The list of values has been read since the cell was opened.
};
