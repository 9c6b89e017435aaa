/*
 * Turns a parsed query into the text of a SQLite SELECT, together with the description of its
 * columns and sort keys. BuildDerived handles a query with one SELECT itself and hands a longer
 * one to BuildUnion. Both get a Block for each SELECT from BuildSelect, which resolves the FROM
 * first, because items, conditions and sort keys look names up in its places. A Scope carries
 * those places, the output columns and the list of columns that must be checked against GROUP BY.
 * Block::Text joins the clauses last.
 */
#include "data/dberror.h"
#include "data/jet/builder.h"
#include "util/values/compare.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace Jet {

namespace {

using Kind = Expression::Kind;

QByteArray Joined(const std::vector<QByteArray>& parts) {
    QByteArray joined;
    for (const QByteArray& part : parts)
        joined += (joined.isEmpty() ? "" : ", ") + part;
    return joined;
}

QByteArray OrderText(const std::vector<Order>& order) {
    std::vector<QByteArray> keys;
    // Behind a calculated key, an index can't help with sorting. But SQLite would still use one for
    // a plain column there and read the whole table through it. The plus sign prevents that.
    bool isMade = false;
    for (const Order& item : order) {
        // The flag changes only after the key is written, so the first calculated key has no plus
        // itself: jet_key(a) and b descending give "jet_key(a), +b DESC".
        keys.push_back((isMade ? "+" : "") + item.key + (item.descending ? " DESC" : ""));
        isMade = isMade || item.key.startsWith("jet_key(");
    }
    return keys.empty() ? QByteArray() : " ORDER BY " + Joined(keys);
}

bool IsTaken(const std::vector<Column>& items, const QString& name) {
    return std::any_of(items.begin(), items.end(),
                       [&](const Column& item) { return Values::SameText(item.name, name); });
}

/// Returns the name of an output column. A repeated name becomes "table.field", and a missing one
/// Expr1000, Expr1001, ...
QString OutputName(const std::vector<Column>& items, const QString& name, const QString& place,
                   int& unnamed) {
    // With the items a.ID, b.ID and b.ID again, the names are ID, b.ID and Expr1000, since the
    // third finds both of its forms taken.
    if (!name.isEmpty() && !IsTaken(items, name))
        return name;
    const QString longName = place + u'.' + name;
    if (!name.isEmpty() && !place.isEmpty() && !IsTaken(items, longName))
        return longName;
    QString expr;
    // The caller keeps the counter for the whole list, so numbers go on rising. The loop also
    // steps over an ExprNNNN that an earlier item has as its alias.
    do {
        expr = u"Expr%1"_s.arg(1000 + unnamed++);
    } while (IsTaken(items, expr));
    return expr;
}

/// Returns the value in the form in which the query returns it.
Typed AsItem(Typed value) {
    // The conversion reads the value with its flags, so it has to come before they are reset.
    value.sql = Converted(value, value.type);
    value.truth = false;
    value.constant = false;
    value.literal = -1;
    if (value.type == Ado::Unknown) {
        value.type = Ado::VarWChar;
        value.size = SizeOf(value.type);
    }
    return value;
}

/// Returns a column of a sub-select as the outer query uses it.
Column Outside(const Column& item, const QByteArray& name) {
    // The name, type and size stay as they are. The SQL text becomes the alias from the
    // sub-select, and what ties the value to a table inside it is reset, because the outer query
    // can't reach that table.
    Column column = item;
    column.value.sql = name;
    column.value.nullWith.clear();
    column.value.direct = true;
    column.value.indexed = false;
    column.value.counter = false;
    column.value.source = -1;
    return column;
}

// Reads a sort key such as the 2 in ORDER BY 2 as the index 1. Only an int literal counts as a
// position, and any other expression gives an empty result. With two items, 0 and 3 throw.
std::optional<int> ItemNumber(const Expression& expression, size_t items) {
    if (expression.kind != Kind::Literal || expression.value.typeId() != QMetaType::Int)
        return {};
    const int number = expression.value.toInt();
    if (number < 1 || size_t(number) > items)
        throw DbError::Syntax(u"ORDER BY %1: в запросе %2 полей"_s.arg(QString::number(number),
                                                                       QString::number(items)));
    return number - 1;
}

}  // namespace

// The clauses behind FROM are written first, because TextFor is given all the rest of the
// statement before it returns the text of the FROM.
QByteArray Block::Text(const std::vector<QByteArray>& selected) const {
    const QByteArray select = (distinct ? "SELECT DISTINCT " : "SELECT ") + Joined(selected);
    QByteArray text;
    if (!where.isEmpty())
        text += " WHERE " + where;
    if (!groupBy.empty())
        text += " GROUP BY " + Joined(groupBy);
    if (!having.isEmpty())
        text += " HAVING " + having;
    text += OrderText(order);
    // The test is for a given TOP and not for its value, so TOP 0 still writes LIMIT 0.
    if (top)
        text += " LIMIT " + QByteArray::number(*top);
    return select + (from ? " FROM " + from->TextFor(select + text) : QByteArray()) + text;
}

Block Builder::BuildSelect(const Select& select, const std::vector<SortItem>& orderBy,
                           Scope* outer) {
    Block block;
    // The scope keeps a pointer to its places. A SELECT without FROM points to this empty list,
    // which is static so that it outlives the call.
    static const std::vector<Place> nowhere;
    if (select.from)
        block.from = BuildFrom(*select.from, outer, block.level);

    std::vector<Column> loose;
    Scope scope{block.from ? &block.from->places : &nowhere, outer, &select};
    scope.loose = &loose;
    block.items = BuildItems(select, scope);
    // From here on, ORDER BY can find the output columns by number or by name.
    scope.outputs = block.items;
    block.distinct = select.distinct;
    block.top = select.top;
    // GROUP BY, HAVING or a total in one of the items makes the query an aggregate one, in which
    // RequireGrouped checks the collected columns.
    block.aggregate = !select.groupBy.empty() || select.having;
    for (const SelectItem& item : select.items)
        block.aggregate = block.aggregate || HasTotal(item.expression);

    // Columns in WHERE and GROUP BY need not be grouped, so they are not collected. Collecting
    // resumes for HAVING and ORDER BY.
    scope.loose = nullptr;
    // The FROM can bring conditions of its own. They are joined with the WHERE by AND, so they
    // apply even when the statement has no WHERE.
    std::vector<QByteArray> conditions =
        block.from ? block.from->conditions : std::vector<QByteArray>();
    if (select.where) {
        if (HasTotal(*select.where))
            throw DbError::Syntax(u"итоговая функция стоит в условии WHERE"_s);
        conditions.push_back(Truth(Write(*select.where, scope)));
    }
    if (!conditions.empty())
        block.where = Balanced(conditions, " AND ");
    for (const Expression& expression : select.groupBy)
        block.groupBy.push_back(Collated(Write(expression, scope)));

    scope.loose = &loose;
    if (select.having)
        block.having = Truth(Write(*select.having, scope));
    block.order = BuildOrder(orderBy, scope);
    // This check has to wait until HAVING and ORDER BY are written, since both still add to the
    // list. Without an ORDER BY, a plain query takes over the order of its FROM. DISTINCT doesn't,
    // as those keys need not be among its columns.
    if (block.aggregate)
        RequireGrouped(loose, block.groupBy);
    else if (orderBy.empty() && block.from && !block.distinct)
        block.order = block.from->order;
    return block;
}

std::vector<Column> Builder::BuildItems(const Select& select, Scope& scope) {
    std::vector<Column> items;
    // Places are remembered by address, so a table that occurs twice under two aliases counts as
    // two.
    std::vector<const Place*> shown;
    int unnamed = 0;
    for (const SelectItem& item : select.items) {
        const Expression& expression = item.expression;
        if (expression.kind != Kind::Star) {
            const Typed value = AsItem(Write(expression, scope));
            const QString& name = item.alias.isEmpty() ? value.name : item.alias;
            items.push_back({OutputName(items, name, value.place, unnamed), value});
            // Updated after each item, so that the scope already has the earlier columns when the
            // next item is written.
            scope.outputs = items;
            continue;
        }
        bool found = false;
        for (const Place& place : *scope.places) {
            const bool asked = expression.qualifier.isEmpty() ||
                               Values::SameText(place.name, expression.qualifier);
            // Set even for a place that was shown before. Otherwise a second T.* would be reported
            // as an unknown table.
            found = found || asked;
            // With "T.*, *", the fields of T appear only once.
            if (!asked || std::find(shown.begin(), shown.end(), &place) != shown.end())
                continue;
            shown.push_back(&place);
            for (const Column& column : place.columns) {
                items.push_back(
                    {OutputName(items, column.name, place.name, unnamed), AsItem(column.value)});
                // A star counts as naming each field, so SELECT * with a GROUP BY needs all of the
                // fields among its keys.
                if (scope.loose)
                    scope.loose->push_back(column);
            }
        }
        if (!found)
            throw expression.qualifier.isEmpty()
                ? DbError::Syntax(u"знак * стоит в запросе без таблицы"_s)
                : DbError::NoTable(expression.qualifier);
        scope.outputs = items;
    }
    return items;
}

// With SELECT Price * 2 AS Price, ORDER BY Price sorts by the doubled value, while ORDER BY
// T.Price sorts by the field.
std::vector<Order> Builder::BuildOrder(const std::vector<SortItem>& orderBy, Scope& scope) {
    std::vector<Order> order;
    for (const SortItem& item : orderBy) {
        const Expression& expression = item.expression;
        if (const auto number = ItemNumber(expression, scope.outputs.size())) {
            order.push_back({SortKey(scope.outputs[*number].value), item.descending});
            continue;
        }
        // A name refers to a column of the result first, and only then to a field of a table.
        const auto shown =
            expression.kind == Kind::Column && expression.qualifier.isEmpty()
                ? std::find_if(scope.outputs.begin(), scope.outputs.end(),
                               [&](const Column& output) {
                                   return Values::SameText(output.name, expression.name);
                               })
                : scope.outputs.end();
        order.push_back(
            {SortKey(shown != scope.outputs.end() ? shown->value : Write(expression, scope)),
             item.descending});
    }
    return order;
}

// Compares SQL text: a column passes if its text occurs in that of a key, which also covers a key
// that wraps the column, such as its collated form. Without GROUP BY there are no keys, so SELECT
// Name, COUNT(*) throws.
void Builder::RequireGrouped(const std::vector<Column>& loose,
                             const std::vector<QByteArray>& groupBy) {
    for (const Column& column : loose) {
        const bool grouped = std::any_of(
            groupBy.begin(), groupBy.end(),
            [&](const QByteArray& expression) { return expression.contains(column.value.sql); });
        if (!grouped)
            throw DbError::Syntax(
                u"поле '%1' не входит ни в GROUP BY, ни в итоговую функцию"_s.arg(column.name));
    }
}

// The columns are named c0, c1, ... in the text. With Ordered::Inside, the ORDER BY stays in the
// text. With Ordered::Outside, the keys become the columns o0, o1, ... and derived.order tells the
// outer query to sort by them. Otherwise the order is dropped.
Derived Builder::BuildDerived(const Query& query, Scope* outer, Ordered ordered) {
    if (query.selects.size() > 1)
        return BuildUnion(query, outer, ordered);
    const Select& select = query.selects.front();
    Block block = BuildSelect(select, query.orderBy, outer);
    Derived derived;
    std::vector<QByteArray> selected;
    for (const Column& item : block.items) {
        const QByteArray name = 'c' + QByteArray::number(qint64(selected.size()));
        // DISTINCT compares the selected values themselves, so the collation has to be part of
        // them.
        selected.push_back((block.distinct ? Collated(item.value) : item.value.sql) + " AS " +
                           name);
        derived.columns.push_back(Outside(item, name));
    }
    // An additional column would change which rows DISTINCT returns.
    if (!block.distinct && ordered == Ordered::Outside) {
        for (const Order& order : block.order) {
            const QByteArray name = 'o' + QByteArray::number(qint64(derived.order.size()));
            selected.push_back(order.key + " AS " + name);
            derived.order.push_back({name, order.descending});
        }
    }
    // With TOP, the order decides which rows are returned, so it stays in any case. The keys were
    // copied above, before they are cleared here.
    if (!block.top && ordered != Ordered::Inside)
        block.order.clear();
    derived.text = block.Text(selected);
    return derived;
}

Derived Builder::BuildUnion(const Query& query, Scope* outer, Ordered ordered) {
    std::vector<Block> blocks;
    // The members get no sort keys, because the ORDER BY of a union applies to its whole result.
    for (const Select& select : query.selects)
        blocks.push_back(BuildSelect(select, {}, outer));
    const size_t width = blocks.front().items.size();

    Derived derived;
    std::vector<int> types;
    for (size_t i = 0; i < width; ++i) {
        std::vector<Typed> values;
        for (const Block& block : blocks) {
            // The first SELECT sets the width. A wider member fails here just as a narrower one
            // does, before its items are read.
            if (block.items.size() != width)
                throw DbError::Syntax(u"запросы в UNION дают разное число полей"_s);
            values.push_back(block.items[i].value);
        }
        types.push_back(CommonType(values));
        // Names come from the first SELECT. Its size holds only as long as the common type is its
        // own type, and is otherwise replaced by the size of the common type.
        Column column = Outside(blocks.front().items[i], 'c' + QByteArray::number(qint64(i)));
        if (column.value.type != types.back())
            column.value.size = SizeOf(types.back());
        column.value.type = types.back();
        derived.columns.push_back(column);
    }

    for (size_t b = 0; b < blocks.size(); ++b) {
        std::vector<QByteArray> selected;
        for (size_t i = 0; i < width; ++i) {
            const QByteArray value = Converted(blocks[b].items[i].value, types[i]);
            selected.push_back((Ado::IsText(types[i]) ? value + " COLLATE RUSSIAN" : value) +
                               " AS c" + QByteArray::number(qint64(i)));
        }
        // Element b - 1 describes the joint in front of SELECT b, so the first SELECT has none.
        if (b)
            derived.text += query.unionAll[b - 1] ? " UNION ALL " : " UNION ";
        // SQLite accepts ORDER BY and LIMIT only behind the last SELECT of a union. A member with
        // TOP needs both, so it is wrapped in a SELECT of its own below, and the others lose their
        // order.
        if (!blocks[b].top)
            blocks[b].order.clear();
        derived.text += blocks[b].top ? "SELECT * FROM (" + blocks[b].Text(selected) + ')'
                                      : blocks[b].Text(selected);
    }

    // The sort keys can refer only to the columns of the union, which form one place without a
    // name, and to the outer query.
    const std::vector<Place> places = {{QString(), derived.columns}};
    Scope scope{&places, outer};
    scope.outputs = derived.columns;
    const std::vector<Order> order = BuildOrder(query.orderBy, scope);
    // The keys are built before this test, so a wrong ORDER BY is reported even when the order
    // isn't used.
    if (order.empty() || ordered == Ordered::Never)
        return derived;
    // SQLite sorts a union directly only by its result columns. The outer SELECT makes calculated
    // keys possible too.
    if (ordered == Ordered::Inside) {
        derived.text = "SELECT * FROM (" + derived.text + ')' + OrderText(order);
        return derived;
    }
    // Gives a text such as SELECT *, c0 AS o0 FROM (...), where the real key stands in place of
    // c0.
    QByteArray keys;
    for (const Order& item : order) {
        const QByteArray name = 'o' + QByteArray::number(qint64(derived.order.size()));
        keys += ", " + item.key + " AS " + name;
        derived.order.push_back({name, item.descending});
    }
    derived.text = "SELECT *" + keys + " FROM (" + derived.text + ')';
    return derived;
}

}  // namespace Jet
