/*
 * Provides what stores have in common: testing and sorting rows, finding them by bookmark, the
 * list of deleted rows and the messages to viewers. Rows are read through the virtual `Row`,
 * together with a function that names up to 500 rows worth reading at once. `Sort` first copies
 * the sort values into `SortColumn` objects and then compares only those. `Save`, `Add` and
 * `TakeAdded` throw unless a store overrides them.
 */
#include "data/rows/rowstore.h"

#include "data/dberror.h"
#include "util/values/compare.h"
#include "util/values/value.h"

#include <algorithm>
#include <compare>
#include <limits>
#include <numeric>
#include <string>

namespace {

/// The number of rows that are read at once when all rows are needed.
constexpr quint32 pageRows = 500;

/// The values of a column in a form that is quick to compare. Folding letter case at each
/// comparison would take most of the time.
class SortColumn {
public:
    SortColumn(bool descending, bool isText) : m_descending(descending), m_isText(isText) {}

    /// Adds a value. Null comes first in the order.
    void Add(const PackedRow& row, int column) {
        // A row that is gone is sorted as if its value were null.
        const bool hasValue = !row.IsGone() && !row.IsNull(column);
        if (!m_isText) {
            m_numbers.push_back(hasValue ? row.Number(column)
                                         : -std::numeric_limits<double>::infinity());
            return;
        }
        // The key of a value starts with a space and the key of null is empty, so null comes
        // before even an empty text.
        std::string& key = m_texts.emplace_back(hasValue ? 1 : 0, ' ');
        if (hasValue)
            Values::AppendSortKey(row.Text(column), key);
    }
    int Compare(quint32 left, quint32 right) const {
        const auto order = m_isText ? m_texts[left].compare(m_texts[right]) <=> 0
                                    : m_numbers[left] <=> m_numbers[right];
        // Descending order reverses the result for null too, which then comes last.
        return (order < 0 ? -1 : order > 0 ? 1 : 0) * (m_descending ? -1 : 1);
    }

private:
    bool m_descending;
    bool m_isText;
    std::vector<double> m_numbers;
    std::vector<std::string> m_texts;
};

}  // namespace

QVariant RowStore::Value(const PackedRow& row, int column) {
    return row.Value(column, Columns()[column].type);
}

std::optional<quint32> RowStore::Find(const QString& bookmark) {
    bool isNumber = false;
    const quint32 row = bookmark.toUInt(&isNumber);
    const bool there =
        isNumber && row < Size() && !std::binary_search(m_deleted.begin(), m_deleted.end(), row);
    return there ? std::optional(row) : std::nullopt;
}

std::function<bool(quint32)> RowStore::Test(const Condition& condition) {
    return [this, &condition](quint32 row) {
        return condition.Holds(Row(row, [this, row] {
            // Row 1234 asks for the rows 1000 to 1499, or fewer at the end of the store.
            const quint32 first = row - row % pageRows;
            std::vector<quint32> page(std::min(pageRows, Size() - first));
            std::iota(page.begin(), page.end(), first);
            return page;
        }));
    };
}

void RowStore::Sort(std::vector<quint32>& rows, const std::vector<SortKey>& keys) {
    std::vector<SortColumn> columns;
    for (const SortKey& key : keys)
        columns.emplace_back(key.descending, Ado::IsText(Columns()[key.column].type));
    for (auto row = rows.begin(); row != rows.end(); ++row) {
        const PackedRow packed = Row(*row, [&] {
            // These are the next rows of the list, since the loop will need them in that order,
            // wherever they are in the store.
            return std::vector(row, row + std::min<ptrdiff_t>(pageRows, rows.end() - row));
        });
        for (size_t i = 0; i < keys.size(); ++i)
            columns[i].Add(packed, keys[i].column);
    }
    std::vector<quint32> places(rows.size());
    // The places are indexes of `rows`, because the sort columns were filled in that order. Row
    // numbers replace them after the sort.
    std::iota(places.begin(), places.end(), 0);
    // The sort must be stable, so that rows with equal keys keep the order they had.
    std::ranges::stable_sort(places, [&](quint32 left, quint32 right) {
        for (const SortColumn& column : columns) {
            if (const int order = column.Compare(left, right))
                return order < 0;
        }
        return false;
    });
    for (quint32& place : places)
        place = rows[place];
    rows = std::move(places);
}

QVariant RowStore::ToField(int column, const QVariant& value) const {
    const Jet::ResultColumn& field = Columns()[column];
    const std::optional<QVariant> converted = Values::Convert(value, field.type);
    if (!converted)
        throw DbError::Mismatch(field.name, Values::ToText(value));
    return *converted;
}

void RowStore::Save(quint32, const PackedRow&, const RowChanges&, const SaveHooks&) {
    throw DbError::ReadOnly();
}

quint32 RowStore::Add(const RowChanges&, const SaveHooks&) {
    throw DbError::ReadOnly();
}

quint32 RowStore::TakeAdded(const PackedRow&) {
    throw DbError::ReadOnly();
}

void RowStore::Delete(quint32 row) {
    // The list must stay ascending for the binary searches here and in `RowOrder`. Call this once
    // for each row, since a second entry would count as another deleted row.
    m_deleted.insert(std::lower_bound(m_deleted.begin(), m_deleted.end(), row), row);
}

void RowStore::Tell(RowEvent event, quint32 row) {
    // This loop runs over the list itself, so `Follow` must not attach or detach viewers.
    for (RowViewer* viewer : m_viewers)
        viewer->Follow(event, row);
    // A handler may open and close recordsets, which changes the list of viewers.
    const std::vector<RowViewer*> viewers = m_viewers;
    for (RowViewer* viewer : viewers) {
        // An earlier handler may have detached this viewer, which may no longer exist. So its
        // pointer is looked up before it is used.
        if (std::find(m_viewers.begin(), m_viewers.end(), viewer) != m_viewers.end())
            viewer->Announce(event, row);
    }
}
