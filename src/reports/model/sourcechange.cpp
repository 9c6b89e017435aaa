/*
 * Carries a report's field choices and filter rows over to a changed source. The rows of a text
 * with filter markers belong to them by position, while other rows belong to fields by caption, so
 * the two kinds can't be turned into each other. What remains is then fitted to the new markers or
 * to the new columns.
 */
#include "reports/model/sourcechange.h"

#include "db/cdb.h"
#include "reports/model/filtermarkers.h"
#include "util/values/compare.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// Clears the captions of markers whose condition has changed: "До даты (не включая)" would no
/// longer be true.
void ForgetOldCaptions(std::vector<FilterRow>& filters, const QString& sqlBefore,
                       const QString& sql) {
    const std::vector<MarkerField> before = GetFilterMarkerFields(sqlBefore);
    const std::vector<MarkerField> now = GetFilterMarkerFields(sql);
    // Rows and markers are paired by index, so only positions that all three lists have can be
    // compared.
    for (size_t i = 0; i < std::min({filters.size(), before.size(), now.size()}); ++i) {
        if (!Values::SameText(before[i].field.field, now[i].field.field) ||
            before[i].op != now[i].op)
            filters[i].field.clear();
    }
}

}  // namespace

ReportSource ReportSource::Of(const ReportDefinition& report) {
    // Trimming keeps blanks at the ends of the text from counting as a new source.
    return {report.sourceIsSql, report.sourceIsSql ? report.sql.trimmed() : report.SourceName()};
}

bool ReportSource::IsSameAs(const ReportSource& other) const {
    return isSql == other.isSql && text == other.text;
}

bool ReportSource::HasMarkers() const {
    return isSql && HasFilterMarkers(text);
}

void FollowSourceChange(ReportDefinition& report, const ReportSource& before,
                        const ReportSource& now) {
    const bool keepsChoices = (before.isSql && now.isSql) || before.columns.fields.empty();
    RefillFieldLists(report, now.columns);
    // If the refill left no field ticked, the report would show nothing, so all are ticked again.
    if (!keepsChoices || report.fields.Checked().isEmpty())
        FillFieldLists(report, now.columns);

    if (!keepsChoices || before.HasMarkers() != now.HasMarkers())
        report.filters.clear();
    if (now.HasMarkers()) {
        // This has to come first, since fitting fills only captions that are empty.
        ForgetOldCaptions(report.filters, before.text, now.text);
        return FitFiltersToMarkers(report);
    }
    // A row goes only if its field was in the old source and is missing from the new one. After an
    // unreadable source, no row goes.
    std::erase_if(report.filters, [&](const FilterRow& row) {
        return before.columns.Find(row.field) && !now.columns.Find(row.field);
    });
}

void FitFiltersToMarkers(ReportDefinition& report) {
    const std::vector<MarkerField> fields = GetFilterMarkerFields(report.sql);
    // Surplus rows are cut from the end, and missing ones are added there empty.
    report.filters.resize(fields.size());
    for (size_t i = 0; i < fields.size(); ++i) {
        FilterRow& row = report.filters[i];
        row.op = u"="_s;
        // The caption falls back from the dictionary's to the field name, then to a number: the
        // second marker becomes <FILTER2>.
        if (row.field.isEmpty())
            row.field = CDb::Instance().GetFieldCaption(
                fields[i].field.table, fields[i].field.field, {.tryPairTable = true});
        if (row.field.isEmpty())
            row.field = fields[i].field.field;
        if (row.field.isEmpty())
            row.field = u"<FILTER%1>"_s.arg(i + 1);
    }
}
