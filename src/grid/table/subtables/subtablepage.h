#pragma once

#include "db/queries/subtablequery.h"
#include "db/records/recordlinks.h"
#include "db/records/saverecord.h"
#include "db/settings/subtabledefinition.h"
#include "grid/table/subtables/parentrecord.h"
#include "grid/table/tablegrid.h"

#include <QPushButton>
#include <QTimer>
#include <QWidget>

/// One sub-table, showing the records linked to the current main record. Its settings are read when
/// it is first shown; after that, each move in the main grid costs one query.
class SubTablePage : public QWidget, public TableGrid {
    Q_OBJECT

public:
    /// `table` is the table that the definition names, or empty if the database lacks it.
    SubTablePage(const SubTableDefinition& definition, const QString& table, const QString& caption,
                 const TableGrid& above);

    /// Returns the page that shows the grid, or null for any other grid.
    static SubTablePage* Of(const GridControl& grid);

    const QString& Caption() const { return Table().caption; }
    /// Returns the position, such as "2/7", or an empty text without a current row.
    QString Place() const;

    /// See `SubTablesPane::ParentOf`.
    std::optional<ParentRecord> Parent() const;

    void ShowRecord();
    /// Returns whether the rows of the current main record have been read.
    bool IsRead() const { return m_state == State::Broken || grdSub->DataSource(); }
    /// Drops the rows. It is called when the main record changes while this page is hidden.
    void Forget();
    bool Commit() override;
    /// Closes the rows for good.
    void Close(bool savesLayout);

    /// Switches the buttons as the signed-in user's stored toolbar for this table tells now.
    void RebuildToolbar();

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

    void NameTable();
    void Prepare();
    /// Links the query to the main record. Returns why that is impossible, or an empty text.
    QString LinkToRecord();
    void ReadSettings();
    void ReadToolbar();
    /// Returns the column of the main record that the rows belong by, or null.
    GridColumn* ColumnAbove() const;
    bool IsRecordAbove() const;
    void Read();
    void SetUpLinkColumns();
    void LockLink();
    void ShowTotalsNow();

    QString RowsSql() override;
    QString SimplerRowsSql() override;
    void ReadSorted() override;
    void ReadAgain() override { ShowRecord(); }
    void AdjustColumns() override;

    // Editing the rows, and the buttons beside them (subtableediting.cpp).

    QLayout* MakeButtons();
    bool MayChange() const;
    void EnableButtons();
    void AddRow();
    void EditRow();
    void DeleteRows();
    RecordLinks LinksOfRecordAbove() const;
    void Link();
    void Unlink();
    void ShowChangeAbove();
    void TellRecordsChanged();

    bool TakesTyping(bool inNewRow) const override;
    bool OnlyShows() const override;
    SaveTarget Target() const override;
    void RowWritten(bool othersChanged) override;

    void NewRow(GridControl&) override;
    void RowColChange(GridControl&, const QVariant&, int) override;
    void KeyDown(GridControl&, QKeyEvent& event) override;
    void DblClick(GridControl&) override;
    void GotFocus(GridControl&) override;
    void LostFocus(GridControl&) override;
    void PostEvent(GridControl&, int message) override;

    const SubTableDefinition m_definition;
    const TableGrid& m_above;

    State m_state = State::New;
    SubTableQuery m_query;
    /// The link field is the table's own, not a joined one, so a new row can store it.
    bool m_holdsLink = false;
    bool m_isCommitting = false;
    /// `RecordsChanged` is due, and is emitted once no row is being edited.
    bool m_recordsChanged = false;
    QTimer m_totalsDelay;

    GridControl* const grdSub = &Grid();
    QPushButton* cmdSubAdd;
    QPushButton* cmdSubEdit;
    QPushButton* cmdSubDelete;
};
