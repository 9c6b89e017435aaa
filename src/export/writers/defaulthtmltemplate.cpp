/*
 * Builds a starter HTML template for a table and saves it to the path that the user has agreed to.
 * Captions are put in as escaped text, while field and sub-table names stand in square brackets as
 * placeholders. All work happens inside one document job, whose result decides whether the caller
 * gets the path or an empty text.
 */
#include "export/writers/defaulthtmltemplate.h"

#include "db/cdb.h"
#include "db/documentjob.h"
#include "reports/writers/htmlpage.h"
#include "reports/writers/htmltext.h"
#include "util/files/paths.h"
#include "util/messages.h"
#include "util/text/russian.h"

#include <QDir>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// A square bracket in a caption would begin a placeholder.
QString Literal(const QString& text) {
    // Escaping comes first, or the "&" of "&#91;" would be escaped again. "[x]" becomes "&#91;x]".
    return EscapeHtml(text).replace(u'[', u"&#91;"_s);
}

QString FieldRows(const RowSource& table) {
    std::vector<SourceColumn> columns = table.Columns();
    // The rows follow the column index, whatever order Columns returns.
    std::ranges::sort(columns, {}, &SourceColumn::index);
    QString html;
    for (const SourceColumn& column : columns) {
        if (!column.IsBinary())
            html += u"     <tr><td>%1:</td><td>[%2]</td></tr>\r\n"_s.arg(Literal(column.caption),
                                                                         column.field);
    }
    return html;
}

QString FirstSubTable(const RowSource& table) {
    if (table.SubTables().empty())
        return {};
    // `front` needs the check for an empty list above.
    const SourceSubTable& first = table.SubTables().front();
    return u"<h4>%1</h4>\r\n\r\n"
           u"<table border=1 cellspacing=0 cellpadding=1 class=SubTable>[%2]</table>\r\n\r\n"_s.arg(
               Literal(first.Caption()), first.Table());
}

QString DefaultTemplate(const RowSource& table) {
    const QString title = Literal(SingularCaption(table.Caption()));
    QString organisation = CDb::Instance().GetGlobalConstant(u"НАША_ОРГАНИЗАЦИЯ"_s);
    if (organisation.isEmpty())
        organisation = u"\"Наша организация\""_s;
    // One `arg` call puts in all five values, so a "%1" inside a caption or the style is not taken
    // for a place marker.
    return u"<html>\r\n<head>\r\n<title>%1</title>\r\n"
           u"<meta http-equiv=\"Content-Type\" content=\"text/html; charset=windows-1251\" />\r\n"
           u"%2\r\n</head>\r\n\r\n<body>\r\n<h1>%1</h1>\r\n\r\n"
           u"<table cellspacing=1 cellpadding=1>\r\n"
           u"     <colgroup>\r\n"
           u"          <col style=\"color: DimGray;\" />\r\n"
           u"          <col />\r\n"
           u"     </colgroup>\r\n\r\n"
           u"%3</table>\r\n<br />\r\n\r\n"
           u"%4<h6>© %5 [DATE_AND_TIME]</h6>\r\n</body>\r\n</html>\r\n"_s.arg(
               title, GetHtmlStyle(), FieldRows(table), FirstSubTable(table),
               Literal(organisation));
}

}  // namespace

QString CreateHtmlTemplate(const RowSource& table, const QString& file) {
    const bool made = RunDocumentJob(u"CreateHtmlTemplate"_s, [&] {
        const std::optional<OutputFile> output = OutputFile::Ask(file);
        if (!output)
            return;
        Messages::Installed().ShowStatus(
            u"Создаем файл-шаблон %1..."_s.arg(GetFileNameOfPath(file, true)));
        // `mkdir` also returns false for a folder that exists, so its result is not used.
        QDir().mkdir(GetFolderOfPath(file));
        SaveHtml(DefaultTemplate(table), *output);
    });
    return made ? file : QString();
}
