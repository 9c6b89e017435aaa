/*
 * Runs a report from its definition to an opened file. RunReport lets one run through at a time
 * and has pending grid edits saved. Within one document job it then checks the definition, reads
 * the rows and writes either a page or a workbook. A ReportError carries a wrong choice out of the
 * deeper steps back to RunReport, which shows it.
 */
#include "reports/writers/reportrun.h"

#include "db/documentjob.h"
#include "db/host.h"
#include "reports/model/reporterror.h"
#include "reports/model/reporttable.h"
#include "reports/writers/htmlpage.h"
#include "reports/writers/htmltemplate.h"
#include "reports/writers/htmltext.h"
#include "reports/writers/reportworkbook.h"
#include "util/files/operations.h"
#include "util/files/paths.h"
#include "util/files/tempfiles.h"
#include "util/messages.h"

#include <QDir>
#include <QScopedValueRollback>

using namespace Qt::StringLiterals;

namespace {

using Cause = ReportError::Cause;

// A named file takes precedence over the template text in the definition. If both are empty, so is
// the result, and WriteHtmlReport uses CreateChartHtmlPage instead.
QString TemplateOf(const ReportDefinition& report) {
    const QString name = report.templateFile.trimmed();
    if (name.isEmpty())
        return report.html;
    const QString path = FindDataFile(name);
    if (path.isEmpty())
        throw ReportError(Cause::Template, u"Файл-шаблон \"%1\" не найден!"_s.arg(name));
    return ReadTextFile(path);
}

void ShowQuery(QString sql) {
    sql.replace(u" WHERE "_s, u"\nWHERE "_s).replace(u" ORDER BY "_s, u"\nORDER BY "_s);
    Messages::Installed().ShowMessage(sql, Messages::Icon::Information, u"SQL"_s);
}

// Each step builds on the ones before it: the plan needs the field list, and the query needs both.
ReportTable ReadTable(const ReportDefinition& report, bool showSql) {
    const ReportFieldList source = ReportFieldList::For(report);
    const ReportPlan plan = ReportPlan::For(report, source);
    const ReportQuery query = ReportQuery::For(report, source, plan);
    if (showSql)
        ShowQuery(query.sql);
    return ReportTable::Read(query, report, source, plan);
}

QString WriteHtmlReport(const ReportDefinition& report, bool showSql) {
    const QString path = QDir(GetDataFolder()).filePath(u"temp_report.htm"_s);
    const QString pageTemplate = TemplateOf(report);
    // The page is saved to this path, so a template kept there would be overwritten by its own
    // result. The check comes before the query, which may take long.
    if (QFileInfo::exists(path) &&
        QFileInfo(FindDataFile(report.templateFile.trimmed())) == QFileInfo(path))
        throw ReportError(
            Cause::Template,
            u"В файл \"%1\" выводится сам отчет. Укажите другой файл-шаблон."_s.arg(path));
    Messages::Installed().ShowStatus(u"Показываем отчет в HTML..."_s);
    const ReportTable table = ReadTable(report, showSql);
    SaveHtml(pageTemplate.isEmpty() ? CreateChartHtmlPage(report, table)
                                    : FillReportTemplate(pageTemplate, report, table),
             TempFile(u"temp_report.htm"_s));
    return path;
}

QString WriteExcelReport(const ReportDefinition& report, bool showSql) {
    Messages::Installed().ShowStatus(u"Показываем отчет в Microsoft Excel..."_s);
    // An office program that still has an earlier report open would show that one again.
    const QString path = FreePath(QDir(GetDataFolder()).filePath(u"temp_report.xlsx"_s));
    const OutputFile file = TempFile(QFileInfo(path).fileName());
    SaveReportWorkbook(report.title, ReadTable(report, showSql), file);
    return file.Path();
}

}  // namespace

// The throw statements come before the first change, so a definition that they refuse stays as it
// was. A missing title matters only for a new report.
void PrepareReportRun(ReportDefinition& report, bool isNew) {
    if (isNew && report.title.trimmed().isEmpty())
        throw ReportError(Cause::Title, u"Необходимо задать наименование отчета!"_s);
    if (report.sourceIsSql && report.sql.trimmed().isEmpty())
        throw ReportError(Cause::Source, u"Необходимо задать источник данных - выражение SQL!"_s);
    if (!report.sourceIsSql && report.SourceName().isEmpty())
        throw ReportError(Cause::Source,
                          u"Необходимо задать источник данных - представление или таблицу!"_s);
    const bool hasChart = !report.chartFields.Checked().isEmpty();
    const bool hasChartPlace = report.chartAtFirst || report.chartAtEnd;
    if (hasChartPlace && !hasChart)
        throw ReportError(Cause::ChartFields, u"Необходимо указать поле для построения графика!"_s);

    report.fields.Check(report.subtotals.Checked() + report.grandTotals.Checked());
    // Only a chart that has fields but no place goes to the start. A chosen place stays.
    report.chartAtFirst |= hasChart && !hasChartPlace;
}

bool RunReport(ReportDefinition report, bool showSql) {
    // Messages let window events through, and with them a second click.
    static bool isRunning = false;
    if (isRunning)
        return false;
    // Resets the flag on each way out, also after an exception.
    const QScopedValueRollback running(isRunning, true);
    if (!Host::Installed().CommitAllGrids())
        return false;

    QString path;
    const bool finished = RunDocumentJob(u"RunReport"_s, [&] {
        try {
            // Passing false lets a report without a title run.
            PrepareReportRun(report, false);
            path = report.output == ReportDefinition::Output::Html
                       ? WriteHtmlReport(report, showSql)
                       : WriteExcelReport(report, showSql);
            Messages::Installed().ShowStatus(u"Открываем..."_s);
            Host::Installed().OpenFileInShell(path, {});
        } catch (const ReportError& error) {
            error.Show();
        }
    });
    // A ReportError is caught inside the job, so the job can finish without a report. If the error
    // came while the report was being made, the path is still empty.
    return finished && !path.isEmpty();
}
