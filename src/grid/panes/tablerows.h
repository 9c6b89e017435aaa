#pragma once

#include "db/queries/sort.h"
#include "grid/editing/rowedithandler.h"
#include "grid/rules/colourrules.h"

#include <QPoint>

#include <optional>

/// Answers a grid that shows a table as its user likes it: sorted by clicks on its headings, the
/// columns where and as wide as he leaves them, the rows coloured by the table's rules.
class TableRows : public RowEditHandler {
public:
    void SetColourRules(const QString& rules) { m_colourRules = ColourRulesFromText(rules); }

    /// Shift was let go: the headings that were clicked with it are one sort.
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
    /// Writes what is typed. False: it was refused, or is being written just now.
    virtual bool Commit() = 0;
    virtual const Sort& PresentSort() const = 0;
    virtual void ApplySort(const QString& gridSort) = 0;
    /// The columns are the table's own, so that their layout is worth storing.
    virtual bool HasOwnColumns() const { return true; }

    /// The rows are others now, or none.
    void ForgetDrawn() { m_drawn.reset(); }
    QPoint Pointer() const { return m_pointer; }

private:
    Recordset& Drawn(const GridControl& grid, const QVariant& bookmark);

    ColourRules m_colourRules;
    std::optional<Sort> m_addedLevels;
    /// Rows for the looks of the others: its current row is never the user's.
    std::unique_ptr<Recordset> m_drawn;
    QPoint m_pointer;
};
