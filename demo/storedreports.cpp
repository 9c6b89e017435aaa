/*
 * Builds the texts of the ready-made reports. Outlines describes each report briefly by the
 * captions of its fields, ReportText spreads an outline over the named elements of a report form,
 * and FormToXml turns that form into text. A report draws either on the view of examinations or on
 * its own SQL text, and this choice decides which fields its lists offer. The order of the
 * outlines is the order of the returned texts, and WriteSettings numbers the reports by it.
 */
#include "demo/storedreports.h"

#include "db/rows/formstate.h"
#include "demo/tableplan.h"
#include "sql/filters/filterrows.h"
#include "util/values/clock.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// Fields are named by their captions.
struct ReportOutline {
    QString title;
    /// Without an SQL text the source is the view of examinations.
    QString sql = {};
    // These fields come first in the field list and are ticked there.
    QStringList shown;
    // Empty for a report without groups, which also switches off the group count and leaves the
    // subtotals unticked.
    QString group = {};
    QString sort = {};
    /// The numeric columns of the source.
    QStringList numbers;
    // Ticked for grand totals, and for subtotals as well if the report is grouped.
    QStringList summed;
    // A caption must also stand in summed or numbers, or the chart list has no item to tick. One
    // entry is enough to put a chart at the end.
    QStringList charted = {};
    std::vector<FilterRow> filters;
};

// With turnOn false the row is still written to the report, but switched off.
FilterRow Filter(const QString& field, const QString& value, bool turnOn = true) {
    return {.turnOn = turnOn, .conjunction = u"И"_s, .field = field, .op = u"="_s, .value = value};
}

QStringList ExamCaptions() {
    // Searches by the table's own name, not by that of its view, and uses the result unchecked, so
    // a plan named tblExams must exist.
    const auto exams = std::ranges::find(Demo::TablePlans(), u"tblExams", &Demo::TablePlan::name);
    QStringList captions;
    for (const Demo::FieldPlan& field : exams->fields)
        captions += field.caption.toString();
    return captions;
}

std::vector<ReportOutline> Outlines() {
    // The dates of the SQL report are worked out here and stored as plain text, so they stay as
    // they were when the settings were written.
    const QDate today = Values::Now().date();
    const auto shown = [](QDate day) { return day.toString(u"dd.MM.yyyy"); };
    // Repeats the captions of the numeric fields in the tblExams plan and has to change together
    // with them.
    const QStringList examNumbers = {u"Код"_s, u"Код пациента"_s, u"Код вида"_s, u"Код врача"_s,
                                     u"Цена"_s};
    // The same words are the column aliases in the SQL text below and must match them letter for
    // letter. The upper date there is excluded, so tomorrow's date lets today's examinations in.
    const QStringList counted = {u"Осмотров"_s, u"Выручка"_s};
    return {
        {.title = u"Выручка по врачам"_s,
         .shown = {u"Дата и время"_s, u"Пациент"_s, u"Вид осмотра"_s, u"Способ оплаты"_s,
                   u"Цена"_s},
         .group = u"Врач"_s,
         .sort = u"Дата и время"_s,
         .numbers = examNumbers,
         .summed = {u"Цена"_s},
         .filters = {Filter(u"Дата и время"_s, u"Прошлый месяц"_s),
                     Filter(u"Оплачено"_s, u"Да"_s)}},
        {.title = u"Услуги за период"_s,
         .sql = u"SELECT ExamNameCalc, COUNT(*) AS [Осмотров], SUM(Price) AS [Выручка]\r\n"
                u"FROM qdfExams WHERE ExamDate >= <FILTER1> AND ExamDate < <FILTER2>\r\n"
                u"GROUP BY ExamNameCalc ORDER BY 3 DESC"_s,
         .shown = QStringList{u"Вид осмотра"_s} + counted,
         .numbers = counted,
         .summed = counted,
         .charted = {u"Выручка"_s},
         .filters = {Filter(u"Начиная с даты"_s, shown(today.addYears(-1))),
                     Filter(u"До даты (не включая)"_s, shown(today.addDays(1)))}},
        {.title = u"Неоплаченные осмотры"_s,
         .shown = {u"Дата и время"_s, u"Пациент"_s, u"Вид осмотра"_s, u"Врач"_s, u"Цена"_s},
         .sort = u"Дата и время"_s,
         .numbers = examNumbers,
         .summed = {u"Цена"_s},
         .filters = {Filter(u"Оплачено"_s, u"Нет"_s),
                     Filter(u"Дата и время"_s, u"Текущий год"_s, false)}},
    };
}

// Callers put the ticked captions in front of the full list, and the repeats drop out here. Цена
// joined with the examination numbers gives Цена|1;Код|0;Код пациента|0;Код вида|0;Код врача|0.
QString ListText(QStringList captions, const QStringList& ticked) {
    captions.removeDuplicates();
    for (QString& caption : captions)
        caption += ticked.contains(caption) ? u"|1" : u"|0";
    return captions.join(u';');
}

QString ReportText(const ReportOutline& report) {
    const auto flag = [](bool on) { return on ? u"1"_s : u"0"_s; };
    const bool isSql = !report.sql.isEmpty();
    const bool isGrouped = !report.group.isEmpty();
    // An SQL report offers only its own columns, while one on the view lists its shown fields
    // first and then the remaining captions of the examinations. Without a group the subtotals
    // list keeps its captions but ticks none.
    const std::pair<QStringView, QString> elements[] = {
        {u"txtReportTitle", report.title},
        {u"cboOutIn", u"HTML"_s},
        {u"txtTemplate", {}},
        {u"optSourceView", flag(!isSql)},
        {u"optSourceSql", flag(isSql)},
        {u"cboView", isSql ? QString() : u"Осмотры (qdfExams)"_s},
        {u"txtSql", report.sql},
        {u"lstFields",
         ListText(isSql ? report.shown : report.shown + ExamCaptions(), report.shown)},
        {u"cboGroup", report.group},
        {u"chkGroupCount", flag(isGrouped)},
        {u"cboSort", report.sort},
        {u"chkDesc", flag(false)},
        {u"lstSubtotals", ListText(isGrouped ? report.summed + report.numbers : report.numbers,
                                   isGrouped ? report.summed : QStringList())},
        {u"lstGrandTotals", ListText(report.summed + report.numbers, report.summed)},
        {u"lstChartFields", ListText(report.summed + report.numbers, report.charted)},
        {u"chkChartAtFirst", flag(false)},
        {u"chkChartAtEnd", flag(!report.charted.isEmpty())},
        {u"chkChartBySubtotals", flag(isGrouped)},
        {u"chkPrintFilters", flag(true)},
        {u"grdFilters", FilterRowsToText(report.filters)},
        {u"txtStyles", {}},
        {u"txtHtml", {}},
    };
    // Element names are told apart by case, so they must be spelled exactly as in the list above.
    FormState state(Qt::CaseSensitive);
    for (const auto& [name, value] : elements)
        state.Set(name.toString(), value);
    return FormToXml(state, u"Report"_s);
}

}  // namespace

QStringList Demo::ReportTexts() {
    QStringList texts;
    for (const ReportOutline& report : Outlines())
        texts += ReportText(report);
    return texts;
}
