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
class QToolBar;
class SubTablesPane;
class TreePane;

struct GridReload {
    /// "Обновление..." names the table too, where it isn't the main one.
    QString statusText = {};
    /// The same record stays the current one.
    bool keepPoz = false;
    bool refreshTree = false;
    int goToId = 0;
};

/// One table or view on screen: its rows in a grid, and beside them whatever the user has switched
/// on. Named "mgrdMain" on the first main tab and in table windows, "mgrd" and the tab's number on
/// the others.
///
/// A host sets `DbTable` and opens it. Closing saves the layout and keeps the table's name, so it
/// can be opened again. What fails while it opens is told in it or skipped; a pending row is never
/// dropped without a word.
///
/// Sizes are twips.
class MyGrid : public QWidget, public KeyPreview {
    Q_OBJECT

public:
    explicit MyGrid(QWidget* parent = nullptr);
    ~MyGrid() override;

    // The table.

    /// "qdfMain" until another is set. Shown by the next `OpenGrid`.
    QString DbTable() const;
    void SetDbTable(const QString& table);
    /// The table under a view; of a table its own name. Known while it is open.
    QString BaseDbTable() const;
    /// "TABLE" or "VIEW".
    QString TableType() const;
    QString ViewSql() const;
    /// Shown above the rows. Opening reads it anew.
    QString TableCaption() const;
    void SetTableCaption(const QString& caption);
    QString TableTypeCaption() const;
    void SetTableTypeCaption(const QString& caption);
    QString TableDescription() const;
    void SetTableDescription(const QString& description);
    /// All that its panes know of it.
    const OpenTable& Table() const;
    /// The settings of the table, and after they were changed elsewhere.
    const SettingsList& Settings() const;
    void RefreshSettings();

    // Opening and closing.

    /// With the given filter rows in place of those that the user left, which stay stored.
    void OpenGrid(const QString& filtersFullString = {});
    /// Writes a pending row first; when that is refused, it tells that the row is lost.
    void CloseGrid();
    bool IsClosed() const;
    /// Off while it is closed.
    bool Enable() const;
    void SetEnable(bool enable);
    /// The grid is there to choose a record from.
    bool ChooseMode() const;
    void SetChooseMode(bool on);
    /// Takes the current record: the window is hidden, its caller reads it.
    void Choose();
    void SaveGridSettings();

    /// False when nothing was reloaded, because a pending row could not be written or the rows not
    /// be read: the reason was shown.
    bool Refresh(const GridReload& reload = {});
    /// What follows the current record follows it again.
    void RowColChange();
    /// Writes what is typed in it and its panes. False: it was refused, the reason was shown, and
    /// the row stays in edit; whatever wanted to go on must stop.
    bool CommitPending();
    /// A cell is open, or a row is changed and not yet written, here or in a sub-table.
    bool HasPendingEdit() const;

    // Its records.

    std::shared_ptr<Recordset> MainRecordset() const;
    GridControl& MainGrid() const;
    QToolBar& MainToolbar() const;
    /// Of the rows that the filters leave.
    int RecordCount() const;
    /// All rows of the table, as it last counted them.
    int TotalCount() const;
    /// From 1; 0 without a current record.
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
    /// Returns true while a typed query shows rows that the user may only look at.
    bool IsReadOnlyQuery() const;
    /// Of the current record; 0 without one.
    qint64 KeyFieldValue() const;
    int KeyFieldType() const;
    /// False when there is no such record; the current one stays then.
    bool GoToRecord(const QString& keyFieldValue);
    /// Its rows can be edited.
    bool RecordsetUpdatable() const;
    void SetAllowAddNewAndUpdatable();
    /// They are edited in a form, not in place. As the table is set up, or until it is opened anew.
    bool EditInForm() const;
    void SetEditInForm(bool on);

    // Its columns and their sort.

    QString GetColumnsFullString(const ColumnsText& wanted);
    /// Fields of the recordset in their order, pictures too.
    QString GetFieldsLine(bool captions, const QString& delim) const;
    void SetColsVisibleAndOrderByFullString(const QString& fullString, const QString& delim);
    /// Of the main grid, or of a sub-table without its count.
    QString GetGridCaption(const GridControl& grid) const;
    /// Sorts and remembers it. A sort that is there already does nothing.
    void DoSort(GridControl& grid, const QString& gridSort);
    void UpdateGridSort(GridControl& grid, const QString& sort);
    /// Without the word.
    QString GetWhere();
    QString GetViewSql();

    // What is set for the table.

    QString ColorizeRools() const;
    void SetColorizeRools(const QString& rules);
    QString Totals() const;
    void SetTotals(const QString& totals);
    /// Of the main grid or a sub-table: "Price=12 500~..."
    QString GetTotalsLine(GridControl& grid, const QString& gridSql = {}) const;
    QString TreeLevels() const;
    void SetTreeLevels(const QString& levels);
    QString ConditionalVisibility() const;
    void SetConditionalVisibility(const QString& rules);
    QString ToolbarFullString() const;
    void SetToolbarFullString(const QString& text);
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
    /// The text of the query stands in place of the filters, and is what a reload asks.
    bool SqlVisible() const;
    void SetSqlVisible(bool visible);
    FilterBar& Filters() const;
    int FiltersCount() const;
    int ActiveFilters() const;
    QString FiltersFullString() const;
    /// Shown by the next reload.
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
    int PicturesTabWidth() const;
    void SetPicturesTabWidth(int width);
    /// The file that the picture of the current record was written to.
    QString PictureCurrentFile(const QString& field) const;
    void ClosePictures();
    bool AllowGrouping() const;
    void SetAllowGrouping(bool allow);
    /// Lays the panes out again.
    void Resize();

    // The tables below the rows.

    /// Their definitions; empty without one.
    QString SubTables() const;
    void SetSubTables(const QString& definitions);
    int SubTablesHeight() const;
    void SetSubTablesHeight(int height);
    SubTablesPane& SubTablesBelow() const;
    QList<GridControl*> SubGrids() const;
    /// Of the selected tab; nothing when there is none.
    GridControl* GetCurrentSubGrid() const;
    void CloseSubTables(const QString& pattern);
    /// Reads the rows of the selected tab anew.
    void RquerySub();

    /// Of the control inside that has the focus.
    QString ActiveControlName() const;
    QWidget* ParentForm() const;
    /// The number of its main tab; 0 elsewhere.
    int MainTab() const;

    /// What texts that name fields of the current record read from: the main grid, then the
    /// sub-tables.
    QList<RecordView*> Views() const;

protected:
    bool PreviewKey(QKeyEvent& event) override;
    void keyReleaseEvent(QKeyEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    struct Private;
    std::unique_ptr<Private> d;
};
