/*
 * Turns the filter rows of a report into one SQL condition. For each row it finds the field,
 * checks that the value can be read for it, builds the test and adds the row's brackets, and
 * `JoinFilterRows` puts the rows together. Inside the source the test uses a column's expression,
 * around it the column's name. What the user must put right ends in a `ReportError`.
 */
#include "reports/model/reportcondition.h"

#include "db/formulas/filters.h"
#include "db/tables/fields.h"
#include "db/users/rights.h"
#include "reports/model/reporterror.h"
#include "sql/text/sqlname.h"
#include "sql/text/sqltext.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// A row names a column by caption or name. It may also name a field of the main table that an SQL
/// text does not select, such as the date under a sum.
ReportField FilteredField(const QString& caption, const ReportDefinition& report,
                          const ReportFieldList& source) {
    // The caption goes first: when it equals the name of another column, the row means the column
    // with the caption.
    if (const ReportField* field = source.Find(caption))
        return *field;
    const auto named = std::ranges::find(source.fields, caption, &ReportField::name);
    if (named != source.fields.end())
        return *named;

    const QString table = report.SourceName();
    const QString name = CDb::Instance().GetFieldByCaption(table, caption, true);
    if (!FieldExistsInTable(table, name))
        throw ReportError(
            ReportError::Cause::Filters,
            u"Поле \"%1\" не найдено в источнике данных отчета! Проверьте фильтры."_s.arg(caption));
    const FilterField field = GetFilterField(table, name);
    // The select list has no expression for this field, so its quoted name serves as one.
    return {.name = name,
            .caption = caption,
            .type = field.type,
            .format = field.format,
            .mask = field.mask,
            .expression = QuoteName(name),
            .hidden = IsFieldHidden(table, name)};
}

// For `a + b AS total` the test total > 5 becomes (a + b) > 5, as a WHERE inside the statement
// can't rely on the alias. A name with a bracket behind it is a function call and stays.
QString WithExpression(const QString& condition, const ReportField& field) {
    const SqlText text(condition);
    std::vector<SqlText::Replacement> replacements;
    for (size_t i = 0; i < text.Size(); ++i) {
        if (text.IsName(i, field.name) && !text.IsSymbol(i + 1, u"("))
            replacements.push_back({{i, i + 1}, field.expression});
    }
    return text.Replaced(std::move(replacements));
}

}  // namespace

QString BuildReportCondition(const ReportDefinition& report, const ReportFieldList& source,
                             ConditionPlace place) {
    QStringList visibleNames;
    for (const ReportField& field : source.fields) {
        if (!field.hidden)
            visibleNames += field.name;
    }
    const auto toSql = [&](const FilterRow& row) {
        const ReportField field = FilteredField(row.field, report, source);
        // The field's own name is added because a field taken from the main table is not among the
        // visible names. A hidden field gets an empty list.
        const FilterField tested{
            .name = field.name,
            .type = field.type,
            .format = field.format,
            .mask = field.mask,
            .columns = field.hidden ? QStringList() : visibleNames + QStringList{field.name}};
        FilterOptions options = GetFilterOptions(true);
        options.isNegated = row.isNegated;
        // The value is checked before the condition is built, so the message can name the row's
        // own value and field.
        if (!ReadFilter(tested, row.op, row.value, options).IsReadable())
            throw ReportError(ReportError::Cause::Filters, UnfitValueText(row.value, row.field));
        QString condition = FilterCondition(tested, row.op, row.value, options);
        // Replaces names before the row's brackets are added, while the text holds only this row's
        // test.
        if (place == ConditionPlace::InsideSource)
            condition = WithExpression(condition, field);
        return BracketedCondition(row.leftBracket, condition, row.rightBracket);
    };
    if (const std::optional<QString> condition = JoinFilterRows(report.filters, toSql))
        return *condition;
    throw ReportError(
        ReportError::Cause::Filters,
        u"Количество открывающих и закрывающих скобок должно быть одинаково! Проверьте фильтры."_s);
}
