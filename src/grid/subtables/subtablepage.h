#pragma once

#include "db/queries/subtablequery.h"
#include "db/records/recordlinks.h"
#include "db/records/saverecord.h"
#include "db/settings/subtabledefinition.h"
#include "grid/columns/gridrecordview.h"
#include "grid/opentable.h"
#include "grid/panes/problemlabel.h"
#include "grid/panes/tablerows.h"
#include "grid/rules/totals.h"
#include "grid/subtables/parentrecord.h"
#include "ui/grid/gridcontrol.h"

#include <QLabel>
#include <QPushButton>
#include <QTimer>
#include <QWidget>

/// One sub-table, showing the records linked to the current main record. Its settings are read when
/// it is first shown; after that, each move in the main grid costs one query.
class SubTablePage : public QWidget, private TableRows {
    Q_OBJECT

public:
    /// `table` is the table that the definition names, or empty if the database lacks it.
    SubTablePage(const SubTableDefinition& definition, const QString& table, const QString& caption,
                 const OpenTable& above, GridControl& rowsAbove);
    ~SubTablePage() override;

    /// Returns the page that shows the grid, or null for any other grid.
    static SubTablePage* Of(const GridControl& grid);

    const QString& Table() const { return m_table.name; }
    const QString& Caption() const { return m_caption; }
    GridControl& Grid() const { return *grdSub; }
    RecordView& View() { return m_view; }
    /// Returns the position, such as "2/7", or an empty text without a current row.
    QString Place() const;
    QString TotalsLine(const QString& gridSql) const;

    /// See `SubTablesPane::ParentOf`.
    std::optional<ParentRecord> Parent() const;

    void ShowRecord();
    /// Returns whether the rows of the current main record have been read.
    bool IsRead() const { return m_state == State::Broken || grdSub->DataSource(); }
    /// Drops the rows. It is called when the main record changes while this page is hidden.
    void Forget();
    bool Commit() override;
    /// Sorts the rows and remembers it for the user.
    void ApplySort(const QString& gridSort) override;
    using TableRows::ApplyAddedLevels;
    /// Closes the rows for good.
    void Close(bool savesLayout);

    /// Returns the link table of a many-to-many sub-table, else an empty text.
    QString LinkTable() const { return m_query.links.table; }
    /// Returns whether commands may change the rows, as far as the tab and its buttons go.
    bool OffersChanges() const;
    /// Returns whether rows can be pasted and duplicated.
    bool TakesCopies() const;
    /// Returns what links a new row to the record that is current above.
    SaveOptions NewRowOptions() const;

Q_SIGNALS:
    /// The current row or the number of rows has changed.
    void PlaceChanged();
    /// Triggers ran for a saved row, so the main records may be out of date.
    void RecordsChanged();
    void WindowWanted(const QString& key, GridControl& grid);

private:
    /// A message that is posted to the grid, to be handled after the present event.
    static constexpr int recordsChanged = 334;
    static constexpr int rowDropped = 335;

    enum class State { New, Ready, Broken, Closed };

    void TagGrid();
    void Prepare();
    /// Links the query to the main record. Returns why that is impossible, or an empty text.
    QString LinkToRecord();
    void ReadLooks();
    bool IsRecordAbove() const;
    bool Open(Recordset& rows);
    void Read();
    void SetUpColumns();
    void SetUpLinkColumns();
    void ShowSortMarks();
    void ShowTotals();
    void ShowTotalsSoon();
    void ShowReadError();

    // Editing the rows, and the buttons beside them (subtableediting.cpp).

    QLayout* MakeButtons();
    void ReadSwitchedOff();
    bool IsOn(const QString& button) const { return !m_switchedOff.contains(button); }
    bool MayChange() const;
    bool IsEditedInForm() const;
    bool IsTypedInto() const;
    void SetRights();
    void EnableButtons();
    void AddRow();
    void EditRow();
    void DeleteRows();
    RecordLinks LinksOfRecordAbove() const;
    void Link();
    void Unlink();
    void TellRecordsChanged();

    const RecordView& ViewOf(const GridControl&) const override { return m_view; }
    const Sort& PresentSort() const override { return m_query.sort; }
    bool IsEditButtonOn() const override { return IsOn(QStringLiteral("Edit")); }
    void NewRow(GridControl&) override;
    SaveTarget SaveTargetOf(const GridControl& grid) const override;
    void RowWritten(GridControl&, bool othersChanged) override;
    void RowColChange(GridControl&, const QVariant&, int) override;
    void KeyDown(GridControl&, QKeyEvent& event) override;
    void DblClick(GridControl&) override;
    void GotFocus(GridControl&) override;
    void LostFocus(GridControl&) override;

    void Unreadable(GridControl&, const DbError& error) override;
    void PostEvent(GridControl&, int message) override;

    const SubTableDefinition m_definition;
    const QString m_caption;
    const OpenTable& m_above;
    GridControl& m_rowsAbove;
    const GridRecordView m_viewAbove{m_above.identity, m_rowsAbove};

    State m_state = State::New;
    TableIdentity m_table;
    TableSettings m_settings;
    TotalsLines m_totals;
    SubTableQuery m_query;
    /// Keys of toolbar buttons that the user may not press for this table.
    QStringList m_switchedOff;
    /// The link field is the table's own, not a joined one, so a new row can store it.
    bool m_holdsLink = false;
    bool m_isCommitting = false;
    /// `RecordsChanged` is due, and is emitted once no row is being edited.
    bool m_recordsChanged = false;
    QTimer m_totalsDelay;

    ProblemLabel* lblProblem;
    GridControl* grdSub;
    QPushButton* cmdSubAdd;
    QPushButton* cmdSubEdit;
    QPushButton* cmdSubDelete;
    GridRecordView m_view;
};
