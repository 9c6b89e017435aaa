/*
 * Writes rows to an HTML file, either as a plain page or by filling a template line by line. The
 * template is looked up and compared with the output before the job starts, so a bad path ends the
 * call with a warning. Inside the job the page is built, then saved, then opened if asked.
 */
#include "export/writers/htmlexport.h"

#include "data/dbfile.h"
#include "db/documentjob.h"
#include "reports/writers/htmlfields.h"
#include "reports/writers/htmlpage.h"
#include "reports/writers/htmltext.h"
#include "util/files/operations.h"
#include "util/files/paths.h"
#include "util/messages.h"
#include "util/text/trim.h"

#include <QDir>
#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace {

QString PlainPage(const RowSource& rows) {
    return CreateChartHtmlPage({.title = rows.Caption()}, ReportTable::Plain(rows));
}

QString FilledTemplate(const QStringList& lines, const RowSource& rows,
                       const std::optional<SourceRecord>& record, const HtmlExport& options) {
    HtmlFieldFiller fields(rows, {.headers = options.captions, .gridTotals = options.totals});
    QString page;
    for (const QString& line : lines) {
        // A marker at the very start of a line has position 0, so the test is for 0 or more.
        if (const qsizetype marker = line.indexOf(HtmlTableMarker); marker >= 0) {
            // For "<table><%TableContent%></table>" the bare tag is swapped for the standard one,
            // the rows follow, and "</table>" is copied as it is. A tag with attributes does not
            // match and stays.
            const QString before =
                TrimAll(line.first(marker)).replace(u"<table>"_s, HtmlTableTag.toString());
            page += before + fields.Table(rows, before);
            page += line.sliced(marker + HtmlTableMarker.size());
        } else {
            page += fields.Fill(line, record);
        }
        page += u"\r\n";
    }
    return page;
}

}  // namespace

QString OwnTemplateProblem(const QString& file, const QString& templatePath) {
    if (!DbFile::IsSameFile(file, templatePath))
        return {};
    return u"Нельзя сохранить документ в файл его шаблона «%1». Укажите другое имя."_s.arg(file);
}

bool ExportToHtml(const RowSource& rows, const std::optional<SourceRecord>& record,
                  const HtmlExport& options) {
    Messages& messages = Messages::Installed();
    const bool isPlain = options.templatePath.isEmpty();
    const QString templatePath = isPlain ? QString() : FindDataFile(options.templatePath);
    // An empty path is an error just when a template was asked for; for a plain page it is normal.
    const QString problem = !isPlain && templatePath.isEmpty()
                                ? u"Файл-шаблон \"%1\" не найден!"_s.arg(options.templatePath)
                                : OwnTemplateProblem(options.file.Path(), templatePath);
    if (!problem.isEmpty()) {
        messages.ShowMessage(problem, Messages::Icon::Warning);
        return false;
    }
    return RunDocumentJob(u"ExportToHtml"_s, [&] {
        messages.ShowStatus(u"Идет экспорт в HTML..."_s);
        // The whole text is ready before the folder is made and the output is touched.
        const QString page =
            isPlain ? PlainPage(rows)
                    : FilledTemplate(ReadFileLines(templatePath), rows, record, options);
        QDir().mkdir(QFileInfo(options.file.Path()).absolutePath());
        SaveHtml(page, options.file);
        if (options.openAfter)
            OpenDocument(options.file.Path());
    });
}
