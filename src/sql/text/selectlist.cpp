/*
 * Takes select lists apart and finds out where their columns come from. SplitSelectItems cuts a
 * list into expressions and aliases, and the functions for views and "table.*" build on it.
 * FieldScope then tells which fields an expression uses and which joined table owns them. Unknown
 * columns or owners lead to empty results, not to errors.
 */
#include "sql/text/selectlist.h"

#include "sql/text/fieldscope.h"
#include "sql/text/sqlname.h"
#include "util/values/compare.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// The pointer leads into `items`, so the caller has to keep that vector while using it. It is null
// when no column matches.
const SelectItem* FindColumn(const std::vector<SelectItem>& items, const QString& column) {
    const auto item = std::ranges::find_if(
        items, [&](const SelectItem& each) { return Values::SameText(each.ColumnName(), column); });
    return item == items.end() ? nullptr : &*item;
}

}  // namespace

QString SelectItem::ColumnName() const {
    if (!alias.isEmpty())
        return alias;
    const SqlText text(expression);
    const std::vector<FieldUse> uses = FieldScope().FindUses(text);
    // The only field must fill the whole expression up to the closing token. "t.Name" gives
    // "Name", while "Trim(Name)" and "Name + 1" have no name.
    const bool isField = uses.size() == 1 && uses[0].range.begin == 0 &&
                         uses[0].range.end == text.Size() - 1 && uses[0].field != u"*";
    return isField ? uses[0].field : QString();
}

QString SelectItem::ToText() const {
    return alias.isEmpty() ? expression : expression + u" AS "_s + ToSqlName(alias);
}

std::vector<SelectItem> SplitSelectItems(const QString& selectList) {
    const SqlText text(selectList);
    std::vector<SelectItem> items;
    for (const TokenRange& item : text.SplitAtCommas({0, text.Size() - 1})) {
        // An alias needs at least three tokens, as in "a AS b". Anything shorter is an expression
        // as a whole.
        const bool named = item.end - item.begin > 2 && text.IsWord(item.end - 2, u"AS");
        items.push_back({.expression = text.OneLine({item.begin, named ? item.end - 2 : item.end}),
                         .alias = named ? text.Value(item.end - 1) : QString()});
    }
    return items;
}

std::vector<SelectItem> SplitSelectList(const QString& sql, const FieldsOfTable& fieldsOf) {
    const QString selectList = SplitSelectClauses(sql).selectList;
    std::vector<SelectItem> columns;
    if (selectList == u"*")
        return columns;
    const std::vector<JoinedTable> tables = GetJoinedTables(sql);
    for (const SelectItem& item : SplitSelectItems(selectList)) {
        const std::vector<FieldUse> uses = FieldScope().FindUses(SqlText(item.expression));
        if (uses.empty() || uses[0].field != u"*") {
            columns.push_back(item);
            continue;
        }
        const QString& qualifier = uses[0].qualifier;
        // A "*" without a table, as in "*, a + b AS c", gives the fields of all tables in the
        // order of the joins. With a qualifier only the table of that name or alias counts.
        for (const JoinedTable& table : tables)
            if (qualifier.isEmpty() || Values::SameText(table.Qualifier(), qualifier))
                for (const QString& field : fieldsOf(table.table))
                    columns.push_back({.expression = ToSqlName(field)});
    }
    return columns;
}

QString GetViewFieldExpression(const QString& column, const QString& viewSql) {
    const std::vector<SelectItem> items = SplitSelectItems(SplitSelectClauses(viewSql).selectList);
    const SelectItem* item = FindColumn(items, column);
    return item && !item->alias.isEmpty() ? item->expression : QString();
}

ViewFieldSource GetViewFieldSource(const QString& viewSql, const QString& column) {
    const std::vector<SelectItem> items = SplitSelectItems(SplitSelectClauses(viewSql).selectList);
    const SelectItem* item = FindColumn(items, column);
    if (!item)
        return {};
    const FieldScope scope(GetJoinedTables(viewSql));
    const std::vector<FieldUse> uses = scope.FindUses(SqlText(item->expression));
    // An expression can use several fields. The first one whose table is known decides.
    const auto shown = std::ranges::find_if(uses, [](const FieldUse& use) { return !!use.owner; });
    if (shown == uses.end())
        return {};

    // The keys come from the condition that joins the owner. With fewer than two fields in it
    // there is no pair of keys.
    std::vector<FieldUse> keys = scope.FindUses(SqlText(shown->owner->on));
    if (keys.size() < 2)
        return {};
    // A condition can be written either way round. For the column c.Name joined on "c.ID =
    // o.CustomerID" the two are swapped, so that CustomerID becomes the foreign key and ID the key
    // of the other table.
    if (Values::SameText(keys[0].qualifier, shown->qualifier))
        std::swap(keys[0], keys[1]);
    return {.otherTable = shown->owner->table,
            .otherTableField = shown->field,
            .foreignKey = keys[0].field,
            .otherTableKey = keys[1].field};
}

JoinedTable GetFieldOwnerTable(const QString& sql, const QString& field,
                               const FieldsOfTable& fieldsOf) {
    const FieldScope scope(GetJoinedTables(sql), fieldsOf);
    if (const std::optional<JoinedTable> owner = scope.OwnerOf({}, field))
        return *owner;
    const SqlText text(sql);
    // Reached only when no table of the statement itself has the field. The recursion searches
    // each sub-select the same way, with its own tables first.
    for (size_t i = 0; i < text.Size(); ++i) {
        if (!text.IsSubselect(i))
            continue;
        JoinedTable owner = GetFieldOwnerTable(text.Written(text.Inside(i)), field, fieldsOf);
        if (!owner.table.isEmpty())
            return owner;
    }
    return {};
}

QString PrefixSelectFieldNames(const QString& sql, const QString& fieldList,
                               const FieldsOfTable& fieldsOf) {
    const FieldScope scope(GetJoinedTables(sql), fieldsOf);
    const SqlText text(fieldList);
    QStringList items;
    for (const TokenRange& item : text.SplitAtCommas({0, text.Size() - 1})) {
        items += text.Written(item);
        const std::vector<FieldUse> uses = scope.FindUses(SqlText(items.back()));
        // The prefix goes before the whole item, so the item must begin with the field: "Name
        // DESC" becomes "t.Name DESC", but "Trim(Name)" stays. A field without a known owner stays
        // too.
        if (!uses.empty() && uses[0].range.begin == 0 && uses[0].qualifier.isEmpty() &&
            uses[0].owner)
            items.back().prepend(ToSqlName(uses[0].owner->Qualifier()) + u'.');
    }
    return items.join(u", "_s);
}
