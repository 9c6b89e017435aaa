#pragma once

#include "data/recordset.h"
#include "db/recordview.h"
#include "grid/columns/columnlookup.h"
#include "grid/opentable.h"
#include "ui/windows/keys.h"

#include <QWidget>

#include <memory>

class FilterBar;
class GridControl;
class PicturesPane;
class QToolBar;
class SubTablesPane;
class TreePane;

struct GridReload {
    /// Shown in the status line during the reload. "Обновление..." is extended with the table's
    /// caption, except for the main table.
    QString statusText = {};
    /// Keeps the current record current.
    bool keepPoz = false;
    bool refreshTree = false;
    /// The key of a record to make current, or 0.
    int goToId = 0;
    /// Nobody has asked to see the rows anew. Records that were saved since then stay on screen,
    /// even when the filters no longer match them, and marked rows stay marked.
    bool keepSaved = false;
    /// The keys, the count and the totals are each kept unless somebody has written what they
    /// depend on.
    bool ifWritten = false;
    /// The reload only shows what a saved row and its triggers did. Like `ifWritten`, but without
    /// looking for the writes of others. Implies `keepSaved`.
    bool afterSave = false;
};

/// Shows one table or view: its rows in a grid, and the panes that the user has switched on. It is
/// named "mgrdMain" on the first main tab and in table windows, and "mgrd" with the tab's number on
/// the other tabs.
///
/// A host sets `DbTable` and calls `OpenGrid`. Closing saves the layout and keeps the table's name,
/// so it can be opened again. Errors while opening are shown above the rows, and a pending row is
/// never dropped without a message.
///
/// Sizes are in twips.
class MyGrid : public QWidget, public KeyPreview {
    Q_OBJECT

public:
    explicit MyGrid(QWidget* parent = nullptr);
    ~MyGrid() override;

    // The table.

    /// The table that the next `OpenGrid` shows; "qdfMain" by default.
    QString DbTable() const;
    void SetDbTable(const QString& table);
    /// Returns the table under a view, or a table's own name. Empty while the grid is closed.
    QString BaseDbTable() const;
    /// Returns "TABLE" or "VIEW".
    QString TableType() const;
    QString ViewSql() const;
    /// The caption above the rows. Opening resets it from the settings.
    QString TableCaption() const;
    void SetTableCaption(const QString& caption);
    QString TableTypeCaption() const;
    void SetTableTypeCaption(const QString& caption);
    QString TableDescription() const;
    void SetTableDescription(const QString& description);
    /// Returns the state that the panes share.
    const OpenTable& Table() const;
    /// Returns the table's settings as they were last read. `RefreshSettings` reads them again.
    const SettingsList& Settings() const;
    void RefreshSettings();
    /// Reads the settings again and shows the table by them, keeping the current record, the sort
    /// and the filters. Does nothing while the grid is closed.
    void ApplySettings();

    // Opening and closing.

    /// Reads the table's settings and rows. Given filter rows are shown in place of the user's
    /// stored ones and do not overwrite them.
    void OpenGrid(const QString& filtersFullString = {});
    /// Saves a pending row first, and shows a warning when that fails and the row is lost.
    void CloseGrid();
    bool IsClosed() const;
    /// Returns false while the grid is closed.
    bool Enable() const;
    void SetEnable(bool enable);
    /// Returns whether the grid is a pick list.
    bool ChooseMode() const;
    void SetChooseMode(bool on);
    /// Accepts the current record by hiding the window; the caller then reads the record.
    void Choose();
    void SaveGridSettings();

    /// Reads the rows again. Returns false when a pending row could not be saved or the rows could
    /// not be read; the reason has then been shown.
    bool Refresh(const GridReload& reload = {});
    /// Does the same if anybody has written what the table shows, and keeps the current record.
    /// Call it when the user comes back to the table.
    void RefreshIfWritten();
    /// Updates the buttons, captions and panes for the current record.
    void RowColChange();
    /// Saves what is being typed in the grid and its panes. Returns false when that is refused: the
    /// reason has been shown, the row stays in edit, and the caller must stop.
    bool CommitPending();
    /// Returns whether a cell is open or a changed row is unsaved, here or in a pane.
    bool HasPendingEdit() const;

    // Its records.

    std::shared_ptr<Recordset> MainRecordset() const;
    GridControl& MainGrid() const;
    QToolBar& MainToolbar() const;
    /// Returns the number of rows that pass the filters.
    int RecordCount() const;
    /// Returns the number of all rows of the table at the last count.
    int TotalCount() const;
    /// Returns the position of the current record from 1, or 0 without one.
    int AbsolutePozition() const;
    void MoveFirst();
    void MovePrevious();
    void MoveNext();
    void MoveLast();
    /// Returns `KeyFieldOf` the table, which need not be unique. Empty unless `ShowsOwnRecords`.
    QString KeyField() const;
    /// Returns false while a typed query shows rows that are not records of this table. Those have
    /// no key and no sub-tables, and can't be chosen from a pick list.
    bool ShowsOwnRecords() const;
    /// Returns false while a typed query shows other columns than the table's.
    bool ShowsOwnColumns() const;
    /// Returns true while a typed query shows rows that the user may only look at.
    bool IsReadOnlyQuery() const;
    /// Returns the key of the current record, or 0 without one.
    qint64 KeyFieldValue() const;
    int KeyFieldType() const;
    /// Goes to the first record with this key. Returns false and stays when there is none.
    bool GoToRecord(const QString& keyFieldValue);
    /// Returns whether the rows can be written through the query that read them.
    bool RecordsetUpdatable() const;
    /// Decides whether rows can be added and changed in place, and updates the buttons and the type
    /// caption.
    void SetAllowAddNewAndUpdatable();
    /// Returns whether records are edited in a form instead of in place. A value that is set holds
    /// until the table is opened again.
    bool EditInForm() const;
    void SetEditInForm(bool on);

    // Its columns and their sort.

    QString GetColumnsFullString(const ColumnsText& wanted);
    /// Returns the names or captions of the recordset's fields in their order, including pictures.
    QString GetFieldsLine(bool captions, const QString& delim) const;
    void SetColsVisibleAndOrderByFullString(const QString& fullString, const QString& delim);
    /// Returns the caption of the main grid, or of a sub-table without its row count.
    QString GetGridCaption(const GridControl& grid) const;
    /// Sorts the rows and stores the sort. Does nothing when they are sorted that way already.
    void DoSort(GridControl& grid, const QString& gridSort);
    void UpdateGridSort(GridControl& grid, const QString& sort);
    /// Returns the condition of the table's query, without the word WHERE.
    QString GetWhere();
    QString GetViewSql();

    // The table's settings.

    QString ColorizeRools() const;
    void SetColorizeRools(const QString& rules);
    QString Totals() const;
    void SetTotals(const QString& totals);
    /// Returns the totals of the main grid or a sub-table: "Price=12 500~...".
    QString GetTotalsLine(GridControl& grid, const QString& gridSql = {}) const;
    QString TreeLevels() const;
    void SetTreeLevels(const QString& levels);
    QString ConditionalVisibility() const;
    void SetConditionalVisibility(const QString& rules);
    QString ToolbarFullString() const;
    /// Applies the toolbars that are stored for the signed-in user now, also to the sub-tables.
    /// Does nothing while closed.
    void RebuildToolbar();
    int HeadLines() const;
    void SetHeadLines(int lines);
    int GridRowHeight() const;
    void SetGridRowHeight(int height);

    // Its panes.

    bool TreeVisible() const;
    void SetTreeVisible(bool visible);
    TreePane& Tree() const;
    void RefreshTree();
    bool FilterBarVisible() const;
    void SetFilterBarVisible(bool visible);
    int FilterBarHeight() const;
    void SetFilterBarHeight(int height);
    bool FilterButtonsVisible() const;
    void SetFilterButtonsVisible(bool visible);
    /// Returns whether the SQL box is shown in place of the filters. A reload then runs its text.
    bool SqlVisible() const;
    void SetSqlVisible(bool visible);
    FilterBar& Filters() const;
    int FiltersCount() const;
    int ActiveFilters() const;
    QString FiltersFullString() const;
    /// Replaces the filter rows; the next reload applies them.
    void SetFiltersFullString(const QString& text);
    bool GridTipVisible() const;
    void SetGridTipVisible(bool visible);
    QString GridTipText() const;
    void SetGridTipText(const QString& text);
    int GridTipWidth() const;
    void SetGridTipWidth(int width);
    bool RightPanelVisible() const;
    void SetRightPanelVisible(bool visible);
    QString RightPanelFields() const;
    void SetRightPanelFields(const QString& fields);
    int RightPanelWidth() const;
    void SetRightPanelWidth(int width);
    PicturesPane& Pictures() const;
    int PicturesTabWidth() const;
    void SetPicturesTabWidth(int width);
    /// Writes a picture of the current record to a temporary file and returns its path.
    QString PictureCurrentFile(const QString& field) const;
    void ClosePictures();
    bool AllowGrouping() const;
    void SetAllowGrouping(bool allow);
    /// Lays the panes out again.
    void Resize();

    // Its sub-tables.

    /// Returns the definitions of the sub-tables, or an empty text when there are none.
    QString SubTables() const;
    void SetSubTables(const QString& definitions);
    int SubTablesHeight() const;
    void SetSubTablesHeight(int height);
    SubTablesPane& SubTablesBelow() const;
    QList<GridControl*> SubGrids() const;
    /// Returns the grid of the selected tab, or null.
    GridControl* GetCurrentSubGrid() const;
    void CloseSubTables(const QString& pattern);
    /// Reads the rows of the selected tab anew.
    void RquerySub();

    /// Returns the name of the focused control, or an empty text when the focus is outside the
    /// grid.
    QString ActiveControlName() const;
    QWidget* ParentForm() const;
    /// Returns the number of the main tab that holds the grid, or 0 in another window.
    int MainTab() const;

    /// Returns the views in which field references are looked up: the main grid, then the sub-
    /// tables.
    QList<RecordView*> Views() const;

protected:
    bool PreviewKey(QKeyEvent& event) override;
    void keyReleaseEvent(QKeyEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    struct Private;
    std::unique_ptr<Private> d;
};
