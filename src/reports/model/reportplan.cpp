/*
 * Turns the choices of a report from captions into field names that a query can use. Fields hidden
 * from the user drop out silently on the way, while a caption unknown to the source stops
 * everything with an error. The grouping and the sort are settled after the lists, since each
 * bears on the others.
 */
#include "reports/model/reportplan.h"

#include "reports/model/reporterror.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// The result may be shorter than `captions`: empty ones and hidden fields leave no gap, so
// positions don't match.
QStringList CaptionsToFieldNames(const QStringList& captions, const ReportFieldList& source) {
    QStringList names;
    for (const QString& caption : captions) {
        const ReportField* field = source.Find(caption);
        if (!field && !caption.isEmpty())
            throw ReportError(ReportError::Cause::Fields,
                              u"Поле \"%1\" не найдено в источнике данных отчета!"_s.arg(caption));
        if (field && !field->hidden)
            names += field->name;
    }
    return names;
}

/// The second key is the source's next field. After the last one, it is the report's first field
/// when that is a key.
Sort SortOf(const ReportDefinition& report, const ReportFieldList& source) {
    // An empty or hidden sort field gives an empty name here, and so no sort at all.
    const QString first = CaptionsToFieldNames({report.sort}, source).value(0);
    if (first.isEmpty())
        return {};
    Sort sort = {{first, report.descending}};
    // `first` came from this same list, so the search finds it and the step past it is valid.
    const auto next =
        std::find_if(std::ranges::find(source.fields, first, &ReportField::name) + 1,
                     source.fields.end(), [](const ReportField& field) { return !field.hidden; });
    if (next != source.fields.end()) {
        sort.push_back({next->name, report.descending});
    } else if (report.group.isEmpty()) {
        // With the fields OrderID, City and Name, a sort by Name gives Name, OrderID. The key is
        // ascending even when the report is descending.
        const ReportField* key = source.Find(report.fields.Captions().value(0));
        if (key && !key->hidden && key->name != first && key->name.endsWith(u"ID"))
            sort.push_back({key->name});
    }
    return sort;
}

}  // namespace

ReportPlan ReportPlan::For(const ReportDefinition& report, const ReportFieldList& source) {
    ReportPlan plan{.shown = CaptionsToFieldNames(report.fields.Checked(), source),
                    .group = CaptionsToFieldNames({report.group}, source).value(0),
                    .sort = SortOf(report, source),
                    .subtotals = CaptionsToFieldNames(report.subtotals.Checked(), source),
                    .grandTotals = CaptionsToFieldNames(report.grandTotals.Checked(), source),
                    .charts = CaptionsToFieldNames(report.chartFields.Checked(), source)};
    if (plan.shown.removeOne(plan.group))
        plan.shown.prepend(plan.group);
    // Rows of one group share the group's value, so sorting by it again would do nothing.
    std::erase_if(plan.sort, [&](const SortField& key) { return key.field == plan.group; });
    if (plan.group.isEmpty())
        plan.subtotals.clear();
    return plan;
}

QStringList ReportPlan::NeededFields() const {
    // Without a group this starts with an empty name, which must not reach the statement.
    QStringList names = QStringList{group} + shown + charts;
    names.removeAll(QString());
    names.removeDuplicates();
    return names;
}
