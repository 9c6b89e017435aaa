#pragma once

#include "db/queries/sort.h"
#include "grid/editing/rowedithandler.h"
#include "grid/rules/colourrules.h"

#include <QPoint>

#include <optional>

/// Handles the events that the main grid and its sub-tables have in common: it sorts by clicked
/// headings, stores the order and widths of the columns, and colours rows by the table's rules.
class TableRows : public RowEditHandler {
public:
    void SetColourRules(const QString& rules) { m_colourRules = ColourRulesFromText(rules); }

    /// Sorts by the headings that were clicked with Shift, Ctrl or Alt held. Call it when the key
    /// is released.
    void ApplyAddedLevels();

    void HeadClick(GridColumn& column) override;
    void MouseMove(GridControl&, QPoint point) override { m_pointer = point; }
    void ColResize(GridColumn& column, bool& cancel) override;
    void RowResize(GridControl& grid, bool& cancel) override;
    void ColMove(GridColumn& column, int order, bool& cancel) override;
    void PostEvent(GridControl& grid, int message) override;
    void FetchRowStyle(GridControl& grid, const QVariant& bookmark, GridStyle& style) override;
    void FetchCellStyle(GridColumn& column, const QVariant& bookmark, GridStyle& style) override;
    void FormatText(GridColumn& column, QString& text, const QVariant& bookmark,
                    bool onPaper) override;
    void FetchCellTips(GridColumn& column, int line, QString& text, bool isWhole) override;

protected:
    /// Saves the row being edited. Returns false when it was refused or is being saved already.
    virtual bool Commit() = 0;
    virtual const Sort& PresentSort() const = 0;
    virtual void ApplySort(const QString& gridSort) = 0;
    /// Returns false when the columns come from a typed query, whose layout must not be stored.
    virtual bool HasOwnColumns() const { return true; }

    /// Drops the clone used for painting. Call it whenever the grid's recordset is replaced.
    void ForgetDrawn() { m_drawn.reset(); }

private:
    Recordset& Drawn(const GridControl& grid, const QVariant& bookmark);

    GridColourRules m_colourRules;
    std::optional<Sort> m_addedLevels;
    /// A clone of the grid's recordset, so that painting a row doesn't move the current record.
    std::unique_ptr<Recordset> m_drawn;
    QPoint m_pointer;
};
