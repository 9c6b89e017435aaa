/*
 * Rewrites the SELECT of a view as text: puts it on one line, takes out a field with what depends
 * on it, or exchanges the formula of one column. For a removal, a Removal object first learns
 * which joined tables go and then, from the select list, which columns go. The decisions on groups
 * and order use both lists, so the select list must be handled before them. When there is nothing
 * to remove or exchange, the text comes back as it was.
 */
#include "sql/text/viewtext.h"

#include "sql/text/fieldscope.h"
#include "sql/text/rewriting.h"
#include "sql/text/selectlist.h"
#include "util/values/compare.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// Finds everything in a view that has to be removed together with a field: columns that are
/// calculated from it and, for a foreign key, the fields of the table that it joins.
class Removal {
public:
    Removal(const std::vector<JoinedTable>& tables, const FieldsOfTable& fieldsOf,
            const QString& table, const QString& field)
        : m_scope(tables, fieldsOf), m_table(table), m_field(field) {
        // Touches already reads m_joined while this loop fills it, so a table joined through one
        // that goes is found too, if it comes later in the list. Removing Orders.CustomerID takes
        // Customers, and then Cities if its ON uses Customers.CityID.
        for (const JoinedTable& joined : tables)
            if (Touches(joined.on))
                m_joined += joined.Qualifier();
    }

    bool Touches(const QString& text) const {
        return std::ranges::any_of(m_scope.FindUses(SqlText(text)),
                                   [this](const FieldUse& use) { return Goes(use); });
    }

    /// Returns the tables that are joined by the field, as the view calls them.
    const QStringList& Joined() const { return m_joined; }

    std::vector<SelectItem> Keep(const std::vector<SelectItem>& items) {
        std::vector<SelectItem> kept;
        for (const SelectItem& item : items) {
            // Without a table, an item of the field's name goes whatever its expression is. An
            // empty rest means that the item is dropped, and its alias is noted for Goes.
            const bool isField = m_table.isEmpty() && Values::SameText(item.ColumnName(), m_field);
            const QString rest = isField ? QString() : Cut(item.expression);
            if (!rest.isEmpty())
                kept.push_back({.expression = rest, .alias = item.alias});
            else if (!item.alias.isEmpty())
                m_columns += item.alias;
        }
        // A removed alias can be used by an item before it, which takes another pass. With "x + 1
        // AS y, a AS x", removing a drops x in the first pass and y in the second. Each further
        // pass has fewer items, so this ends.
        return kept.size() == items.size() ? kept : Keep(kept);
    }

    QString KeepOrder(const QString& orderBy) const {
        QStringList kept;
        // A level that uses the field is dropped whole, even a "&" text that Cut would only
        // shorten.
        for (const SelectItem& level : SplitSelectItems(orderBy))
            if (!Touches(level.expression))
                kept += level.expression;
        return kept.join(u", "_s);
    }

private:
    bool Goes(const FieldUse& use) const {
        // A name without an owner can still be the alias of a removed column.
        if (!use.owner)
            return use.qualifier.isEmpty() && m_columns.contains(use.field, Qt::CaseInsensitive);
        // An inner use is exempt from the test for joined tables, but not from the comparison of
        // table and field.
        return (!use.isInner && m_joined.contains(use.owner->Qualifier())) ||
               (Values::SameText(use.owner->table, m_table) &&
                Values::SameText(use.field, m_field));
    }

    /// Removes the field from a text such as "a & field & b". Returns an empty text for any other
    /// expression that uses the field.
    QString Cut(const QString& expression) const {
        const SqlText text(expression);
        std::vector<SqlText::Replacement> removed;
        for (const FieldUse& use : m_scope.FindUses(text)) {
            if (!Goes(use))
                continue;
            // The "&" before the name goes along with it. In "a & b & c", b is token 2, so tokens
            // 1 and 2 are removed and "a & c" is left. A name at the start, or beside another
            // operator as in "a & b * 2", makes the whole result empty.
            const auto [begin, end] = use.range;
            const bool endsHere = end == text.Size() - 1 || text.IsSymbol(end, u")");
            if (begin == 0 || !text.IsSymbol(begin - 1, u"&") ||
                (!endsHere && !text.IsSymbol(end, u"&")))
                return {};
            removed.push_back({.range = {begin - 1, end}});
        }
        return text.Replaced(std::move(removed));
    }

    FieldScope m_scope;
    QString m_table;
    QString m_field;
    QStringList m_joined;
    QStringList m_columns;  ///< columns of the view that were removed
};

QString JoinItems(const std::vector<SelectItem>& items) {
    QStringList texts;
    for (const SelectItem& item : items)
        texts += item.ToText();
    return texts.join(u", "_s);
}

/// Replaces column numbers in an order by the columns, since the numbers change when a column is
/// removed.
QString WithoutColumnNumbers(const QString& orderBy, const std::vector<SelectItem>& items) {
    const SqlText text(orderBy);
    std::vector<SqlText::Replacement> replacements;
    for (const TokenRange& level : text.SplitAtCommas({0, text.Size() - 1})) {
        // Numbers count from 1, and toUInt gives 0 for anything else, so names are passed over.
        // With the columns a and b + c, "2 DESC" becomes "b + c DESC", since only the first token
        // is replaced. A "*" offers no single expression to insert.
        const TokenRange first{level.begin, level.begin + 1};
        const size_t number = text.Written(first).toUInt();
        if (number >= 1 && number <= items.size() && !items[number - 1].expression.endsWith(u'*'))
            replacements.push_back({first, items[number - 1].expression});
    }
    return text.Replaced(std::move(replacements));
}

/// Returns "a" for "(a)".
QString WithoutOuterBrackets(const QString& expression) {
    const SqlText text(expression);
    // OneLine also evens out blanks and the brackets round names, so two spellings of one formula
    // compare as equal.
    return text.OneLine(text.All());
}

}  // namespace

QString NormalizeViewSql(const QString& sql) {
    const SqlText text(sql);
    return text.OneLine(text.All(), SqlText::Names::AsWritten);
}

QString RemoveFieldFromSelect(const QString& sql, const QString& table, const QString& field,
                              const FieldsOfTable& fieldsOf) {
    SelectClauses select = SplitSelectClauses(sql);
    Removal removal(GetJoinedTables(sql), fieldsOf, table, field);
    const std::vector<SelectItem> items = SplitSelectItems(select.selectList);
    const std::vector<SelectItem> kept = removal.Keep(items);
    // The count alone doesn't tell: a "&" text can be shortened without losing its column, and
    // other clauses can use the field too.
    if (kept.size() == items.size() && !removal.Touches(sql))
        return sql;
    if (kept.empty())
        return {};
    // The numbers refer to the list before the removal, so this needs items and not kept.
    select.orderBy = WithoutColumnNumbers(select.orderBy, items);
    select.selectList = JoinItems(kept);
    select.groupBy = JoinItems(removal.Keep(SplitSelectItems(select.groupBy)));
    // The order of a TOP decides which rows are found, so all its fields must stay.
    if (!select.quantifier.contains(u"TOP", Qt::CaseInsensitive))
        select.orderBy = removal.KeepOrder(select.orderBy);
    select.from = RemoveLeftJoins(select.from, removal.Joined());
    // Comes last, because the need for a join depends on what the other clauses still use.
    select.from = RemoveUnusedJoins(select, fieldsOf);
    return select.ToText();
}

QString ReplaceFormulaInSelect(const QString& sql, const QString& column,
                               const QString& oldExpression, const QString& newExpression) {
    SelectClauses select = SplitSelectClauses(sql);
    std::vector<SelectItem> items = SplitSelectItems(select.selectList);
    // The old formula must match as well as the alias, so a column that has got another formula in
    // the meantime isn't overwritten.
    const auto item = std::ranges::find_if(items, [&](const SelectItem& each) {
        return Values::SameText(each.alias, column) &&
               Values::SameText(WithoutOuterBrackets(each.expression),
                                WithoutOuterBrackets(oldExpression));
    });
    if (item == items.end())
        return sql;
    const bool hasBrackets = item->expression != WithoutOuterBrackets(item->expression);
    // The new formula loses its own outer brackets first, so that they can't be doubled below.
    item->expression = WithoutOuterBrackets(newExpression);
    if (hasBrackets)
        item->expression = u'(' + item->expression + u')';
    select.selectList = JoinItems(items);
    return select.ToText();
}
