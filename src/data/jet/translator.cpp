/*
 * Turns parsed SELECT, INSERT, UPDATE and DELETE statements into SQLite text, together with the
 * facts that a caller needs to run them. Each public method creates a fresh Builder, lets it
 * resolve the sources, and assembles the text from what comes back. A SELECT whose rows can be
 * traced to stored keys gets three matching texts: all rows, the keys alone, and one row by its
 * keys. INSERT and UPDATE settle on one table through FindTarget, then pass each new value through
 * Stored, which may also add to Change::literals.
 */
#include "data/jet/translator.h"

#include "data/dberror.h"
#include "data/jet/builder.h"
#include "data/schema.h"
#include "util/values/compare.h"

#include <algorithm>
#include <set>

using namespace Qt::StringLiterals;

namespace Jet {

namespace {

QByteArray Listed(const std::vector<QByteArray>& parts) {
    QByteArray list;
    for (const QByteArray& part : parts)
        list += (list.isEmpty() ? "" : ", ") + part;
    return list;
}

std::vector<ResultColumn> Told(const std::vector<Column>& items) {
    std::vector<ResultColumn> columns;
    for (const Column& item : items) {
        const Typed& value = item.value;
        columns.push_back({item.name, value.type, value.size, value.table, value.field,
                           value.source, value.counter});
    }
    return columns;
}

/// Returns a FROM that finds the row of each source by its key, or by the other sources if they
/// determine it. All joins are outer joins, so that a row which is missing in the query stays
/// missing here.
QByteArray FromKeys(const Builder& builder, const Block& block) {
    // The one-row base gives the first LEFT JOIN a left side and makes the statement return a row
    // even when no key is found.
    QByteArray text = "(SELECT 1)";
    std::vector<QByteArray> keys(block.level.sources.size());
    int next = Parameters::FirstKey;
    // Numbers follow the level's sources and skip determined ones, as RememberedKeys does, so that
    // column i of the remembered keys belongs to FirstKey + i. With three sources, the second of
    // them determined, the first takes FirstKey and the third FirstKey + 1.
    for (size_t i = 0; i < keys.size(); ++i) {
        if (block.level.sources[i].determinedBy.isEmpty())
            keys[i] = builder.FixedParameter(next++);
    }
    // The joins follow the order of FROM, which need not be that of the level, so the keys are
    // numbered beforehand.
    for (const int index : block.from->sources) {
        const StoredSource& source = block.level.sources[index];
        text +=
            " LEFT JOIN " + QuotedName(source.table) + " AS " + source.alias + " ON " +
            (keys[index].isEmpty() ? source.determinedBy : source.KeyText() + " = " + keys[index]);
    }
    return text;
}

// DISTINCT and aggregates merge stored rows, and a derived source or one without a key offers
// nothing to find a row by. FromKeys relies on the test of `from`, which it dereferences.
bool IsKeyed(const Block& block) {
    return block.from && !block.distinct && !block.aggregate && !block.level.derived &&
           std::none_of(block.level.sources.begin(), block.level.sources.end(),
                        [](const StoredSource& source) { return source.key.isEmpty(); });
}

std::vector<QByteArray> RememberedKeys(const Block& block) {
    std::vector<QByteArray> keys;
    for (const StoredSource& source : block.level.sources) {
        if (source.determinedBy.isEmpty())
            keys.push_back(source.KeyText());
    }
    return keys;
}

/// The table whose fields a statement changes, and the columns of these fields.
struct Target {
    const SchemaTable* table = nullptr;
    int source = 0;
    std::vector<const SchemaColumn*> columns;
};

/// Finds the table that a statement changes. Throws unless all fields are plain columns of one
/// table.
Target FindTarget(const Schema& schema, const From& from, const Level& level,
                  const std::vector<QString>& fields) {
    // Callers must pass at least one field: with none, `table` stays null, and they dereference
    // it.
    Target target;
    target.source = -1;
    // Holds stored columns rather than names, so two names that lead to the same column are caught
    // as well.
    std::set<const SchemaColumn*> seen;
    for (const QString& field : fields) {
        const std::vector<Column>& columns = from.places.front().columns;
        const auto found = std::find_if(columns.begin(), columns.end(), [&](const Column& column) {
            return Values::SameText(column.name, field);
        });
        if (found == columns.end())
            throw DbError::NoField(field);
        const Typed& value = found->value;
        if (!value.direct || value.source < 0)
            throw DbError::ReadOnly(u"Поле '%1' вычисляется."_s.arg(field));
        // Compares sources, not table names: a table that is joined twice has two sources, and
        // fields taken from both are refused.
        if (target.source >= 0 && target.source != value.source)
            throw DbError::ReadOnly(u"Поля принадлежат разным таблицам."_s);
        target.source = value.source;
        target.table = schema.FindTable(level.sources[value.source].table);
        const SchemaColumn* column = target.table->Find(value.field);
        if (!seen.insert(column).second)
            throw DbError::Syntax(u"поле '%1' названо дважды"_s.arg(field));
        target.columns.push_back(column);
    }
    return target;
}

/// Returns the SQL that converts a value for a field. Plain literals are converted when they are
/// bound.
QByteArray Stored(const Typed& value, const SchemaColumn& column, Change& change) {
    // A literal stays as it is in the SQL, and its target type, size and nullability are recorded
    // for the binding. Any other value is known only when SQLite runs the statement, so jet_store
    // converts it there.
    if (value.literal >= 0) {
        change.literals.push_back(
            {value.literal, column.type, column.size, column.name, column.nullable});
        return value.sql;
    }
    // The value's own type, then the column's type, size and nullability. A nullable column of
    // size 50 ends the list with 50, 1.
    const QByteArray numbers =
        ", " + QByteArray::number(value.type) + ", " + QByteArray::number(column.type) + ", " +
        QByteArray::number(column.size) + ", " + QByteArray::number(int(column.nullable)) + ", ";
    return "jet_store(" + Converted(value, value.type) + numbers + QuotedText(column.name) + ')';
}

Source Named(const QString& table, const QString& alias) {
    Source source;
    source.name = table;
    source.alias = alias;
    return source;
}

}  // namespace

Selection Translator::Translate(const Query& query) const {
    Builder builder(m_schema, m_literals);
    Selection selection;
    // Combined selects have no single block to take keys from, so `keyed`, `updatable` and
    // `sortedByKey` stay false and only `rows` is built.
    if (query.selects.size() > 1) {
        const Derived derived = builder.BuildDerived(query, nullptr, Ordered::Inside);
        selection.columns = Told(derived.columns);
        selection.rows = derived.text;
        selection.tables = builder.Tables();
        selection.reads = builder.Reads();
        return selection;
    }

    Block block = builder.BuildSelect(query.selects.front(), query.orderBy);
    selection.columns = Told(block.items);
    selection.tables = builder.Tables();
    selection.reads = builder.Reads();
    std::vector<QByteArray> items;
    for (const Column& item : block.items)
        items.push_back(block.distinct ? Collated(item.value) : item.value.sql);
    selection.keyed = IsKeyed(block);
    if (!selection.keyed) {
        selection.rows = block.Text(items);
        return selection;
    }

    // Determined sources are listed too, since the source number of a column counts all sources of
    // the level.
    for (const StoredSource& source : block.level.sources)
        selection.sources.push_back({source.table, source.key, !source.determinedBy.isEmpty()});
    selection.updatable = !block.level.subselects;
    selection.sortedByKey = block.order.empty();
    // The reader of the keys sorts them itself, which is faster. So SQLite can read them from the
    // smallest index and need not read the whole table.
    const std::vector<QByteArray> keys = RememberedKeys(block);
    // With an ORDER BY, the keys come in that order; with neither order nor TOP, they stay
    // unsorted. TOP without an order has to wait until the sorting below is set.
    if (!selection.sortedByKey || !block.top)
        selection.keys = block.Text(keys);
    // Sorts by the first remembered key, ascending, so at least one source must not be determined.
    // `sortedByKey` had to be read before this.
    if (selection.sortedByKey)
        block.order = {{keys.front(), false}};
    // Still empty only for TOP without an order. TOP 10 from one table then takes the ten lowest
    // keys, the same as in `rows`.
    if (selection.keys.isEmpty())
        selection.keys = block.Text(keys);
    selection.rows = block.Text(items);
    for (const StoredSource& source : block.level.sources)
        items.push_back(source.KeyText());
    selection.row = "SELECT " + Listed(items) + " FROM " + FromKeys(builder, block);
    return selection;
}

// Reads only the first select and dereferences its `from`, so the query must be a single SELECT
// with a FROM.
QByteArray Translator::TranslateSearch(const Query& query, const Expression& condition,
                                       int firstLiteral) const {
    Builder builder(m_schema, m_literals);
    Block block = builder.BuildSelect(query.selects.front(), {});
    const std::vector<Place> places = {{QString(), block.items}};
    Scope scope{&places};
    // Has to follow BuildSelect, so that the query's literals keep their own numbers and only the
    // condition's start here.
    builder.SetFirstLiteral(firstLiteral);
    // The query's own conditions are left out, since a row that no longer matches them stays in the
    // list.
    std::vector<QByteArray> conditions = block.from->joins;
    conditions.push_back(Truth(builder.Write(condition, scope)));
    block.where = Balanced(conditions, " AND ");
    // TOP would now count matches instead of limiting the rows that are searched. Without it, keys
    // may come back that the query itself doesn't list.
    block.order.clear();
    block.top.reset();
    return block.Text(RememberedKeys(block));
}

Change Translator::Translate(const Insert& insert) const {
    Builder builder(m_schema, m_literals);
    Level level;
    const From into = builder.BuildFrom(Named(insert.table, {}), nullptr, level);
    std::vector<QString> fields = insert.fields;
    if (fields.empty()) {
        for (const Column& column : into.places.front().columns)
            fields.push_back(column.name);
    }
    const Target target = FindTarget(m_schema, into, level, fields);

    Change change;
    change.insert = true;
    change.table = target.table->name;
    change.counter = std::any_of(target.table->columns.begin(), target.table->columns.end(),
                                 [](const SchemaColumn& column) { return column.counter; });
    std::vector<QByteArray> names;
    for (const SchemaColumn* column : target.columns)
        names.push_back(QuotedName(column->name));
    // A key is drawn only if the statement doesn't set a counter itself. Its name goes last here
    // and its value last below, since the two lists match by position.
    const bool drawsKey = m_schema.DrawsKeys(*target.table) &&
                          std::ranges::none_of(target.columns, &SchemaColumn::counter);
    if (drawsKey)
        names.push_back(QuotedName(target.table->key));
    change.sql = "INSERT INTO " + QuotedName(change.table) + " (" + Listed(names) + ") ";

    std::vector<Typed> values;
    QByteArray from;
    if (insert.query) {
        // `Outside` hands the order back separately, and it is written on the outer SELECT that
        // feeds the insert.
        const Derived derived = builder.BuildDerived(*insert.query, nullptr, Ordered::Outside);
        for (const Column& column : derived.columns)
            values.push_back(column.value);
        from = " FROM (" + derived.text + ") WHERE 1";
        for (const Order& order : derived.order)
            from += (&order == &derived.order.front() ? " ORDER BY " : ", ") + order.key +
                    (order.descending ? " DESC" : "");
    } else {
        const std::vector<Place> nowhere;
        Scope scope{&nowhere};
        for (const Expression& value : insert.values)
            values.push_back(builder.Write(value, scope));
    }
    // Must precede the loop, which indexes the columns by value number. A drawn key is not
    // counted: it joins the values later.
    if (values.size() != target.columns.size())
        throw DbError::Syntax(u"полей названо %1, а значений дано %2"_s.arg(
            QString::number(target.columns.size()), QString::number(values.size())));
    std::vector<QByteArray> stored;
    for (size_t i = 0; i < values.size(); ++i)
        stored.push_back(Stored(values[i], *target.columns[i], change));
    if (drawsKey)
        stored.push_back("jet_new_key(" + QuotedText(change.table) + ')');
    change.sql +=
        insert.query ? "SELECT " + Listed(stored) + from : "VALUES (" + Listed(stored) + ')';
    return change;
}

Change Translator::Translate(const Update& update) const {
    Builder builder(m_schema, m_literals);
    Level level;
    From from = builder.BuildFrom(Named(update.table, update.alias), nullptr, level);
    std::vector<QString> fields;
    bool subselects = false;
    for (const auto& [field, value] : update.assignments) {
        fields.push_back(field);
        subselects = subselects || HasSubselect(value);
    }
    const Target target = FindTarget(m_schema, from, level, fields);

    Change change;
    change.table = target.table->name;
    for (const SchemaColumn* column : target.columns)
        change.fields += column->name;
    Scope scope{&from.places};
    std::vector<QByteArray> values;
    for (size_t i = 0; i < fields.size(); ++i)
        values.push_back(
            Stored(builder.Write(update.assignments[i].second, scope), *target.columns[i], change));
    // Conditions that BuildFrom found in the source apply besides WHERE, so rows outside them stay
    // unchanged.
    std::vector<QByteArray> conditions = from.conditions;
    if (update.where)
        conditions.push_back(Truth(builder.Write(*update.where, scope)));
    const QByteArray where =
        conditions.empty() ? QByteArray() : " WHERE " + Balanced(conditions, " AND ");

    const StoredSource& source = level.sources[target.source];
    std::vector<QByteArray> assignments;
    const bool plain = m_schema.FindTable(update.table) && !subselects;
    // Without a key there is nothing to join the new values by, so such a source is changed
    // directly too.
    if (plain || source.key.isEmpty()) {
        for (size_t i = 0; i < values.size(); ++i)
            assignments.push_back(QuotedName(target.columns[i]->name) + " = " + values[i]);
        change.sql = "UPDATE " + from.head + " SET " + Listed(assignments) + where;
        return change;
    }
    // All new values are calculated before the first row changes, so that a sub-select which reads
    // the same table sees its old values.
    QByteArray selected = source.KeyText() + " AS k";
    for (size_t i = 0; i < values.size(); ++i) {
        // For two fields the inner SELECT yields k, v0 and v1, and SET reads new.v0 and new.v1 for
        // the row whose key equals new.k.
        const QByteArray name = 'v' + QByteArray::number(qint64(i));
        selected += ", " + values[i] + " AS " + name;
        assignments.push_back(QuotedName(target.columns[i]->name) + " = new." + name);
    }
    change.sql = "UPDATE " + QuotedName(change.table) + " AS old SET " + Listed(assignments) +
                 " FROM (SELECT " + selected + " FROM " + from.Text() + where +
                 ") AS new WHERE old." + QuotedName(source.key) + " = new.k";
    return change;
}

Change Translator::Translate(const Delete& del) const {
    Builder builder(m_schema, m_literals);
    Level level;
    From from = builder.BuildFrom(Named(del.table, del.alias), nullptr, level);
    // With exactly one stored source, each row found is a row of that table. A join would leave
    // open which table loses its row.
    if (level.derived || level.sources.size() != 1)
        throw DbError::ReadOnly(u"Удалять можно только из запроса по одной таблице."_s);
    const StoredSource& source = level.sources.front();

    Change change;
    change.table = source.table;
    Scope scope{&from.places};
    // The source's own conditions limit the rows as in UPDATE. If there are none and WHERE is
    // missing, the whole table is emptied.
    std::vector<QByteArray> conditions = from.conditions;
    if (del.where)
        conditions.push_back(Truth(builder.Write(*del.where, scope)));
    change.sql = "DELETE FROM " + from.head;
    if (!conditions.empty())
        change.sql += " WHERE " + Balanced(conditions, " AND ");
    return change;
}

}  // namespace Jet
