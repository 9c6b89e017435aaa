#pragma once

#include "data/field.h"

#include <QObject>
#include <QString>
#include <QVariant>

#include <memory>

class Connection;

/// Implemented by windows that show a recordset and may have an unsaved row.
class RecordsetGuard {
public:
    virtual ~RecordsetGuard() = default;
    /// Called before anything that leaves the unsaved row. If it returns false, the recordset does
    /// nothing.
    virtual bool MayLeaveRow() = 0;
    /// Called inside the transaction of each save to a database, before the row is written. The row
    /// has just been read again, so `OriginalValue` returns what is stored. An exception stops the
    /// save.
    virtual void WritingRow() {}
    /// Called inside the transaction of each save, after the row was written. The key of a new row
    /// can be read, and `OriginalValue` still returns the old values. An exception undoes the save,
    /// and the row stays in edit.
    virtual void RowWritten() {}
};

/// A list of rows with a current row. The rows come from a query, or are kept in memory only. A
/// recordset can be opened and closed any number of times.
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
    /// What `AbsolutePosition` returns when there is no current row.
    enum Position : qint64 { Unknown = -1, BeforeFirst = -2, AfterLast = -3 };
    enum class Direction { Forward, Backward };
    enum class From { First, Current };

    explicit Recordset(QObject* parent = nullptr);
    ~Recordset() override;

    // Opening.

    Location CursorLocation() const;
    void SetCursorLocation(Location location);
    /// Throws all errors of the query, including those in its ORDER BY. The recordset is then
    /// closed.
    void Open(const QString& source, Connection& connection, CursorType cursor = UnspecifiedCursor,
              LockType lock = UnspecifiedLock);
    /// Adds a field to a closed recordset that is going to be a list in memory. Throws when the
    /// name is repeated.
    void AppendField(const QString& name, int type, int size = 0);
    /// Opens a list in memory with the fields that were appended.
    void Open();
    /// Discards an unsaved edit.
    void Close();
    void Requery();
    /// Returns true when `Requery` would return the same rows, values and order, as far as this
    /// connection knows. Returns false in doubt. Others' writes count from the next call of
    /// `Connection::FindOthersWrites` on.
    bool IsUpToDate() const;

    int GetState() const;
    /// Returns the SQL with which the recordset was opened.
    QString Source() const;
    /// Returns null for a list in memory.
    Connection* ActiveConnection() const;
    /// Separates a client-side recordset from its database. Its rows stay and can be edited, but
    /// are never saved.
    void Disconnect();

    // The current row.

    bool Bof() const;
    bool Eof() const;
    void MoveFirst();
    void MoveLast();
    void MoveNext();
    void MovePrevious();
    void Move(qint64 rows);
    /// Returns the exact number of rows, or -1 for a forward-only recordset.
    qint64 RecordCount() const;
    /// Returns a position from 1, or a value of `Position`.
    qint64 AbsolutePosition() const;
    void SetAbsolutePosition(qint64 position);
    /// Returns a text that contains the keys of the current row, or Null when there is none. It
    /// stays valid in clones and after deletions, `Requery` and sorting.
    QVariant Bookmark() const;
    /// Throws `RowGone` when the row no longer exists.
    void SetBookmark(const QVariant& bookmark);

    /// Moves to the next row that matches one comparison, such as `[F] = 57` or `ID=3`. The search
    /// includes the row where it begins. If nothing is found, the recordset is at `Eof`, or at
    /// `Bof` after a backward search.
    void Find(const QString& comparison, Direction direction = Direction::Forward,
              From from = From::Current);

    /// The filter consists of comparisons joined by AND or OR. "" or "0" removes it. `Filter`
    /// returns "0" when there is none.
    QString Filter() const;
    void SetFilter(const QString& condition);
    /// The order is written as "F ASC" or "F, G DESC". "" restores the order of the query.
    QString Sort() const;
    void SetSort(const QString& sort);

    /// Returns a recordset that shares the rows but has its own current row, filter and sort.
    /// Values that one of them changes appear in the others at once.
    std::unique_ptr<Recordset> Clone() const;

    // Fields and editing.

    int FieldCount() const;
    Field& Fields(int index);
    /// Finds a field by its name, without regard to letter case, or by "table.field". Throws
    /// `NoField` when there is none.
    Field& Fields(const QString& name);
    /// Returns -1 when there is no such field.
    int FieldIndex(const QString& name) const;
    /// Returns a value of any row without changing the current one, for views that paint many rows.
    /// `position` counts from 1.
    QVariant ValueAt(qint64 position, int field) const;
    QVariant BookmarkAt(qint64 position) const;

    /// Reads the current row again, so that it shows what other users have saved. Unsaved changes
    /// stay. Throws `RowGone` when the row has been deleted.
    void Resync();
    void AddNew();
    void Update();
    void CancelUpdate();
    void Delete();
    Edit EditMode() const;
    /// Returns whether rows can be changed at all.
    bool Updatable() const;

    RecordsetGuard* Guard() const;
    void SetGuard(RecordsetGuard* guard);

Q_SIGNALS:
    /// Positions count from 1 or are values of `Position`. Handlers may move to other rows and
    /// save.
    void CurrentRowChanged(qint64 from, qint64 to);
    /// Emitted when a value was assigned, saved or undone.
    void RowChanged(qint64 position);
    void RowAdded(qint64 position);
    void RowDeleted(qint64 position);
    /// Emitted when the recordset was opened, closed, requeried, filtered or sorted.
    void AllChanged();

private:
    friend class Field;
    struct Private;
    std::unique_ptr<Private> d;
};
