#pragma once

#include "data/recordset.h"
#include "data/rows/roworder.h"
#include "data/rows/rowstore.h"

#include <memory>
#include <optional>
#include <set>
#include <vector>

/// What stands behind a recordset: shared rows, its own order of them and place among them, and the
/// row being edited.
///
/// Handlers of its signals may do anything with the recordset, also close and open it. So a signal
/// goes out only when everything is in its new state, and nothing read before is used after it.
struct Recordset::Private final : RowViewer {
    /// Where the rows come from. Clones have the same.
    struct Origin {
        Location location = ServerSide;
        CursorType cursor = UnspecifiedCursor;
        LockType lock = UnspecifiedLock;
        QString source;
        Connection* connection = nullptr;
        std::weak_ptr<const void> session;  ///< ends when the connection is closed
    };

    /// A row that isn't saved yet.
    struct Pending {
        Edit mode = NoEdit;
        PackedRow read;  ///< as it was when the edit began; gone for a new row
        RowChanges changes;
        std::set<int> automatic;           ///< see `Field::MarkAutomatic`
        RowChanges shown;                  ///< only looked at
        std::optional<PackedRow> written;  ///< the new values while the save can still fail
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

    /// Rows as a filter and a sort show them, either may be empty.
    static RowOrder Arrange(RowStore& store, const QString& filter, const QString& sort);
    void Rearrange(const QString& newFilter, const QString& newSort);

    // recordsetedit.cpp

    /// Whether the pending row may be left, as far as the guard says.
    bool MayLeave();
    /// Before the current row is left: saves what is pending. False when nothing may happen, also
    /// on a closed recordset.
    bool Settle();
    void Save();
    void ForgetUnchanged();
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
    /// More of a long value whose first piece was set.
    void Append(int column, const QVariant& piece);

    void Follow(RowEvent event, quint32 row) override;
    void Announce(RowEvent event, quint32 row) override;

    Recordset* q;
    Origin origin;
    RowColumns appended;             ///< fields of a list in memory
    std::shared_ptr<RowStore> rows;  ///< none while closed
    RowOrder order;
    /// In `order`, also an empty one, or `BeforeFirst` or `AfterLast`.
    qint64 place = AfterLast;
    QString filter;
    QString sort;

    Pending pending;
    RecordsetGuard* guard = nullptr;
    bool isAsking = false;
    bool isSaving = false;
    /// Rises when another row becomes the current one and when its editing ends.
    quint64 stay = 1;

    std::vector<std::unique_ptr<Field>> fields;
};
