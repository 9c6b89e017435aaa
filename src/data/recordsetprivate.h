#pragma once

#include "data/recordset.h"
#include "data/rows/roworder.h"
#include "data/rows/rowstore.h"

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <vector>

/// The state of a recordset: the shared rows, its own order of them, the current place and the row
/// that is being edited.
///
/// Handlers of the recordset's signals may do anything with it, even close and open it. So a signal
/// is emitted only when the whole state is up to date, and nothing that was read before the signal
/// is used after it.
struct Recordset::Private final : RowViewer {
    /// Where the rows come from. Clones share the same values.
    struct Origin {
        Location location = ServerSide;
        CursorType cursor = UnspecifiedCursor;
        LockType lock = UnspecifiedLock;
        QString source;
        Connection* connection = nullptr;
        std::weak_ptr<const void> session;  ///< expires when the connection is closed
    };

    /// A save that may have succeeded, since nobody knows what became of its commit.
    struct UnansweredSave {
        qint64 commit = 0;
        PackedRow written;
        RowChanges changes;
    };

    /// A row that is not saved yet.
    struct Pending {
        Edit mode = NoEdit;
        PackedRow read;  ///< the row when the edit began; empty for a new row
        RowChanges changes;
        std::map<int, PackedRow> seen;     ///< for each change, the row as it was when it began
        std::set<int> automatic;           ///< see `Field::MarkAutomatic`
        RowChanges shown;                  ///< values of `Field::Show`, which are never saved
        std::optional<PackedRow> written;  ///< the new values while the save can still fail
        std::optional<UnansweredSave> unanswered;
    };

    explicit Private(Recordset* recordset) : q(recordset) {}
    ~Private() override { Drop(); }

    bool IsOpen() const { return rows && rows->IsAlive(); }
    const RowColumns& Columns() const { return IsOpen() ? rows->Columns() : appended; }

    // recordset.cpp

    std::shared_ptr<RowStore> Load();
    void Show(std::shared_ptr<RowStore> shown);
    void Drop();
    qint64 Position() const;
    void GoTo(qint64 newPlace);
    void GoToPosition(qint64 position);

    // recordsetsearch.cpp

    /// Applies a filter and a sort, either of which may be empty.
    static RowOrder Arrange(RowStore& store, const QString& filter, const QString& sort);
    void Rearrange(const QString& newFilter, const QString& newSort);

    // recordsetedit.cpp

    /// Asks the guard whether the unsaved row may be left.
    bool MayLeave();
    /// Must be called before the current row is left. Saves the unsaved row. Returns false when the
    /// caller must not go on, also when the recordset is closed.
    bool Settle();
    void Save();
    /// Completes the save whose commit got no answer, and saves what was typed since then. Returns
    /// false when that save has failed. Throws while nobody knows.
    bool CompleteUnansweredSave();
    /// Shows the saved row everywhere.
    void ShowSaved(bool isNew, quint32 row);
    void ForgetUnchanged();
    /// Returns the row that holds the original value of a field. Until the save, another user's
    /// change must not pass for the value that this user has replaced.
    const PackedRow& OriginalRow(int column) const;
    /// Returns false when the row is gone. Emits no signal.
    bool ReadAnew();
    void EndEdit();
    PackedRow RowAt(qint64 at) const;

    // For the fields.
    bool IsWritable(int column) const;
    bool IsChanged(int column) const;
    QVariant Value(int column) const;
    QVariant OriginalValue(int column) const;
    void SetValue(int column, const QVariant& value);
    void ShowValue(int column, const QVariant& value);
    /// Appends a piece to a long value whose first piece was assigned.
    void Append(int column, const QVariant& piece);

    void Follow(RowEvent event, quint32 row) override;
    void Announce(RowEvent event, quint32 row) override;

    Recordset* q;
    Origin origin;
    RowColumns appended;             ///< fields of a list in memory
    std::shared_ptr<RowStore> rows;  ///< null while closed
    RowOrder order;
    /// A place in `order`, which may be that of a deleted row, or `BeforeFirst` or `AfterLast`.
    qint64 place = AfterLast;
    QString filter;
    QString sort;

    Pending pending;
    RecordsetGuard* guard = nullptr;
    bool isAsking = false;
    bool isSaving = false;
    /// True while the guard may still change a new row, inside the transaction that adds it.
    bool isPreparing = false;
    /// Increases when another row becomes the current one and when an edit ends.
    quint64 stay = 1;

    std::vector<std::unique_ptr<Field>> fields;
};
