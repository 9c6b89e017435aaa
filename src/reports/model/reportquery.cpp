/*
 * Builds the SELECT of a report along one of three paths. A table or view gets a statement written
 * from the plan, a text with filter markers only has their values put in, and any other SQL text
 * has the filters and the order worked into its clauses. On that last path the database is asked
 * whether it accepts the rewritten text. If it refuses the order, the statement runs without it
 * and the sort is handed on in `pendingSort`.
 */
#include "reports/model/reportquery.h"

#include "db/cdb.h"
#include "db/queries/visiblerows.h"
#include "db/users/rights.h"
#include "reports/model/filtermarkers.h"
#include "reports/model/reportcondition.h"
#include "sql/text/builders.h"
#include "sql/text/clauses.h"
#include "sql/text/sqlname.h"

using namespace Qt::StringLiterals;

namespace {

// Describes the statement without reading its rows. A lock says nothing about the text, so it is
// passed on instead of counting as a refusal.
bool IsAccepted(const QString& sql) {
    try {
        CDb::Instance().Con().Describe(sql);
        return true;
    } catch (const DbError& error) {
        if (error.kind() == DbError::Kind::Locked)
            throw;
        return false;
    }
}

// The group comes first and always ascending, whatever direction the report's own sort has.
Sort WholeSort(const ReportPlan& plan) {
    Sort sort = plan.sort;
    if (!plan.group.isEmpty())
        sort.insert(sort.begin(), {plan.group});
    return sort;
}

QStringList SortKeys(const Sort& sort) {
    QStringList keys;
    for (const SortField& key : sort)
        keys += QuoteName(key.field) + (key.descending ? u" DESC"_s : QString());
    return keys;
}

// A plan that needs no field still has to give a valid statement, hence the star.
QString SelectList(const ReportPlan& plan) {
    QStringList items;
    for (const QString& name : plan.NeededFields())
        items += QuoteName(name);
    return items.isEmpty() ? u"*"_s : items.join(u", ");
}

ReportQuery ViewReportQuery(const ReportDefinition& report, const ReportFieldList& source,
                            const ReportPlan& plan) {
    const QString view = report.SourceName();
    QString sql = u"SELECT %1 FROM %2"_s.arg(SelectList(plan), QuoteName(view));
    sql = AppendWhereCondition(sql, GetRecordsPermissionWhere(view));
    sql = AppendWhereCondition(sql,
                               BuildReportCondition(report, source, ConditionPlace::AroundSource));
    // The names are the view's own columns, so the order can stand in the statement and nothing is
    // left pending.
    const QStringList keys = SortKeys(WholeSort(plan));
    return {keys.isEmpty() ? sql : sql + u" ORDER BY "_s + keys.join(u", ")};
}

/// The condition goes into the text's own WHERE. One about a sum can't stand there, and one on a
/// union would hold for its first part only, so these go round the text.
QString FilteredSql(const ReportDefinition& report, const ReportFieldList& source) {
    const SelectClauses clauses = SplitSelectClauses(report.sql);
    const QString condition = BuildReportCondition(report, source, ConditionPlace::InsideSource);
    const QString inside = AppendWhereCondition(clauses.ToText(), condition);
    // Without a condition there is nothing to test. A union goes round the text even if the
    // database would accept the condition inside.
    if (condition.isEmpty() || (clauses.unions.isEmpty() && IsAccepted(inside)))
        return inside;
    return u"SELECT * FROM (%1) AS Source WHERE %2"_s.arg(
        clauses.ToText(), BuildReportCondition(report, source, ConditionPlace::AroundSource));
}

ReportQuery SqlReportQuery(const ReportDefinition& report, const ReportFieldList& source,
                           const ReportPlan& plan) {
    const QString filtered = FilteredSql(report, source);
    const ReportQuery unsorted{WithUserRules(filtered), WholeSort(plan)};
    // `filtered` may be the wrapped form, so its clauses are split anew instead of taken from the
    // report's text.
    SelectClauses clauses = SplitSelectClauses(filtered);
    // With TOP, the order decides which rows there are.
    if (clauses.quantifier.contains(u"TOP", Qt::CaseInsensitive))
        return unsorted;

    // A star would read the pictures too. An order by column number needs it, though.
    if (clauses.selectList == u"*" && GetJoinedTables(filtered).size() == 1 &&
        (clauses.quantifier + clauses.unions + clauses.orderBy).isEmpty())
        clauses.selectList = SelectList(plan);
    QStringList keys = SortKeys(WholeSort(plan));
    // The text's own order survives only behind a group. Grouping by City with ORDER BY Name gives
    // City, Name, while a sort chosen in the report replaces Name.
    if (plan.sort.empty() && !clauses.orderBy.isEmpty())
        keys += clauses.orderBy;
    clauses.orderBy = keys.join(u", ");
    const QString sorted = WithUserRules(clauses.ToText());
    return IsAccepted(sorted) ? ReportQuery{sorted} : unsorted;
}

}  // namespace

ReportQuery ReportQuery::For(const ReportDefinition& report, const ReportFieldList& source,
                             const ReportPlan& plan) {
    if (!report.sourceIsSql)
        return ViewReportQuery(report, source, plan);
    // This must be asked before the general path, which would take the markers for plain SQL.
    if (HasFilterMarkers(report.sql))
        return {WithUserRules(ApplyReportFilters(report.sql, report.filters))};
    return SqlReportQuery(report, source, plan);
}
