/*
 * Runs one translated SELECT in several forms: whole rows, keys alone, single rows by key, and the
 * keys that a condition or another order gives. The constructor keeps its own copy of the
 * selection. `AllRows` and `Rows` compare it with what the connection has prepared by then, since
 * a shared statement may fit a table that has changed. Keys from `Keys`, `Matching` or `Sorted`
 * can be passed to `Rows`, and the rows it returns carry the source keys that `Picture` needs.
 */
#include "data/file/filequeryreader.h"

#include "data/file/filebackend.h"
#include "data/jet/translator.h"
#include "util/values/clock.h"
#include "util/values/value.h"

#include <QScopeGuard>

#include <algorithm>

using namespace Qt::StringLiterals;

FileQueryReader::FileQueryReader(Connection& connection, const QString& source)
    : QueryReader(connection),
      m_query(source),
      m_selection(connection.Prepare(m_query)->selection),
      m_opened(connection.GetFileBackend().Writes().Now()),
      m_day(Values::Now().date()) {}

bool FileQueryReader::IsUnchanged(const QByteArray& sql) const {
    using Jet::Parameters;
    const auto uses = [&](Parameters::Fixed fixed) {
        // The number depends on how many literals the query has, so it is computed for this query.
        // The search also finds a short number at the start of a longer one, as ?1 in ?12, which
        // can only make the answer "changed" too often.
        const int number = Parameters::Of(fixed, int(m_query.Literals().size()));
        return sql.contains('?' + QByteArray::number(number));
    };
    // The first three make the statement count as changed each time. Today's date does so only
    // when the day is another one, for example when the reader was opened before midnight and is
    // asked after it.
    if (uses(Parameters::Now) || uses(Parameters::TimeOfDay) || uses(Parameters::Identity) ||
        (uses(Parameters::Today) && Values::Now().date() != m_day))
        return false;
    const ReadLock lock(m_connection);
    // The log does not include writes by triggers that another program has created.
    return !m_connection.GetFileBackend().Writes().Touches(sql, m_opened) &&
           !Statement(m_connection.File(),
                      "SELECT 1 FROM sqlite_schema WHERE type = 'trigger' AND name NOT LIKE "
                      "'MSysMark.%'")
                .Step();
}

std::vector<PackedRow> FileQueryReader::AllRows() {
    const ReadLock lock(m_connection);
    const auto prepared = m_connection.Prepare(m_query);
    // If the table has changed since, the shared statement returns other columns than this reader
    // has announced.
    Statement own;
    Statement& all = prepared->selection.rows == m_selection.rows ? prepared->rows : own;
    // The shared statement is prepared at its first use and then stays with the prepared query.
    // `own` is still empty here, so it is prepared from this reader's text and lasts for one call.
    if (!all)
        all = Statement(m_connection.File(), m_selection.rows);

    m_connection.Bind(all, m_query);
    // Declared after `own`, so it is destroyed before the statement that it resets, also when a
    // step throws.
    const StatementReset reset(all);
    std::vector<PackedRow> rows;
    while (all.Step())
        rows.emplace_back(all, int(m_selection.columns.size()));
    return rows;
}

// Tries to read all rows within a small limit of steps. Returns nothing when the limit stops the
// query, which differs from an empty vector: that one means the query has no rows. Other errors
// are passed on.
std::optional<std::vector<PackedRow>> FileQueryReader::FewRows() {
    Database& file = m_connection.File();
    file.LimitSteps(10);
    // The limit belongs to the connection's database, not to this statement. It has to go on each
    // way out, or later statements would be stopped by it too.
    const auto removeLimit = qScopeGuard([&] { file.LimitSteps(0); });
    try {
        return AllRows();
    } catch (const DbError&) {
        if (!file.HasReachedLimit())
            throw;
        return {};
    }
}

RowKeys FileQueryReader::Keys() {
    const ReadLock lock(m_connection);
    const auto prepared = m_connection.Prepare(m_query);
    if (!prepared->keys)
        prepared->keys = Statement(m_connection.File(), prepared->selection.keys);
    m_connection.Bind(prepared->keys, m_query);
    RowKeys keys = ReadKeys(prepared->keys);
    if (m_selection.sortedByKey)
        keys.Sort();
    return keys;
}

RowKeys FileQueryReader::ReadKeys(Statement& statement) const {
    const StatementReset reset(statement);
    // Only sources whose rows don't follow from the others have a key here. With three sources,
    // one of them determined, a row of keys is two wide.
    RowKeys keys(
        int(std::ranges::count(m_selection.sources, false, &Jet::SourceTable::determined)));
    keys.Read(statement);
    return keys;
}

std::vector<PackedRow> FileQueryReader::Rows(const RowKeys& keys,
                                             const std::vector<quint32>& rows) {
    const ReadLock lock(m_connection);
    const auto prepared = m_connection.Prepare(m_query);
    Statement own;
    Statement& one = prepared->selection.row == m_selection.row ? prepared->row : own;
    if (!one)
        one = Statement(m_connection.File(), RowText());

    m_connection.Bind(one, m_query);
    const int firstKey =
        Jet::Parameters::Of(Jet::Parameters::FirstKey, int(m_query.Literals().size()));
    const int sources = int(m_selection.sources.size());
    std::vector<PackedRow> read;
    read.reserve(rows.size());
    for (const quint32 row : rows) {
        // The keys of one row fill consecutive parameters, starting at `firstKey`. `none` is only
        // a marker and must become Null, or SQLite would compare it as if it were a real key.
        for (int i = 0; i < keys.Width(); ++i) {
            if (keys[row][i] == RowKeys::none)
                one.BindNull(firstKey + i);
            else
                one.Bind(firstKey + i, keys[row][i]);
        }
        // Ends the run in each pass. SQLite refuses to bind new values to a statement that is
        // still in the middle of one.
        const StatementReset reset(one);
        one.Step();
        const PackedRow found(one, int(m_selection.columns.size()) + sources);
        // One source with a key is enough for the row to exist. Otherwise an empty row is added,
        // so that the result keeps the length and order of `rows`.
        bool isThere = false;
        for (int source = 0; source < sources; ++source)
            isThere = isThere || SourceKey(found, source);
        read.push_back(isThere ? found : PackedRow());
    }
    return read;
}

/// Returns the SQL of `Selection::row` with the sizes of pictures instead of the pictures. SQLite
/// knows a size without reading the picture.
QByteArray FileQueryReader::RowText() const {
    const int columns = int(m_selection.columns.size());
    QByteArray names, items;
    // The source keys follow the columns and are passed through unchanged. With two columns, the
    // second a picture, and one source, the items become "c0, length(c1), c2". Without pictures
    // both lists are equal, and the plain statement is enough.
    for (int i = 0; i < columns + int(m_selection.sources.size()); ++i) {
        const QByteArray name = 'c' + QByteArray::number(i);
        names += (i ? ", " : "") + name;
        items += (i ? ", " : "") + (i < columns && IsPicture(i) ? "length(" + name + ')' : name);
    }
    return names == items
               ? m_selection.row
               : "WITH r(" + names + ") AS (" + m_selection.row + ") SELECT " + items + " FROM r";
}

QVariant FileQueryReader::Picture(const PackedRow& row, int column) {
    const Jet::ResultColumn& field = m_selection.columns[column];
    const std::optional<qint64> key = SourceKey(row, field.source);
    // Without a key there is no stored row to look in, and a Null in the row already answers the
    // question without a query.
    if (!key || row.IsNull(column))
        return Values::Null();
    // SQLite can't bind names of tables and fields, so they are written into the text. Only the
    // key is a parameter.
    const QString text = u"SELECT [%1] FROM [%2] WHERE [%3] = ?1"_s;
    Statement picture(
        m_connection.File(),
        text.arg(field.field, field.table, m_selection.sources[field.source].key).toUtf8());
    picture.Bind(1, *key);
    const StatementReset reset(picture);
    return picture.Step() ? picture.Value(0, field.type) : Values::Null();
}

std::optional<RowKeys> FileQueryReader::Matching(const Condition& condition) {
    const ReadLock lock(m_connection);
    const int own = int(m_query.Literals().size());
    // The condition's literals are numbered after the query's. With two in the query and one in
    // the condition, `own` is 2 and `all` is 3. Both the translation and the second `Bind` get
    // `own` as the offset, and they must agree.
    const int all = own + int(condition.Text().Literals().size());
    const Jet::Translator translator(m_connection.CurrentSchema(), all);
    const auto prepared = m_connection.Prepare(m_query);
    Statement search(m_connection.File(),
                     translator.TranslateSearch(prepared->query, condition.Expression(), own));
    m_connection.Bind(search, m_query);
    m_connection.Bind(search, condition.Text(), own);
    return ReadKeys(search);
}

std::optional<RowKeys> FileQueryReader::Sorted(const std::vector<SortKey>& order) {
    const ReadLock lock(m_connection);
    // This is a copy, so the changes below don't reach the query that the connection keeps.
    Jet::Query query = m_connection.Prepare(m_query)->query;
    query.orderBy.clear();
    query.selects.front().top.reset();
    for (const SortKey& key : order) {
        Jet::Expression column{.kind = Jet::Expression::Kind::Column};
        column.name = m_selection.columns[key.column].name;
        query.orderBy.push_back({column, key.descending});
    }
    const Jet::Translator translator(m_connection.CurrentSchema(), int(m_query.Literals().size()));
    Statement sorted(m_connection.File(), translator.Translate(query).keys);
    m_connection.Bind(sorted, m_query);
    return ReadKeys(sorted);
}
