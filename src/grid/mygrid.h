#pragma once

#include "db/host.h"

#include <QWidget>

#include <memory>

class GridControl;
class Recordset;

struct GridReload {
    QString statusText = {};
    /// The same record stays the current one.
    bool keepPoz = false;
    bool refreshTree = false;
    int goToId = 0;
    bool keepColAndLeftCol = false;
};

/// One table or view on screen: its rows in a grid, and beside them whatever the user has switched
/// on. Named "mgrdMain" on the first main tab and in table windows, "mgrd" and the tab's number on
/// the others.
///
/// A host sets `DbTable` and opens it. Closing saves the layout and keeps the table's name, so it
/// can be opened again. What fails while it opens is told in it or skipped; a pending row is never
/// dropped without a word.
class MyGrid : public QWidget {
    Q_OBJECT

public:
    explicit MyGrid(QWidget* parent = nullptr);
    ~MyGrid() override;

    /// "qdfMain" until another is set. Shown by the next `OpenGrid`.
    QString DbTable() const;
    void SetDbTable(const QString& table);
    /// The table under a view; of a table its own name. Known while it is open.
    QString BaseDbTable() const;
    /// Shown above the rows. Opening reads it anew.
    QString TableCaption() const;
    void SetTableCaption(const QString& caption);

    void OpenGrid();
    /// Writes a pending row first; when that is refused, it tells that the row is lost.
    void CloseGrid();
    bool IsClosed() const;
    /// Off while it is closed.
    bool Enable() const;
    void SetEnable(bool enable);

    /// False when nothing was reloaded, because a pending row could not be written or the rows not
    /// be read: the reason was shown.
    bool Refresh(const GridReload& reload = {});

    /// Of the rows that the filters leave.
    int RecordCount() const;
    /// All rows of the table, as it last counted them.
    int TotalCount() const;
    /// From 1; 0 without a current record.
    int AbsolutePozition() const;
    std::shared_ptr<Recordset> MainRecordset() const;
    GridControl& MainGrid() const;

    /// The definitions of the tables shown below the rows; empty without one.
    QString SubTables() const;
    QList<GridControl*> SubGrids() const;
    /// Of the selected tab; nothing when there is none.
    GridControl* GetCurrentSubGrid() const;
    void CloseSubTables(const QString& pattern);
    /// Reads the rows of the selected tab anew.
    void RquerySub();
    /// What follows the current record follows it again.
    void RowColChange();

    /// A cell is open, or a row is changed and not yet written, here or in a sub-table.
    bool HasPendingEdit() const;
    /// Of the control inside that has the focus.
    QString ActiveControlName() const;

    /// What texts that name fields of the current record read from: the main grid, then the
    /// sub-tables.
    QList<RecordView*> Views() const;

private:
    struct Private;
    std::unique_ptr<Private> d;
};
