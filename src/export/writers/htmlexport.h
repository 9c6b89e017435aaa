#pragma once

#include "db/queries/rowsource.h"
#include "util/files/outputfile.h"

struct HtmlExport {
    OutputFile file;
    /// Empty for a plain page with all rows. A relative path is also looked for in the data folder.
    QString templatePath = {};
    bool openAfter = false;
    /// The rows that the tables in a template get. A plain page always has both.
    bool captions = true;
    bool totals = false;
};

/// Writes the page, and makes its folder when only that is missing. In a template
/// "<%TableContent%>" stands for all rows, and names in square brackets are filled from `record`;
/// without one its fields are blank. After a failure the user has been told, and an old file is as
/// it was.
[[nodiscard]] bool ExportToHtml(const RowSource& rows, const std::optional<SourceRecord>& record,
                                const HtmlExport& options);

/// Returns the message for an output that is its own template under any name, or an empty text.
QString OwnTemplateProblem(const QString& file, const QString& templatePath);
