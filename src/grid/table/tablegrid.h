#pragma once

#include "db/currenterror.h"
#include "db/records/rowsave.h"
#include "db/settings/totalslines.h"
#include "grid/cells/visibilityrules.h"
#include "grid/columns/gridrecordview.h"
#include "grid/editing/checkedlist.h"
#include "grid/editing/lookups.h"
#include "grid/editing/rowdefaults.h"
#include "grid/opentable.h"
#include "grid/panes/problemlabel.h"
#include "grid/rules/colourrules.h"
#include "ui/grid/gridcontrol.h"
#include "ui/grid/gridevents.h"

#include <QPoint>
#include <QStringList>
#include <QTimer>

#include <functional>
#include <optional>

class MyGrid;
class QLayout;
class QueryCache;

/// One table on screen: a grid, what is set for its table, and all that happens in it. `MyGrid` is
/// one with panes round it, and `SubTablePage` one that follows the record above.
///
/// - tablereading.cpp reads the rows and sets up the columns, the sort and the totals.
/// - celltyping.cpp decides which cells may be opened and what they accept.
/// - rowwriting.cpp writes a row.
/// - tableclicks.cpp handles clicks on headings, borders and buttons in cells, and draws the rows.
class TableGrid : public GridEvents {
public:
    /// Takes the names of the grid and of the label above it.
    TableGrid(const char* gridName, const char* problemName);
    ~TableGrid() override;

    /// Returns the table that is shown in the grid. It must be the main grid of a `MyGrid` or one
    /// of its sub-tables, and open.
    static TableGrid& Of(const GridControl& grid);

    GridControl& Grid() const { return *m_grid; }
    const OpenTable& Table() const { return m_table; }
    const QString& DbTable() const { return m_table.identity.name; }
    const TableView& View() const { return m_view; }
    RecordView& View() { return m_view; }
    bool EditInForm() const { return m_editInForm; }
    /// Returns the bookmarks of the rows on screen that still match the filters now. Commands on
    /// all rows take these: neither a record that was saved and is only kept on screen, nor one
    /// that others have added and the user has not seen. Throws when the database can't be read.
    QVariantList MatchingRows() const;
    /// Shows exactly the rows that match the filters now, with their totals, while `work` runs, and
    /// then the former ones with the same current record. Throws when the database can't be read.
    void WithMatchingRows(const std::function<void()>& work);
    /// Returns false for a button that the user's toolbar for this table has switched off.
    bool IsSwitchedOn(const QString& button) const;
    /// Returns the totals as one text for documents; see `GetTotalsLine`.
    QString TotalsLine(const QString& gridSql) const;

    /// Sorts the rows and stores the sort. Does nothing when they are sorted that way already.
    void SortBy(const Sort& sort);
    /// Sorts by the headings that were clicked with Shift, Ctrl or Alt held. Call it when the key
    /// is released.
    void ApplyAddedLevels();

protected:
    // What a main table and a sub-table answer differently.

    /// Returns the query for the rows that are wanted now.
    virtual QString RowsSql() = 0;
    /// Called when the last query failed. Returns one that leaves out the sort, then one without
    /// the filters where these may be left out, and then an empty text.
    virtual QString SimplerRowsSql() = 0;
    /// Reads the rows again after the sort has changed.
    virtual void ReadSorted() = 0;
    /// Reads the rows that could not be read while others had the database locked.
    virtual void ReadAgain() = 0;
    /// Hides and locks the columns that the place of the table asks for, once they are set up.
    virtual void AdjustColumns() {}
    /// Returns false when the columns come from a typed query, whose layout must not be stored.
    virtual bool HasOwnColumns() const { return true; }
    /// Returns whether the rows shown can be typed into, or a new one added. The user's rights are
    /// asked besides.
    virtual bool TakesTyping(bool inNewRow) const = 0;
    /// Returns whether the rows are only shown here, and changed elsewhere.
    virtual bool OnlyShows() const { return false; }
    /// Saves the row being edited. Returns false when it was refused or is being saved already.
    virtual bool Commit() = 0;
    /// Returns what the rows are saved to. A sub-table adds its link to the record above.
    virtual SaveTarget Target() const;
    /// Called after a row is saved. `othersChanged` is true when triggers have run, so that rows on
    /// screen may be out of date.
    virtual void RowWritten(bool othersChanged) = 0;

    // Settings, rights and layout (tablegrid.cpp).

    /// Returns a layout with the grid and, above it, the label for problems.
    QLayout* MakeLayout();
    /// Shows the grid as its table's settings tell.
    void ApplyLooks();
    /// Takes the text of the user's toolbar for this table.
    void SetToolbar(const QString& text);
    /// Decides whether rows can be typed into and added.
    void SetRights();
    /// Shows why the rows can't be read. Those of a locked database are read again by themselves.
    void ShowReadError(const DbError& error);
    void SaveLayout();
    /// Returns whether another window must be closed before the user can go on here.
    bool IsBehindWindow() const;

    // Reading (tablereading.cpp).

    struct OpenedRows {
        std::shared_ptr<Recordset> rows;
        /// Why the wanted query failed, when the rows are those of a simpler one.
        std::optional<CurrentError> problem;
    };
    /// Runs the query. When it fails, it is tried without the sort and then, where that is allowed,
    /// without the filters. Throws when that fails too.
    OpenedRows OpenRows();
    /// Replaces the rows, and sets up the columns unless they are there. `matchingSql` is the query
    /// for the rows that match the filters, when others are shown too. Returns false when a pending
    /// row is refused.
    bool ShowRows(std::shared_ptr<Recordset> rows, const QString& matchingSql = {});
    /// Returns the bookmarks of the current row and of all rows on screen. Returns an empty list
    /// when the user has scrolled away from the current row, and null without rows.
    std::optional<QVariantList> RowsOnScreen() const;
    /// Returns the marked rows that are still among `rows`, which are going to be shown. Returns
    /// none where a bookmark may mean another row there, such as after a DISTINCT.
    QVariantList MarksIn(const std::shared_ptr<Recordset>& rows) const;
    /// Returns the sort without fields that are gone or hidden.
    Sort UsableSort(const QStringList& otherFields = {}) const;
    void SetSort(const Sort& sort);
    /// Deletes the stored sort after a query has failed with it, or every opening would fail first.
    /// Don't call it inside a `ReadLock`.
    void ForgetSort();
    void ShowSortMarks();
    /// Leaves the totals empty while others have the database locked.
    void ShowTotals(QueryCache* cache = nullptr);
    /// Call it when a lock keeps the count or the totals from being read. By the time that they can
    /// be read, the rows may be out of date too, so all are read together.
    void ReadSumsWhenFree();
    /// Shows and hides columns as the rules ask for the current record.
    void FollowVisibilityRules();

    // The events of the grid.

    void BeforeColEdit(GridColumn& column, QChar key, bool& cancel) override;
    void ListWanted(GridColumn& column, const QString& text, bool beginning) override;
    void Change(GridColumn& column) override;
    void BeforeColUpdate(GridColumn& column, const QVariant& oldValue, bool& cancel) override;
    void AfterColUpdate(GridColumn& column) override;
    void AfterColEdit(GridColumn& column) override;
    void KeyDown(GridControl&, QKeyEvent& event) override;
    void RowColChange(GridControl&, const QVariant& lastRow, int lastColumn) override;

    void NewRow(GridControl&) override;
    void BeforeUpdate(GridControl&, bool& cancel) override;
    void BeforeWriteRow(GridControl&) override;
    void WriteRow(GridControl&, bool& cancel) override;
    void AfterUpdate(GridControl&) override;
    void Error(GridControl&, const DbError& error, bool& shown) override;
    void BeforeDelete(GridControl&, bool& cancel) override;
    void Unreadable(GridControl&, const DbError& error) override;

    void ButtonClick(GridColumn& column) override;
    void HeadClick(GridColumn& column) override;
    void MouseMove(GridControl&, QPoint point) override { m_pointer = point; }
    void ColResize(GridColumn& column, bool& cancel) override;
    void RowResize(GridControl&, bool& cancel) override;
    void ColMove(GridColumn& column, int order, bool& cancel) override;
    void PostEvent(GridControl&, int message) override;
    void FetchRowStyle(GridControl&, const QVariant& bookmark, GridStyle& style) override;
    void FetchCellStyle(GridColumn& column, const QVariant& bookmark, GridStyle& style) override;
    void FormatText(GridColumn& column, QString& text, const QVariant& bookmark,
                    bool onPaper) override;
    void FetchCellTips(GridColumn& column, int line, QString& text, bool isWhole) override;

    // The table, and what is set for it.

    OpenTable m_table;
    TotalsLines m_totals;
    GridColourRules m_colourRules;
    VisibilityRules m_visibilityRules;
    /// The user's sort is one of his settings for this table. That of a sub-table belongs to the
    /// table above.
    struct {
        const TableSettings* settings;
        QString key;
    } m_sortPlace{&m_table.settings, QStringLiteral("GridSort")};
    bool m_editInForm = false;
    /// Runs while rows, their count or totals are missing because others have the database locked.
    QTimer m_readAgain;
    /// True while it runs for the count or the totals only.
    bool m_areSumsMissing = false;

    GridControl* const m_grid;
    ProblemLabel* const m_problem;
    GridRecordView m_view{m_table.identity, *m_grid};

private:
    /// It is the public face of a main table.
    friend MyGrid;

    std::shared_ptr<Recordset> ReadMatchingRows() const;
    void SetUpColumns();
    /// Gives the cells their lists, unless rows are edited in the form.
    void SetUpLookups();
    /// Shows a notice when the answer is no.
    bool MayEdit(const GridColumn& column);
    /// Like `MayEdit`, for a value that a cell's button puts in. Closes the open cell.
    bool MayFill(GridColumn& column);
    /// Says why nothing can be typed into a cell, and how to change the record instead. Returns an
    /// empty text when the cell can be opened; its row may still be closed to the user.
    QString WhyClosed(const GridColumn& column) const;
    void ClearCell(GridColumn& column);
    void ClearLink(GridColumn& joined);
    /// Returns false when the cell can be opened, and nothing was shown.
    bool ExplainClosedCell(const GridColumn& column) const;
    void OpenLink(GridColumn& column);
    void SaveAtOnce();
    Recordset& Drawn(const QVariant& bookmark);

    /// The keys of toolbar buttons that the user may not press for this table.
    QStringList m_switchedOff;

    RowDefaults m_defaults;
    Lookups m_lookups;
    CheckedList m_checkedList;
    /// The column whose button shows that the current cell's link could not be opened.
    QPointer<GridColumn> m_brokenLink;
    /// Made anew for each attempt to write a row.
    std::optional<RowSave> m_save;
    FollowUp m_followUp;
    /// True while a tick is saved, which does not wait for the row's required fields.
    bool m_savingTick = false;

    std::optional<Sort> m_addedLevels;
    /// A clone of the grid's recordset, so that painting a row doesn't move the current record.
    std::unique_ptr<Recordset> m_drawn;
    QPoint m_pointer;
};
