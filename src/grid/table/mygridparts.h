#pragma once

#include "data/dberror.h"
#include "db/queries/typedquery.h"
#include "db/querycache.h"
#include "grid/filters/filterbar.h"
#include "grid/panes/captionrow.h"
#include "grid/panes/gridtip.h"
#include "grid/panes/paneframe.h"
#include "grid/panes/picturespane.h"
#include "grid/panes/rightpanel.h"
#include "grid/table/keptrecords.h"
#include "grid/table/mygrid.h"
#include "grid/table/subtables/subtablespane.h"
#include "grid/table/tablegrid.h"
#include "grid/tree/treepane.h"
#include "ui/controls/find.h"

#include <QLabel>
#include <QLineEdit>
#include <QTimer>
#include <QToolBar>

#include <chrono>

/// A `MyGrid` is this `TableGrid` with panes round it.
struct MyGrid::Private : TableGrid {
    explicit Private(MyGrid& grid);

    // Opening and closing (mygridopening.cpp).

    void ReadIdentity();
    void ReadToolbar();
    void ReadPanes();
    void ReadRules();
    void ForgetTable();

    // Reading the rows (mygridreload.cpp).

    bool ReadTable(const GridReload& reload);
    bool LoadTotalsAndTree(const GridReload& reload);
    void PaintRows();
    bool FindTable();
    ViewQuery QueryNow();
    std::optional<TypedQuery> QueryInSqlBox();
    std::shared_ptr<Recordset> ReadRows(const GridReload& reload);
    void ShowResult(std::shared_ptr<Recordset> rows, const std::optional<TypedQuery>& query);
    void FollowTypedQuery();
    void PrepareFirstPaint();
    void GoToColumnOfPickList();
    void GoToPlace(const GridReload& reload, const QVariant& place, int line);
    QString ProblemOfPlace(const GridReload& reload, const QVariant& place);
    bool GoToNewRecord(int id);
    void Keep(const QVariant& key);
    QVariant CurrentKey() const;

    QString RowsSql() override { return kept.AddedTo(m_table.query).Sql(); }
    QString SimplerRowsSql() override;
    void ReadSorted() override;
    void ReadAgain() override;
    void ShowReadFailure(const DbError& error, bool isNewSearch);
    void AdjustColumns() override;
    bool HasOwnColumns() const override { return !typed || typed->hasTableColumns; }

    // Captions, buttons and panes that depend on the current record (mygridrows.cpp).

    void Count();
    void ShowPosition();
    CaptionRow::Count CountText() const;
    void ShowTotalsOfAll();
    void ReadTotals(std::chrono::milliseconds longest);
    void FollowRecord();
    void EnableRecordButtons();
    bool IsButtonOn(const QString& key) const;
    void EnableButton(const QString& key, bool enable);
    void NameFieldButtons();

    bool Commit() override { return owner.CommitPending(); }
    bool TakesTyping(bool) const override { return owner.RecordsetUpdatable(); }
    bool OnlyShows() const override { return owner.IsReadOnlyQuery(); }
    void RowWritten(bool othersChanged) override;
    void BeforeRowChange(GridControl&, bool& cancel) override { cancel = !subTables->Commit(); }
    void RowColChange(GridControl&, const QVariant& lastRow, int lastColumn) override;
    void GroupColMove(GridControl&) override;
    void DblClick(GridControl&) override;
    void KeyDown(GridControl&, QKeyEvent& event) override;

    // The panes (mygridpanes.cpp).

    void Arrange();
    bool MayReadTip() const;
    void Change(bool PaneState::*pane, bool shown);
    void SavePaneSize(PaneBar bar);
    QString FilterBarDefault() const;
    QString TreeWidthName() const;

    MyGrid& owner;
    /// The stored toolbar, or an empty text when the user has none for this table.
    QString toolbarText;
    PaneState state;
    int total = 0;
    /// True while others have the database locked and `total` is an old one.
    bool isTotalUnknown = false;
    /// The count and the totals as they were last read.
    QueryCache sums;
    KeptRecords kept;
    /// The record that became current when the user's own was gone.
    QVariant unchosen;
    /// Runs while the totals are missing, because reading them would have kept somebody waiting.
    QTimer readTotals;
    /// True once they have taken long, so that the rows don't wait for another try.
    bool areTotalsSlow = false;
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
    GridControl* const grdMain = &Grid();
    CaptionRow* captions = Named<CaptionRow>("staTitle");
    FilterBar* filters = Named<FilterBar>("picFilters", m_table, *grdMain);
    GridTip* tip = Named<GridTip>("picGridTip");
    TreePane* tree = Named<TreePane>("picTree", m_table, *grdMain);
    SubTablesPane* subTables = Named<SubTablesPane>("picSubTables", *this);
    PicturesPane* pictures = Named<PicturesPane>("picPictures", m_table, *grdMain);
    RightPanel* rightPanel = Named<RightPanel>("picRightPanel", m_table, *grdMain);
    PaneFrame* panes = nullptr;
};
