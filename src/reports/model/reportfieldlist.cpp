/*
 * Finds out which columns a report's source gives, and fits the user's choices to them. `For` has
 * the database describe the source and gathers for each column it keeps the caption, format, mask,
 * operator and expression, and whether it is hidden. The choices refer to fields by caption, so
 * `For` makes the captions unique. `FillFieldLists` starts the choices anew, while
 * `RefillFieldLists` keeps the order and ticks of what still exists.
 */
#include "reports/model/reportfieldlist.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/formulas/filters.h"
#include "db/rows/fieldtexts.h"
#include "db/users/rights.h"
#include "reports/model/filtermarkers.h"
#include "reports/model/reporterror.h"
#include "sql/text/selectlist.h"
#include "sql/text/sqlname.h"
#include "util/text/quote.h"
#include "util/values/compare.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// Turns a database error into a `ReportError` about the source, with a text that depends on
// whether the user wrote SQL or chose a table.
std::vector<Jet::ResultColumn> DescribeSource(const QString& probe, bool isSql) {
    try {
        return CDb::Instance().Con().Describe(probe).columns;
    } catch (const DbError& error) {
        // A lock says nothing about the report's definition, so this error goes on unchanged.
        if (error.kind() == DbError::Kind::Locked)
            throw;
        const QString text = isSql ? u"Ошибка в выражении SQL!\n\n"_s + error.Text()
                                   : error.Text() + u" Проверьте источник данных отчета!"_s;
        throw ReportError(ReportError::Cause::Source, text, u"Ошибка источника данных отчета"_s);
    }
}

/// Returns the expressions of the select list, with each star replaced by its qualified fields.
QStringList SelectedExpressions(const QString& sql) {
    QStringList expressions;
    for (const SelectItem& item : SplitSelectItems(SplitSelectClauses(sql).selectList)) {
        if (!item.expression.endsWith(u'*')) {
            // The brackets keep the expression whole inside a longer condition: a + b compared or
            // multiplied as (a + b).
            expressions += u'(' + item.expression + u')';
            continue;
        }
        // Takes what stands before the last dot, without its brackets: [My table].* gives My
        // table. For a bare star this is empty and `isOfAll` lets every joined table through.
        const QString qualifier =
            RemoveEnclosing(item.expression.section(u'.', 0, -2).trimmed(), u"[", u"]");
        const bool isOfAll = !item.expression.contains(u'.');
        for (const JoinedTable& table : GetJoinedTables(sql)) {
            if (!isOfAll && !Values::SameText(qualifier, table.Qualifier()))
                continue;
            // Qualified names are needed because two joined tables may have a field of the same
            // name.
            for (const QString& field : GetTableFieldNames(table.table))
                expressions += QuoteName(table.Qualifier()) + u'.' + QuoteName(field);
        }
    }
    return expressions;
}

/// Returns the name under which the column's settings are stored. A join calls a repeated name
/// "table.field".
QString SettingsNameOf(const Jet::ResultColumn& column) {
    // "Visits.Name" with the field "Name" gives "Name", while an alias such as "Total" stays as it
    // is.
    return column.name.endsWith(u'.' + column.field) ? column.field : column.name;
}

QString CaptionOfColumn(const Jet::ResultColumn& column, const QString& source) {
    // The source's own caption comes first: a view may show a table's "Name" as the doctor.
    for (const QString& table : {source, column.table}) {
        const QString caption =
            CDb::Instance().GetFieldCaption(table, SettingsNameOf(column), {.tryPairTable = true});
        if (!caption.isEmpty())
            return caption;
    }
    return column.name;
}

QString FormatOfColumn(const Jet::ResultColumn& column, const QString& source) {
    // As with captions, the source's own setting goes before that of the column's table. The type
    // decides only when neither has one.
    for (const QString& table : {source, column.table}) {
        const QString format =
            CDb::Instance()
                .GetDbSetting(table + u'.' + SettingsNameOf(column) + u".Format"_s)
                .trimmed();
        if (!format.isEmpty())
            return TranslateFormatName(format);
    }
    return GetFieldFormatByType(column.type, column.name);
}

/// Returns whether a column of an SQL text shows the source's field of the same name, and not that
/// of another table in the join.
bool IsOfSource(const Jet::ResultColumn& column, const std::vector<Jet::ResultColumn>& source) {
    // A computed column has no table and counts as the source's own. Otherwise both name and table
    // must agree, so a joined table's "Name" doesn't pass for the source's "Name".
    return column.table.isEmpty() || std::ranges::any_of(source, [&](const auto& own) {
               return own.name == column.name && own.table == column.table;
           });
}

/// `expression` is one of the select list of `sql`.
bool ReadsHiddenField(const QString& sql, const QString& expression) {
    // Selects this expression alone from the same tables, so that the columns read by the other
    // expressions don't count.
    const QString query =
        SelectClauses{.selectList = expression, .from = SplitSelectClauses(sql).from}.ToText();
    return Quietly(false, [&] {
        return std::ranges::any_of(
            CDb::Instance().Con().ColumnsRead(query),
            [](const StoredColumn& column) { return IsFieldHidden(column.table, column.name); });
    });
}

QStringList CaptionsOf(const ReportFieldList& source, bool onlyNumeric) {
    QStringList captions;
    for (const ReportField& field : source.fields) {
        if (!onlyNumeric || field.IsNumeric())
            captions += field.caption;
    }
    return captions;
}

// Keeps the stored items that still exist, in their order and with their ticks, and adds new
// captions without a tick at the end. "B|1;X|1;A|0" with the captions A, B, C becomes
// "B|1;A|0;C|0".
void Refill(ReportChoices& choices, QStringList captions) {
    ReportChoices refilled;
    for (const ReportChoices::Item& item : choices.items) {
        // Each match uses up a caption of the local copy, so a stored duplicate is dropped and the
        // rest are the new ones.
        if (captions.removeOne(item.caption))
            refilled.items.push_back(item);
    }
    for (const QString& caption : std::as_const(captions))
        refilled.items.push_back({caption});
    choices = refilled;
}

}  // namespace

bool ReportField::IsNumeric() const {
    return IsNumericFieldType(type);
}

ReportFieldList ReportFieldList::For(const ReportDefinition& report) {
    const ReadLock lock(CDb::Instance().Con());
    const QString source = report.SourceName();
    // NULL takes the place of the markers, so the statement can be described before the filters
    // have values.
    const QString probe = report.sourceIsSql ? NullLeftoverFilterMarkers(report.sql)
                                             : u"SELECT * FROM "_s + QuoteName(source);
    const std::vector<Jet::ResultColumn> columns = DescribeSource(probe, report.sourceIsSql);
    const std::vector<Jet::ResultColumn> sourceColumns = ColumnsOf(source);
    const QStringList hidden =
        report.sourceIsSql ? GetHiddenQueryColumns(probe) : GetHiddenFields(source);
    const QStringList expressions = SelectedExpressions(probe);
    // Expressions are matched to columns by position alone. If the counts differ, an expression
    // could land on the wrong column, so the quoted names are used instead.
    const bool useExpressions = report.sourceIsSql && expressions.size() == std::ssize(columns);

    ReportFieldList list;
    // The index also counts the columns skipped below; otherwise `expressions[i]` would belong to
    // another column.
    for (qsizetype i = 0; i < std::ssize(columns); ++i) {
        const Jet::ResultColumn& column = columns[i];
        if (column.type == Ado::LongVarBinary || IsReplicationField(column.name))
            continue;
        // Settings are looked up under the source only if the column is really its own, else under
        // the table it comes from.
        const QString owner = IsOfSource(column, sourceColumns) ? source : column.table;
        const QString caption = CaptionOfColumn(column, owner);
        // Three columns with the caption "Name" become "Name", "Name (2)" and "Name (3)". Without
        // this `Find` would reach only the first.
        QString unique = caption;
        for (int number = 2; list.Find(unique); ++number)
            unique = caption + u" (%1)"_s.arg(number);
        // A column counts as hidden by its name. `withheld` covers a computed column, which has no
        // table, when its expression reads a hidden field. The cheap checks stand first, so the
        // extra look at the database is made only for such columns and never for an administrator.
        list.fields.push_back(
            {.name = column.name,
             .caption = unique,
             .type = column.type,
             .format = FormatOfColumn(column, owner),
             .mask = GetEditMask(column.table, column.field),
             .usualOp = UsualOperator(column.table, column.field, column.type),
             .expression = useExpressions ? expressions[i] : QuoteName(column.name),
             .hidden = hidden.contains(column.name, Qt::CaseInsensitive),
             .withheld = useExpressions && column.table.isEmpty() && !IsAdministrator() &&
                         ReadsHiddenField(probe, expressions[i])});
    }
    return list;
}

// The caption must match exactly, including case. The pointer leads into `fields`, so it is valid
// only while the list lives and doesn't change; null means that no field has the caption.
const ReportField* ReportFieldList::Find(const QString& caption) const {
    const auto found = std::ranges::find(fields, caption, &ReportField::caption);
    return found == fields.end() ? nullptr : &*found;
}

void FillFieldLists(ReportDefinition& report, const ReportFieldList& source) {
    // An empty source removes all items and clears group and sort, so the second call adds the
    // captions in the source's order. All fields are then ticked, while subtotals, grand totals
    // and chart fields stay without ticks.
    RefillFieldLists(report, {});
    RefillFieldLists(report, source);
    report.fields.Check(report.fields.Captions());
}

bool RefillFieldLists(ReportDefinition& report, const ReportFieldList& source) {
    // The stored text is compared before and after, so a change in order, ticks, group or sort
    // counts alike.
    const QString before = report.ToText();
    Refill(report.fields, CaptionsOf(source, false));
    // Totals and charts need numbers, so a field that is no longer numeric leaves these lists even
    // if the source still has it.
    for (ReportChoices* list : {&report.subtotals, &report.grandTotals, &report.chartFields})
        Refill(*list, CaptionsOf(source, true));
    for (QString* caption : {&report.group, &report.sort}) {
        if (!source.Find(*caption))
            caption->clear();
    }
    return report.ToText() != before;
}
