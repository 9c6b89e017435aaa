#pragma once

#include "data/rows/columns.h"
#include "data/rows/condition.h"
#include "data/rows/packedrow.h"

#include <QVariant>

#include <functional>
#include <map>
#include <optional>
#include <vector>

/// New values by column, as the fields hold them.
using RowChanges = std::map<int, QVariant>;

enum class RowEvent { Changed, Added, Deleted };

/// A recordset that shows the rows of a store.
class RowViewer {
public:
    virtual ~RowViewer() = default;
    /// Brings the viewer's own list up to date and tells nobody: all viewers agree before the
    /// first of them speaks.
    virtual void Follow(RowEvent event, quint32 row) = 0;
    virtual void Announce(RowEvent event, quint32 row) = 0;
};

/// The rows behind a recordset. Its clones share them, and so does whoever keeps them while the
/// recordset is asked again or closed.
///
/// Rows are known by their number from 0 in the order of opening. A number is never used again:
/// deleted rows keep theirs.
class RowStore {
public:
    RowStore() = default;
    virtual ~RowStore() = default;
    Q_DISABLE_COPY_MOVE(RowStore)

    virtual const RowColumns& Columns() const = 0;
    /// False once the connection that the rows are read from was closed; nothing else may be called
    /// then.
    virtual bool IsAlive() const { return true; }

    /// Returns whether opening the query again would give the same, as far as is known.
    virtual bool IsUpToDate() const { return false; }

    /// Deleted rows included.
    virtual quint32 Size() = 0;
    /// Ascending.
    const std::vector<quint32>& Deleted() const { return m_deleted; }

    /// Tells the rows that will probably be looked at next, the wanted one among them.
    using Neighbours = std::function<std::vector<quint32>()>;
    virtual PackedRow Row(quint32 row, const Neighbours& neighbours = {}) = 0;
    /// Returns the row as it is stored now, bypassing any cache.
    virtual PackedRow ReadAnew(quint32 row) { return Row(row); }
    /// A value of such a row; pictures are read from the file only here.
    virtual QVariant Value(const PackedRow& row, int column);

    virtual QString Bookmark(quint32 row) { return QString::number(row); }
    virtual std::optional<quint32> Find(const QString& bookmark);

    /// Tells for each row whether it meets the condition, which lives as long as the answer is
    /// asked.
    virtual std::function<bool(quint32)> Test(const Condition& condition);
    /// Puts some of the rows in order.
    virtual void Sort(std::vector<quint32>& rows, const std::vector<SortKey>& keys);

    // Rows that can't be changed leave the rest as it is here.

    virtual bool IsUpdatable() const { return false; }
    /// Whether a value can be set in that row, or in a new one when it is gone.
    virtual bool IsWritable(int, const PackedRow&) const { return false; }
    /// The value as the field will hold it; raises when it can't.
    virtual QVariant ToField(int column, const QVariant& value) const;

    /// Called inside the transaction of a save. An error in either undoes the save.
    struct SaveHooks {
        std::function<void()> before;  ///< Not called for rows in memory.
        std::function<void(const PackedRow& written)> after;
    };
    /// `read`: the row as it was when its editing began.
    virtual void Save(quint32 row, const PackedRow& read, const RowChanges& changes,
                      const SaveHooks& hooks);
    /// The number of the new row.
    virtual quint32 Add(const RowChanges& changes, const SaveHooks& hooks);
    virtual void Delete(quint32 row);

    void Attach(RowViewer* viewer) { m_viewers.push_back(viewer); }
    void Detach(RowViewer* viewer) { std::erase(m_viewers, viewer); }
    /// Whoever calls holds the store: a viewer may let it go from inside.
    void Tell(RowEvent event, quint32 row);

private:
    std::vector<quint32> m_deleted;
    std::vector<RowViewer*> m_viewers;
};
