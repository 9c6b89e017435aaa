#pragma once

#include "data/rows/columns.h"
#include "data/rows/condition.h"
#include "data/rows/packedrow.h"

#include <QVariant>

#include <functional>
#include <map>
#include <optional>
#include <vector>

/// New values by column, already converted for their fields.
using RowChanges = std::map<int, QVariant>;

enum class RowEvent { Changed, Added, Deleted };

/// A recordset that shows the rows of a store.
class RowViewer {
public:
    virtual ~RowViewer() = default;
    /// Updates the viewer's own list of rows without emitting a signal. All viewers are up to date
    /// before the first signal.
    virtual void Follow(RowEvent event, quint32 row) = 0;
    /// Emits the recordset's signals.
    virtual void Announce(RowEvent event, quint32 row) = 0;
};

/// The rows behind a recordset. Its clones share them, and others can keep them after the recordset
/// was requeried or closed.
///
/// Rows are numbered from 0 in the order of opening. The number of a deleted row is never used
/// again.
class RowStore {
public:
    RowStore() = default;
    virtual ~RowStore() = default;
    Q_DISABLE_COPY_MOVE(RowStore)

    virtual const RowColumns& Columns() const = 0;
    /// Returns false when the rows' connection has been closed. Then no other function may be
    /// called.
    virtual bool IsAlive() const { return true; }

    /// Returns whether opening the query again would give the same, as far as is known.
    virtual bool IsUpToDate() const { return false; }

    /// Returns the number of rows, including deleted ones.
    virtual quint32 Size() = 0;
    /// Returns the numbers of the deleted rows in ascending order.
    const std::vector<quint32>& Deleted() const { return m_deleted; }

    /// Returns the rows that will probably be needed next, including the wanted one, so that they
    /// can be read together.
    using Neighbours = std::function<std::vector<quint32>()>;
    virtual PackedRow Row(quint32 row, const Neighbours& neighbours = {}) = 0;
    /// Returns the row as it is stored now, bypassing any cache.
    virtual PackedRow ReadAnew(quint32 row) { return Row(row); }
    /// Returns a value of the row. Pictures are read from the database only here.
    virtual QVariant Value(const PackedRow& row, int column);

    virtual QString Bookmark(quint32 row) { return QString::number(row); }
    virtual std::optional<quint32> Find(const QString& bookmark);

    /// Returns a function that tests whether a row matches the condition. `condition` must exist as
    /// long as that function is used.
    virtual std::function<bool(quint32)> Test(const Condition& condition);
    /// Sorts the given rows.
    virtual void Sort(std::vector<quint32>& rows, const std::vector<SortKey>& keys);

    // Stores whose rows can't be changed need not override the following functions.

    virtual bool IsUpdatable() const { return false; }
    /// Returns whether the field can be changed in that row, or in a new row when `row` is empty.
    virtual bool IsWritable(int, const PackedRow&) const { return false; }
    /// Converts a value for the field. Throws when the field can't hold it.
    virtual QVariant ToField(int column, const QVariant& value) const;

    /// These are called inside the transaction of a save. An exception undoes the save.
    struct SaveHooks {
        std::function<void()> before;  ///< Not called for rows in memory.
        std::function<void(const PackedRow& written)> after;
    };
    /// Writes the changes into a row. `read` is the row as it was when the edit began.
    virtual void Save(quint32 row, const PackedRow& read, const RowChanges& changes,
                      const SaveHooks& hooks);
    /// Returns the number of the new row.
    virtual quint32 Add(const RowChanges& changes, const SaveHooks& hooks);
    /// Takes in a row that an earlier `Add` has stored, although it failed: its commit got no
    /// answer. `written` is the row that the hook `after` was given. Returns the row's number.
    virtual quint32 TakeAdded(const PackedRow& written);
    virtual void Delete(quint32 row);

    void Attach(RowViewer* viewer) { m_viewers.push_back(viewer); }
    void Detach(RowViewer* viewer) { std::erase(m_viewers, viewer); }
    /// Informs all viewers. The caller must hold a `shared_ptr` to the store, since a viewer may
    /// release its own.
    void Tell(RowEvent event, quint32 row);

private:
    std::vector<quint32> m_deleted;
    std::vector<RowViewer*> m_viewers;
};
