/*
 * Reads the result of a query in two steps: first the keys of all rows in their order, then the
 * rows themselves in pages, by key. A query without a usable key can be read in one go instead.
 * For pages, the query is wrapped as a derived table with numbered columns, and rows it no longer
 * returns are looked up in its first table. Pictures are fetched one by one through the key of
 * their own table. Keys must run before Matching, which depends on the number of keys found.
 */
#include "data/odbc/queries/serverqueryreader.h"

#include "data/odbc/serverbackend.h"
#include "util/values/value.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// The limit for one IN list, and also the size up to which Matching leaves the search to its
// caller.
constexpr size_t mostKeysInList = 1000;

QString NumberedName(int column) {
    return u"c%1"_s.arg(column);
}

/// Returns whether every row has a key and no key occurs twice.
bool AreDistinct(const RowKeys& keys) {
    std::vector<qint64> all(keys.Size());
    for (quint32 row = 0; row < keys.Size(); ++row)
        all[row] = *keys[row];
    if (all.empty())
        return true;
    const auto [least, greatest] = std::ranges::minmax(all);
    // This finds a missing key only as long as RowKeys::none is less than every real key.
    if (least == RowKeys::none)
        return false;
    // Counters leave few gaps, and marking them is much faster than sorting them.
    if (const quint64 range = quint64(greatest) - quint64(least); range / 64 <= all.size()) {
        // One bit for each value from least to greatest, so the keys 5 to 9 need 5 bits. The limit
        // keeps this about as small as the list of keys itself: 1000 keys may span a range of up
        // to 64063. The range is calculated without a sign because the difference of two qint64
        // can overflow.
        std::vector<bool> seen(range + 1);
        for (const qint64 key : all) {
            if (seen[key - least])
                return false;
            seen[key - least] = true;
        }
        return true;
    }
    std::ranges::sort(all);
    return std::ranges::adjacent_find(all) == all.end();
}

}  // namespace

ServerQueryReader::ServerQueryReader(Connection& connection, ServerBackend& backend,
                                     const QString& source)
    : QueryReader(connection),
      m_backend(backend),
      m_selection(backend.Select(source)),
      m_columns(m_selection->description.columns),
      m_source(source) {
    // A picture is read together with its row if its table's key is not among the columns, since it
    // could not be found later.
    for (int i = 0; i < int(m_columns.size()); ++i) {
        if (IsPicture(i) && m_selection->keyColumns[m_columns[i].source] < 0)
            m_columns[i].source = -1;
    }
    if (m_selection->KeyColumn() >= 0) {
        // In "FROM a, b WHERE a.x = b.x" the condition that joins the tables is in WHERE. Without
        // it, a page would combine every row of a with every row of b.
        const Jet::Source& from = *m_selection->query->selects.front().from;
        m_pagesNeedWhere = from.join == Jet::Source::Join::Comma;
    }
}

bool ServerQueryReader::IsKeyed() const {
    if (m_selection->KeyColumn() < 0)
        return false;
    // A single source is taken as keyed without a test. A join can repeat the first table's key,
    // as when one customer has three orders, so its keys are read and compared once. They are kept
    // for the next call of Keys.
    if (!m_isKeyed) {
        if (Sources().size() > 1)
            m_keysRead = ReadKeys();
        m_isKeyed = !m_keysRead || AreDistinct(*m_keysRead);
    }
    return *m_isKeyed;
}

bool ServerQueryReader::Reads(const QString& table) const {
    // Without a list of reads, the query may read any table.
    return !m_selection->reads || m_selection->reads->tables.contains(table, Qt::CaseInsensitive);
}

std::vector<PackedRow> ServerQueryReader::AllRows() {
    std::vector<PackedRow> rows;
    const auto keep = [&](OdbcRow& row) {
        rows.emplace_back(row);
        return true;
    };
    ServerLink& link = m_backend.Link();
    // Another number of columns than was described means that positions in m_columns no longer fit
    // the rows, for example after a column was added under a "*". The rows are then thrown away.
    if (link.Run(m_backend.TranslateSelect(m_source), {}, keep).columns.size() !=
        m_columns.size()) {
        // This raises the schema version of the link, so that descriptions read before count as
        // out of date.
        link.NoteSchemaChange();
        throw DbError(DbError::Kind::NoField,
                      u"Структура таблицы изменилась. Откройте таблицу заново."_s, m_source);
    }
    return rows;
}

RowKeys ServerQueryReader::Keys() {
    // Keys kept by IsKeyed are used up here, so a later call reads them afresh.
    RowKeys keys = m_keysRead ? *std::exchange(m_keysRead, std::nullopt) : ReadKeys();
    // Without ORDER BY the server may return rows in any order, and sorting makes it repeatable.
    if (m_selection->query->orderBy.empty())
        keys.Sort();
    m_keyCount = keys.Size();
    return keys;
}

RowKeys ServerQueryReader::ReadKeys() const {
    const Jet::Query& query = *m_selection->query;
    const Jet::Select& select = query.selects.front();
    const int column = m_selection->KeyColumn();
    const SelectParts parts = SelectParts::Cut(m_source);
    // For a single table, the key alone is enough: "SELECT TOP 5 Id, Name FROM t ORDER BY Name"
    // becomes "SELECT TOP 5 [Id] FROM t ORDER BY Name". A join, a sub-select or a reference to an
    // item needs the full list of items.
    if (select.from->kind != Jet::Source::Kind::Table || parts.RefersToItems(query))
        return m_backend.Link().ReadKeys(m_backend.TranslateSelect(m_source), column);
    // All parts are filled in by one call, since a second one would also replace a "%2" within the
    // query's own text.
    const QString sql = u"SELECT %1 [%2] %3 %4 %5"_s.arg(parts.top, m_selection->keyName,
                                                         parts.from, parts.where, parts.orderBy);
    return m_backend.Link().ReadKeys(m_backend.TranslateSelect(sql), 0);
}

std::vector<PackedRow> ServerQueryReader::Rows(const RowKeys& keys,
                                               const std::vector<quint32>& rows) {
    RowsByKey found;
    // 2500 rows are read as pages of 1000, 1000 and 500. Each of these rows must have a key.
    for (size_t first = 0; first < rows.size(); first += mostKeysInList) {
        std::vector<qint64> page;
        for (size_t i = first; i < std::min(first + mostKeysInList, rows.size()); ++i)
            page.push_back(*keys[rows[i]]);
        ReadPage(std::move(page), found);
    }
    std::vector<PackedRow> read;
    read.reserve(rows.size());
    // The server's order doesn't matter here. A key that was found nowhere, as after a deletion,
    // gives an empty row, so the result is as long as the request.
    for (const quint32 row : rows)
        read.push_back(found[*keys[row]]);
    return read;
}

void ServerQueryReader::ReadPage(std::vector<qint64> keys, RowsByKey& found) {
    if (m_pageSelect.isEmpty())
        m_pageSelect = PageSelect();
    // The first attempt omits WHERE, so a row that an edit has moved out of the filter is still
    // read in full. If a join then returns a key twice, this page is dropped and read again with
    // WHERE, as are all later ones. The select must be built anew for that, and the flag prevents
    // a second repetition.
    RowsByKey page;
    if (!ReadRows(m_pageSelect, keys, page) && !m_pagesNeedWhere) {
        m_pagesNeedWhere = true;
        m_pageSelect.clear();
        return ReadPage(std::move(keys), found);
    }
    found.merge(page);
    // A row that a view or a join no longer returns stays in the list as long as it is stored.
    std::erase_if(keys, [&](qint64 key) { return found.contains(key); });
    if (!keys.empty())
        ReadRows(FirstTableSelect(), keys, found);
}

bool ServerQueryReader::ReadRows(const QString& select, const std::vector<qint64>& keys,
                                 RowsByKey& found) {
    QStringList list;
    for (const qint64 key : keys)
        list += QString::number(key);
    bool areDistinct = true;
    m_backend.Link().Run(select + u" ("_s + list.join(u", ") + u')', {}, [&](OdbcRow& row) {
        // The key of each source is appended behind the columns, or null where the query doesn't
        // select it.
        for (const int column : m_selection->keyColumns)
            row.push_back(column < 0 ? Values::Null() : QVariant(row[column]));
        // The first row with a key is kept, and a second one makes the result false.
        areDistinct &= found.emplace(row[m_selection->KeyColumn()].toLongLong(), row).second;
        return true;
    });
    return areDistinct;
}

QString ServerQueryReader::Item(int column, const QString& expression) const {
    // A page carries only the length of a picture, and Picture reads the content when it is
    // needed.
    return IsPicture(column) ? m_backend.Link().Texts().byteLength.arg(expression) : expression;
}

QString ServerQueryReader::NumberedColumns() const {
    const SelectParts parts = SelectParts::Cut(m_source);
    // TOP and ORDER BY are left out: "TOP 5" would pick its five rows before the keys are
    // compared, and the wanted ones could be missing. The numbered names are needed because a
    // query may return one name twice or an expression without a name.
    const QString rows = m_backend.TranslateSelect(
        u"SELECT %1 %2 %3"_s.arg(parts.items, parts.from, m_pagesNeedWhere ? parts.where : u""_s));
    QStringList names;
    for (int i = 0; i < int(m_columns.size()); ++i)
        names += NumberedName(i);
    return u"(%1) AS q(%2)"_s.arg(rows.trimmed(), names.join(u", "));
}

QString ServerQueryReader::PageSelect() const {
    QStringList items;
    for (int i = 0; i < int(m_columns.size()); ++i)
        items += Item(i, NumberedName(i));
    // The text ends with IN, and ReadRows adds the list of keys. With two columns and the key
    // first, it is "SELECT c0, c1 FROM (...) AS q(c0, c1) WHERE c0 IN".
    return u"SELECT %1 FROM %2 WHERE %3 IN"_s.arg(items.join(u", "), NumberedColumns(),
                                                  NumberedName(m_selection->KeyColumn()));
}

QString ServerQueryReader::FirstTableSelect() const {
    QStringList items;
    // Columns of other tables become NULL instead of being left out, so that every position,
    // including that of the key, stays the same.
    for (int i = 0; i < int(m_columns.size()); ++i)
        items += m_columns[i].source == 0 ? Item(i, StandardName(m_columns[i].field)) : u"NULL"_s;
    const Jet::SourceTable& table = Sources().front();
    return u"SELECT %1 FROM %2 WHERE %3 IN"_s.arg(items.join(u", "), StandardName(table.name),
                                                  StandardName(table.key));
}

QVariant ServerQueryReader::Picture(const PackedRow& row, int column) {
    const Jet::ResultColumn& field = m_columns[column];
    const std::optional<qint64> key = SourceKey(row, field.source);
    // Without the key of its table, the picture can't be found, and a null in the row means that
    // there is nothing to fetch.
    if (!key || row.IsNull(column))
        return Values::Null();
    const QString sql = u"SELECT %1 FROM %2 WHERE %3 = %4"_s.arg(
        StandardName(field.field), StandardName(field.table),
        StandardName(Sources()[field.source].key), QString::number(*key));
    const QVariant picture = m_backend.Link().Run(sql).FirstValue();
    return picture.isValid() ? picture : Values::Null();
}

std::optional<RowKeys> ServerQueryReader::Matching(const Condition& condition) {
    const Condition::Comparison* single = condition.Single();
    // The empty result means that the server wasn't asked, while a list without keys means that
    // nothing matches.
    if (m_keyCount <= mostKeysInList || !single || single->op != Jet::Operator::Equal)
        return {};
    const int type = m_columns[single->column].type;
    const int literal = single->literal.typeId();
    // Only a whole number for a whole column and a text for a text column are sent. For other
    // pairs, the server would convert one side by its own rules.
    if (!(literal == QMetaType::Int && Ado::IsWhole(type)) &&
        !(literal == QMetaType::QString && (type == Ado::VarWChar || type == Ado::VarChar)))
        return {};
    // NumberedColumns leaves out TOP and often WHERE, so keys may come back that Keys did not
    // list.
    const QString sql = u"SELECT %1 FROM %2 WHERE %3 = ?"_s.arg(
        NumberedName(m_selection->KeyColumn()), NumberedColumns(), NumberedName(single->column));
    RowKeys keys(1);
    m_backend.Link().Run(sql, {single->literal}, [&](OdbcRow& row) {
        keys.Append({row.front().toLongLong()});
        return true;
    });
    return keys;
}
