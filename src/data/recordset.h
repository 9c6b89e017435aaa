#pragma once

#include "data/field.h"

#include <QObject>
#include <QString>
#include <QVariant>

#include <memory>

class Connection;

/// Who shows a recordset may hold a row that isn't saved yet.
class RecordsetGuard {
public:
    virtual ~RecordsetGuard() = default;
    /// Asked before anything that would leave that row; on no, nothing happens.
    virtual bool MayLeaveRow() = 0;
    /// Called inside the transaction of each save to a database, before the row is written. The row
    /// has just been read anew, so `OriginalValue` returns what is stored. An error stops the save.
    virtual void WritingRow() {}
    /// Called inside the transaction of each save, when the row is written and the key of a new one
    /// can be read, while `OriginalValue` still tells the old values. An error undoes the save, and
    /// the row stays in edit.
    virtual void RowWritten() {}
};

/// A list of rows with a current row: from a query, or in memory without a connection. Closed is a
/// normal state, and one object is opened again and again.
class Recordset : public QObject {
    Q_OBJECT

public:
    enum CursorType : int {
        UnspecifiedCursor = -1,
        ForwardOnly = 0,
        Keyset = 1,
        Dynamic = 2,
        Static = 3,
    };
    enum LockType : int {
        UnspecifiedLock = -1,
        ReadOnlyLock = 1,
        Pessimistic = 2,
        Optimistic = 3,
        BatchOptimistic = 4,
    };
    enum Location : int { ServerSide = 2, ClientSide = 3 };
    enum State : int { Closed = 0, IsOpen = 1 };
    enum Edit : int { NoEdit = 0, EditInProgress = 1, NewRow = 2 };
    /// `AbsolutePosition` where there is no row.
    enum Position : qint64 { Unknown = -1, BeforeFirst = -2, AfterLast = -3 };
    enum class Direction { Forward, Backward };
    enum class From { First, Current };

    explicit Recordset(QObject* parent = nullptr);
    ~Recordset() override;

    // Opening.

    Location CursorLocation() const;
    void SetCursorLocation(Location location);
    /// Every error of the query comes here, ORDER BY included, and leaves the recordset closed.
    void Open(const QString& source, Connection& connection, CursorType cursor = UnspecifiedCursor,
              LockType lock = UnspecifiedLock);
    /// Adds a field to a closed recordset that will have no source. A repeated name raises.
    void AppendField(const QString& name, int type, int size = 0);
    /// Opens the appended fields as a list in memory.
    void Open();
    /// Drops a pending edit.
    void Close();
    void Requery();
    /// Returns true when nothing that this connection has written since the opening can make
    /// `Requery` give other rows, values or another order. False when in doubt. What other users
    /// wrote is not noticed.
    bool IsUpToDate() const;

    int GetState() const;
    /// The Jet text as given.
    QString Source() const;
    /// Nothing for a list in memory.
    Connection* ActiveConnection() const;
    /// Lets a client-side recordset go: its rows stay, can be edited, and are never written back.
    void Disconnect();

    // The current row.

    bool Bof() const;
    bool Eof() const;
    void MoveFirst();
    void MoveLast();
    void MoveNext();
    void MovePrevious();
    void Move(qint64 rows);
    /// Exact; -1 for forward-only ones.
    qint64 RecordCount() const;
    /// From 1, or one of `Position`.
    qint64 AbsolutePosition() const;
    void SetAbsolutePosition(qint64 position);
    /// A text made of the row's keys, Null without a row. Holds in clones, after deletions,
    /// `Requery` and a new order.
    QVariant Bookmark() const;
    /// A row that is gone raises `RowGone`.
    void SetBookmark(const QVariant& bookmark);

    /// One comparison such as `[F] = 57` or `ID=3`. The row where the search starts counts. None
    /// found: `Eof`, backward `Bof`.
    void Find(const QString& comparison, Direction direction = Direction::Forward,
              From from = From::Current);

    /// Comparisons joined by AND or OR; "" or "0" clears it. Reads back "0" when there is none.
    QString Filter() const;
    void SetFilter(const QString& condition);
    /// "F ASC", several fields, DESC; "" restores the first order.
    QString Sort() const;
    void SetSort(const QString& sort);

    /// The same rows with a current row, filter and sort of its own. A value written through one
    /// shows in all at once.
    std::unique_ptr<Recordset> Clone() const;

    // Fields and editing.

    int FieldCount() const;
    Field& Fields(int index);
    /// Letter case does not count; also "table.field". An unknown name raises `NoField`.
    Field& Fields(const QString& name);
    /// -1 when there is no such field.
    int FieldIndex(const QString& name) const;
    /// A value of any row without moving there, for views that draw many rows: `position` from 1.
    QVariant ValueAt(qint64 position, int field) const;
    QVariant BookmarkAt(qint64 position) const;

    /// Reads the current row anew, so that it shows what other users have saved. Values that were
    /// changed here and not yet saved stay. Throws `RowGone` when the row has been deleted.
    void Resync();
    void AddNew();
    void Update();
    void CancelUpdate();
    void Delete();
    Edit EditMode() const;
    /// Whether rows can be changed at all.
    bool Updatable() const;

    RecordsetGuard* Guard() const;
    void SetGuard(RecordsetGuard* guard);

Q_SIGNALS:
    /// Positions from 1, or one of `Position`. Handlers may move and write again from inside.
    void CurrentRowChanged(qint64 from, qint64 to);
    /// A value was set, saved or taken back.
    void RowChanged(qint64 position);
    void RowAdded(qint64 position);
    void RowDeleted(qint64 position);
    /// Opened, closed, asked again, filtered or sorted.
    void AllChanged();

private:
    friend class Field;
    struct Private;
    std::unique_ptr<Private> d;
};
