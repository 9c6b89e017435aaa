#include "db/users/recordrules.h"

#include "db/currenterror.h"
#include "db/formulas/filters.h"
#include "db/formulas/recordcondition.h"
#include "db/tables/fields.h"
#include "db/tables/keyfield.h"
#include "db/tables/tables.h"
#include "sql/filters/filteroperator.h"
#include "sql/text/sqlname.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// A filter matches nothing where its value can't be read, in one of its alternatives too.
bool IsUnreadable(const FieldTest& test) {
    return test.kind == FieldTest::Kind::Never || !test.IsReadable() ||
           std::ranges::any_of(test.parts, IsUnreadable);
}

std::optional<QString> CompareWithExpression(const RecordPermissionRule& rule) {
    const FilterOperator* op = FilterOperator::Find(rule.op);
    if (!op)
        return {};
    // A missing value is neither equal nor greater, whatever the expression gives.
    const QString hasValue =
        op->IsNegative() ? QString() : QuoteName(rule.field) + u" IS NOT NULL AND "_s;
    return hasValue + QuoteName(rule.field) + u' ' + op->sql.toString() +
           (op->anyBefore ? u" '%' & ("_s : u" ("_s) + rule.value +
           (op->anyBehind ? u") & '%'"_s : u")"_s);
}

std::optional<QString> ConditionOf(const RecordPermissionRule& rule, const QString& table) {
    const FilterField field = GetFilterField(table, rule.field);
    if (IsRuleExpression(rule.value, field.type))
        return CompareWithExpression(rule);
    const QString value = field.type == Ado::Boolean ? YesNoWord(rule.value) : rule.value;
    FilterOptions options = GetFilterOptions(true);
    options.isNegated = rule.permission == Permission::Hidden;
    if (IsUnreadable(ReadFilter(field, rule.op, value, options)))
        return {};
    return FilterCondition(field, rule.op, value, options);
}

bool IsValidOn(const QString& table, const QString& condition) {
    return Quietly(false, [&] {
        CDb::Instance().Con().Describe(
            u"SELECT 1 FROM %1 WHERE %2"_s.arg(QuoteName(table), condition));
        return true;
    });
}

/// A view may show another table's field under the name of the rule's field.
bool ShowsFieldOf(const RecordPermissionRule& rule, const QString& table) {
    return FieldExistsInTable(table, rule.field) &&
           (!FieldExistsInTable(rule.table, rule.field) ||
            GetStoredField(table, rule.field).table ==
                GetStoredField(rule.table, rule.field).table);
}

/// Tests the rule on the columns of `table` alone.
std::optional<QString> SparedByOwnColumns(const RecordPermissionRule& rule, const QString& table) {
    if (!ShowsFieldOf(rule, table))
        return {};
    const std::optional<QString> met = ConditionOf(rule, table);
    if (!met || met->isEmpty())
        return met;
    if (!IsValidOn(table, *met))
        return {};
    return (rule.permission == Permission::Hidden ? u"NOT (%1)"_s : u"IIF(%1, 1, 0) = 0"_s)
        .arg(*met);
}

/// Tests the rule on the same record in `holder`, which has the fields that `table` lacks. The
/// record is looked up for each row: a list of all spared keys would be made anew for every query.
std::optional<QString> SparedThrough(const QString& holder, const RecordPermissionRule& rule,
                                     const QString& table) {
    const std::optional<QString> spared = SparedByOwnColumns(rule, holder);
    if (!spared || spared->isEmpty())
        return spared;
    const QString key = KeyFieldOf(table);
    const QString holderKey = KeyFieldOf(holder);
    if (key.isEmpty() || holderKey.isEmpty())
        return {};
    return u"EXISTS (SELECT 1 FROM %1 WHERE %1.%2 = %3.%4 AND %5)"_s.arg(
        QuoteName(holder), QuoteName(holderKey), QuoteName(table), QuoteName(key), *spared);
}

}  // namespace

std::optional<QString> RecordsSparedBy(const RecordPermissionRule& rule, const QString& table) {
    std::optional<QString> spared = SparedByOwnColumns(rule, table);
    for (const QString& holder : {rule.table, GetBaseTable(table)})
        if (!spared)
            spared = SparedThrough(holder, rule, table);
    return spared;
}
