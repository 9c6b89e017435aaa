/*
 * Keeps the keys of a query's rows in memory and fetches the rows through a QueryReader when they
 * are asked for. Fetched rows are cached with the connection's change counter, so a new count
 * makes them stale without clearing the cache. Tests and sorts are answered by keys where the
 * reader can do so, and otherwise by RowStore. Save and Add write inside a transaction and read
 * the row back before they commit.
 */
#include "data/rows/keysetrows.h"

#include "data/backend.h"
#include "data/catalogue.h"
#include "data/patience.h"
#include "util/values/value.h"

#include <QScopeGuard>

#include <algorithm>

using namespace Qt::StringLiterals;

// The writer and the keys come from m_reader, which is declared before them. They must not use the
// parameter, which has been moved from by then.
KeysetRows::KeysetRows(std::unique_ptr<QueryReader> reader, bool readOnly)
    : m_reader(std::move(reader)),
      m_readOnly(readOnly),
      m_writer(m_reader->GetConnection().GetBackend().NewWriter()),
      m_keys(m_reader->Keys()) {}

PackedRow KeysetRows::Row(quint32 row, const Neighbours& neighbours) {
    const quint64 changes = m_reader->GetConnection().Changes();
    // The cache owns this entry and may delete it when Keep inserts another, so it must not be
    // used after that.
    const KeptRow* kept = m_kept.object(row);
    // During a long save nothing can be read, and a table that is painted keeps showing its rows.
    if (kept && (kept->changes == changes || StatementTime::IsAsking()))
        return kept->row;
    // A loop that changes every row reads one row between two writes, so reading a whole page would
    // be slow. Painting reads many rows without a write in between.
    const bool alone = !neighbours || (kept && m_readAlone != changes);
    // Set only after the comparison above. If the counter goes from 6 to 7, the first stale row is
    // read alone and stores 7 here. The next stale row finds 7 already and brings its neighbours
    // with it.
    m_readAlone = changes;

    const std::vector<quint32> rows = alone ? std::vector{row} : neighbours();
    const std::vector<PackedRow> read = ReadPatiently(rows);
    // The neighbours must include the wanted row. Otherwise this stays empty, which stands for a
    // deleted row.
    PackedRow wanted;
    for (size_t i = 0; i < rows.size(); ++i) {
        Keep(rows[i], read[i]);
        if (rows[i] == row)
            wanted = read[i];
    }
    return wanted;
}

std::vector<PackedRow> KeysetRows::ReadPatiently(const std::vector<quint32>& rows) {
    if (m_stopped)
        throw DbError(*m_stopped);
    try {
        return m_reader->Rows(m_keys, rows);
    } catch (const DbError& error) {
        // Only a stop is remembered. After any other error the next call tries again. ReadAnew,
        // Save and Delete do not come through here, so they still read after a stop.
        if (error.kind() == DbError::Kind::Stopped)
            m_stopped = error;
        throw;
    }
}

PackedRow KeysetRows::ReadAnew(quint32 row) {
    const PackedRow read = m_reader->Rows(m_keys, {row}).front();
    Keep(row, read);
    return read;
}

void KeysetRows::Keep(quint32 row, const PackedRow& read) {
    // Gives even an empty row a cost. QCache deletes an entry at once if it costs more than the
    // whole limit, so such a row is read again each time.
    const qsizetype overhead = 100;
    m_kept.insert(row, new KeptRow{read, m_reader->GetConnection().Changes()},
                  read.Size() + overhead);
}

QVariant KeysetRows::Value(const PackedRow& row, int column) {
    return m_reader->IsPicture(column) ? m_reader->Picture(row, column)
                                       : RowStore::Value(row, column);
}

// Joins the row's keys with commas in a form that Find can read back. The keys 17 and none give
// "17,-".
QString KeysetRows::Bookmark(quint32 row) {
    QStringList keys;
    for (int i = 0; i < m_keys.Width(); ++i)
        keys += m_keys[row][i] == RowKeys::none ? u"-"_s : QString::number(m_keys[row][i]);
    return keys.join(u',');
}

std::optional<quint32> KeysetRows::Find(const QString& bookmark) {
    std::vector<qint64> keys;
    for (const QStringView key : QStringView(bookmark).split(u','))
        keys.push_back(key == u"-" ? RowKeys::none : key.toLongLong());
    // Equal compares as many keys as a row has, so a bookmark with another number of them is
    // turned away first.
    if (int(keys.size()) != m_keys.Width())
        return {};
    const auto isHere = [&](quint32 row) {
        return m_keys.Equal(row, keys.data()) && !std::ranges::binary_search(Deleted(), row);
    };
    // Bookmarks are mostly looked up row by row during painting. So the search begins at the row
    // that was found last, and continues below and above it.
    const quint32 size = m_keys.Size();
    // From row 5 this tests 5, 5, 6, 4, 7, 3 and so on. Below row 0 the unsigned subtraction wraps
    // round to a huge number, which the comparison with size rejects.
    for (quint32 far = 0; far < size; ++far) {
        for (const quint32 row : {m_lastFound + far, m_lastFound - far}) {
            if (row < size && isHere(row)) {
                m_lastFound = row;
                return row;
            }
        }
    }
    return {};
}

std::function<bool(quint32)> KeysetRows::Test(const Condition& condition) {
    // Tries the cheapest way first: comparing a key in memory, then a set of matching keys from
    // the reader, then RowStore, which does the work itself. The first two tests refer to this
    // object and must not outlive it.
    const Condition::Comparison* single = condition.Single();
    if (single && single->op == Jet::Operator::Equal &&
        single->literal.typeId() == QMetaType::Int) {
        if (const auto place = KeyPlace(single->column))
            return [this, place = *place, key = single->literal.toLongLong()](quint32 row) {
                return m_keys[row][place] == key;
            };
    }
    std::optional<RowKeys> matching = m_reader->Matching(condition);
    if (!matching)
        return RowStore::Test(condition);
    // A std::function can be copied, so its copies share one index through this pointer.
    const auto found = std::make_shared<const KeyIndex>(std::move(*matching));
    return [this, found](quint32 row) { return found->Find(m_keys[row]) != KeyIndex::missing; };
}

std::optional<int> KeysetRows::KeyPlace(int column) const {
    const Jet::ResultColumn& field = Columns()[column];
    // Counts only sources that are not determined, as the others have no place among the keys. If
    // the second of three sources is determined, the key of the third has place 1.
    int place = 0;
    for (int i = 0; i < int(m_reader->Sources().size()); ++i) {
        const Jet::SourceTable& source = m_reader->Sources()[i];
        if (source.determined)
            continue;
        if (field.source == i && field.field == source.key)
            return place;
        ++place;
    }
    return {};
}

void KeysetRows::Sort(std::vector<quint32>& rows, const std::vector<SortKey>& keys) {
    std::optional<RowKeys> inOrder = m_reader->Sorted(keys);
    if (!inOrder)
        return RowStore::Sort(rows, keys);
    const KeyIndex order(std::move(*inOrder));
    // Starts with an empty slot for each key in the new order. If the order is 7, 3, 9 and the
    // rows have the keys 3, 9, 4, the slot of 7 stays empty, 4 is appended, and erasing leaves 3,
    // 9, 4.
    std::vector<quint32> sorted(order.Size(), KeyIndex::missing);
    // Rows that no longer match the query's conditions stay in the list and come last.
    for (const quint32 row : rows) {
        const quint32 place = order.Find(m_keys[row]);
        if (place != KeyIndex::missing)
            sorted[place] = row;
        else
            sorted.push_back(row);
    }
    std::erase(sorted, KeyIndex::missing);
    rows = std::move(sorted);
}

bool KeysetRows::IsWritable(int column, const PackedRow& row) const {
    const Jet::ResultColumn& field = Columns()[column];
    if (!IsUpdatable() || field.source < 0)
        return false;
    // For an empty row only the first source accepts values, since Add inserts into that table
    // alone. In an existing row a counter is fixed, and a source without a key has no record to
    // update.
    return row.IsGone() ? field.source == 0
                        : !field.counter && m_reader->SourceKey(row, field.source);
}

QVariant KeysetRows::ToField(int column, const QVariant& value) const {
    const Jet::ResultColumn& field = Columns()[column];
    const QVariant converted = RowStore::ToField(column, value);
    // Checked after the conversion, so that a value which only then becomes Null is also stored as
    // No.
    if (field.type == Ado::Boolean && Values::IsNull(converted))
        return false;
    if (Ado::IsText(field.type) && converted.toString().size() > field.size)
        throw DbError::TooLong(field.name, converted.toString(), field.size);
    return converted;
}

void KeysetRows::Save(quint32 row, const PackedRow& read, const RowChanges& changes,
                      const SaveHooks& hooks) {
    // Groups the changes by source, so that each table gets a single update even if several of its
    // columns have changed.
    std::map<int, RowWriter::Values> bySource;
    for (const auto& [column, value] : changes)
        bySource[Columns()[column].source].emplace_back(Columns()[column].field, value);

    Transaction transaction(m_reader->GetConnection());
    hooks.before();
    for (const auto& [source, values] : bySource) {
        const Jet::SourceTable& table = m_reader->Sources()[source];
        // Each changed column must belong to a source that has a key in this row, as IsWritable
        // demands. Otherwise value() throws.
        m_writer->Update(table.name, table.key, m_reader->SourceKey(read, source).value(), values);
    }
    const PackedRow saved = m_reader->Rows(m_keys, {row}).front();
    hooks.after(saved);
    transaction.Commit();
    // Comes after the commit, so that the cache never receives values from a failed save.
    Keep(row, saved);
}

quint32 KeysetRows::Add(const RowChanges& changes, const SaveHooks& hooks) {
    const Jet::SourceTable& table = m_reader->Sources().front();
    if (table.determined)
        throw DbError::ReadOnly();
    Connection& connection = m_reader->GetConnection();
    qint64 identity = 0;
    // Runs on every way out and reports 0 unless the commit has succeeded. As it is declared
    // before the transaction, it runs after that has ended.
    const auto tellKey = qScopeGuard([&] { connection.SetIdentity(identity); });
    connection.GetBackend().RefuseRepetition();
    Transaction transaction(connection);
    // It may still change what is written.
    hooks.before();
    RowWriter::Values values;
    for (const auto& [column, value] : changes)
        values.emplace_back(Columns()[column].field, value);

    std::vector<qint64> keys(m_keys.Width(), RowKeys::none);
    keys.front() = m_writer->Insert(table.name, values);
    const auto& columns = Catalogue(connection).FindTable(table.name)->columns;
    const qint64 given = std::ranges::any_of(columns, &SchemaColumn::counter) ? keys.front() : 0;
    // The identity is already set while hooks.after runs. It is 0 for a table without a counter
    // column.
    connection.SetIdentity(given);

    // A separate list with one key lets the reader fetch the new row while m_keys stays unchanged
    // until the commit.
    RowKeys added(m_keys.Width());
    added.Append(keys);
    const PackedRow saved = m_reader->Rows(added, {0}).front();
    hooks.after(saved);
    transaction.Commit();
    identity = given;
    return TakeAdded(saved);
}

quint32 KeysetRows::TakeAdded(const PackedRow& written) {
    std::vector<qint64> keys(m_keys.Width(), RowKeys::none);
    keys.front() = m_reader->SourceKey(written, 0).value();
    // The row goes to the end, whatever the order of the query, so the numbers of the other rows
    // stay valid. Only the first source has a key.
    m_keys.Append(keys);
    Keep(m_keys.Size() - 1, written);
    return m_keys.Size() - 1;
}

void KeysetRows::Delete(quint32 row) {
    const PackedRow read = m_reader->Rows(m_keys, {row}).front();
    // If another user has deleted the row already, there is nothing to do.
    if (!read.IsGone()) {
        const Jet::SourceTable& table = m_reader->Sources().front();
        const std::optional<qint64> key = m_reader->SourceKey(read, 0);
        if (!key)
            throw DbError::ReadOnly();
        Transaction transaction(m_reader->GetConnection());
        m_writer->Delete(table.name, table.key, *key);
        transaction.Commit();
    }
    // The entry in m_keys remains, so later rows keep their numbers. An error above leaves the row
    // in place, because this is reached only after the commit.
    m_kept.remove(row);
    RowStore::Delete(row);
}
