#pragma once

#include "data/dberror.h"
#include "db/currenterror.h"
#include "db/queries/typedquery.h"
#include "db/querycache.h"
#include "grid/cells/visibilityrules.h"
#include "grid/columns/gridrecordview.h"
#include "grid/filters/filterbar.h"
#include "grid/panes/captionrow.h"
#include "grid/panes/gridtip.h"
#include "grid/panes/paneframe.h"
#include "grid/panes/picturespane.h"
#include "grid/panes/problemlabel.h"
#include "grid/panes/rightpanel.h"
#include "grid/panes/tablerows.h"
#include "grid/rules/totals.h"
#include "grid/subtables/subtablespane.h"
#include "grid/table/mygrid.h"
#include "grid/tree/treepane.h"
#include "ui/controls/find.h"
#include "ui/grid/gridcontrol.h"

#include <QLabel>
#include <QLineEdit>
#include <QToolBar>

/// Holds the controls and the state of a `MyGrid`, and handles the events of its main grid.
struct MyGrid::Private : TableRows {
    explicit Private(MyGrid& grid);

    // Opening and closing (mygridopening.cpp).

    void ReadIdentity();
    void ReadLooks();
    void ReadPanes();
    void ReadRules();
    void ForgetTable();

    // Reading the rows (mygridreload.cpp).

    bool ReadTable(const GridReload& reload);
    bool LoadTotalsAndTree(const GridReload& reload);
    void PaintRows();
    bool FindTable();
    ViewQuery QueryNow();
    Sort UsableSort() const;
    std::optional<TypedQuery> QueryInSqlBox();
    std::shared_ptr<Recordset> ReadRows(const GridReload& reload);
    std::shared_ptr<Recordset> RetryWithoutSortAndFilters(const CurrentError& error);
    void ShowRows(std::shared_ptr<Recordset> rows, const std::optional<TypedQuery>& query);
    void FollowTypedQuery();
    void PrepareFirstPaint();
    void SetUpColumns();
    void GoToPlace(const GridReload& reload, const QVariant& place, int line);
    bool GoToNewRecord(int id);
    void ShowError(const DbError& error);

    // Captions, buttons and panes that depend on the current record (mygridrows.cpp).

    void Count();
    void ShowPosition();
    CaptionRow::Count CountText() const;
    void ShowTotals();
    void FollowRecord();
    void ShowFieldsOfRecord();
    void EnableRecordButtons();
    bool IsButtonOn(const QString& key) const;
    void EnableButton(const QString& key, bool enable);
    void NameFieldButtons();

    const RecordView& ViewOf(const GridControl&) const override { return view; }
    bool Commit() override { return owner.CommitPending(); }
    const Sort& PresentSort() const override { return table.query.sort; }
    void ApplySort(const QString& gridSort) override { owner.DoSort(*grdMain, gridSort); }
    bool HasOwnColumns() const override { return !typed || typed->hasTableColumns; }
    bool IsEditButtonOn() const override { return IsButtonOn(QStringLiteral("Edit")); }
    void RowWritten(GridControl&, bool othersChanged) override;
    void BeforeRowChange(GridControl&, bool& cancel) override { cancel = !subTables->Commit(); }
    void ListsChanged() override { owner.RefreshSettings(); }
    void RowColChange(GridControl&, const QVariant& lastRow, int lastColumn) override;
    void Unreadable(GridControl&, const DbError& error) override { ShowError(error); }
    void AfterColUpdate(GridColumn& column) override;
    void GroupColMove(GridControl&) override;
    void DblClick(GridControl&) override;
    void KeyDown(GridControl&, QKeyEvent& event) override;

    // The panes (mygridpanes.cpp).

    void Arrange();
    void Change(bool PaneState::*pane, bool shown);
    void SavePaneSize(PaneBar bar);
    QString FilterBarDefault() const;
    QString TreeWidthName() const;

    MyGrid& owner;
    OpenTable table;

    // Read from the table's settings when it opens.
    QString colorizeRools;
    QString totals;
    QString conditionalVisibility;
    VisibilityRules visibilityRules;
    QString toolbarText;
    bool editInForm = false;

    PaneState state;
    int total = 0;
    /// The count and the totals as they were last read.
    QueryCache sums;
    std::optional<bool> updatable;
    bool reading = false;
    /// The query that the rows on screen were read with, when the user has typed it.
    std::optional<TypedQuery> typed;
    /// At start-up, the count, the totals and the tree are loaded after the rows are first painted.
    bool loadAfterFirstPaint = false;
    /// True once the panes have been updated for the current record after a reload.
    bool panesAreCurrent = false;
    /// The sub-tables were closed for a change of structure, and reopen with the next record.
    bool subTablesClosed = false;

    QToolBar* tbrMain = Named<QToolBar>("tbrMain");
    QToolBar* tbrChoose = Named<QToolBar>("tbrChoose");
    QLabel* lblQuickSearch = Named<QLabel>("lblQuickSearch");
    QLineEdit* txtQuickSearch = Named<QLineEdit>("txtQuickSearch");
    GridControl* grdMain = Named<GridControl>("grdMain");
    ProblemLabel* lblError = Named<ProblemLabel>("lblError");
    CaptionRow* captions = Named<CaptionRow>("staTitle");
    FilterBar* filters = Named<FilterBar>("picFilters", table, *grdMain);
    GridTip* tip = Named<GridTip>("picGridTip");
    TreePane* tree = Named<TreePane>("picTree", table, *grdMain);
    SubTablesPane* subTables = Named<SubTablesPane>("picSubTables", table, *grdMain);
    PicturesPane* pictures = Named<PicturesPane>("picPictures", table, *grdMain);
    RightPanel* rightPanel = Named<RightPanel>("picRightPanel", table, *grdMain);
    PaneFrame* panes = nullptr;
    GridRecordView view{table.identity, *grdMain};
};
