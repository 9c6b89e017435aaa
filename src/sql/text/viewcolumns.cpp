/*
 * Adds one column to the SELECT of a view by cutting the text into clauses and items and writing
 * it out again. New columns all go through WithColumn, whether they are calculated, belong to a
 * table that is present or come from another one. For a field of another table, the key is first
 * written with its table and then compared with the existing joins; only without a match does the
 * FROM grow by a LEFT JOIN. No state is kept between calls.
 */
#include "sql/text/viewcolumns.h"

#include "sql/text/fieldscope.h"
#include "sql/text/rewriting.h"
#include "sql/text/sqlname.h"
#include "util/values/compare.h"

#include <algorithm>

using namespace Qt::StringLiterals;
using Values::SameText;

namespace {

QString Qualified(const QString& qualifier, const QString& field) {
    return ToSqlName(qualifier) + u'.' + ToSqlName(field);
}

/// Adds the table to each unqualified name that would become ambiguous when `other` is joined.
QString WithoutAmbiguity(const QString& select, const QString& other,
                         const FieldsOfTable& fieldsOf) {
    // Names are looked up in the whole statement, so those in a WHERE or ORDER BY are qualified
    // too. When Customers is to join Orders and both have ID, a bare ID becomes Orders.ID. A name
    // that Customers lacks stays as written.
    const std::vector<JoinedTable> tables = GetJoinedTables(select);
    const QStringList otherFields = fieldsOf(other);
    const SqlText text(select);
    const ClauseRanges clauses = FindClauses(text);
    QStringList stars;
    for (const JoinedTable& table : tables)
        stars += ToSqlName(table.Qualifier()) + u".*"_s;

    std::vector<SqlText::Replacement> replacements;
    const std::vector<TokenRange> items = text.SplitAtCommas(clauses.select);
    for (const FieldUse& use : FieldScope(tables, fieldsOf).FindUses(text)) {
        if (use.qualifier.isEmpty() && use.owner &&
            otherFields.contains(use.field, Qt::CaseInsensitive))
            replacements.push_back({use.range, Qualified(use.owner->Qualifier(), use.field)});
    }
    // A bare "*" would also take in the fields of the table that is joined later, so it becomes
    // one "table.*" for each present table. The "." before the star tells that an item has its
    // table already.
    for (const TokenRange& item : items)
        if (text.IsSymbol(item.end - 1, u"*") && !text.IsSymbol(item.end - 2, u"."))
            replacements.push_back({{item.end - 1, item.end}, stars.join(u", ")});
    return text.Replaced(std::move(replacements));
}

/// Returns the left side of the join condition: the foreign key with its table, or the expression
/// that the view gives this name.
QString KeyExpression(const QString& select, const QString& foreignKey,
                      const FieldsOfTable& fieldsOf) {
    const std::vector<JoinedTable> tables = GetJoinedTables(select);
    const FieldScope scope(tables, fieldsOf);
    // A key that the view calculates or renames must be joined by its expression, since an ON
    // can't use an alias of the select list.
    QString expression = GetViewFieldExpression(foreignKey, select);
    if (expression.isEmpty())
        expression = ToSqlName(foreignKey);
    const SqlText text(expression);
    std::vector<SqlText::Replacement> replacements;
    // Writing the table before every name with a known owner gives the key one spelling, which
    // FindJoin needs to compare it as text.
    for (const FieldUse& use : scope.FindUses(text))
        if (use.owner)
            replacements.push_back({use.range, Qualified(use.owner->Qualifier(), use.field)});
    return text.Replaced(std::move(replacements));
}

/// Returns the name under which the SELECT has joined the other table by these keys, or an empty
/// text.
QString FindJoin(const std::vector<JoinedTable>& tables, const ViewFieldSource& source,
                 const QString& key) {
    for (const JoinedTable& table : tables) {
        if (!SameText(table.table, source.otherTable))
            continue;
        const QString otherKey = Qualified(table.Qualifier(), source.otherTableKey);
        const SqlText condition(table.on);
        const QString on = condition.OneLine(condition.All());
        // The first test matches a key that already is the joined table's own key. Otherwise the
        // whole ON must be this one equation, in either order. A condition with a further AND part
        // doesn't match.
        if (SameText(key, otherKey) || SameText(on, key + u" = "_s + otherKey) ||
            SameText(on, otherKey + u" = "_s + key))
            return table.Qualifier();
    }
    return {};
}

}  // namespace

SelectItem FormulaColumn(const QString& field, const QString& formula) {
    const SqlText text(formula);
    // All() drops a final ";" and outer brackets, so "a+b;" and "(a+b)" both become "(a+b)".
    return {u'(' + text.Written(text.All()) + u')', field};
}

QString WithColumn(const QString& select, const SelectItem& column) {
    SelectClauses clauses = SplitSelectClauses(select);
    QStringList texts;
    bool isReplaced = false;
    for (const SelectItem& item : SplitSelectItems(clauses.selectList)) {
        // A column without an alias replaces nothing and goes to the end. A replaced column keeps
        // its place in the list.
        const bool isSame = !column.alias.isEmpty() && SameText(item.alias, column.alias);
        texts += (isSame ? column : item).ToText();
        isReplaced |= isSame;
    }
    if (!isReplaced)
        texts += column.ToText();
    clauses.selectList = texts.join(u", ");
    return clauses.ToText();
}

QString WithTableField(const QString& select, const QString& table, const QString& field,
                       const FieldsOfTable& fieldsOf) {
    const std::vector<SelectItem> columns = SplitSelectList(select, fieldsOf);
    if (columns.empty() || std::ranges::any_of(columns, [&](const SelectItem& column) {
            return SameText(column.ColumnName(), field);
        }))
        return select;
    const std::vector<JoinedTable> tables = GetJoinedTables(select);
    const auto own = std::ranges::find_if(
        tables, [&](const JoinedTable& each) { return SameText(each.table, table); });
    // A table that the SELECT doesn't contain leaves the field unqualified, as does a SELECT of a
    // single table.
    const bool needsTable = tables.size() > 1 && own != tables.end();
    return WithColumn(select, {needsTable ? Qualified(own->Qualifier(), field) : ToSqlName(field)});
}

QString WithJoinedField(const QString& select, const ViewFieldSource& source, const QString& column,
                        const FieldsOfTable& fieldsOf) {
    const std::vector<JoinedTable> tables = GetJoinedTables(select);
    const QString key = KeyExpression(select, source.foreignKey, fieldsOf);
    if (const QString joined = FindJoin(tables, source, key); !joined.isEmpty())
        return WithColumn(select, {Qualified(joined, source.otherTableField), column});

    // The table can be present through another key, for example when an order has two links to
    // Customers. Without an alias, both would then have the same name.
    const bool needsAlias = std::ranges::any_of(
        tables, [&](const JoinedTable& each) { return SameText(each.table, source.otherTable); });
    const QString qualifier = needsAlias ? GetFreeTableAlias(select) : source.otherTable;
    SelectClauses clauses =
        SplitSelectClauses(WithoutAmbiguity(select, source.otherTable, fieldsOf));
    // Jet wants nested joins in brackets: "(A LEFT JOIN B ON …) LEFT JOIN C ON …". All() first
    // removes outer brackets, so they are not doubled.
    if (const SqlText from(clauses.from); tables.size() > 1)
        clauses.from = u'(' + from.Written(from.All()) + u')';
    // A LEFT JOIN keeps rows whose key is empty or finds no partner. One arg call inserts all four
    // texts, so a "%1" inside a name isn't replaced in turn.
    clauses.from += u" LEFT JOIN %1%2 ON %3 = %4"_s.arg(
        ToSqlName(source.otherTable), needsAlias ? u' ' + qualifier : QString(), key,
        Qualified(qualifier, source.otherTableKey));
    return WithColumn(clauses.ToText(), {Qualified(qualifier, source.otherTableField), column});
}
