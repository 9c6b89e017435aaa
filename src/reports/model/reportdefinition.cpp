/*
 * Stores a report definition as the XML of a form and reads it back. `ForEachElement` holds the
 * one list of element names and members, and both directions run through it: `ElementReader` fills
 * the members from a `FormState`, `ElementWriter` fills a `FormState` from them. The member's type
 * picks the overload that converts it. Lists of choices have a text form of their own, which
 * `ReportChoices` reads and writes.
 */
#include "reports/model/reportdefinition.h"

#include "db/rows/formstate.h"
#include "reports/model/filtermarkers.h"
#include "sql/text/clauses.h"
#include "util/text/listedtexts.h"
#include "util/text/numbers.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

/// Calls `visit` with each stored element's name and member, in the stored order. The names are
/// those of the designer's controls. `sourceIsView` stands for an element without a member.
template <class Report, class Visit>
void ForEachElement(Report& report, bool sourceIsView, Visit visit) {
    // `Report` is const when writing and not when reading, so the same lines serve both. A new
    // member needs a line here, or it is neither saved nor loaded; a type of its own also needs an
    // overload in the reader and the writer.
    visit(u"txtReportTitle"_s, report.title);
    visit(u"cboOutIn"_s, report.output);
    visit(u"txtTemplate"_s, report.templateFile);
    // This is the function's own copy, so what the reader puts into it is dropped. `optSourceSql`
    // alone decides the source.
    visit(u"optSourceView"_s, sourceIsView);
    visit(u"optSourceSql"_s, report.sourceIsSql);
    visit(u"cboView"_s, report.view);
    visit(u"txtSql"_s, report.sql);
    visit(u"lstFields"_s, report.fields);
    visit(u"cboGroup"_s, report.group);
    visit(u"chkGroupCount"_s, report.groupCount);
    visit(u"cboSort"_s, report.sort);
    visit(u"chkDesc"_s, report.descending);
    visit(u"lstSubtotals"_s, report.subtotals);
    visit(u"lstGrandTotals"_s, report.grandTotals);
    visit(u"lstChartFields"_s, report.chartFields);
    visit(u"chkChartAtFirst"_s, report.chartAtFirst);
    visit(u"chkChartAtEnd"_s, report.chartAtEnd);
    visit(u"chkChartBySubtotals"_s, report.chartBySubtotals);
    visit(u"chkPrintFilters"_s, report.printFilters);
    visit(u"grdFilters"_s, report.filters);
    visit(u"txtStyles"_s, report.styles);
    visit(u"txtHtml"_s, report.html);
}

using Output = ReportDefinition::Output;
using Filters = std::vector<FilterRow>;

struct ElementReader {
    void operator()(const QString& name, QString& text) const { text = state.Value(name); }
    void operator()(const QString& name, bool& flag) const {
        flag = TextToBoolean(state.Value(name));
    }
    void operator()(const QString& name, Output& output) const {
        // Only the exact text "Excel" chooses Excel; an empty or other text gives HTML.
        output = state.Value(name) == u"Excel" ? Output::Excel : Output::Html;
    }
    void operator()(const QString& name, ReportChoices& choices) const {
        choices = ReportChoices::FromText(state.Value(name));
    }
    void operator()(const QString& name, Filters& filters) const {
        filters = FilterRowsFromText(state.Value(name));
    }

    // Only a reference: the state must live as long as the visit.
    const FormState& state;
};

struct ElementWriter {
    void operator()(const QString& name, const QString& text) const { state.Set(name, text); }
    void operator()(const QString& name, bool flag) const {
        state.Set(name, flag ? u"1"_s : u"0"_s);
    }
    void operator()(const QString& name, Output output) const {
        state.Set(name, output == Output::Excel ? u"Excel"_s : u"HTML"_s);
    }
    void operator()(const QString& name, const ReportChoices& choices) const {
        state.Set(name, choices.ToText());
    }
    void operator()(const QString& name, const Filters& filters) const {
        state.Set(name, FilterRowsToText(filters));
    }

    // The state is changed through this reference, which is why the operators can be const.
    FormState& state;
};

}  // namespace

ReportChoices ReportChoices::FromText(const QString& text) {
    // An item ends with its tick, so a caption may hold either separator.
    static const QRegularExpression item(uR"((.*?)\|([01])(?:;|$))"_s,
                                         QRegularExpression::DotMatchesEverythingOption);
    ReportChoices choices;
    // Without a bar the text has the older form, where being listed means being ticked:
    // "Врач;Сумма" gives two ticked items, and an empty text gives none.
    if (!text.contains(u'|')) {
        for (const QString& caption : text.split(u';', Qt::SkipEmptyParts))
            choices.items.push_back({caption, true});
        return choices;
    }
    // The shortest match up to a tick that ends an item is taken: "A|B;C|1;D|0" gives "A|B;C"
    // ticked and "D" not ticked. The dot also matches line breaks, so a caption may hold them.
    for (const QRegularExpressionMatch& match : item.globalMatch(text))
        choices.items.push_back({match.captured(1), match.captured(2) == u"1"});
    return choices;
}

// Writes a tick or its absence for each item, so that `FromText` doesn't take the text for the
// older form. An empty list gives an empty text, which reads back as an empty list.
QString ReportChoices::ToText() const {
    QStringList texts;
    for (const Item& item : items)
        texts += item.caption + (item.checked ? u"|1"_s : u"|0"_s);
    return texts.join(u';');
}

QStringList ReportChoices::Captions() const {
    QStringList captions;
    for (const Item& item : items)
        captions += item.caption;
    return captions;
}

QStringList ReportChoices::Checked() const {
    QStringList captions;
    for (const Item& item : items) {
        if (item.checked)
            captions += item.caption;
    }
    return captions;
}

void ReportChoices::Check(const QStringList& captions) {
    // The "or" only adds ticks; captions that no item has are ignored.
    for (Item& item : items)
        item.checked |= captions.contains(item.caption);
}

ReportDefinition ReportDefinition::FromText(const QString& text) {
    ReportDefinition report;
    // The temporary state lives until the call ends, which is as long as the reader needs it.
    ForEachElement(report, false, ElementReader{XmlToForm(text)});
    return report;
}

QString ReportDefinition::ToText() const {
    FormState state(Qt::CaseSensitive);
    // The view's element gets the opposite of `sourceIsSql`, so exactly one of the two source
    // options is stored as "1".
    ForEachElement(*this, !sourceIsSql, ElementWriter{state});
    return FormToXml(state, u"Report"_s);
}

QString ReportDefinition::SourceName() const {
    // The markers are replaced first, because the table is looked up in the text as SQL.
    if (sourceIsSql)
        return GetSqlSourceTable(NullLeftoverFilterMarkers(sql));
    return NameInItem(view.trimmed());
}
